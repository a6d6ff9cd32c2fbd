/*
 * Finds the glyph of a character, loads it through FreeType, and gives back its metrics or a
 * cached bitmap. A request first becomes a GlyphChoice: a glyph of this face, a character to ask
 * of the fallback font, or nothing. Glyphs of this face then go through loadGlyph, which leaves
 * its result in the face's single slot, so whatever is needed must be copied out before the next
 * load. Measuring keeps its results in a small table, rendering in the glyph cache. Even finding
 * an index may load a glyph, because a new one is measured before it is accepted.
 */
#include "graphics/fonts/freetype_face.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_SYNTHESIS_H

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "core/concurrency.h"
#include "core/log.h"
#include "core/text/char_case.h"
#include "core/text/char_classes.h"
#include "graphics/fonts/face_description.h"
#include "graphics/fonts/gamma.h"
#include "graphics/smooth_scaler.h"

namespace {

constexpr Char32 kHyphen = 0x2010;
constexpr Char32 kNoBreakHyphen = 0x2011;

// Both ends belong to the range, and the whole range shares one substitute.
struct LookAlike {
    Char32 first;
    Char32 last;
    Char32 substitute;
};

// Searched from the top, so rows need no order. A substitute isn't looked up again: a word joiner
// is tried as a zero-width space, but not further as 0xFEFF.
constexpr LookAlike kLookAlikes[] = {
    {0x00A0, 0x00A0, ' '}, // no-break space
    {0x00AB, 0x00AB, '"'}, // angle quotation marks
    {0x00BB, 0x00BB, '"'},
    {0x0401, 0x0401, 0x0415}, // Cyrillic Io without its dots
    {0x0451, 0x0451, 0x0435},
    {kZeroWidthSpace, kZeroWidthSpace, 0xFEFF},
    {0x2012, 0x2015, '-'},  // dashes
    {0x2018, 0x201B, '\''}, // quotation marks
    {0x201C, 0x201F, '"'},
    {0x2022, 0x2022, '*'}, // bullet
    {0x2028, 0x2029, ' '}, // separators of lines and paragraphs
    {0x2039, 0x2039, '<'},
    {0x203A, 0x203A, '>'},
    {0x2044, 0x2044, '/'}, // fraction slash
    {0x205F, 0x205F, ' '}, // the space of formulas
    {0x210E, 0x210E, 'h'}, // Planck's constant: the italic h of formulas
    {kWordJoiner, kWordJoiner, kZeroWidthSpace},
    {0x21AF, 0x21AF, '+'}, // lightnings
    {0x26A1, 0x26A1, '+'},
    {0x2B4D, 0x2B4D, '+'},
    {0x1F5F2, 0x1F5F2, '+'},
    {0x25A0, 0x25A0, '-'}, // squares
    {0x25AA, 0x25AA, '-'},
    {0x25FE, 0x25FE, '-'},
    {0x25CB, 0x25CB, 'o'}, // white circles
    {0x25E6, 0x25E6, 'o'},
    {0x26AA, 0x26AA, 'o'},
    {0x26AC, 0x26AC, 'o'},
    {0x25CF, 0x25CF, '*'}, // black circles
    {0x26AB, 0x26AB, '*'},
    {0x2981, 0x2981, '*'},
    {0x3008, 0x3008, 0x27E8}, // angle brackets
    {0x3009, 0x3009, 0x27E9},
};

constexpr Char32 kFirstFormulaLetter = 0x1D400; // a bold A

// The letters and digits that formulas have in alphabets of their own.
constexpr bool isFormulaLetter(Char32 code)
{
    return isCharBetween(code, kFirstFormulaLetter, 0x1D7FF) || code == 0x210E;
}

// What a letter of formulas is without its style; 0 where the block has none.
Char32 plainFormulaLetter(Char32 code)
{
    // The styles follow each other in runs of 52 letters, so the remainder drops the style:
    // 0x1D434 is 52 places after the bold A and gives 'A' again.
    constexpr std::u32string_view kLatin = U"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    // One run of 58 signs in the order of the block, which the remainder relies on: 0x1D6E2 is 58
    // places after 0x1D6A8 and gives the capital alpha again. The view is of 32-bit characters so
    // that one index is one letter.
    constexpr std::u32string_view kGreek = U"ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡϴΣΤΥΦΧΨΩ∇αβγδεζηθικλμνξοπρςστυφχψω∂ϵϑϰϕϱϖ";
    if (isCharBetween(code, kFirstFormulaLetter, 0x1D6A3))
        return kLatin[(code - kFirstFormulaLetter) % kLatin.size()];
    if (isCharBetween(code, 0x1D6A8, 0x1D7C9))
        return kGreek[(code - 0x1D6A8) % kGreek.size()];
    // Five styles of ten digits: 0x1D7D8 is 10 places after the first and gives '0'.
    if (isCharBetween(code, 0x1D7CE, 0x1D7FF))
        return '0' + (code - 0x1D7CE) % 10;
    // The dotless i and j have one style only. The places between the ranges, such as 0x1D6A6, end
    // here with 0.
    return code == 0x1D6A4 ? U'ı' : code == 0x1D6A5 ? U'ȷ' : 0;
}

// 0: none.
Char32 lookAlikeOf(Char32 code)
{
    // These are computed, not listed. 0x210E lies outside the block and therefore has its row in
    // the table.
    if (isCharBetween(code, kFirstFormulaLetter, 0x1D7FF))
        return plainFormulaLetter(code);
    for (const LookAlike& row : kLookAlikes) {
        if (row.first <= code && code <= row.last)
            return row.substitute;
    }
    return 0;
}

// Tells whether an empty glyph would be a loss. A character without any property beyond space and
// soft hyphen counts as leaving none, so an empty glyph is accepted for it.
bool leavesInk(Char32 code)
{
    constexpr uint16_t kSeen = uint16_t(~(kCharSpace | kCharSoftHyphen));
    return (charPropFlags(code) & kSeen) && !isBlankChar(code) && !isInvisibleChar(code);
}

// The two belong together: the flags hint the outline for the mode that it is rendered in
// afterwards.
struct RenderTarget {
    FT_Int32 loadFlags;
    FT_Render_Mode mode;
};

constexpr RenderTarget kMonoTarget = {FT_LOAD_TARGET_MONO, FT_RENDER_MODE_MONO};
constexpr RenderTarget kLightTarget = {FT_LOAD_TARGET_LIGHT, FT_RENDER_MODE_LIGHT};

// Compares by order, so it depends on the sequence of the AntialiasMode values: a value put in
// between falls into the group of the next limit. Modes after the vertical ones are rendered as
// ordinary grays.
RenderTarget targetOfAntialiasMode(AntialiasMode mode)
{
    if (mode == AntialiasNone)
        return kMonoTarget;
    if (mode <= AntialiasGray)
        return kLightTarget;
    if (mode <= AntialiasLcdPentileMirrored)
        return {FT_LOAD_TARGET_LCD, FT_RENDER_MODE_LCD};
    if (mode <= AntialiasLcdVerticalPentileMirrored)
        return {FT_LOAD_TARGET_LCD_V, FT_RENDER_MODE_LCD_V};
    return {FT_LOAD_TARGET_NORMAL, FT_RENDER_MODE_NORMAL};
}

FT_Int32 flagsOfHintingMode(HintingMode mode)
{
    switch (mode) {
    case HintingNone:
        return FT_LOAD_NO_HINTING | FT_LOAD_NO_AUTOHINT;
    case HintingByInstructions:
        return FT_LOAD_NO_AUTOHINT;
    case HintingAutomatic:
        return FT_LOAD_FORCE_AUTOHINT;
    // Without a flag FreeType chooses between the font's instructions and its own hinter.
    default:
        return 0;
    }
}

// Slanting moves the outline, not the box in the slot's metrics.
void slantBox(FT_Glyph_Metrics& box)
{
    // In 16.16 fixed point, about 0.21: each point moves right by that part of its height above
    // the baseline. A box with its top at 640 and a height of 768 has its bottom at -128, so the
    // top moves by 136 and the bottom by -27: the box starts 27 further left and is 163 wider.
    constexpr FT_Fixed kSlant = 0x366A; // what FT_GlyphSlot_Oblique does
    const FT_Pos top = FT_MulFix(box.horiBearingY, kSlant);
    const FT_Pos bottom = FT_MulFix(box.horiBearingY - box.height, kSlant);
    box.horiBearingX += std::min(top, bottom);
    box.width += std::abs(top - bottom);
}

// Writes the result over the source in the slot's own buffer, so num must not exceed den;
// loadGlyph calls it only when the picture shrinks. The pitch isn't passed on: rows are taken to
// follow each other without gaps.
void scalePicture(FT_Bitmap& bitmap, int num, int den)
{
    const int width = int(bitmap.width) * num / den;
    const int rows = int(bitmap.rows) * num / den;
    const PixelArray<Color32> scaled = qSmoothScaleImage(reinterpret_cast<const Color32*>(bitmap.buffer),
                                                         int(bitmap.width), int(bitmap.rows), false, width, rows);
    // If scaling fails, the picture becomes empty. With the old size, pixels of the unscaled
    // picture would be shown beside scaled metrics.
    bitmap.width = scaled ? unsigned(width) : 0;
    bitmap.rows = scaled ? unsigned(rows) : 0;
    bitmap.pitch = int(bitmap.width * sizeof(Color32));
    if (scaled)
        memcpy(bitmap.buffer, scaled.get(), size_t(bitmap.pitch) * bitmap.rows);
}

// Scales the metrics of a colour font's glyph by num / den and, when it was loaded to be drawn, its picture.
void scaleGlyphSlot(FT_GlyphSlot slot, int num, int den, bool metricsOnly)
{
    const bool isPicture = slot->bitmap.pixel_mode == FT_PIXEL_MODE_BGRA;
    const bool isSpace = slot->bitmap.pixel_mode == FT_PIXEL_MODE_MONO; // a glyph without a picture, says FreeType
    // Outlines and gray bitmaps stay as they are; only glyphs of a colour strike have the wrong
    // size.
    if (!isPicture && !isSpace)
        return;
    if (isPicture && !metricsOnly)
        scalePicture(slot->bitmap, num, den);

    // Multiplies first, since num / den alone would be 0. The division cuts towards zero: -7 at 1
    // / 2 becomes -3. The parameter is generic because the slot's fields differ in type.
    const auto scale = [&](auto& value) { value = value * num / den; };
    scale(slot->bitmap_left);
    scale(slot->bitmap_top);
    FT_Glyph_Metrics& metrics = slot->metrics;
    for (FT_Pos* value : {&metrics.width, &metrics.height, &metrics.horiBearingX, &metrics.horiBearingY,
                          &metrics.horiAdvance, &metrics.vertBearingX, &metrics.vertBearingY, &metrics.vertAdvance})
        scale(*value);
    scale(slot->advance.x);
    scale(slot->advance.y);
}

// FreeType would take up to a gigabyte for a glyph of a damaged font.
bool isRenderableSize(const FT_GlyphSlotRec& slot)
{
    constexpr int64_t kMaxPixels = 1 << 22; // more than a page has
    // A bitmap already exists at its size, so there is nothing left to render.
    if (slot.format != FT_GLYPH_FORMAT_OUTLINE)
        return true;
    FT_BBox box;
    // The box of the control points: quick to get, and never smaller than the outline itself.
    FT_Outline_Get_CBox(&slot.outline, &box);
    const int64_t width = (int64_t(box.xMax) - box.xMin) / 64 + 1;
    const int64_t height = (int64_t(box.yMax) - box.yMin) / 64 + 1;
    // Each side is tested before the product, which could overflow otherwise. 2048 by 2048 is just
    // allowed.
    return width <= kMaxPixels && height <= kMaxPixels && width * height <= kMaxPixels;
}

GlyphBitmapKind kindOfPixelMode(int mode)
{
    switch (mode) {
    case FT_PIXEL_MODE_MONO:
        return GlyphBitmapKind::Mono;
    case FT_PIXEL_MODE_GRAY2:
        return GlyphBitmapKind::Gray2;
    case FT_PIXEL_MODE_GRAY4:
        return GlyphBitmapKind::Gray4;
    case FT_PIXEL_MODE_LCD:
        return GlyphBitmapKind::Rgb;
    case FT_PIXEL_MODE_LCD_V:
        return GlyphBitmapKind::RgbRows;
    case FT_PIXEL_MODE_BGRA:
        return GlyphBitmapKind::Bgra;
    default:
        return GlyphBitmapKind::Gray;
    }
}

// Only these kinds hold one level in each byte, which is what the table replaces. Packed pixels
// and colours would be spoiled by it.
void applyGamma(GlyphBitmap& glyph)
{
    const bool hasGrays = glyph.kind == GlyphBitmapKind::Gray || glyph.kind == GlyphBitmapKind::Rgb ||
                          glyph.kind == GlyphBitmapKind::RgbRows;
    if (hasGrays && currentGammaIndex() != kNeutralGammaIndex)
        applyGammaTable(glyph.bytes(), int(glyph.byteCount), currentGammaIndex());
}

} // namespace

// -- finding ----------------------------------------------------------------------------------------------------------

uint32_t LVFreeTypeFace::lookUpGlyphIndex(Char32 code)
{
    if (!_face)
        return 0;
    // The capital at reduced size comes first. If the face lacks it or it is damaged, the
    // character's own glyph is tried below.
    if (const Char32 capital = smallCapitalFor(code)) {
        const uint32_t glyph = isDrawnHere(capital) ? FT_Get_Char_Index(_face, capital) : 0;
        // The flag goes along into the check, so the glyph is measured at the size it will be
        // drawn at. The result isn't stored: with bit 31 set it doesn't fit the 16-bit pages, and
        // is looked up anew each time.
        if (glyph && isIntact(glyph | kSmallCapital, capital))
            return glyph | kSmallCapital;
    }
    uint32_t glyph = isDrawnHere(code) ? glyphIndexInFile(code) : 0;
    if (glyph && !isIntact(glyph, code))
        glyph = 0;
    // A 0 is stored as well, so a missing character is searched for once. Larger indexes would be
    // cut to 16 bits or read as unknown, and are only returned.
    if (glyph < WidthPages::kUnknown)
        _glyphIndexes.store(code, uint16_t(glyph));
    return glyph;
}

// Some characters are left to others though the face may have them.
bool LVFreeTypeFace::isDrawnHere(Char32 code) const
{
    const bool isFormulaOperator = isCharBetween(code, 0x2061, 0x2064); // invisible; some faces show a dashed box
    if (isFormulaOperator)
        return false;
    // The bold A stands for the whole set: a face without it draws none of these letters, not even
    // the h at 0x210E.
    if (isFormulaLetter(code)) // text faces have a few of the alphabets, and a formula would mix typefaces
        return FT_Get_Char_Index(_face, kFirstFormulaLetter) != 0;
    // A face with a few signs of mathematics has no Greek. A book's own font may hold just the letters it needs.
    if (isCharBetween(code, U'Α', U'ω') && !_fontBytes && !FT_Get_Char_Index(_face, U'α'))
        return false;
    // While small capitals are on, a character that can be split into pieces is refused here.
    return !drawsSmallCapitals() || piecesOfChar(code).empty();
}

uint32_t LVFreeTypeFace::glyphIndexInFile(Char32 code) const
{
    // A tab is shown by the glyph of the space.
    if (code == '\t')
        code = ' ';
    if (const uint32_t glyph = FT_Get_Char_Index(_face, code))
        return glyph;

    // Fonts of symbols keep theirs at places of their own, and books write them as letters or as those places.
    constexpr Char32 kSymbols = 0xF000;
    const FT_CharMap charmap = _face->charmap;
    const bool hasSymbolsOnly = charmap && charmap->encoding == FT_ENCODING_MS_SYMBOL;
    // Here a letter is found at its symbol place: 'A', 0x41, is looked up as 0xF041.
    if (hasSymbolsOnly && code <= 0xFF)
        return FT_Get_Char_Index(_face, kSymbols + code);
    // The face may have a symbol table beside the active one. It is selected for this one
    // question.
    if (isCharBetween(code, kSymbols, kSymbols + 0xFF) && FT_Select_Charmap(_face, FT_ENCODING_MS_SYMBOL) == 0) {
        const uint32_t glyph = FT_Get_Char_Index(_face, code);
        // Must be undone before returning, or every later lookup would go through the symbol
        // table.
        FT_Set_Charmap(_face, charmap);
        return glyph;
    }

    const bool isHyphen = code == kSoftHyphen || code == kHyphen || code == kNoBreakHyphen;
    return isHyphen ? FT_Get_Char_Index(_face, '-') : 0; // many have it only as a minus: another typeface's stands out
}

// A damaged font can name glyphs that it doesn't have. Those behind the end of a cut file come as empty ones.
bool LVFreeTypeFace::isIntact(uint32_t glyphIndex, Char32 code)
{
    // Null means that the glyph can't be loaded at all. An empty outline is fine for a space but
    // not for an 'a', which is then left to another font. The measurement stays in the table,
    // where glyphMetrics can find it.
    const MeasuredGlyph* glyph = measureGlyph(glyphIndex);
    return glyph && (!glyph->isEmpty || !leavesInk(code));
}

bool LVFreeTypeFace::drawsSmallCapitals() const
{
    // A face of fixed sizes can't be set to the smaller size. The face must be loaded, which
    // callers check first.
    return (_extraOption & (kFeatureSmallCaps | kFeatureAllSmallCaps)) && FT_IS_SCALABLE(_face);
}

Char32 LVFreeTypeFace::smallCapitalFor(Char32 code) const
{
    if (!drawsSmallCapitals())
        return 0;
    Char32 capital = code;
    upperCaseChars32(&capital, 1);
    const bool isCapital = charPropFlags(code) & kCharUpperCase;
    // With kFeatureSmallCaps 'a' gives 'A', while 'A' gives 0 and keeps its full size. With
    // kFeatureAllSmallCaps 'A' gives 'A' too. A character that has no case gives 0.
    return capital != code || (isCapital && (_extraOption & kFeatureAllSmallCaps)) ? capital : 0;
}

LVFreeTypeFace::GlyphChoice LVFreeTypeFace::chooseGlyph(Char32 code, Char32 defaultChar, uint32_t passMask)
{
    if (const uint32_t glyph = ownGlyphIndex(code))
        return {glyph, code, nullptr};
    // Neither the fallback nor a look-alike is tried for a character with pieces; the caller gets
    // nothing to draw.
    if (!piecesOfChar(code).empty())
        return {};
    LVFont* fallback = getFallbackFont(passMask);
    // The fallback is handed over without asking whether it has the character; it answers for
    // itself. With no fallback either, the choice is empty.
    if (!defaultChar)
        return {0, code, fallback};

    // The candidate counts more than the font: for a bullet the order is the bullet here, the
    // bullet in the fallback, '*' here, '*' in the fallback, and then the default character. An
    // invisible character never becomes the default one, which would make it visible. A candidate
    // of 0 is skipped.
    for (const Char32 shown : {code, lookAlikeOf(code), isInvisibleChar(code) ? Char32(0) : defaultChar}) {
        if (const uint32_t glyph = shown ? ownGlyphIndex(shown) : 0)
            return {glyph, shown, nullptr};
        int value = 0;
        // The fallback gets no default character, so that it doesn't substitute on its own before
        // this loop has tried its next candidate. It still asks its own fallback, and the mask
        // gathers the bits of the fonts passed on the way.
        if (shown && fallback && fallback->lookupGlyph(0, shown, value, 0, passMask | _fallbackMask))
            return {0, shown, fallback};
    }
    return {};
}

bool LVFreeTypeFace::glyphMetrics(Char32 code, GlyphMetrics& metrics, Char32 defaultChar, uint32_t fallbackPassMask)
{
    const GlyphChoice choice = chooseGlyph(code, defaultChar, fallbackPassMask);
    // The substitute is already chosen, so the fallback gets 0 as its default character. When
    // false is returned from this face, metrics is left unchanged.
    if (choice.fallback)
        return choice.fallback->glyphMetrics(choice.code, metrics, 0, fallbackPassMask | _fallbackMask);
    const MeasuredGlyph* glyph = choice.glyph ? measureGlyph(choice.glyph) : nullptr;
    if (glyph)
        metrics = glyph->metrics;
    return glyph != nullptr;
}

bool LVFreeTypeFace::lookupGlyph(int kind, Char32 code, int& value, Char32 defaultChar, uint32_t fallbackPassMask)
{
    const GlyphChoice choice = chooseGlyph(code, defaultChar, fallbackPassMask);
    if (choice.fallback)
        return choice.fallback->lookupGlyph(kind, choice.code, value, 0, fallbackPassMask | _fallbackMask);
    // Kind 0 asks only whether there is a glyph, and its value is 0. This face answers no other
    // kind.
    if (!choice.glyph || kind != 0)
        return false;
    value = 0;
    return true;
}

// -- loading and rendering --------------------------------------------------------------------------------------------

// Only the fonts of books are checked, since that loads each glyph once more.
bool LVFreeTypeFace::isLoadable(uint32_t glyphIndex) const
{
    return !_fontBytes || hasLoadableParts(_face, glyphIndex);
}

bool LVFreeTypeFace::loadGlyph(uint32_t glyphIndex, GlyphForm form)
{
    // Relies on the order of GlyphForm: both fitted forms come last.
    const bool isFitted = form >= GlyphForm::FittedBitmap;
    const bool isRendered = form == GlyphForm::Bitmap || form == GlyphForm::FittedBitmap;
    // Monochrome wins over every antialias mode. Fitted glyphs are rendered as plain grays even
    // when the text around them uses sub-pixels.
    const RenderTarget target = _monochrome ? kMonoTarget
                                : isFitted  ? kLightTarget
                                            : targetOfAntialiasMode(_antialiasMode);
    const bool hasOwnStyle = _syntheticWeight == 0 && _italic != kSlanted;
    FT_Int32 flags = target.loadFlags | flagsOfHintingMode(_hintingMode);
    if (!isFitted && FT_HAS_COLOR(_face))
        flags |= FT_LOAD_COLOR;

    // A fitted glyph is stretched into a given box anyway, so it is loaded at full size.
    const bool isSmallCapital = (glyphIndex & kSmallCapital) && !isFitted;
    // The flag is no part of the index that FreeType knows, and must be gone before the next
    // calls.
    glyphIndex &= ~kSmallCapital;
    if (!isLoadable(glyphIndex))
        return false;
    // At size 24 this gives 19. The lower limit matters for size 1, where the percentage gives 0.
    if (isSmallCapital)
        FT_Set_Pixel_Sizes(_face, 0, FT_UInt(std::max(_size * kSmallCapitalPercent / 100, 1)));
    FT_Error error = FT_Load_Glyph(_face, glyphIndex, flags);
    // The font's own instructions ran past FreeType's limit. The glyph is loaded once more without
    // hinting rather than lost.
    if (error == FT_Err_Execution_Too_Long && _hintingMode == HintingByInstructions) {
        ZRLog::writeError("Font '%s': loading glyph too long!", _fileName.data());
        error = FT_Load_Glyph(_face, glyphIndex, flags | FT_LOAD_NO_HINTING);
    }
    // Comes before the test of the error: leaving with the small size set would shrink every glyph
    // loaded afterwards.
    if (isSmallCapital)
        FT_Set_Pixel_Sizes(_face, 0, FT_UInt(_size));
    if (error)
        return false;

    const FT_GlyphSlot slot = _face->glyph;
    // Style changes the outline, so it must come before rendering, and before the size check,
    // which then sees the final outline.
    if (!hasOwnStyle)
        synthesizeStyle();
    if (!isRenderableSize(*slot) || (isRendered && FT_Render_Glyph(slot, target.mode) != 0))
        return false;
    // Only shrinks, and only unfitted glyphs. For an outline request the metrics are scaled and
    // the pixels left alone.
    if (!isFitted && _scaleNum < _scaleDen)
        scaleGlyphSlot(slot, _scaleNum, _scaleDen, form == GlyphForm::Outline);
    return true;
}

void LVFreeTypeFace::synthesizeStyle()
{
    const FT_GlyphSlot slot = _face->glyph;
    if (slot->format != FT_GLYPH_FORMAT_OUTLINE)
        return;
    if (_syntheticWeight > 0) {
        FT_Outline_Embolden(&slot->outline, _syntheticStrength);
        // Emboldening grows the outline upwards and to the right from its lower left corner.
        // Moving it down by half shares the growth: with a strength of 32, 16 go above and 16
        // below. The metrics in the slot don't grow; extraAdvance accounts for the weight when
        // text is laid out.
        FT_Outline_Translate(&slot->outline, 0, -_syntheticStrength / 2);
    }
    if (_italic == kSlanted) {
        FT_GlyphSlot_Oblique(slot);
        slantBox(slot->metrics);
    }
}

const LVFreeTypeFace::MeasuredGlyph* LVFreeTypeFace::measureGlyph(uint32_t glyphIndex)
{
    // Glyphs 1 and 65 share entry 1, and the later one replaces the earlier, so a returned pointer
    // holds only until the next measurement. A small capital shares the entry of its plain glyph,
    // but the full index tells them apart.
    MeasuredGlyph& measured = _measuredGlyphs[glyphIndex % _measuredGlyphs.size()];
    // Unused entries have index 0, so without the first test glyph 0 would seem to be measured
    // already.
    if (glyphIndex != 0 && glyphIndex == measured.index)
        return &measured;
    // Nothing has been written yet, so after a failure the entry still holds its former glyph.
    if (!loadGlyph(glyphIndex, GlyphForm::Outline))
        return nullptr;
    const FT_GlyphSlot slot = _face->glyph;
    const FT_Glyph_Metrics& box = slot->metrics;
    const FT_Pos advance = std::abs(box.horiAdvance);
    GlyphMetrics& metrics = measured.metrics;
    metrics.width = uint16_t(roundedPixels(box.width));
    metrics.height = uint16_t(roundedPixels(box.height));
    metrics.originX = int16_t(roundedPixels(box.horiBearingX));
    metrics.originY = int16_t(roundedPixels(box.horiBearingY));
    metrics.advance = uint16_t(roundedPixels(advance));
    // Rounded once, from the exact difference: advance 640, bearing 32 and width 560 leave 48,
    // which is 1 pixel, whereas the rounded values 10, 1 and 9 would leave 0. A glyph without
    // width gets 0, or the whole advance of a space would count as its bearing.
    metrics.rightBearing = metrics.width ? int16_t(roundedPixels(advance - box.horiBearingX - box.width)) : int16_t(0);
    // In a colour face an outline without points is no sign of damage, since the picture may be
    // stored elsewhere.
    measured.isEmpty = slot->format == FT_GLYPH_FORMAT_OUTLINE && slot->outline.n_points == 0 && !FT_HAS_COLOR(_face);
    measured.index = glyphIndex;
    return &measured;
}

GlyphPixels LVFreeTypeFace::loadedBitmap() const
{
    const FT_Bitmap& bitmap = _face->glyph->bitmap;
    GlyphPixels pixels{bitmap.buffer, kindOfPixelMode(bitmap.pixel_mode), int(bitmap.width), int(bitmap.rows),
                       bitmap.pitch};
    // FreeType counts each sub-pixel as a column here, or as a row in the vertical mode: 30
    // columns are 10 pixels. The pitch stays in bytes.
    if (pixels.kind == GlyphBitmapKind::Rgb)
        pixels.width /= 3;
    if (pixels.kind == GlyphBitmapKind::RgbRows)
        pixels.height /= 3;
    return pixels;
}

GlyphPixels LVFreeTypeFace::loadedBitmapSize() const
{
    GlyphPixels pixels = loadedBitmap();
    if (_face->glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
        FT_BBox box;
        FT_Outline_Get_CBox(&_face->glyph->outline, &box);
        // Rounds outwards to whole pixels: from -10 to 70 touches the pixels -1, 0 and 1, so the
        // result is 3.
        const auto pixelsBetween = [](FT_Pos first, FT_Pos last) { return int(((last + 63) >> 6) - (first >> 6)); };
        pixels.width = pixelsBetween(box.xMin, box.xMax);
        pixels.height = pixelsBetween(box.yMin, box.yMax);
    }
    return pixels;
}

GlyphBitmap* LVFreeTypeFace::copyLoadedBitmap(Char32 code) const
{
    const GlyphPixels pixels = loadedBitmap();
    const unsigned bitmapRows = _face->glyph->bitmap.rows; // not those of pixels: each may have three
    // The glyph keeps its pitch and rows in 16 bits, and its rows are copied as one block from the
    // top, which a negative pitch rules out.
    if (pixels.pitch < 0 || pixels.pitch > INT16_MAX || bitmapRows > UINT16_MAX)
        return nullptr;
    // A space has no pixels: it still gets a glyph, with no bytes, so that its advance can be
    // cached.
    const size_t byteCount = pixels.bytes ? size_t(pixels.pitch) * bitmapRows : 0;
    GlyphBitmap* glyph = GlyphBitmap::create(code, byteCount);
    if (!glyph)
        return nullptr;
    if (byteCount > 0)
        memcpy(glyph->bytes(), pixels.bytes, byteCount);
    glyph->kind = pixels.kind;
    glyph->width = uint16_t(pixels.width);
    glyph->rows = uint16_t(pixels.height);
    glyph->pitch = int16_t(pixels.pitch);
    return glyph;
}

const GlyphBitmap* LVFreeTypeFace::renderGlyph(Char32 code, Char32 defaultChar, uint32_t fallbackPassMask)
{
    const GlyphChoice choice = chooseGlyph(code, defaultChar, fallbackPassMask);
    // Returns before the mutex is taken below; the fallback's own renderGlyph takes it.
    if (choice.fallback)
        return choice.fallback->renderGlyph(choice.code, 0, fallbackPassMask | _fallbackMask);
    if (!choice.glyph)
        return nullptr;
    // The bitmap is cached under the character shown, so all characters replaced by '*' share one.
    code = choice.code;

    // Held from the search to the storing, so that no other rendering replaces the slot between
    // loading the glyph and reading its pixels and position.
    const EngineMutexLock lock(glyphRenderMutex);
    if (const GlyphBitmap* cached = _glyphCache.find(code))
        return cached;
    if (!loadGlyph(choice.glyph, GlyphForm::Bitmap))
        return nullptr;

    GlyphBitmap* glyph = copyLoadedBitmap(code);
    if (!glyph)
        return nullptr;
    // The gamma becomes part of the cached pixels: a glyph found in the cache has the gamma of the
    // time it was rendered.
    applyGamma(*glyph);
    const FT_GlyphSlot slot = _face->glyph;
    glyph->originX = int16_t(slot->bitmap_left);
    glyph->originY = int16_t(slot->bitmap_top);
    // Rounded the same way as in measureGlyph, so that drawn and measured text agree.
    glyph->advance = uint16_t(roundedPixels(std::abs(slot->metrics.horiAdvance)));
    const bool isCombiningMark = glyph->originX < 0 && glyph->advance == 0;
    // A mark is placed back over the letter before it. With a strength of 64 it moves one more
    // pixel to the left, from -5 to -6.
    if (isCombiningMark) // the letter before it has grown
        glyph->originX = int16_t(glyph->originX - roundedPixels(_syntheticStrength));
    _glyphCache.put(glyph);
    return glyph;
}
