// What lies under a point of the laid-out document: down through the boxes to a final block, then to its line, word and
// character.
#include "dom/page/hit_test.h"

#include <algorithm>
#include <cstdlib>

#include "core/log.h"
#include "dom/document.h"
#include "dom/page/block_text.h"
#include "dom/place/position.h"
#include "dom/tree/render_box.h"
#include "render/block/box_edges.h"
#include "render/block/stacked_children.h"
#include "style/block_rendering_flags.h"
#include "style/render_method.h"

namespace {

// -- boxes ------------------------------------------------------------------------------------------------------------

ldomNode* childAtPoint(const ldomNode* parent, Point point, PointDirection direction, bool strictBounds)
{
    const ChildRange near = childrenReaching(*parent, point.y, point.y + 1); // the scan would pass all before them
    const int step = direction < 0 ? -1 : 1;
    // The range only says where to start. The loop runs on to the last child, or back to the
    // first, since for a point in a gap the box that takes it may lie beyond the range. It ends
    // where childAt gives null.
    for (int i = direction < 0 ? near.end - 1 : near.first; ldomNode* child = parent->childAt(i); i += step) {
        if (ldomNode* found = child->elementAtPoint(point, direction, strictBounds))
            return found;
    }
    return nullptr;
}

bool hasBoxInFlow(const ldomNode* node)
{
    // Such a child has a rectangle that childNearPoint may compare with the point. Floats are left
    // out, so they are found there only by a direct hit and never as the nearest block.
    const RenderMethod method = node->renderMethod();
    return node->isElement() && method != RenderMethod::invisible && method != RenderMethod::inlined &&
           !node->isActiveFloatBox();
}

// What a point beside the block would find in it if it lay within the block's width.
struct BlockBeside {
    ldomNode* block = nullptr;
    Rect box;

    // The right edge is outside the box, hence the 1: for a box from 10 to 50, x = 49 gives 0, x =
    // 50 gives 1 and x = 7 gives 3.
    int distanceFrom(int x) const { return x < box.left ? box.left - x : std::max(x - box.right + 1, 0); }
    ldomNode* elementAtPoint(Point point) const
    {
        // Moves the point to the block's nearest column, because the exact search refuses points
        // outside the width. The inner max keeps the upper limit from falling below the lower one
        // when a box has no width, which std::clamp doesn't allow.
        point.x = std::clamp(point.x, box.left, std::max(box.right - 1, box.left));
        return block ? block->elementAtPoint(point, kPointExact) : nullptr;
    }
};

// The child under the point. Beside them all it is the nearest, since first words and wide lines hang out of their
// blocks; between two blocks it is the lower one.
ldomNode* childNearPoint(const ldomNode* parent, Point point, bool isReordered)
{
    BlockBeside nearest;
    for (int i = childrenReaching(*parent, point.y, point.y + 1).first; ldomNode* child = parent->childAt(i); ++i) {
        // Strict bounds matter here: without them a block that only starts below would take the
        // point before its neighbours were compared.
        if (ldomNode* found = child->elementAtPoint(point, kPointExact, /*strictBounds=*/true))
            return found;
        if (!hasBoxInFlow(child))
            continue;
        const BlockBeside other{child, ldomRenderBoxAccess(child).getBoxRect()};
        // A sibling already found on the point's rows goes before the block below. Reordered
        // children may still have a higher one further on, so for them the scan runs to the end.
        if (point.y < other.box.top && !isReordered) // and so are all behind it
            return (nearest.block ? nearest : other).elementAtPoint(point);
        const bool isOnItsRows = point.y >= other.box.top && point.y < other.box.bottom;
        // With cells from 0 to 100 and from 120 to 200, x = 110 is 11 away from the first and 10
        // from the second, which wins. On a tie the earlier child stays.
        if (isOnItsRows && (!nearest.block || other.distanceFrom(point.x) < nearest.distanceFrom(point.x)))
            nearest = other;
    }
    return nearest.elementAtPoint(point);
}

Point inFrameOfChildren(Point point, const ldomRenderBoxAccess& box)
{
    // Children count from the inner box when there is one, else from the outer corner: y = 130
    // with a box at 100 and an inner offset of 8 becomes 22.
    const bool hasInnerBox = box.hasBoxFlag(kBoxInnerSet);
    return {point.x - box.getX() - (hasInnerBox ? box.getInnerBoxX() : 0),
            point.y - box.getY() - (hasInnerBox ? box.getInnerBoxY() : 0)};
}

// Below its box an element has nothing but floats that hang out of it, and only a hit on one of them counts.
ldomNode* floatBelowAtPoint(const ldomNode* element, const ldomRenderBoxAccess& box, Point point)
{
    Rect absolute;
    element->computeAbsoluteRect(absolute);
    // The point and the box's position share one frame, so their difference added to the absolute
    // corner gives the point in the document.
    const Point inDocument{absolute.left + point.x - box.getX(), absolute.top + point.y - box.getY()};
    for (int i = 0; ldomNode* child = element->childAt(i); ++i) {
        ldomNode* found = child->elementAtPoint(inFrameOfChildren(point, box));
        if (!found)
            continue;
        found->computeAbsoluteRect(absolute);
        // The search can answer with a block that is merely nearest, so the hit is checked against
        // its real rectangle. If none passes, the null result lets the caller's scan go on to the
        // next sibling.
        if (absolute.isPointInside(inDocument))
            return found;
    }
    return nullptr;
}

// The scan takes the first box that it hasn't passed yet. A float is only found by a point beside it.
bool isMetByScan(const ldomNode* element, const Rect& box, Point point, PointDirection direction, bool strictBounds)
{
    const bool isAbove = point.y < box.top;
    const bool isBelow = point.y >= box.bottom;
    // Rows are half open: y = 200 is already below a box from 100 to 200. At y = 90 the forward
    // scan takes this box unless bounds are strict or it is a float, while the backward scan
    // passes it.
    if (direction < 0)
        return !isAbove && !(isBelow && strictBounds);
    return !isBelow && !(isAbove && (strictBounds || element->isActiveFloatBox()));
}

// In the legacy layout the margins above and below belong to the box.
Rect withLegacyMargins(ldomNode* element, Rect box)
{
    const RenderMethod method = element->renderMethod();
    if (isRowGroup(method) || method == RenderMethod::tableRow || !element->style())
        return box;
    // Only the rows grow: a box from 100 to 200 with margins of 10 and 20 answers from 90 to 220.
    // Its width stays bare for the later test of x.
    const BoxEdges margins = marginsOf(element, *element->style(), box.width());
    return {box.left, box.top - margins.top, box.right, box.bottom + margins.bottom};
}

// -- text -------------------------------------------------------------------------------------------------------------

// One search in one final block.
class TextHit {
public:
    TextHit(ldomNode* block, Point point, PointDirection direction, bool strictBounds)
        : _document(*block->document()), _block(block), _text(_block.text()),
          _inDocument(point), _point{point.x - _block.origin().x, point.y - _block.origin().y}, _direction(direction),
          _strictBounds(strictBounds)
    {
    }

    ldomXPointerBase find() const;
    ldomXPointerBase atLineEdge(const FormattedLine& line, bool atEnd) const;
    std::span<const FormattedLine> lines() const { return _text.lines(); }
    int topOf(const FormattedLine& line) const { return _block.origin().y + line.y; }
    std::vector<const ldomNode*> inlineBoxes(const FormattedLine& line) const;

private:
    ldomXPointerBase underPoint(const FormattedLine& line) const;
    int charIndexAt(const FormattedWord& word, int x) const;
    ldomXPointerBase inWord(const FormattedWord& word, int index) const;
    ldomXPointerBase inBox(ldomNode* box) const;

    ldomDocument& _document;
    // Keep this order: members are initialised as declared, and both _text and _point are taken
    // from _block.
    const BlockText _block;
    const FormattedText& _text;
    // Kept beside _point because inBox starts a new search in document coordinates.
    const Point _inDocument;
    const Point _point; // from the text's origin
    const PointDirection _direction;
    const bool _strictBounds;
};

ldomXPointerBase TextHit::find() const
{
    // Floats come first, since a line is chosen by height alone and would otherwise claim a point
    // that lies on a float beside it.
    for (const FormattedFloat& placed : _text.floats()) {
        const Rect box{placed.x, placed.y, placed.x + placed.width, placed.y + placed.height};
        if (placed.source && box.isPointInside(_point))
            return inBox(placed.source->node);
    }

    const std::span<const FormattedLine> lines = _text.lines();
    if (lines.empty())
        return {};
    // Leaving out the last line makes it the answer for a point below the text. With lines of
    // height 20 at 0, 20 and 40, y = -5 gives the first, 20 the second and 75 the third. The check
    // for an empty list must come before, or end() - 1 would be invalid.
    auto line = std::find_if(lines.begin(), lines.end() - 1,
                             [this](const FormattedLine& each) { return _point.y < each.y + each.height; });
    // The sign has done its work in choosing the block. Here 2 and -2 both mean the line's start,
    // 3 and -3 its end.
    if (std::abs(_direction) >= kPointForwardToLineStart)
        return atLineEdge(*line, std::abs(_direction) == kPointForwardToLineEnd);

    // A line without words can't hold a position, so the next one down that has some takes over;
    // if none follows, the result is unset.
    line = std::find_if(line, lines.end(), [](const FormattedLine& each) { return each.wordCount > 0; });
    return line == lines.end() ? ldomXPointerBase() : underPoint(*line);
}

ldomXPointerBase TextHit::atLineEdge(const FormattedLine& line, bool atEnd) const
{
    const std::span<const FormattedWord> words = _text.words(line);
    // Goes inwards from the chosen edge past words without a node, which have no place in the
    // tree. At the end, word.length means the place behind the last character.
    for (size_t i = 0; i < words.size(); ++i) {
        const FormattedWord& word = words[atEnd ? words.size() - 1 - i : i];
        if (_text.sourceOf(word).node)
            return inWord(word, atEnd ? word.length : 0);
    }
    return {};
}

std::vector<const ldomNode*> TextHit::inlineBoxes(const FormattedLine& line) const
{
    std::vector<const ldomNode*> boxes;
    for (const FormattedWord& word : _text.words(line)) {
        if (const TextSource& source = _text.sourceOf(word); source.isInlineBox())
            boxes.push_back(source.node);
    }
    return boxes;
}

ldomXPointerBase TextHit::underPoint(const FormattedLine& line) const
{
    const int x = _point.x - line.x;
    if (_strictBounds && (x < 0 || x > line.width))
        return {};
    const std::span<const FormattedWord> words = _text.words(line);
    for (const FormattedWord& word : words) {
        // A point left of the line or in a gap falls to the word that follows, one behind the line
        // to its last word. Words without a node are passed over, and the result is unset when
        // none with a node is left.
        if ((x < word.x + word.width || &word == &words.back()) && _text.sourceOf(word).node)
            return inWord(word, word.isObject() ? 0 : charIndexAt(word, x - word.x));
    }
    return {};
}

// The first character whose middle lies to the right.
int TextHit::charIndexAt(const FormattedWord& word, int x) const
{
    const std::vector<int> edges = _block.charEdges(word);
    size_t index = 0;
    // With edges 0, 10 and 20, x = 4 gives 0, x = 5 gives 1 and x = 17 gives 2, the place behind
    // the last character. A negative x from a gap gives 0.
    while (index + 1 < edges.size() && (edges[index] + edges[index + 1]) / 2 <= x)
        ++index;
    return int(index);
}

// Pictures, markers and generated text have no characters in the tree: they lead to their element.
ldomXPointerBase TextHit::inWord(const FormattedWord& word, int index) const
{
    const TextSource& source = _text.sourceOf(word);
    if (source.isInlineBox())
        return inBox(source.node);
    // The offset counts in the node's whole text: a source that starts at 40, a word at 12 within
    // it and index 3 make 55.
    return {source.node, source.node->isText() ? source.sourceOffset + word.start + index : 0};
}

ldomXPointerBase TextHit::inBox(ldomNode* box) const
{
    // Searches again inside the box, which may hold further boxes. If nothing is found there, the
    // box itself is the position, so a hit on it isn't lost.
    const ldomXPointerBase position = _document.positionAtPoint(_inDocument, _direction, _strictBounds, box);
    return position.isSet() ? position : ldomXPointerBase(box, 0);
}

// -- lines ------------------------------------------------------------------------------------------------------------

ldomXPointerBase lineEdgeIn(ldomNode* element, DocRows rows, DocRows inFrame, bool atEnd);

ldomXPointerBase lineEdgeInInlineBox(const ldomNode* box, DocRows rows, bool atEnd)
{
    Rect frame;
    box->computeAbsoluteRect(frame, true);
    ldomNode* content = box->firstChildNode();
    // The contents count from the frame's top, so rows 1000 to 1800 in a box at 1100 become -100
    // to 700. The document rows go along unchanged, as lines are compared in them.
    return content ? lineEdgeIn(content, rows, {rows.top - frame.top, rows.bottom - frame.top}, atEnd)
                   : ldomXPointerBase();
}

ldomXPointerBase lineEdgeInBlock(ldomNode* block, DocRows rows, bool atEnd)
{
    // No point is searched for here; the object only gives access to the block's lines and their
    // edges.
    const TextHit text(block, {}, kPointExact, false);
    const std::span<const FormattedLine> lines = text.lines();
    for (size_t i = 0; i < lines.size(); ++i) {
        const FormattedLine& line = lines[atEnd ? lines.size() - 1 - i : i];
        const int top = text.topOf(line);
        const ldomXPointerBase edge = rows.hold(top) ? text.atLineEdge(line, atEnd) : ldomXPointerBase();
        // The line's top alone isn't enough, since its outermost word may be an inline box whose
        // position stands at another height. An end is tested by the character before it, because
        // the place behind may already count to the next line.
        if (edge.isSet() && rows.hold((atEnd ? lastCharBefore(edge) : edge).screenPoint().y))
            return edge;
        if (top >= rows.bottom || top + line.height <= rows.top)
            continue;
        // A formula higher than the page is a single line, and goes on on the next one.
        const std::vector<const ldomNode*> boxes = text.inlineBoxes(line);
        for (size_t n = 0; n < boxes.size(); ++n) {
            const ldomNode* box = boxes[atEnd ? boxes.size() - 1 - n : n];
            if (const ldomXPointerBase inside = lineEdgeInInlineBox(box, rows, atEnd); inside.isSet())
                return inside;
        }
    }
    return {};
}

// `inFrame` are the same rows, counted as the element's box is.
ldomXPointerBase lineEdgeIn(ldomNode* element, DocRows rows, DocRows inFrame, bool atEnd)
{
    const RenderMethod method = element->renderMethod();
    if (!element->isElement() || method == RenderMethod::invisible || method == RenderMethod::inlined)
        return {};
    const ldomRenderBoxAccess box(element);
    const Rect rect = box.getBoxRect();
    // The overflow is included so that floats hanging out below the box are still visited when the
    // box itself ends above the rows.
    if (rect.top >= inFrame.bottom || rect.bottom + box.getOverflowBottom() <= inFrame.top)
        return {};
    if (method == RenderMethod::final)
        return lineEdgeInBlock(element, rows, atEnd);

    // Only the heights are needed, so x is a dummy 0. Final blocks get `rows`, boxes further down
    // get `inside`; mixing them up would compare heights of different frames.
    const DocRows inside{inFrameOfChildren({0, inFrame.top}, box).y, inFrameOfChildren({0, inFrame.bottom}, box).y};
    const ChildRange near = childrenReaching(*element, inside.top, inside.bottom);
    for (int i = 0; i < near.end - near.first; ++i) {
        ldomNode* child = element->childAt(atEnd ? near.end - 1 - i : near.first + i);
        if (const ldomXPointerBase edge = lineEdgeIn(child, rows, inside, atEnd); edge.isSet())
            return edge;
    }
    return {};
}

// For a point that met no element.
ldomXPointerBase positionOutside(const ldomDocument& document, int y)
{
    // Not null, as positionAtPoint returns earlier for a document without a root.
    ldomNode* root = document.rootElement();
    if (y <= 0)
        return {root->firstTextDescendant(), 0};
    if (y < document.totalRenderedHeight()) {
        ZRLog::writeTrace("not final node");
        return {};
    }
    // Below the whole document the answer is the place behind its last character, or an unset node
    // with offset 0 when there is no text.
    ldomNode* last = root->lastTextDescendant();
    return {last, last ? last->textContent().length() : 0};
}

} // namespace

ldomXPointerBase lastCharBefore(const ldomXPointerBase& end)
{
    // Offset 12 becomes 11. Offset 0 and positions on elements stay, so the result never leaves
    // the node.
    return end.atTextNode() && end.offset() > 0 ? ldomXPointerBase(end.node(), end.offset() - 1) : end;
}

ldomXPointerBase lineEdgeOnRows(const ldomDocument& document, DocRows rows, bool atEnd)
{
    ldomNode* root = document.rootElement();
    // The root's box is counted from the document's corner, so both kinds of rows start out the
    // same.
    return root ? lineEdgeIn(root, rows, rows, atEnd) : ldomXPointerBase();
}

ldomNode* ldomNode::elementAtPoint(Point point, PointDirection direction, bool strictBounds)
{
    // The point is counted in the same frame as this element's own box, and is converted on each
    // step down.
    const RenderMethod method = renderMethod();
    if (!isElement() || method == RenderMethod::invisible)
        return nullptr;
    if (method == RenderMethod::inlined) { // it has no box, but may hold floats
        for (int i = 0; ldomNode* child = childAt(i); ++i) {
            if (ldomNode* found = child->elementAtPoint(point, direction))
                return found;
        }
        return nullptr;
    }

    const ldomRenderBoxAccess box(this);
    const Rect rect = box.getBoxRect();
    const bool isFinal = method == RenderMethod::final;
    if (document()->hasBlockRenderingFlag(BRF_ENHANCED_LAYOUT)) {
        // This must come before the scan test, which drops a point below the box when going
        // forward.
        if (direction >= 0 && point.y >= rect.bottom && point.y < rect.bottom + box.getOverflowBottom())
            return floatBelowAtPoint(this, box, point);
        if (!isMetByScan(this, rect, point, direction, strictBounds))
            return nullptr;
    } else if (const Rect outer = withLegacyMargins(this, rect); point.y < outer.top || point.y >= outer.bottom) {
        // In the legacy layout only a final block is taken from outside its rows, and only if the
        // scan is heading towards it. An exact search takes none.
        const bool liesAhead = point.y < outer.top ? direction > 0 : direction < 0;
        return isFinal && liesAhead ? this : nullptr;
    }

    if (direction == kPointExact && (point.x < rect.left || point.x >= rect.right))
        return nullptr;
    if (isFinal)
        return this;
    const Point inside = inFrameOfChildren(point, box);
    // When children are out of order, the first one not yet passed needn't be the closest, so the
    // scan by direction then accepts only boxes whose rows hold the point.
    const bool isReordered = box.hasBoxFlag(kBoxChildrenReordered);
    ldomNode* child = direction == kPointExact ? childNearPoint(this, inside, isReordered)
                                               : childAtPoint(this, inside, direction, isReordered);
    // A container answers for itself when no child does, so callers must not expect a final block.
    return child ? child : this;
}

ldomNode* ldomNode::finalBlockAtPoint(Point point)
{
    ldomNode* element = elementAtPoint(point);
    return element && element->renderMethod() == RenderMethod::final ? element : nullptr;
}

ldomXPointerBase ldomDocument::positionAtPoint(Point point, PointDirection direction, bool strictBounds,
                                               ldomNode* boxNode)
{
    ldomNode* start = boxNode ? boxNode->firstChildNode() : rootElement();
    if (!start)
        return {};
    // Stays at zero without a box node, which leaves the point in document coordinates.
    Rect frame;
    if (boxNode)
        boxNode->computeAbsoluteRect(frame, true);

    ldomNode* element = start->elementAtPoint({point.x - frame.left, point.y - frame.top}, direction);
    if (!element)
        return boxNode ? ldomXPointerBase() : positionOutside(*this, point.y);
    if (element->renderMethod() == RenderMethod::final)
        return TextHit(element, point, direction, strictBounds).find();

    Rect box;
    element->computeAbsoluteRect(box);
    // In a container the nearer end counts: for a box from 100 to 300, y = 199 leads before its
    // first child and y = 200 behind its last.
    return {element, point.y < (box.top + box.bottom) / 2 ? 0 : element->childCount()};
}
