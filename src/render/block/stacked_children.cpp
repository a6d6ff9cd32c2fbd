#include "render/block/stacked_children.h"

#include <array>
#include <climits>

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"

namespace {

constexpr int kFewestChildren = 16;

struct Reach {
    int top;
    int bottom;
};

Reach reachOf(const ldomRenderBoxAccess& box)
{
    return {box.getY() - box.getOverflowTop(), box.getY() + box.getHeight()};
}

// Floats, and blocks that overflow into the next, are painted out of their order.
bool areChildrenStacked(const ldomNode& parent)
{
    Reach previous = {INT_MIN, INT_MIN};
    for (int index = 0; const ldomNode* child = parent.childAt(index); ++index) {
        if (!child->isElement() || child->isActiveFloatBox())
            return false;
        const ldomRenderBoxAccess box(child);
        const Reach reach = reachOf(box);
        if (box.getOverflowBottom() != 0 || reach.top < previous.top || reach.bottom < previous.bottom)
            return false;
        previous = reach;
    }
    return true;
}

// The first child for which `holds`, as it does for all behind it. Looking around `guess` comes before halving.
template <class Test>
int firstChildWhere(const ldomNode& parent, int guess, Test holds)
{
    ChildRange range = {0, parent.childCount()};
    const auto lookAt = [&](int index) {
        if (index < range.first || index >= range.end)
            return;
        if (holds(reachOf(ldomRenderBoxAccess(parent.childAt(index)))))
            range.end = index;
        else
            range.first = index + 1;
    };
    for (const int distance : {0, -1, 1, -kFewestChildren, kFewestChildren})
        lookAt(guess + distance);
    while (range.first < range.end)
        lookAt(range.first + (range.end - range.first) / 2);
    return range.first;
}

// Where the last search in this parent ended: the next page is near it, and each box that is looked at far away may
// have to be fetched from the cache file. Parents may share a place, since a wrong guess only costs time.
int& guessFor(const ldomNode& parent)
{
    static constinit std::array<int, 61> guesses{};
    return guesses[nodeNumberOf(parent.nodeIndex()) % guesses.size()];
}

} // namespace

void markStackedChildren(const ldomNode& container)
{
    if (container.childCount() >= kFewestChildren)
        ldomRenderBoxAccess(&container).setBoxFlag(kBoxChildrenStacked, areChildrenStacked(container));
}

ChildRange childrenReaching(const ldomNode& parent, int top, int bottom)
{
    if (!ldomRenderBoxAccess(&parent).hasBoxFlag(kBoxChildrenStacked))
        return {0, parent.childCount()};
    int& first = guessFor(parent);
    first = firstChildWhere(parent, first, [top](Reach reach) { return reach.bottom > top; });
    return {first, firstChildWhere(parent, first, [bottom](Reach reach) { return reach.top >= bottom; })};
}
