/*
 * Holds what LVFont can work out from the virtual methods of its implementations: text width from
 * measureChars, advances and bearings from glyphMetrics. It also compares and hashes font handles.
 * The hanging punctuation's width and the hash are computed on first use and kept in the font.
 */
#include "graphics/fonts/font.h"

#include <algorithm>

#include "core/hash.h"

namespace {

// The member pointer chooses the side. A glyph that can't be had counts as 0; with negativeOnly a
// bearing of 3 becomes 0 and -2 stays.
int bearingOf(LVFont& font, Char32 code, bool negativeOnly, int16_t GlyphMetrics::*side)
{
    GlyphMetrics metrics;
    const int bearing = font.glyphMetrics(code, metrics, '?') ? metrics.*side : 0;
    return negativeOnly ? std::min(bearing, 0) : bearing;
}

} // namespace

int LVFont::textWidth(const Char32* text, int length, TextLanguageConfig* language)
{
    constexpr int kMaxLength = 2048;
    constexpr int kMaxWidth = 2048;
    uint16_t ends[kMaxLength];
    uint8_t flags[kMaxLength];
    const int fitCount =
        measureChars(text, std::min(length, kMaxLength), ends, flags, kMaxWidth, ' ', {.language = language});
    // The right edge of the last character that fits is the width. When none fits there is no such
    // edge to read.
    return fitCount > 0 ? ends[fitCount - 1] : 0;
}

int LVFont::charWidth(Char32 code, Char32 defaultChar)
{
    GlyphMetrics metrics;
    return glyphMetrics(code, metrics, defaultChar) ? metrics.advance : 0;
}

// An upright font answers 0 to italicOnly without looking up the glyph; a slanted one counts as
// italic.
int LVFont::leftBearing(Char32 code, bool negativeOnly, bool italicOnly)
{
    return italicOnly && !fontItalic() ? 0 : bearingOf(*this, code, negativeOnly, &GlyphMetrics::originX);
}

int LVFont::rightBearing(Char32 code, bool negativeOnly, bool italicOnly)
{
    return italicOnly && !fontItalic() ? 0 : bearingOf(*this, code, negativeOnly, &GlyphMetrics::rightBearing);
}

int LVFont::alignmentWidth()
{
    // 0 is a valid result, so only a negative value means that it is still to be computed.
    if (_alignmentWidth >= 0)
        return _alignmentWidth;

    const Char32 hyphen = hyphenChar();
    int widest = 0;
    if (hyphen) { // without hyphens nothing hangs
        // No replacement character is passed, so a mark that no font of the chain has adds no
        // width.
        for (const Char32 mark : {hyphen, U',', U'.', U'!', U':', U';', U'\uFF0C', U'\u3302', U'\uFF01'})
            widest = std::max(widest, charWidth(mark));
    }
    _alignmentWidth = widest;
    return widest;
}

bool fontRefsEqual(const FontRef& a, const FontRef& b)
{
    if (a == b)
        return true;
    // One empty handle ends the comparison here, before anything is read through it; two empty
    // ones were equal above.
    return a && b && a->fontSize() == b->fontSize() && a->fontWeight() == b->fontWeight() &&
           a->fontItalic() == b->fontItalic() && a->fontFamily() == b->fontFamily() &&
           a->typefaceName() == b->typefaceName() && a->shapingMode() == b->shapingMode() &&
           a->kerningMode() == b->kerningMode() && a->hintingMode() == b->hintingMode();
}

uint32_t hashFontRef(const FontRef& font)
{
    constexpr uint32_t kHashOfNone = 14321;
    if (!font)
        return kHashOfNone;
    if (font->_hash)
        return font->_hash;

    // A value added to these terms must also reset _hash wherever it changes, or the kept hash
    // goes stale.
    uint32_t hash = 31;
    for (const uint32_t term :
         {uint32_t(font->fontFamily()), uint32_t(font->fontSize()), uint32_t(font->fontWeight()),
          uint32_t(font->fontItalic()), uint32_t(font->shapingMode()), uint32_t(font->kerningMode()),
          uint32_t(font->extraOption()), uint32_t(font->hintingMode()), uint32_t(font->bitmapMode()),
          font->typefaceName().hashCode(), uint32_t(font->fontBaseline())})
        hash = mixHash(hash, term);
    font->_hash = hash;
    return hash;
}
