/*
 * Walks a formula from the leaves up and, for each `mo` that holds a single text, finds its
 * dictionary entry and leaves notes on the operator and on the elements it governs. The
 * constructor of OperatorSetup settles what the notes rest on: the text, the outermost element
 * that still acts as the operator, the entry for the form its place asks for, and the properties
 * once the operator's own attributes have been applied. Its run() then writes the notes and
 * restyles a subtree where they bear on styles. Superscripts made of primes get a note of their
 * own.
 */
#include "render/mathml/math_operators.h"

#include <algorithm>
#include <array>

#include "core/text/char_classes.h"
#include "dom/tree/node.h"
#include "render/mathml/math_element.h"
#include "render/mathml/math_length.h"
#include "render/mathml/math_names.h"
#include "render/mathml/operator_dictionary.h"

namespace {

// -- the operator's place ---------------------------------------------------------------------------------------------

bool isFirstChild(const ldomNode* element)
{
    return !element->previousSiblingThroughBoxes(true);
}

bool isLastChild(const ldomNode* element)
{
    return !element->nextSiblingThroughBoxes(true);
}

int positionOf(const ldomNode* element)
{
    int position = 0;
    while ((element = element->previousSiblingThroughBoxes(true)))
        ++position;
    return position;
}

// Those that add nothing to their children.
bool isPlainGroup(uint16_t id)
{
    return id == ElementId::math || id == ElementId::maction || isMathGroupId(id);
}

// Text and spaces don't count, and with `throughGroups` neither do rows of nothing else.
bool hasOtherChildren(const ldomNode* element, const ldomNode* child, bool throughGroups)
{
    for (int i = 0; const ldomNode* other = element->childAt(i); ++i) {
        const uint16_t id = other->nameId();
        if (!other->isElement() || other == child || id == ElementId::mtext || id == ElementId::mspace)
            continue;
        // A box is no part of the formula's structure, so the search goes on inside it with the
        // same `child`, which may lie there. A nested group can't hold `child`, hence the null.
        // With `throughGroups` a row that holds only an mspace doesn't count; without it the same
        // row does.
        if (other->isInternalBox(0, true)
                ? hasOtherChildren(other, child, throughGroups)
                : !throughGroups || !isPlainGroup(id) || hasOtherChildren(other, nullptr, true))
            return true;
    }
    return false;
}

// The outermost element that is still this operator: with scripts, as a numerator, or alone in a row.
ldomNode* embellishedTopOf(ldomNode* mo)
{
    ldomNode* top = mo;
    // `child` climbs at every step but `top` follows only at some. An maction, for one, is passed
    // without becoming `top`, yet an mrow around it still can.
    for (ldomNode* child = mo; ldomNode* parent = child->parentThroughBoxes(); child = parent) {
        const uint16_t id = parent->nameId();
        const bool takesBase = id == ElementId::mfrac || isMathScriptId(id);
        // A fraction or script element continues the operator only through its first child,
        // whatever else it holds. A group does so only while nothing else in it counts.
        if (takesBase ? !isFirstChild(child) : !isPlainGroup(id) || hasOtherChildren(parent, child, true))
            break;
        if (takesBase || id == ElementId::mrow || id == ElementId::merror || id == ElementId::mpadded)
            top = parent;
    }
    return top;
}

// -- its entry in the dictionary --------------------------------------------------------------------------------------

using FormOrder = std::array<OperatorForm, 3>; // the form that is wanted, then those that can stand in

// The place is that of the whole embellished operator, not of the `mo` inside: a minus with a
// subscript at the start of a row is a prefix. All three forms are listed each time, so that
// chooseEntry can fall back on any of them.
FormOrder formsForPlace(const ldomNode* top)
{
    using enum OperatorForm;
    const ldomNode* parent = top->parentThroughBoxes();
    const uint16_t parentId = parent ? parent->nameId() : 0;
    // An operator alone in its row has no side to lean to, so it needs a neighbour to count as in
    // a row. An empty group is neighbour enough here, as groups aren't looked through.
    const bool inRow =
        (setsChildrenInRow(parentId) || parentId == ElementId::maction) && hasOtherChildren(parent, top, false);
    if (inRow && isFirstChild(top))
        return {Prefix, Infix, Postfix};
    // In a row of a, minus and b the minus is neither first nor last and falls through to infix. A
    // star as a superscript is postfix although it stands alone.
    if (inRow ? isLastChild(top) : isMathScriptId(parentId) && !isFirstChild(top))
        return {Postfix, Infix, Prefix};
    return {Infix, Postfix, Prefix};
}

// The names are compared with the form attribute and also written to Mform, so they have to stay
// as MathML spells them.
const Char32* nameOf(OperatorForm form)
{
    return form == OperatorForm::Infix ? U"infix" : form == OperatorForm::Prefix ? U"prefix" : U"postfix";
}

// Books still use the deprecated angle brackets, which the dictionary knows by their successors. Of the primes it has
// only the single one.
String32 dictionaryKeyOf(const String32& text)
{
    if (text.length() == 1 && isPrimeSign(text[0]))
        return String32(U"\u2032");
    return text == U"\u2329" ? String32(U"\u27E8") : text == U"\u232A" ? String32(U"\u27E9") : text;
}

// Notes the form in Mform.
const OperatorDictEntry& chooseEntry(ldomNode* mo, const String32& operatorText, const ldomNode* top)
{
    // Static because a reference to it is returned and kept. An unknown operator gets 5 on either
    // side, no properties and no Mform.
    static constexpr OperatorDictEntry kUnknown = {{}, OperatorForm::Infix, 5, 5, 0};
    const String32 text = dictionaryKeyOf(operatorText);
    const String32 wish = mathmlLowerAttribute(mo, AttributeId::form);
    const FormOrder forms = formsForPlace(top);

    // A form attribute counts only if the dictionary has the operator in that form. Otherwise
    // nothing matches here and the place decides below.
    for (const OperatorForm form : forms) {
        if (const OperatorDictEntry* entry = wish == nameOf(form) ? findOperator(text.view(), form) : nullptr) {
            setMathAttribute(mo, AttributeId::Mform, nameOf(form));
            return *entry;
        }
    }
    for (const OperatorForm form : forms) {
        if (const OperatorDictEntry* entry = findOperator(text.view(), form)) {
            // The suffix marks a form that stands in for the wanted one: where the place asks for
            // a prefix and only an infix entry exists, Mform becomes infix-f.
            setMathAttribute(mo, AttributeId::Mform,
                             (String32(nameOf(form)) + (form == forms[0] ? U"" : U"-f")).data());
            return *entry;
        }
    }
    return kUnknown;
}

// What the dictionary says, unless the operator's attributes say otherwise.
unsigned propertiesOf(const ldomNode* mo, const OperatorDictEntry& entry)
{
    // For largeop the bits differ: true makes no integral of an operator, but false has to clear
    // that bit too, or noteShape would still enlarge it. Both accent attributes drive the same
    // bit, and the later row wins if they disagree.
    static constexpr struct {
        uint16_t attributeId;
        uint16_t whenTrue;
        uint16_t whenFalse;
    } kSwitches[] = {
        {AttributeId::stretchy, OperatorStretchy, OperatorStretchy},
        {AttributeId::symmetric, OperatorSymmetric, OperatorSymmetric},
        {AttributeId::largeop, OperatorLarge, OperatorLarge | OperatorIntegral},
        {AttributeId::movablelimits, OperatorMovableLimits, OperatorMovableLimits},
        {AttributeId::accent, OperatorAccent, OperatorAccent},
        {AttributeId::accentunder, OperatorAccent, OperatorAccent},
    };
    unsigned properties = entry.properties;
    for (const auto& [attributeId, whenTrue, whenFalse] : kSwitches) {
        if (!mo->hasAttribute(attributeId))
            continue;
        const String32 value = mathmlLowerAttribute(mo, attributeId);
        // Any other value leaves the dictionary's setting as it is.
        if (value == U"true")
            properties |= whenTrue;
        else if (value == U"false")
            properties &= ~unsigned(whenFalse);
    }
    return properties;
}

// -- the notes --------------------------------------------------------------------------------------------------------

void mathmlRestyleSubtree(ldomNode* element)
{
    element->visitElements([](ldomNode* each) { each->initStyleFromParent(); });
}

// Holds what is known of one `mo` while its notes are written. The members must keep their order,
// since _entry is looked up with _text and _top, and _properties starts from _entry.
class OperatorSetup {
public:
    explicit OperatorSetup(ldomNode* mo)
        : _mo(mo), _text(mo->textContent()), _top(embellishedTopOf(mo)), _entry(chooseEntry(mo, _text, _top)),
          _properties(propertiesOf(mo, _entry))
    {
    }

    void run(bool inScript);

private:
    bool is(OperatorProperty property) const { return _properties & property; }
    // The direction alone is not enough, because a stretchy attribute of false clears only the
    // stretchy bit.
    bool stretches(OperatorProperty direction) const { return is(OperatorStretchy) && is(direction); }

    int spaceBefore() const;
    void noteSpace(uint16_t noteId, uint16_t attributeId, int eighteenths);
    void noteShape();
    void noteEmbellishments();
    ldomNode* noteAccent();
    void noteHorizontalStretch();

    ldomNode* _mo;
    String32 _text;
    ldomNode* _top;
    const OperatorDictEntry& _entry;
    unsigned _properties;
    bool _changesStyles = false;
};

// The order matters: style notes go before the restyling that has to pick them up, and
// noteHorizontalStretch comes after noteEmbellishments, whose Msubsup it looks for.
void OperatorSetup::run(bool inScript)
{
    // In a script only the dictionary's room is dropped; noteSpace still honours the operator's
    // own lspace and rspace.
    noteSpace(AttributeId::ML, AttributeId::lspace, inScript ? 0 : spaceBefore());
    noteSpace(AttributeId::MR, AttributeId::rspace, inScript ? 0 : _entry.rspace);
    noteShape();
    if (_top != _mo)
        noteEmbellishments();
    // The accented element encloses the `mo`, which is its own top here, so restyling it also
    // covers what _changesStyles asks for.
    if (ldomNode* accented = _top == _mo && is(OperatorAccent) ? noteAccent() : nullptr)
        mathmlRestyleSubtree(accented);
    else if (_changesStyles)
        mathmlRestyleSubtree(_top);
    if (stretches(OperatorHorizontal))
        noteHorizontalStretch();
}

// A prime keeps off the letter that leans towards it. A function stands apart from an argument without brackets.
int OperatorSetup::spaceBefore() const
{
    constexpr int kBeforePrime = 2;
    constexpr int kBeforeArgument = 3;
    constexpr Char32 kFunctionApplication = 0x2061;
    const Char32 sign = _text.lastChar();
    if (isPrimeSign(sign) && _top == _mo && !isFirstChild(_mo))
        return kBeforePrime;
    if (sign == kFunctionApplication) {
        const ldomNode* argument = _mo->nextSiblingThroughBoxes(true);
        const String32 text = argument ? argument->textContent() : String32();
        // The first character of the argument decides: a bracket with a prefix entry gives 0, a
        // plain letter 3. The test for empty text must come first, as the lookup reads one
        // character.
        return text.isEmpty() || findOperator({text.data(), 1}, OperatorForm::Prefix) ? 0 : kBeforeArgument;
    }
    return _entry.lspace;
}

// The room goes around the operator with all its embellishments.
void OperatorSetup::noteSpace(uint16_t noteId, uint16_t attributeId, int eighteenths)
{
    // An own length that can't be read counts as none, and the dictionary's number steps in. A
    // readable one is noted even if it is zero, while a zero from the dictionary leaves no note.
    const bool hasOwn = mathLengthOf(_mo, attributeId).has_value();
    if (!hasOwn && eighteenths == 0)
        return;
    const String32 space = hasOwn ? mathmlLowerAttribute(_mo, attributeId) : String32::fromInt(eighteenths);
    setMathAttribute(_top, noteId, space.data());
    _changesStyles = true;
}

void OperatorSetup::noteShape()
{
    // Mtransform holds one direction, so an operator that has both is noted as vertical.
    if (stretches(OperatorVertical))
        setMathAttribute(_mo, AttributeId::Mtransform, kStretchVertically);
    else if (stretches(OperatorHorizontal))
        setMathAttribute(_mo, AttributeId::Mtransform, kStretchHorizontally);
    if (is(OperatorSymmetric))
        setMathAttribute(_mo, AttributeId::Msymmetric);
    // The value tells integrals from other large operators; for the placing of limits the presence
    // of Mlargeop is enough.
    if (_mo->hasAttribute(AttributeId::MD) && (is(OperatorIntegral) || is(OperatorLarge))) {
        setMathAttribute(_mo, AttributeId::Mlargeop, is(OperatorIntegral) ? U"integral" : U"");
        _changesStyles = true;
    }
}

void OperatorSetup::noteEmbellishments()
{
    bool inFraction = false;
    // Climbs with parentNode, so the boxes on the way are marked as well. The loop ends because
    // _top was found by climbing from this same `mo`, and the test comes last so that _top gets
    // its notes too.
    for (ldomNode* element = _mo;; element = element->parentNode()) {
        setMathAttribute(element, AttributeId::Memb, element == _top ? kEmbellishedTop : U"");
        const uint16_t id = element->nameId();
        if (isMathUnderOverId(id) && is(OperatorMovableLimits) && !element->hasAttribute(AttributeId::MD)) {
            setMathAttribute(element, AttributeId::Msubsup);
            _changesStyles = true;
        }
        inFraction |= id == ElementId::mfrac;
        if (element == _top)
            break;
    }
    // With a fraction on the way, _top included, only the `mo` keeps the stretch that noteShape
    // gave it.
    if (stretches(OperatorVertical) && !inFraction)
        setMathAttribute(_top, AttributeId::Mtransform, kStretchVertically);
}

// Returns the under/over element that the operator is an accent of, if any.
ldomNode* OperatorSetup::noteAccent()
{
    ldomNode* parent = _mo->parentThroughBoxes();
    if (!parent || !isMathUnderOverId(parent->nameId()))
        return nullptr;
    const int position = positionOf(_mo);
    const bool under = isUnderscriptPlace(parent->nameId(), position);
    if (!under && !isOverscriptPlace(parent->nameId(), position))
        return nullptr;
    // An explicit false on the under/over element overrules the operator; a missing attribute does
    // not.
    if (mathmlLowerAttribute(parent, under ? AttributeId::accentunder : AttributeId::accent) == U"false")
        return nullptr;
    setMathAttribute(parent, under ? AttributeId::Maccentunder : AttributeId::Maccent);
    return parent;
}

void OperatorSetup::noteHorizontalStretch()
{
    const auto isStack = [](const ldomNode* element) {
        return element && isMathUnderOverId(element->nameId()) && !element->hasAttribute(AttributeId::Msubsup);
    };
    // Only an unbroken run of stacks right around the `mo` counts, and just the outermost is
    // noted: for an munder that is the base of an mover, the mover alone.
    ldomNode* outermost = nullptr;
    for (ldomNode* stack = _mo->parentThroughBoxes(); isStack(stack); stack = stack->parentThroughBoxes())
        outermost = stack;
    if (outermost)
        setMathAttribute(outermost, AttributeId::hasHstretch);
}

bool isPrimes(const String32& text)
{
    // The test for empty text is needed because all_of holds for an empty range.
    return !text.isEmpty() && std::ranges::all_of(text.view(), [](Char32 c) { return c == '\'' || isPrimeSign(c); });
}

// `ownerId` is the name of the nearest element around this one that is no box, `index` its place in its parent.
void setUpOperators(ldomNode* element, uint16_t ownerId, int index, bool inScript)
{
    const uint16_t id = element->nameId();
    const bool isPart = id == ElementId::mathBox;
    // Place 0 is the base, which is not a script. Once set, the flag holds for everything below.
    inScript = inScript || (isPart && isMathScriptId(ownerId) && index > 0);
    // Children go first, so the notes an operator leaves on elements above it in this walk are
    // there before those are made persistent.
    for (int i = 0; ldomNode* child = element->childAt(i); ++i) {
        if (child->isElement())
            setUpOperators(child, isBoxElementId(id) ? ownerId : id, i, inScript);
    }
    if (id == ElementId::mo && element->childCount() == 1 && element->isChildTextAt(0))
        OperatorSetup(element).run(inScript);
    if (isPart && isSuperscriptPlace(ownerId, index) && isPrimes(element->textContent())) {
        // ScriptPlacement::hasPrimes looks for this very value.
        setMathAttribute(element, AttributeId::MN, kStandsAsInText);
        mathmlRestyleSubtree(element);
    }
    element->makePersistent();
}

} // namespace

// The starting element is given place 0, so it never counts as a script by itself; `inScript` is
// how the caller says that it lies in one.
void mathmlSetupOperators(ldomNode* element, bool inScript)
{
    setUpOperators(element, 0, 0, inScript);
}
