/*
 * Gives each visible block its render box and passes its vertical content through a BlockFlowState
 * to the page context. An entry point picks the legacy or the enhanced path by flag; the enhanced
 * one recurses from layoutBlockEnhanced through layoutContainer and layoutChildren. The order for
 * a block is fixed: size, top margin and box position, content by render method, then bottom
 * margin. Heights are known only after the content, so boxes are completed on the way back up. A
 * float runs through a pass of its own before the flow places it.
 */
#include "render/block/block_layout.h"

#include <algorithm>

#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "render/block/block_element.h"
#include "render/block/block_flow.h"
#include "render/block/block_width.h"
#include "render/block/final_block_layout.h"
#include "render/block/formatted_line_rules.h"
#include "render/block/layout_errors.h"
#include "render/block/legacy_layout.h"
#include "render/block/list_item_layout.h"
#include "render/block/stacked_children.h"
#include "render/page_break_rules.h"
#include "render/table/table_layout.h"
#include "style/block_rendering_flags.h"
#include "style/render_method.h"

namespace {

// -- blocks of blocks -------------------------------------------------------------------------------------------------

// How far the glyphs of the content may hang out: never over a border, or off a background.
std::optional<int> overflowLimit(const BlockElement& element, int inset, int border)
{
    // With an inset of 10 and a border of 2 the limit is 8: glyphs may use the padding but stop at
    // the border. Without border or background this element sets no limit.
    if (border > 0 || element.hasBackground())
        return inset - border;
    return std::nullopt;
}

void layoutFloat(BlockFlowState& flow, ldomNode* floatBox, int x, int width)
{
    // The float's lines go to a context of their own, so they are not reported as lines of the
    // page. Only the link ids are carried over at the end.
    PageSplitContext measuring(nullptr, flow.pageContext().pageHeight(), 0, false);
    layoutBlockElement(measuring, floatBox, {.x = x, .width = width, .direction = flow.frame().direction});

    // The float box wraps the real element: clear is read from that content, the side from the box
    // itself.
    const ldomNode* content = floatBox->childElementAt(0);
    const Clear clear = content ? content->style()->clear : Clear::None;
    flow.placeFloat(floatBox, clear, floatBox->style()->floatSide == FloatSide::Right);
    flow.pageContext().addLinks(measuring.linkIds());
}

// A new page begins below all floats.
Clear clearanceOf(const StyleRecord& style)
{
    return pageBreakRuleOf(style.pageBreakBefore) == LINE_BREAK_ALWAYS ? Clear::Both : style.clear;
}

void layoutChildren(BlockFlowState& flow, const BlockElement& element, int x, int width)
{
    // Each new float is compared with those beside it. A book whose words are floats begins a new row after so many.
    constexpr size_t kMaxFloats = 2048;
    for (int i = 0; ldomNode* child = element.node->childAt(i); ++i) {
        if (!isElementAmongBlocks(child) || child->renderMethod() == RenderMethod::invisible)
            continue;
        // Tested before each child and with "more than": at 2048 one more float still gets in, at
        // 2049 the next visible child clears them.
        if (flow.floats().size() > kMaxFloats)
            flow.clearFloats(Clear::Both);
        if (child->isActiveFloatBox()) {
            layoutFloat(flow, child, x, width);
            continue;
        }
        // Clearing must come before the child's layout, which takes the box's y from the flow.
        // Floats never get here; placeFloat receives their clear instead.
        if (const Clear clear = clearanceOf(*child->style()); clear > Clear::None)
            flow.clearFloats(clear);
        layoutBlockEnhanced(flow, child, x, width, element.flags);
    }
}

void growToMarker(BlockFlowState& flow, const BlockElement& item)
{
    // A marker 20 high beside content of 14 adds 6. For an item without content the whole marker
    // height is added, and avoidBefore stays off because nothing stands above it.
    const int contentHeight = flow.yInLevel();
    const int missing = listItemMarkerHeight(item.node, item.width, item.direction) - contentHeight;
    if (missing > 0)
        flow.addVerticalSpace(missing, {.avoidBefore = contentHeight > 0, .keepTogether = true});
}

void layoutContent(BlockFlowState& flow, const BlockElement& element, int x, int width)
{
    const bool isListItem = element.style->display == Display::ListItem;
    // Must happen before layoutChildren, because the paragraph that receives the marker is laid
    // out there.
    if (isListItem && !element.hasMarkerOutside())
        handMarkerToFirstParagraph(element.node);

    // Lives to the end of the function, so it spans the children and the space added for the
    // marker.
    const FootnoteScope footnote(flow.pageContext(), element.footnoteId);
    layoutChildren(flow, element, x, width);
    if (isListItem)
        growToMarker(flow, element);
}

void growToHeightWish(BlockFlowState& flow, const BlockElement& element)
{
    // The bottom inset is subtracted because layoutContainer adds it later: a wish of 100 at y 60
    // with an inset of 10 lacks 30, of which at most marginCap is added. The wish itself is tested
    // too, since a negative inset could make the difference positive without one.
    const int missing = element.heightWish.value_or(0) - flow.yInLevel() - element.insets.bottom;
    if (element.heightWish && missing > 0) {
        flow.addVerticalSpace(std::min(missing, flow.marginCap()),
                              {.keepTogether = element.nameId == ElementId::emptyLine,
                               .endsWithPage = flow.yInLevel() > element.insets.top});
    }
}

// The margin below the last child is left to collapse with the block's own, unless something stands between them.
void settleMarginsOfContent(BlockFlowState& flow, const BlockElement& element)
{
    // A bottom inset separates the two margins, so the child's is placed now, before
    // layoutContainer appends the padding. The level must still be open here, as yInLevel is read
    // below.
    if (element.insets.bottom > 0)
        flow.applyPendingMargin(LINE_BREAK_AVOID);
    else if (element.isFlowTop)
        flow.applyLastMargin();
    else if (element.hasFlag(BRF_FLOATS_OUTLIVE_BLOCK) && !flow.floats().empty() && flow.yInLevel() == 0)
        flow.suppressMargins(); // the block holds only floats: what follows begins level with them
}

void layoutContainer(BlockFlowState& flow, const BlockElement& element)
{
    const BoxEdges& insets = element.insets;
    const int markerRoom = element.markerRoom();
    // The marker takes its room at the start of the lines. With a width of 300, insets of 10 and
    // marker room of 20, content is 260 wide and starts at 30, or at 10 in right-to-left text.
    const int contentX = insets.left + (element.isRtl() ? 0 : markerRoom);
    const int contentWidth = element.width - markerRoom - insets.horizontal();

    // The level's x counts from the enclosing level and so includes the left margin; the
    // children's x counts from this box and does not.
    flow.enterLevel({.x = element.margins.left + contentX,
                     .width = contentWidth,
                     .leftOverflow = overflowLimit(element, insets.left, element.borders.left),
                     .rightOverflow = overflowLimit(element, insets.right, element.borders.right),
                     .avoidInside = element.avoidsBreakInside(),
                     .direction = element.direction,
                     .languageNode = element.languageNode,
                     .textRoom = element.textRoom});
    element.appendTopInset(flow);
    layoutContent(flow, element, contentX, contentWidth);
    growToHeightWish(flow, element);
    settleMarginsOfContent(flow, element);
    const BlockFlowState::LevelExtent content = flow.leaveLevel();
    markStackedChildren(*element.node);

    // Appended after the level is left, so content.height lacks it and the sum below adds it. A
    // negative inset counts as 0 in both places.
    if (insets.bottom > 0)
        flow.appendPadding(insets.bottom, LINE_KEEP_WITH_PREVIOUS);
    const int leastHeight = element.isFloatBox ? 1 : 0; // a float without height would not be met by drawing
    const int height = std::max(content.height + std::max(insets.bottom, 0), leastHeight);

    ldomRenderBoxAccess box(element.node);
    box.setHeight(height);
    box.setOverflowTop(content.overflowTop);
    // Counted anew from the bottom of the finished box: content 50 high that overflows by 15, in a
    // box of 60, leaves 5.
    box.setOverflowBottom(content.height + content.overflowBottom - height);
}

// -- tables -----------------------------------------------------------------------------------------------------------

bool isRubyTable(const ldomNode* table)
{
    // The ruby display is two levels up, on the parent of the inline box wrapper.
    const ldomNode* wrapper = table->parentNode();
    return wrapper && wrapper->isInlineBoxWrapper() && wrapper->parentNode()->style()->display == Display::Ruby;
}

// How far to the right a table moves that leaves that much of its width unused.
int shiftOfShrunkTable(const BlockElement& table, int free)
{
    // With 100 free, two auto margins give 50 and a left one alone gives 100. Otherwise the table
    // stays at the start of the line: 0, or 100 in right-to-left text.
    if (table.hasAutoMargin(kSideLeft))
        return table.hasAutoMargin(kSideRight) ? free / 2 : free;
    return table.isRtl() ? free : 0;
}

void layoutTable(BlockFlowState& flow, const BlockElement& element)
{
    flow.beginTable();
    // Read after beginTable, so the box gets the flow's present position, not the one stored by
    // beginBlock.
    ldomRenderBoxAccess(element.node).setY(flow.yInLevel());

    const FootnoteScope footnote(flow.pageContext(), element.footnoteId);
    const TableSize size = renderTable(flow.pageContext(), element.node,
                                       {.top = flow.y(),
                                        .width = element.width,
                                        .minWidth = element.minWidth,
                                        .shrinkToFit = element.mayShrink,
                                        .direction = element.direction,
                                        .keepRowsTogether = element.avoidsBreakInside() || flow.frame().avoidInside,
                                        .enhanced = true,
                                        .rubyTable = isRubyTable(element.node)});
    // The table was given the page context directly, so the flow has to be told the height.
    flow.endTable(size.height);

    ldomRenderBoxAccess box(element.node);
    box.setHeight(size.height);
    // A table that reports no width, or the full one, keeps the box from beginBlock. A shrunk one
    // is shifted from the x set there.
    if (size.width > 0 && size.width < element.width) {
        box.setWidth(size.width);
        box.setX(box.getX() + shiftOfShrunkTable(element, element.width - size.width));
    }
}

// -- every block ------------------------------------------------------------------------------------------------------

// Tells the page context where a fragment of the book begins. True when the element wants pages of its own.
bool beginFragment(PageSplitContext& context, const BlockElement& element)
{
    if (element.nameId != ElementId::DocFragment && element.nameId != ElementId::body)
        return false;
    const bool isNonLinear = element.node->hasAttribute(AttributeId::NonLinear);
    // A DocFragment sets the state either way, but a body only switches it on, so a plain body
    // does not undo what its fragment has set.
    if (isNonLinear || element.nameId == ElementId::DocFragment)
        context.setNonLinear(isNonLinear);
    return isNonLinear && element.node->document()->docFlag(DOC_FLAG_NONLINEAR_PAGEBREAK);
}

void beginBlock(BlockFlowState& flow, const BlockElement& element, int x, int breakBefore)
{
    // At the top of a flow, waiting margins are placed before this one is collected, and this one
    // is placed below before any content comes.
    if (element.isFlowTop)
        flow.applyPendingMargin();
    flow.collectMargin(element.node, element.margins.top, breakBefore, true);

    ldomRenderBoxAccess box(element.node);
    box.addDirection(element.direction);
    box.setX(x + element.margins.left);
    box.setY(flow.yInLevel());
    box.setWidth(element.width);
    box.setHeight(0);
    box.flush(); // placing the margin moves this box
    if (element.isFlowTop)
        flow.applyPendingMargin();
}

// False when the element has no bottom margin.
bool layoutByMethod(BlockFlowState& flow, const BlockElement& element, RenderMethod method)
{
    // Relies on the order of the enum values. Returning false also drops the break rule after the
    // element, while the margin and break before it are already collected.
    if (method >= RenderMethod::table && element.width <= 0 && !element.fillsShrinkingBox) {
        turnIntoPlaceholder(element.node);
        flow.appendLine(kPlaceholderHeight, LINE_KEEP_WITH_BOTH, kPlaceholderHeight);
        return false;
    }

    switch (method) {
    case RenderMethod::final:
        layoutFinalBlockElement(flow, element);
        return true;
    case RenderMethod::inlined:
        // Only an inlineBox is laid out like a block here; the content of other inlined elements
        // is not visited.
        if (element.nameId != ElementId::inlineBox) {
            warnOfDiscardedInline(element.node);
            return false;
        }
        [[fallthrough]];
    case RenderMethod::block:
        layoutContainer(flow, element);
        return true;
    case RenderMethod::table:
        layoutTable(flow, element);
        return true;
    case RenderMethod::killed:
        givePlaceholderSize(element.node);
        flow.appendLine(kPlaceholderHeight, 0, kPlaceholderHeight);
        return false;
    default:
        failOnRenderMethod(element.node);
        return false;
    }
}

} // namespace

void layoutBlockEnhanced(BlockFlowState& flow, ldomNode* node, int x, int width, uint32_t flags)
{
    if (!node)
        return;
    if (node->isText()) {
        failOnTextNode();
        return;
    }
    const RenderMethod method = node->renderMethod();
    if (method == RenderMethod::invisible)
        return;

    BlockElement element(flow, node, width, flags);
    // Must precede beginBlock, since the answer decides the break before the element as well as
    // the one after it.
    const bool standsApart = beginFragment(flow.pageContext(), element);
    const auto breakRule = [=](PageBreak value) { return standsApart ? LINE_BREAK_ALWAYS : pageBreakRuleOf(value); };

    // Must precede beginBlock, which copies the resolved left margin and width into the box.
    resolveBlockSize(flow, element);
    beginBlock(flow, element, x, breakRule(element.style->pageBreakBefore));
    if (!layoutByMethod(flow, element, method))
        return;

    flow.collectMargin(node, element.margins.bottom, breakRule(element.style->pageBreakAfter), false);
    // Nothing follows at the top of a flow that this margin could collapse with, so it is placed
    // at once, except after a table.
    if (element.isFlowTop && method != RenderMethod::table)
        flow.applyLastMargin();
}

int dispatchBlockLayout(PageSplitContext& context, ldomNode* element, const LayoutArea& area, int* baseline,
                        uint32_t flags)
{
    // The legacy path gets neither the baseline nor the left overflow, so *baseline keeps the
    // caller's value.
    if (!(flags & BRF_ENHANCED_LAYOUT))
        return layoutBlockLegacy(context, element, area.x, area.y, area.width, area.usableRightOverflow);

    BlockFlowState flow(context, element, area, baseline ? *baseline : BASELINE_NONE, flags);
    layoutBlockEnhanced(flow, element, area.x, area.width, flags);
    if (baseline)
        *baseline = flow.finishBaseline(element);
    return flow.y();
}

int layoutBlockElement(PageSplitContext& context, ldomNode* element, const LayoutArea& area, int* baseline)
{
    // Without an element the y comes back unchanged, so the caller's position does not move.
    if (!element)
        return area.y;
    return dispatchBlockLayout(context, element, area, baseline, element->document()->blockRenderingFlags());
}
