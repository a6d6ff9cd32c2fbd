/*
 * Measures and draws runs of text with one FreeType face. Measuring adds up advances and kerning,
 * notes where a line may end and can hyphenate the last word that fits; drawing moves a pen in the
 * same way, so both have to agree on kerning, letter spacing and characters made of pieces. Marks
 * are set on the letter before them, and fitted text is rendered anew to fill a given box.
 * Advances and bearings are kept after the first lookup, under fontInstanceMutex.
 */
#include "graphics/fonts/freetype_face.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <array>

#include "core/concurrency.h"
#include "core/text/char_classes.h"
#include "style/language/hyphenation_manager.h"
#include "style/language/text_language.h"

namespace {

constexpr uint16_t kNothingToDraw = WidthPages::kUnknown - 1; // an advance that says: no font has a glyph

constexpr int64_t kMaxFittedPixels = 1 << 24; // more than any screen shows; FreeType renders the whole glyph

constexpr uint8_t kSpaceToWrapAt = CHARFLAG_SPACE | CHARFLAG_WRAP_AFTER;

constexpr auto kFlagsBelowDigits = [] {
    std::array<uint8_t, '0'> flags{};
    flags['\n'] = flags['\r'] = flags[' '] = kSpaceToWrapAt;
    flags['-'] = flags['/'] = CHARFLAG_DASH_WRAP_AFTER;
    return flags;
}();

// Takes codes from 0xA0 on. A no-break space is a space without a place to wrap; the spaces from
// 0x2000 on allow a break but aren't flagged as spaces, and the figure space and the no-break
// hyphen inside those ranges are left out.
uint8_t flagsOfRareChar(Char32 code)
{
    constexpr Char32 kArmenianHyphen = 0x58A;
    constexpr Char32 kFigureSpace = 0x2007;
    constexpr Char32 kNoBreakHyphen = 0x2011;
    constexpr Char32 kEmDash = 0x2014;

    if (code == kNoBreakSpace)
        return CHARFLAG_SPACE;
    if (0x2000 <= code && code <= kZeroWidthSpace && code != kFigureSpace)
        return CHARFLAG_WRAP_AFTER;
    if (code == kArmenianHyphen || (0x2010 <= code && code <= kEmDash && code != kNoBreakHyphen))
        return CHARFLAG_DASH_WRAP_AFTER;
    return 0;
}

// Where a line may end, as far as the character alone tells.
uint8_t flagsOfChar(Char32 code)
{
    if (code < kFlagsBelowDigits.size())
        return kFlagsBelowDigits[code];
    return code < 0xA0 ? 0 : flagsOfRareChar(code);
}

int clampedSpacing(int letterSpacing)
{
    return std::clamp(letterSpacing, 0, 1024);
}

// The move of the pen over a character. Marks on a letter have no advance and stay with it.
int penStep(int advance, int kerning, int extraAdvance)
{
    // With advance 10, kerning -1 and 2 extra the pen moves 11; with advance 0 it moves by the
    // kerning alone, so letter spacing isn't added a second time for a mark.
    return advance ? kerning + advance + extraAdvance : kerning;
}

// Only the last word that fits can be broken where the line ends.
void hyphenateLastWord(const Char32* text, int length, const uint16_t* ends, uint8_t* flags, int fitCount, int maxWidth,
                       int hyphenWidth, TextLanguageConfig* language)
{
    if (fitCount <= 3)
        return;
    int start = 0;
    int end = 0;
    bool hasRtl = false;
    locateWordSpan(text, length, fitCount - 1, start, end, hasRtl);
    if (hasRtl || start >= fitCount - 1 || end - start <= 3)
        return;

    // The hyphenator sees the word as if it were the whole text, also its part past the fit. The
    // values in ends aren't rebased: they still count from the start of the text, as maxWidth
    // does.
    text += start;
    ends += start;
    flags += start;
    length = end - start;
    if (language)
        language->hyphMethodInEffect().markHyphenationPoints(text, length, ends, flags, uint16_t(hyphenWidth),
                                                             uint16_t(maxWidth));
    else
        HyphenationManager::hyphenateMainLanguage(text, length, ends, flags, uint16_t(hyphenWidth), uint16_t(maxWidth));
}

template <class Compute>
int keptBearing(WidthPages& bearings, Char32 code, bool negativeOnly, Compute compute)
{
    // compute runs with the mutex held. The full bearing is kept and cut to 0 only on return, so
    // one entry serves callers with and without negativeOnly.
    const EngineMutexLock lock(fontInstanceMutex);
    uint16_t known = bearings.find(code);
    if (known == WidthPages::kUnknown) {
        known = WidthPages::fromBearing(compute());
        bearings.store(code, known);
    }
    const int bearing = WidthPages::toBearing(known);
    return negativeOnly ? std::min(bearing, 0) : bearing;
}

// An i and a j give up their dots to a mark above them. The Cyrillic letters look the same.
Char32 withoutDot(Char32 letter)
{
    const bool isI = letter == U'i' || letter == U'\u0456';
    const bool isJ = letter == U'j' || letter == U'\u0458';
    return isI ? U'ı' : isJ ? U'ȷ' : letter;
}

// A face makes its marks for one letter, mostly an x. On others they are moved to the letter's middle and height.
class MarkPlacer {
public:
    MarkPlacer(int fontSize, int xHeight, bool slanted) : _fontSize(fontSize), _xHeight(xHeight), _slanted(slanted) {}

    void passLetter(const GlyphBitmap& letter, int x)
    {
        // Twice the middle keeps the half pixel of odd widths: a letter at 10, 7 wide, gives 27,
        // and a mark 5 wide then starts at (27 - 5) / 2 = 11, a pixel in from either side.
        _middle2 = 2 * x + letter.width;
        _top = letter.originY;
        _bottom = letter.originY - letter.rows;
        _letterMiddle = (_top + _bottom) / 2;
        // An empty bitmap, such as a space's, has no rows, so a mark after it stays where the font
        // puts it.
        _hasLetter = letter.rows > 0;
    }

    // Moves the mark's corner, which is seen from the baseline, if there is a letter to put it on.
    void place(MarkSide side, const GlyphBitmap& mark, int& x, int& top)
    {
        if (!_hasLetter || side == MarkSide::None)
            return;
        if (side == MarkSide::Above) {
            // The font's own gap over an x is kept within limits: at size 20 and x-height 10, a
            // mark with its top at 15 and 3 rows has a gap of 2. Over a capital 14 high its top
            // goes to 14 + 2 + 3 = 19, and _top moves there, so the next mark is stacked on this
            // one.
            top = _top + gapOf(mark.originY - mark.rows - _xHeight) + mark.rows;
            _top = top;
        } else {
            top = std::min(_bottom, 0) - gapOf(-mark.originY);
            _bottom = top - mark.rows;
        }
        constexpr int kSlant = 5; // one to the right for so many up
        // Counted from the middle of the letter without its marks: a mark whose middle is 15
        // higher moves 3 to the right, one below moves left.
        const int lean = _slanted ? (top - mark.rows / 2 - _letterMiddle) / kSlant : 0;
        x = (_middle2 - mark.width) / 2 + lean;
    }

private:
    int gapOf(int designed) const { return std::clamp(designed, std::max(_fontSize / 20, 1), _fontSize / 10 + 1); }

    const int _fontSize;
    const int _xHeight;
    const bool _slanted;
    bool _hasLetter = false;
    int _middle2 = 0; // twice the x of the letter's middle
    int _letterMiddle = 0;
    int _top = 0; // of the letter and the marks on it
    int _bottom = 0;
};

// Soft hyphens are drawn at the end only; there one is enough.
template <class Draw>
void forEachDrawnChar(const Char32* text, int length, bool addHyphen, Draw draw)
{
    for (int i = 0; i < length; ++i) {
        if (text[i] != kSoftHyphen || i + 1 == length)
            draw(text[i] == '\t' ? ' ' : text[i], i + 1 < length ? text[i + 1] : 0);
    }
    // Reads the last character, so length must be at least 1; drawText has made sure of it.
    if (addHyphen && text[length - 1] != kSoftHyphen)
        draw(kSoftHyphen, 0);
}

void drawDecorations(LVDrawBuf& buffer, const LVFont& font, int x, int y, int penX, const TextDrawing& options)
{
    const int thickness = font.fontSize() < 31 ? 1 : 2;
    const int left = x - options.decorationBack;
    const int right = options.decorationWidth < 0 ? penX : std::min(x + options.decorationWidth, penX);
    const auto drawLine = [&](uint32_t flag, int top) {
        if (options.flags & flag)
            buffer.fillRectangle({left, top, right, top + thickness}, buffer.textColor());
    };
    drawLine(kTextUnderline, y + font.fontBaseline() + thickness);
    drawLine(kTextOverline, y + thickness);
    drawLine(kTextLineThrough, y + font.fontBaseline() - 2 * font.fontSize() / 7);
}

} // namespace

// -- single characters ------------------------------------------------------------------------------------------------

inline bool LVFreeTypeFace::advanceOf(Char32 code, Char32 defaultChar, uint32_t fallbackPassMask, int& advance)
{
    // The caller must hold fontInstanceMutex, here and in lookUpAdvance, since both use the kept
    // advances.
    advance = _advances.find(code);
    return advance < kNothingToDraw || lookUpAdvance(code, defaultChar, fallbackPassMask, advance);
}

// Looks first without a substitute and keeps even the answer that there is nothing to draw, so
// that search isn't repeated. Widths found by way of defaultChar go into _substituteAdvances,
// which is valid for one substitute at a time and is emptied when another comes.
bool LVFreeTypeFace::lookUpAdvance(Char32 code, Char32 defaultChar, uint32_t fallbackPassMask, int& advance)
{
    const auto keptAdvance = [&](WidthPages& advances, Char32 substitute) {
        uint16_t known = advances.find(code);
        if (known == WidthPages::kUnknown) [[unlikely]] {
            known = computeAdvance(code, substitute, fallbackPassMask);
            advances.store(code, known);
        }
        return known;
    };
    uint16_t known = keptAdvance(_advances, 0);
    if (known == kNothingToDraw && defaultChar) [[unlikely]] {
        if (std::exchange(_substitutedBy, defaultChar) != defaultChar)
            _substituteAdvances.clear();
        known = keptAdvance(_substituteAdvances, defaultChar);
    }
    advance = known;
    return known != kNothingToDraw;
}

// Marks get 0 even if the font gives them an advance. A character without a glyph may be the sum
// of its pieces, where a missing piece adds 0; the sum is capped below kNothingToDraw so that it
// can't be taken for that value.
uint16_t LVFreeTypeFace::computeAdvance(Char32 code, Char32 defaultChar, uint32_t fallbackPassMask)
{
    GlyphMetrics metrics;
    if (glyphMetrics(code, metrics, defaultChar, fallbackPassMask))
        return markSideOf(code) == MarkSide::None ? metrics.advance : 0;

    const std::u32string_view pieces = piecesOfChar(code);
    int width = 0;
    for (const Char32 piece : pieces)
        width += glyphMetrics(piece, metrics, defaultChar, fallbackPassMask) ? metrics.advance : 0;
    return pieces.empty() ? kNothingToDraw : uint16_t(std::min<int>(width, kNothingToDraw - 1));
}

int LVFreeTypeFace::charWidth(Char32 code, Char32 defaultChar)
{
    const EngineMutexLock lock(fontInstanceMutex);
    int advance = 0;
    return advanceOf(code, defaultChar, 0, advance) ? advance : 0;
}

int LVFreeTypeFace::hyphenWidth()
{
    return charWidth(kSoftHyphen, '?');
}

int LVFreeTypeFace::leftBearing(Char32 code, bool negativeOnly, bool italicOnly)
{
    if (italicOnly && !_italic)
        return 0;
    return keptBearing(_leftBearings, code, negativeOnly, [&] { return LVFont::leftBearing(code); });
}

int LVFreeTypeFace::rightBearing(Char32 code, bool negativeOnly, bool italicOnly)
{
    if (italicOnly && !_italic)
        return 0;
    return keptBearing(_rightBearings, code, negativeOnly, [&] { return LVFont::rightBearing(code); });
}

// -- measuring --------------------------------------------------------------------------------------------------------

inline int LVFreeTypeFace::kerningBetween(uint32_t leftGlyph, uint32_t rightGlyph)
{
    // Glyph 0 stands before the first character and for glyphs this face lacks; such pairs have no
    // kerning and skip the lookup.
    int pixels = 0;
    const bool isKnown = !leftGlyph || !rightGlyph || _kerning.find(leftGlyph, rightGlyph, pixels);
    return isKnown ? pixels : lookUpKerning(leftGlyph, rightGlyph);
}

int LVFreeTypeFace::lookUpKerning(uint32_t leftGlyph, uint32_t rightGlyph)
{
    leftGlyph &= ~kSmallCapital;
    rightGlyph &= ~kSmallCapital;
    int pixels = 0;
    FT_Vector kerning{};
    if (FT_Get_Kerning(_face, leftGlyph, rightGlyph, FT_KERNING_DEFAULT, &kerning) == 0)
        pixels = int(kerning.x >> 6);
    if (leftGlyph <= UINT16_MAX && rightGlyph <= UINT16_MAX)
        _kerning.store(leftGlyph, rightGlyph, pixels);
    return pixels;
}

int LVFreeTypeFace::extraAdvance(int letterSpacing) const
{
    return clampedSpacing(letterSpacing) + roundedPixels(_syntheticStrength);
}

// Returns how many characters end within maxWidth, and fills ends and flags for the whole length.
// With maxWidth 100 and three advances of 40 the ends are 40, 80 and 120 and the result is 2;
// further characters also get 120, so they too show as beyond the limit.
int LVFreeTypeFace::measureChars(const Char32* text, int length, uint16_t* ends, uint8_t* flags, int maxWidth,
                                 Char32 defaultChar, const TextMeasuring& options)
{
    if (length < 1 || !_face)
        return 0;
    const uint32_t passMask = options.fallbackPassMask;
    // A set bit of this font means the run has already been passed on from it, so the next font
    // takes over; without one this face does the work itself.
    if (passMask & _fallbackMask) {
        if (LVFont* fallback = getFallbackFont(passMask))
            return fallback->measureChars(text, length, ends, flags, maxWidth, defaultChar, options);
    }

    maxWidth = std::min(maxWidth, UINT16_MAX - 1); // so that a position above it can be written
    const int extra = extraAdvance(options.letterSpacing);
    const bool hasKerning = kerningActive();
    uint32_t previousGlyph = 0;
    int position = 0;
    int fitCount = 0;
    {
        const EngineMutexLock lock(fontInstanceMutex);
        for (; fitCount < length; ++fitCount) {
            const Char32 code = text[fitCount];
            uint8_t charFlags = flagsOfChar(code);
            int advance = 0;
            // A soft hyphen or a character with nothing to draw leaves the pen and previousGlyph
            // alone, so the characters around it are kerned as neighbours.
            if (code != kSoftHyphen && advanceOf(code, defaultChar, passMask, advance)) {
                int kerning = 0;
                if (hasKerning) {
                    const uint32_t glyph = ownGlyphIndex(code);
                    kerning = kerningBetween(previousGlyph, glyph);
                    previousGlyph = glyph;
                }
                // Kerning could pull the pen left of the start, and a negative position would wrap
                // in uint16_t.
                position = std::max(position + penStep(advance, kerning, extra), 0);
                if (position > maxWidth)
                    break;
                if (advance == 0)
                    charFlags |= CHARFLAG_ZERO_WIDTH;
            }
            ends[fitCount] = uint16_t(position);
            flags[fitCount] = charFlags;
        }
    }
    // The break left the loop before writing the character that didn't fit. Its entries and those
    // after it are filled here, before hyphenation, since the last word may run past the fit.
    std::transform(text + fitCount, text + length, flags + fitCount, flagsOfChar);
    std::fill(ends + fitCount, ends + length, uint16_t(std::min<int>(position, UINT16_MAX)));

    if (options.hyphenate)
        hyphenateLastWord(text, length, ends, flags, fitCount, maxWidth, hyphenWidth(), options.language);
    return fitCount;
}

// -- drawing ----------------------------------------------------------------------------------------------------------

int LVFreeTypeFace::drawText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32 defaultChar,
                             const TextDrawing& options)
{
    if (length < 1 || !_face)
        return 0;
    const uint32_t passMask = options.fallbackPassMask;
    if (passMask & _fallbackMask) {
        if (LVFont* fallback = getFallbackFont(passMask))
            return fallback->drawText(buffer, x, y, text, length, defaultChar, options);
    }
    const bool isFitted = options.flags & kTextFitted;
    const Rect clip = buffer.clipRect();
    // Text above or below the clip returns 0 like empty text, so the result can't be used as its
    // width there.
    if (y + (isFitted ? options.fittedHeight : _height) < clip.top || y >= clip.bottom)
        return 0;

    // Fitted text calls drawText of a fallback font with this mutex held, so one thread must be
    // able to lock it twice.
    const EngineMutexLock lock(fontInstanceMutex);
    const int penX = isFitted ? drawFittedText(buffer, x, y, text, length, defaultChar, options)
                              : drawPlainText(buffer, x, y, text, length, defaultChar, options);
    drawDecorations(buffer, *this, x, y, penX, options);
    return penX - x;
}

int LVFreeTypeFace::drawPlainText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32 defaultChar,
                                  const TextDrawing& options)
{
    const int extra = extraAdvance(options.letterSpacing);
    const bool hasKerning = kerningActive();
    MarkPlacer marks(_size, roundedPixels(layoutMetric(MathXHeight)), _italic != 0);
    uint32_t previousGlyph = 0;
    const auto drawChar = [&](Char32 code, int extraBehind) {
        const GlyphBitmap* bitmap = renderGlyph(code, defaultChar, options.fallbackPassMask);
        if (!bitmap)
            return false;
        int kerning = 0;
        if (hasKerning) {
            const uint32_t glyph = ownGlyphIndex(code);
            kerning = kerningBetween(previousGlyph, glyph);
            previousGlyph = glyph;
        }
        const MarkSide side = markSideOf(code);
        const int advance = side == MarkSide::None ? bitmap->advance : 0;
        // The pen already stands behind the letter's spacing: with a spacing of 5 the mark goes 5
        // pixels back.
        const int backToLetter = advance == 0 ? clampedSpacing(options.letterSpacing) : 0; // of a mark on it
        int left = x + kerning + bitmap->originX - backToLetter;
        int top = bitmap->originY;
        if (advance != 0)
            marks.passLetter(*bitmap, left);
        else
            marks.place(side, *bitmap, left, top);
        buffer.blendGlyph(left, y + _baseline - top, bitmap->pixels(), options.glyphColor);
        x += penStep(advance, kerning, extraBehind);
        return true;
    };

    forEachDrawnChar(text, length, options.addHyphen, [&](Char32 code, Char32 next) {
        // Tests only the very next character. The dotless form is used only if this face has a
        // glyph for it; otherwise the dotted letter stays.
        const Char32 dotless = next >= 0x300 && markSideOf(next) == MarkSide::Above ? withoutDot(code) : code;
        if (drawChar(dotless != code && ownGlyphIndex(dotless) ? dotless : code, extra))
            return;
        std::u32string_view pieces = piecesOfChar(code);
        // Letter spacing comes once, behind the last piece, and kerning is off within and around
        // the pieces, in keeping with computeAdvance, which adds up their plain advances.
        for (; !pieces.empty(); pieces.remove_prefix(1)) {
            previousGlyph = 0;
            drawChar(pieces.front(), pieces.size() == 1 ? extra : 0);
            previousGlyph = 0;
        }
    });
    return x;
}

int LVFreeTypeFace::drawFittedText(LVDrawBuf& buffer, int x, int y, const Char32* text, int length, Char32 defaultChar,
                                   const TextDrawing& options)
{
    const int width = options.fittedWidth / length; // of each character
    forEachDrawnChar(text, length, options.addHyphen, [&](Char32 code, Char32 /*next*/) {
        const GlyphChoice choice = chooseGlyph(code, defaultChar, options.fallbackPassMask);
        if (choice.fallback) {
            // Adding this font's bit marks it as already asked. The flags hold kTextFitted alone,
            // so decorations aren't drawn here and again for the whole text.
            const TextDrawing ofOne{.glyphColor = options.glyphColor,
                                    .flags = kTextFitted,
                                    .fittedWidth = width,
                                    .fittedHeight = options.fittedHeight,
                                    .fallbackPassMask = options.fallbackPassMask | _fallbackMask};
            x += choice.fallback->drawText(buffer, x, y, &choice.code, 1, 0, ofOne);
        } else if (choice.glyph) {
            drawGlyphFitted(buffer, choice.glyph, x, y, width, options.fittedHeight, options.glyphColor);
            x += width;
        }
    });
    return x;
}

void LVFreeTypeFace::drawGlyphFitted(LVDrawBuf& buffer, uint32_t glyphIndex, int x, int y, int width, int height,
                                     const Color32* color)
{
    const MeasuredGlyph* glyph = measureGlyph(glyphIndex);
    if (!glyph || glyph->metrics.width == 0 || glyph->metrics.height == 0)
        return;
    const GlyphMetrics& metrics = glyph->metrics;

    // The room for the ink: the glyph's bearings stay, and in a tall box a pixel above and below.
    const int margin = width < height ? 1 : 0;
    const int left = std::max<int>(metrics.originX, 0);
    // In a box 20 wide, bearings of 2 and 1 leave 17 for the ink. Negative bearings count as 0.
    const int inkWidth = std::max(width - left - std::max<int>(metrics.rightBearing, 0), 1);
    const int inkHeight = std::max(height - 2 * margin, 1);
    if (int64_t(inkWidth) * inkHeight > kMaxFittedPixels)
        return;

    // Scales the font size by the ratio of wanted to present ink: 60 wanted from 15 at size 20
    // gives 1024 / 256 = 4 times, so 80. At least 1, because FreeType takes 0 for the size of the
    // other direction.
    const auto sizeFor = [this](int wanted, int atOwnSize) {
        const int64_t ratio256 = int64_t(wanted) * 256 / std::max(atOwnSize, 1); // thin bars are 0 pixels wide
        return FT_UInt(std::max<int64_t>(_size * ratio256 / 256, 1));
    };
    const bool isScalable = FT_IS_SCALABLE(_face); // the sizes of others might not find back to this font's
    if (isScalable)
        FT_Set_Pixel_Sizes(_face, sizeFor(inkWidth, metrics.width), sizeFor(inkHeight, metrics.height));
    // In a formula each element measures the operators inside it again, which may be as high as a page.
    const bool isMeasured = buffer.onlyMeasures() && !_monochrome;
    if (loadGlyph(glyphIndex, isMeasured ? GlyphForm::FittedOutline : GlyphForm::FittedBitmap)) {
        const GlyphPixels bitmap = isMeasured ? loadedBitmapSize() : loadedBitmap();
        buffer.blendGlyph(x + left + std::max(inkWidth - bitmap.width, 0) / 2,
                          y + margin + std::max(inkHeight - bitmap.height, 0) / 2, bitmap, color);
    }
    // The other methods count on the face being at _size, so no return may come between the two
    // size changes. A width of 0 means the same as the height.
    if (isScalable)
        FT_Set_Pixel_Sizes(_face, 0, FT_UInt(_size));
}
