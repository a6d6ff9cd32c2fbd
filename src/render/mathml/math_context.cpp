#include "render/mathml/math_context.h"

#include "dom/tree/node.h"
#include "render/mathml/math_element.h"
#include "render/mathml/math_names.h"

namespace {

struct Place {
    const ldomNode* parent;
    uint16_t parentId;
    int index;
};

bool hasDisplayStyle(const ldomNode* element, const Place& place)
{
    if (element->hasAttribute(AttributeId::displaystyle)) {
        const String32 wish = mathmlLowerAttribute(element, AttributeId::displaystyle);
        if (wish == U"true" || wish == U"false")
            return wish == U"true";
    }

    const bool isScript = place.index > 0 && (isMathScriptId(place.parentId) || place.parentId == ElementId::mroot);
    if (isScript || place.parentId == ElementId::mfrac || element->nameId() == ElementId::mtable)
        return false;
    return place.parent->hasAttribute(AttributeId::MD);
}

// Whatever has something above it keeps its superscripts low.
bool becomesCramped(const ldomNode* element, const Place& place)
{
    if (isMathRadicalId(element->nameId()))
        return true;
    switch (place.parentId) {
    case ElementId::mfrac:
    case ElementId::mmultiscripts:
        return place.index > 0;
    case ElementId::msub:
    case ElementId::msubsup:
        return place.index == 1;
    case ElementId::mover:
    case ElementId::munderover:
        return place.index == 0 && isMathAttributeTrue(place.parent, AttributeId::accent);
    default:
        return false;
    }
}

int scriptLevelStep(const Place& place)
{
    if (place.parentId == ElementId::mfrac)
        return place.parent->hasAttribute(AttributeId::MD) ? 0 : 1;
    if (place.index == 0)
        return 0;
    if (place.parentId == ElementId::mroot)
        return 2;
    if (isUnderscriptPlace(place.parentId, place.index))
        return isMathAttributeTrue(place.parent, AttributeId::accentunder) ? 0 : 1;
    if (isOverscriptPlace(place.parentId, place.index))
        return isMathAttributeTrue(place.parent, AttributeId::accent) ? 0 : 1;
    return isMathScriptId(place.parentId) ? 1 : 0;
}

// As it stands before the plus sign of MN: "0", "1", and nothing for all deeper levels.
const Char32* scriptLevelOf(const ldomNode* element)
{
    for (; element && element->nameId() != ElementId::math; element = element->parentNode()) {
        if (!element->hasAttribute(AttributeId::MN))
            continue;
        const String32 change = element->attributeValue(AttributeId::MN);
        if (change == U"0+1")
            return U"1";
        for (const Char32* deeper : {U"0+2", U"1+1", U"1+2", U"+1", U"+2"}) {
            if (change == deeper)
                return U"";
        }
        break;
    }
    return U"0";
}

} // namespace

void noteMathContext(ldomNode* element)
{
    const ldomNode* parent = element->parentNode();
    if (element->nameId() == ElementId::math || !parent) {
        setMathAttribute(element, AttributeId::MS);
        if (mathmlLowerAttribute(element, AttributeId::display) == U"block")
            setMathAttribute(element, AttributeId::MD);
        return;
    }

    const Place place = {parent, parent->nameId(), element->indexInParent()};
    if (hasDisplayStyle(element, place))
        setMathAttribute(element, AttributeId::MD);
    if (parent->hasAttribute(AttributeId::MS) && !becomesCramped(element, place))
        setMathAttribute(element, AttributeId::MS);
    if (const int step = scriptLevelStep(place)) {
        const String32 change = String32(scriptLevelOf(parent)) + (step == 1 ? U"+1" : U"+2");
        setMathAttribute(element, AttributeId::MN, change.data());
    }
}
