// Changes to the children of one element, gathered first and then made in one pass over its child list: a chapter of
// ten thousand paragraphs loses as many blanks between them. Positions are those before any of the changes.
#pragma once

#include <cstdint>
#include <vector>

class ldomNode;

class ChildEdits {
public:
    explicit ChildEdits(ldomNode* parent) : _parent(parent) {}

    ldomNode* parent() const { return _parent; }

    // A range includes its last child. Only what was removed before may lie in a range that is wrapped.
    void remove(int first, int last); // nothing for an empty range
    // The new element is in the tree after apply(), without a style and still mutable.
    ldomNode* wrap(int first, int last, uint16_t nameId);
    // The same without the blank texts at the start and one at the end, which are removed. Null when nothing is left.
    ldomNode* wrapTrimmed(int first, int last, uint16_t nameId);

    int childCountAfterwards() const;

    // Gives the new elements in document order.
    std::vector<ldomNode*> apply();

private:
    // What becomes of a child: 0 when it stays, kRemoved, or the index of its new box.
    using Fate = uint32_t;
    static constexpr Fate kRemoved = UINT32_MAX;

    Fate& fateOf(int position);

    ldomNode* _parent;
    std::vector<Fate> _fates; // of each child, which may be millions; empty while nothing changes
    int _childrenLost = 0;
};
