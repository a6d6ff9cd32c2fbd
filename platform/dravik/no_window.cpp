// Takes the place of window.cpp in a build without SDL2.
#include "window.h"

#include <cstdio>

namespace dravik {

void openWindow()
{
    fputs("dravik: built without a window; DRAVIK_SCRIPT can give the input\n", stderr);
}

void closeWindow() {}

bool hasWindow()
{
    return false;
}

void repaintWindow() {}

void readWindowInput(Milliseconds) {}

} // namespace dravik
