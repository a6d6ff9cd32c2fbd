/*
 * Sees to it that an element holds either blocks or lines, by putting boxes around children that
 * don't fit. chooseMethodOfBlock and chooseMethodOfInline go by the render methods of the
 * children, so these must be settled before the parent's. Changes are first collected in a
 * ChildEdits, with positions that count the children as they were, and happen together in apply().
 * Block rendering flags decide how floats and embedded blocks are treated.
 */
#include "style/boxes/autoboxing.h"

#include "core/log.h"
#include "dom/document.h"
#include "style/block_rendering_flags.h"
#include "style/boxes/child_edits.h"
#include "style/boxes/table_methods.h"
#include "style/boxes/wrapper_boxes.h"
#include "style/style_record.h"

namespace {

bool hasFlag(const ldomNode* node, uint32_t flag)
{
    return node->document()->hasBlockRenderingFlag(flag);
}

// False for a position outside the children, so a caller may ask about the one before the first.
bool isBlankAt(const ldomNode* parent, int index)
{
    const ldomNode* child = parent->childAt(index);
    return child && child->isWhitespaceText();
}

struct ChildKinds {
    explicit ChildKinds(const ldomNode* element)
    {
        classifyChildNodes(element, blocks, inlines, tableParts, floats, hasFlag(element, BRF_FLOATS_AS_BLOCKS));
    }

    bool blocks = false;
    bool inlines = false; // also blank text
    bool tableParts = false;
    bool floats = false;
};

// -- inline content ---------------------------------------------------------------------------------------------------

// Floats stay blocks when the document has `floatFlag`.
bool isLaidOutOnItsOwn(const ldomNode* element, uint32_t floatFlag)
{
    return (hasFlag(element, floatFlag) && element->hasFloatStyle()) || element->isInlineBoxWrapper();
}

void markInline(ldomNode* element, uint32_t floatFlag)
{
    // The element itself is marked even if it floats; the exception is for floats and inline boxes
    // below it.
    element->visitMatchingElements(inlineRenderMethodVisitor, [&](const ldomNode* node) {
        return node == element || !isLaidOutOnItsOwn(node, floatFlag);
    });
}

// Without real floats, the floats among the lines of a final block become part of those lines.
void makeFinal(ldomNode* element)
{
    if (!hasFlag(element, BRF_FLOAT_BOXES))
        markInline(element, BRF_FLOAT_BOXES);
    // Has to come last, since markInline has marked the element itself as inline too.
    element->assignRenderMethod(RenderMethod::final);
}

// -- runs of inline content between blocks ----------------------------------------------------------------------------

bool isPartOfRun(const ldomNode* node, bool withFloats)
{
    // Under BRF_FLOATS_AS_BLOCKS a float isn't inlined, so it joins the run by its style instead.
    return node->isText() || node->renderMethod() == RenderMethod::inlined || (withFloats && node->hasFloatStyle());
}

// False for a run of blank texts and, with handleFloats, floats: nothing in it would fill a line.
// Any other element counts as content, even an empty one.
bool runMakesLines(const ldomNode* parent, int first, int last, bool handleFloats)
{
    for (int i = first; i <= last; ++i) {
        const ldomNode* child = parent->childAt(i);
        if (child->isText() ? !child->isWhitespaceText() : !(handleFloats && child->hasFloatStyle()))
            return true;
    }
    return false;
}

void removeTexts(ChildEdits& edits, int first, int last)
{
    // One by one, so that floats between the texts stay.
    for (int i = first; i <= last; ++i) {
        if (edits.parent()->isChildTextAt(i))
            edits.remove(i, i);
    }
}

void planAutobox(ChildEdits& edits, int first, int last, bool handleFloats)
{
    const ldomNode* parent = edits.parent();
    // From PreLine on, line breaks in blank text count, so the run is boxed whole. Otherwise
    // blanks at its ends are left out, and a run without lines gets no box: its blanks go and its
    // floats stay direct children.
    if (parent->style()->whiteSpace >= WhiteSpace::PreLine)
        edits.wrap(first, last, ElementId::autoBoxing);
    else if (runMakesLines(parent, first, last, handleFloats))
        edits.wrapTrimmed(first, last, ElementId::autoBoxing);
    else
        removeTexts(edits, first, last);
}

void applyAutoboxes(ChildEdits& edits)
{
    for (ldomNode* box : edits.apply()) {
        box->initStyleFromParent();
        makeFinal(box);
        box->makePersistent();
    }
}

// The position of the heading of display run-in that stands before the paragraph; -1 when there is none.
int runInHeadingOf(const ldomNode* parent, int paragraph)
{
    if (parent->childAt(paragraph)->renderMethod() != RenderMethod::final)
        return -1;
    // One blank text may stand between the two: for heading, blank, paragraph at 0, 1, 2 this
    // gives 0, as it does for heading and paragraph at 0 and 1.
    const int heading = isBlankAt(parent, paragraph - 1) ? paragraph - 2 : paragraph - 1;
    return displayOf(parent->childAt(heading)) == Display::RunIn ? heading : -1;
}

// Makes one paragraph of the two. False when they get no box, being all that their parent holds.
bool planRunIn(ChildEdits& edits, int heading, int paragraph)
{
    ZRLog::writeDebug("Autoboxing run-in items");
    makeSubtreeInline(edits.parent()->childAt(paragraph));
    // Asked before the blank between them is planned out, as the range still includes it. With
    // heading, blank and paragraph alone, 3 > 3 is false and the parent itself becomes the
    // paragraph; with one more block, 4 > 3 calls for a box.
    const bool needsBox = edits.childCountAfterwards() > paragraph - heading + 1;
    edits.remove(heading + 1, paragraph - 1);
    if (needsBox)
        edits.wrap(heading, paragraph, ElementId::autoBoxing);
    return needsBox;
}

// -- a paragraph as long as a book ------------------------------------------------------------------------------------

constexpr size_t kPieceLength = 64 * 1024;

size_t lengthInLines(const ldomNode* node)
{
    if (node->isText() || node->nameId() == ElementId::pseudoElem)
        return size_t((node->isText() ? node->textContent() : node->getContentPropertyText()).length());
    // Each element adds a fixed amount besides its content, so that a long row of empty ones fills
    // a piece too.
    size_t length = kLengthOfInlineElement;
    for (int i = 0; const ldomNode* child = node->childAt(i); ++i)
        length += lengthInLines(child);
    return length;
}

bool endsLine(const ldomNode* node)
{
    if (!node->isText())
        return node->nameId() == ElementId::br;
    // A newline ends a line only where white space keeps it.
    return node->parentNode()->style()->whiteSpace >= WhiteSpace::PreLine && node->textContent().view().ends_with('\n');
}

// The last child of the piece that begins with `first`.
int endOfPiece(const ldomNode* parent, int first, int last)
{
    size_t length = 0;
    for (int i = first; i < last; ++i) {
        const ldomNode* child = parent->childAt(i);
        length += lengthInLines(child);
        // From 65536 on the piece ends at the next line end, from 131072 on at any child. With
        // children of 40000 each and no line ends, it closes after the fourth, at 160000; if the
        // second ends a line, after that one, at 80000. Children aren't split, so a single huge
        // text is a piece by itself.
        if (length >= 2 * kPieceLength || (length >= kPieceLength && endsLine(child)))
            return i;
    }
    return last;
}

// -- blocks inside inline elements ------------------------------------------------------------------------------------

bool isEmbeddedBlock(const ldomNode* child)
{
    return isBlockLevel(child->renderMethod()) && !isLaidOutOnItsOwn(child, BRF_FLOATS_AS_BLOCKS);
}

void boxEmbeddedBlocks(ldomNode* element)
{
    ChildEdits edits(element);
    bool isBehindBlock = false;
    for (int i = 0; const ldomNode* child = element->childAt(i); ++i) {
        const ldomNode* next = element->childAt(i + 1);
        // Blanks on either side of a block go: in text, blank, div, blank, b both are removed and
        // the div alone gets an inlineBox. isBehindBlock still speaks of the previous child here,
        // so it may be updated only after this test.
        if (child->isWhitespaceText() && (isBehindBlock || (next && isEmbeddedBlock(next))))
            edits.remove(i, i);
        isBehindBlock = isEmbeddedBlock(child);
        if (isBehindBlock)
            edits.wrap(i, i, ElementId::inlineBox)
                ->assignAttribute(NamespaceId::none, AttributeId::T, U"EmbeddedBlock");
    }
    for (ldomNode* box : edits.apply())
        completeBox(box, RenderMethod::inlined);
}

template <class Predicate>
bool hasChild(const ldomNode* element, Predicate matches)
{
    for (int i = 0; const ldomNode* child = element->childAt(i); ++i) {
        if (matches(child))
            return true;
    }
    return false;
}

bool isVisibleInlineContent(const ldomNode* node)
{
    return node->isText() ? !node->isWhitespaceText() : node->renderMethod() == RenderMethod::inlined;
}

} // namespace

void makeSubtreeInline(ldomNode* element)
{
    markInline(element, BRF_FLOAT_BOXES);
}

// False when a run-in heading and its paragraph are all there is: then nothing was boxed and the
// caller must make the element itself final.
bool boxInlineRuns(ldomNode* element)
{
    const bool withFloats = hasFlag(element, BRF_FLOATS_AS_BLOCKS);
    ChildEdits edits(element);
    bool isAllBoxed = true;
    // From the end, so that a paragraph is met before its heading, and what stands behind the pair
    // is already planned when planRunIn counts the children.
    for (int last = element->childCount() - 1; last >= 0; --last) {
        if (isPartOfRun(element->childAt(last), withFloats)) {
            int first = last;
            while (first > 0 && isPartOfRun(element->childAt(first - 1), withFloats))
                --first;
            planAutobox(edits, first, last, withFloats);
            // The loop steps on from the first child of the run.
            last = first;
        } else if (const int heading = runInHeadingOf(element, last); heading >= 0) {
            isAllBoxed = planRunIn(edits, heading, last);
            last = heading;
        }
    }
    applyAutoboxes(edits);
    return isAllBoxed;
}

void boxInPieces(ldomNode* element)
{
    const bool withFloats = hasFlag(element, BRF_FLOATS_AS_BLOCKS);
    ChildEdits edits(element);
    const int count = element->childCount();
    // After a run, first equals end, the position of a child that belongs to no run, and ++first
    // steps over it. With a run at 0 to 2 and a block at 3, the search goes on at 4.
    for (int first = 0; first < count; ++first) {
        int end = first;
        while (end < count && isPartOfRun(element->childAt(end), withFloats))
            ++end;
        for (int last; first < end; first = last + 1) {
            last = endOfPiece(element, first, end - 1);
            // Only the last piece of a run is trimmed, or dropped if it is blank.
            if (last < end - 1)
                edits.wrap(first, last, ElementId::autoBoxing); // with its blanks: places count the texts
            else
                planAutobox(edits, first, last, withFloats);
        }
    }
    applyAutoboxes(edits);
}

void chooseMethodOfBlock(ldomNode* element)
{
    const ChildKinds kinds(element);
    bool holdsLines = kinds.inlines;
    if (isImageElement(element)) {
        holdsLines = true;
    } else if (kinds.inlines && kinds.blocks) {
        // Inside an autoBoxing the element takes its content as lines, without further boxes.
        // Elsewhere the runs are boxed and it stays a block, unless a run-in pair fills it.
        holdsLines = element->parentNode()->nameId() == ElementId::autoBoxing || !boxInlineRuns(element);
    } else if (kinds.inlines && kinds.floats) {
        // Blank text around floats makes no lines: it is removed and the element is a block. With
        // real content the element is final, and makeFinal also settles what becomes of the
        // floats.
        holdsLines = !element->removeWhitespaceAroundFloats(true);
        if (holdsLines)
            makeFinal(element);
    }
    element->assignRenderMethod(holdsLines ? RenderMethod::final : RenderMethod::block);

    const bool mayLackTable = kinds.tableParts || element->nameId() == ElementId::tabularBox;
    // Comes after the method is assigned, and only for blocks: an element laid out as lines gets
    // no table parts added.
    if (!holdsLines && mayLackTable && hasFlag(element, BRF_COMPLETE_TABLES))
        completeTablesIn(element);
}

void chooseMethodOfInline(ldomNode* element)
{
    if (!hasFlag(element, BRF_BOX_INLINE_BLOCKS)) {
        markInline(element, BRF_FLOATS_AS_BLOCKS);
        return;
    }
    element->assignRenderMethod(RenderMethod::inlined);
    if (!hasChild(element, isEmbeddedBlock))
        return;
    // Text or inline elements beside the blocks keep the element inline, with each block boxed. If
    // it holds only blocks and blanks, as a link around a div may, it becomes a block itself.
    if (hasChild(element, isVisibleInlineContent))
        boxEmbeddedBlocks(element);
    else
        element->assignRenderMethod(RenderMethod::block);
}

void ldomNode::autoboxChildren(int first, int last, bool handleFloats)
{
    ChildEdits edits(this);
    planAutobox(edits, first, last, handleFloats);
    applyAutoboxes(edits);
}

// Unlike applyAutoboxes, this gives the box neither a style nor a render method.
ldomNode* ldomNode::wrapChildRange(int first, int last, uint16_t elementId)
{
    ChildEdits edits(this);
    ldomNode* box = edits.wrapTrimmed(first, last, elementId);
    edits.apply();
    return box;
}

// True when the element holds nothing but floats afterwards.
bool ldomNode::removeWhitespaceAroundFloats(bool floatsAllowed)
{
    const auto isContent = [floatsAllowed](const ldomNode* child) {
        return child->isText() ? !child->isWhitespaceText() : !(floatsAllowed && child->hasFloatStyle());
    };
    // A single child with content leaves all blanks in place. Without floatsAllowed every element
    // is content, so only an element that is empty or purely blank passes.
    if (style()->whiteSpace >= WhiteSpace::Pre || hasChild(this, isContent))
        return false;
    ChildEdits edits(this);
    removeTexts(edits, 0, childCount() - 1);
    edits.apply();
    return true;
}
