/*
 * Lays out a row of buttons from their minimum sizes and draws it. getButtonRects cuts what is too
 * wide, while drawButtons shows either the whole row or the background alone.
 */
#include "gui/skin/tool_bar_skin.h"

Point ZRToolBarSkin::rowSize() const
{
    Point size;
    for (int i = 0; i < getButtonCount(); ++i) {
        const Point button = getButton(i)->getMinSize();
        size = {size.x + button.x, std::max(size.y, button.y)};
    }
    return size;
}

std::vector<Rect> ZRToolBarSkin::getButtonRects(const Rect& rect) const
{
    const Rect room = insideBorders(rect);
    std::vector<Rect> rects;
    // A row too wide for the room starts at its left edge. With a room of 100 and buttons of 40
    // each, the widths become 40, 40 and 20, and a fourth button gets no rectangle.
    int left = room.left + horizontalAlignOffset(getAlign(), std::max(room.width() - rowSize().x, 0));
    for (int i = 0; i < getButtonCount() && left < room.right; ++i) {
        const Point size = getButton(i)->getMinSize();
        const int top = room.top + verticalAlignOffset(getAlign(), std::max(room.height() - size.y, 0));
        rects.push_back(intersection(rectAt(left, top, size), room));
        left = rects.back().right;
    }
    return rects;
}

void ZRToolBarSkin::drawButtons(LVDrawBuf& buffer, const Rect& rect, bool enabled, int selected)
{
    draw(buffer, rect);
    const Rect room = insideBorders(rect);
    const Point row = rowSize();
    if (row.x > room.width() || row.y > room.height())
        return;

    const std::vector<Rect> rects = getButtonRects(rect);
    for (int i = 0; i < int(rects.size()); ++i) {
        const int state = i == selected ? kButtonEnabled | kButtonSelected : kButtonEnabled;
        getButton(i)->drawButton(buffer, rects[size_t(i)], enabled ? state : kButtonDisabled);
    }
}
