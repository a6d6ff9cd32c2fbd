// DocStyleSheet: all CSS rules in force for a document, and the cascade that applies them to an element.
// Each text is parsed into a StyleRuleSet that never changes; the sheet is a pile of those. So copying it, saving its
// state and adding a file that an earlier chapter has used cost next to nothing.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "core/text/string_classes.h"

class ElementSurroundings;
class ldomDocument;
class ldomNode;
class ParsedStyleSheetFiles;
class StyleRuleSet;
class StyleSelector;
struct SelectorMemory;
struct StyleRecord;

// A selector that matches an element; good until the sheet changes.
struct MatchedRule {
    const StyleSelector* selector;
    int64_t orderKey; // its specificity, then its place in the sheet
    uint32_t serial;  // of the selector: no other in the process has it, so it can key a cache of styles
};

class DocStyleSheet {
public:
    explicit DocStyleSheet(ldomDocument* document);
    DocStyleSheet(const DocStyleSheet& other); // without the saved states
    DocStyleSheet& operator=(const DocStyleSheet&) = delete;
    ~DocStyleSheet();

    // Adds the rules of a UTF-8 text; those that make no sense are left out. `importanceLevel` is true for the
    // application's stylesheet. `codeBase` is the folder that URLs start from. True when the sheet holds any rule now.
    bool parseText(const Char8* text, bool importanceLevel = false, const String32& codeBase = String32());
    void addRules(std::shared_ptr<const StyleRuleSet> rules); // parsed for this sheet's document
    void assignFrom(const DocStyleSheet& other);              // its rules in place of these
    void clear();                                             // rules and saved states

    // What is added after saveState() is gone after restoreState(). Without a saved state that does nothing.
    void saveState();
    void restoreState();
    void destroySavedStates();

    // The cascade: applies the matching rules, the weakest first.
    void applyToNode(ldomNode* element, StyleRecord& style) const;
    // The same in two steps, for a caller who remembers the styles that lists of rules have given.
    void findMatchingRules(ldomNode* element, std::vector<MatchedRule>& matches) const;            // replaces `matches`
    void findMatchingRules(ElementSurroundings& element, std::vector<MatchedRule>& matches) const; // for several sheets
    void forgetTree(); // before elements are styled that may have changed since
    // The work since the last call on the book's texts, and on elements that very many selectors were tried on; a unit
    // is a few nanoseconds.
    uint64_t takeCost() const { return std::exchange(_cost, 0); }
    void noteParsedText(size_t length) { _cost += 2 * length; }
    static void applyRules(const std::vector<MatchedRule>& matches, ldomNode* element, StyleRecord& style);

    bool isEmpty() const { return _ruleSets.empty(); }
    size_t room() const; // how many selectors the book may still add
    uint32_t contentHash() const;
    ldomDocument* document() const { return _document; }
    ParsedStyleSheetFiles& parsedFiles(); // the book's files that were read lately

private:
    using RuleSets = std::vector<std::shared_ptr<const StyleRuleSet>>;

    struct Candidates;

    void noteChangedRules();
    void collectKeys(const ldomNode& element) const;
    size_t countUnderKeys() const; // selectors
    void noteMatchingCost(const ldomNode& element, size_t filedCount, uint64_t checkCount, uint64_t readCount,
                          uint64_t stepCount) const;
    const Candidates* candidatesFor(ElementSurroundings& surroundings) const;
    void collectCandidates(ElementSurroundings& surroundings, Candidates& candidates) const;
    template <class Visitor>
    size_t visitSelectors(ElementSurroundings& surroundings, const Visitor& visit) const;

    ldomDocument* _document;
    RuleSets _ruleSets; // in the order they were added; none is empty
    bool _hasIdSelectors = false;
    std::vector<RuleSets> _savedStates;
    std::unique_ptr<ParsedStyleSheetFiles> _parsedFiles;
    std::unique_ptr<SelectorMemory> _memory;
    mutable std::vector<uint32_t> _keys;               // of the element being matched; kept for its memory
    mutable std::vector<Candidates> _recentCandidates; // by a hash of their keys; empty after a change of the rules
    mutable size_t _recentSelectorCount = 0;           // in all of them
    mutable uint64_t _cost = 0;
};
