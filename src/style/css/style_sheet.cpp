/*
 * Finds the rules that match an element and applies them from the weakest to the strongest. An
 * element's name, parent name, class and type form a key; candidatesFor() looks up or builds a
 * sorted selector list for it, and findMatchingRules() checks what that list leaves open. Elements
 * without a list have their selectors walked where they are filed, then sorted. The lists hold raw
 * pointers into the rule sets, so a change of _ruleSets must be followed by noteChangedRules().
 * Matching is const but writes to unguarded caches, so one sheet can't match on two threads at
 * once.
 */
#include "style/css/style_sheet.h"

#include <algorithm>

#include "core/hash.h"
#include "dom/document.h"
#include "style/css/parsed_style_sheet.h"
#include "style/css/selector_memory.h"
#include "style/css/style_rule_set.h"

namespace {

// Each key has one slot; two keys that fall on the same slot replace each other's list.
constexpr size_t kRecentCandidateCount = 1024;
constexpr size_t kMaxRecentSelectors = 16384; // in all lists together: about a megabyte
constexpr size_t kMaxSelectorsOfList = 128;   // a longer one is walked where it is filed, and shared by all elements

} // namespace

// The selectors that may match an element, the weakest first.
struct DocStyleSheet::Candidates {
    struct Selector {
        SelectorNeeds needs;
        MatchedRule rule;
        bool isSure; // it matches every element that the list is for
    };

    // Elements with the same have the same candidates, unless an id or, for a pseudo-element, its owner has a say.
    struct Key {
        uint16_t name = UINT16_MAX; // no element's
        uint16_t parentName = 0;
        uint32_t classValueId = 0;
        uint32_t typeValueId = 0;

        bool operator==(const Key&) const = default;
        size_t hash() const
        {
            // The products wrap at 32 bits, and the shift keeps the upper half, where all the bits
            // of the factors have mixed. The slot is taken from what is left.
            return (name * 0x9E3779B1u + parentName * 0x85EBCA6Bu + classValueId * 0xC2B2AE35u +
                    typeValueId * 0x27D4EB2Fu) >>
                   16;
        }
    };

    Key key;
    std::vector<Selector> selectors;
};

DocStyleSheet::DocStyleSheet(ldomDocument* document) : _document(document), _memory(std::make_unique<SelectorMemory>())
{
}

DocStyleSheet::DocStyleSheet(const DocStyleSheet& other) : DocStyleSheet(other._document)
{
    assignFrom(other);
}

// Defined here because the header only declares the types that the unique pointers own.
DocStyleSheet::~DocStyleSheet() = default;

bool DocStyleSheet::parseText(const Char8* text, bool importanceLevel, const String32& codeBase)
{
    if (!_document)
        return false;
    addRules(std::make_shared<StyleRuleSet>(text, *_document, importanceLevel, codeBase));
    return !isEmpty();
}

void DocStyleSheet::addRules(std::shared_ptr<const StyleRuleSet> rules)
{
    if (rules->looksAhead())
        _document->setStylesReinitNeeded(true);
    // Empty sets stay out of the pile, so isEmpty() can answer from the vector alone.
    if (rules->size() == 0)
        return;
    _ruleSets.push_back(std::move(rules));
    noteChangedRules();
}

size_t DocStyleSheet::room() const
{
    size_t room = StyleRuleSet::kMaxSelectors;
    // The minimum keeps the unsigned difference from wrapping: with 100 left, a set of 250 gives
    // 0.
    for (const std::shared_ptr<const StyleRuleSet>& rules : _ruleSets)
        room -= std::min(room, rules->size());
    return room;
}

void DocStyleSheet::noteChangedRules()
{
    // The lists point at selectors of the old pile and carry order keys counted from it. Emptying
    // the vector also makes candidatesFor() set up fresh slots.
    _recentCandidates.clear();
    _recentSelectorCount = 0;
    _memory->searches.forget();
    _hasIdSelectors = std::ranges::any_of(_ruleSets, &StyleRuleSet::hasIdSelectors);
}

void DocStyleSheet::forgetTree()
{
    // The candidate lists may stay: their keys are made of names and value ids, and the verdicts
    // they hold concern class and type, not the tree.
    _memory->forget();
}

void DocStyleSheet::assignFrom(const DocStyleSheet& other)
{
    // Shares the parsed sets instead of copying them. The saved states of this sheet remain.
    _ruleSets = other._ruleSets;
    noteChangedRules();
}

void DocStyleSheet::clear()
{
    _ruleSets.clear();
    noteChangedRules();
    destroySavedStates();
    _parsedFiles.reset(); // the document may have taken other names from its cache file since they were parsed
}

void DocStyleSheet::saveState()
{
    _savedStates.push_back(_ruleSets);
}

void DocStyleSheet::restoreState()
{
    if (_savedStates.empty())
        return;
    // States come back in reverse order, the latest first, so saves and restores can nest.
    _ruleSets = std::move(_savedStates.back());
    _savedStates.pop_back();
    noteChangedRules();
}

void DocStyleSheet::destroySavedStates()
{
    _savedStates.clear();
}

void DocStyleSheet::applyToNode(ldomNode* element, StyleRecord& style) const
{
    std::vector<MatchedRule> matches;
    findMatchingRules(element, matches);
    applyRules(matches, element, style);
}

void DocStyleSheet::findMatchingRules(ldomNode* element, std::vector<MatchedRule>& matches) const
{
    matches.clear();
    if (!element || !element->isInUse())
        return;
    ElementSurroundings surroundings(*element);
    findMatchingRules(surroundings, matches);
}

void DocStyleSheet::findMatchingRules(ElementSurroundings& surroundings, std::vector<MatchedRule>& matches) const
{
    matches.clear();
    if (isEmpty())
        return;

    const ldomNode& element = surroundings.element();
    bool isFilterReady = false;
    // A zero slot demands nothing, and a zero in the first means no demand at all. The filter is
    // moved to the element when a selector first needs it, and at most once per call.
    const auto hasAncestors = [&](const SelectorNeeds& needs) {
        if (!needs.ancestors[0])
            return true;
        if (!std::exchange(isFilterReady, true))
            _memory->ancestors.moveTo(element);
        return std::ranges::all_of(needs.ancestors,
                                   [&](uint16_t slot) { return !slot || _memory->ancestors.holds(slot); });
    };
    uint64_t checkCount = 0;
    uint64_t readCount = 0;
    // The quick tests go first; a selector that fails them costs no full check and isn't counted
    // as one.
    const auto tryRule = [&](const SelectorNeeds& needs, const MatchedRule& rule) {
        if (!surroundings.mayMeet(needs) || !hasAncestors(needs))
            return;
        ++checkCount;
        readCount += needs.attributes != 0;
        if (rule.selector->check(element, _memory->searches))
            matches.push_back(rule);
    };

    // This list is already in cascade order, so the matches need no sorting. The other branch
    // collects them set by set and key by key, and must sort.
    if (const Candidates* candidates = candidatesFor(surroundings)) {
        for (const auto& [needs, rule, isSure] : candidates->selectors) {
            if (isSure)
                matches.push_back(rule);
            else
                tryRule(needs, rule);
        }
    } else {
        // The counter keeps running from element to element; the difference is this element's
        // share.
        const uint64_t stepsBefore = _memory->searches.stepCount();
        const size_t filedCount = visitSelectors(surroundings, tryRule);
        std::ranges::sort(matches, {}, &MatchedRule::orderKey);
        noteMatchingCost(element, filedCount, checkCount, readCount, _memory->searches.stepCount() - stepsBefore);
    }
}

// A check reads the attributes that it asks for anew.
void DocStyleSheet::noteMatchingCost(const ldomNode& element, size_t filedCount, uint64_t checkCount,
                                     uint64_t readCount, uint64_t stepCount) const
{
    constexpr size_t kFiledPerUnit = 4;
    constexpr int kUnitsOfCheck = 2;
    constexpr int kUnitsOfStep = 16;
    constexpr int kBytesPerUnit = 8;
    if (filedCount <= kMaxSelectorsOfList)
        return;
    size_t attributeLength = 0;
    for (const ldomAttributeEntry& attribute : element.attributeEntries())
        attributeLength += comparedValueOf(element, attribute.nameId).size();
    // For example, 400 filed selectors, 10 checks, 2 steps and 3 checks that read attributes of 80
    // bytes in total make 100 + 20 + 32 + 3 * 10 = 182 units.
    _cost += filedCount / kFiledPerUnit + checkCount * kUnitsOfCheck + stepCount * kUnitsOfStep +
             readCount * (attributeLength / kBytesPerUnit);
}

// Sets _keys.
void DocStyleSheet::collectKeys(const ldomNode& element) const
{
    // An element may name a class twice, and two names may have one key: each selector is to be tried once.
    _keys.clear();
    collectSelectorKeys(element, _keys);
    std::ranges::sort(_keys);
    _keys.erase(std::unique(_keys.begin(), _keys.end()), _keys.end());
}

size_t DocStyleSheet::countUnderKeys() const
{
    size_t count = 0;
    for (const std::shared_ptr<const StyleRuleSet>& rules : _ruleSets) {
        for (const SelectorKey key : _keys)
            count += rules->filedUnder(key).size();
    }
    return count;
}

// Null when the element's selectors are not worth a list of their own; _keys then tells where they are filed.
const DocStyleSheet::Candidates* DocStyleSheet::candidatesFor(ElementSurroundings& surroundings) const
{
    const ldomNode& element = surroundings.element();
    // The key holds neither an id nor a pseudo-element's owner, so a list found by it could be
    // wrong here. Without id selectors in the sheet an id makes no difference, and the list can be
    // used.
    if (surroundings.name() == ElementId::pseudoElem || (_hasIdSelectors && surroundings.hasId())) {
        collectKeys(element);
        return nullptr;
    }

    if (_recentCandidates.empty())
        _recentCandidates.resize(kRecentCandidateCount);
    const Candidates::Key key{surroundings.name(), surroundings.parentName(), surroundings.classValueId(),
                              surroundings.typeValueId()};
    Candidates& recent = _recentCandidates[key.hash() % kRecentCandidateCount];
    // A hit leaves _keys as an earlier element set them. They belong to this element only after a
    // null return.
    if (recent.key == key)
        return &recent;
    collectKeys(element);
    if (countUnderKeys() > kMaxSelectorsOfList)
        return nullptr;

    // Drops all lists at once when the total is too high. The slots themselves stay in place, so
    // `recent` still refers to a valid one.
    if (_recentSelectorCount > kMaxRecentSelectors) {
        std::ranges::generate(_recentCandidates, [] { return Candidates(); });
        _recentSelectorCount = 0;
    }
    recent.key = key;
    // Capacity is counted, not size, since clearing a list keeps its memory: a list with room for
    // 64 that is refilled with 10 still counts as 64.
    _recentSelectorCount -= recent.selectors.capacity();
    collectCandidates(surroundings, recent);
    _recentSelectorCount += recent.selectors.capacity();
    return &recent;
}

// Calls visit(needs, rule) for the selectors filed under _keys, in no order. Returns how many are filed there.
template <class Visitor>
size_t DocStyleSheet::visitSelectors(ElementSurroundings& surroundings, const Visitor& visit) const
{
    size_t count = 0;
    const bool isPseudoElement = surroundings.name() == ElementId::pseudoElem; // selectors speak of its owner
    int64_t firstOrder = 0;
    for (const std::shared_ptr<const StyleRuleSet>& rules : _ruleSets) {
        for (const SelectorKey key : _keys) {
            const std::span<const StyleRuleSet::Entry> entries = rules->filedUnder(key);
            // Counted before the parent is compared, since the walk over the entries costs time
            // even where they are rejected.
            count += entries.size();
            for (const StyleRuleSet::Entry& entry : entries) {
                const StyleSelector& selector = (*rules)[entry.order];
                // A selector's own needs describe the owner, and comparing them with the
                // pseudo-element would reject rules that match.
                const SelectorNeeds needs = isPseudoElement ? SelectorNeeds() : selector.needs();
                // Specificity fills the upper half and the place in the whole pile the lower.
                // Entry 5 of a second set, behind a first one of 300, has place 305: it beats
                // place 299 of equal specificity but loses to any place of a higher one.
                const int64_t orderKey = (int64_t(selector.specificity()) << 32) + firstOrder + entry.order;
                if (!needs.parent || needs.parent == surroundings.parentName())
                    visit(needs, MatchedRule{&selector, orderKey, selector.serial()});
            }
        }
        firstOrder += int64_t(rules->size());
    }
    return count;
}

void DocStyleSheet::collectCandidates(ElementSurroundings& surroundings, Candidates& candidates) const
{
    candidates.selectors.clear();
    visitSelectors(surroundings, [&](const SelectorNeeds& needs, const MatchedRule& rule) {
        // Elements with the same key agree on class and type, so such a selector is checked once
        // for all of them: it is left out if it fails and marked sure if it passes. The others are
        // checked per element.
        const bool isDecided = rule.selector->asksOnlyForClassAndType();
        if (!isDecided || rule.selector->check(surroundings.element(), _memory->searches))
            candidates.selectors.push_back({needs, rule, isDecided});
    });
    std::ranges::sort(candidates.selectors, {}, [](const auto& candidate) { return candidate.rule.orderKey; });
}

void DocStyleSheet::applyRules(const std::vector<MatchedRule>& matches, ldomNode* element, StyleRecord& style)
{
    // Applies them in the order given, so the caller must keep them sorted by orderKey.
    for (const MatchedRule& match : matches)
        match.selector->apply(*element, style);
}

uint32_t DocStyleSheet::contentHash() const
{
    uint32_t hash = 0;
    for (const std::shared_ptr<const StyleRuleSet>& rules : _ruleSets)
        hash = mixHash(hash, rules->hash());
    return hash;
}

ParsedStyleSheetFiles& DocStyleSheet::parsedFiles()
{
    // Created at the first request. clear() destroys it, so a reference must not be kept across
    // that call.
    if (!_parsedFiles)
        _parsedFiles = std::make_unique<ParsedStyleSheetFiles>();
    return *_parsedFiles;
}
