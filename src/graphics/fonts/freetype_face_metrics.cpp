/*
 * Supplies the sizes that formula layout asks a font for, mostly in 1/64 pixel. A request passes
 * the range check in fontMetricByIndex, then the kept values in layoutMetric, and is worked out on
 * the first call alone. Several values derive from the x-height or the script offsets through
 * layoutMetric again, so those basic ones must not depend on others.
 */
#include "graphics/fonts/freetype_face.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H

#include <cstdlib>

int LVFreeTypeFace::fontMetricByIndex(int index, bool wholePixels)
{
    if (!_face || index < 0 || index >= MathMetricCount)
        return 0;
    const int value = layoutMetric(MathMetric(index));
    return wholePixels ? roundedPixels(value) : value;
}

int LVFreeTypeFace::layoutMetric(MathMetric metric)
{
    int& value = _layoutMetrics[metric];
    // The reference is held while computeLayoutMetric may fill other entries through this method,
    // so _layoutMetrics must keep its storage in place, and no metric may depend on itself.
    if (value == kUnknownMetric)
        value = computeLayoutMetric(metric);
    return value;
}

const FT_Glyph_Metrics_* LVFreeTypeFace::plainGlyphMetrics(Char32 code)
{
    // Glyph 0 means the face has no such letter. The result points into the face's one glyph slot
    // and holds until the next load, so callers read it at once.
    const uint32_t glyph = FT_Get_Char_Index(_face, code);
    const bool isLoaded = glyph && isLoadable(glyph) && FT_Load_Glyph(_face, glyph, FT_LOAD_DEFAULT) == 0;
    return isLoaded ? &_face->glyph->metrics : nullptr;
}

// The MATH table is not read. What can't be told from the letters and the scripts' offsets is 0, among it the thickness
// of every rule: layout has its own smallest values.
int LVFreeTypeFace::computeLayoutMetric(MathMetric metric)
{
    const FT_Size_Metrics& size = _face->size->metrics;
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(_face, FT_SFNT_OS2));
    const auto scaled = [&](FT_Short TT_OS2::*field) { return os2 ? int(FT_MulFix(os2->*field, size.y_scale)) : 0; };
    // Half an em in 1/64 pixel: 640, or 10 pixels, at size 20.
    const int halfEm = _size * 32;

    switch (metric) {
    case MathXHeight:
        if (const FT_Glyph_Metrics* x = plainGlyphMetrics('x'))
            return int(x->horiBearingY);
        return scaled(&TT_OS2::sxHeight) > 0 ? scaled(&TT_OS2::sxHeight) : halfEm;
    case MathDigitWidth:
        if (const FT_Glyph_Metrics* zero = plainGlyphMetrics('0'))
            return int(std::abs(zero->horiAdvance));
        return halfEm;
    case MathFontSuperscriptOffset:
        if (const int offset = scaled(&TT_OS2::ySuperscriptYOffset))
            return std::abs(offset);
        return int(size.height / 3);
    case MathFontSubscriptOffset:
        if (const int offset = scaled(&TT_OS2::ySubscriptYOffset))
            return std::abs(offset);
        return int(size.height / 5);
    case MathAxisHeight: {
        constexpr Char32 kMinus = 0x2212;
        if (const FT_Glyph_Metrics* minus = plainGlyphMetrics(ownGlyphIndex(kMinus) ? kMinus : '-'))
            return int(minus->horiBearingY);
        return layoutMetric(MathXHeight) / 2;
    }

    case MathScriptPercent:
        // Percentages are plain numbers, not 1/64 pixels, so they are to be asked for with
        // wholePixels false.
        return 71;
    case MathScriptScriptPercent:
        return 50;
    case MathStretchedMinHeight:
        return int(_size * 64 * 1.41);
    case MathAccentBaseHeight:
        return layoutMetric(MathXHeight);

    case MathSuperscriptShiftUp:
        return layoutMetric(MathFontSuperscriptOffset);
    case MathSuperscriptBottomMin:
        return layoutMetric(MathXHeight) / 4;
    case MathSubscriptShiftDown:
        return layoutMetric(MathFontSubscriptOffset);
    case MathSubscriptTopMax:
    case MathSuperscriptBottomMaxWithSubscript:
        // Multiplying first keeps precision: an x-height of 7 pixels, 448, gives 1792 / 5 = 358.
        return 4 * layoutMetric(MathXHeight) / 5;

    case MathRadicalGapDisplay:
        return layoutMetric(MathXHeight) / 4;
    case MathRadicalKernBeforeDegree:
        return 320 * _size / 18; // 5/18 em
    case MathRadicalKernAfterDegree:
        return -640 * _size / 18;
    case MathRadicalDegreeRaisePercent:
        return 60;

    default:
        return 0;
    }
}
