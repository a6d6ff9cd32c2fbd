#include "render/block/float_intrusion.h"

#include <algorithm>

#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "render/block/block_flow.h"
#include "style/block_rendering_flags.h"

static_assert(FloatIntrusion::kMaxEntries == ldomRenderBox::kMaxFloatNodes);

namespace {

// The part of a float that lies in a paragraph whose content begins at left, top.
FloatIntrusionEntry clippedEntry(const Rect& rect, int left, int top, int width, bool isRight, int innerShift)
{
    const auto clipX = [=](int x) { return std::clamp(x - left, 0, std::max(width, 0)); };
    const int y = std::max(rect.top - top, 0);
    const int height = std::max(rect.bottom - top - y, 0);
    return {clipX(rect.left), y, clipX(rect.right) - clipX(rect.left), height, isRight, innerShift};
}

} // namespace

int floatInnerShift(ldomNode* floatBox, int width, bool isRight)
{
    const ldomNode* content = floatBox->firstChildNode();
    if (!content)
        return 0;
    const ldomRenderBoxAccess box(content);
    return isRight ? box.getX() : width - box.getX() - box.getWidth();
}

// -- from the flow ----------------------------------------------------------------------------------------------------

FloatIntrusion::FloatIntrusion(BlockFlowState& flow, int x, int rightInset, int y)
    : _flow(&flow), _x(x), _y(y), _handFloatsToFlow(flow.level() >= 2 && flow.hasFlag(BRF_FLOATS_OUTLIVE_BLOCK))
{
    if (flow.floats().empty())
        return;

    const int left = flow.frame().left + x;
    const int top = flow.y() + y;
    const int width = flow.frame().right - rightInset - left;
    _useFloatNodes = flow.hasFlag(BRF_EXACT_FLOATS) && takeExactFloats(left, top, width);
    if (!_useFloatNodes)
        takeFootprint(left, top, width);
}

// False when none of the floats reaches down to the paragraph, or more than a render box can name.
bool FloatIntrusion::takeExactFloats(int left, int top, int width)
{
    const auto reachesIn = [top](const FlowFloatRecord& record) { return record.rect.bottom > top; };
    const auto count = std::ranges::count_if(_flow->floats(), reachesIn);
    if (count == 0 || count > kMaxEntries)
        return false;

    for (const FlowFloatRecord& record : _flow->floats()) {
        if (!reachesIn(record))
            continue;
        _floatNodes[size_t(_entryCount)] = record.element->nodeIndex();
        addEntry(clippedEntry(record.rect, left, top, width, record.isRight, record.innerShift));
    }
    return true;
}

void FloatIntrusion::takeFootprint(int left, int top, int width)
{
    for (const FlowFloatRecord& record : _flow->floats()) {
        Corner& corner = record.isRight ? _right : _left;
        const int reach = record.isRight ? left + width - record.rect.left : record.rect.right - left;
        corner.width = std::max(corner.width, reach);
        corner.height = std::max(corner.height, record.rect.bottom - top);
        corner.level = std::max(corner.level, record.rect.top - top);
    }
    addEntriesOfFootprint(width);
}

void FloatIntrusion::addEntriesOfFootprint(int width)
{
    if (_left.height > 0)
        addEntry({.width = _left.width, .height = _left.height});
    if (_right.height > 0)
        addEntry({.x = width - _right.width, .width = _right.width, .height = _right.height, .isRight = true});
    if (_left.level > 0)
        addEntry({.y = _left.level});
    if (_right.level > 0)
        addEntry({.x = width, .y = _right.level, .isRight = true});
}

// -- the render box ---------------------------------------------------------------------------------------------------

void FloatIntrusion::saveToNode(ldomNode* node) const
{
    ldomRenderBoxAccess box(node);
    box.setBoxFlag(kBoxFloatNodeList, _useFloatNodes);
    box.setBoxFlag(kBoxFloatsHandedOn, _handFloatsToFlow);
    if (_useFloatNodes) {
        box.setFloatNodes(_entryCount, _floatNodes.data());
    } else {
        box.setFloatCornerBoxes(_left.width, _left.height, _right.width, _right.height);
        box.setFloatSideLevels(_left.level, _right.level);
    }
}

void FloatIntrusion::loadFromNode(ldomNode* node, int width)
{
    const ldomRenderBoxAccess box(node);
    *this = {};
    _handFloatsToFlow = box.hasBoxFlag(kBoxFloatsHandedOn);
    _useFloatNodes = box.hasBoxFlag(kBoxFloatNodeList);
    if (_useFloatNodes) {
        addEntriesOfFloatNodes(node, box.getFloatNodes(_floatNodes.data()), width);
    } else {
        box.getFloatCornerBoxes(_left.width, _left.height, _right.width, _right.height);
        box.getFloatSideLevels(_left.level, _right.level);
        addEntriesOfFootprint(width);
    }
}

void FloatIntrusion::addEntriesOfFloatNodes(ldomNode* node, int count, int width)
{
    Rect content;
    node->computeAbsoluteRect(content, true);
    const ldomDocument& document = *node->document();

    for (const uint32_t index : std::span(_floatNodes).first(size_t(std::clamp(count, 0, kMaxEntries)))) {
        if (!document.holdsNode(index))
            continue;
        ldomNode* floatBox = document.nodeByIndex(index);
        Rect rect;
        floatBox->computeAbsoluteRect(rect);
        const bool isRight = ldomRenderBoxAccess(floatBox).hasBoxFlag(kBoxRightFloat);
        const int innerShift = floatInnerShift(floatBox, rect.width(), isRight);
        addEntry(clippedEntry(rect, content.left, content.top, width, isRight, innerShift));
    }
}

// -- for the formatter and for drawing --------------------------------------------------------------------------------

int FloatIntrusion::topFloatsReach(int width, bool fromRight) const
{
    int reach = 0;
    for (const FloatIntrusionEntry& entry : entries()) {
        if (entry.y <= 0 && entry.height > 0 && entry.isRight == fromRight)
            reach = fromRight ? std::min(reach, entry.x - width) : std::max(reach, entry.x + entry.width);
    }
    return reach;
}

void FloatIntrusion::addFloat(int x, int y, int width, int height, bool isRight, ldomNode* floatNode)
{
    if (!_flow)
        return;
    const int left = _flow->frame().left + _x + x;
    const int top = _flow->y() + _y + y;
    _flow->addFloat({.rect = {left, top, left + width, top + height},
                     .element = floatNode,
                     .level = _flow->level() + 1,
                     .innerShift = floatInnerShift(floatNode, width, isRight),
                     .isRight = isRight});

    const ldomRenderBoxAccess box(floatNode);
    _overflowTop = std::min(_overflowTop, y - box.getOverflowTop());
    _overflowBottom = std::max(_overflowBottom, y + height + box.getOverflowBottom());
}
