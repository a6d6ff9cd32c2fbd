// The 3 x 3 grid that divides a window's client area for taps; the settings say where its lines run.
#pragma once

#include <array>

#include "core/basic_types.h"
#include "core/properties/properties.h"

class ZRGUIWindow;

constexpr int kTapZonesPerRow = 3;

using TapZoneEdges = std::array<int, kTapZonesPerRow + 1>;

struct TapZoneGrid {
    TapZoneEdges x;
    TapZoneEdges y;
};

// Shares that add up to more than the whole leave the last zones empty.
TapZoneGrid getTapZoneGrid(const Rect& client, const ZRPropAccessor& props);

// 1 2 3 across the top, 7 8 9 across the bottom. A point outside belongs to the nearest zone.
int getTapZone(ZRGUIWindow* window, int x, int y, const PropsHandle& props);
