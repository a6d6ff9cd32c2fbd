// Every change of a tree: the two forms of a node, attributes, children, destruction.
#include <algorithm>
#include <cassert>

#include "core/fatal_error.h"
#include "core/text/string_convert.h"
#include "core/text/unicode_units.h"
#include "dom/tree/child_ranks.h"
#include "dom/tree/node_records.h"
#include "style/render_method.h"

namespace {

void raiseWrongKind()
{
    constexpr int kWrongNodeKind = 125;
    raiseFatalError(kWrongNodeKind, "Text node is persistent (read-only)! Call modify() to get r/w instance.");
}

// Takes as many whole characters off the front of a text as one text node holds.
std::string_view takeNodeText(std::string_view& text)
{
    constexpr size_t kMaxContinuationBytes = 3;
    // The cut must not fall inside a UTF-8 character. If the limit lands after two bytes of a
    // three-byte character, text[length] is its third byte and then its second, so the loop steps
    // back twice and leaves the whole character to the next piece. A text that fits whole skips
    // the loop, and malformed bytes end it after three steps.
    const size_t limit = std::min(text.size(), ldomStoredText::kMaxLength);
    size_t length = limit;
    while (length < text.size() && limit - length < kMaxContinuationBytes && (text[length] & 0xC0) == 0x80)
        --length;
    const std::string_view piece = text.substr(0, length);
    text.remove_prefix(length);
    return piece;
}

// Goes down the first or last children until it meets one that is no internal box. Null means that
// the element, or the last box reached, has no child.
const ldomNode* outermostContent(const ldomNode& element, bool atStart)
{
    const auto childAtEdge = [atStart](const ldomNode& node) {
        return atStart ? node.firstChildNode() : node.lastChildNode();
    };
    const ldomNode* child = childAtEdge(element);
    while (child && child->isInternalBox())
        child = childAtEdge(*child);
    return child;
}

} // namespace

// -- the two forms ----------------------------------------------------------------------------------------------------

ldomNode* ldomNode::modify()
{
    // textContent8() copies the text out before makeTextMutable() frees the stored record it came
    // from.
    if (kind() == NodeKind::PersistentText)
        makeTextMutable(textContent8());
    else if (kind() == NodeKind::PersistentElement)
        makeElementMutable();
    return this;
}

void ldomNode::makeTextMutable(const String8& text)
{
    const uint32_t parent = parentIndex();
    if (isPersistent()) {
        storage().freeRecord(_data);
        _data = document()->_heapTexts.allocate();
        setKind(NodeKind::MutableText);
    }
    heapText() = {parent, text};
}

void ldomNode::makeElementMutable()
{
    // All fields are copied before the stored record is freed, because storedElement() finds that
    // record through _data. Afterwards _data is a slot in _heapElements instead of a storage
    // address, and the kind has to change with it, as it tells which of the two is meant.
    const uint32_t number = document()->_heapElements.allocate();
    ldomMutableElement& element = document()->_heapElements[number];
    ldomStoredElement& stored = storedElement();
    element.parent = document()->nodeByIndex(stored.parentIndex);
    element.nameId = stored.nameId;
    element.namespaceId = stored.namespaceId;
    element.renderMethod = stored.renderMethod;
    element.children.assign(stored.children().begin(), stored.children().end());
    element.attributes.assign(stored.attributes().begin(), stored.attributes().end());

    storage().freeRecord(_data);
    _data = number;
    setKind(NodeKind::MutableElement);
}

ldomNode* ldomNode::makePersistent()
{
    if (isPersistent() || dataIndex() == 0)
        return this;
    // The new record is written while _data and the kind still describe the heap form, since both
    // are needed to read it. kPersistentBit is therefore added to the index by hand; setKind()
    // follows after the heap slot has been released through the old _data.
    const uint32_t address =
        isElement() ? storeElement() : storage().allocText(dataIndex() | kPersistentBit, parentIndex(), textView());
    releaseHeapRecord();
    _data = address;
    setKind(isElement() ? NodeKind::PersistentElement : NodeKind::PersistentText);
    return this;
}

uint32_t ldomNode::storeElement() const
{
    const ldomMutableElement& element = heapElement();
    const uint32_t address = storage().allocElement(dataIndex() | kPersistentBit, parentIndex(),
                                                    element.children.size(), element.attributes.size());
    auto& stored = *static_cast<ldomStoredElement*>(storage().recordAt(address));
    stored.nameId = element.nameId;
    stored.namespaceId = element.namespaceId;
    stored.renderMethod = element.renderMethod;
    std::ranges::copy(element.children, stored.children().begin());
    std::ranges::copy(element.attributes, stored.attributes().begin());
    return address;
}

void ldomNode::releaseHeapRecord()
{
    // Leaves _data and the kind as they are, so the caller must replace them or give up the node.
    // The node must be mutable, since _data is taken for a heap slot.
    if (isElement())
        document()->_heapElements.release(_data);
    else
        document()->_heapTexts.release(_data);
}

// -- fields that change in place --------------------------------------------------------------------------------------

void ldomNode::markModified()
{
    // Stored records are changed in place, so the storage has to be told. A heap record needs no
    // mark, as makePersistent() writes it out whole.
    if (isPersistent())
        storage().markModified(_data);
}

// Sets the child's side of the link alone; the parent's list has to be changed separately, as
// moveChildrenTo() does. Index 0 stands for no parent.
void ldomNode::setParentNode(ldomNode* parent)
{
    const uint32_t index = parent ? parent->dataIndex() : 0;
    if (isPersistent())
        storage().setParent(_data, index);
    else if (isElement())
        heapElement().parent = parent;
    else if (isText())
        heapText().parentIndex = index;
}

void ldomNode::setNameId(uint16_t nameId)
{
    if (!isElement())
        return;
    (isPersistent() ? storedElement().nameId : heapElement().nameId) = nameId;
    markModified();
    forgetChildRanks();
}

void ldomNode::assignRenderMethod(RenderMethod method)
{
    if (!isElement())
        return;
    const RenderMethod old =
        std::exchange(isPersistent() ? storedElement().renderMethod : heapElement().renderMethod, method);
    if (old == method)
        return;
    markModified();
    // While the optional is empty there is no count to keep in step. A change from final to
    // invisible adds 0 - 1 = -1, one from inlined to final adds 1, and one between two other
    // methods adds 0.
    if (std::optional<int>& count = document()->_finalBlockCount)
        *count += (method == RenderMethod::final) - (old == RenderMethod::final);
}

void ldomNode::assignAttribute(uint16_t namespaceId, uint16_t attributeId, const String32& value)
{
    assignAttribute(namespaceId, attributeId, value.data());
}

void ldomNode::assignAttribute(uint16_t namespaceId, uint16_t attributeId, const Char32* value)
{
    if (!isElement())
        return;
    const uint32_t valueId = document()->valueIdFor(value ? value : U"");
    // An existing entry takes the new value id in place, in either form. A new entry makes the
    // list longer, which a stored record has no room for, so editableElement() first turns the
    // element mutable.
    if (ldomAttributeEntry* entry = findAttribute(namespaceId, attributeId)) {
        entry->valueId = valueId;
        if (isPersistent())
            return markModified();
    } else if (attributes().size() < ldomStoredElement::kMaxAttributes) {
        editableElement()->attributes.push_back({namespaceId, attributeId, valueId});
    }
    if (namespaceId == NamespaceId::none)
        document()->noteIdAttribute(attributeId, valueId, this);
}

void ldomNode::setText(const String32& text)
{
    setText8(string32ToUtf8(text));
}

// Takes a text in either form and leaves it mutable. takeNodeText() cuts `rest` down to what this
// node cannot hold, and the parent gets that remainder as new text children right behind this one.
void ldomNode::setText8(const String8& text)
{
    if (!isText())
        return raiseWrongKind();
    std::string_view rest = text.view();
    makeTextMutable(text.substr(0, int(takeNodeText(rest).size())));
    if (ldomNode* parent = parentNode(); parent && !rest.empty())
        parent->insertChildUtf8(indexInParent() + 1, rest);
}

// -- children ---------------------------------------------------------------------------------------------------------

ldomMutableElement* ldomNode::editableElement()
{
    if (!isElement()) {
        raiseWrongKind();
        return nullptr;
    }
    if (isPersistent())
        makeElementMutable();
    forgetChildRanks();
    return &heapElement();
}

void ldomNode::insertChildIndex(int index, uint32_t nodeIndex)
{
    std::vector<uint32_t>& indexes = heapElement().children;
    // The cast turns a negative index into a huge one, so -1 appends just as an index past the end
    // does. With three children, 1 inserts ahead of the second, while 3 and -1 both append.
    if (size_t(index) < indexes.size())
        indexes.insert(indexes.begin() + index, nodeIndex);
    else
        indexes.push_back(nodeIndex);
}

ldomNode* ldomNode::addChildElement(int index, uint16_t namespaceId, uint16_t nameId)
{
    ldomNode* child = editableElement() ? document()->allocElement(this, namespaceId, nameId) : nullptr;
    if (child)
        insertChildIndex(index, child->nodeIndex());
    return child;
}

// A new text child whose `length` bytes are still to be written to `bytes`.
ldomNode* ldomNode::insertEmptyText(int index, size_t length, Char8*& bytes)
{
    ldomNode* child = editableElement() ? document()->allocTinyNode(NodeKind::PersistentText) : nullptr;
    if (!child)
        return nullptr;
    insertChildIndex(index, child->nodeIndex());
    ldomDataStorageManager& texts = document()->textStorage();
    child->_data = texts.allocText(child->dataIndex(), dataIndex(), length);
    // `bytes` points into the storage record itself, so both callers fill it before they ask the
    // storage for anything else.
    bytes = static_cast<ldomStoredText*>(texts.recordAt(child->_data))->bytes();
    return child;
}

ldomNode* ldomNode::insertChildUtf8(int index, std::string_view text)
{
    // An index out of range means the end, and it must become a real position because the loop
    // counts it up. Left at -1, the first piece would be appended and the second inserted at 0,
    // ahead of it.
    if (index < 0 || index > childCount())
        index = childCount();
    ldomNode* first = nullptr;
    // The test comes last, so an empty text still gets one empty node.
    do {
        const std::string_view piece = takeNodeText(text);
        Char8* bytes = nullptr;
        ldomNode* child = insertEmptyText(index++, piece.size(), bytes);
        if (!child)
            break;
        piece.copy(bytes, piece.size());
        first = first ? first : child;
    } while (!text.empty());
    return first;
}

ldomNode* ldomNode::insertChildText(int index, const String32& text)
{
    return insertChildUtf8(index, string32ToUtf8(text).view());
}

ldomNode* ldomNode::appendChildText8(const String8& text, bool beforeLast)
{
    // With four children, beforeLast gives index 3, in front of the last one. Without children it
    // gives -1, which appends.
    return insertChildUtf8(beforeLast ? childCount() - 1 : -1, text.view());
}

ldomNode* ldomNode::appendChildChars(const Char32* chars, int length, bool beforeLast)
{
    // Knowing the size beforehand allows a text that fits one node to be encoded straight into its
    // record. A longer one goes through insertChildUtf8(), which splits it.
    const size_t byteCount = size_t(utf8ByteCountN32(chars, length));
    if (byteCount > ldomStoredText::kMaxLength)
        return appendChildText8(chars32ToUtf8(chars, length), beforeLast);
    Char8* bytes = nullptr;
    ldomNode* child = insertEmptyText(beforeLast ? childCount() - 1 : -1, byteCount, bytes);
    if (child)
        encodeUtf8Units(chars, length, bytes);
    return child;
}

void ldomNode::appendChildIndex(uint32_t nodeIndex)
{
    if (isElement())
        editableElement()->children.push_back(toNodeIndex(nodeIndex));
}

void ldomNode::addPseudoElementChild(bool before)
{
    const uint16_t side = before ? AttributeId::Before : AttributeId::After;
    // A matching pseudo-element at this edge is found even inside internal boxes, so a repeated
    // call adds no second one.
    const ldomNode* present = outermostContent(*this, before);
    if (present && present->nameId() == ElementId::pseudoElem && present->hasAttribute(side))
        return;
    if (ldomNode* pseudo = addChildElement(before ? 0 : -1, NamespaceId::none, ElementId::pseudoElem))
        pseudo->assignAttribute(NamespaceId::none, side, U"");
}

ldomNode* ldomNode::detachChildAt(int index)
{
    // The child leaves the list but is not destroyed, and its own parent link stays until the
    // caller changes it.
    ldomMutableElement* element = editableElement();
    ldomNode* child = childAt(index);
    if (child)
        element->children.erase(element->children.begin() + index);
    return child;
}

void ldomNode::moveChildrenTo(ldomNode* destination, int first, int last)
{
    if (!isElement())
        return;
    // Appending to the same element would grow the list while the span below runs over it.
    assert(destination != this);
    std::vector<uint32_t>& indexes = editableElement()->children;
    // `last` is inclusive. With five children, a call for 1 to 9 is cut to 1 to 4 and moves four.
    // A negative `first` moves nothing, yet the destination is still made persistent.
    last = std::min(last, childCount() - 1);
    if (first >= 0 && first <= last) {
        const auto begin = indexes.begin() + first;
        const auto end = indexes.begin() + last + 1;
        for (const uint32_t index : std::span(begin, end)) {
            destination->appendChildIndex(index);
            document()->nodeByIndex(index)->setParentNode(destination);
        }
        indexes.erase(begin, end);
    }
    destination->makePersistent();
}

void ldomNode::setChildIndexes(std::span<const uint32_t> nodeIndexes)
{
    if (ldomMutableElement* element = editableElement())
        element->children.assign(nodeIndexes.begin(), nodeIndexes.end());
}

// -- destruction ------------------------------------------------------------------------------------------------------

void ldomNode::deleteChildRange(int first, int last)
{
    // Both ends are inclusive and get clamped: with four children, -2 to 1 becomes 0 to 1. An
    // empty range returns before editableElement(), so the element keeps its form.
    first = std::max(first, 0);
    last = std::min(last, childCount() - 1);
    if (first > last)
        return;
    std::vector<uint32_t>& indexes = editableElement()->children;
    // The list keeps its length until the loop is done, so the positions stay valid; the entries
    // then go in one step.
    for (int i = last; i >= first; --i)
        childAt(i)->destroySubtree();
    indexes.erase(indexes.begin() + first, indexes.begin() + last + 1);
}

void ldomNode::removeLastChild()
{
    deleteChildRange(childCount() - 1, childCount() - 1);
}

// Children go first, while the record that lists them still exists. The node's entry in its
// parent's list remains, and deleteChildRange() erases it.
void ldomNode::destroySubtree()
{
    if (!isInUse())
        return;
    // The list is looked up anew for each child, since destroying one may swap out the chunk that holds it.
    for (int i = 0; ldomNode* child = childAt(i); ++i)
        child->destroySubtree();

    if (isElement()) {
        forgetIds();
        assignRenderMethod(RenderMethod::invisible); // it no longer counts among the final blocks
        resetRenderBox();                            // the slot's next owner would take it for its own
    }
    if (kind() == NodeKind::PersistentElement) {
        // Freeing the record leaves the kind unchanged, so destroyNodeData() below sees a
        // persistent node and returns at once, and the style index is released just once.
        document()->releaseNodeStyleIndex(nodeIndex());
        storage().freeRecord(_data);
    }
    destroyNodeData();
    document()->recycleTinyNode(nodeIndex());
    forgetChildRanks();
}

void ldomNode::destroyNodeData()
{
    if (isPersistent() || !isInUse())
        return;
    if (isElement())
        document()->releaseNodeStyleIndex(nodeIndex());
    releaseHeapRecord();
}

void ldomNode::forgetIds()
{
    for (const ldomAttributeEntry& entry : attributes())
        document()->forgetIdAttribute(entry.valueId, this);
}
