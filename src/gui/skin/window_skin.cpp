/*
 * Converts between a window's rectangle and those of its title and client, which share a left
 * edge.
 */
#include "gui/skin/window_skin.h"

Rect ZRWindowSkin::getTitleRect(const Rect& window) const
{
    const Rect inner = insideBorders(window);
    const Point title = getTitleSize();
    return {inner.left + title.x, inner.top, inner.right, inner.top + title.y};
}

Rect ZRWindowSkin::getClientRect(const Rect& window) const
{
    const Rect title = getTitleRect(window);
    return {title.left, title.bottom, title.right, insideBorders(window).bottom};
}

Point ZRWindowSkin::getWindowSize(Point clientSize) const
{
    // A title of 10 x 30 shifts the client by 10 and down by 30, so both are added here.
    const Point title = getTitleSize();
    return withBorders({clientSize.x + title.x, clientSize.y + title.y});
}
