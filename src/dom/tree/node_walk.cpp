// The text of a node, and the walks over a tree that are no templates.
#include <algorithm>
#include <string>

#include "core/text/string_convert.h"
#include "core/text/unicode_units.h"
#include "dom/toc.h"
#include "dom/tree/node_records.h"
#include "style/style_record.h"

namespace {

void appendUtf8(std::string& text, std::string_view bytes)
{
    text += bytes;
}

void appendUtf8(std::u32string& text, std::string_view bytes)
{
    // Counting the characters first lets the string grow once, and they are then decoded in place
    // behind the old text.
    const size_t start = text.size();
    const int count = utf8CharCountN(bytes.data(), int(bytes.size()));
    text.resize(start + size_t(count));
    decodeUtf8Units(bytes.data(), text.data() + start, count);
}

// Appends the text of a subtree in document order. A zero delimiter puts nothing between blocks,
// and a zero maxLength sets no limit. The limit is tested after each child and cuts nothing off:
// with maxLength 10 and two inline children of 8 and 20 units, the walk goes on after 8 and stops
// after 28, and all 28 are kept. Units are bytes for Char8 and characters for Char32.
template <class Unit>
void collectText(const ldomNode& node, Unit delimiter, size_t maxLength, std::basic_string<Unit>& text)
{
    if (!node.isElement())
        return appendUtf8(text, node.textView());
    if (delimiter && node.nameId() == ElementId::br) // else the words on its two sides would become one
        text += delimiter;
    const size_t start = text.size();
    const int count = node.childCount();
    for (int i = 0; i < count; ++i) {
        const ldomNode& child = *node.childAt(i);
        collectText(child, delimiter, maxLength, text);
        if (maxLength != 0 && text.size() - start > maxLength)
            return;
        // A block is followed by a delimiter only if another child comes after it, so the text
        // does not end in one.
        const StyleRecord* style = delimiter && i + 1 < count ? child.style() : nullptr;
        if (style && style->display == Display::Block)
            text += delimiter;
    }
}

template <class Unit>
BasicString<Unit> textOf(const ldomNode& node, Unit delimiter, int maxLength)
{
    std::basic_string<Unit> units;
    collectText(node, delimiter, size_t(maxLength), units);
    BasicString<Unit> text;
    text.append(std::basic_string_view<Unit>(units));
    return text;
}

enum Step : int { kForward = 1, kBackward = -1 };

int firstPositionIn(const ldomNode& parent, Step step)
{
    return step == kForward ? 0 : parent.childCount() - 1;
}

// The first child from `position` on that is no wrapper, looking into the wrappers.
ldomNode* nextThroughBoxes(const ldomNode& parent, int position, Step step, bool skipText, uint16_t exceptId)
{
    // A wrapper that yields nothing does not end the search, which goes on behind it in the same
    // direction. Going past either end of the list ends it, also for an empty parent, where a
    // backward walk starts at -1.
    for (; ldomNode* child = parent.childAt(position); position += step) {
        if (!child->isElement()) {
            if (!skipText)
                return child;
        } else if (!child->isInternalBox(exceptId, true)) {
            return child;
        } else if (ldomNode* inner =
                       nextThroughBoxes(*child, firstPositionIn(*child, step), step, skipText, exceptId)) {
            return inner;
        }
    }
    return nullptr;
}

// A wrapper stands for its content, so what comes "after" it begins with that content.
ldomNode* siblingThroughBoxes(const ldomNode& node, Step step, bool skipText, uint16_t exceptId)
{
    const ldomNode* trueParent = node.parentThroughBoxes(exceptId);
    if (!trueParent)
        return nullptr;
    ldomNode* sibling = nullptr;
    if (node.isInternalBox(exceptId))
        sibling = nextThroughBoxes(node, firstPositionIn(node, step), step, skipText, exceptId);
    // Climbs from the node through its wrappers and searches what lies beyond each one, stopping
    // at the true parent so that no node outside it is found. If p is alone in a box and the next
    // box holds q, nothing follows p in its own box; the search then starts behind that box,
    // enters the next one and returns q.
    for (const ldomNode* done = &node; !sibling && done != trueParent; done = done->parentNode())
        sibling = nextThroughBoxes(*done->parentNode(), done->indexInParent() + step, step, skipText, exceptId);
    return sibling;
}

// The first child that `isLast` accepts, with the children of wrappers and pseudo-elements in their place.
template <class Predicate>
ldomNode* scanThroughBoxes(const ldomNode& parent, const Predicate& isLast)
{
    // The two functions below count inside isLast, so it has to be called once per child, in
    // document order, and not again after it has accepted one.
    for (int i = 0; ldomNode* child = parent.childAt(i); ++i) {
        if (!child->isInternalBox(0, true)) {
            if (isLast(child))
                return child;
        } else if (ldomNode* found = scanThroughBoxes(*child, isLast)) {
            return found;
        }
    }
    return nullptr;
}

// The counter belongs to the caller and is not reset here, so counting can go on from an earlier
// call. Starting at 0, n = 2 gives the second match; n = -1 gives the first match whatever the
// counter holds.
template <class Filter>
ldomNode* findNthChild(const ldomNode& parent, int n, const Filter& matches, int& counter)
{
    return scanThroughBoxes(parent,
                            [&](const ldomNode* child) { return matches(child) && (++counter == n || n == -1); });
}

// The child is counted before it is compared, so a matching target is part of its own position.
// For the children p, div, p with the last as target and a filter for p, the counter goes 1, 1, 2
// and the result is 2. A target that is not found gives -1, though the counter has moved.
template <class Filter>
int findPosition(const ldomNode& parent, const ldomNode* target, const Filter& matches, int& counter)
{
    const auto countUpToTarget = [&](const ldomNode* child) {
        counter += matches(child);
        return child == target;
    };
    return scanThroughBoxes(parent, countUpToTarget) ? counter : -1;
}

auto hasNameId(uint16_t nameId)
{
    return [nameId](const ldomNode* node) { return node->nameId() == nameId; };
}

} // namespace

// -- text -------------------------------------------------------------------------------------------------------------

std::string_view ldomNode::textView() const
{
    if (!isText())
        return {};
    // The view points into the record in both forms, so it must not be kept across a change of the
    // node.
    return isPersistent() ? storage().textAt(_data) : heapText().text.view();
}

bool ldomNode::isWhitespaceText() const
{
    const auto isBlank = [](Char8 c) { return c == ' ' || c == '\n' || c == '\t' || c == '\r'; };
    // An empty text counts as whitespace, since all_of holds for an empty range. Bytes are
    // compared one by one, so a no-break space, which takes two bytes in UTF-8, is not blank.
    return isText() && std::ranges::all_of(textView(), isBlank);
}

String32 ldomNode::textContent(Char32 delimiter, int maxLength) const
{
    if (isElement())
        return textOf(*this, delimiter, maxLength);
    // A text node gives its whole text; delimiter and maxLength matter for elements alone.
    const std::string_view bytes = textView();
    return utf8ToString32N(bytes.data(), int(bytes.size()));
}

String8 ldomNode::textContent8(Char8 delimiter, int maxLength) const
{
    if (isElement())
        return textOf(*this, delimiter, maxLength);
    String8 text;
    text.append(textView());
    return text;
}

// -- through boxes ----------------------------------------------------------------------------------------------------

ldomNode* ldomNode::parentThroughBoxes(uint16_t exceptId) const
{
    ldomNode* parent = parentNode();
    while (parent && parent->isInternalBox(exceptId))
        parent = parent->parentNode();
    return parent;
}

ldomNode* ldomNode::firstChildThroughBoxes(bool skipText, uint16_t exceptId) const
{
    return nextThroughBoxes(*this, 0, kForward, skipText, exceptId);
}

ldomNode* ldomNode::lastChildThroughBoxes(bool skipText, uint16_t exceptId) const
{
    return nextThroughBoxes(*this, childCount() - 1, kBackward, skipText, exceptId);
}

ldomNode* ldomNode::nextSiblingThroughBoxes(bool skipText, uint16_t exceptId) const
{
    return siblingThroughBoxes(*this, kForward, skipText, exceptId);
}

ldomNode* ldomNode::previousSiblingThroughBoxes(bool skipText, uint16_t exceptId) const
{
    return siblingThroughBoxes(*this, kBackward, skipText, exceptId);
}

ldomNode* ldomNode::findChildThroughBoxes(int n, Filter matches, int& counter) const
{
    return findNthChild(*this, n, matches, counter);
}

ldomNode* ldomNode::findChildByIdThroughBoxes(int n, uint16_t nameId, int& counter) const
{
    return findNthChild(*this, n, hasNameId(nameId), counter);
}

int ldomNode::positionThroughBoxes(const ldomNode* target, Filter matches, int& counter) const
{
    return findPosition(*this, target, matches, counter);
}

int ldomNode::positionByIdThroughBoxes(const ldomNode* target, uint16_t nameId, int& counter) const
{
    return findPosition(*this, target, hasNameId(nameId), counter);
}

bool isTextNodeFilter(const ldomNode* node)
{
    return node && node->isText();
}

bool isAnyNodeFilter(const ldomNode* node)
{
    return node != nullptr;
}

// -- walks ------------------------------------------------------------------------------------------------------------

ldomNode* ldomNode::firstTextDescendant(bool skipBlank)
{
    if (isText())
        return skipBlank && isWhitespaceText() ? nullptr : this;
    for (int i = 0; ldomNode* child = childAt(i); ++i) {
        if (ldomNode* text = child->firstTextDescendant(skipBlank))
            return text;
    }
    return nullptr;
}

ldomNode* ldomNode::lastTextDescendant()
{
    if (isText())
        return this;
    for (int i = childCount() - 1; i >= 0; --i) {
        if (ldomNode* text = childAt(i)->lastTextDescendant())
            return text;
    }
    return nullptr;
}

// Steps to the next node in document order: the first child, or else the nearest following sibling
// of the node or of an ancestor below `root`. For a root with children a and c, where a holds b,
// repeated calls from the root give a, b, c and then false. On false `node` keeps its value.
bool ldomNode::nextInSubtree(ldomNode*& node, const ldomNode* root)
{
    ldomNode* next = node->firstChildNode();
    for (const ldomNode* done = node; !next && done != root;) {
        const ldomNode* parent = done->parentNode();
        if (!parent)
            break;
        next = parent->childAt(parent->childIndexOf(done->nodeIndex()) + 1);
        done = parent;
    }
    if (next)
        node = next;
    return next != nullptr;
}

void ldomNode::addFragmentTocEntry()
{
    if (nameId() == ElementId::DocFragment)
        document()->toc()->addChild({}, ldomXPointerBase(this, 0), {});
}
