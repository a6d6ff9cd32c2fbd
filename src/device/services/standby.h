// After some minutes without input the reader saves its place, shows the book's cover and puts the light out.
#pragma once

void resetStandbyTimer(); // after input
void cancelStandbyTimer();

void enterStandByMode();
void exitStandby();
void restoreFrontLight(); // as standby found it; also for a reader that ends asleep
