/*
 * Answers what a node is called, who its parent and children are and which attributes it has, and
 * keeps the registry of open documents. A node reaches its document through the registry, and the
 * document turns indexes into nodes and ids into names and values. Child and attribute queries
 * read the spans of children() and attributes(), so they need no cases for mutable and persistent
 * data. A document must therefore be registered before its nodes are asked for any of this. Some
 * lookups by name add an unknown name to the document's tables, although the methods are const.
 */
#include "dom/tree/node.h"

#include "core/log.h"
#include "core/text/text_tools.h"
#include "dom/tree/child_ranks.h"
#include "dom/tree/node_records.h"
#include "style/render_method.h"

// The handle and the data word take four bytes each; another field or a virtual method would break
// the slot size.
static_assert(sizeof(ldomNode) == 8);

// A null entry is a free place. Being initialized at compile time, the array is ready before any
// constructor of a static object runs.
constinit std::array<ldomDocument*, kMaxDocuments> documentRegistry{};

namespace {

// Indexes go round, so that what a closed document left behind under its index is not soon taken for another's.
int nextRegistryIndex = 0;

String32 imageReferenceOf(const ldomNode& image)
{
    ldomDocument& document = *image.document();
    const uint16_t href = document.attributeIdForName8("href");
    const std::pair<uint16_t, uint16_t> places[] = {{document.namespaceIdForName8("xlink"), href},
                                                    {document.namespaceIdForName8("l"), href},
                                                    {NamespaceId::any, href},
                                                    {NamespaceId::any, document.attributeIdForName8("src")}};
    // The order is the preference: href in the two named namespaces, then href in any, then src.
    // An empty value counts as absent, and the search goes on.
    for (const auto& [namespaceId, attributeId] : places) {
        if (String32 reference = image.attributeValueById(namespaceId, attributeId); !reference.isEmpty())
            return reference;
    }
    int32_t record = 0;
    const String32 recordText = image.attributeValueByName8(nullptr, "recindex");
    // A record number is the last resort: a recindex of 7 becomes "mobi_image_7".
    if (!recordText.isEmpty() && recordText.parseInt(record))
        return String32(U"mobi_image_") + String32::fromInt(record);
    return {};
}

} // namespace

int ldomNode::registerDocument(ldomDocument* document)
{
    for (int probe = 0; probe < kMaxDocuments; ++probe) {
        const int index = (nextRegistryIndex + probe) % kMaxDocuments;
        if (documentRegistry[size_t(index)])
            continue;
        documentRegistry[size_t(index)] = document;
        // This may become 16, one past the last place; the remainder above brings the next search
        // back to 0.
        nextRegistryIndex = index + 1;
        ZRLog::writeInfo("ldomNode::registerDocument() - new index = %d", index);
        return index;
    }
    // All 16 places are taken, and nothing was registered.
    return -1;
}

void ldomNode::unregisterDocument(ldomDocument* document)
{
    for (size_t index = 0; index < documentRegistry.size(); ++index) {
        if (documentRegistry[index] == document) {
            ZRLog::writeInfo("ldomNode::unregisterDocument() - for index %d", int(index));
            documentRegistry[index] = nullptr;
            forgetChildRanks();
        }
    }
}

// -- kind and names ---------------------------------------------------------------------------------------------------

uint16_t ldomNode::nameId() const
{
    if (!isElement())
        return 0;
    return isPersistent() ? storedElement().nameId : heapElement().nameId;
}

uint16_t ldomNode::namespaceId() const
{
    if (!isElement())
        return 0;
    return isPersistent() ? storedElement().namespaceId : heapElement().namespaceId;
}

String32 ldomNode::elementName() const
{
    return document()->elementNames().nameOf(nameId());
}

String32 ldomNode::namespaceName() const
{
    return document()->namespaceNames().nameOf(namespaceId());
}

bool ldomNode::hasElementName8(const Char8* name) const
{
    const uint16_t id = nameId();
    // A text node has name id 0 and an unknown name is also reported as 0, so without the first
    // test the two would match. findElementId8 does not add the name, unlike elementIdForName8.
    return id != 0 && id == document()->findElementId8(name);
}

const ElementDefaultProps* ldomNode::elementDefaults() const
{
    const ldomNameTableItem* item = document()->elementNames().findById(nameId());
    return item ? item->defaults.get() : nullptr;
}

bool ldomNode::isInternalBox(uint16_t exceptId, bool includePseudoElem) const
{
    const uint16_t id = nameId();
    // For a pseudo-element the flag alone decides; exceptId has no say in it.
    return id == ElementId::pseudoElem ? includePseudoElem : isBoxElementId(id) && id != exceptId;
}

RenderMethod ldomNode::renderMethod() const
{
    if (!isElement())
        return RenderMethod::invisible;
    return isPersistent() ? storedElement().renderMethod : heapElement().renderMethod;
}

// -- family -----------------------------------------------------------------------------------------------------------

uint32_t ldomNode::parentIndex() const
{
    // The four kinds keep the parent differently: a stored element and a mutable text hold its
    // index, a stored text has it in the record header, and a mutable element holds a pointer. A
    // missing text record gives 0, as if there were no parent.
    if (kind() == NodeKind::PersistentElement)
        return storedElement().parentIndex;
    if (isPersistent()) {
        const ldomStoredItemHeader* record = storage().recordAt(_data);
        return record ? record->parentIndex : 0;
    }
    if (isElement())
        return heapElement().parent ? heapElement().parent->dataIndex() : 0;
    return isText() ? heapText().parentIndex : 0;
}

ldomNode* ldomNode::parentNode() const
{
    if (kind() == NodeKind::PersistentElement) // nearly every one that is asked
        return document()->nodeByIndex(storedElement().parentIndex);
    return kind() == NodeKind::MutableElement ? heapElement().parent : document()->nodeByIndex(parentIndex());
}

bool ldomNode::isTopNode() const
{
    // A free slot also reports parent 0, so the first test keeps it from passing for a top node.
    return dataIndex() != 0 && parentIndex() == 0;
}

int ldomNode::childCount() const
{
    return int(children().size());
}

uint32_t ldomNode::childIndexAt(int index) const
{
    const std::span<const uint32_t> indexes = children();
    // A negative index turns into a huge size_t and fails the same test. lastChildNode relies on
    // this: without children it asks for -1 and gets null.
    return size_t(index) < indexes.size() ? indexes[size_t(index)] : 0;
}

ldomNode* ldomNode::childAt(int index) const
{
    return document()->nodeByIndex(childIndexAt(index));
}

bool ldomNode::isChildTextAt(int index) const
{
    const uint32_t child = childIndexAt(index);
    return child != 0 && !(child & kElementBit);
}

// Whoever asks is mostly walking along the children, so the search starts where the last one in this parent ended.
int ldomNode::childIndexOf(uint32_t nodeIndex) const
{
    auto& hints = document()->_childPositionHints;
    const std::span<const uint32_t> indexes = children();
    constexpr size_t kShortList = 8; // not worth displacing the hint of a long one
    // The argument may be a data index as well: toNodeIndex drops the persistent bit, so 0x53 is
    // sought as 0x51, the form in which children are listed.
    if (indexes.size() <= kShortList)
        return findOutwards(indexes, toNodeIndex(nodeIndex), 0);

    // Parents whose numbers leave the same remainder share a hint, so it may stem from another
    // list and even lie past the end of this one. It is a place to start from, not an answer.
    uint32_t& hint = hints[nodeNumberOf(dataIndex()) % hints.size()];
    const int position = findOutwards(indexes, toNodeIndex(nodeIndex), hint);
    // A miss keeps the old hint; -1 stored as unsigned would become a huge position.
    if (position >= 0)
        hint = uint32_t(position);
    return position;
}

int ldomNode::indexInParent() const
{
    const ldomNode* parent = parentNode();
    // With a parent that does not list this node the result is -1, not 0.
    return parent ? parent->childIndexOf(nodeIndex()) : 0;
}

ldomNode* ldomNode::childElementAt(int index, uint16_t nameId) const
{
    ldomNode* child = childAt(index);
    return child && child->isElement() && (nameId == 0 || child->nameId() == nameId) ? child : nullptr;
}

ldomNode* ldomNode::childElementAtByName(int index, const Char32* name) const
{
    // An unknown name gets a new id here, which no child carries yet, so the result is null.
    return childElementAt(index, document()->elementIdForName(name));
}

ldomNode* ldomNode::matchingChildElement(uint16_t namespaceId, uint16_t nameId, int n) const
{
    for (int i = 0; ldomNode* child = childAt(i); ++i) {
        const bool matches = child->isElement() && child->nameId() == nameId &&
                             (namespaceId == NamespaceId::any || child->namespaceId() == namespaceId);
        // n is counted down on matches only, because && skips the decrement otherwise. With n = 1
        // the first match lowers it to 0 and the second is returned.
        if (matches && n-- <= 0)
            return child;
    }
    return nullptr;
}

ldomNode* ldomNode::elementAtIdPath(const uint16_t* nameIds)
{
    ldomNode* element = isElement() ? this : nullptr;
    // Each step commits to the first child of that name. If the first of two sections has no
    // paragraph, the path section, paragraph gives null even when the second has one. An empty
    // path gives the element itself.
    for (; element && *nameIds; ++nameIds)
        element = element->matchingChildElement(NamespaceId::any, *nameIds, 0);
    return element;
}

uint8_t ldomNode::nodeLevel() const
{
    uint8_t level = 0;
    for (const ldomNode* node = this; node; node = node->parentNode())
        ++level;
    return level;
}

void ldomNode::checkParentLink() const
{
    const ldomNode* parent = parentNode();
    // A mismatch is only logged, and nothing is repaired. A node without a parent passes.
    if (parent && parent->childIndexOf(nodeIndex()) < 0)
        ZRLog::writeError("Invalid parent->child relation for nodes %d->%d", int(parent->nodeIndex()),
                          int(nodeIndex()));
}

// -- attributes -------------------------------------------------------------------------------------------------------

int ldomNode::attributeCount() const
{
    return int(attributes().size());
}

const ldomAttributeEntry* ldomNode::attributeAt(int index) const
{
    const std::span<ldomAttributeEntry> entries = attributes();
    return size_t(index) < entries.size() ? &entries[size_t(index)] : nullptr;
}

std::span<const ldomAttributeEntry> ldomNode::attributeEntries() const
{
    return attributes();
}

String32 ldomNode::attributeNameAt(int index) const
{
    const ldomAttributeEntry* entry = attributeAt(index);
    return entry ? document()->attributeNames().nameOf(entry->nameId) : String32();
}

String32 ldomNode::attributeValueAt(int index) const
{
    const ldomAttributeEntry* entry = attributeAt(index);
    return entry ? document()->attributeValueOf(entry->valueId) : String32();
}

uint32_t ldomNode::attributeValueId(uint16_t namespaceId, uint16_t attributeId) const
{
    const ldomAttributeEntry* entry = findAttribute(namespaceId, attributeId);
    return entry ? entry->valueId : ldomAttributeEntry::kNoValue;
}

bool ldomNode::hasAttributeById(uint16_t namespaceId, uint16_t attributeId) const
{
    return findAttribute(namespaceId, attributeId) != nullptr;
}

String32 ldomNode::attributeValueById(uint16_t namespaceId, uint16_t attributeId) const
{
    // An absent attribute passes kNoValue on, for which the document has no value, so the result
    // is an empty string.
    return document()->attributeValueOf(attributeValueId(namespaceId, attributeId));
}

String32 ldomNode::attributeValueByName(const Char32* namespaceName, const Char32* name) const
{
    // An empty namespace must not reach namespaceIdForName, which would use up a new id for it on
    // every call.
    const bool anyNamespace = !namespaceName || !*namespaceName;
    return attributeValueById(anyNamespace ? uint16_t(NamespaceId::any) : document()->namespaceIdForName(namespaceName),
                              document()->attributeIdForName(name));
}

String32 ldomNode::attributeValueByName8(const Char8* namespaceName, const Char8* name) const
{
    const bool anyNamespace = !namespaceName || !*namespaceName;
    return attributeValueById(anyNamespace ? uint16_t(NamespaceId::any)
                                           : document()->namespaceIdForName8(namespaceName),
                              document()->attributeIdForName8(name));
}

String32 ldomNode::attributeValueInSubtree(uint16_t namespaceId, uint16_t attributeId) const
{
    // The cast is needed only because nextInSubtree takes a pointer to a mutable node; nothing is
    // changed through it.
    ldomNode* node = const_cast<ldomNode*>(this);
    do {
        // The test is for presence, not content: an attribute with an empty value ends the search,
        // and the empty string is returned. The node itself is asked first.
        if (node->hasAttributeById(namespaceId, attributeId))
            return node->attributeValueById(namespaceId, attributeId);
    } while (nextInSubtree(node, this));
    return {};
}

String32 ldomNode::imageReferenceName(bool percentDecoded) const
{
    const ElementDefaultProps* defaults = elementDefaults();
    // Text nodes and elements without built-in defaults end here too, before the lookups below can
    // add names to the document.
    if (!defaults || !defaults->isObject)
        return {};
    const String32 reference = imageReferenceOf(*this);
    // A single character, such as a lone "#", is not taken for a reference.
    if (reference.length() < 2)
        return {};
    return percentDecoded ? percentDecode(reference) : reference;
}
