/*
 * Places a part in its parent and insets its content by the borders. getRect and measureTextItem
 * work out sizes, and both drawText overloads pass a smaller rectangle to ZRSkinnedItem.
 */
#include "gui/skin/rect_skin.h"

namespace {

// The maximum wins over the minimum.
int limitLength(int length, int minimum, int maximum)
{
    // Zero sets no limit. A length of 50 with a minimum of 60 and a maximum of 40 becomes 60, then
    // 40.
    if (minimum > 0)
        length = std::max(length, minimum);
    return maximum > 0 ? std::min(length, maximum) : length;
}

} // namespace

Rect ZRRectSkin::getRect(const Rect& parent) const
{
    const Point offset = resolveSkinPoint(getPos(), parent);
    const Point wanted = resolveSkinPoint(getSize(), parent);
    const Point size{limitLength(wanted.x, _minSize.x, _maxSize.x), limitLength(wanted.y, _minSize.y, _maxSize.y)};
    // In a parent 600 wide, an offset of 20 and a size of 200 leave 380, so a centred part starts
    // at 210. A part too large for its parent has no free room and stays at its offset.
    const int freeWidth = std::max(parent.width() - offset.x - size.x, 0);
    const int freeHeight = std::max(parent.height() - offset.y - size.y, 0);
    return rectAt(parent.left + offset.x + horizontalAlignOffset(getAlign(), freeWidth),
                  parent.top + offset.y + verticalAlignOffset(getAlign(), freeHeight), size);
}

Rect ZRRectSkin::insideBorders(const Rect& rect) const
{
    return {rect.left + _borderWidths.left, rect.top + _borderWidths.top, rect.right - _borderWidths.right,
            rect.bottom - _borderWidths.bottom};
}

Point ZRRectSkin::withBorders(Point size) const
{
    return {size.x + _borderWidths.left + _borderWidths.right, size.y + _borderWidths.top + _borderWidths.bottom};
}

Point ZRRectSkin::measureTextItem(const String32& text)
{
    const Point size = withBorders(measureText(text));
    return {std::max(size.x, _minSize.x), std::max(size.y, _minSize.y)};
}

void ZRRectSkin::drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text, const FontRef& font)
{
    // getClientRect is virtual, so a subclass can move this text without moving the one below.
    ZRSkinnedItem::drawText(buffer, getClientRect(rect), text, font);
}

void ZRRectSkin::drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text)
{
    ZRSkinnedItem::drawText(buffer, insideBorders(rect), text);
}
