/*
 * Reads and writes the box of an element in the document's render box storage, under the node's
 * index, and works out absolute rectangles from it. ldomRenderBoxAccess works on a copy of one
 * box: changes go to the copy and raise _modified, and flush() or reload() writes it back. Until
 * then the storage holds the old values, and code that reads through the node sees those. After a
 * write-back the copy counts as stale and is to be read anew.
 */
#include "dom/tree/render_box.h"

#include "dom/document.h"

namespace {

// The places in floatFootprint when it holds corner boxes.
enum Corner { kBothWidths, kLeftHeight, kRightHeight, kLeftLevel, kRightLevel };

} // namespace

void ldomNode::readRenderBox(ldomRenderBox& box) const
{
    if (isElement())
        document()->renderBoxStorage().readRenderBox(nodeIndex(), box);
    else
        box = {};
}

void ldomNode::writeRenderBox(const ldomRenderBox& box)
{
    if (isElement())
        document()->renderBoxStorage().writeRenderBox(nodeIndex(), box);
}

void ldomNode::resetRenderBox()
{
    writeRenderBox({});
}

void ldomNode::resetRenderBoxesRecursive()
{
    // For the root the whole storage is emptied at once instead of visiting every element.
    if (this == document()->rootElement())
        document()->renderBoxStorage().clear();
    else
        visitElements([](ldomNode* element) { element->resetRenderBox(); });
}

void ldomNode::computeAbsoluteRect(Rect& rect, bool inner) const
{
    ldomRenderBox box;
    readRenderBox(box);
    // The size is taken now because the loop below reuses `box` for the ancestors.
    const int width = inner && (box.flags & kBoxInnerSet) ? box.innerWidth : box.width;
    const int height = box.height;

    Point corner;
    const auto addOffset = [&](bool intoInnerBox) {
        const bool hasInnerBox = intoInnerBox && (box.flags & kBoxInnerSet);
        corner.x += box.x + (hasInnerBox ? box.innerX : 0);
        corner.y += box.y + (hasInnerBox ? box.innerY : 0);
    };
    // The node's own inner offset counts only on request, but that of an ancestor is added
    // wherever it is set, since children are placed relative to the inner box. With x = 10 here
    // and a single ancestor with x = 20 and innerX = 5, the left edge is 35.
    addOffset(inner);
    for (const ldomNode* ancestor = parentNode(); ancestor; ancestor = ancestor->parentNode()) {
        ancestor->readRenderBox(box);
        addOffset(true);
    }
    rect = {corner.x, corner.y, corner.x + width, corner.y + height};
}

int ldomDocument::totalRenderedHeight() const
{
    return ldomRenderBoxAccess(rootElement()).getBoxRect().bottom;
}

// -- ldomRenderBoxAccess ----------------------------------------------------------------------------------------------

ldomRenderBoxAccess::ldomRenderBoxAccess(const ldomNode* node) : _node(node)
{
    readFromNode();
}

void ldomRenderBoxAccess::readFromNode() const
{
    if (_node)
        _node->readRenderBox(_box);
    _stale = false;
}

void ldomRenderBoxAccess::storeToNode()
{
    if (_node && _node->isElement())
        _node->document()->renderBoxStorage().writeRenderBox(_node->nodeIndex(), box());
}

void ldomRenderBoxAccess::flush()
{
    if (_modified)
        reload();
}

void ldomRenderBoxAccess::reload()
{
    if (_modified)
        storeToNode();
    _modified = false;
    _stale = true;
}

void ldomRenderBoxAccess::zeroAll()
{
    // The copy must not count as stale, or the next read from the node would replace the zeros
    // before they are stored.
    _box = {};
    _modified = true;
    _stale = false;
}

void ldomRenderBoxAccess::getFloatCornerBoxes(int& leftWidth, int& leftHeight, int& rightWidth, int& rightHeight) const
{
    const int32_t* footprint = box().floatFootprint;
    // Both widths share one 32-bit place, the left one in the upper half: 300 and 20 are stored as
    // 300 * 65536 + 20 = 19660820. That leaves room for a left width up to 32767 and a right one
    // up to 65535.
    leftWidth = footprint[kBothWidths] >> 16;
    rightWidth = footprint[kBothWidths] & 0xFFFF;
    leftHeight = footprint[kLeftHeight];
    rightHeight = footprint[kRightHeight];
}

void ldomRenderBoxAccess::setFloatCornerBoxes(int leftWidth, int leftHeight, int rightWidth, int rightHeight)
{
    int32_t* footprint = box().floatFootprint;
    set(footprint[kBothWidths], int32_t(uint32_t(leftWidth) << 16 | uint16_t(rightWidth)));
    set(footprint[kLeftHeight], leftHeight);
    set(footprint[kRightHeight], rightHeight);
}

void ldomRenderBoxAccess::getFloatSideLevels(int& left, int& right) const
{
    left = box().floatFootprint[kLeftLevel];
    right = box().floatFootprint[kRightLevel];
}

void ldomRenderBoxAccess::setFloatSideLevels(int left, int right)
{
    set(box().floatFootprint[kLeftLevel], left);
    set(box().floatFootprint[kRightLevel], right);
}

int ldomRenderBoxAccess::getFloatNodes(uint32_t nodeIndexes[ldomRenderBox::kMaxFloatNodes]) const
{
    const int count = std::min<int>(box().floatNodeCount, ldomRenderBox::kMaxFloatNodes);
    std::copy_n(box().floatFootprint, count, nodeIndexes);
    return count;
}

void ldomRenderBoxAccess::setFloatNodes(int count, const uint32_t* nodeIndexes)
{
    // A negative count becomes 0 and one above the maximum is cut, so the copy stays within the
    // array. The indexes overwrite corner values held there, as both use floatFootprint.
    box().floatNodeCount = uint16_t(std::clamp(count, 0, ldomRenderBox::kMaxFloatNodes));
    std::copy_n(nodeIndexes, _box.floatNodeCount, _box.floatFootprint);
    _modified = true;
}
