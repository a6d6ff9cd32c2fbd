/*
 * Turns the children of a ruby into tables in two steps. The first, done once, cuts them into
 * segments with an inlineBox around each, then boxes the rows of a segment and the cells of a row.
 * The second gives these parts their methods and runs on each call. The role in attribute T of a
 * rubyBox links the two: isRow() and isCell() recognise boxes by it, beside the book's own
 * elements. Boxes are made from the outside in, since each takes its style from its parent.
 */
#include "style/boxes/ruby_boxes.h"

#include "core/text/char_classes.h"
#include "dom/document.h"
#include "style/boxes/child_edits.h"
#include "style/boxes/wrapper_boxes.h"

namespace {

constexpr Char32 kSegment[] = U"rseg";
constexpr Char32 kBaseRow[] = U"rbc";
constexpr Char32 kAnnotationRow[] = U"rtc";
constexpr Char32 kBase[] = U"rb";
constexpr Char32 kAnnotation[] = U"rt";
constexpr Char32 kSpanOfAllBases[] = U"99";

ldomNode* labelled(ldomNode* box, const Char32* role)
{
    if (box)
        box->assignAttribute(NamespaceId::none, AttributeId::T, role);
    return box;
}

bool isBoxFor(const ldomNode* node, const Char32* role)
{
    return node && node->nameId() == ElementId::rubyBox && node->attributeValue(AttributeId::T) == role;
}

bool isExplicitRow(const ldomNode* node)
{
    return node->nameId() == ElementId::rbc || node->nameId() == ElementId::rtc;
}

bool isBaseRow(const ldomNode* node)
{
    return node->nameId() == ElementId::rbc || isBoxFor(node, kBaseRow);
}

bool isRow(const ldomNode* node)
{
    return isExplicitRow(node) || isBoxFor(node, kBaseRow) || isBoxFor(node, kAnnotationRow);
}

bool isCell(const ldomNode* node)
{
    const uint16_t id = node->nameId();
    return id == ElementId::rb || id == ElementId::rt || isBoxFor(node, kBase) || isBoxFor(node, kAnnotation);
}

// The segment in a child of the ruby, if it is the box of one.
ldomNode* segmentIn(const ldomNode* child)
{
    const bool holdsSegment = child->nameId() == ElementId::inlineBox && child->childCount() == 1 &&
                              child->childAt(0)->nameId() == ElementId::rubyBox;
    return holdsSegment ? child->childAt(0) : nullptr;
}

// -- boxing -----------------------------------------------------------------------------------------------------------

// A segment is a base and all annotations behind it. What follows the last annotation stays plain text.
std::vector<ldomNode*> boxSegments(ldomNode* ruby)
{
    // With rb, rt, rb, rt the second rb finds lastAnnotation at 1, which wraps 0 to 1; the end of
    // the list wraps 2 to 3. With rb, rp, rt, rp nothing but annotations follows the base, so it
    // stays one segment. Blanks behind the last annotation of a segment are left outside it.
    ChildEdits edits(ruby);
    int first = -1;
    int lastAnnotation = -1;
    const auto endSegment = [&] {
        labelled(edits.wrap(first, lastAnnotation, ElementId::rubyBox), kSegment);
        first = lastAnnotation = -1;
    };
    for (int i = 0; const ldomNode* child = ruby->childAt(i); ++i) {
        if (child->isWhitespaceText())
            continue;
        if (isRubyAnnotation(child))
            lastAnnotation = i;
        else if (lastAnnotation >= 0)
            endSegment();
        // After endSegment() first is -1 again, so the child that ended a segment starts the next.
        if (first < 0)
            first = i;
    }
    if (lastAnnotation >= 0)
        endSegment();
    return edits.apply();
}

// A text, an rt and an rtc give a base row around the text, an annotation row around the rt, and
// the rtc as it is. Loose content behind an explicit row goes into an annotation row, even if it
// is no annotation.
void boxRows(ldomNode* segment)
{
    ChildEdits edits(segment);
    bool isBaseDone = false;
    bool hasBaseRow = false;
    for (int first = 0; const ldomNode* child = segment->childAt(first); ++first) {
        if (child->isWhitespaceText())
            continue;
        if (isExplicitRow(child)) {
            isBaseDone = true;
            hasBaseRow = hasBaseRow || isBaseRow(child);
            continue;
        }
        const bool isBase = !isBaseDone && !isRubyAnnotation(child);
        const auto endsRow = [isBase](const ldomNode* next) {
            return !next || isExplicitRow(next) || (isBase && isRubyAnnotation(next));
        };
        int last = first;
        while (!endsRow(segment->childAt(last + 1)))
            ++last;
        labelled(edits.wrapTrimmed(first, last, ElementId::rubyBox), isBase ? kBaseRow : kAnnotationRow);
        hasBaseRow = hasBaseRow || isBase;
        first = last;
    }
    for (ldomNode* row : edits.apply())
        row->initStyleFromParent();
    // For a segment that starts with its annotation. The row is inserted after apply(), as the
    // positions in the edits would shift otherwise, and boxCellOf() fills it.
    if (!hasBaseRow)
        labelled(segment->addChildElement(0, NamespaceId::none, ElementId::rubyBox), kBaseRow)->initStyleFromParent();
}

// A row with at least one rb or rt of its kind is left as it is; otherwise its whole content
// becomes one cell.
void boxCellOf(ldomNode* row)
{
    const bool isBase = isBaseRow(row);
    if (row->matchingChildElement(NamespaceId::any, isBase ? ElementId::rb : ElementId::rt, 0))
        return;

    ldomNode* cell = row->wrapChildRange(0, row->childCount() - 1, ElementId::rubyBox);
    if (!cell) {
        cell = row->appendChildElement(ElementId::rubyBox);
        cell->addChildText(String32(&kZeroWidthSpace, 1)); // gives the row the height of a line
    }
    labelled(cell, isBase ? kBase : kAnnotation);
    // An rtc without an rt annotates the segment as a whole, so its one cell is made to span the
    // bases.
    if (row->nameId() == ElementId::rtc)
        cell->assignAttribute(NamespaceId::none, AttributeId::rbspan, kSpanOfAllBases);
    cell->initStyleFromParent();
}

void buildSegmentTables(ldomNode* ruby)
{
    for (ldomNode* segment : boxSegments(ruby)) {
        // Wrapping comes first: the segment's style is to come from the inlineBox, and that one's
        // from the ruby.
        wrapElement(segment, ElementId::inlineBox)->initStyleFromParent();
        segment->initStyleFromParent();
        boxRows(segment);
        for (int i = 0; ldomNode* row = segment->childAt(i); ++i) {
            if (isRow(row))
                boxCellOf(row);
        }
    }
}

// -- methods ----------------------------------------------------------------------------------------------------------

void setMethod(ldomNode* element, bool belongs, RenderMethod method)
{
    // An rp that ended up in an annotation row is no cell, so it is hidden here, as is a part with
    // display none.
    element->assignRenderMethod(belongs && displayOf(element) != Display::None ? method : RenderMethod::invisible);
    element->makePersistent();
}

void setMethodsOfSegment(ldomNode* segment)
{
    segment->assignRenderMethod(RenderMethod::table);
    segment->makePersistent();
    for (int i = 0; ldomNode* row = segment->childAt(i); ++i) {
        if (!row->isElement())
            continue;
        setMethod(row, isRow(row), RenderMethod::tableRow);
        for (int k = 0; ldomNode* cell = isRow(row) ? row->childAt(k) : nullptr; ++k) {
            if (cell->isElement())
                setMethod(cell, isCell(cell), RenderMethod::final);
        }
    }
}

// One boxed segment is enough to tell that the ruby was boxed before; boxRuby() then renews the
// methods alone.
bool isBoxedAlready(const ldomNode* ruby)
{
    for (int i = 0; const ldomNode* child = ruby->childAt(i); ++i) {
        if (segmentIn(child))
            return true;
    }
    return false;
}

} // namespace

bool isRubyAnnotation(const ldomNode* node)
{
    const uint16_t id = node->nameId();
    return id == ElementId::rt || id == ElementId::rtc || id == ElementId::rp;
}

void boxRuby(ldomNode* ruby)
{
    if (!isBoxedAlready(ruby))
        buildSegmentTables(ruby);
    for (int i = 0; ldomNode* child = ruby->childAt(i); ++i) {
        if (ldomNode* segment = segmentIn(child)) {
            setMethodsOfSegment(segment);
            child->assignRenderMethod(RenderMethod::inlined);
            child->makePersistent();
        }
    }
}
