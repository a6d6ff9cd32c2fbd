/*
 * Gathers what the layout of one block needs to know about its element: direction, language,
 * edges, and its place among floats and shrinking boxes. The constructor takes the inherited
 * values from the current frame of the flow and lets the element's attributes and style override
 * them. The methods answer later questions from these fields, such as whether text fits the width,
 * how much room a list marker takes, and how the top inset may break across pages.
 */
#include "render/block/block_element.h"

#include "dom/document.h"
#include "graphics/fonts/font.h"
#include "render/block/block_flow.h"
#include "render/block/formatted_line_rules.h"
#include "render/block/intrinsic_widths.h"
#include "render/block/layout_direction.h"
#include "render/text/list_item_marker.h"
#include "render/text/narrowest_line.h"
#include "style/block_rendering_flags.h"
#include "style/boxes/wrapper_boxes.h"
#include "style/language/text_language.h"

namespace {

LineDirection directionOf(const ldomNode* element, const StyleRecord& style, LineDirection direction)
{
    if (element->hasAttribute(AttributeId::dir)) {
        String32 dir = element->attributeValue(AttributeId::dir);
        dir.toLowerCase();
        if (dir == U"rtl")
            direction = LineDirection::Rtl;
        else if (dir == U"ltr")
            direction = LineDirection::Ltr;
        else if (dir == U"auto")
            direction = LineDirection::Unset;
    }
    // The style has its say last, over a direction already settled by the attribute. An attribute
    // with another value, such as "up", leaves the inherited direction, while "auto" unsets it.
    return applyStyleDirection(style.direction, direction);
}

uint32_t languageNodeOf(const ldomNode* element, uint32_t inherited)
{
    // Hands down the index of the node that carries the language, not the language itself. An
    // empty attribute counts as none.
    return element->attributeValue(AttributeId::lang).isEmpty() ? inherited : element->nodeIndex();
}

bool isLaidOutAsFloat(const ldomNode* node, uint32_t flags)
{
    return (flags & BRF_FLOAT_BOXES) && node->isActiveFloatBox();
}

bool shrinksToContent(const ldomNode* node, uint32_t flags)
{
    // The constructor also asks this of the parent, which may be null.
    if (!node || !isBoxElementId(node->nameId()))
        return false;
    return isLaidOutAsFloat(node, flags) || holdsInlineBlock(node);
}

bool isTopOfFlow(const BlockFlowState& flow, const ldomNode* element, uint32_t flags)
{
    // Level 0 is a top and levels from 2 on are not. At level 1 it depends on the parent, which
    // must then exist: a float box or an inline box wrapper makes its child the top.
    if (flow.level() != 1)
        return flow.level() == 0;
    const ldomNode* root = element->parentNode();
    return isLaidOutAsFloat(root, flags) || root->isInlineBoxWrapper();
}

BoxEdges allowedMargins(BoxEdges margins, uint32_t flags)
{
    // Without the flag a left margin of -12 becomes 0 and one of 12 stays. Sides and top with
    // bottom are allowed separately.
    if (!(flags & BRF_NEGATIVE_SIDE_MARGINS)) {
        margins.left = std::max(margins.left, 0);
        margins.right = std::max(margins.right, 0);
    }
    if (!(flags & BRF_NEGATIVE_TOP_BOTTOM_MARGINS)) {
        margins.top = std::max(margins.top, 0);
        margins.bottom = std::max(margins.bottom, 0);
    }
    return margins;
}

} // namespace

BlockElement::BlockElement(const BlockFlowState& flow, ldomNode* element, int containerWidth, uint32_t flags)
    : node(element), nameId(element->nameId()), style(element->computedStyle()), flags(flags),
      containerWidth(containerWidth), direction(directionOf(element, *style, flow.frame().direction)),
      languageNode(languageNodeOf(element, flow.frame().languageNode)), footnoteId(footnoteIdOf(element, *style)),
      isFloatBox(isLaidOutAsFloat(element, flags)), isShrinkingBox(shrinksToContent(element, flags)),
      fillsShrinkingBox(shrinksToContent(element->parentNode(), flags)), isFlowTop(isTopOfFlow(flow, element, flags)),
      borders(bordersOf(element, *style)), insets(borders + paddingsOf(element, *style, containerWidth)),
      margins(allowedMargins(marginsOf(element, *style, containerWidth), flags)), textRoom(flow.frame().textRoom)
{
}

// Words are measured once at most on the way down to a paragraph: where those of a block fit, so do all inside it, and
// where they don't, a narrow line is too narrow.
bool BlockElement::isTooNarrowForText()
{
    // Compares the width inside the insets and settles the common case without measuring a word.
    if (width - insets.horizontal() >= narrowestLine(node->font()->fontHeight()))
        return false;
    if (textRoom == TextRoom::unmeasured) {
        int widestWord = 0;
        measureIntrinsicWidths(node, widestLine, widestWord, direction, true, flags & ~BRF_CSS_WIDTHS,
                               TextLanguageManager::getConfigForNode(node->document()->nodeByIndex(languageNode)));
        // A word exactly as wide as the block still fits: at a width of 80, a widest word of 80 is
        // enough room and one of 81 is scarce.
        textRoom = width >= widestWord ? TextRoom::enough : TextRoom::scarce;
    }
    return textRoom == TextRoom::scarce;
}

bool BlockElement::hasMarkerOutside() const
{
    return style->display == Display::ListItem && isListMarkerOutside(*style, isRtl());
}

int BlockElement::markerRoom() const
{
    return hasMarkerOutside() ? listItemMarkerWidth(node) : 0;
}

void BlockElement::appendTopInset(BlockFlowState& flow) const
{
    // A footnote body goes on even without an inset, and then appends a padding of 0 that keeps
    // with the next line.
    if (insets.top <= 0 && !isFootnoteBody())
        return;
    // A rule holds nothing to stay with: it may end a page.
    const bool isRule = !isFootnoteBody() && node->renderMethod() == RenderMethod::block && node->childCount() == 0 &&
                        heightWish.value_or(0) <= insets.vertical();
    // An empty block with borders of 1 above and below and no wished height is a rule, since 0 <=
    // 2, and a page may break after it. With a wished height of 50 it is not, and its top stays
    // with what follows.
    flow.appendPadding(std::max(insets.top, 0), isRule ? LINE_BREAK_AUTO : LINE_KEEP_WITH_NEXT);
}
