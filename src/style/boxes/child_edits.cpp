/*
 * Keeps one mark per child and leaves the child list alone until apply() goes over it once.
 * remove() and wrap() write marks and adjust the count of children lost; wrap() also allocates its
 * box at once, so that the box's index can serve as the mark. After apply() the marks are cleared,
 * and positions count in the new list.
 */
#include "style/boxes/child_edits.h"

#include "dom/document.h"

// The count goes up whatever the mark was before, so a child may be removed once at most.
void ChildEdits::remove(int first, int last)
{
    for (int i = first; i <= last; ++i) {
        fateOf(i) = kRemoved;
        ++_childrenLost;
    }
}

ldomNode* ChildEdits::wrap(int first, int last, uint16_t nameId)
{
    ldomNode* box = _parent->document()->allocElement(_parent, NamespaceId::none, nameId);
    // The box takes one place itself: around three children the count goes down by 1 and up by 3,
    // so 2 are lost.
    --_childrenLost;
    for (int i = first; i <= last; ++i) {
        if (Fate& fate = fateOf(i); fate != kRemoved) {
            fate = box->nodeIndex();
            ++_childrenLost;
        }
    }
    return box;
}

ldomNode* ChildEdits::wrapTrimmed(int first, int last, uint16_t nameId)
{
    int firstKept = first;
    while (firstKept <= last && _parent->childAt(firstKept)->isWhitespaceText())
        ++firstKept;
    remove(first, firstKept - 1);
    if (firstKept > last)
        return nullptr;

    const int lastKept = _parent->childAt(last)->isWhitespaceText() ? last - 1 : last;
    remove(lastKept + 1, last);
    return wrap(firstKept, lastKept, nameId);
}

int ChildEdits::childCountAfterwards() const
{
    return _parent->childCount() - _childrenLost;
}

std::vector<ldomNode*> ChildEdits::apply()
{
    if (_fates.empty())
        return {};
    std::vector<uint32_t> kept;
    std::vector<ldomNode*> removed;
    std::vector<ldomNode*> boxes;
    for (int i = 0; ldomNode* child = _parent->childAt(i); ++i) {
        const Fate fate = _fates[size_t(i)];
        if (fate == kRemoved) {
            removed.push_back(child);
        } else if (fate == 0) {
            kept.push_back(child->nodeIndex());
        } else {
            ldomNode* box = _parent->document()->nodeByIndex(fate);
            // Children of a box follow each other but for removed ones, so comparing with the last
            // box is enough.
            if (boxes.empty() || boxes.back() != box) {
                boxes.push_back(box);
                kept.push_back(fate);
            }
            box->appendChildIndex(child->nodeIndex());
            child->setParentNode(box);
        }
    }

    _parent->setChildIndexes(kept);
    for (ldomNode* child : removed)
        child->destroySubtree();
    _fates.clear();
    _childrenLost = 0;
    return boxes;
}

ChildEdits::Fate& ChildEdits::fateOf(int position)
{
    if (_fates.empty())
        _fates.resize(size_t(_parent->childCount()));
    return _fates[size_t(position)];
}
