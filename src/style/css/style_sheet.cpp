#include "style/css/style_sheet.h"

#include <algorithm>

#include "dom/document.h"
#include "style/css/parsed_style_sheet.h"
#include "style/css/style_rule_set.h"

DocStyleSheet::DocStyleSheet(ldomDocument* document) : _document(document) {}

DocStyleSheet::DocStyleSheet(const DocStyleSheet& other) : _document(other._document), _ruleSets(other._ruleSets) {}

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
    if (rules->size() > 0)
        _ruleSets.push_back(std::move(rules));
}

void DocStyleSheet::assignFrom(const DocStyleSheet& other)
{
    _ruleSets = other._ruleSets;
}

void DocStyleSheet::clear()
{
    _ruleSets.clear();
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
    _ruleSets = std::move(_savedStates.back());
    _savedStates.pop_back();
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
    if (isEmpty() || !element || !element->isInUse())
        return;

    // An element may name a class twice, and two names may have one key: each selector is to be tried once.
    _keys.clear();
    collectSelectorKeys(*element, _keys);
    std::ranges::sort(_keys);
    _keys.erase(std::unique(_keys.begin(), _keys.end()), _keys.end());

    ElementSurroundings surroundings(*element);
    int64_t firstOrder = 0;
    for (const std::shared_ptr<const StyleRuleSet>& rules : _ruleSets) {
        for (const SelectorKey key : _keys) {
            for (const StyleRuleSet::Entry& entry : rules->filedUnder(key)) {
                const StyleSelector& selector = (*rules)[entry.order];
                if (surroundings.mayMeet(selector.needs()) && selector.check(*element))
                    matches.push_back({&selector, (int64_t(selector.specificity()) << 32) + firstOrder + entry.order,
                                       selector.serial()});
            }
        }
        firstOrder += int64_t(rules->size());
    }
    std::ranges::sort(matches, {}, &MatchedRule::orderKey);
}

void DocStyleSheet::applyRules(const std::vector<MatchedRule>& matches, ldomNode* element, StyleRecord& style)
{
    for (const MatchedRule& match : matches)
        match.selector->apply(*element, style);
}

uint32_t DocStyleSheet::contentHash() const
{
    uint32_t hash = 0;
    for (const std::shared_ptr<const StyleRuleSet>& rules : _ruleSets)
        hash = hash * 31 + rules->hash();
    return hash;
}

ParsedStyleSheetFiles& DocStyleSheet::parsedFiles()
{
    if (!_parsedFiles)
        _parsedFiles = std::make_unique<ParsedStyleSheetFiles>();
    return *_parsedFiles;
}
