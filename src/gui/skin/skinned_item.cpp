/*
 * Draws the background and text of a skinned item and looks up its font. The short drawText
 * overloads fill in the item's own colours, font and flags and end in the long one, which splits
 * off a tabbed part, breaks the text into lines and draws them with the rectangle as the clip. The
 * font is fetched on first use and kept for later calls.
 */
#include "gui/skin/skinned_item.h"

#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "graphics/draw_buf.h"
#include "graphics/fonts/font_manager.h"
#include "gui/ellipsized_text.h"
#include "gui/skin/text_lines.h"

namespace {

// Takes what follows the first tab off the text when it is to stand apart; otherwise that tab becomes a space.
String32 takeTabbedPart(String32& text, bool standsApart)
{
    const int tab = text.findChar(U'\t');
    if (tab < 0)
        return {};
    if (!standsApart) {
        text.mutableData()[tab] = U' ';
        return {};
    }
    // The part is copied before the text is cut: "Open", a tab and "Ctrl+O" leave "Open" and
    // return "Ctrl+O".
    const String32 part = text.substr(tab + 1);
    text = text.substr(0, tab);
    return part;
}

std::vector<String32> linesOf(String32 text, LVFont& font, int width, uint32_t flags)
{
    // Word wrap wins over the ellipsis. Without it there is a single line, so line breaks become
    // spaces.
    if (flags & kSkinWordWrap)
        return breakTextIntoLines(text, font, width);
    text.replaceChar(U'\n', U' ');
    return {flags & kSkinEllipsis ? ellipsizedText(text, font, width) : text};
}

void drawLine(LVDrawBuf& buffer, const Rect& rect, int y, const String32& line, LVFont& font, uint32_t align)
{
    const int freeWidth = rect.width() - font.textWidth(line);
    font.drawText(buffer, rect.left + horizontalAlignOffset(align, freeWidth), y, line.data(), line.length(), U'?');
}

} // namespace

void ZRSkinnedItem::draw(LVDrawBuf& buffer, const Rect& rect)
{
    // Without an icon list not even the background colour is painted.
    if (!_backgroundIcons)
        return;
    const DrawBufStateSaver saver(buffer);
    buffer.setBackground(getBackgroundColor());
    buffer.setForeground(_textColor);
    _backgroundIcons->draw(buffer, rect);
}

void ZRSkinnedItem::drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text, FontRef font, Color32 textColor,
                             Color32 backgroundColor, uint32_t flags)
{
    // An empty font means the item's own; if that is missing too, nothing is drawn.
    if (!font)
        font = getFont();
    if (!font || rect.isEmpty())
        return;

    String32 mainText = text;
    const String32 tabbedPart = takeTabbedPart(mainText, flags & kSkinExtendTab);
    const std::vector<String32> lines = linesOf(mainText, *font, rect.width(), flags);

    const DrawBufStateSaver saver(buffer);
    buffer.setForeground(textColor);
    buffer.setBackground(backgroundColor);
    buffer.setClipRectangle(rect);

    const int lineHeight = font->fontHeight();
    // The lines are aligned as one block: two of 20 pixels in a height of 60 leave 20 to place.
    const int top = rect.top + verticalAlignOffset(flags, rect.height() - int(lines.size()) * lineHeight);
    int y = top;
    for (const String32& line : lines) {
        // With a tabbed part, the lines go left and the part goes right, level with the first
        // line, whatever horizontal alignment the flags ask for.
        drawLine(buffer, rect, y, line, *font, tabbedPart.isEmpty() ? flags : kSkinHAlignLeft);
        y += lineHeight;
    }
    if (!tabbedPart.isEmpty())
        drawLine(buffer, rect, top, tabbedPart, *font, kSkinHAlignRight);
}

void ZRSkinnedItem::drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text, const FontRef& font)
{
    drawText(buffer, rect, text, font, _textColor, getBackgroundColor(), _textAlign);
}

void ZRSkinnedItem::drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text)
{
    drawText(buffer, rect, text, _textColor);
}

void ZRSkinnedItem::drawText(LVDrawBuf& buffer, const Rect& rect, const String32& text, Color32 textColor)
{
    drawText(buffer, rect, text, FontRef(), textColor, getBackgroundColor(), _textAlign);
}

Point ZRSkinnedItem::measureText(const String32& text)
{
    // The text is measured as a single line, without regard to wrapping or the ellipsis.
    const FontRef font = getFont();
    return font ? Point{font->textWidth(text), font->fontHeight()} : Point();
}

Color32 ZRSkinnedItem::getBackgroundColor() const
{
    const LVRef<ZRIconSkin> icon = _backgroundIcons ? _backgroundIcons->first() : LVRef<ZRIconSkin>();
    return icon ? icon->_color : kWhiteColor;
}

void ZRSkinnedItem::setBackgroundImage(const ImageSourceRef& image)
{
    // The new list holds this one icon; the former ones go, and getBackgroundColor now takes its
    // colour from here.
    const LVRef<ZRIconSkin> icon(new ZRIconSkin);
    icon->_image = image;
    _backgroundIcons = LVRef<ZRIconList>(new ZRIconList);
    _backgroundIcons->add(icon);
}

FontRef ZRSkinnedItem::getFont()
{
    // While there is no font manager the result stays empty, and the next call tries again.
    if (!_font && globalFontManager) {
        _font = globalFontManager->findOrCreateFont(_fontSize, _fontBold ? kBoldWeight : kRegularWeight, _fontItalic,
                                                    GenericFontFamily::SansSerif, string32ToUtf8(_fontFace));
    }
    return _font;
}

void ZRSkinnedItem::setFontFace(const String32& face)
{
    // With the interface in Chinese the given face is ignored. The language is looked at only
    // here, so a later change has no effect until the face is set again.
    changeFontTrait(_fontFace, interfaceLanguage == U"zh" ? String32(U"AR PL New Sung") : face);
}
