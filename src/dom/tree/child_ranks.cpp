/*
 * Turns a child into its rank among the siblings of its name, and a rank back into a child, from
 * lists of node indexes gathered in one walk over the parent's children. A request first looks
 * through four shared slots; when none fits, the lists are built anew and take over the slot with
 * the fewest children. The slots keep bare parent pointers and indexes, so they must be emptied
 * whenever the tree changes, or they would answer for children that are no longer there.
 */
#include "dom/tree/child_ranks.h"

#include <algorithm>
#include <utility>

#include "dom/document.h"

namespace {

std::array<ChildRanks, 4> remembered; // of any document
bool remembersAny = false;

} // namespace

// With the indexes {5, 7, 9} and a start of 1, it tries 7, then 5, then 9. A start past the end
// searches backwards from the last.
int findOutwards(std::span<const uint32_t> indexes, uint32_t wanted, size_t start)
{
    size_t above = std::min(start, indexes.size());
    size_t below = above;
    while (above < indexes.size() || below > 0) {
        if (above < indexes.size() && indexes[above++] == wanted)
            return int(above - 1);
        if (below > 0 && indexes[--below] == wanted)
            return int(below);
    }
    return -1;
}

ChildRanks::ChildRanks(const ldomNode& parent, bool throughBoxes) : _parent(&parent), _throughBoxes(throughBoxes)
{
    addChildrenOf(parent);
}

void ChildRanks::addChildrenOf(const ldomNode& element)
{
    for (int i = 0; const ldomNode* child = element.childAt(i); ++i) {
        // The box itself is not counted. Its children are added in its place, however deeply boxes
        // are nested, so document order is kept.
        if (_throughBoxes && child->isInternalBox(0, true)) {
            addChildrenOf(*child);
        } else {
            _namesakes[child->nameId()].nodeIndexes.push_back(child->nodeIndex());
            ++_childCount;
        }
    }
}

bool ChildRanks::isOf(const ldomNode& parent, bool throughBoxes) const
{
    return _parent == &parent && _throughBoxes == throughBoxes;
}

ldomNode* ChildRanks::childOfRank(uint16_t nameId, int rank) const
{
    const auto found = _namesakes.find(nameId);
    const bool isThere = rank > 0 && found != _namesakes.end() && size_t(rank) <= found->second.nodeIndexes.size();
    return isThere ? _parent->document()->nodeByIndex(found->second.nodeIndexes[size_t(rank - 1)]) : nullptr;
}

int ChildRanks::rankOf(const ldomNode& child)
{
    const auto found = _namesakes.find(child.nameId());
    if (found == _namesakes.end())
        return 0;
    Namesakes& namesakes = found->second;
    const int position = findOutwards(namesakes.nodeIndexes, child.nodeIndex(), namesakes.lastFound);
    // A failed search leaves the old starting place, and its -1 becomes rank 0 below.
    if (position >= 0)
        namesakes.lastFound = size_t(position);
    return position + 1;
}

ChildRanks& childRanksOf(const ldomNode& parent, bool throughBoxes)
{
    const auto isWanted = [&](const ChildRanks& ranks) { return ranks.isOf(parent, throughBoxes); };
    const auto known = std::ranges::find_if(remembered, isWanted);
    if (known != remembered.end())
        return *known;
    remembersAny = true;
    // Unused slots count 0 children, so they are filled before any list is given up.
    return *std::ranges::min_element(remembered, {}, &ChildRanks::childCount) = ChildRanks(parent, throughBoxes);
}

void forgetChildRanks()
{
    if (std::exchange(remembersAny, false)) // seldom: while a book is built, nobody asks
        remembered = {};
}
