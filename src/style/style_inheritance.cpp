/*
 * Fills what the cascade left open in a style with the parent's values and resolves what is
 * relative to the parent. The parent has to be complete, since its values are copied as they
 * stand. The order of the steps counts: inheritFont settles the font size by which inheritSpacing
 * then measures line height and indent, and the text colour is settled before the borders that
 * refer to it.
 */
#include "style/style_inheritance.h"

#include <algorithm>

#include "dom/document.h"
#include "graphics/pixel_math.h"
#include "style/letter_sizes.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

void inheritKeywords(StyleRecord& style, const StyleRecord& parent)
{
    // Takes the field by pointer to member, so that each enum supplies its own Inherit. Properties
    // missing from the calls below, such as display, don't pass to children here.
    const auto inherit = [&]<class Code>(Code StyleProperties::*field) {
        if (style.*field == Code::Inherit)
            style.*field = parent.*field;
    };
    inherit(&StyleRecord::whiteSpace);
    inherit(&StyleRecord::textAlign);
    inherit(&StyleRecord::textAlignLast);
    inherit(&StyleRecord::textDecoration);
    inherit(&StyleRecord::textTransform);
    inherit(&StyleRecord::hyphenate);
    inherit(&StyleRecord::orphans);
    inherit(&StyleRecord::widows);
    inherit(&StyleRecord::listStyleType);
    inherit(&StyleRecord::listStylePosition);
    inherit(&StyleRecord::visibility);
    inherit(&StyleRecord::lineBreak);
    inherit(&StyleRecord::wordBreak);
    inherit(&StyleRecord::pageBreakBefore);
    inherit(&StyleRecord::pageBreakAfter);
    inherit(&StyleRecord::pageBreakInside);
    inherit(&StyleRecord::fontStyle);
    if (style.verticalAlign == StyleRecord::verticalAlignOf(VerticalAlign::Inherit)) {
        // A table's own alignment is its place in a line.
        const bool isRowOfTable = style.display == Display::TableRow && !isRowGroup(parent.display);
        style.verticalAlign = isRowOfTable ? StyleRecord::verticalAlignOf(VerticalAlign::Top) : parent.verticalAlign;
    }
}

// A keyword that the property has no use for counts as "inherit".
bool isOpen(StyleLength length)
{
    return length.isInherit() || length.isUnspecified();
}

// Expects a number as the parent's weight, since bolder and lighter compare by the order of the
// enum. Bolder makes W700 of W400 and W900 of W600; lighter makes W400 of W700 and W300 of W400.
FontWeight resolveFontWeight(FontWeight weight, FontWeight parent)
{
    using enum FontWeight;
    switch (weight) {
    case Inherit:
        return parent;
    case Normal:
        return W400;
    case Bold:
        return W700;
    case Bolder:
        return parent < W400 ? W400 : parent < W600 ? W700 : W900;
    case Lighter:
        return parent < W400 ? W100 : parent < W600 ? W300 : parent < W800 ? W400 : W700;
    default:
        return weight;
    }
}

StyleLength resolveFontSize(StyleLength size, StyleLength parent)
{
    if (isOpen(size) || size.isColor())
        return parent;
    if (!dependsOnFontSize(size))
        return size;
    // 150% of a parent's 20px is 150 * 20 / 100 = 30px; units other than percent and em count as
    // half an em. Both factors are fixed-point numbers, so kOne is divided out once. The product
    // needs 64 bits, and deep nesting may still exceed the field, hence the clamp.
    const int parentsPerUnit = size.isPercent() ? 100 : size.unit == StyleLengthUnit::em ? 1 : 2;
    const int64_t value = int64_t(size.value) * parent.value / (parentsPerUnit * StyleLength::kOne);
    return {parent.unit, int32_t(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX))};
}

void inheritFont(StyleRecord& style, const StyleRecord& parent, const LVFont& parentFont)
{
    if (style.fontFamily == GenericFontFamily::Any) {
        style.fontFamily = parent.fontFamily;
        // Of several fixed-width faces bold letters might get another than the text around them.
        const bool namesOnlyFamily = parent.fontName.isEmpty() && parent.fontFamily != GenericFontFamily::Monospace;
        // An empty name lets getFont choose a face by the family; otherwise the face that the
        // parent really got is fixed by name.
        style.fontName = namesOnlyFamily ? String8() : parentFont.typefaceName();
    }
    const int32_t inheritedFeatures = style.fontFeatures.value & kVariantsNormal ? 0 : parent.fontFeatures.value;
    // The mark has done its work once the parent's flags are kept out, and is removed so that the
    // computed value holds flags alone.
    style.fontFeatures = {StyleLengthUnit::unspecified,
                          int32_t((style.fontFeatures.value | inheritedFeatures) & ~kVariantsNormal)};
    style.fontWeight = resolveFontWeight(style.fontWeight, parent.fontWeight);
    style.fontSize = resolveFontSize(style.fontSize, parent.fontSize);
}

void inheritHints(StyleRecord& style, const StyleRecord& parent)
{
    // The other hints, such as the levels of a table of contents, count for the element that has
    // them and not for its children.
    constexpr int32_t kInheritedHints = kHintStrutConfined | kHintFitGlyphs;
    if (!style.hasHint(kHintNone))
        style.zrHint = {StyleLengthUnit::unspecified, style.zrHint.value | (parent.zrHint.value & kInheritedHints)};
}

// A height of "20px" is meant for the letters of the book, and grows with them.
StyleLength fitLineHeightToLetters(StyleLength height, StyleLength fontSize, ldomNode* node)
{
    const ldomDocument& document = *node->document();
    const int64_t absoluteHeight = absoluteSizeOf(height);
    const bool staysAsItIs = absoluteSizeOf(fontSize) != 0 && keepsAbsoluteSizes(document);
    if (absoluteHeight == 0 || staysAsItIs)
        return height;
    const int size = std::max(fontSizeToPixels(node, fontSize), 1);
    // As a multiple of the letters' size: where the scaled height comes to 30 pixels and the
    // letters to 20, this gives 1.5em.
    return {StyleLengthUnit::em, clampPixels(scaleToReader(absoluteHeight * StyleLength::kOne, document) / size)};
}

// Children inherit the height that "1.5em" gave the parent, but the factor of "1.5".
StyleLength inheritedLineHeight(StyleLength parent, int parentFontSize, ldomNode* node)
{
    if (!dependsOnFontSize(parent))
        return parent;
    // Both the base and the em are the parent's font size, so "150%" and "1.5em" at 20 pixels both
    // give 30, whatever size the child's letters have.
    const int64_t pixels = lengthToPixels(node, parent, parentFontSize, parentFontSize);
    return StyleLength::pixels(clampPixels(pixels * node->document()->interlineScale() / kInterlineScaleUnit));
}

// An indent of "1.5em" stays as wide in a drop cap or a footnote, whose em is another.
StyleLength inheritedIndent(const StyleRecord& parent, StyleLength fontSize, ldomNode* node)
{
    const StyleLength indent = parent.textIndent;
    if (fontSize == parent.fontSize || indent.isPercent() || !dependsOnFontSize(indent))
        return indent;
    // The marks sit in the lowest bits of the length itself. They are taken out before scaling and
    // the same bits cleared afterwards, or the arithmetic would turn them into others.
    const int32_t marks = indent.value & kIndentMarks;
    const int64_t parentSize = fontSizeToPixels(node, parent.fontSize);
    const int size = std::max(fontSizeToPixels(node, fontSize), 1);
    // 1.5em under a parent of 20 pixels becomes 2em for letters of 15: 30 pixels both times.
    return {indent.unit, (clampPixels((indent.value - marks) * parentSize / size) & ~kIndentMarks) | marks};
}

void inheritSpacing(StyleRecord& style, const StyleRecord& parent, const LVFont& parentFont, ldomNode* node)
{
    if (isOpen(style.textIndent))
        style.textIndent = inheritedIndent(parent, style.fontSize, node);
    // Browsers indent nothing by themselves, so books centre a paragraph without taking our indent away.
    const bool isIndentedByUs = (style.textIndent.value & kIndentMarks) == kDefaultIndentMark;
    // An indent that is marked as hanging, too, stays.
    if (style.textAlign == TextAlign::Center && isIndentedByUs)
        style.textIndent = StyleLength::pixels(0);
    if (style.lineHeight.isInherit())
        style.lineHeight = inheritedLineHeight(parent.lineHeight, parentFont.fontSize(), node);
    else
        style.lineHeight = fitLineHeightToLetters(style.lineHeight, style.fontSize, node);
    // "normal" is a keyword and so would pass for open, but it has to end the parent's spacing.
    if (isOpen(style.letterSpacing) && !style.letterSpacing.is(LengthKeyword::normal))
        style.letterSpacing = parent.letterSpacing;
}

// Light letters are meant for a dark ground. Where we can't read what that is they would be lost on the paper, so they
// have the reader's own colour.
void keepTextVisible(StyleRecord& style, const StyleRecord& parent)
{
    constexpr uint8_t kLightestReadable = 0xA0;
    const bool showsGroundOfParent = isOpen(style.backgroundColor) && style.backgroundImage.isEmpty();
    // The mark is handed down until an element has a ground of its own, so that text deep inside
    // is checked as well.
    if (showsGroundOfParent && parent.backgroundColor.is(LengthKeyword::unreadable))
        style.backgroundColor = parent.backgroundColor;
    if (style.backgroundColor.is(LengthKeyword::unreadable) && style.color.isColor() &&
        colorToGray8(Color32(style.color.value)) > kLightestReadable)
        style.color = StyleRecord::kNotGiven;
}

void inheritColors(StyleRecord& style, const StyleRecord& parent)
{
    if (isOpen(style.color) && !style.color.is(LengthKeyword::transparent))
        style.color = parent.color;
    // After the colour is inherited, because light letters may come from the parent; before the
    // borders, so that they take the colour that the text ends up with.
    keepTextVisible(style, parent);
    std::replace(style.borderColor.begin(), style.borderColor.end(), StyleRecord::kTextColor, style.color);

    // Rows and row groups are not painted: their background shows through that of the cells.
    const bool passesBackgroundOn =
        style.display == Display::TableCell || (style.display == Display::TableRow && isRowGroup(parent.display));
    if (passesBackgroundOn && isOpen(style.backgroundColor))
        style.backgroundColor = parent.backgroundColor;
    if (style.backgroundColor.is(LengthKeyword::currentColor))
        style.backgroundColor = style.color;
}

} // namespace

void completeStyleFromParent(StyleRecord& style, const StyleRecord& parent, const LVFont& parentFont, ldomNode* node)
{
    inheritKeywords(style, parent);
    inheritFont(style, parent, parentFont);
    inheritHints(style, parent);
    inheritSpacing(style, parent, parentFont, node);
    inheritColors(style, parent);
}
