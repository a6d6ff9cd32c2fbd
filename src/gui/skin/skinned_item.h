// ZRSkinnedItem: what every item of a skin has, a background and a style of text. Items are passive records that draw
// on request and leave the buffer's colours and clip as they were. They are shared: change one only for the moment.
#pragma once

#include "graphics/fonts/font.h"
#include "gui/skin/icon_skin.h"
#include "gui/skin/skin_align.h"

class ZRSkinnedItem : public LVRefCounter {
public:
    // -- drawing ------------------------------------------------------------------------------------------------------

    // The background icons alone; nothing else is filled.
    virtual void draw(LVDrawBuf& buffer, const Rect& rect);

    // Cut at the rectangle. Without a font the item's own serves; flags are those of skin_align.h.
    void drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text, FontRef font, Color32 textColor,
                  Color32 backgroundColor, uint32_t flags);
    // In the item's style. A rectangle skin keeps these two inside its borders, the third one it doesn't.
    virtual void drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text, const FontRef& font);
    virtual void drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text);
    void drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text, Color32 textColor);

    Point measureText(const String32& text); // as one line; 0 x 0 without a font

    // -- background ---------------------------------------------------------------------------------------------------

    Color32 getBackgroundColor() const; // of the first icon; white without one
    LVRef<ZRIconList> getBackgroundIcons() const { return _backgroundIcons; }
    void setBackgroundIcons(const LVRef<ZRIconList>& icons) { _backgroundIcons = icons; }
    void setBackgroundImage(const ImageSourceRef& image);

    // -- text ---------------------------------------------------------------------------------------------------------

    Color32 getTextColor() const { return _textColor; }
    void setTextColor(Color32 color) { _textColor = color; }

    uint32_t getTextAlign() const { return _textAlign; }
    uint32_t getTextVAlign() const { return _textAlign & kSkinVAlignMask; }
    uint32_t getTextHAlign() const { return _textAlign & kSkinHAlignMask; }
    bool getWordWrap() const { return _textAlign & kSkinWordWrap; }
    void setTextAlign(uint32_t align) { _textAlign = align; }
    void setTextVAlign(uint32_t align) { _textAlign = replaceAlignBits(_textAlign, kSkinVAlignMask, align); }
    void setTextHAlign(uint32_t align) { _textAlign = replaceAlignBits(_textAlign, kSkinHAlignMask, align); }
    void setWordWrap(bool wrap) { _textAlign = replaceAlignBits(_textAlign, kSkinWordWrap, wrap ? kSkinWordWrap : 0); }
    void setEllipsis(bool on) { _textAlign = replaceAlignBits(_textAlign, kSkinEllipsis, on ? kSkinEllipsis : 0); }

    // Made on first use and kept until one of its traits changes; empty when there is none to be had.
    FontRef getFont();
    void setFont(const FontRef& font) { _font = font; }

    const String32& getFontFace() const { return _fontFace; }
    int getFontSize() const { return _fontSize; }
    bool getFontBold() const { return _fontBold; }
    bool getFontItalic() const { return _fontItalic; }
    void setFontFace(const String32& face); // a Chinese interface has one face, whatever is asked for
    void setFontSize(int size) { changeFontTrait(_fontSize, size); }
    void setFontBold(bool bold) { changeFontTrait(_fontBold, bold); }
    void setFontItalic(bool italic) { changeFontTrait(_fontItalic, italic); }

private:
    template <class Trait>
    void changeFontTrait(Trait& trait, const Trait& value)
    {
        if (trait == value)
            return;
        trait = value;
        _font.clear();
    }

    Color32 _textColor = kBlackColor;
    LVRef<ZRIconList> _backgroundIcons;
    String32 _fontFace{U"Arial"};
    int _fontSize = 24;
    bool _fontBold = false;
    bool _fontItalic = false;
    FontRef _font;
    uint32_t _textAlign = kSkinVAlignCenter | kSkinHAlignLeft;
};
