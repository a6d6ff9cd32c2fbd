/*
 * Finds the page-break value that applies to a node by walking up its ancestors, and translates it
 * for the page splitter. The three getters differ in how far they climb: through parents that
 * begin with the element, through parents that end with it, or through all ancestors.
 * getPageBreakBefore also changes the styles it reads, so asking twice can give two answers, and
 * legacyBreakBeforeRule makes use of that.
 */
#include "render/page_break_rules.h"

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "render/pages/page_split_context.h"
#include "style/node_style.h"
#include "style/render_method.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

constexpr int kMaxTinyBlockHeight = 5;

ldomNode* nearestElement(ldomNode* node)
{
    return node->isText() ? node->parentNode() : node;
}

// The parent, when its content begins with the element.
ldomNode* parentBegunBy(ldomNode* element)
{
    ldomNode* parent = element->parentNode();
    return parent && isFirstContentChild(parent, element) ? parent : nullptr;
}

ldomNode* parentEndedBy(ldomNode* element)
{
    // Stricter than at the beginning: even an empty node behind the element ends the climb.
    ldomNode* parent = element->parentNode();
    return parent && parent->lastChildNode() == element ? parent : nullptr;
}

// Lengths in em are those of `measured`, also for the elements around it.
int topSpaceOf(ldomNode* element, ldomNode* measured, int baseWidth)
{
    const StyleRecord* style = element->style();
    if (!style)
        return 0;
    return lengthToPixels(measured, style->margin[kSideTop], baseWidth) +
           lengthToPixels(measured, style->padding[kSideTop], baseWidth) + getBorderWidth(element, *style, kBorderTop);
}

} // namespace

PageBreak getPageBreakBefore(ldomNode* node)
{
    for (ldomNode* element = nearestElement(node); element && element->style(); element = parentBegunBy(element)) {
        const PageBreak value = element->style()->pageBreakBefore;
        if (value != PageBreak::Auto) {
            // Only the style that gave the value is cleared. A value further up stays and answers
            // the next call.
            StyleRef usedUp = workingCopyOf(*element->style());
            usedUp->pageBreakBefore = PageBreak::Auto;
            element->assignStyle(std::move(usedUp));
            return value;
        }
    }
    return PageBreak::Auto;
}

PageBreak getPageBreakAfter(ldomNode* node)
{
    for (ldomNode* element = nearestElement(node); element && element->style(); element = parentEndedBy(element)) {
        if (const PageBreak value = element->style()->pageBreakAfter; value != PageBreak::Auto)
            return value;
    }
    return PageBreak::Auto;
}

PageBreak getPageBreakInside(ldomNode* node)
{
    for (ldomNode* element = nearestElement(node); element && element->style(); element = element->parentNode()) {
        if (const PageBreak value = element->style()->pageBreakInside; value != PageBreak::Auto)
            return value;
    }
    return PageBreak::Auto;
}

int pageBreakRuleOf(PageBreak value)
{
    // Relies on the order of the enum: Always and whatever follows it force a break.
    if (value >= PageBreak::Always)
        return LINE_BREAK_ALWAYS;
    return value == PageBreak::Avoid ? LINE_BREAK_AVOID : LINE_BREAK_AUTO;
}

bool isFirstContentChild(ldomNode* parent, ldomNode* child)
{
    for (int i = 0; ldomNode* sibling = parent->childAt(i); ++i) {
        if (sibling == child)
            break;
        // Blocks up to kMaxTinyBlockHeight are passed over, and so are siblings with other render
        // methods. The heights are read from the render boxes, so the siblings before the child
        // must be laid out already.
        const RenderMethod method = sibling->renderMethod();
        if ((method == RenderMethod::block || method == RenderMethod::final) &&
            ldomRenderBoxAccess(sibling).getHeight() > kMaxTinyBlockHeight)
            return false;
    }
    return true;
}

int legacyBreakBeforeRule(ldomNode* node, int baseWidth)
{
    // This call uses up the first value, which the second call below depends on.
    const int rule = pageBreakRuleOf(getPageBreakBefore(node));
    if (rule != LINE_BREAK_ALWAYS)
        return rule;

    // Space that enclosing blocks put above the node belongs on the new page with it: the break is theirs then.
    int64_t spaceOfAncestors = 0;
    for (ldomNode* ancestor = parentBegunBy(node); ancestor; ancestor = parentBegunBy(ancestor))
        spaceOfAncestors += topSpaceOf(ancestor, node, baseWidth);
    // Negative margins can bring the sum to zero or below; then the break stays here and no second
    // value is used up. With space above, it stays only if another Always is found: one on the
    // node and one on its parent break here, a single one gives LINE_BREAK_AUTO.
    const bool breaksHere = spaceOfAncestors <= 0 || getPageBreakBefore(node) == PageBreak::Always;
    return breaksHere ? LINE_BREAK_ALWAYS : LINE_BREAK_AUTO;
}
