#include "gui/tap_zones.h"

#include "gui/window.h"

namespace {

constexpr int kZonesPerRow = 3;
constexpr int kDefaultPercent = 33;

// Which of three bands a distance falls into; the settings give the share of the first two.
int bandOf(int distance, int extent, const ZRPropAccessor& props, const char* firstKey, const char* secondKey)
{
    const auto sizeOf = [&](const char* key) { return int64_t(extent) * props.intOr(key, kDefaultPercent) / 100; };
    const int64_t first = sizeOf(firstKey);
    if (distance < first)
        return 0;
    return distance < first + sizeOf(secondKey) ? 1 : 2;
}

} // namespace

int getTapZone(ZRGUIWindow* window, int x, int y, const PropsHandle& props)
{
    Rect client;
    if (!window->getClientRect(client))
        client = {};
    const int column = bandOf(x - client.left, client.width(), *props, "app.tapzone.width.1", "app.tapzone.width.2");
    const int row = bandOf(y - client.top, client.height(), *props, "app.tapzone.height.1", "app.tapzone.height.2");
    return row * kZonesPerRow + column + 1;
}
