// The row of the settings that shows a sentence in the face, size and weight chosen so far.
#pragma once

#include "core/properties/properties.h"
#include "gui/menu/menu_item.h"

String32 sampleSentence(); // in the reader's language

class ZRSettingsFontSample : public ZRMenuItem {
public:
    ZRSettingsFontSample(ZRMenu* menu, PropsHandle settings);

    void drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin, bool hovered) override;
    bool onSelect() override { return true; }
    bool isPreview() const override { return true; }

private:
    FontRef sampleFont(int size) const;

    PropsHandle _settings;
};
