/*
 * Chooses a button's picture from its state bits and draws it split inside the borders.
 */
#include "gui/skin/button_skin.h"

void ZRButtonSkin::drawButton(LVDrawBuf& buffer, const Rect& rect, int state)
{
    drawSplitImage(buffer, getImage(state), insideBorders(rect));
}

ImageSourceRef ZRButtonSkin::getImage(int state) const
{
    ImageSourceRef image;
    // Without kButtonEnabled the other bits don't count. Pressed wins over selected: state 7 gives
    // _pressedImage.
    if (!(state & kButtonEnabled))
        image = _disabledImage;
    else if (state & kButtonPressed)
        image = _pressedImage;
    else if (state & kButtonSelected)
        image = _selectedImage;
    return image ? image : _normalImage;
}

void ZRButtonList::set(int index, const ZRButtonSkinRef& button)
{
    assert(contains(index));
    _list[size_t(index)] = button;
}
