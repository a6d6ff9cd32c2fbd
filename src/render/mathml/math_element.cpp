/*
 * Gives the other MathML code its access to attributes, font measures and the operator inside an
 * element, and keeps no state of its own. Truth values are compared in lower case, so "TRUE"
 * counts as true. Measures come from the font first and from a table of percentages second.
 */
#include "render/mathml/math_element.h"

#include "dom/tree/node.h"
#include "graphics/fonts/font.h"

namespace {

// For fonts that name no value of their own, in hundredths of an em. Without these the halves of a fraction would touch
// its bar, limits their operator or the next line's, and a superscript would stand clear above its base.
int fallbackPercentOf(MathMetric metric)
{
    switch (metric) {
    case MathFractionNumeratorGapMin:
    case MathFractionDenominatorGapMin:
    case MathOverscriptGapMin:
    case MathUnderscriptGapMin:
    case MathRadicalGap:
    case MathOverscriptExtraAscender:
    case MathUnderscriptExtraDescender:
        return 10;
    case MathFractionNumeratorGapMinDisplay:
    case MathFractionDenominatorGapMinDisplay:
    case MathStackGapMin:
    case MathUpperLimitGapMin:
    case MathLowerLimitGapMin:
    case MathSubSuperscriptGapMin:
        return 15;
    case MathSuperscriptBaselineDropMax:
        return 25;
    case MathStackGapMinDisplay:
    case MathSuperscriptShiftUpCramped:
        return 30;
    default:
        return 0;
    }
}

} // namespace

String32 mathmlLowerAttribute(const ldomNode* element, uint16_t attributeId)
{
    String32 value = element->attributeValue(attributeId);
    if (!value.isEmpty())
        value.toLowerCase();
    return value;
}

String32 mathAttributeOr(const ldomNode* element, uint16_t attributeId, const Char32* whenAbsent)
{
    // An attribute that is present but empty yields an empty string, not the default, so an
    // mfenced with empty separators gets none instead of commas.
    return element->hasAttribute(attributeId) ? element->attributeValue(attributeId) : String32(whenAbsent);
}

bool isMathAttributeTrue(const ldomNode* element, uint16_t attributeId)
{
    return mathmlLowerAttribute(element, attributeId) == U"true";
}

void setMathAttribute(ldomNode* element, uint16_t attributeId, const Char32* value)
{
    element->assignAttribute(NamespaceId::none, attributeId, value);
}

int mathMetricOf(const ldomNode* element, MathMetric metric)
{
    LVFont* font = element->font();
    if (!font)
        return 0;
    const int own = font->fontMetricByIndex(metric, true);
    // A 0 from the font counts as no value. Adding 50 rounds to the nearest pixel: at size 24, 15
    // percent gives (360 + 50) / 100 = 4.
    return own != 0 ? own : (font->fontSize() * fallbackPercentOf(metric) + 50) / 100;
}

ldomNode* mathmlCoreOperator(ldomNode* element)
{
    // Only an element with Memb is entered; one without it is passed over for its next sibling.
    // The walk doesn't climb back, so it ends with null once a level has no more siblings.
    while (element && element->nameId() != ElementId::mo) {
        element = element->hasAttribute(AttributeId::Memb) ? element->firstChildThroughBoxes(true)
                                                           : element->nextSiblingThroughBoxes(true);
    }
    return element;
}
