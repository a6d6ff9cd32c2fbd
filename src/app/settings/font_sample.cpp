/*
 * Draws a settings row that previews the chosen font: a caption and, beneath it, as much of a
 * sample sentence as there is room for. drawItem works out the text area and the size, sampleFont
 * turns the stored face and weight into a font, and drawLines breaks the sentence with the help of
 * firstLineLength. The settings are read afresh at each drawing, so a changed choice shows the
 * next time the row is painted.
 */
#include "app/settings/font_sample.h"

#include <algorithm>

#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "graphics/fonts/font_manager.h"
#include "gui/menu/menu.h"

namespace {

constexpr int kPaddingX = 24;
constexpr int kPaddingY = 8;
constexpr int kDefaultSize = 42;
constexpr int kSmallestSize = 8;
constexpr double kHeaviest = 1.75;

// As much of the text as fits the width, up to a blank where there is one.
int firstLineLength(const String32& text, LVFont& font, int width)
{
    int fitting = 0;
    while (fitting < text.length() && font.textWidth(text.data(), fitting + 1) <= width)
        ++fitting;
    if (fitting == text.length())
        return fitting;

    // Starts at the first character that no longer fits, so a blank right behind the last fitting
    // letter counts too: with "The quick" and room for three letters the result is 3. A word too
    // long for the line is cut where the room ends.
    for (int end = fitting; end > 0; --end) {
        if (text[end] == U' ')
            return end;
    }
    return fitting;
}

void drawLines(LVDrawBuf& buffer, const Rect& rect, String32 text, LVFont& font)
{
    for (int y = rect.top; !text.isEmpty() && y + font.fontHeight() <= rect.bottom; y += font.fontHeight()) {
        int length = firstLineLength(text, font, rect.width());
        if (length == 0)
            return;
        font.drawText(buffer, rect.left, y, text.data(), length, U'?');

        // The blanks at the break are dropped, or the next line would begin with them.
        while (text[length] == U' ')
            ++length;
        text = text.substr(length);
    }
}

} // namespace

String32 sampleSentence()
{
    return translateToString32("The quick brown fox jumps over lazy dog");
}

ZRSettingsFontSample::ZRSettingsFontSample(ZRMenu* menu, PropsHandle settings)
    : ZRMenuItem(menu, 0, translateToString32("Font sample")), _settings(std::move(settings))
{
}

void ZRSettingsFontSample::drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* /*valueSkin*/,
                                    bool /*hovered*/)
{
    const DrawBufStateSaver saved(buffer);
    buffer.setClipRectangle(intersection(rect, buffer.clipRect()));
    buffer.fillRectangle(rect, skin.getBackgroundColor());
    buffer.setForeground(skin.getTextColor());

    const FontRef captionFont = _menu->getMenuFont(true);
    if (!captionFont)
        return;

    const int captionTop = rect.top + kPaddingY;
    const int padding = std::max(skin.getBorderWidths().left, kPaddingX);
    const Rect textRect{rect.left + padding, captionTop + captionFont->fontHeight() + kPaddingY, rect.right - padding,
                        rect.bottom - kPaddingY};
    const int wantedSize = _settings->intOr(Setting::kFontSize, kDefaultSize);
    // Half the height leaves room for about two lines. A wanted 42 in an area 60 high becomes 30,
    // and the caption then says that the sample is scaled.
    const int size = std::max(std::min(wantedSize, textRect.height() / 2), kSmallestSize);

    const String32 caption = size == wantedSize ? _label : translateToString32("Font sample (scaled to fit)");
    captionFont->drawText(buffer, textRect.left, captionTop, caption.data(), caption.length(), U'?');
    if (const FontRef font = sampleFont(size))
        drawLines(buffer, textRect, sampleSentence(), *font);
}

FontRef ZRSettingsFontSample::sampleFont(int size) const
{
    const double embolden = std::clamp(_settings->textOr(Setting::kEmbolden, "0").toDouble(), 0.0, kHeaviest);
    // Adding 0.5 before the cut to int rounds to the nearest weight.
    const int weight = kRegularWeight + int(0.5 + embolden * kWeightToBold);
    const String8 face = string32ToUtf8(_settings->valueOf(Setting::kFontFace));
    return globalFontManager->findOrCreateFont(size, weight, false, GenericFontFamily::SansSerif, face);
}
