// The vertical margins of a BlockFlowState. They are not placed when a block is met, but collected until content
// follows: only then is it known which margins adjoin, and so how high the one margin is that they collapse into.
#include <algorithm>

#include "dom/tree/render_box.h"
#include "render/block/block_flow.h"
#include "style/block_rendering_flags.h"

// -- collecting -------------------------------------------------------------------------------------------------------

void BlockFlowState::collectMargin(ldomNode* element, int margin, int breakRule, bool isTop)
{
    if (_marginsSuppressed && breakRule != LINE_BREAK_ALWAYS)
        return;
    resumeMargins();

    if (isTop)
        chooseMarginTarget(element);
    mergeMarginBreakRule(breakRule);
    _margin.isPending = true;

    // A forced break keeps the top margins that follow it; bottom margins vanish with the rest of their page.
    if (isTop || _margin.breakRule != LINE_BREAK_ALWAYS) {
        _margin.positive = std::max(_margin.positive, margin);
        _margin.negative = std::min(_margin.negative, margin);
    }

    if (!hasFlag(BRF_MARGIN_COLLAPSING))
        applyPendingMargin();
}

void BlockFlowState::chooseMarginTarget(ldomNode* element)
{
    const bool followsForcedBreak = !_margin.target && _margin.breakRule == LINE_BREAK_ALWAYS;
    if (_isMainFlow && followsForcedBreak)
        applyPendingMargin();

    if (_margin.target && level() > _margin.targetLevel)
        return; // collapses into the margin of its ancestor
    _margin.target = element;
    _margin.targetLevel = level();
    _margin.targetAvoidsInside = frame().avoidInside;
    sendFloatsHome();
}

void BlockFlowState::mergeMarginBreakRule(int breakRule)
{
    const bool isForced = _margin.breakRule == LINE_BREAK_ALWAYS;
    switch (breakRule) {
    case LINE_BREAK_ALWAYS:
        if (!isForced && (_contentSinceBreak || hasFlag(BRF_BREAK_WITHOUT_CONTENT))) {
            _margin.breakRule = LINE_BREAK_ALWAYS;
            _margin.positive = _margin.negative = _margin.consumed = 0;
        }
        break;
    case LINE_BREAK_AVOID:
        if (!isForced)
            _margin.breakRule = LINE_BREAK_AVOID;
        break;
    default:
        if (_margin.targetAvoidsInside)
            _margin.breakRule = LINE_BREAK_AVOID;
    }
}

void BlockFlowState::suppressMargins()
{
    applyPendingMargin();
    _margin = {};
    _marginsSuppressed = true;
}

void BlockFlowState::resumeMargins()
{
    if (!_marginsSuppressed)
        return;
    _marginsSuppressed = false;
    _margin.consumed = 0;
}

// -- placing ----------------------------------------------------------------------------------------------------------

void BlockFlowState::applyPendingMargin(int nextBreakBefore)
{
    if (_marginsSuppressed)
        return;

    const int height = pendingMarginHeight();
    if (_isMainFlow)
        emitMarginLine(height, nextBreakBefore);
    if (height != 0) {
        moveMarginTarget(height);
        moveBy(height);
    }
    _margin = {};
    sendFloatsHome();
}

// Behind the last content: a page break that waited for more of it is forgotten, or it would leave a blank page.
void BlockFlowState::applyLastMargin()
{
    if (_isMainFlow && _margin.breakRule == LINE_BREAK_ALWAYS)
        _margin = {};
    else
        applyPendingMargin();
}

int BlockFlowState::pendingMarginHeight() const
{
    const int total = _margin.positive + _margin.negative;
    if (total < 0)
        return mayMoveUp() ? total : 0;

    const bool isMarginOfRoot = level() < floatHomeLevel();
    const int consumed = isMarginOfRoot ? 0 : _margin.consumed;
    return std::min(std::max(total - consumed, 0), marginCap());
}

// None when a line would tell the page splitter nothing.
std::optional<int> BlockFlowState::marginLineFlags(int height, int nextBreakBefore) const
{
    if (_margin.breakRule == LINE_BREAK_AVOID)
        return LINE_KEEP_WITH_BOTH;
    if (_margin.breakRule == LINE_BREAK_ALWAYS) {
        return _margin.target ? lineBreakFlags(LINE_BREAK_ALWAYS, LINE_BREAK_AVOID)
                              : lineBreakFlags(LINE_BREAK_AUTO, LINE_BREAK_ALWAYS) | LINE_DROP_AT_BREAK;
    }
    if (height == 0)
        return std::nullopt;

    // The margin must not part two lines of which one wants to stay with the other.
    const int breakAfter = _lastBreakAfter == LINE_BREAK_AVOID ? LINE_BREAK_AVOID : LINE_BREAK_AUTO;
    const int flags = lineBreakFlags(nextBreakBefore, breakAfter);
    return flags ? flags : LINE_DROP_AT_BREAK;
}

void BlockFlowState::emitMarginLine(int height, int nextBreakBefore)
{
    if (height < 0) {
        emitLine(_y, _y, LINE_KEEP_WITH_BOTH);
        return;
    }
    const std::optional<int> flags = marginLineFlags(height, nextBreakBefore);
    if (!flags)
        return;

    const int before = floatKeepsTogetherAt(_y) ? LINE_BREAK_AVOID : breakBeforeOf(*flags);
    const int after = _y == 0 ? LINE_BREAK_AVOID : breakAfterOf(*flags);
    const int blank = floatOverlaps(_y, _y + height) ? 0 : (*flags & LINE_DROP_AT_BREAK) | LINE_BLANK;

    if (before == LINE_BREAK_ALWAYS && _lastBreakAfter == LINE_BREAK_AVOID)
        emitLine(_y, _y, 0); // or the line before would block the forced break
    emitLine(_y, _y + height, lineBreakFlags(before, after) | blank);
    if (before == LINE_BREAK_ALWAYS || after == LINE_BREAK_ALWAYS)
        _contentSinceBreak = false;
}

// The target and all that is open inside it were positioned before the margin was known.
void BlockFlowState::moveMarginTarget(int distance)
{
    if (!_margin.target)
        return;
    ldomRenderBoxAccess targetBox(_margin.target);
    targetBox.setY(targetBox.getY() + distance);
    targetBox.flush();

    for (size_t i = size_t(_margin.targetLevel) + 1; i < _levels.size(); ++i) {
        _levels[i].top += distance;
        _levels[i].minY += distance;
        _levels[i].maxY += distance;
    }

    for (FlowFloatRecord& record : _floats) {
        if (record.level <= _margin.targetLevel)
            continue;
        if (record.placed) { // it has allowed for the margin already, and keeps its place on the page
            ldomRenderBoxAccess box(record.element);
            box.setY(box.getY() - distance);
        } else {
            record.rect.top += distance;
            record.rect.bottom += distance;
        }
    }
}
