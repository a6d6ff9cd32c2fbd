/*
 * Turns the attributes of MathML elements into fields of their style records. Later steps override
 * earlier ones: first the built-in rules, then font size, colours and side margins, and last what
 * is peculiar to the element. Sizes come from the font of the parent or, for the boxes of radicals
 * and fractions, of the owner, so ancestors must have their fonts first. What mathmlApplyStyle
 * reads and what mathmlCollectStyleInputs records must be changed together, or elements with
 * different styles would look alike to it.
 */
#include "render/mathml/math_style.h"

#include "core/fingerprint.h"
#include "core/text/string_convert.h"
#include "dom/tree/node.h"
#include "graphics/fonts/font.h"
#include "render/mathml/math_element.h"
#include "render/mathml/math_length.h"
#include "render/mathml/math_names.h"
#include "render/mathml/math_stylesheet.h"
#include "render/mathml/radical_sign.h"
#include "style/css/style_selector.h"
#include "style/css/style_sheet.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

// Without a usable length in the attribute, the property keeps what the rules before gave it.
void takeLength(StyleLength& property, const ldomNode* element, uint16_t attributeId, MathLengthOptions options = {})
{
    property = mathLengthOf(element, attributeId, options).value_or(property);
}

void takeColor(StyleLength& property, const ldomNode* element, uint16_t attributeId)
{
    if (!element->hasAttribute(attributeId))
        return;
    // Has to be a named variable, since the cursor points into its buffer during the parse.
    const String8 text = string32ToUtf8(element->attributeValue(attributeId));
    const Char8* cursor = text.data();
    parseStyleColor(cursor, property);
}

// -- fonts ------------------------------------------------------------------------------------------------------------

void chooseMathFaces(StyleRecord& style, const LVFont& parentFont)
{
    // A generic family that is already chosen stays, and so does a parent's font that has its own
    // OpenType math data.
    if (style.fontFamily != GenericFontFamily::Any || parentFont.hasOpenTypeMath())
        return;
    style.fontFamily = GenericFontFamily::SansSerif;
    style.fontName = kMathFaceList;
}

// `change` is a value of MN.
int scriptFontSize(LVFont& parentFont, const String32& change)
{
    constexpr int kUsualPercent = 71;
    // A font without the metric gives zero or less and gets the fallback. This also keeps the
    // divisions by `script` below from dividing by zero.
    const auto percentOr = [&](MathMetric metric, int fallback) {
        const int percent = parentFont.fontMetricByIndex(metric, false);
        return percent > 0 ? percent : fallback;
    };
    const int script = percentOr(MathScriptPercent, kUsualPercent);
    const int scriptScript = percentOr(MathScriptScriptPercent, 50);

    // Counts in 64ths of a pixel, so that rounding happens once, at the end. The values starting
    // with 1 divide by the script percentage because the parent's size already contains it. With
    // 71 and 50 percent, a size of 20 becomes 14 for 0+1, and 14 becomes 10 for 1+1, which is half
    // of the 20. An unlisted value keeps the parent's size.
    int size64 = parentFont.fontSize() * 64;
    if (change == U"0+1")
        size64 = size64 * script / 100;
    else if (change == U"0+2")
        size64 = size64 * scriptScript / 100;
    else if (change == U"1+1")
        size64 = size64 * scriptScript / script;
    else if (change == U"1+2")
        size64 = size64 * scriptScript / script * kUsualPercent / 100;
    else if (change == U"+1")
        size64 = size64 * kUsualPercent / 100;
    else if (change == U"+2")
        size64 /= 2;
    return (size64 + 32) >> 6;
}

bool isAccentBox(const ldomNode* box)
{
    const ldomNode* owner = box->parentThroughBoxes();
    const int index = box->indexInParent();
    return (isOverscriptPlace(owner->nameId(), index) && owner->hasAttribute(AttributeId::Maccent)) ||
           (isUnderscriptPlace(owner->nameId(), index) && owner->hasAttribute(AttributeId::Maccentunder));
}

void chooseFontSize(ldomNode* node, StyleRecord& style, LVFont& parentFont)
{
    // An accent keeps the size of its surroundings, even if it has the attribute.
    if (node->hasAttribute(AttributeId::MN) && !isAccentBox(node))
        style.fontSize = StyleLength::pixels(scriptFontSize(parentFont, node->attributeValue(AttributeId::MN)));

    // Replaces the size set above. Lengths that depend on the font size stay relative, while
    // others are turned into pixels at once.
    const String32 size = mathmlLowerAttribute(node, AttributeId::mathsize);
    if (size == U"small")
        style.fontSize = {StyleLengthUnit::em, StyleLength::kOne * 3 / 4};
    else if (size == U"big")
        style.fontSize = {StyleLengthUnit::em, StyleLength::kOne * 3 / 2};
    else if (parseMathLength(size, style.fontSize, {.allowPercent = true}) && !dependsOnFontSize(style.fontSize))
        style.fontSize = StyleLength::pixels(lengthToPixels(node, style.fontSize, 0)); // as it is written
}

// -- radicals and fractions -------------------------------------------------------------------------------------------

void setRule(StyleRecord& style, BorderSide side, StyleLength thickness)
{
    // A border needs a style besides its width to be drawn, so both are set together, and a width
    // of zero turns the border off.
    style.borderWidth[side] = thickness;
    style.borderStyle(side) = thickness.value == 0 ? BorderStyle::None : BorderStyle::Solid;
}

// The first box is the radicand, whose borders are the stem and the bar of the sign. The second shows the hook, and
// above it the index of a root.
void styleRadicalBox(const ldomNode* box, const ldomNode* radical, StyleRecord& style)
{
    // At least one pixel, or a small font could lose the bar and the stem.
    const int thickness = std::max(mathMetricOf(radical, MathRadicalRuleThickness), 1);
    const bool display = radical->hasAttribute(AttributeId::MD);
    const StyleLength gap =
        StyleLength::pixels(mathMetricOf(radical, display ? MathRadicalGapDisplay : MathRadicalGap));
    if (box->indexInParent() == 0) {
        setRule(style, kBorderTop, StyleLength::pixels(thickness));
        setRule(style, kBorderLeft, StyleLength::pixels(thickness));
        style.padding[kSideTop] = style.padding[kSideLeft] = style.padding[kSideRight] = gap;
        return;
    }

    // The sign is an image and can't take up the text colour when drawn, so the colour goes into
    // making it.
    const StyleLength color = box->parentNode()->style()->color;
    const RadicalSignImage sign =
        mathmlRadicalSignImage(radical->font()->fontSize(), thickness, color.isColor() ? Color32(color.value) : 0);
    style.backgroundImage = sign.url;
    style.backgroundRepeat = BackgroundRepeat::NoRepeat;
    style.backgroundPosition = BackgroundPosition::RightBottom;
    // Keeps the box from being narrower than the image. A square root has no index, so there this
    // is the exact width.
    style.minWidth = StyleLength::pixels(sign.width);
    if (radical->nameId() == ElementId::msqrt) {
        style.width = style.minWidth;
        return;
    }
    style.padding[kSideLeft] = StyleLength::pixels(mathMetricOf(radical, MathRadicalKernBeforeDegree));
    style.padding[kSideRight] = gap;
    // Reserves the height of the image below the index, so that the two don't overlap.
    style.padding[kSideBottom] = StyleLength::pixels(sign.height);
    style.verticalAlign = StyleRecord::verticalAlignOf(VerticalAlign::Top);
    style.textAlign = TextAlign::End;
}

StyleLength fractionBarThickness(const ldomNode* fraction)
{
    const String32 wish = mathmlLowerAttribute(fraction, AttributeId::linethickness);
    // Lengths other than percentages are returned as they are, even zero, which makes setRule drop
    // the bar. A percentage is taken of the font's own thickness: 200% of 2 pixels is 4. Zero
    // percent returns early because the clamp at the end would raise it to 1, as it does for
    // `thin`, where half of 1 pixel is cut to 0.
    int64_t pixels = mathMetricOf(fraction, MathFractionRuleThickness);
    if (StyleLength length; parseMathLength(wish, length, {.allowPercent = true})) {
        if (!length.isPercent())
            return length;
        if (length.value == 0)
            return StyleLength::pixels(0);
        pixels = pixels * length.value / (100 * StyleLength::kOne);
    } else if (wish == U"thin") {
        pixels /= 2;
    } else if (wish == U"thick") {
        pixels *= 2;
    }
    return StyleLength::pixels(int(std::clamp<int64_t>(pixels, 1, kMaxLengthPixels)));
}

void styleMathBox(const ldomNode* box, StyleRecord& style)
{
    // The second box of a fraction is its denominator, and the bar is that box's top border.
    const ldomNode* owner = box->parentThroughBoxes();
    if (isMathRadicalId(owner->nameId()) && owner->font())
        styleRadicalBox(box, owner, style);
    else if (owner->nameId() == ElementId::mfrac && box->indexInParent() == 1)
        setRule(style, kBorderTop, fractionBarThickness(owner));
}

// -- spaces and glyphs ------------------------------------------------------------------------------------------------

std::optional<StyleLength> extentOf(const ldomNode* space, uint16_t attributeId)
{
    // A length of zero counts as none, so it doesn't turn the space into a block.
    const std::optional<StyleLength> length = mathLengthOf(space, attributeId);
    return length && length->value != 0 ? length : std::nullopt;
}

// Asks only whether the attributes are there, so a height of zero counts here, unlike in extentOf.
bool hasVerticalExtent(const ldomNode* space)
{
    return space->hasAttribute(AttributeId::height) || space->hasAttribute(AttributeId::depth);
}

void styleSpace(ldomNode* space, StyleRecord& style, int parentFontSize)
{
    const String32 lineBreak = mathmlLowerAttribute(space, AttributeId::linebreak);
    // A forced break keeps the style it has from the stylesheet, which makes the line break, and
    // its sizes are ignored.
    if (lineBreak == U"newline" || lineBreak == U"indentingnewline")
        return;

    const auto width = extentOf(space, AttributeId::width);
    const auto height = extentOf(space, AttributeId::height);
    const auto depth = extentOf(space, AttributeId::depth);
    if (width || height || depth || lineBreak == U"goodbreak")
        style.display = Display::InlineBlock;
    style.width = width.value_or(style.width);
    if (!height && !depth)
        return;

    // Height and depth may have different units, so they are added in pixels, with em taken from
    // the font size just chosen for this space. With a parent's size of 20 and a font size of
    // 0.75em, em is 15, and 2em of height with 1em of depth make 45.
    const bool hasOwnSize = !style.fontSize.isInherit() && !style.fontSize.isUnspecified();
    const int em = hasOwnSize ? lengthToPixels(space, style.fontSize, parentFontSize, parentFontSize) : parentFontSize;
    const auto pixelsOf = [&](const auto& extent) { return extent ? lengthToPixels(space, *extent, 0, em) : 0; };
    style.height = StyleLength::pixels(pixelsOf(height) + pixelsOf(depth));
}

// The attributes are those of the image's parent, not of the image, which is why
// mathmlCollectStyleInputs refuses images.
void styleGlyphImage(const ldomNode* glyph, StyleRecord& style)
{
    takeLength(style.width, glyph, AttributeId::width, {.allowPercent = true});
    takeLength(style.height, glyph, AttributeId::height, {.allowPercent = true});
    takeLength(style.verticalAlign, glyph, AttributeId::valign, {.allowPercent = true, .allowNegative = true});
}

void styleByElement(ldomNode* node, const ldomNode* parent, StyleRecord& style)
{
    switch (node->nameId()) {
    case ElementId::math:
        return chooseMathFaces(style, *parent->font());
    case ElementId::msqrt:
    case ElementId::mroot:
        // The metric is read from the parent, since the element's own font depends on the style
        // being computed.
        style.margin[kSideTop] = StyleLength::pixels(mathMetricOf(parent, MathRadicalExtraAscender));
        return;
    case ElementId::mathBox:
        return styleMathBox(node, style);
    case ElementId::mtable:
        return takeLength(style.width, node, AttributeId::width);
    case ElementId::mspace:
        return styleSpace(node, style, parent->font()->fontSize());
    case ElementId::mpadded:
        takeLength(style.padding[kSideLeft], node, AttributeId::lspace);
        return takeLength(style.verticalAlign, node, AttributeId::voffset, {.allowNegative = true});
    case ElementId::img:
        return styleGlyphImage(parent, style);
    }
}

} // namespace

void mathmlApplyStyle(ldomNode* node, StyleRecord& style)
{
    mathStyleSheetOf(*node->document()).applyToNode(node, style);
    const ldomNode* parent = node->parentNode();
    if (!parent || !parent->font())
        return;

    // Must run before styleByElement, where styleSpace reads the font size chosen here.
    chooseFontSize(node, style, *parent->font());
    takeColor(style.color, node, AttributeId::mathcolor);
    takeColor(style.backgroundColor, node, AttributeId::mathbackground);
    takeLength(style.margin[kSideLeft], node, AttributeId::ML, {.allowDigit = true});
    takeLength(style.margin[kSideRight], node, AttributeId::MR, {.allowDigit = true});
    styleByElement(node, parent, style);
}

bool mathmlCollectStyleInputs(ElementSurroundings& element, std::vector<MatchedRule>& rules, Fingerprint& inputs)
{
    const ldomNode* node = &element.element();
    const uint16_t id = element.name();
    const ldomNode* parent = node->parentNode();
    if (id == ElementId::img || !parent || !parent->font() || (id == ElementId::mspace && hasVerticalExtent(node)))
        return false;
    // These boxes take metrics and attributes from their owner, which the box's own attributes
    // don't show.
    if (id == ElementId::mathBox) {
        const uint16_t ownerId = node->parentThroughBoxes()->nameId();
        if (isMathRadicalId(ownerId) || ownerId == ElementId::mfrac)
            return false;
    }

    bool isScript = false;
    for (const ldomAttributeEntry& attribute : node->attributeEntries()) {
        isScript = isScript || attribute.nameId == AttributeId::MN;
        // An id usually differs for each element and would keep otherwise equal ones apart. If a
        // rule selects by it, the rule's serial still goes in below.
        if (attribute.nameId != AttributeId::id)
            inputs.add(attribute.nameId, attribute.valueId);
    }
    mathStyleSheetOf(*node->document()).findMatchingRules(element, rules);
    // Whether a script is an accent depends on its place and its owner, so the answer is added by
    // itself.
    inputs.add(isScript && isAccentBox(node), uint32_t(rules.size()));
    for (const MatchedRule& rule : rules)
        inputs.add(rule.serial);
    return true;
}

void applyMspaceBaseline(ldomNode* node, int& baseline)
{
    if (node->isInternalBox())
        node = node->firstChildThroughBoxes();
    // The wrapper may have turned out to be empty.
    if (!node || node->nameId() != ElementId::mspace)
        return;

    // The height lies above the baseline and the depth below it: 30 and 15 make a box of 45 with
    // its baseline at 30. With a depth alone, the whole box hangs below the baseline, and with
    // neither the baseline stays as it was.
    if (const auto height = extentOf(node, AttributeId::height))
        baseline = lengthToPixels(node, *height, 0);
    else if (extentOf(node, AttributeId::depth))
        baseline = 0;
}
