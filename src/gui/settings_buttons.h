// The buttons of the settings screens. They are drawn with lines and text, so they fit any size and need no pictures.
#pragma once

#include "core/text/string_classes.h"
#include "graphics/fonts/font.h"
#include "gui/skin/button_skin.h"
#include "gui/skin/rect_skin.h"

// A chevron in a frame, in the colours of the bar it stands in.
class ZRSettingsNavigationButtonSkin : public ZRButtonSkin {
public:
    ZRSettingsNavigationButtonSkin(LVCountedRef<ZRRectSkin> baseSkin, bool forward);

    void drawButton(LVDrawBuf& buffer, const Rect& rect, int flags) override;

private:
    LVCountedRef<ZRRectSkin> _baseSkin;
    bool _forward;
};

// A label in a box, which is filled while the button is selected or pressed.
class ZRSettingsTextButtonSkin : public ZRButtonSkin {
public:
    ZRSettingsTextButtonSkin(FontRef labelFont, String32 label, Color32 foreColor, Color32 backColor, bool selected,
                             bool enabled);

    void drawButton(LVDrawBuf& buffer, const Rect& rect, int flags) override;

private:
    FontRef _labelFont;
    String32 _label;
    Color32 _foreColor;
    Color32 _backColor;
    bool _selected;
    bool _enabled;
};
