/*
 * Carries the position of a block layout pass down the flow and turns lines, padding and empty
 * space into page lines with break rules. Blocks push a level when they open and pop it when they
 * close, which passes the extent of their content to the level around them. Content places the
 * pending margin before its own lines and moves _y after them, so emitting and moving stay
 * separate steps. Margins and floats act on the same levels and position, and a table, which
 * reports its own lines, is bracketed by beginTable and endTable.
 */
#include "render/block/block_flow.h"

#include <algorithm>
#include <utility>

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "render/block/block_layout.h"
#include "render/mathml/math_style.h"
#include "style/block_rendering_flags.h"
#include "style/language/text_language.h"
#include "style/render_method.h"

namespace {

// Empty space is reported in slices of one pixel, so that a page can end anywhere in it. A span of many pages gets
// thicker ones, and so do all spans of a book that would else fill the memory with them; a slice still ends where a
// float beside it lets a page end. An empty line is one slice.
constexpr int kMaxSlices = 8192;
constexpr int kMaxSlicesOfCrowdedBook = 8;
constexpr size_t kLinesOfCrowdedBook = 1 << 20;

constexpr int kMaxFlowY = 1 << 29; // some 400,000 pages; whatever a book asks for, no sum of heights overflows

int sliceFlags(const SpaceRules& rules, bool isFirst, bool isLast)
{
    // Only the first slice can be tied to what precedes the span, while the permission to drop at
    // a page end goes to later slices too.
    const int before =
        (isFirst && rules.avoidBefore ? LINE_KEEP_WITH_PREVIOUS : 0) | (rules.endsWithPage ? LINE_DROP_AT_BREAK : 0);
    if (isLast && rules.avoidAfter)
        return before | LINE_KEEP_WITH_NEXT;
    return rules.keepTogether && !isFirst && !isLast ? LINE_KEEP_WITH_BOTH : before;
}

// From the top of the element's box; final blocks are not entered.
std::optional<int> firstRowBaseline(ldomNode* element)
{
    if (element->renderMethod() == RenderMethod::final)
        return std::nullopt;
    for (int i = 0; ldomNode* child = element->childAt(i); ++i) {
        if (child->renderMethod() == RenderMethod::invisible)
            continue;
        const ldomRenderBoxAccess box(child);
        // Box positions count from the parent, so each return adds one offset: a row at 5 with its
        // baseline at 12, in a table at 20, gives 37.
        if (child->renderMethod() == RenderMethod::tableRow)
            return box.getY() + box.getBaselineOffset();
        if (const std::optional<int> baseline = firstRowBaseline(child))
            return box.getY() + *baseline;
    }
    return std::nullopt;
}

// Whose language applies to the root of a pass. The paragraph around a float or an inline box has found that out for
// itself, so the search seldom goes up to the root of the book.
uint32_t languageNodeOf(const ldomNode* root)
{
    for (const ldomNode* node = root; node; node = node->parentNode()) {
        if (node->hasAttribute(AttributeId::lang))
            return toNodeIndex(uint32_t(TextLanguageManager::langNodeIndexFor(node)));
        // A stored answer is taken only from a final block above the root; the root itself counts
        // only through its own lang attribute.
        if (node != root && node->renderMethod() == RenderMethod::final)
            return ldomRenderBoxAccess(node).getLanguageNode();
    }
    return 0;
}

} // namespace

BlockFlowState::BlockFlowState(PageSplitContext& pageContext, ldomNode* root, const LayoutArea& area, int baselineMode,
                               uint32_t flags)
    : _pageContext(pageContext), _flags(flags), _width(area.width),
      _isMainFlow(pageContext.attachLinks() || pageContext.pageList()), _baselineMode(baselineMode)
{
    _levels.push_back({.direction = area.direction,
                       .languageNode = languageNodeOf(root),
                       .right = area.width,
                       .leftLimit = -area.usableLeftOverflow,
                       .rightLimit = area.width + area.usableRightOverflow});
    // Needs level 0 in place, since moving also records the reached extent there.
    moveBy(area.y);
}

// -- position ---------------------------------------------------------------------------------------------------------

bool BlockFlowState::mayMoveUp() const
{
    // pendingMarginHeight asks this too, so a negative margin that may not lift the flow also
    // counts as zero height.
    return !_isMainFlow || hasFlag(BRF_MOVE_UP_IN_MAIN_FLOW);
}

// The sum is made in 64 bits before it is clamped: from 536,870,900 a move by 100 stops at
// 536,870,912 instead of overflowing.
void BlockFlowState::moveBy(int distance)
{
    if (distance < 0 && !mayMoveUp())
        return;
    _y = int(std::clamp<int64_t>(int64_t(_y) + distance, -kMaxFlowY, kMaxFlowY));
    reach(_y);
    if (distance >= 0)
        removeEndedFloats();
}

// Touches the innermost level only; leaveLevel passes the extremes outwards.
void BlockFlowState::reach(int y)
{
    FlowLevelRecord& current = _levels.back();
    current.minY = std::min(current.minY, y);
    current.maxY = std::max(current.maxY, y);
}

void BlockFlowState::raiseNextLineTo(int y)
{
    _floatTop = std::min(_floatTop.value_or(y), y);
}

// -- nesting ----------------------------------------------------------------------------------------------------------

void BlockFlowState::enterLevel(const NewLevel& block)
{
    // Starting from a copy lets the limits and the wish to avoid breaks carry over. In a level
    // whose left is 20, a block with x 10 and width 300 spans 30 to 330, and a left overflow of 5
    // puts its left limit at 25.
    FlowLevelRecord inner = frame();
    inner.direction = block.direction;
    inner.languageNode = block.languageNode;
    inner.textRoom = block.textRoom;
    inner.left += block.x;
    inner.right = inner.left + block.width;
    if (block.leftOverflow)
        inner.leftLimit = inner.left - *block.leftOverflow;
    if (block.rightOverflow)
        inner.rightLimit = inner.right + *block.rightOverflow;
    inner.top = inner.minY = inner.maxY = _y;
    // Only the outermost of nested blocks that avoid breaks gets here, so a break stays possible
    // before its first line but not before that of an inner one.
    if (block.avoidInside && !inner.avoidInside)
        inner.avoidInside = _atStartOfAvoidInside = true;
    _levels.push_back(inner);
}

// The level is popped first because the float code compares owners with the level that remains.
// Level 0 must stay open. With top 100, content reaching from 95 to 160 and _y at 150, the result
// is height 50, overflow 5 above and 10 below.
BlockFlowState::LevelExtent BlockFlowState::leaveLevel()
{
    const FlowLevelRecord inner = frame();
    _levels.pop_back();
    reach(inner.minY);
    reach(inner.maxY);
    // The wish is inherited, so the two differ only when the outermost block that has it closes.
    if (inner.avoidInside != frame().avoidInside)
        _separatorPending = true;

    if (!hasFlag(BRF_FLOATS_OUTLIVE_BLOCK) || level() < floatHomeLevel())
        containFloatsOfClosedLevel();
    return {_y - inner.top, std::max(inner.top - inner.minY, 0), std::max(inner.maxY - _y, 0)};
}

// -- content ----------------------------------------------------------------------------------------------------------

void BlockFlowState::appendLine(int height, int flags, int baseline)
{
    reportContentLine(height, flags);
    _contentSinceBreak = true;
    // _y is already below the line: one of height 20 that ends at 120 with baseline 15 yields 115.
    if (_baselineMode == BASELINE_LAST_LINE || (_baselineMode == BASELINE_FIRST_LINE && !_baseline))
        _baseline = _y - height + baseline;
}

void BlockFlowState::appendPadding(int height, int flags)
{
    // Padding doesn't count as content for a later forced break, nor does it set a baseline.
    reportContentLine(height, flags);
}

void BlockFlowState::reportContentLine(int height, int flags)
{
    if (!_floats.empty())
        flags &= ~LINE_BLANK;
    emitSeparator(flags & LINE_KEEP_WITH_PREVIOUS);
    // The first line keeps its own rule for a break before it; the others avoid one on both sides.
    if (frame().avoidInside) {
        const bool isFirst = std::exchange(_atStartOfAvoidInside, false);
        flags = lineBreakFlags(isFirst ? breakBeforeOf(flags) : LINE_BREAK_AVOID, LINE_BREAK_AVOID);
    }
    // The margin has to learn the line's rule, or it could part the line from the one before.
    // Floats are checked afterwards, at the y where the line really begins.
    beginContent(breakBeforeOf(flags));
    if (floatKeepsTogetherAt(_y))
        flags |= LINE_KEEP_WITH_PREVIOUS;
    emitLine(_y, _y + height, flags);
    if (_floatTop)
        _pageContext.raiseIntoSpace(*std::exchange(_floatTop, std::nullopt));
    endContent(height);
}

void BlockFlowState::addVerticalSpace(int height, SpaceRules rules)
{
    beginContent(rules.avoidBefore ? LINE_BREAK_AVOID : LINE_BREAK_AUTO);
    emitSpanLines(height, rules);
    // Set apart from the slices, so the rule also holds for a span of no height, which emits none.
    _lastBreakAfter = rules.avoidAfter ? LINE_BREAK_AVOID : LINE_BREAK_AUTO;
    _contentSinceBreak |= rules.keepTogether;
    endContent(height);
}

void BlockFlowState::beginTable()
{
    // Clearing comes first because the descent is deducted from the margin: inside a block, a
    // margin of 30 after a descent of 20 adds only 10.
    clearFloats(Clear::Both);
    emitSeparator(false);
    applyPendingMargin();
}

void BlockFlowState::endTable(int height)
{
    // The table's lines bypassed emitLine, so what a last line would have left behind is set here.
    _lastBreakAfter = LINE_BREAK_AUTO;
    _contentSinceBreak = true;
    _atStartOfAvoidInside = false;
    moveBy(height);
}

void BlockFlowState::beginContent(int breakBefore)
{
    if (_margin.isPending)
        applyPendingMargin(breakBefore);
    else
        sendFloatsHome();
}

void BlockFlowState::endContent(int height)
{
    moveBy(height);
    resumeMargins();
}

// -- lines ------------------------------------------------------------------------------------------------------------

void BlockFlowState::emitLine(int top, int bottom, int flags)
{
    if (!_pageContext.pageList())
        flags &= ~LINE_BLANK; // in a table something may show beside it
    _pageContext.addLine(top, bottom, frame().direction == LineDirection::Rtl ? flags | LINE_RTL : flags);
    _lastBreakAfter = breakAfterOf(flags);
}

// The last line of a block that stays on one page avoids a break after it, like the others: an empty line lifts that.
void BlockFlowState::emitSeparator(bool avoidBreak)
{
    // The request is used up even if no line results.
    if (std::exchange(_separatorPending, false) && !avoidBreak && !floatKeepsTogetherAt(_y))
        emitLine(_y, _y, 0);
}

void BlockFlowState::emitSpanLines(int height, SpaceRules rules)
{
    if (height <= 0)
        return;
    emitSeparator(rules.avoidBefore);
    // Space that is to stay whole but is higher than a page must still be sliced.
    const bool isOneSlice = rules.keepTogether && height <= _pageContext.pageHeight();
    if (frame().avoidInside) {
        const bool isFirst = std::exchange(_atStartOfAvoidInside, false);
        rules = {.avoidBefore = rules.avoidBefore || !isFirst, .keepTogether = true, .avoidAfter = true};
    }

    const int end = _y + height;
    const bool isCrowded = _pageContext.lines().size() >= kLinesOfCrowdedBook;
    // The added pixel keeps the loop advancing: a height of 8191 gives slices of 1, and 20,000
    // gives slices of 3.
    const int sliceHeight = isOneSlice ? height : height / (isCrowded ? kMaxSlicesOfCrowdedBook : kMaxSlices) + 1;
    const std::vector<KeptRows> kept = rowsKeptByFloats(_y, end);
    auto beside = kept.begin();
    for (int top = _y, bottom = 0; top < end; top = bottom) {
        while (beside != kept.end() && beside->bottom <= top)
            ++beside;
        bottom = std::min(top + sliceHeight, end);
        // In a crowded book a span of 232 has slices of 30. With kept rows from 40 to 90 they end
        // at 30, 40, 70, 90 and 120, so a page can end right at either edge of the float.
        if (beside != kept.end() && !isOneSlice)
            bottom = std::min(bottom, beside->top > top ? beside->top : beside->bottom);
        // Strictly inside the kept rows only: of those slices, just the one that starts at 70 is
        // tied to the one above.
        const int besideFloat = beside != kept.end() && beside->top < top ? LINE_KEEP_WITH_PREVIOUS : 0;
        emitLine(top, bottom, sliceFlags(rules, top == _y, bottom == end) | besideFloat);
    }
}

// -- baseline ---------------------------------------------------------------------------------------------------------

int BlockFlowState::finishBaseline(ldomNode* root)
{
    if (_baselineMode == BASELINE_FIRST_LINE) {
        // Table rows never passed through appendLine, so they are looked up in the finished boxes,
        // and the higher of the two baselines wins.
        const std::optional<int> row = firstRowBaseline(root);
        if (row && (!_baseline || *row < *_baseline))
            _baseline = row;
    }
    // Without any line or row the baseline is where the flow has ended.
    int baseline = _baseline.value_or(_y);
    applyMspaceBaseline(root, baseline);
    return baseline;
}
