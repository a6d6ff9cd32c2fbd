// The book's cover for the standby screen and for the device when it is switched off. It is made once, when the reader
// first rests on a page.
#pragma once

void scheduleCoverPreparation(); // if it is still to be made, and the reader is idle
void cancelCoverPreparation();
void prepareBookCover();

// Into the device's screen buffer: the cover, or a veil over the page while there is none, and the skin's standby sign.
void drawStandbyScreen();
void freeCoverBitmap();
