#include "style/boxes/child_edits.h"

#include "dom/document.h"

void ChildEdits::remove(int first, int last)
{
    for (int i = first; i <= last; ++i) {
        fateOf(i).isRemoved = true;
        ++_childrenLost;
    }
}

ldomNode* ChildEdits::wrap(int first, int last, uint16_t nameId)
{
    ldomNode* box = _parent->document()->allocElement(_parent, NamespaceId::none, nameId);
    --_childrenLost;
    for (int i = first; i <= last; ++i) {
        fateOf(i).box = box;
        _childrenLost += !fateOf(i).isRemoved;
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
        const auto [box, isRemoved] = _fates[size_t(i)];
        if (isRemoved) {
            removed.push_back(child);
        } else if (!box) {
            kept.push_back(child->nodeIndex());
        } else {
            if (boxes.empty() || boxes.back() != box) {
                boxes.push_back(box);
                kept.push_back(box->nodeIndex());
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
