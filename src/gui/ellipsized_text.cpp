/*
 * Fits a label on one line in two stages: first a smaller font is looked for, then the text is cut
 * if it is still too wide. The cut is found by measuring candidates with their ellipsis, so what
 * is measured is what gets drawn.
 */
#include "gui/ellipsized_text.h"

#include <algorithm>

#include "graphics/draw_buf.h"
#include "graphics/fonts/font_manager.h"

namespace {

// Spaces before the cut are dropped: "ab cd" cut after 3 gives "ab…". Length 0 gives an empty
// string, without the ellipsis.
String32 cutAfter(const String32& text, int length)
{
    while (length > 1 && text[length - 1] == U' ')
        --length;
    return length > 0 ? text.substr(0, length) + U"…" : String32();
}

// The same typeface in the largest size that lets the text fit, but still a readable one.
FontRef fittingFont(const FontRef& font, const String32& text, int width)
{
    constexpr int kSmallestPercent = 65;
    const int smallest = font->fontSize() * kSmallestPercent / 100;
    FontRef fitting = font;
    for (int textWidth = 0; (textWidth = fitting->textWidth(text)) > width && fitting->fontSize() > smallest;) {
        // The size shrinks in proportion to the excess: 20 with a text of 100 on a width of 90
        // becomes 18. The upper bound makes each round at least one smaller, so the loop ends, at
        // the latest at 13 for a font of 20.
        const int size = std::clamp(fitting->fontSize() * width / textWidth, smallest, fitting->fontSize() - 1);
        fitting = globalFontManager->findOrCreateFont(size, font->fontWeight(), font->fontItalic() != 0,
                                                      font->fontFamily(), font->typefaceName());
        if (!fitting || fitting->fontSize() != size) // a typeface of a few fixed sizes
            return font;
    }
    return fitting;
}

} // namespace

String32 ellipsizedText(const String32& text, LVFont& font, int width)
{
    if (font.textWidth(text) <= width)
        return text;
    int fitting = 0;
    int tooLong = text.length();
    // A binary search: `fitting` is a length that fits, at first the empty string, and `tooLong`
    // one that doesn't, at first the whole text. It stops when they are neighbours.
    while (tooLong - fitting > 1) {
        const int length = (fitting + tooLong) / 2;
        if (font.textWidth(cutAfter(text, length)) <= width)
            fitting = length;
        else
            tooLong = length;
    }
    return cutAfter(text, fitting);
}

void drawEllipsizedText(LVDrawBuf& buffer, const Rect& rect, const String32& text, const FontRef& wantedFont,
                        Color32 color, bool centered)
{
    // The label is measured and centred within the visible part of the rectangle, so a clipped
    // button shows a shortened text rather than a sliced one.
    const Rect area = intersection(rect, buffer.clipRect());
    if (area.isEmpty() || !wantedFont)
        return;
    const FontRef font = fittingFont(wantedFont, text, area.width());
    const String32 label = ellipsizedText(text, *font, area.width());
    const int x = area.left + (centered ? (area.width() - font->textWidth(label)) / 2 : 0);
    const int y = area.top + (area.height() - font->fontBaseline()) / 2;

    const DrawBufStateSaver state(buffer);
    buffer.setClipRectangle(area);
    buffer.setForeground(color);
    font->drawText(buffer, x, y, label.data(), label.length(), '?');
}
