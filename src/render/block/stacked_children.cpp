#include "render/block/stacked_children.h"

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

// The first of the range for which `holds`, as it does for all behind it.
template <class Test>
int firstChildWhere(const ldomNode& parent, ChildRange range, Test holds)
{
    while (range.first < range.end) {
        const int middle = range.first + (range.end - range.first) / 2;
        if (holds(reachOf(ldomRenderBoxAccess(parent.childAt(middle)))))
            range.end = middle;
        else
            range.first = middle + 1;
    }
    return range.first;
}

} // namespace

void markStackedChildren(const ldomNode& container)
{
    if (container.childCount() >= kFewestChildren && areChildrenStacked(container))
        ldomRenderBoxAccess(&container).setBoxFlag(kBoxChildrenStacked);
}

ChildRange childrenReaching(const ldomNode& parent, int top, int bottom)
{
    const ChildRange all = {0, parent.childCount()};
    if (!ldomRenderBoxAccess(&parent).hasBoxFlag(kBoxChildrenStacked))
        return all;
    return {firstChildWhere(parent, all, [top](Reach reach) { return reach.bottom > top; }),
            firstChildWhere(parent, all, [bottom](Reach reach) { return reach.top >= bottom; })};
}
