// StyleRuleSet: the rules of one CSS text, parsed for one document and never changed afterwards.
// Each selector is filed under one thing that an element must have to match it, so an element tries only a few.
#pragma once

#include <span>
#include <vector>

#include "style/css/selector_key.h"
#include "style/css/style_selector.h"

class StyleRuleSet {
public:
    static constexpr size_t kMaxSelectors = 1 << 17; // those of a book number a few thousand

    struct Entry {
        SelectorKey key;
        uint32_t order; // of the selector in the text

        auto operator<=>(const Entry&) const = default;
    };

    // Rules that make no sense, all at-rules and what goes beyond that number are left out.
    StyleRuleSet(const Char8* text, ldomDocument& document, bool importanceLevel, const String32& codeBase,
                 size_t maxSelectors = kMaxSelectors);

    size_t size() const { return _selectors.size(); }
    const StyleSelector& operator[](size_t order) const { return _selectors[order]; }
    std::span<const Entry> filedUnder(SelectorKey key) const;

    bool looksAhead() const { return _looksAhead; } // one of its selectors does
    bool hasIdSelectors() const { return _hasIdSelectors; }
    uint32_t hash() const { return _hash; }

private:
    bool parseRule(const Char8*& cursor, ldomDocument& document, bool importanceLevel, const String32& codeBase,
                   size_t maxSelectors);
    void buildIndex();

    std::vector<StyleSelector> _selectors;
    std::vector<Entry> _index; // sorted
    uint32_t _hash = 0;
    bool _looksAhead = false;
    bool _hasIdSelectors = false;
};

// Passes a rule that begins with "@", up to its ";" or to the brace that closes its block.
void skipAtRule(const Char8*& cursor);
