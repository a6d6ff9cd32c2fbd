// What the reader is doing, for work in the background that must not get in its way; and the way to end it.
#pragma once

bool isTaskActive();     // in the foreground, awake and not ending
bool isIdleForeground(); // and nothing lies over the page: no window, no box of the device's
bool isDocumentOnTop();  // of the reader's own windows
bool isDeviceBoxOpen();  // a dialog, menu or keyboard of the device's has the input

void refreshIfActive(); // redraws all, unless a box of the device's is open

// Saves the place, the history and the settings, and asks the device to end the program.
void closeReader();
// The same, and asks the launcher to start it again; stays and says so when that can't be asked.
void restartReader();
