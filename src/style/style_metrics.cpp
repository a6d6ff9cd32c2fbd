/*
 * Turns the values of a StyleRecord into what layout and drawing use: pixels, fonts, flags and
 * colours. Lengths go through lengthToPixels, which deals with keywords and zero, and
 * convertLength, which chooses the reference for each unit; the sums are done in 64 bits and
 * clamped at the end. getFont builds on the same conversions for its size. The results depend on
 * renderDpi and baseFontWeight, which all documents share, so what was worked out before a change
 * of these keeps the old setting.
 */
#include "style/style_metrics.h"

#include <algorithm>
#include <cstdio>

#include "dom/document.h"
#include "graphics/fonts/font_manager.h"
#include "graphics/fonts/generic_typeface.h"
#include "render/text/formatted_text.h"
#include "style/letter_sizes.h"
#include "style/running_text.h"
#include "style/style_record.h"

constinit int renderDpi = kCssDpi;

namespace {

constexpr int kMinWeight = 1;
constexpr int kMaxWeight = 999;
constexpr int kMinFontSize = 8;
constexpr int kMaxFontSize = 340;
constexpr int kDefaultBorderWidth = 2;
// Lengths are fixed-point numbers with this many bits after the point: 1.5 is stored as 384.
constexpr int kFractionBits = 8;

constinit int baseFontWeight = kRegularWeight;

int64_t scaleByDpi(int64_t value)
{
    return renderDpi == 0 || renderDpi == kCssDpi ? value : value * renderDpi / kCssDpi;
}

int defaultFontSize(const ldomNode* node)
{
    const FontRef& font = node->document()->defaultFont();
    return font ? font->fontSize() : 0;
}

// The size that "rem" refers to. An element with no page above it, or whose page has no font yet,
// gets the reader's default size.
int rootFontSize(const ldomNode* node)
{
    const ldomNode* page = pageAround(node);
    const LVFont* font = page ? page->font() : nullptr;
    return font ? font->fontSize() : defaultFontSize(node);
}

int emSize(const ldomNode* node, int em)
{
    // A caller may have to measure by another font than the node's, as inheritedLineHeight does
    // with the parent's size.
    if (em != kOwnFontSize)
        return em;
    const LVFont* font = node->font();
    return font ? font->fontSize() : defaultFontSize(node);
}

int64_t physicalPixels(StyleLengthUnit unit, int64_t value)
{
    if (renderDpi == 0)
        return 0;
    // The value times renderDpi, as kCssDpi cancels out. At 144 dpi, 72pt are 72 * 144 / 72 = 144
    // pixels. The fraction bits are shifted out last, to lose as little as possible.
    const int64_t asInches = kCssDpi * scaleByDpi(value);
    switch (unit) {
    case StyleLengthUnit::cm:
        return int64_t(double(asInches) / 2.54) >> kFractionBits;
    case StyleLengthUnit::mm:
        return int64_t(double(asInches) / 25.4) >> kFractionBits;
    case StyleLengthUnit::pt:
        return asInches / 72 >> kFractionBits;
    case StyleLengthUnit::pc:
        return asInches / 6 >> kFractionBits;
    default:
        return asInches >> kFractionBits;
    }
}

int64_t viewportPixels(const ldomDocument& document, StyleLengthUnit unit, int64_t value)
{
    const int width = document.pageWidth();
    const int height = document.pageHeight();
    const int extent = unit == StyleLengthUnit::vw     ? width
                       : unit == StyleLengthUnit::vh   ? height
                       : unit == StyleLengthUnit::vmin ? std::min(width, height)
                                                       : std::max(width, height);
    constexpr int kWhole = 100 * StyleLength::kOne;
    // Adding half of the divisor rounds to the nearest pixel: 50vw of a page 601 wide is 300.5 and
    // gives 301.
    return (value * extent + kWhole / 2) / kWhole;
}

// Fonts, pages and bases are in the screen's pixels already, so only the absolute units follow the resolution.
int64_t convertLength(const ldomNode* node, StyleLengthUnit unit, int64_t value, int base, int em)
{
    switch (unit) {
    case StyleLengthUnit::px:
        // Rounds to the nearest pixel, but an exact half goes down: 1.5px is 384, and (384 + 127)
        // >> 8 is 1. The units below cut the fraction off instead.
        return (scaleByDpi(value) + StyleLength::kOne / 2 - 1) >> kFractionBits;
    case StyleLengthUnit::em:
        return value * emSize(node, em) >> kFractionBits;
    case StyleLengthUnit::ex:
    case StyleLengthUnit::ch:
        // The additional bit of the shift halves the em, which stands in for the real measures of
        // the glyphs.
        return value * emSize(node, em) >> (kFractionBits + 1);
    case StyleLengthUnit::rem:
        return value * rootFontSize(node) >> kFractionBits;
    case StyleLengthUnit::vw:
    case StyleLengthUnit::vh:
    case StyleLengthUnit::vmin:
    case StyleLengthUnit::vmax:
        return viewportPixels(*node->document(), unit, value);
    case StyleLengthUnit::percent:
        return value * base / 100 >> kFractionBits;
    default:
        return physicalPixels(unit, value);
    }
}

int fontSizeOf(ldomNode* node, StyleLength size)
{
    if (!dependsOnFontSize(size))
        return fontSizeToPixels(node, size);
    // Relative sizes are resolved in completeStyleFromParent, where the parent's size is known.
    // Here it isn't, so the bare number is taken for pixels and reported.
    const int number = size.value >> kFractionBits;
    std::printf("ZRE WARNING: getFont: %d of unit %d\n", number, int(size.unit));
    return number;
}

// The reader's own, or one that has serifs or none as the book wants.
String8 typefaceOfFamily(GenericFontFamily family, const ldomDocument& document)
{
    const FontRef& readersFont = document.defaultFont();
    if (!readersFont)
        return {};
    return hasFaceOfRunningText(document, family) ? readersFont->typefaceName()
                                                  : genericTypefaceLike(*readersFont, family);
}

int fontWeightOf(FontWeight code)
{
    // Codes below W100 count as regular. The base then shifts all weights alike: set 100 above
    // regular, it makes 800 of W700, while W900 stops at 999.
    const int weight = code >= FontWeight::W100 ? (int(code) - int(FontWeight::W100) + 1) * 100 : kRegularWeight;
    return std::clamp(baseFontWeight + weight - kRegularWeight, kMinWeight, kMaxWeight);
}

uint32_t alignmentCode(TextAlign align, bool rightToLeft)
{
    switch (align) {
    case TextAlign::Left:
        return LSRC_ALIGN_LEFT;
    case TextAlign::Right:
        return LSRC_ALIGN_RIGHT;
    case TextAlign::Center:
        return LSRC_ALIGN_CENTER;
    case TextAlign::Justify:
        return LSRC_ALIGN_JUSTIFY;
    case TextAlign::Start:
        return rightToLeft ? LSRC_ALIGN_RIGHT : LSRC_ALIGN_LEFT;
    case TextAlign::End:
        return rightToLeft ? LSRC_ALIGN_LEFT : LSRC_ALIGN_RIGHT;
    // Auto and Inherit set no bits.
    default:
        return 0;
    }
}

uint32_t lastLineFlags(TextAlign align, bool rightToLeft)
{
    if (align < TextAlign::LeftIfNotFirst)
        return alignmentCode(align, rightToLeft) << LSRC_LAST_LINE_ALIGN_SHIFT;
    // Relies on both runs of the enum having the same order: CenterIfNotFirst is 10, and 10 - 8 +
    // 1 is 3, Center.
    const auto plain = TextAlign(int(align) - int(TextAlign::LeftIfNotFirst) + int(TextAlign::Left));
    return alignmentCode(plain, rightToLeft) << LSRC_LAST_LINE_ALIGN_SHIFT | LSRC_LAST_ALIGN_NOT_FIRST;
}

} // namespace

// The search starts at the parent, so a page is never its own; null when there is none above.
const ldomNode* pageAround(const ldomNode* node)
{
    const ldomNode* page = node->parentNode();
    while (page && page->nameId() != ElementId::html && page->nameId() != ElementId::DocFragment)
        page = page->parentNode();
    return page;
}

int applyRenderDpi(int value)
{
    return clampPixels(scaleByDpi(value));
}

void setBaseFontWeight(int weight)
{
    baseFontWeight = std::clamp(weight, kMinWeight, kMaxWeight);
}

int getBaseFontWeight()
{
    return baseFontWeight;
}

int lengthToPixels(ldomNode* node, StyleLengthUnit unit, int32_t value, int base, int em, bool keywordAsEm)
{
    // These are whole pixels of the screen already, without fraction bits, so they must not reach
    // the conversion.
    if (unit == StyleLengthUnit::screenPixels)
        return clampPixels(value);
    // For properties where a bare number is a factor of the font size.
    if (unit == StyleLengthUnit::unspecified && keywordAsEm)
        unit = StyleLengthUnit::em;
    // Depends on the order of StyleLengthUnit, where the convertible units run from px to percent.
    if (value == 0 || unit < StyleLengthUnit::px || unit > StyleLengthUnit::percent)
        return 0;

    const int pixels = clampPixels(convertLength(node, unit, value, base, em));
    // A length that isn't zero stays visible: 0.2px rounds to 0 and becomes 1.
    return pixels == 0 && renderDpi != 0 ? 1 : pixels;
}

int getBorderWidth(ldomNode* node, int side)
{
    const StyleRecord* style = node->style();
    return style ? getBorderWidth(node, *style, side) : 0;
}

int getBorderWidth(ldomNode* node, const StyleRecord& style, int side)
{
    if (side < kBorderTop || side > kBorderLeft || style.borderStyle(side) == BorderStyle::None)
        return 0;
    const StyleLength width = style.borderWidth[size_t(side)];
    // A zero with a unit is a wish for no border. A width that was left open also comes to 0
    // pixels below, but gets the default of 2.
    if (width.unit > StyleLengthUnit::unspecified && width.value == 0)
        return 0;
    const int pixels = lengthToPixels(node, width, 0);
    return pixels != 0 ? pixels : kDefaultBorderWidth;
}

// Called for one candidate after the other with the same runningWidth, it leaves the widest border
// in targetStyle. Style, width and colour are taken together, so that they stem from one element.
void collapseBorderSide(StyleRecord& targetStyle, int& runningWidth, int side, ldomNode* node, bool preferOnTie)
{
    const StyleRecord& style = *node->style();
    const int width = getBorderWidth(node, style, side);
    if (width < runningWidth || (width == runningWidth && !preferOnTie))
        return;
    targetStyle.borderStyle(side) = style.borderStyle(side);
    targetStyle.borderWidth[size_t(side)] = style.borderWidth[size_t(side)];
    targetStyle.borderColor[size_t(side)] = style.borderColor[size_t(side)];
    runningWidth = width;
}

void getFont(FontRef& result, ldomNode* node, const StyleRecord& style, int documentId)
{
    const int size = std::clamp(fontSizeOf(node, style.fontSize), kMinFontSize, kMaxFontSize);
    const auto find = [&](const String8& typefaces, int fontsOfDocument) {
        return globalFontManager->findOrCreateFont(size, fontWeightOf(style.fontWeight),
                                                   style.fontStyle == FontStyle::Italic, style.fontFamily, typefaces,
                                                   style.fontFeatures.value, fontsOfDocument, true);
    };

    // A face that was registered may still fail to load; the text must get some font all the same.
    const bool namesFace = !style.fontName.isEmpty();
    // Three attempts: the wanted face with the document's own fonts, then any face of the same
    // size, weight and family, then the reader's font. Without that the result stays empty, which
    // takeFontOfStyle checks.
    result = find(namesFace ? style.fontName : typefaceOfFamily(style.fontFamily, *node->document()), documentId);
    if (!result)
        result = find(String8(), -1);
    if (!result)
        result = node->document()->defaultFont();
}

uint32_t getTextAlignFlags(bool computeAlignment, const StyleRecord* style, uint32_t flags, LineDirection direction)
{
    if (!style)
        return flags;
    if (computeAlignment) {
        const bool rightToLeft = direction == LineDirection::Rtl;
        // The flags passed in may carry another element's alignment, and adding bits to it would
        // make a third one.
        flags &= ~(LSRC_ALIGN_MASK | LSRC_LAST_LINE_ALIGN_MASK | LSRC_LAST_ALIGN_NOT_FIRST);
        flags |= alignmentCode(style->textAlign, rightToLeft) | lastLineFlags(style->textAlignLast, rightToLeft);
    }

    flags &= ~(LSRC_PREFORMATTED | LSRC_NOWRAP);
    // Pre, PreWrap and BreakSpaces, by the order of the enum; PreLine stands before them and sets
    // neither flag.
    if (style->whiteSpace >= WhiteSpace::Pre)
        flags |= LSRC_PREFORMATTED;
    else if (style->whiteSpace == WhiteSpace::NoWrap)
        flags |= LSRC_NOWRAP;
    // Unlike the flags above, this one is not cleared first, so it stays if the caller passed it
    // in.
    if (style->hasHint(kHintFitGlyphs))
        flags |= LSRC_FIT_GLYPHS;
    return flags;
}

Color32 textColorOf(const StyleRecord& style)
{
    if (style.color.isColor())
        return Color32(style.color.value);
    // Transparent text needs a value of its own, as kSourceColorNone only says that the style
    // names no colour.
    return style.color.is(LengthKeyword::transparent) ? kSourceColorInvisible : kSourceColorNone;
}

Color32 backgroundColorOf(const StyleRecord& style)
{
    // Here every keyword, transparent and unreadable included, means that there is no colour to
    // paint.
    return style.backgroundColor.isColor() ? Color32(style.backgroundColor.value) : kSourceColorNone;
}
