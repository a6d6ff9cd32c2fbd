#include "gui/ellipsized_text.h"

#include "graphics/draw_buf.h"

namespace {

String32 cutAfter(const String32& text, int length)
{
    while (length > 1 && text[length - 1] == U' ')
        --length;
    return length > 0 ? text.substr(0, length) + U"…" : String32();
}

} // namespace

String32 ellipsizedText(const String32& text, LVFont& font, int width)
{
    if (font.textWidth(text) <= width)
        return text;
    int fitting = 0;
    int tooLong = text.length();
    while (tooLong - fitting > 1) {
        const int length = (fitting + tooLong) / 2;
        if (font.textWidth(cutAfter(text, length)) <= width)
            fitting = length;
        else
            tooLong = length;
    }
    return cutAfter(text, fitting);
}

void drawEllipsizedText(LVDrawBuf& buffer, const Rect& rect, const String32& text, const FontRef& font, Color32 color,
                        bool centered)
{
    const Rect area = intersection(rect, buffer.clipRect());
    if (area.isEmpty() || !font)
        return;
    const String32 label = ellipsizedText(text, *font, area.width());
    const int x = area.left + (centered ? (area.width() - font->textWidth(label)) / 2 : 0);
    const int y = area.top + (area.height() - font->fontBaseline()) / 2;

    const DrawBufStateSaver state(buffer);
    buffer.setClipRectangle(area);
    buffer.setForeground(color);
    font->drawText(buffer, x, y, label.data(), label.length(), '?');
}
