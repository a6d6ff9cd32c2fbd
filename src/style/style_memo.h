// The styles that were computed lately, by all that went into them. Most elements of a book repeat the name, the rules
// and the parent of an earlier one, and take its record without applying a declaration. Used by computeNodeStyle.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/fingerprint.h"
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
    // in. `inputs` is whatever else of the tree the style depends on. Good until the next call.
    ComputedStyle& placeFor(const ldomNode& element, const std::vector<MatchedRule>& rules, Fingerprint inputs,
                            const StyleRef& parentStyle, const LVFont& parentFont);

    // These keep their room from one element to the next.
    struct Buffers {
        std::vector<MatchedRule> rules;
        std::vector<MatchedRule> mathRules;
    };
    Buffers& buffers() { return _buffers; }

private:
    // Nothing that a slot names can change or be reused, so no slot ever goes stale.
    struct Slot {
        Fingerprint inputs;
        StyleRef parentStyle;
        String8 parentTypeface;
        ComputedStyle style;
    };

    std::array<Slot, 2048> _slots; // a newcomer takes the slot of its inputs
    Buffers _buffers;
};
