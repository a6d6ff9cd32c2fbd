/*
 * Turns percentages from the settings into the edges of three columns and three rows, and a point
 * into the number of its zone.
 */
#include "gui/tap_zones.h"

#include <algorithm>

#include "core/setting_keys.h"
#include "gui/window.h"

namespace {

TapZoneEdges edgesOf(int start, int end, const ZRPropAccessor& props, const NumberSetting& first,
                     const NumberSetting& second)
{
    const auto edgeAfter = [&](int edge, const NumberSetting& share) {
        const int percent = std::clamp(props.valueOf(share), 0, 100);
        // From 0 to 600, shares of 30 and 40 put the edges at 180 and 420. Shares of 70 and 50 put
        // them at 420 and 600, which leaves the last band empty.
        return std::min(edge + (end - start) * percent / 100, end);
    };
    const int firstEdge = edgeAfter(start, first);
    return {start, firstEdge, edgeAfter(firstEdge, second), end};
}

int bandOf(int position, const TapZoneEdges& edges)
{
    return position < edges[1] ? 0 : position < edges[2] ? 1 : 2;
}

} // namespace

TapZoneGrid getTapZoneGrid(const Rect& client, const ZRPropAccessor& props)
{
    return {edgesOf(client.left, client.right, props, Setting::kTapZoneLeftWidth, Setting::kTapZoneMiddleWidth),
            edgesOf(client.top, client.bottom, props, Setting::kTapZoneUpperHeight, Setting::kTapZoneMiddleHeight)};
}

int getTapZone(ZRGUIWindow* window, int x, int y, const PropsHandle& props)
{
    Rect client;
    if (!window->getClientRect(client))
        client = {};
    const TapZoneGrid grid = getTapZoneGrid(client, *props);
    // The middle row and right column give 1 * 3 + 2 + 1 = 6.
    return bandOf(y, grid.y) * kTapZonesPerRow + bandOf(x, grid.x) + 1;
}
