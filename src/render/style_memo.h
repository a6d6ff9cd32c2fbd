// The styles that were computed lately, by all that went into them. Most elements of a book repeat the name, the rules
// and the parent of an earlier one, and take its record without applying a declaration. Used by computeNodeStyle.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "style/css/style_sheet.h"
#include "style/style_record.h"

class LVFont;

struct ComputedStyle {
    StyleRef record;
    bool hasBefore = false; // pseudo-elements
    bool hasAfter = false;
};

class StyleMemo {
public:
    // Where the style for these inputs is kept: without a record when the caller is the first to ask and has to fill it
    // in. Only for an element whose style doesn't depend on the tree in other ways. Good until the next call.
    ComputedStyle& placeFor(const ldomNode& element, const std::vector<MatchedRule>& rules, const StyleRef& parentStyle,
                            const LVFont& parentFont);

    std::vector<MatchedRule>& ruleBuffer() { return _ruleBuffer; } // keeps its room from one element to the next

private:
    static constexpr int kSlotBits = 9;

    // Nothing that a slot names can change or be reused, so no slot ever goes stale.
    struct Slot {
        std::vector<uint32_t> inputs;
        StyleRef parentStyle;
        String8 parentTypeface;
        ComputedStyle style;
    };

    std::array<Slot, 1 << kSlotBits> _slots; // a newcomer takes the slot of its hash
    std::vector<uint32_t> _inputs;
    std::vector<MatchedRule> _ruleBuffer;
};
