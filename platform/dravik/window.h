// The panel in a window of the desktop, scaled to fit; its keyboard and mouse become the device's events.
// Without SDL2, a display or a call of openWindow there is none, and the other functions do nothing.
#pragma once

#include "loop.h"

namespace dravik {

void openWindow();
void closeWindow();
bool hasWindow();
void repaintWindow();

// Waits at most that long for input, and posts the events for it.
void readWindowInput(Milliseconds timeout);

} // namespace dravik
