// A node of a book's tree: an element or a run of text, in a slot of 8 bytes that its document owns.
// The data lies either in a heap record (mutable) or in the document's storages (persistent); callers never see which.
// A node's pointer and its node index stay good until it is destroyed. Asked of a text node, whatever only elements
// have is 0, null, false or empty.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "core/ref.h"
#include "core/text/string_classes.h"
#include "dom/tree/builtin_names.h"

class FloatIntrusion;
class FormattedText;
class ldomDataStorageManager;
class ldomDocument;
class ldomRenderBoxAccess;
class LVDocViewCallback;
class LVFont;
class LVImageSource;
class LVStream;
class tinyNodeCollection;
struct ldomMutableElement;
struct ldomMutableText;
struct ldomRenderBox;
struct ldomStoredElement;
struct StyleRecord;
enum PointDirection : int;
enum class RenderMethod : uint8_t;

// The open documents. Every node carries its document's place here in four bits.
constexpr int kMaxDocuments = 16;
extern constinit std::array<ldomDocument*, kMaxDocuments> documentRegistry;

// A node index is (node number << 4) | kElementBit, 0 for no node; elements and texts are numbered apart, from 1.
// A data index is a node index that also carries kPersistentBit.
constexpr uint32_t kElementBit = 1;
constexpr uint32_t kPersistentBit = 2;

constexpr uint32_t nodeNumberOf(uint32_t index)
{
    return index >> 4;
}

constexpr uint32_t elementIndexOf(uint32_t elementNumber)
{
    return elementNumber << 4 | kElementBit;
}

constexpr uint32_t toNodeIndex(uint32_t dataIndex)
{
    return dataIndex & ~0xEu;
}

enum class NodeKind : uint32_t { MutableText, MutableElement, PersistentText, PersistentElement };

struct ldomAttributeEntry {
    static constexpr uint32_t kNoValue = 0xFFFFFFFF;

    uint16_t namespaceId;
    uint16_t nameId;
    uint32_t valueId; // in the document's attribute values
};

class ldomNode {
public:
    using Filter = bool (*)(const ldomNode* node);

    static int registerDocument(ldomDocument* document); // its registry index; -1 when all are taken
    static void unregisterDocument(ldomDocument* document);

    // -- kind and names -----------------------------------------------------------------------------------------------

    ldomDocument* document() const { return documentRegistry[_handle & kRegistryMask]; }
    uint32_t dataIndex() const { return _handle >> kRegistryBits; }
    uint32_t nodeIndex() const { return toNodeIndex(dataIndex()); }
    NodeKind kind() const { return NodeKind(dataIndex() & 0xF); }
    bool isInUse() const { return dataIndex() != 0 && document(); }
    bool isElement() const { return dataIndex() & kElementBit; }
    bool isText() const { return dataIndex() != 0 && !isElement(); }
    bool isPersistent() const { return dataIndex() & kPersistentBit; }

    uint16_t nameId() const;
    uint16_t namespaceId() const;
    String32 elementName() const;
    String32 namespaceName() const;
    bool hasElementName8(const Char8* name) const;
    const ElementDefaultProps* elementDefaults() const; // null for a name that is not built in
    bool isInternalBox(uint16_t exceptId = 0, bool includePseudoElem = false) const;
    RenderMethod renderMethod() const;

    // -- family -------------------------------------------------------------------------------------------------------

    ldomNode* parentNode() const;
    uint32_t parentIndex() const; // a data index
    bool isTopNode() const;
    int childCount() const;
    ldomNode* childAt(int index) const;     // null outside the children
    uint32_t childIndexAt(int index) const; // the child's node index; 0 outside the children
    bool isChildElementAt(int index) const { return childIndexAt(index) & kElementBit; }
    bool isChildTextAt(int index) const;
    ldomNode* firstChildNode() const { return childAt(0); }
    ldomNode* lastChildNode() const { return childAt(childCount() - 1); }
    // The child's position, -1 when it is none. Quick near the position last found in the same parent.
    int childIndexOf(uint32_t nodeIndex) const;
    int indexInParent() const; // 0 without a parent
    ldomNode* childElementAt(int index, uint16_t nameId = 0) const;
    ldomNode* childElementAtByName(int index, const Char32* name) const;
    ldomNode* matchingChildElement(uint16_t namespaceId, uint16_t nameId, int n) const; // from 0; -1 is the first too
    ldomNode* elementAtIdPath(const uint16_t* nameIds);                                 // the list ends with 0
    uint8_t nodeLevel() const;                                                          // 1 for the root
    void checkParentLink() const;

    // -- attributes: NamespaceId::any, or an empty namespace name, matches every namespace ----------------------------

    int attributeCount() const;
    const ldomAttributeEntry* attributeAt(int index) const;       // good until another node is touched: copy it
    std::span<const ldomAttributeEntry> attributeEntries() const; // likewise
    String32 attributeNameAt(int index) const;
    String32 attributeValueAt(int index) const;
    bool hasAttributeById(uint16_t namespaceId, uint16_t attributeId) const;
    uint32_t attributeValueId(uint16_t namespaceId, uint16_t attributeId) const; // kNoValue when it is absent
    String32 attributeValueById(uint16_t namespaceId, uint16_t attributeId) const;
    String32 attributeValueByName(const Char32* namespaceName, const Char32* name) const;
    String32 attributeValueByName8(const Char8* namespaceName, const Char8* name) const;
    String32 attributeValueInSubtree(uint16_t namespaceId, uint16_t attributeId) const;
    bool hasAttribute(uint16_t attributeId) const { return hasAttributeById(NamespaceId::any, attributeId); }
    String32 attributeValue(uint16_t attributeId) const { return attributeValueById(NamespaceId::any, attributeId); }
    String32 imageReferenceName(bool percentDecoded = true) const;

    // -- text (tree/node_walk.cpp, like the two groups below) ---------------------------------------------------------

    // `delimiter` follows every block child but the last, and stands for every `br`. Collecting stops once the text is
    // longer than `maxLength`.
    String32 textContent(Char32 delimiter = 0, int maxLength = 0) const;
    String8 textContent8(Char8 delimiter = 0, int maxLength = 0) const;
    // A text node's UTF-8 bytes where they lie; good until another text node is read or made.
    std::string_view textView() const;
    bool isWhitespaceText() const; // a text node of nothing but tabs, line ends and spaces, or an empty one

    // -- through boxes: as if the wrappers of layout (but `exceptId`) and pseudo-elements were not there --------------

    ldomNode* parentThroughBoxes(uint16_t exceptId = 0) const;
    ldomNode* firstChildThroughBoxes(bool skipText = false, uint16_t exceptId = 0) const;
    ldomNode* lastChildThroughBoxes(bool skipText = false, uint16_t exceptId = 0) const;
    ldomNode* nextSiblingThroughBoxes(bool skipText = false, uint16_t exceptId = 0) const;
    ldomNode* previousSiblingThroughBoxes(bool skipText = false, uint16_t exceptId = 0) const;
    // The n-th matching child and the position of one, both counted from 1 in `counter`, which starts at 0.
    ldomNode* findChildThroughBoxes(int n, Filter matches, int& counter) const;
    ldomNode* findChildByIdThroughBoxes(int n, uint16_t nameId, int& counter) const;
    int positionThroughBoxes(const ldomNode* target, Filter matches, int& counter) const;
    // Nothing in the reader calls it.
    int positionByIdThroughBoxes(const ldomNode* target, uint16_t nameId, int& counter) const;

    // -- walks: a visitor takes an `ldomNode*` and may change that node's subtree -------------------------------------

    template <class Visitor>
    void visitElements(Visitor&& visit);
    template <class Visitor>
    void visitElementsUnchecked(Visitor&& visit);
    template <class Visitor>
    void visitElementsPostOrder(Visitor&& visit);
    template <class Visitor, class Predicate>
    void visitMatchingElements(Visitor&& visit, Predicate&& accepts); // a rejected element hides its subtree
    template <class Visitor>
    void visitNodes(Visitor&& visit);

    ldomNode* firstTextDescendant(bool skipBlank = false);
    ldomNode* lastTextDescendant();
    static bool nextInSubtree(ldomNode*& node, const ldomNode* root); // document order; false at the end
    void addFragmentTocEntry();

    // -- changes (tree/node_edit.cpp) ---------------------------------------------------------------------------------

    ldomNode* modify();
    ldomNode* makePersistent();
    void markModified();
    void setParentNode(ldomNode* parent);
    void setNameId(uint16_t nameId);
    void assignRenderMethod(RenderMethod method);
    void assignAttribute(uint16_t namespaceId, uint16_t attributeId, const Char32* value);
    void assignAttribute(uint16_t namespaceId, uint16_t attributeId, const String32& value);
    void setText(const String32& text);
    void setText8(const String8& text);

    // An index outside the children appends. A text too long for one node becomes several; the first is returned.
    ldomNode* addChildElement(int index, uint16_t namespaceId, uint16_t nameId);
    ldomNode* appendChildElement(uint16_t nameId) { return addChildElement(-1, NamespaceId::none, nameId); }
    ldomNode* insertChildText(int index, const String32& text);
    ldomNode* addChildText(const String32& text) { return insertChildText(-1, text); }
    ldomNode* appendChildText8(const String8& text, bool beforeLast = false);
    ldomNode* appendChildChars(const Char32* chars, int length, bool beforeLast = false); // no string in between
    void appendChildIndex(uint32_t nodeIndex);
    void addPseudoElementChild(bool before);

    ldomNode* detachChildAt(int index);
    void moveChildrenTo(ldomNode* destination, int first, int last); // to its end; it is persistent afterwards
    // Replaces the child list at one stroke. The caller destroys what it left out and sets the parent of what it moved.
    void setChildIndexes(std::span<const uint32_t> nodeIndexes);
    void deleteChildRange(int first, int last);
    void removeLastChild();
    void destroySubtree(); // the parent must no longer list the node
    void destroyNodeData();

    // -- render box (tree/render_box.cpp) -----------------------------------------------------------------------------

    void readRenderBox(ldomRenderBox& box) const;
    void writeRenderBox(const ldomRenderBox& box);
    void resetRenderBox();
    void resetRenderBoxesRecursive();
    void computeAbsoluteRect(Rect& rect, bool inner = false) const;

    // -- style and font (tree/node_style.cpp) -------------------------------------------------------------------------

    // The pointers cost no counting and are good until the element is styled anew; the handles keep their object.
    const StyleRecord* style() const;
    LVFont* font() const;
    LVCountedRef<StyleRecord> computedStyle() const;
    LVGuardedRef<LVFont> fontRef() const;
    void setFont(LVGuardedRef<LVFont> font);
    void initStyleFromParent();
    bool hasFloatStyle() const;
    bool isActiveFloatBox() const;
    bool isInHiddenSubtree() const;

    // -- defined in dom/object_stream.cpp and dom/node_image.cpp ------------------------------------------------------

    LVCountedRef<LVStream> openBase64Stream();
    LVCountedRef<LVStream> openImageStream();
    LVRef<LVImageSource> openImageSource();

    // -- defined in dom/page/hit_test.cpp -----------------------------------------------------------------------------

    ldomNode* elementAtPoint(Point point, PointDirection direction = {}, bool strictBounds = false);
    ldomNode* finalBlockAtPoint(Point point);

    // -- defined in style/: css/content_property, node_styles, document_styles ----------------------------------------

    String32 getContentPropertyText() const;
    void assignStyle(LVCountedRef<StyleRecord> record);
    bool lookupStyleAndFont();
    bool applyNodeStylesheet();
    void restyleSubtree(LVDocViewCallback* callback);
    void initNodeStylesRecursive(LVDocViewCallback* callback, int& lastPercent);

    // -- defined in render/text/: list_marker, final_block ------------------------------------------------------------

    bool buildListMarkerText(int& counter, String32& text, int& width);
    int formatFinalBlock(LVRef<FormattedText>& text, ldomRenderBoxAccess& box, int width,
                         FloatIntrusion* floats = nullptr);
    int sumVerticalFrameSpace();

    // -- defined in style/boxes/ --------------------------------------------------------------------------------------

    void chooseRenderingMethod();
    void chooseRenderingMethod(bool isParentHidden); // for who knows: finding out takes the way to the root
    void chooseRenderingMethodsRecursive(bool isParentHidden = false); // of a restyled subtree, children first
    void autoboxChildren(int first, int last, bool handleFloats);
    ldomNode* wrapChildRange(int first, int last, uint16_t elementId);
    bool removeWhitespaceAroundFloats(bool floatsAllowed);
    bool isInlineBoxAroundBlock(bool skipBoxCheck = false) const;
    bool isInlineBoxWrapper() const;

private:
    friend class tinyNodeCollection;

    static constexpr uint32_t kRegistryBits = 4;
    static constexpr uint32_t kRegistryMask = kMaxDocuments - 1;

    void setHandle(uint32_t dataIndex, int registryIndex)
    {
        _handle = dataIndex << kRegistryBits | (uint32_t(registryIndex) & kRegistryMask);
    }
    void setKind(NodeKind kind) { _handle = (_handle & ~0xF0u) | uint32_t(kind) << kRegistryBits; }

    // Stored records, and the spans into them, are good until another node is touched.
    ldomMutableElement& heapElement() const;
    ldomMutableText& heapText() const;
    ldomDataStorageManager& storage() const;
    ldomStoredElement& storedElement() const;
    std::span<const uint32_t> children() const;
    std::span<ldomAttributeEntry> attributes() const;
    ldomAttributeEntry* findAttribute(uint16_t namespaceId, uint16_t attributeId) const;

    ldomMutableElement* editableElement();
    void insertChildIndex(int index, uint32_t nodeIndex);
    ldomNode* insertChildUtf8(int index, std::string_view text);
    ldomNode* insertEmptyText(int index, size_t length, Char8*& bytes);
    void makeTextMutable(const String8& text);
    void makeElementMutable();
    uint32_t storeElement() const;
    void releaseHeapRecord();
    void forgetIds();

    uint32_t _handle; // data index << 4 | registry index
    uint32_t _data;   // persistent: storage address; mutable: number of the heap record; free: next free node number
};

bool isTextNodeFilter(const ldomNode* node);
bool isAnyNodeFilter(const ldomNode* node);

// Makes an element inline content, unless it is not displayed.
void inlineRenderMethodVisitor(ldomNode* element);

// What kinds of children an element has. `hasTableParts` is only ever set; floats count apart only with `checkFloats`.
void classifyChildNodes(const ldomNode* element, bool& hasBlocks, bool& hasInline, bool& hasTableParts, bool& hasFloats,
                        bool checkFloats);

template <class Visitor>
void ldomNode::visitElements(Visitor&& visit)
{
    if (isElement())
        visitElementsUnchecked(visit);
}

template <class Visitor>
void ldomNode::visitElementsUnchecked(Visitor&& visit)
{
    visitMatchingElements(visit, [](const ldomNode*) { return true; });
}

template <class Visitor>
void ldomNode::visitElementsPostOrder(Visitor&& visit)
{
    if (!isElement())
        return;
    for (int i = 0; ldomNode* child = childAt(i); ++i)
        child->visitElementsPostOrder(visit);
    visit(this);
}

template <class Visitor, class Predicate>
void ldomNode::visitMatchingElements(Visitor&& visit, Predicate&& accepts)
{
    if (!isElement() || !accepts(this))
        return;
    visit(this);
    for (int i = 0; ldomNode* child = childAt(i); ++i)
        child->visitMatchingElements(visit, accepts);
}

template <class Visitor>
void ldomNode::visitNodes(Visitor&& visit)
{
    visit(this);
    for (int i = 0; ldomNode* child = childAt(i); ++i)
        child->visitNodes(visit);
}
