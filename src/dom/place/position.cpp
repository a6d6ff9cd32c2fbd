/*
 * Answers what stands at a place in the document tree and moves that place: to children, siblings
 * and parents, along document order, and from block to block. Besides its node, an extended
 * position holds its level and the child index at each depth from the root, so that two positions
 * are ordered by comparing indices. The longer walks are built from single steps that change node,
 * path and level together. After the tree has changed, rebuildIndexPath() has to run before the
 * next step. Questions about blocks and visibility climb the parent links and test render methods,
 * so their answers follow the current rendering.
 */
#include "dom/place/position.h"

#include <algorithm>

#include "core/text/text_tools.h"
#include "dom/document.h"
#include "style/render_method.h"

namespace {

// Begins with the node itself and passes over text nodes. A null node gives null, so callers can
// hand over the parent of a root unchecked.
template <class Test>
ldomNode* nearestElement(ldomNode* node, Test matches)
{
    while (node && !(node->isElement() && matches(*node)))
        node = node->parentNode();
    return node;
}

bool isInvisible(const ldomNode& element)
{
    return element.renderMethod() == RenderMethod::invisible;
}

bool isFinal(const ldomNode& element)
{
    return element.renderMethod() == RenderMethod::final;
}

// A climb with this test passes through plain blocks and stops at the first element of another
// kind. A float box stops it even when rendered as a block.
bool endsNestingOfBlocks(const ldomNode& element)
{
    return element.renderMethod() != RenderMethod::block || element.nameId() == ElementId::floatBox;
}

bool boundsTextFlow(const ldomNode& element)
{
    using enum RenderMethod;
    const RenderMethod method = element.renderMethod();
    return method == block || method == final || method == table || method == tableRowGroup || method == tableRow;
}

// The boxes in which a drop cap, a ruby word and the signs of a formula stand among the words of their paragraph.
bool isBoxInText(const ldomNode& element)
{
    return element.nameId() == ElementId::floatBox || element.nameId() == ElementId::inlineBox;
}

bool holdsParagraphs(const ldomNode& element)
{
    return element.renderMethod() == RenderMethod::block || isRowGroup(element.renderMethod());
}

// -1 when there is none.
int findElementChild(const ldomNode& parent, int first, int step)
{
    const int count = parent.childCount();
    for (int i = first; i >= 0 && i < count; i += step) {
        if (parent.isChildElementAt(i))
            return i;
    }
    return -1;
}

int orderOf(int a, int b)
{
    return a < b ? -1 : a > b;
}

} // namespace

// -- what stands here -------------------------------------------------------------------------------------------------

ldomDocument* ldomXPointerBase::document() const
{
    return _node ? _node->document() : nullptr;
}

bool ldomXPointerBase::atTextNode() const
{
    return _node && _node->isText();
}

bool ldomXPointerBase::atElement() const
{
    return _node && _node->isElement();
}

bool ldomXPointerBase::atFinalNode() const
{
    return atElement() && isFinal(*_node);
}

ldomNode* ldomXPointerBase::enclosingFinalNode() const
{
    ldomNode* block = nearestElement(_node, isFinal);
    // The paragraphs in a table's caption are lines of the caption, and have no boxes.
    ldomNode* holder = block ? nearestElement(block->parentNode(), endsNestingOfBlocks) : nullptr;
    // For a final p in a block in a final caption, the climb from p ends at the caption, which is
    // returned. If it ends at an element that is not final, p stands.
    return holder && isFinal(*holder) ? holder : block;
}

String32 ldomXPointerBase::nodeText(Char32 delimiter) const
{
    return _node ? _node->textContent(delimiter) : String32();
}

String32 ldomXPointerBase::getLinkHref() const
{
    ldomXPointerBase link;
    return getLinkHrefAndElement(link);
}

String32 ldomXPointerBase::getLinkHrefAndElement(ldomXPointerBase& link) const
{
    ldomNode* anchor = nearestElement(_node, [](const ldomNode& element) { return element.hasElementName8("a"); });
    if (!anchor)
        return {};
    // Written only when there is an anchor; otherwise the caller's link keeps its old value.
    link = {anchor, 0};
    const String32 href = anchor->attributeValueByName8("", "href");
    // An id stays as written because positionFromString() looks it up undecoded first, and decodes
    // it only when that finds nothing.
    return href.startsWithAscii("#") ? href : percentDecode(href);
}

// -- the index path ---------------------------------------------------------------------------------------------------

void ldomXPointerEx::rebuildIndexPath()
{
    // Parent links lead only upwards, so one pass counts the levels and a second fills in the
    // indices from the node back to the root. A grandchild of the root gets level 3 and indices at
    // depths 2, 1 and 0.
    _level = 0;
    for (const ldomNode* node = _node; node; node = node->parentNode())
        ++_level;
    int depth = _level;
    for (const ldomNode* node = _node; node; node = node->parentNode())
        setIndexAtLevel(--depth, node->indexInParent());
}

void ldomXPointerEx::setIndexAtLevel(int depth, int index)
{
    if (depth < kUsualLevels) {
        _path[size_t(depth)] = index;
        return;
    }
    // Depth 24 is entry 0 here. The vector never shrinks, so entries at or beyond _level may be
    // left from deeper places and mean nothing.
    const auto deepIndex = size_t(depth - kUsualLevels);
    if (deepIndex >= _deepPath.size())
        _deepPath.resize(deepIndex + 1);
    _deepPath[deepIndex] = index;
}

int ldomXPointerEx::ancestorLevel(uint16_t nameId) const
{
    int level = 0;
    ldomNode* named = nearestElement(_node, [nameId](const ldomNode& element) { return element.nameId() == nameId; });
    for (; named; named = named->parentNode())
        ++level;
    return level;
}

int ldomXPointerEx::comparePosition(const ldomXPointerEx& other) const
{
    for (int depth = 0; depth < std::min(_level, other._level); ++depth) {
        if (const int order = orderOf(indexAtLevel(depth), other.indexAtLevel(depth)))
            return order;
    }
    if (_level < other._level)
        return -1;
    // The other node is an ancestor here, and its offset counts children: with offset 2, a place
    // inside child 1 gives -1 and one inside child 2 gives 1. Asked the other way round, the
    // ancestor gives -1 in both cases, so swapping the operands does not always flip the sign.
    if (_level > other._level)
        return indexAtLevel(other._level) < other._offset ? -1 : 1;
    return orderOf(_offset, other._offset);
}

// -- through the tree -------------------------------------------------------------------------------------------------

bool ldomXPointerEx::stepToChild(int index)
{
    // The index may be -1, from an empty node or a search without a match; the step relies on
    // childAt() giving null for it. A failed step changes nothing.
    ldomNode* child = _node ? _node->childAt(index) : nullptr;
    if (!child)
        return false;
    _node = child;
    _offset = 0;
    // The old level is the depth of the new node: from level 3, the index goes to depth 3 and the
    // level becomes 4.
    setIndexAtLevel(_level++, index);
    return true;
}

bool ldomXPointerEx::stepToLastChild()
{
    return _node && stepToChild(_node->childCount() - 1);
}

bool ldomXPointerEx::stepToFirstElementChild()
{
    return _node && stepToChild(findElementChild(*_node, 0, kForward));
}

bool ldomXPointerEx::stepToLastElementChild()
{
    return _node && stepToChild(findElementChild(*_node, _node->childCount() - 1, kBackward));
}

bool ldomXPointerEx::stepToSibling(int index)
{
    // The level test also covers an unset position, which has no node to ask for a parent.
    const ldomNode* parent = _level > 1 ? _node->parentNode() : nullptr;
    ldomNode* sibling = parent ? parent->childAt(index) : nullptr;
    if (!sibling)
        return false;
    _node = sibling;
    _offset = 0;
    setIndexAtLevel(_level - 1, index);
    return true;
}

bool ldomXPointerEx::stepToElementSibling(Direction direction)
{
    const ldomNode* parent = _level > 1 ? _node->parentNode() : nullptr;
    return parent && stepToSibling(findElementChild(*parent, indexInParent() + direction, direction));
}

bool ldomXPointerEx::stepToNextElementSibling()
{
    return stepToElementSibling(kForward);
}

bool ldomXPointerEx::stepToPrevElementSibling()
{
    return stepToElementSibling(kBackward);
}

bool ldomXPointerEx::stepToParent()
{
    if (!_node)
        return false;
    _node = _node->parentNode();
    _offset = 0;
    _level = _node ? _level - 1 : 0;
    return isSet();
}

bool ldomXPointerEx::ensureElement()
{
    return atElement() || stepToParentIfAny();
}

bool ldomXPointerEx::stepToLastDescendant(bool toTextEnd)
{
    while (stepToLastChild()) {
    }
    if (toTextEnd && atTextNode())
        _offset = nodeText().length();
    return isSet();
}

bool ldomXPointerEx::stepToLastTextDescendant(bool toTextEnd)
{
    ldomNode* text = _node ? _node->lastTextDescendant() : nullptr;
    if (!text)
        return false;
    // A position already on that text keeps its offset, unless toTextEnd moves it to the end.
    if (text != _node)
        *this = ldomXPointerEx(text, 0);
    return stepToLastDescendant(toTextEnd);
}

// -- in document order ------------------------------------------------------------------------------------------------

// To the neighbour of the node, or of its nearest ancestor that has one.
bool ldomXPointerEx::stepToOuterSibling(Direction direction)
{
    // Each failed try climbs one level, so a walk that finds nothing ends on the root.
    while (!stepToSibling(indexInParent() + direction)) {
        if (!stepToParentIfAny())
            return false;
    }
    return true;
}

bool ldomXPointerEx::stepPastSubtree()
{
    return stepToOuterSibling(kForward);
}

bool ldomXPointerEx::stepToNextElement()
{
    return ensureElement() && (stepToFirstElementChild() || stepToNextElementSkippingChildren());
}

bool ldomXPointerEx::stepToPrevElement()
{
    if (!ensureElement())
        return false;
    // The element just before is the last and deepest one in the previous sibling or, without such
    // a sibling, the parent.
    if (!stepToPrevElementSibling())
        return stepToParentIfAny();
    while (stepToLastElementChild()) {
    }
    return true;
}

bool ldomXPointerEx::stepToNextElementSkippingChildren()
{
    while (!stepToNextElementSibling()) {
        if (!stepToParentIfAny())
            return false;
    }
    return true;
}

void ldomXPointerEx::forEachElement(const std::function<void(const ldomXPointerEx&)>& visit) const
{
    if (!atElement())
        return;
    // The walk leaves the subtree by landing on the starting level or above, so the level alone
    // ends it. The visitor must not add or remove nodes, as the path of this copy would no longer
    // match.
    ldomXPointerEx position = *this;
    do
        visit(position);
    while (position.stepToNextElement() && position._level > _level);
}

bool ldomXPointerEx::stepToText(Direction direction)
{
    do {
        // An element lies before its content, so only a walk forward goes into the one it starts on.
        if (!(direction == kForward && stepToFirstChild()) && !stepToOuterSibling(direction))
            return false;
        // Walking back, a subtree is entered from its end, down to its last leaf. If that leaf is
        // an empty element, the outer loop goes on.
        while (direction == kBackward && stepToLastChild()) {
        }
    } while (!atTextNode());
    return true;
}

bool ldomXPointerEx::stepToNextText(bool thisBlockOnly)
{
    // Taken before the step, which moves the position even when the answer is false. With no block
    // on either side, two nulls compare equal and the step succeeds.
    const ldomNode* block = thisBlockOnly ? finalBlockNode() : nullptr;
    return stepToText(kForward) && (!thisBlockOnly || finalBlockNode() == block);
}

bool ldomXPointerEx::stepToPrevText(bool thisBlockOnly)
{
    const ldomNode* block = thisBlockOnly ? finalBlockNode() : nullptr;
    return stepToText(kBackward) && (!thisBlockOnly || finalBlockNode() == block);
}

bool ldomXPointerEx::stepToVisibleText(Direction direction, bool thisBlockOnly)
{
    const ldomXPointerEx start = *this;
    // Hidden texts are stepped over one at a time. The block is looked up anew for each step, but
    // since a change of block ends the loop, it remains the block of the start.
    while (direction == kForward ? stepToNextText(thisBlockOnly) : stepToPrevText(thisBlockOnly)) {
        if (isVisible())
            return true;
    }
    if (thisBlockOnly)
        *this = start;
    return false;
}

bool ldomXPointerEx::stepToNextVisibleText(bool thisBlockOnly)
{
    return stepToVisibleText(kForward, thisBlockOnly);
}

bool ldomXPointerEx::stepToPrevVisibleText(bool thisBlockOnly)
{
    return stepToVisibleText(kBackward, thisBlockOnly);
}

// -- blocks -----------------------------------------------------------------------------------------------------------

bool ldomXPointerEx::isVisible() const
{
    // One invisible ancestor hides the position, whatever the elements inside it are.
    return !nearestElement(_node, isInvisible);
}

// A box in the text belongs to the paragraph around it, unless it holds paragraphs of its own.
ldomNode* ldomXPointerEx::finalBlockNode() const
{
    // For words in a final element in a float box in a final p, the loop climbs from the inner
    // element to the box, jumps to p and returns p. If a plain block stands between the inner
    // element and the box, the loop ends there and the inner element is the answer.
    ldomNode* block = nearestElement(_node, boundsTextFlow);
    for (ldomNode* outer = block; outer; outer = outer->parentNode()) {
        if (isBoxInText(*outer)) {
            outer = nearestElement(outer->parentNode(), boundsTextFlow);
            if (!outer || !isFinal(*outer))
                break;
            block = outer;
        } else if (holdsParagraphs(*outer)) {
            break;
        }
    }
    return block;
}

bool ldomXPointerEx::isFirstTextInBlock() const
{
    // Hidden text before this one does not count. The search runs on a copy because it moves the
    // position when it succeeds.
    return atTextNode() && !ldomXPointerEx(*this).stepToPrevVisibleText(true);
}

bool ldomXPointerEx::isLastTextInBlock() const
{
    return atTextNode() && !ldomXPointerEx(*this).stepToNextVisibleText(true);
}

bool ldomXPointerEx::atFinalBlock() const
{
    const auto hidesOrHoldsIt = [](const ldomNode& element) { return isInvisible(element) || isFinal(element); };
    return atFinalNode() && !nearestElement(_node->parentNode(), hidesOrHoldsIt);
}

bool ldomXPointerEx::climbToFinalBlock()
{
    ldomNode* outermost = enclosingFinalNode();
    if (!outermost)
        return false;
    // enclosingFinalNode() looks outwards through plain blocks only; this goes on through tables
    // and float boxes.
    while (ldomNode* outer = nearestElement(outermost->parentNode(), isFinal))
        outermost = outer;
    // Climbs step by step, since setting _node alone would leave _level and the path behind. A
    // position already there keeps its offset.
    while (_node != outermost)
        stepToParent();
    return true;
}

bool ldomXPointerEx::stepToNextFinalBlock()
{
    while (stepToNextElement()) {
        if (atFinalBlock())
            return true;
    }
    return false;
}

bool ldomXPointerEx::stepToPrevFinalBlock()
{
    // From an element inside a final block, the walk back can stop at that same block. Calling
    // climbToFinalBlock() first leads to the one before it.
    while (stepToPrevElement()) {
        if (atFinalBlock())
            return true;
    }
    return false;
}
