/*
 * Decides whether a selector matches an element and writes its declaration into the style. The
 * rules of a selector run from the subject outwards: conditions are about the element reached so
 * far, and a combinator moves on to another one. Beforehand, the collecting methods condense the
 * rules into needs that ElementSurroundings can compare cheaply, so that a full match is tried
 * only where it may succeed. In the full match, matchFrom() and the two searches call each other,
 * and long searches leave their outcome in RememberedSearches. Positions among siblings are cached
 * with the elements.
 */
#include "core/text/string_convert.h"
#include "core/text/text_tools.h"
#include "dom/document.h"
#include "style/css/css_scan.h"
#include "style/css/selector_cache.h"
#include "style/css/selector_memory.h"
#include "style/css/style_selector.h"
#include "style/style_record.h"

namespace {

using Rule = StyleSelectorRule;
using Text = std::string_view;

// A shorter search costs less than remembering it.
constexpr int kStepsWorthRemembering = 3;

// The kind of wrapper that a walk does not look through: the one that the selector names, or else the one it starts at.
uint16_t visibleBoxKind(uint16_t namedId, const ldomNode& start)
{
    if (isBoxElementId(namedId))
        return namedId;
    const uint16_t startId = start.nameId();
    return isBoxElementId(startId) ? startId : 0;
}

// Steps between the elements that selectors take for siblings.
struct SiblingWalk {
    uint16_t visibleBox = 0;
    uint16_t onlyName = 0; // 0: elements of any name

    const ldomNode* previous(const ldomNode* node) const { return step(node, &ldomNode::previousSiblingThroughBoxes); }
    const ldomNode* next(const ldomNode* node) const { return step(node, &ldomNode::nextSiblingThroughBoxes); }

private:
    // The "stylesheet" element at the start of a body is the builder's, not the page's.
    const ldomNode* step(const ldomNode* node, ldomNode* (ldomNode::*move)(bool, uint16_t) const) const
    {
        while ((node = (node->*move)(true, visibleBox))) {
            const uint16_t name = node->nameId();
            if (onlyName ? name == onlyName : name != ElementId::stylesheet)
                break;
        }
        return node;
    }
};

// Goes back to the nearest sibling whose position is known and corrects that by the distance. If
// the second sibling before has position 4, this one has 6 from the start, or 2 from the end.
int countPosition(const ldomNode& element, PseudoClass code, SiblingWalk walk)
{
    // Elements are styled in order, so one of the siblings before usually knows its position. A wrapper counts among
    // other siblings than they do.
    const bool fromEnd = code == PseudoClass::nthLastChild || code == PseudoClass::nthLastOfType;
    int distance = 1;
    for (const ldomNode* sibling = walk.previous(&element); sibling; sibling = walk.previous(sibling), ++distance) {
        const std::optional<int> known = getCachedPseudoClass(*sibling, code);
        if (!known || visibleBoxKind(0, *sibling) != walk.visibleBox)
            continue;
        if (!fromEnd)
            return *known + distance;
        // Positions start at 1, so a known 2 at distance 2, which would give 0, cannot be used.
        if (*known > distance)
            return *known - distance;
        break; // it was counted before the siblings behind it were built
    }
    // No position was known on the way to the first sibling, so the distance is one more than the
    // number of siblings before.
    if (!fromEnd)
        return distance;

    int position = 1;
    for (const ldomNode* sibling = walk.next(&element); sibling; sibling = walk.next(sibling))
        ++position;
    return position;
}

// The cache is filed by the pseudo-class alone, so a pseudo-class must come with the same kind of
// walk each time: one over all names for the child forms, one over the element's own name for the
// type forms.
int positionAmongSiblings(const ldomNode& element, PseudoClass code, SiblingWalk walk)
{
    if (const std::optional<int> known = getCachedPseudoClass(element, code))
        return *known;
    const int position = countPosition(element, code, walk);
    setCachedPseudoClass(element, code, position);
    return position;
}

// The body is the root of what a book shows.
bool isRoot(const ldomNode& element)
{
    const ldomNode* parent = element.parentThroughBoxes(visibleBoxKind(0, element));
    return parent && !parent->isTopNode() &&
           (parent->nameId() == ElementId::html || parent->nameId() == ElementId::DocFragment);
}

String8 lowerCasedUtf8(Text text)
{
    return string32ToUtf8(lowerCased(decodeUtf8(text)));
}

bool hasDirection(const ldomNode& element, const String8& direction)
{
    // The nearest "dir" decides, even if its value is empty or unknown. The attribute is
    // lower-cased here but the wanted direction is not, so that one must be in lower case already.
    for (const ldomNode* node = &element; node; node = node->parentNode()) {
        if (node->hasAttribute(AttributeId::dir))
            return lowerCasedUtf8(comparedValueOf(*node, AttributeId::dir)) == direction;
    }
    return false;
}

// Depends on the order of PseudoClass: the values from lastChild on are taken to need the content
// behind the element's start. A new value must be put on the right side of it.
bool looksAhead(const Rule& rule)
{
    return rule.type == Rule::Type::pseudoClass && rule.pseudoClass >= PseudoClass::lastChild;
}

bool matchesPseudoClass(const Rule& rule, const ldomNode& element)
{
    // Siblings or children may still be added while the document is built, which can change the
    // answer. The document is told whether or not the rule matches now, as a failure can be
    // reversed too.
    if (looksAhead(rule))
        element.document()->noteUnsettledStyle();
    const SiblingWalk all{visibleBoxKind(0, element)};
    const SiblingWalk ofType{all.visibleBox, element.nameId()};
    switch (rule.pseudoClass) {
    case PseudoClass::root:
        return isRoot(element);
    case PseudoClass::dir:
        return hasDirection(element, rule.value);
    case PseudoClass::firstChild:
        return !all.previous(&element);
    case PseudoClass::firstOfType:
        return !ofType.previous(&element);
    case PseudoClass::lastChild:
        return !all.next(&element);
    case PseudoClass::lastOfType:
        return !ofType.next(&element);
    case PseudoClass::onlyChild:
        return !all.previous(&element) && !all.next(&element);
    case PseudoClass::onlyOfType:
        return !ofType.previous(&element) && !ofType.next(&element);
    case PseudoClass::nthChild:
    case PseudoClass::nthLastChild:
        return matchNthFormula(rule.formula, positionAmongSiblings(element, rule.pseudoClass, all));
    case PseudoClass::nthOfType:
    case PseudoClass::nthLastOfType:
        return matchNthFormula(rule.formula, positionAmongSiblings(element, rule.pseudoClass, ofType));
    case PseudoClass::empty:
        return element.childCount() == 0;
    case PseudoClass::unsupported:
        return false;
    }
    return false;
}

// Only the first occurrence counts.
bool hasWord(Text value, Text word)
{
    const size_t start = value.find(word);
    if (start == Text::npos)
        return false;
    const size_t end = start + word.size();
    return (start == 0 || value[start - 1] == ' ') && (end == value.size() || value[end] == ' ');
}

bool matchesValue(Rule::Type type, Text value, Text wanted)
{
    switch (type) {
    case Rule::Type::className:
        return hasSpaceSeparatedWord(value, wanted);
    case Rule::Type::id:
        return idWithoutPrefix(value) == wanted;
    case Rule::Type::attributeEquals:
        return value == wanted;
    case Rule::Type::attributeHasWord:
        return hasWord(value, wanted);
    case Rule::Type::attributeDashPrefix:
        // For "en" this takes "en" and "en-GB" but not "eng". The sizes are compared first, as
        // there is no character behind the prefix when both are equal.
        return value.starts_with(wanted) && (value.size() == wanted.size() || value[wanted.size()] == '-');
    case Rule::Type::attributePrefix:
        return value.starts_with(wanted);
    case Rule::Type::attributeSuffix:
        return value.ends_with(wanted);
    case Rule::Type::attributeContains:
        return value.find(wanted) != Text::npos;
    default:
        return true; // it is enough that the attribute is there
    }
}

// Where several files are joined, a DocFragment stands for the "html" of each.
bool hasName(const ldomNode& element, uint16_t nameId)
{
    return nameId == 0 || element.nameId() == nameId ||
           (nameId == ElementId::html && element.nameId() == ElementId::DocFragment);
}

// Where several files are joined, each is a page of its own.
const ldomNode* parentInPage(const ldomNode& element, uint16_t visibleBox)
{
    return element.nameId() == ElementId::DocFragment ? nullptr : element.parentThroughBoxes(visibleBox);
}

} // namespace

std::string_view comparedValueOf(const ldomNode& element, uint16_t attributeId)
{
    // A picture within the page, or a text as long as a chapter, is not read to its end for each rule.
    constexpr size_t kMaxComparedBytes = 1024;
    const uint32_t valueId = element.attributeValueId(NamespaceId::any, attributeId);
    return element.document()->attributeUtf8Of(valueId).substr(0, kMaxComparedBytes);
}

// Drops what stands before the first space: "a b" gives "b", and an id without a space stays
// whole. The keys of elements are made with the same cut, so filing and comparing agree.
std::string_view idWithoutPrefix(std::string_view id)
{
    const size_t space = id.find(' ');
    return space == Text::npos ? id : id.substr(space + 1);
}

// The position must be the offset plus zero or more whole steps. With 2n+1, position 5 is at
// distance 4 and matches. With -n+3, position 2 is at distance -1, in the direction of the step,
// and matches; position 5 is at distance 2, against it, and does not.
bool matchNthFormula(NthFormula formula, int position)
{
    const int distance = position - formula.offset;
    // A step of 0 must be dealt with before the division below.
    if (formula.step == 0 || distance == 0)
        return distance == 0;
    return (distance > 0) == (formula.step > 0) && distance % formula.step == 0;
}

bool StyleSelectorRule::check(const ldomNode& element) const
{
    if (type == Type::pseudoClass)
        return matchesPseudoClass(*this, element);

    // An empty text may come from an empty attribute or from none, so only then is the element
    // asked whether it has the attribute. When case is ignored, the rule's own value must be in
    // lower case already; the lowered copy of the attribute lives until the comparison is done.
    const Text attribute = comparedValueOf(element, attributeId);
    return (ignoreCase ? matchesValue(type, lowerCasedUtf8(attribute).view(), value.view())
                       : matchesValue(type, attribute, value.view())) &&
           (!attribute.empty() || element.hasAttribute(attributeId));
}

ElementSurroundings::ElementSurroundings(const ldomNode& element)
    : _element(element), _name(element.nameId()), _classValueId(ldomAttributeEntry::kNoValue),
      _typeValueId(ldomAttributeEntry::kNoValue)
{
    // If a name occurs twice among the attributes, the first one counts.
    const auto keepFirst = [](uint32_t& valueId, uint32_t found) {
        valueId = valueId == ldomAttributeEntry::kNoValue ? found : valueId;
    };
    for (const ldomAttributeEntry& attribute : element.attributeEntries()) {
        _attributes |= attributeBitOf(attribute.nameId);
        _hasId |= attribute.nameId == AttributeId::id;
        if (attribute.nameId == AttributeId::classAttribute)
            keepFirst(_classValueId, attribute.valueId);
        else if (attribute.nameId == AttributeId::type)
            keepFirst(_typeValueId, attribute.valueId);
    }
}

bool ElementSurroundings::mayMeetFurtherNeeds(const SelectorNeeds& needs)
{
    // True means only that a full match is worth trying. A need of 0 asks for nothing and is
    // tested first, which saves looking up the relative. Otherwise no needed bit may be missing:
    // needing 110 where 010 is there leaves 100, and the selector is ruled out.
    return (!needs.attributesOfParent || !(needs.attributesOfParent & ~attributesOf(parent()))) &&
           (!needs.attributesOfGrandparent || !(needs.attributesOfGrandparent & ~attributesOf(grandparent()))) &&
           (!needs.predecessor || needs.predecessor == predecessorName());
}

ElementSurroundings::Relative ElementSurroundings::parentOf(const ldomNode* element)
{
    const ldomNode* parent = element ? element->parentThroughBoxes() : nullptr;
    return parent ? Relative{parent, parent->nameId()} : Relative();
}

AttributeBits ElementSurroundings::attributesOf(Relative& relative)
{
    // Gathered at the first question and kept for the selectors that follow. A relative that does
    // not exist has no attributes.
    if (!relative.attributes) {
        AttributeBits& bits = relative.attributes.emplace(0);
        for (const ldomAttributeEntry& attribute :
             relative.node ? relative.node->attributeEntries() : std::span<const ldomAttributeEntry>())
            bits |= attributeBitOf(attribute.nameId);
    }
    return *relative.attributes;
}

uint16_t ElementSurroundings::predecessorName()
{
    // The optional tells "not looked up yet" from 0, which stands for no predecessor, so a first
    // child does not search again.
    if (!_predecessorName) {
        const ldomNode* predecessor = SiblingWalk{visibleBoxKind(0, _element)}.previous(&_element);
        _predecessorName = predecessor ? predecessor->nameId() : 0;
    }
    return *_predecessorName;
}

// Siblings share their parent and their ancestors, but for the wrappers: those are left to the full match.
void StyleSelector::collectNeeds()
{
    // For "div[a] > p + span[b]", the bit of b goes to the element's own attributes and p becomes
    // the predecessor. The level stays 0 at the sibling, so div is still taken as the parent, and
    // the bit of a goes to the parent's attributes.
    const std::array attributesByLevel{&_needs.attributes, &_needs.attributesOfParent, &_needs.attributesOfGrandparent};
    const size_t unknownLevel = attributesByLevel.size();
    size_t level = 0; // of the element that the conditions are about, above the subject
    bool isAtSibling = false;
    bool isFromWrapper = isBoxElementId(_elementId); // then "any element" can be a wrapper too
    for (const Rule& rule : _rules) {
        if (!rule.isCombinator()) {
            if (level < unknownLevel && !isAtSibling && rule.type != Rule::Type::pseudoClass)
                *attributesByLevel[level] |= attributeBitOf(rule.attributeId);
            continue;
        }
        // A DocFragment may stand for "html", and the surroundings are looked up through wrappers.
        // Neither name can be demanded here, so it is replaced by 0, which asks for nothing.
        const bool hasSeveralNames = isBoxElementId(rule.elementId) || rule.elementId == ElementId::html;
        const uint16_t name = hasSeveralNames ? 0 : rule.elementId;
        const bool leadsUp = rule.type == Rule::Type::parent || rule.type == Rule::Type::ancestor;
        if (rule.type == Rule::Type::predecessor && level == 0 && !isAtSibling)
            _needs.predecessor = name;
        else if (rule.type == Rule::Type::parent && level == 0)
            _needs.parent = name;

        // A walk that starts at a wrapper sees others of its kind, so a step without a definite
        // name may end at one.
        const bool mayMeetWrapper = isBoxElementId(rule.elementId) || (!name && isFromWrapper);
        isFromWrapper = mayMeetWrapper;
        // Only a step to the parent leads to a known level. An ancestor may be any number of steps
        // away, and a wrapper is not counted by the surroundings; from there on conditions are
        // left out, since no later step brings the level below unknownLevel again.
        if (leadsUp)
            level = rule.type == Rule::Type::parent && !mayMeetWrapper ? level + 1 : unknownLevel;
        isAtSibling = !leadsUp;
    }
    collectNeededAncestors();
}

// Ids and classes tell more than names, and the parent's name is compared anyway.
void StyleSelector::collectNeededAncestors()
{
    const auto namesBox = [](const Rule& rule) { return rule.isCombinator() && isBoxElementId(rule.elementId); };
    if (isBoxElementId(_elementId) || std::ranges::any_of(_rules, namesBox))
        return; // what stands beside a wrapper does not share its ancestors

    std::vector<SelectorKey> names;
    std::vector<SelectorKey> keys;
    bool isAtAncestor = false;
    for (const Rule& rule : _rules) {
        if (rule.isCombinator())
            isAtAncestor = rule.type == Rule::Type::parent || rule.type == Rule::Type::ancestor;
        // Conditions on the subject and on siblings say nothing about ancestors. Past this line a
        // combinator has already stored a name, so names.back() below exists.
        if (!isAtAncestor)
            continue;
        if (rule.isCombinator())
            names.push_back(rule.elementId);
        else if (const SelectorKey key = selectorKeyOf(rule); key != kAnyElementKey)
            keys.push_back(key);
        else if (names.back() == ElementId::table && rule.type != Rule::Type::pseudoClass)
            keys.push_back(tableKeyOf(rule.attributeId));
    }
    // The order decides what is kept when there is too little room: conditions come before names.
    // Empty keys are removed first so that they take no place. Dropping a key only lets more
    // elements through to the full match.
    keys.insert(keys.end(), names.begin(), names.end());
    std::erase(keys, kAnyElementKey);
    keys.resize(std::min(keys.size(), _needs.ancestors.size()));
    std::ranges::transform(keys, _needs.ancestors.begin(), AncestorFilter::slotOf);
}

bool StyleSelector::looksAhead() const
{
    return std::ranges::any_of(_rules, ::looksAhead);
}

bool StyleSelector::asksOnlyForClassAndType() const
{
    return std::ranges::all_of(_rules, [](const Rule& rule) {
        return rule.attributeId == AttributeId::classAttribute || rule.attributeId == AttributeId::type;
    });
}

bool StyleSelector::check(const ldomNode& element, RememberedSearches& searches) const
{
    const ldomNode* subject = &element;
    // A pseudo-element is matched as the element it belongs to, and only by selectors that ask for
    // one. Such selectors match the ordinary element as well, for which apply() then fills the
    // separate style.
    if (element.nameId() == ElementId::pseudoElem) {
        if (_pseudoElement == PseudoElement::none)
            return false;
        subject = element.parentThroughBoxes(visibleBoxKind(_elementId, element));
        if (!subject)
            return false;
    }
    const bool nameFits = _elementId ? hasName(*subject, _elementId) : !isBoxElementId(subject->nameId());
    return nameFits && matchFrom(0, subject, searches) == Match::found;
}

// Steps to a parent or predecessor have one candidate and stay in the loop; a search has several
// and matches the remaining rules itself. A failure tells the caller how much is ruled out:
// notHere only this candidate, notAmongSiblings also the siblings before it, notAmongAncestors
// also whatever shares or lies above its ancestors.
StyleSelector::Match StyleSelector::matchFrom(size_t ruleIndex, const ldomNode* element,
                                              RememberedSearches& searches) const
{
    for (; ruleIndex < _rules.size(); ++ruleIndex) {
        if (element->isTopNode())
            return Match::notHere;
        const Rule& rule = _rules[ruleIndex];
        switch (rule.type) {
        case Rule::Type::ancestor:
            return matchAncestors(ruleIndex, *element, searches);
        case Rule::Type::sibling:
            return matchSiblings(ruleIndex, *element, searches);
        case Rule::Type::parent:
            element = parentInPage(*element, visibleBoxKind(rule.elementId, *element));
            break;
        case Rule::Type::predecessor:
            element = SiblingWalk{visibleBoxKind(rule.elementId, *element)}.previous(element);
            break;
        default:
            if (!rule.check(*element))
                return Match::notHere;
        }
        if (!element || !hasName(*element, rule.elementId))
            return Match::notHere;
    }
    return Match::found;
}

StyleSelector::Match StyleSelector::matchAncestors(size_t ruleIndex, const ldomNode& element,
                                                   RememberedSearches& searches) const
{
    const uint16_t nameId = _rules[ruleIndex].elementId;
    const uint16_t visibleBox = visibleBoxKind(nameId, element);
    const uint32_t search = searchNumber(ruleIndex);
    const ldomNode* parent = parentInPage(element, visibleBox);

    bool found = false;
    int steps = 0;
    for (const ldomNode* node = parent; node; node = parentInPage(*node, visibleBox), ++steps) {
        // What is remembered for a node is the outcome of a search that begins with the node
        // itself, so it settles the rest of this one.
        if (const auto known = searches.find({node->nodeIndex(), search, visibleBox})) {
            found = known->found;
            break;
        }
        const Match match = hasName(*node, nameId) ? matchFrom(ruleIndex + 1, node, searches) : Match::notHere;
        found = match == Match::found;
        // If a search further up has failed from here, it would fail from a higher node too, which
        // has fewer ancestors. A failure among siblings does not end this search, as the next
        // ancestor has other siblings.
        if (found || match == Match::notAmongAncestors)
            break;
    }
    searches.noteSearch(steps);
    // Steps are the nodes passed without success. If the fourth ancestor matches, the first three
    // are remembered as found, because a search from them arrives at the same one.
    if (steps >= kStepsWorthRemembering) {
        // A search that begins further up, from another branch, has the same outcome.
        for (const ldomNode* node = parent; steps > 0; node = parentInPage(*node, visibleBox), --steps)
            searches.remember({node->nodeIndex(), search, visibleBox}, {.sibling = 0, .found = found});
    }
    return found ? Match::found : Match::notAmongAncestors;
}

StyleSelector::Match StyleSelector::matchSiblings(size_t ruleIndex, const ldomNode& element,
                                                  RememberedSearches& searches) const
{
    const uint16_t nameId = _rules[ruleIndex].elementId;
    const SiblingWalk walk{visibleBoxKind(nameId, element)};
    const ldomNode* parent = element.parentThroughBoxes(walk.visibleBox);
    // There is one entry for all children of a parent: the sibling that asked last and its
    // outcome. It is replaced as the elements are styled in turn.
    const RememberedSearches::Key key{parent ? parent->nodeIndex() : 0, searchNumber(ruleIndex), walk.visibleBox};
    const auto known = searches.find(key);
    if (known && known->sibling == element.nodeIndex()) // asked again, for another of its descendants
        return known->found ? Match::found : Match::notAmongSiblings;

    Match match = Match::notHere;
    int steps = 0;
    for (const ldomNode* node = walk.previous(&element); node; node = walk.previous(node), ++steps) {
        if (hasName(*node, nameId))
            match = matchFrom(ruleIndex + 1, node, searches);
        // Besides success, a failure among siblings or ancestors ends the walk: an earlier sibling
        // has fewer siblings before it and the same ancestors.
        if (match != Match::notHere)
            break;
        // The remembered outcome covers the siblings before this node but not the node itself, so
        // it may be used only after the node has been tried.
        if (known && known->sibling == node->nodeIndex()) {
            match = known->found ? Match::found : Match::notHere;
            break;
        }
    }
    searches.noteSearch(steps);
    // An existing entry is moved on even after a short walk, so that later siblings soon meet it
    // instead of going back to the start.
    if (steps >= kStepsWorthRemembering || (known && steps > 0))
        searches.remember(key, {.sibling = element.nodeIndex(), .found = match == Match::found});
    // Failure among ancestors is passed on unchanged, so that a search further out can stop as
    // well.
    return match == Match::notHere ? Match::notAmongSiblings : match;
}

void StyleSelector::apply(const ldomNode& element, StyleRecord& style) const
{
    if (_pseudoElement != PseudoElement::none)
        applyPseudoElementStyle(element, style);
    else if (_declaration)
        _declaration->applyToStyle(style);
}

// An element collects the styles of its pseudo-elements to learn whether it has any; each is then styled as a node.
void StyleSelector::applyPseudoElementStyle(const ldomNode& element, StyleRecord& style) const
{
    const bool isBefore = _pseudoElement == PseudoElement::before;
    StyleRecord* target = &style;
    if (element.nameId() != ElementId::pseudoElem) {
        // The record is made by the first selector that matches, even one without a declaration,
        // and later ones add to it.
        std::unique_ptr<StyleRecord>& slot = isBefore ? style.beforeStyle : style.afterStyle;
        if (!slot)
            slot = std::make_unique<StyleRecord>();
        target = slot.get();
    } else if (!element.hasAttribute(isBefore ? AttributeId::Before : AttributeId::After)) {
        // The node carries the attribute of its own kind, so a selector for the other kind leaves
        // it alone.
        return;
    }

    // The flag lets this happen once for a record, before the first declaration is applied.
    // Repeating it for the next selector would undo a display that an earlier one had set.
    if (!(target->pseudoFlags & kPseudoDisplayReset)) {
        target->display = Display::Inline;
        target->pseudoFlags |= kPseudoDisplayReset;
    }
    if (_declaration)
        _declaration->applyToStyle(*target);
}
