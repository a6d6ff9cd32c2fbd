// The floats of a BlockFlowState: where a new one goes, how the flow gets past them, and how long they are remembered.
#include <algorithm>
#include <climits>

#include "dom/tree/render_box.h"
#include "render/block/block_flow.h"
#include "render/block/float_intrusion.h"
#include "render/block/formatted_line_rules.h"
#include "style/block_rendering_flags.h"

void BlockFlowState::placeFloat(ldomNode* floatBox, Clear clear, bool isRight)
{
    int top = std::max(nextLineY(), bottomOfFloats(clear));
    for (const FlowFloatRecord& earlier : _floats)
        top = std::max(top, earlier.rect.top);

    ldomRenderBoxAccess box(floatBox);
    const int width = box.getWidth();
    const Rect room = findRoomForFloat(top, width);
    const int left = isRight ? std::max(room.left, room.right - width) : room.left;
    const Rect rect{left, room.top, left + width, room.top + box.getHeight()};
    addFloat({rect, floatBox, level(), floatInnerShift(floatBox, width, isRight), isRight, true});

    box.setX(box.getX() + rect.left - frame().left);
    box.setY(box.getY() + rect.top - frame().top);
    box.setBoxFlag(kBoxRightFloat, isRight);
    reach(rect.top - box.getOverflowTop());
    raiseNextLineTo(rect.top - box.getOverflowTop());
    reach(rect.bottom + box.getOverflowBottom());
}

void BlockFlowState::addFloat(FlowFloatRecord record)
{
    if (_isMainFlow)
        record.breaks = breaksInsideFloat(record.element, _pageContext.pageHeight());
    _floats.push_back(std::move(record));
}

// The first row from top on that is wide enough, or else the one below all floats. No float begins below top, so the
// room only widens on the way down, and does so where a float ends.
Rect BlockFlowState::findRoomForFloat(int top, int width) const
{
    for (int y = top;;) {
        Rect room{frame().left, y, frame().right, INT_MAX};
        for (const FlowFloatRecord& other : _floats) {
            if (other.rect.bottom <= y)
                continue;
            room.bottom = std::min(room.bottom, other.rect.bottom);
            if (other.isRight)
                room.right = std::min(room.right, other.rect.left);
            else
                room.left = std::max(room.left, other.rect.right);
        }
        if (room.width() >= width || room.bottom == INT_MAX)
            return room;
        y = room.bottom;
    }
}

void BlockFlowState::clearFloats(Clear sides)
{
    descendTo(bottomOfFloats(sides));
    resumeMargins();
}

void BlockFlowState::containFloatsOfClosedLevel()
{
    const auto isOfClosedLevel = [this](const FlowFloatRecord& record) { return record.level > level(); };
    int bottom = _y;
    for (const FlowFloatRecord& record : _floats) {
        if (isOfClosedLevel(record))
            bottom = std::max(bottom, record.rect.bottom);
    }
    descendTo(bottom);
    std::erase_if(_floats, isOfClosedLevel);
}

void BlockFlowState::descendTo(int y)
{
    const int distance = y - _y;
    emitSpanLines(distance, {});
    _margin.consumed += distance;
    _contentSinceBreak |= distance > 0;
    moveBy(distance);
}

// Never above the flow's position.
int BlockFlowState::bottomOfFloats(Clear sides) const
{
    int bottom = _y;
    for (const FlowFloatRecord& record : _floats) {
        if (sides == Clear::Both || sides == (record.isRight ? Clear::Right : Clear::Left))
            bottom = std::max(bottom, record.rect.bottom);
    }
    return bottom;
}

bool BlockFlowState::floatKeepsTogetherAt(int y) const
{
    return std::ranges::any_of(_floats, [y](const FlowFloatRecord& record) { return record.keepsTogetherAt(y); });
}

// The same for all that reach into these rows, from the top down.
std::vector<BlockFlowState::KeptRows> BlockFlowState::rowsKeptByFloats(int top, int bottom) const
{
    std::vector<KeptRows> parts;
    const auto addPart = [&](int partTop, int partBottom) {
        if (partTop < bottom && top < partBottom)
            parts.push_back({partTop, partBottom});
        return partBottom;
    };
    for (const FlowFloatRecord& record : _floats) {
        int partTop = record.rect.top;
        for (const int height : record.breaks)
            partTop = addPart(partTop, record.rect.top + height);
        addPart(partTop, record.rect.bottom);
    }
    std::ranges::sort(parts, {}, &KeptRows::top);

    std::vector<KeptRows> kept;
    for (const KeptRows& part : parts) {
        if (!kept.empty() && part.top < kept.back().bottom)
            kept.back().bottom = std::max(kept.back().bottom, part.bottom);
        else
            kept.push_back(part);
    }
    return kept;
}

bool BlockFlowState::floatOverlaps(int top, int bottom) const
{
    return std::ranges::any_of(_floats, [=, this](const FlowFloatRecord& record) {
        return !movesWithMargin(record) && record.rect.top < bottom && top < record.rect.bottom;
    });
}

void BlockFlowState::removeEndedFloats()
{
    std::erase_if(_floats, [this](const FlowFloatRecord& record) { return record.rect.bottom <= _y; });
}

// Floats that outlive their blocks belong to the root of the pass, once the margin above them is settled.
void BlockFlowState::sendFloatsHome()
{
    if (!hasFlag(BRF_FLOATS_OUTLIVE_BLOCK))
        return;
    for (FlowFloatRecord& record : _floats)
        record.level = floatHomeLevel();
}
