#include "render/block/block_width.h"

#include <algorithm>

#include "dom/document.h"
#include "graphics/fonts/font.h"
#include "render/block/block_element.h"
#include "render/block/block_flow.h"
#include "render/block/intrinsic_widths.h"
#include "render/image_size.h"
#include "style/block_rendering_flags.h"
#include "style/boxes/wrapper_boxes.h"
#include "style/language/text_language.h"
#include "style/node_style.h"
#include "style/render_method.h"
#include "style/style_metrics.h"

namespace {

// The part of the container's width that a block is placed in.
struct Room {
    int x;
    int width;
};

void fixPictureSize(StyleRecord& style, int width, int height)
{
    style.width = StyleLength::pixels(width);
    style.height = StyleLength::pixels(height);
    style.minWidth = style.maxWidth = style.minHeight = style.maxHeight = StyleProperties::kNotGiven;
}

// -- floats and inline-blocks -----------------------------------------------------------------------------------------

// The box is about to shrink around this content, whose percentages must go on referring to the box's container.
void fixSizesOfContent(ldomNode* content, int containerWidth, uint32_t flags)
{
    const StyleRef style = workingCopyOf(*content->style());
    const auto fixPercent = [&](StyleLength& length) {
        if (length.isPercent())
            length = StyleLength::pixels(lengthToPixels(content, length, containerWidth));
    };

    std::ranges::for_each(style->padding, fixPercent);
    if (int width, height; getStyledImageSize(content, width, height, containerWidth)) {
        fixPictureSize(*style, width, height);
    } else {
        fixPercent(style->width);
        fixPercent(style->minWidth);
        fixPercent(style->maxWidth);
    }
    for (const BoxSide side : {kSideLeft, kSideRight}) {
        StyleLength& margin = style->margin[side];
        if (!(flags & BRF_WIDER_THAN_CONTAINER) && lengthToPixels(content, margin, containerWidth) < 0)
            margin = StyleProperties::kNoPixels;
    }

    if (static_cast<const StyleProperties&>(*style) != *content->style())
        content->assignStyle(style);
}

int shrinkToFitWidth(const BlockElement& box)
{
    int width = box.insets.horizontal();
    if (ldomNode* content = box.node->childElementAt(0); content && content->style()) {
        fixSizesOfContent(content, box.containerWidth, box.flags);
        int maxWidth = 0;
        int minWidth = 0;
        measureIntrinsicWidths(
            content, maxWidth, minWidth, box.direction, true, box.flags | BRF_CSS_WIDTHS | BRF_SIZES_IN_ANY_UNIT,
            TextLanguageManager::getConfigForNode(box.node->document()->nodeByIndex(box.languageNode)));
        width += maxWidth + marginsOf(content, *content->style(), box.containerWidth).horizontal();
    }
    return std::min(width, box.containerWidth);
}

// -- height -----------------------------------------------------------------------------------------------------------

int heightOfOneLine(const BlockElement& element)
{
    const StyleLength lineHeight = element.style->lineHeight;
    const LVFont& font = *element.node->font();
    const int height = lineHeight.is(LengthKeyword::normal)
                           ? font.fontBaseline()
                           : lengthToPixels(element.node, lineHeight, font.fontSize(), font.fontSize(), true);
    if (lineHeight.unit == StyleLengthUnit::screenPixels)
        return height;
    return clampToBoxRange(int64_t(height) * element.node->document()->interlineScale() / kInterlineScaleUnit);
}

// With borders and paddings. A percentage has nothing to refer to: no container knows its height yet.
std::optional<int> styledHeight(const BlockElement& element, StyleLength length)
{
    if (!element.hasFlag(BRF_CSS_HEIGHTS) || length.isPercent() || !isSizeHonoured(length, element.flags))
        return std::nullopt;
    const int insets = element.hasFlag(BRF_CONTENT_BOX_SIZES) ? element.insets.vertical() : 0;
    return lengthToPixels(element.node, length, 0) + insets;
}

// Rules and empty lines are nothing but their height, so it counts whatever the flags say.
std::optional<int> heightOfSpacer(const BlockElement& element)
{
    const StyleLength height = element.style->height;
    if (height.isUnspecified() && element.nameId == ElementId::emptyLine)
        return heightOfOneLine(element);
    if (height.isUnspecified() || height.isPercent())
        return std::nullopt;
    return lengthToPixels(element.node, height, 0);
}

std::optional<int> heightWishOf(const BlockElement& element)
{
    const bool isSpacer = element.nameId == ElementId::hr || element.nameId == ElementId::emptyLine;
    std::optional<int> height = isSpacer ? heightOfSpacer(element) : styledHeight(element, element.style->height);
    if (const auto limit = styledHeight(element, element.style->maxHeight); limit && height)
        height = std::min(*height, *limit);
    if (const auto limit = styledHeight(element, element.style->minHeight))
        height = std::max(height.value_or(0), *limit);
    return height;
}

// -- width ------------------------------------------------------------------------------------------------------------

// With borders and paddings.
std::optional<int> styledWidth(const BlockElement& element, StyleLength length, uint32_t flags)
{
    if (!(flags & BRF_CSS_WIDTHS) || !isSizeHonoured(length, flags))
        return std::nullopt;
    const bool addsInsets = (flags & BRF_CONTENT_BOX_SIZES) && element.style->display != Display::Table;
    const int insets = addsInsets ? element.insets.horizontal() : 0;
    return clampToBoxRange(lengthToPixels(element.node, length, element.containerWidth) + insets);
}

// True when the style has made the element narrower or wider than its container would.
bool applyStyledWidth(BlockElement& element)
{
    const StyleRecord& style = *element.style;
    std::optional<int> width;
    if (takesWidthFromStyle(element.node)) {
        const uint32_t forRules = element.nameId == ElementId::hr ? BRF_CSS_WIDTHS | BRF_SIZES_IN_ANY_UNIT : 0;
        width = styledWidth(element, style.width, element.flags | forRules);
        element.mayShrink = style.width.isUnspecified() && element.node->renderMethod() == RenderMethod::table;
    }
    if (const auto limit = styledWidth(element, style.maxWidth, element.flags)) {
        if (*limit < width.value_or(element.width))
            width = limit;
    }
    if (const auto limit = styledWidth(element, style.minWidth, element.flags)) {
        element.minWidth = *limit;
        if (*limit > width.value_or(element.width))
            width = limit;
    }
    element.width = width.value_or(element.width);
    return width.has_value();
}

// -- placement --------------------------------------------------------------------------------------------------------

Room roomBetweenFloats(const BlockFlowState& flow, int containerWidth)
{
    int left = 0;
    int right = 0;
    for (const FlowFloatRecord& record : flow.floats()) {
        if (record.rect.top > flow.y() || record.rect.bottom <= flow.y())
            continue;
        if (record.isRight)
            right = std::max(right, flow.frame().right - record.rect.left);
        else
            left = std::max(left, record.rect.right - flow.frame().left);
    }
    return {left, containerWidth - left - right};
}

// Where a block is too wide, the margin at the end of its lines gives way. False when that is not enough.
bool makeMarginsFit(BlockElement& element)
{
    const auto fits = [&] { return element.width + element.margins.horizontal() <= element.containerWidth; };
    if (!fits())
        (element.isRtl() ? element.margins.left : element.margins.right) = 0;
    return fits();
}

// From the left edge of a room in which that much stays free.
int alignedLeftMargin(const BlockElement& element, int free)
{
    const bool isRule = element.nameId == ElementId::hr;
    const bool autoLeft = element.hasAutoMargin(kSideLeft);
    const bool autoRight = element.hasAutoMargin(kSideRight);
    if (!(autoLeft || autoRight) || !(isRule || element.hasFlag(BRF_AUTO_MARGIN_PLACEMENT)))
        return element.isRtl() ? free : element.margins.left;

    int margin = element.margins.left;
    if (autoLeft)
        margin = autoRight ? free / 2 : free - element.margins.right;
    return isRule ? std::max(margin, 0) : margin;
}

// What stands beside the page can't be read: a block that is still too wide starts as far left as it must.
void placeInRoom(BlockElement& element, Room room)
{
    if (makeMarginsFit(element))
        element.margins.left = alignedLeftMargin(element, room.width - element.width);
    else
        element.margins.left = std::min(element.margins.left, std::max(element.containerWidth - element.width, 0));
    element.margins.left += room.x;
}

void sizeByStyle(const BlockFlowState& flow, BlockElement& element)
{
    const bool hasOwnWidth = applyStyledWidth(element);
    if (element.nameId == ElementId::hr && !flow.floats().empty()) {
        // Text flows around floats by itself; a rule would strike through them.
        const Room room = roomBetweenFloats(flow, element.containerWidth);
        if (!hasOwnWidth)
            element.width = room.width;
        placeInRoom(element, room);
    } else if (hasOwnWidth) {
        placeInRoom(element, {0, element.containerWidth});
    }
}

// -- pictures ---------------------------------------------------------------------------------------------------------

// Where the page or the box leaves a picture less room than its style gives it, it still stands between its margins.
TextAlign alignmentBetweenMargins(const BlockElement& picture)
{
    if (!picture.hasAutoMargin(kSideLeft))
        return picture.style->textAlign;
    return picture.hasAutoMargin(kSideRight) ? TextAlign::Center : TextAlign::Right;
}

// A picture that is a block stands on the only line in its box. Its percentages are of the container, not of this box.
void sizePicture(BlockElement& picture)
{
    int width = 0;
    int height = 0;
    getStyledImageSize(picture.node, width, height, picture.containerWidth);
    const StyleRef style = workingCopyOf(*picture.style);
    fixPictureSize(*style, width, height);
    style->textAlign = alignmentBetweenMargins(picture);
    picture.node->assignStyle(style);

    if (!picture.hasFlag(BRF_CSS_WIDTHS) || !isSizeHonoured(picture.style->width, picture.flags))
        return; // a small one may be enlarged
    picture.width = std::min(width + picture.insets.horizontal(), picture.width);
    placeInRoom(picture, {0, picture.containerWidth});
}

// -- text that needs more room ----------------------------------------------------------------------------------------

// A sign in a box that the style has made too small for the reader's letters.
bool growsToItsLine(BlockElement& element)
{
    const int available = element.containerWidth - element.margins.horizontal();
    if (element.width >= available || !element.isTooNarrowForText() || element.widestLine == 0 ||
        element.widestLine > available)
        return false;
    element.width = element.widestLine;
    element.textRoom = TextRoom::enough;
    return true;
}

// Each padding gives its share of what the longest line needs, unless next to nothing would be left of them.
void narrowPaddingToItsLine(BlockElement& element)
{
    const int left = element.insets.left - element.borders.left;
    const int right = element.insets.right - element.borders.right;
    const int missing = std::max(element.widestLine - element.width, 0);
    if (!element.isTooNarrowForText() || element.widestLine == 0 ||
        missing + element.node->font()->fontHeight() > left + right)
        return;
    const int leftShare = int(int64_t(missing) * left / (left + right));
    element.insets.left -= leftShare;
    element.insets.right -= missing - leftShare;
    element.textRoom = TextRoom::enough;
}

// Where words would be torn, the space beside them gives way, that at the end of the lines first; and so does a width
// that the style asks for.
void makeRoomForText(BlockElement& element)
{
    if (element.width == element.containerWidth && element.insets.horizontal() == element.borders.horizontal())
        return; // nothing can
    if (growsToItsLine(element))
        return;

    using Side = int BoxEdges::*;
    const Side start = element.isRtl() ? &BoxEdges::right : &BoxEdges::left;
    const Side end = element.isRtl() ? &BoxEdges::left : &BoxEdges::right;
    for (const Side side : {end, start}) {
        if (!element.isTooNarrowForText())
            return;
        element.margins.*side = 0;
        element.width = element.containerWidth - element.margins.horizontal();
        element.mayShrink = element.node->renderMethod() == RenderMethod::table;
    }
    narrowPaddingToItsLine(element);
    for (const Side side : {end, start}) {
        if (element.isTooNarrowForText())
            element.insets.*side = element.borders.*side;
    }
}

void keepInsideContainer(BlockElement& element)
{
    if (element.width > element.containerWidth) {
        element.width = element.containerWidth;
        element.margins.left = 0;
    }
    element.margins.left = std::min(element.margins.left, element.containerWidth - element.width);
}

void keepInsidePass(const BlockFlowState& flow, BlockElement& element)
{
    element.margins.left = std::max(element.margins.left, -flow.frame().left);
    element.width = std::min(element.width, flow.width() - flow.frame().left - element.margins.left);
}

} // namespace

bool isSizeHonoured(StyleLength size, uint32_t flags)
{
    return size.unit == StyleLengthUnit::screenPixels || (!size.isUnspecified() && (flags & BRF_SIZES_IN_ANY_UNIT));
}

bool takesWidthFromStyle(const ldomNode* element)
{
    return element->style()->display <= Display::Table || isBoxElementId(element->nameId());
}

void resolveBlockSize(const BlockFlowState& flow, BlockElement& element)
{
    element.width = element.containerWidth - element.margins.horizontal();
    if (element.isShrinkingBox) {
        element.width = shrinkToFitWidth(element);
    } else if (isImageElement(element.node)) { // as high as its line
        if (!element.fillsShrinkingBox)
            sizePicture(element);
    } else {
        element.heightWish = heightWishOf(element);
        if (!element.fillsShrinkingBox) {
            sizeByStyle(flow, element);
            makeRoomForText(element);
        }
    }

    if (!element.hasFlag(BRF_WIDER_THAN_CONTAINER))
        keepInsideContainer(element);
    if (!element.hasFlag(BRF_BEYOND_PASS_EDGES))
        keepInsidePass(flow, element);
    element.width = std::max(clampToBoxRange(element.width), 0);
}
