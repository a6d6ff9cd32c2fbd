// The 3 x 3 grid that divides a window's client area for taps; the settings say where its lines run.
#pragma once

#include "core/properties/properties.h"

class ZRGUIWindow;

// 1 2 3 across the top, 7 8 9 across the bottom. A point outside belongs to the nearest zone.
int getTapZone(ZRGUIWindow* window, int x, int y, const PropsHandle& props);
