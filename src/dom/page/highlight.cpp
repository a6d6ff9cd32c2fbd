/*
 * Turns ranges of text into marks: flows, which run from a start point to an end point over whole
 * lines, and rectangles, one for each line of a block. buildHighlightSpans chooses between them by
 * the range's flags and takes the rectangles from LineRectCollector, which lays a BlockText over
 * each visible piece of text. A span list made for a page keeps what touches it and moves it to
 * the page's corner. clipToRect then cuts a span to one line, which must be given in the same
 * coordinates as the span.
 */
#include "dom/page/highlight.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <tuple>

#include "core/text/string_convert.h"
#include "dom/page/block_text.h"
#include "dom/place/range.h"
#include "dom/tree/node.h"
#include "style/render_method.h"

namespace {

constexpr int kOtherLineFactor = 100;

// Joins the text of a range into one rectangle a line, from its first letter there to its last.
class LineRectCollector final : public ldomNodeCallback {
public:
    explicit LineRectCollector(LVValueArray<Rect>& rects) : _rects(rects) {}

    void visitText(const ldomXRange& part) override
    {
        ldomNode* blockNode = part.start().enclosingFinalNode();
        if (!blockNode || !part.start().isVisible())
            return;

        const BlockText block(blockNode);
        for (const FormattedLine& line : block.text().lines()) {
            for (const FormattedWord& word : block.text().words(line)) {
                // The block may hold the text of several nodes, and the offsets of this part count
                // in its own node only.
                if (block.text().sourceOf(word).node == part.start().node())
                    addWord(block, blockNode, line, word, part);
            }
        }
    }

private:
    void addWord(const BlockText& block, const ldomNode* blockNode, const FormattedLine& line,
                 const FormattedWord& word, const ldomXRange& part)
    {
        const std::u32string_view text = block.text().textOf(word);
        // Turns the part's offsets, which count in the node, into places in the word. For a word
        // of 5 characters at offset 10 and a part from 12 to 20, first is 2 and end is 5.
        const int wordOffset = block.text().sourceOf(word).sourceOffset + word.start;
        const int first = std::max(part.start().offset() - wordOffset, 0);
        int end = std::min(part.end().offset() - wordOffset, word.length);
        // Blanks at the end are not marked, so that the mark stops at a letter. A word of blanks
        // only, or one outside the part, leaves end at or below first and is dropped.
        while (end > first && text[size_t(end - 1)] == ' ')
            --end;
        if (end <= first)
            return;

        Rect rect = block.charRect(line, word, first, true);
        rect.right = block.charRect(line, word, end - 1, true).right;
        rect = shiftedRect(rect, block.origin());

        // The same top is not enough, since blocks side by side, such as table cells, can have
        // lines at equal heights. Before the first word no block is remembered, so an empty array
        // is not read. Only the right edge grows; the left one stays where the line's first word
        // put it.
        if (blockNode == _lastBlock && _rects[_rects.count() - 1].top == rect.top) {
            Rect& lineRect = _rects[_rects.count() - 1];
            lineRect.right = std::max(lineRect.right, rect.right);
        } else {
            _rects.add(rect);
            _lastBlock = blockNode;
        }
    }

    LVValueArray<Rect>& _rects;
    const ldomNode* _lastBlock = nullptr;
};

ldomHighlightSpan flowSpanOf(const ldomXRange& range)
{
    ldomHighlightSpan span{range.start().screenPoint(true), range.end().screenPoint(true), range.flags()};
    // Compares by height first and then across, so that a range marked backwards also flows from
    // top to bottom.
    if (std::tie(span.end.y, span.end.x) < std::tie(span.start.y, span.start.x))
        std::swap(span.start, span.end);
    return span;
}

bool isInTableCell(const ldomXPointerBase& position)
{
    const ldomNode* node = position.enclosingFinalNode();
    // Climbs until the parent is a table row, which makes the node a cell or what stands for one.
    // At the top of the tree there is no parent left, and the answer is no.
    while (node && node->parentNode() && node->parentNode()->renderMethod() != RenderMethod::tableRow)
        node = node->parentNode();
    return node && node->parentNode();
}

// A flow over several lines would also mark what stands beside them in the row.
void addSpansOfLines(const ldomXRange& range, ldomHighlightSpanList& spans)
{
    LVValueArray<Rect> rects;
    range.collectLineRects(rects);
    // Both points lie at the line's top, so each span is a flow that stays in one line: a
    // rectangle from 40 to 300 at height 100 becomes (40, 100) to (300, 100).
    for (const Rect& rect : rects)
        spans.add({{rect.left, rect.top}, {rect.right, rect.top}, range.flags()});
}

bool isInFinalBlock(const ldomXPointerBase& position, const char* whichEnd)
{
    if (position.enclosingFinalNode())
        return true;
    std::printf("ZRE WARNING: no final parent for range %s %s\n", whichEnd,
                string32ToLocalEncoding(position.toStoredPathString()).data());
    return false;
}

} // namespace

// -- spans ------------------------------------------------------------------------------------------------------------

bool ldomHighlightSpan::clipToRect(const Rect& line, Rect& covered) const
{
    if (isRectangle()) {
        covered = intersection({start.x, start.y, end.x, end.y}, line);
        return !covered.isEmpty();
    }
    if (start.y >= line.bottom || end.y < line.top)
        return false;

    // Ink hangs out of a line a little. What lies farther beside it is a float, such as a drop cap, and marks itself.
    const int longestOverhang = line.height() / 2;
    // A span that began above this line or goes on below it covers the line to that edge. For a
    // line from 50 to 400 that is 20 high, the overhang is 10: a start at 45 moves the left edge
    // out to 45, while one at 30 leaves it at 50.
    covered = line;
    if (start.y >= line.top && start.x >= line.left - longestOverhang)
        covered.left = start.x;
    if (end.y < line.bottom && end.x <= line.right + longestOverhang)
        covered.right = end.x;
    return covered.left < line.right && covered.right > line.left; // a drop cap's mark touches the line beside it
}

Point ldomHighlightSpan::centerPoint() const
{
    // A span whose ends differ in height has no middle on a single line, so its start stands for
    // it.
    return start.y == end.y ? Point{(start.x + end.x) >> 1, start.y} : start;
}

int ldomHighlightSpan::distanceTo(int x, int y, WordMoveDirection direction) const
{
    const bool isVertical = direction == WordMoveDirection::Up || direction == WordMoveDirection::Down;
    // For moves up and down a nearer line wins over a nearer column: 10 pixels down and 300 aside
    // cost 1300, 30 straight down cost 3000.
    return std::abs(centerPoint().x - x) + std::abs(start.y - y) * (isVertical ? kOtherLineFactor : 1);
}

ldomHighlightSpanList::ldomHighlightSpanList(const ldomHighlightSpanList& source, const Rect& page, const Rect* crop)
{
    // The crop only narrows which spans are taken, and only by height. They are shifted by the
    // page's corner in either case.
    const Rect& band = crop ? *crop : page;
    for (const ldomHighlightSpan& span : source) {
        if (span.start.y < band.bottom && span.end.y >= band.top)
            add(span.shifted(-page.left, -page.top));
    }
}

// -- ranges -----------------------------------------------------------------------------------------------------------

void ldomXRange::collectLineRects(LVValueArray<Rect>& rects) const
{
    LineRectCollector collector(rects);
    visitNodes(collector);
}

bool ldomXRange::computeSpanRect(Rect& rect, bool& isSingleLine) const
{
    isSingleLine = false;
    Rect first;
    Rect last;
    if (!isSorted() || !_start.computeRect(first, true) || !_end.computeRect(last, true))
        return false;
    // Kept in a variable so that the other end is tested too, and both get their warning when both
    // fail.
    const bool startsInText = isInFinalBlock(_start, "start");
    if (!isInFinalBlock(_end, "end") || !startsInText)
        return false;

    if (first.top == last.top && first.bottom == last.bottom) {
        isSingleLine = true;
        rect = {first.left, first.top, last.right, last.bottom};
        return !rect.isEmpty();
    }

    // Text and inline elements have no box that could tell how wide the lines are.
    const ldomXPointerBase ancestor(findCommonAncestor(), 0);
    if (!ancestor.isSet())
        return false;
    // The sides come from the final block around both ends, or from the common ancestor if there
    // is none. Only top and bottom come from the characters, so the rectangle also takes in the
    // unselected parts of the first and last lines.
    const ldomNode* block = ancestor.enclosingFinalNode();
    (block ? block : ancestor.node())->computeAbsoluteRect(rect);
    rect.top = first.top;
    rect.bottom = last.bottom;
    return !rect.isEmpty();
}

void ldomXRangeList::buildHighlightSpans(ldomHighlightSpanList& spans) const
{
    spans.clear();
    const auto addUnlessEmpty = [&spans](const ldomHighlightSpan& span) {
        if (!span.isEmpty())
            spans.add(span);
    };

    for (const ldomXRange* range : *this) {
        if (range->flags() < kFirstRectangleMark) {
            const ldomHighlightSpan flow = flowSpanOf(*range);
            // Only a sorted range is split into lines: flowSpanOf turns round the points of a
            // reversed one but not the range, which collectLineRects would still walk from its
            // start to its end.
            if (flow.start.y != flow.end.y && range->isSorted() &&
                (isInTableCell(range->start()) || isInTableCell(range->end())))
                addSpansOfLines(*range, spans);
            else
                addUnlessEmpty(flow);
            continue;
        }
        LVValueArray<Rect> rects;
        range->collectLineRects(rects);
        for (const Rect& rect : rects)
            addUnlessEmpty({{rect.left, rect.top}, {rect.right, rect.bottom}, range->flags()});
    }
}
