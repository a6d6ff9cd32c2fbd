/*
 * Works out an element's display style, crampedness, script level and alphabet when its start tag
 * is complete. noteMathContext() copies the parent's context and lets the helpers adjust it to the
 * element's place. The result stays in the builder for the children to come, and partly in
 * attributes. A parent must therefore be noted before its children.
 */
#include "render/mathml/math_context.h"

#include <algorithm>

#include "dom/build/element_builder.h"
#include "dom/tree/node.h"
#include "render/mathml/math_element.h"
#include "render/mathml/math_names.h"
#include "render/mathml/math_variant.h"

namespace {

struct Place {
    const ldomElementBuilder& parent;
    uint16_t parentId;
    int index; // 0 where it doesn't matter

    const MathContext& context() const { return parent.mathContext(); }
    bool isParentTrue(uint16_t attributeId) const { return isMathAttributeTrue(parent.builtNode(), attributeId); }
};

Place placeOf(const ldomElementBuilder& element)
{
    const ldomElementBuilder& parent = *element.parentBuilder(); // a formula is never the root
    const uint16_t id = parent.nameId();
    // The position carries a meaning only where children are boxed. The contents of a mathBox get
    // index 0 and inherit what was settled for the box.
    return {parent, id, boxesEachChild(id) ? element.builtNode()->indexInParent() : 0};
}

bool hasDisplayStyle(const ldomElementBuilder& element, const Place& place)
{
    if (element.builtNode()->hasAttribute(AttributeId::displaystyle)) {
        const String32 wish = mathmlLowerAttribute(element.builtNode(), AttributeId::displaystyle);
        if (wish == U"true" || wish == U"false")
            return wish == U"true";
    }
    // An attribute with some other text ends up here too. Scripts, the index of a root, both
    // halves of a fraction and tables lose display style, while a base keeps that of its parent.
    if (place.index > 0 || place.parentId == ElementId::mfrac || element.nameId() == ElementId::mtable)
        return false;
    return place.context().hasDisplayStyle;
}

// Whatever has something above it keeps its superscripts low.
bool becomesCramped(uint16_t id, const Place& place)
{
    if (isMathRadicalId(id))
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
        return place.index == 0 && place.isParentTrue(AttributeId::accent);
    default:
        return false;
    }
}

int scriptLevelStep(const Place& place)
{
    // The context read here is that of the fraction, not of the half, which has lost its display
    // style by now. Both halves go down a level unless the fraction itself has display style.
    if (place.parentId == ElementId::mfrac)
        return place.context().hasDisplayStyle ? 0 : 1;
    if (place.index == 0)
        return 0;
    if (place.parentId == ElementId::mroot)
        return 2;
    if (isUnderscriptPlace(place.parentId, place.index))
        return place.isParentTrue(AttributeId::accentunder) ? 0 : 1;
    if (isOverscriptPlace(place.parentId, place.index))
        return place.isParentTrue(AttributeId::accent) ? 0 : 1;
    return 1;
}

// A value of MN.
const Char32* nameOfChange(int fromLevel, int step)
{
    // The rows are levels 0, 1 and kDeepScriptLevel, so a higher level would read past the end.
    // The step must be 1 or 2.
    static constexpr const Char32* kNames[][2] = {{U"0+1", U"0+2"}, {U"1+1", U"1+2"}, {U"+1", U"+2"}};
    return kNames[fromLevel][step - 1];
}

} // namespace

void noteMathContext(ldomElementBuilder& element)
{
    ldomNode* node = element.builtNode();
    MathContext& context = element.mathContext();
    int step = 0;
    if (element.nameId() == ElementId::math) {
        context.hasDisplayStyle = mathmlLowerAttribute(node, AttributeId::display) == U"block";
    } else {
        const Place place = placeOf(element);
        context = place.context();
        context.hasDisplayStyle = hasDisplayStyle(element, place);
        context.isCramped = context.isCramped || becomesCramped(element.nameId(), place);
        step = scriptLevelStep(place);
    }
    if (node->hasAttribute(AttributeId::mathvariant)) {
        const auto variant = mathVariantNamed(mathmlLowerAttribute(node, AttributeId::mathvariant).view());
        // An unknown name keeps the inherited alphabet.
        context.variant = variant ? variant : context.variant;
    }

    if (context.hasDisplayStyle)
        setMathAttribute(node, AttributeId::MD);
    if (!context.isCramped)
        setMathAttribute(node, AttributeId::MS);
    if (step > 0) {
        // The name needs the level from before the step: at level 1 the index of a root, with step
        // 2, gets "1+2", and only then does the level become min(3, 2) = 2.
        setMathAttribute(node, AttributeId::MN, nameOfChange(context.scriptLevel, step));
        context.scriptLevel = uint8_t(std::min<int>(context.scriptLevel + step, MathContext::kDeepScriptLevel));
    }
}
