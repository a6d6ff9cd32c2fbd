// The style and the font of an element, and what follows from them. Storing a style is the matter of style/.
#include "style/node_style.h"
#include "dom/document.h"
#include "style/block_rendering_flags.h"
#include "style/render_method.h"
#include "style/style_tables.h"

namespace {

bool isNotDisplayed(const ldomNode& node)
{
    const StyleRecord* style = node.style();
    return style && style->display == Display::None;
}

} // namespace

// -- the style slots of a document ------------------------------------------------------------------------------------

void tinyNodeCollection::setNodeStyleSlot(uint32_t elementIndex, NodeStyleSlot slot)
{
    if (_styleStorage.writeNodeStyleSlot(elementIndex, slot))
        _nodeStyleHash = 0;
}

void tinyNodeCollection::setStyleIndex(uint32_t elementIndex, uint16_t index)
{
    // A slot holds both indexes, so the present font index is read and written back along with the
    // new style index.
    setNodeStyleSlot(elementIndex, {.fontIndex = fontIndexOf(elementIndex), .styleIndex = index});
}

StyleRef tinyNodeCollection::styleOfElement(uint32_t elementIndex)
{
    return _styleTable->valueAt(styleIndexOf(elementIndex));
}

FontRef tinyNodeCollection::fontOfElement(uint32_t elementIndex)
{
    return _fontTable->valueAt(fontIndexOf(elementIndex));
}

void tinyNodeCollection::zeroAllNodeStyles()
{
    // Slots hold indexes into the two tables, so tables and slots have to be emptied together; a
    // slot left over would point at an entry that is gone.
    _styleTable->clear();
    _fontTable->clear();
    _styleFontMap.clear();
    clearNodeAuxData();
    _styleStorage.clear();
    _nodeStyleHash = 0;
}

// -- a node's style ---------------------------------------------------------------------------------------------------

const StyleRecord* ldomNode::style() const
{
    // The plain pointer holds no reference to the style; computedStyle() hands out a StyleRef for
    // a caller that has to keep it.
    return isElement() ? document()->styleTable().valueAt(document()->styleIndexOf(nodeIndex())).get() : nullptr;
}

LVFont* ldomNode::font() const
{
    return isElement() ? document()->fontTable().valueAt(document()->fontIndexOf(nodeIndex())).get() : nullptr;
}

StyleRef ldomNode::computedStyle() const
{
    return isElement() ? document()->styleOfElement(nodeIndex()) : StyleRef();
}

FontRef ldomNode::fontRef() const
{
    return isElement() ? document()->fontOfElement(nodeIndex()) : FontRef();
}

void ldomNode::setFont(FontRef font)
{
    if (isElement())
        document()->setNodeFont(nodeIndex(), std::move(font));
}

void ldomNode::initStyleFromParent()
{
    if (!isElement() || !document()->defaultStyle())
        return;
    const ldomNode* parent = parentNode();
    // Children of the top node start from the document's defaults. Further down the parent's slot
    // is read, which means that parents must get their style before their children.
    if (!parent || parent->isTopNode()) {
        computeNodeStyle(this, document()->defaultStyle(), document()->defaultFont());
        return;
    }
#ifndef NDEBUG
    checkParentLink();
#endif
    const NodeStyleSlot slot = document()->nodeStyleSlot(parent->nodeIndex());
    computeNodeStyle(this, document()->styleTable().valueAt(slot.styleIndex),
                     document()->fontTable().valueAt(slot.fontIndex));
}

bool ldomNode::hasFloatStyle() const
{
    const StyleRecord* record = style();
    return record && record->isFloating();
}

bool ldomNode::isActiveFloatBox() const
{
    return document()->hasBlockRenderingFlag(BRF_FLOAT_BOXES) && nameId() == ElementId::floatBox && hasFloatStyle();
}

bool ldomNode::isInHiddenSubtree() const
{
    // A node is tested only if it has a parent, so the display of the topmost node is not looked
    // at, and a node without a parent counts as not hidden.
    for (const ldomNode* node = this; const ldomNode* parent = node->parentNode(); node = parent) {
        if (isNotDisplayed(*node))
            return true;
    }
    return false;
}

void inlineRenderMethodVisitor(ldomNode* element)
{
    // From kDomVersionHtmlBlocks on, an element with Display::None keeps the render method it has;
    // under an older requested version it becomes inlined like the others.
    if (!isNotDisplayed(*element) || element->document()->requestedDomVersion() < kDomVersionHtmlBlocks)
        element->assignRenderMethod(RenderMethod::inlined);
}

// Puts each child into the first class that fits. hasTableParts is set here but not cleared, so
// the caller has to clear it beforehand, while the other three start afresh. A text, a floating
// element and a visible block give hasInline, hasFloats and hasBlocks if checkFloats is on; if it
// is off, the floating one is classed by its render method.
void classifyChildNodes(const ldomNode* element, bool& hasBlocks, bool& hasInline, bool& hasTableParts, bool& hasFloats,
                        bool checkFloats)
{
    hasBlocks = hasFloats = false;
    hasInline = element->nameId() == ElementId::pseudoElem;
    if (hasInline)
        return;
    for (int i = 0; const ldomNode* child = element->childAt(i); ++i) {
        if (!child->isElement()) {
            hasInline = true;
            continue;
        }
        const StyleRecord* style = child->style();
        const Display display = style ? style->display : Display::Inherit;
        const RenderMethod method = child->renderMethod();
        if (checkFloats && style && style->isFloating()) {
            hasFloats = true;
        } else if (method == RenderMethod::invisible || display == Display::None) {
            continue;
        } else if (method == RenderMethod::inlined) {
            hasInline = true;
        } else {
            hasBlocks = true;
            hasTableParts |= method > RenderMethod::table || isTablePart(display);
        }
    }
}
