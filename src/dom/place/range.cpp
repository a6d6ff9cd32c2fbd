/*
 * Compares, cuts and walks stretches of a document by the order of their two ends. A range may be
 * unset or reversed, so most operations test isSorted() first and then do nothing or return an
 * empty result. A walk hands over elements and the covered parts of text nodes, in document order.
 * Flattening a list spreads one unmarked range over everything, lets split() cut it at the ends of
 * each source range and gather the flags, and then drops the pieces left without any.
 */
#include "dom/place/range.h"

#include <algorithm>

#include "dom/tree/node.h"

namespace {

bool isBefore(const ldomXPointerEx& a, const ldomXPointerEx& b)
{
    return a.comparePosition(b) < 0;
}

bool isAfter(const ldomXPointerEx& a, const ldomXPointerEx& b)
{
    return a.comparePosition(b) > 0;
}

// The part of the text node at `text` that lies in the range.
ldomXRange textPartIn(const ldomXRange& range, const ldomXPointerEx& text)
{
    const int length = text.nodeText().length();
    ldomXRange part(text, text);
    // Only the nodes that hold an end of the range are cut. With a start at 4 in one text and an
    // end at 3 in a later one, the first part begins at 4, the last ends at 3, and texts between
    // them are whole.
    part.start().setOffset(text.node() == range.start().node() ? std::max(range.start().offset(), 0) : 0);
    part.end().setOffset(text.node() == range.end().node() ? std::min(range.end().offset(), length) : length);
    return part;
}

// From the earliest start to the latest end, without flags; unset when no range is set.
ldomXRange coverOf(const ldomXRangeList& ranges)
{
    ldomXRange cover;
    for (const ldomXRange* range : ranges) {
        if (!range->isSorted())
            continue;
        const bool isFirst = !cover.isSet();
        if (isFirst || isBefore(range->start(), cover.start()))
            cover.start() = range->start();
        if (isFirst || isAfter(range->end(), cover.end()))
            cover.end() = range->end();
    }
    return cover;
}

} // namespace

ldomXRange::ldomXRange(ldomNode* node, bool fitEndToLastDescendant) : _start(node, 0), _end(_start), _flags(kPlainMark)
{
    if (_end.atTextNode() || fitEndToLastDescendant)
        _end.stepToLastDescendant(true);
    else if (node)
        _end.setOffset(node->childCount());
}

// The later start and the earlier end: 2 to 6 and 4 to 9 share 4 to 6. For 1 to 3 and 5 to 8 the
// result is 5 to 3, which isSorted() refuses.
ldomXRange::ldomXRange(const ldomXRange& a, const ldomXRange& b)
    : _start(isBefore(a._start, b._start) ? b._start : a._start), _end(isAfter(a._end, b._end) ? b._end : a._end)
{
}

bool ldomXRange::selectWordAt(ldomXRange& range, const ldomXPointerBase& position)
{
    if (!position.atTextNode())
        return false;
    const String32 text = position.nodeText();
    int start = std::clamp(position.offset(), 0, text.length());
    int end = start;
    while (end < text.length() && text[end] != ' ')
        ++end;
    // On a space the word before it is taken: in "one two" offset 3 gives 0 to 3. The end has to
    // be found before the start moves. `start` may equal the length of the text, hence
    // charAtOrZero().
    while (start > 0 && charAtOrZero(text, start) == ' ')
        --start;
    while (start > 0 && text[start - 1] != ' ')
        --start;
    range._start = range._end = ldomXPointerEx(position.node(), start);
    range._end.setOffset(end);
    return true;
}

void ldomXRange::sort()
{
    if (isAfter(_start, _end))
        std::swap(_start, _end);
}

bool ldomXRange::intersects(const ldomXRange& other) const
{
    return isSorted() && other.isSorted() && !isBefore(_end, other._start) && !isAfter(_start, other._end);
}

ldomNode* ldomXRange::findCommonAncestor() const
{
    if (!isSet())
        return nullptr;
    ldomXPointerEx first = _start;
    ldomXPointerEx last = _end;
    while (first.node() != last.node()) {
        // Lifts the deeper of the two, or `last` when both are on one level, until they meet in
        // one node.
        if (!(first.level() > last.level() ? first : last).stepToParentIfAny())
            break;
    }
    return first.node();
}

String32 ldomXRange::getLinkHref() const
{
    return isSorted() ? _start.getLinkHref() : String32();
}

String32 ldomXRange::getLinkHrefAndElement(ldomXPointerBase& link) const
{
    return isSorted() ? _start.getLinkHrefAndElement(link) : String32();
}

void ldomXRange::visitNodes(ldomNodeCallback& callback) const
{
    if (!isSorted())
        return;
    ldomXPointerEx position = _start;
    // The end is exclusive, so an empty range visits nothing.
    while (isBefore(position, _end)) {
        if (position.atTextNode())
            callback.visitText(textPartIn(*this, position));
        else if (callback.visitElement(position) && position.stepToFirstChild())
            continue;
        // Reached after a text, and after an element that the callback declined or that has no
        // child to enter.
        if (!position.stepPastSubtree())
            return;
    }
}

// -- lists of ranges --------------------------------------------------------------------------------------------------

ldomXRangeList::ldomXRangeList(const ldomXRangeList& other, bool flatten)
{
    if (!flatten) {
        for (const ldomXRange* range : other)
            add(new ldomXRange(*range));
        return;
    }
    // With marks 0 to 10 (flag 1) and 5 to 15 (flag 2) the cover is 0 to 15, and the pieces become
    // 0 to 5 with 1, 5 to 10 with 3 and 10 to 15 with 2. Ranges without flags leave no piece.
    add(new ldomXRange(coverOf(other)));
    for (const ldomXRange* range : other)
        split(*range);
    for (int i = count() - 1; i >= 0; --i) {
        if ((*this)[i]->flags() == 0)
            remove(i);
    }
}

ldomXRangeList::ldomXRangeList(const ldomXRangeList& other, const ldomXRange& filter)
{
    for (const ldomXRange* range : other) {
        if (range->intersects(filter))
            add(new ldomXRange(*range));
    }
}

void ldomXRangeList::split(const ldomXRange& mark)
{
    // From back to front, so that inserted pieces don't shift the entries still to be looked at.
    for (int i = count() - 1; i >= 0; --i) {
        ldomXRange& entry = *(*this)[i];
        if (!entry.intersects(mark))
            continue;
        // What sticks out on either side is split off with the old flags. The flags of the mark
        // are added last, to the part that remains.
        if (isAfter(entry.end(), mark.end())) {
            insert(i + 1, new ldomXRange(mark.end(), entry.end(), entry.flags()));
            entry.end() = mark.end();
        }
        if (isBefore(entry.start(), mark.start())) {
            insert(i, new ldomXRange(entry.start(), mark.start(), entry.flags()));
            entry.start() = mark.start();
        }
        entry.setFlags(entry.flags() | mark.flags());
    }
}
