/*
 * Measures and draws text by arithmetic alone, and writes down each drawing call. All fonts share
 * one list of drawn texts, which takeDrawnTexts hands over and empties. The manager puts itself in
 * the place of the global font manager when it is made and puts the former one back when it goes,
 * so nested managers must end in reverse order.
 */
#include "support/fixed_font.h"

#include <utility>

#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "graphics/draw_buf.h"

namespace {

std::vector<DrawnText> drawnTexts;

// Measuring passes these flags on as the places where a line may break; drawing uses them to leave
// spaces blank.
uint8_t flagsOf(Char32 code)
{
    if (code == ' ' || code == '\n' || code == '\r')
        return CHARFLAG_SPACE | CHARFLAG_WRAP_AFTER;
    if (code == 0xA0)
        return CHARFLAG_SPACE;
    // 0x2007, the figure space, allows no break and falls through to 0.
    if (isCharBetween(code, 0x2000, 0x200B) && code != 0x2007)
        return CHARFLAG_WRAP_AFTER;
    if (code == '-' || code == '/' || code == 0x2010 || isCharBetween(code, 0x2012, 0x2014))
        return CHARFLAG_DASH_WRAP_AFTER;
    return 0;
}

bool isCombining(Char32 code)
{
    return isCharBetween(code, 0x0300, 0x036F);
}

} // namespace

int FixedFont::advanceOf(Char32 code) const
{
    return code == kSoftHyphen || isCombining(code) ? 0 : _size / 2;
}

// Once the text has passed maxWidth the position stands still, but every entry of ends and flags
// is still filled. At size 20 and width 25, "abcd" gives the ends 10, 20, 30, 30 and a fit of 2.
int FixedFont::measureChars(const Char32* text, int length, uint16_t* ends, uint8_t* flags, int maxWidth, Char32,
                            const TextMeasuring& options)
{
    int position = 0;
    int fitCount = 0;
    for (int i = 0; i < length; ++i) {
        // Characters without an advance get no letter spacing either, so an accent stays with its
        // letter. Negative spacing counts as 0.
        if (position <= maxWidth && advanceOf(text[i]) > 0)
            position += advanceOf(text[i]) + std::max(options.letterSpacing, 0);
        if (position <= maxWidth)
            fitCount = i + 1;
        ends[i] = uint16_t(position);
        flags[i] = flagsOf(text[i]) | (isCombining(text[i]) ? CHARFLAG_ZERO_WIDTH : 0);
    }
    return fitCount;
}

int FixedFont::drawText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32,
                        const TextDrawing& options)
{
    // The added hyphen joins the text before it is recorded, so it is drawn and counted in the
    // returned width like any other character.
    std::u32string shown(text, size_t(length));
    if (options.addHyphen)
        shown += U'-';
    drawnTexts.push_back({chars32ToUtf8(shown.data(), int(shown.size())).data(), x, y, buffer.textColor(), options});

    int pen = x;
    for (const Char32 code : shown) {
        const int advance = advanceOf(code);
        if (advance == 0)
            continue;
        if (!(flagsOf(code) & CHARFLAG_SPACE) && code != '\t')
            buffer.fillRectangle({pen, y, pen + advance, y + fontBaseline()}, buffer.textColor());
        pen += advance + std::max(options.letterSpacing, 0);
    }
    return pen - x;
}

bool FixedFont::glyphMetrics(Char32 code, GlyphMetrics& metrics, Char32, uint32_t)
{
    const int advance = isCombining(code) ? 0 : _size / 2; // a soft hyphen on its own is the hyphen
    metrics.advance = uint16_t(advance);
    // The bearings and the ink add up to the advance: at size 20 with an overhang of 2, -2 + 14 -
    // 2 is 10.
    metrics.width = uint16_t(advance + 2 * overhang);
    metrics.height = uint16_t(fontBaseline());
    metrics.originX = int16_t(-overhang);
    metrics.originY = int16_t(fontBaseline());
    metrics.rightBearing = int16_t(-overhang);
    return true;
}

std::vector<DrawnText> FixedFont::takeDrawnTexts()
{
    return std::exchange(drawnTexts, {});
}

FixedFontManager::FixedFontManager() : _replaced(std::exchange(globalFontManager, this))
{
    // Texts that were drawn before this manager existed must not show up in the test that uses it.
    drawnTexts.clear();
}

FixedFontManager::~FixedFontManager()
{
    globalFontManager = _replaced;
}

FontRef FixedFontManager::findOrCreateFont(int size, int weight, bool italic, GenericFontFamily family, const String8&,
                                           int, int, bool)
{
    // Equal requests share one font, so an overhang set on it holds for later requests too.
    // Typefaces and features play no part in the choice.
    FontRef& font = _fonts[{size, weight, italic, family}];
    if (!font)
        font = new FixedFont(size, weight, italic, family);
    return font;
}
