// What the cascade remembers of the tree from one element to the next, so that a step upwards or sideways is not taken
// again for each selector and each neighbour. Elements are styled in document order; asked in another order, both give
// the same answers, only later. Each stylesheet has its own, and forgets it when its rules or the tree change.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "style/css/selector_key.h"

class ldomNode;

// The names, classes and ids above an element. Several share a slot, so "yes" can be wrong, but "no" never is.
class AncestorFilter {
public:
    static constexpr uint16_t kSlotCount = 4096;

    static constexpr uint16_t slotOf(SelectorKey key) { return uint16_t(key % (kSlotCount - 1) + 1); } // 0 is none

    void moveTo(const ldomNode& element);
    bool holds(uint16_t slot) const { return _uses[slot] != 0; }
    void forget();

private:
    struct Level {
        uint32_t nodeIndex;
        uint32_t slotCount; // of all levels up to this one
    };

    bool popTo(const ldomNode& node);
    bool endsAt(const ldomNode& node) const;
    void push(const ldomNode& node);
    void pop();

    std::vector<Level> _path; // from the root to the parent of the element that was asked about last
    std::vector<uint16_t> _slots;
    std::vector<SelectorKey> _keys;        // these two are kept for their memory
    std::vector<const ldomNode*> _missing; // ancestors that are not on the path yet
    std::array<uint32_t, kSlotCount> _uses = {};
};

// The outcome of long searches for what stands left of a " " or a "~".
class RememberedSearches {
public:
    struct Key {
        uint32_t parent;     // a node index
        uint32_t search;     // of the selector and the combinator in it
        uint16_t visibleBox; // the kind of wrapper that the search saw

        bool operator==(const Key&) const = default;
    };
    struct Answer {
        uint32_t sibling; // the answer is about what stands before it; 0 when it is about the parent and its ancestors
        bool found;
    };

    std::optional<Answer> find(const Key& key) const;
    void remember(const Key& key, Answer answer);
    void forget() { _answers.clear(); }
    void noteSearch(int steps) { _stepCount += uint64_t(steps) + 1; }
    uint64_t stepCount() const { return _stepCount; } // of all searches so far

private:
    struct Hash {
        size_t operator()(const Key& key) const;
    };

    std::unordered_map<Key, Answer, Hash> _answers;
    uint64_t _stepCount = 0;
};

struct SelectorMemory {
    AncestorFilter ancestors;
    RememberedSearches searches;

    void forget()
    {
        ancestors.forget();
        searches.forget();
    }
};
