// ZRButtonSkin: a picture for each state of a button. Unlike the other items, buttons are held in LVRef handles.
#pragma once

#include <vector>

#include "gui/skin/rect_skin.h"

// A button's state is a sum of these.
constexpr int kButtonDisabled = 0;
constexpr int kButtonEnabled = 1;
constexpr int kButtonPressed = 2;
constexpr int kButtonSelected = 4;

class ZRButtonSkin : public ZRRectSkin {
public:
    // The state's picture, drawn out to fill the rectangle inside the borders. No background is drawn.
    virtual void drawButton(LVDrawBuf& buffer, const Rect& rect, int state);
    ImageSourceRef getImage(int state) const; // the normal one stands in for those that are missing

    ImageSourceRef _normalImage;
    ImageSourceRef _disabledImage;
    ImageSourceRef _pressedImage;
    ImageSourceRef _selectedImage;
};

using ZRButtonSkinRef = LVRef<ZRButtonSkin>;

class ZRButtonList {
public:
    int length() const { return int(_list.size()); }
    ZRButtonSkinRef get(int index) const { return contains(index) ? _list[size_t(index)] : ZRButtonSkinRef(); }
    void add(const ZRButtonSkinRef& button) { _list.push_back(button); }
    void set(int index, const ZRButtonSkinRef& button); // of one that is there

private:
    bool contains(int index) const { return index >= 0 && index < length(); }

    std::vector<ZRButtonSkinRef> _list;
};
