// ZRToolBarSkin: a row of button skins, side by side in their own sizes, aligned as the bar itself is.
#pragma once

#include <vector>

#include "gui/skin/button_skin.h"

class ZRToolBarSkin : public ZRRectSkin {
public:
    int getButtonCount() const { return _buttons ? _buttons->length() : 0; }
    ZRButtonSkinRef getButton(int index) const { return _buttons ? _buttons->get(index) : ZRButtonSkinRef(); }

    // Where the buttons stand in a bar of that rectangle, by position, cut to the room inside the borders. The list
    // ends before the first button that has no room at all.
    std::vector<Rect> getButtonRects(const Rect& rect) const;

    // The background and, when they all fit whole, the buttons.
    void drawButtons(LVDrawBuf& buffer, const Rect& rect, bool enabled, int selected);

    LVRef<ZRButtonList> _buttons; // empty without buttons

private:
    Point rowSize() const;
};

using ZRToolBarSkinRef = LVCountedRef<ZRToolBarSkin>;
