// Blocks inside a text: floats, which the lines flow around, and blocks that stand between its paragraphs.
// Their content is laid out by the first format only; later ones find its size in the render box.
#include <algorithm>

#include "dom/document.h"
#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "render/block/block_layout.h"
#include "render/block/float_intrusion.h"
#include "render/block/formatted_line_rules.h"
#include "render/pages/page_split_context.h"
#include "render/text/format_pass.h"
#include "render/text/narrowest_line.h"
#include "style/block_rendering_flags.h"
#include "style/style_record.h"

namespace {

uint32_t clearFlagsOfContent(ldomNode* floatBox)
{
    const ldomNode* content = floatBox->childAt(0);
    const StyleRecord* style = content ? content->style() : nullptr;
    return style ? clearFlagsOf(style->clear) : 0;
}

bool contentStartsAbove(ldomNode* floatBox)
{
    ldomNode* content = floatBox->childAt(0);
    return content && content->isElement() && ldomRenderBoxAccess(content).getY() < 0;
}

// Gives the float its size. The first format, which layout reports to the pages, also learns which footnotes it cites
// and where a page may end in it.
void measureFloat(FormattedFloat& measured, const TextFormatter& formatter)
{
    ldomNode* node = measured.source->node;
    if (!ldomRenderBoxAccess(node).hasBoxFlag(kBoxLaidOut)) {
        PageSplitContext context(nullptr, formatter.pageHeight, 0, false);
        layoutBlockElement(context, node, {.width = formatter.width, .direction = formatter.surroundings.direction});
        measured.footnoteIds = context.linkIds();
        measured.breaks = breaksInsideFloat(node, formatter.pageHeight);
    }
    ldomRenderBoxAccess box(node);
    measured.width = std::clamp(box.getWidth(), 0, kMaxLineWidth);
    measured.height = box.getHeight();
    measured.inwardMargin = floatInnerShift(node, measured.width, measured.right);
}

void settle(FormattedFloat& placed, const FreeBand& band, int y)
{
    placed.x = placed.right ? std::max(band.right - placed.width, 0) : band.left;
    placed.y = y;

    ldomRenderBoxAccess box(placed.source->node);
    box.setX(placed.x);
    box.setY(placed.y);
    box.setBoxFlag(kBoxRightFloat, placed.right);
    box.setBoxFlag(kBoxLaidOut, true);
}

uint8_t avoidFlagsOf(const LayoutLine& line)
{
    return (breakBeforeOf(line.flags) == LINE_BREAK_AVOID ? LINE_AVOID_BREAK_BEFORE : 0) |
           (breakAfterOf(line.flags) == LINE_BREAK_AVOID ? LINE_AVOID_BREAK_AFTER : 0);
}

} // namespace

// Beside the current line, whose text reaches to x so far; or else the float waits for the line's end. Before any text
// it goes to the first place with room.
void FormatPass::placeFloat(TextSource& source, int x)
{
    FormattedFloat& added = _formatter.floats.emplace_back();
    added.source = &source;
    added.right = source.node->style()->floatSide == FloatSide::Right;
    added.clear = clearFlagsOfContent(source.node);
    measureFloat(added, _formatter);

    const FreeBand band = currentBand();
    if (_floatWaits || yClearOf(added.clear) > _y || band.width() < x + added.width) {
        _floatWaits = true;
        if (x == 0)
            placePendingFloats();
        return;
    }
    settle(added, band, _y);
    countPlacedFloat();
    if (contentStartsAbove(source.node))
        _besideFloat = true;
}

void FormatPass::placePendingFloats()
{
    if (!_floatWaits)
        return;
    while (_floatEnds.size() < _formatter.floats.size()) {
        FormattedFloat& waiting = _formatter.floats[_floatEnds.size()];
        const int y = firstYWithRoom(yClearOf(waiting.clear), waiting.height, waiting.width);
        settle(waiting, bandAt(y, waiting.height), y);
        countPlacedFloat();
    }
    _floatWaits = false;
}

void FormatPass::embedBlock(TextSource& source)
{
    const int narrowest = std::min(narrowestLine(_formatter.strutHeight), _formatter.width);
    moveDownTo(firstYWithRoom(_y, _formatter.strutHeight, narrowest));
    const FreeBand band = currentBand();
    if (ldomRenderBoxAccess box(source.node); box.hasBoxFlag(kBoxLaidOut)) {
        source.width = band.width();
        source.height = box.getHeight();
        _formatter.lines.push_back({.firstWord = int(_formatter.words.size()),
                                    .wordCount = 1,
                                    .x = band.left,
                                    .y = _y,
                                    .width = source.width,
                                    .height = source.height});
        _formatter.words.push_back({.source = source.index,
                                    .length = 1,
                                    .width = source.width,
                                    .minWidth = source.width,
                                    .flags = WORD_INLINE_BOX});
        advance(source.height);
    } else {
        layOutEmbeddedBlock(source, band);
    }
    placePendingFloats();
}

// The block's own lines become lines of the text, so that a page can end inside it. They are good for nothing else.
void FormatPass::layOutEmbeddedBlock(TextSource& source, const FreeBand& band)
{
    PageSplitContext context(nullptr, _formatter.pageHeight, 0, true);
    const uint32_t flags = source.node->document()->blockRenderingFlags() & ~BRF_MOVE_UP_IN_MAIN_FLOW;
    int baseline = BASELINE_FIRST_LINE;
    dispatchBlockLayout(context, source.node,
                        {.width = band.width(),
                         .usableLeftOverflow = hangingRoom(band.leftOverflow),
                         .usableRightOverflow = hangingRoom(band.rightOverflow),
                         .direction = _formatter.surroundings.direction},
                        &baseline, flags);

    const int top = _y;
    ldomRenderBoxAccess box(source.node);
    box.setX(band.left);
    box.setY(top);
    box.setBaselineOffset(baseline);
    box.setBoxFlag(kBoxLaidOut, true);

    for (size_t index = 0; index < context.lines().size(); ++index) {
        const LayoutLine& line = context.lines()[index];
        for (const FootnoteLink& link : context.linksOf(index)) {
            _formatter.innerCitations.push_back({.line = int(_formatter.lines.size()), .id = link.footnote->id});
        }
        const uint8_t lineFlags = avoidFlagsOf(line) | (_besideFloat ? LINE_AVOID_BREAK_BEFORE : 0);
        _formatter.lines.push_back({.x = band.left, .y = top + line.y, .height = line.height, .flags = lineFlags});
        advance(line.height);
    }
    moveDownTo(top + box.getHeight()); // where later formats will go on
    _formatter.reusable = false;
    _formatter.linesIncomplete = true;
}
