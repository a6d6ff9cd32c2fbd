// The choice of an element's rendering method from its display and its children's methods, with the repairs of the tree
// that layout needs. Boxes stay in the tree once they are inserted; a later pass recognises them and adds no more.
#include "dom/document.h"
#include "render/mathml/math_building.h"
#include "style/block_rendering_flags.h"
#include "style/boxes/autoboxing.h"
#include "style/boxes/ruby_boxes.h"
#include "style/boxes/table_methods.h"
#include "style/boxes/wrapper_boxes.h"
#include "style/style_record.h"

namespace {

void chooseMethodByDisplay(ldomNode* element, Display display)
{
    const bool completesTables = element->document()->hasBlockRenderingFlag(BRF_COMPLETE_TABLES);
    const uint16_t id = element->nameId();
    if (display == Display::Ruby || (display == Display::Inline && id == ElementId::rubyBox))
        element->assignRenderMethod(RenderMethod::inlined); // the ruby gives its boxes their methods
    else if (display == Display::RunIn)
        makeSubtreeInline(element);
    else if (display == Display::Inline)
        chooseMethodOfInline(element);
    else if (display == Display::ListItemFinal)
        element->assignRenderMethod(RenderMethod::final);
    else if (display == Display::Table ||
             (display == Display::InlineTable && (completesTables || id == ElementId::table)))
        initTableRendMethods(element, TablePart::Table);
    else
        chooseMethodOfBlock(element);
}

void chooseMethodAndBoxes(ldomNode* element, bool isParentHidden)
{
    const ldomDocument& document = *element->document();
    const bool isWrapper = followWrappedChild(element);
    const StyleRecord& style = *element->style();
    const Display display = style.display;
    const bool floats = style.isFloating();
    if (isParentHidden || display == Display::None)
        element->assignRenderMethod(RenderMethod::invisible);
    else if (!isWrapper)
        chooseMethodByDisplay(element, display);

    // Hidden elements get their boxes too: showing them later then changes no path.
    if (display == Display::Ruby && document.hasBlockRenderingFlag(BRF_ENHANCED_LAYOUT))
        boxRuby(element);
    if (floats)
        boxFloat(element);
    else if (isInlineBlock(display) && document.hasBlockRenderingFlag(BRF_BOX_INLINE_BLOCKS))
        boxInlineBlock(element);
}

} // namespace

void ldomNode::chooseRenderingMethod()
{
    const ldomNode* parent = parentNode();
    chooseRenderingMethod(parent && parent->isInHiddenSubtree());
}

void ldomNode::chooseRenderingMethod(bool isParentHidden)
{
    if (!isElement() || !style())
        return;
    if (isTopNode()) {
        // A book whose outermost element is inline would show nothing without a box around that.
        assignRenderMethod(boxInlineRuns(this) ? RenderMethod::block : RenderMethod::final);
    } else {
        chooseMethodAndBoxes(this, isParentHidden);
    }

    if (nameId() == ElementId::math && document()->isBuilding() && renderMethod() != RenderMethod::invisible)
        mathmlMarkElementOnce(this);
    makePersistent();
}

void ldomNode::chooseRenderingMethodsRecursive(bool isParentHidden)
{
    if (!isElement())
        return;
    const bool isHidden = isParentHidden || (!isTopNode() && displayOf(this) == Display::None);
    for (int i = 0; ldomNode* child = childAt(i); ++i)
        child->chooseRenderingMethodsRecursive(isHidden);
    chooseRenderingMethod(isParentHidden);
    resetRenderBox();
}
