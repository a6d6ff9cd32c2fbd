/*
 * Puts a floatBox around a floating element and an inlineBox around an inline-block, and keeps
 * such a box in step with its child. boxFloat() and boxInlineBlock() make the box once and give it
 * a style and a method. On a later pass followWrappedChild() derives both anew from the one child,
 * whose own method has to be chosen by then. The queries at the end tell whether an inlineBox
 * holds something that stands in the line, or a block.
 */
#include "style/boxes/wrapper_boxes.h"

#include "core/log.h"
#include "dom/document.h"
#include "style/block_rendering_flags.h"
#include "style/node_style.h"
#include "style/style_record.h"

namespace {

// The only child, when that is an element with a style.
struct WrappedChild {
    const ldomNode* node = nullptr;
    const StyleRecord* style = nullptr;
};

WrappedChild wrappedChildOf(const ldomNode* box)
{
    const ldomNode* child = box->childCount() == 1 ? box->childAt(0) : nullptr;
    const StyleRecord* style = child ? child->style() : nullptr;
    return style ? WrappedChild{child, style} : WrappedChild();
}

// The child of an inlineBox that layout is to treat as one.
WrappedChild childOfActiveInlineBox(const ldomNode* node)
{
    if (node->nameId() != ElementId::inlineBox || !node->document()->hasBlockRenderingFlag(BRF_BOX_INLINE_BLOCKS))
        return {};
    return wrappedChildOf(node);
}

// As opposed to a block, which interrupts the lines.
bool standsInLine(const WrappedChild& child, const ldomNode* inlineBox)
{
    // A ruby segment is recognised by its table method and the ruby around its box, as its display
    // need not be an inline-block.
    return isInlineBlock(child.style->display) ||
           (child.node->renderMethod() == RenderMethod::table && displayOf(inlineBox->parentNode()) == Display::Ruby);
}

Display outerDisplayOf(Display display)
{
    return display < Display::Block ? Display::Inline : display == Display::None ? Display::None : Display::Block;
}

void restyleBox(ldomNode* box, void (*takeRole)(StyleRecord&, const ldomNode*))
{
    StyleRef style = workingCopyOf(*box->style());
    takeRole(*style, box);
    box->assignStyle(std::move(style));
}

RenderMethod methodOfFloatBox(const ldomNode* child)
{
    const RenderMethod method = child->renderMethod();
    return method == RenderMethod::inlined || method == RenderMethod::invisible ? method : RenderMethod::block;
}

RenderMethod methodOfInlineBox(Display display)
{
    if (display == Display::None)
        return RenderMethod::invisible;
    return display == Display::Inline ? RenderMethod::inlined : RenderMethod::block;
}

// The box to put around the element; null when it has one, or needs none as the root.
ldomNode* newBoxAround(ldomNode* element, uint16_t boxId)
{
    const ldomNode* parent = element->parentNode();
    // Null also for an element that is such a box itself, so repeated passes add no second one.
    return parent && parent->nameId() != boxId && element->nameId() != boxId ? wrapElement(element, boxId) : nullptr;
}

} // namespace

bool isImageElement(const ldomNode* node)
{
    const ElementDefaultProps* defaults = node->elementDefaults();
    return defaults && defaults->isObject;
}

Display displayOf(const ldomNode* node)
{
    const StyleRecord* style = node ? node->style() : nullptr;
    return style ? style->display : Display::Inherit;
}

ldomNode* wrapElement(ldomNode* element, uint16_t boxId)
{
    ldomNode* parent = element->parentNode();
    const int position = element->indexInParent();
    // The new box pushes the element on by one: for an element at 2 the box is at 2 and the
    // element at 3, where it is detached. The parent's child count ends as it was. The box has no
    // style until the caller sees to that.
    ldomNode* box = parent->addChildElement(position, NamespaceId::none, boxId);
    parent->detachChildAt(position + 1);
    box->appendChildIndex(element->nodeIndex());
    element->setParentNode(box);
    return box;
}

void completeBox(ldomNode* box, RenderMethod method)
{
    box->initStyleFromParent();
    box->assignRenderMethod(method);
    box->makePersistent();
}

void boxFloat(ldomNode* element)
{
    if (ldomNode* box = newBoxAround(element, ElementId::floatBox))
        completeBox(box, methodOfFloatBox(element));
}

void boxInlineBlock(ldomNode* element)
{
    if (ldomNode* box = newBoxAround(element, ElementId::inlineBox))
        completeBox(box, RenderMethod::inlined);
}

bool followWrappedChild(ldomNode* box)
{
    const ldomDocument& document = *box->document();
    const uint16_t id = box->nameId();
    const bool isFloatBox = id == ElementId::floatBox && document.hasBlockRenderingFlag(BRF_WRAP_FLOATS);
    const bool isInlineBox = id == ElementId::inlineBox && document.hasBlockRenderingFlag(BRF_BOX_INLINE_BLOCKS);
    // With its flag off a box is treated like other elements: false makes chooseMethodAndBoxes()
    // go by the display.
    if (!isFloatBox && !isInlineBox)
        return false;

    const ldomNode* child = wrappedChildOf(box).node;
    if (!child) {
        ZRLog::writeError("%s with zero or more than one child", isFloatBox ? "floatBox" : "inlineBox");
        return false;
    }
    // The style comes first, since methodOfInlineBox() goes by the display that
    // takeRoleOfInlineBlock() has just set.
    restyleBox(box, isFloatBox ? takeRoleOfFloat : takeRoleOfInlineBlock);
    box->assignRenderMethod(isFloatBox ? methodOfFloatBox(child) : methodOfInlineBox(displayOf(box)));
    return true;
}

void takeRoleOfFloat(StyleRecord& style, const ldomNode* floatBox)
{
    // Layout looks at the child of every box that floats.
    const StyleRecord* child = wrappedChildOf(floatBox).style;
    style.floatSide = child ? child->floatSide : FloatSide::None;
    if (child)
        style.display = outerDisplayOf(child->display);
}

// Without a single styled child the style stays as it was. An inline-block hands its vertical
// alignment to the box, which stands in the line for it. Otherwise the box is inline when it has
// attribute T and a block inside, and else takes the child's outer display.
void takeRoleOfInlineBlock(StyleRecord& style, const ldomNode* inlineBox)
{
    const StyleRecord* child = wrappedChildOf(inlineBox).style;
    if (!child)
        return;
    style.floatSide = FloatSide::None;
    if (isInlineBlock(child->display)) {
        style.display = Display::Inline;
        style.verticalAlign = child->verticalAlign;
    } else {
        style.display = inlineBox->isInlineBoxAroundBlock(true) ? Display::Inline : outerDisplayOf(child->display);
    }
}

bool holdsInlineBlock(const ldomNode* inlineBox)
{
    const WrappedChild child = childOfActiveInlineBox(inlineBox);
    return child.node && standsInLine(child, inlineBox);
}

bool ldomNode::isInlineBoxAroundBlock(bool skipBoxCheck) const
{
    const WrappedChild child = skipBoxCheck ? WrappedChild{childAt(0)} : childOfActiveInlineBox(this);
    // With skipBoxCheck the child comes without its style, which standsInLine() would read, so
    // that flag has to be tested first. The caller must then know that this is an inlineBox with
    // one child.
    if (!child.node || (!skipBoxCheck && standsInLine(child, this)))
        return false;
    const RenderMethod method = child.node->renderMethod(); // layout leaves a placeholder for a block without width
    return hasAttribute(AttributeId::T) && (isBlockLevel(method) || method == RenderMethod::killed);
}

bool ldomNode::isInlineBoxWrapper() const
{
    const WrappedChild child = childOfActiveInlineBox(this);
    // Passing true skips the tests that were made just before on the same child.
    return child.node && (standsInLine(child, this) || isInlineBoxAroundBlock(true));
}
