// ZRRectSkin: a part of a window, with borders, limits of size and a place in its parent. Borders are only insets:
// nothing is drawn for them.
#pragma once

#include "gui/skin/skin_placement.h"
#include "gui/skin/skinned_item.h"

class ZRRectSkin : public ZRSkinnedItem, public ZRSkinPlacement {
public:
    Rect getRect(const Rect& parent) const; // where the part stands
    Rect insideBorders(const Rect& rect) const;
    virtual Rect getClientRect(const Rect& rect) const { return insideBorders(rect); }

    Point measureTextItem(const String32& text); // with the borders, and the minimum size at least

    using ZRSkinnedItem::drawText;
    void drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text, const FontRef& font) override; // client
    void drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text) override; // inside the borders

    Rect getBorderWidths() const { return _borderWidths; }
    int sideBorders() const { return _borderWidths.left + _borderWidths.right; }
    void setBorderWidths(const Rect& widths) { _borderWidths = widths; }
    Point withBorders(Point size) const;

    // In pixels; 0 is no limit.
    Point getMinSize() const { return _minSize; }
    Point getMaxSize() const { return _maxSize; }
    void setMinSize(Point size) { _minSize = size; }
    void setMaxSize(Point size) { _maxSize = size; }

private:
    Rect _borderWidths;
    Point _minSize;
    Point _maxSize;
};

using ZRRectSkinRef = LVCountedRef<ZRRectSkin>;
