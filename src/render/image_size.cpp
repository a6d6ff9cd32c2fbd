/*
 * Works out how many pixels an image element takes up. The picture's own size is scaled by the
 * render DPI, the style's lengths become one Extent for each direction, and an svg element around
 * the image may supply the width and height. If just one extent is given, the other follows from
 * the picture's shape; otherwise the limits are applied to the size as a whole. A negative extent
 * means "not given" throughout, which keeps it apart from a real 0.
 */
#include "render/image_size.h"

#include <algorithm>

#include "core/text/string_convert.h"
#include "dom/tree/node.h"
#include "graphics/images/image_factory.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

// Negative, so that an unset maximum is never exceeded and an unset minimum raises no size from 0
// up.
constexpr int kNotSet = -1;
constexpr int kPlaceholderSide = 16;

struct Size {
    int width;
    int height;

    // Of the same shape; the size must not be empty.
    int widthFor(int otherHeight) const { return clampPixels(int64_t(width) * otherHeight / height); }
    // The product is taken in 64 bits, as two large sides can overflow an int. A picture of 400 x
    // 300 that is made 200 wide becomes 300 * 200 / 400 = 150 high.
    int heightFor(int otherWidth) const { return clampPixels(int64_t(height) * otherWidth / width); }
};

// What a style says about the width or the height.
struct Extent {
    int given;
    int min;
    int max;

    bool isExceededBy(int value) const { return max >= 0 && value > max; }
    int limited(int value) const { return isExceededBy(value) ? max : value; }
    int raised(int value) const { return std::max(value, min); }
    // The minimum is applied last and so wins over a smaller maximum: 50 with a maximum of 100 and
    // a minimum of 120 gives 120.
    int constrained(int value) const { return raised(limited(value)); }
};

int pixelsOrNotSet(ldomNode* node, StyleLength length, int base)
{
    if (length.isInherit() || length.isUnspecified() || (length.isPercent() && base < 0))
        return kNotSet;
    return lengthToPixels(node, length, base);
}

Extent extentOf(ldomNode* node, StyleLength given, StyleLength min, StyleLength max, int base)
{
    return {pixelsOrNotSet(node, given, base), pixelsOrNotSet(node, min, base), pixelsOrNotSet(node, max, base)};
}

// The `svg` element that holds nothing but this image, as cover pages have it.
ldomNode* svgFrameOf(ldomNode* image)
{
    ldomNode* parent = image->parentThroughBoxes();
    const bool isFrame = image->nameId() == ElementId::image && parent && parent->nameId() == ElementId::svg &&
                         parent->firstChildThroughBoxes(true) == image && parent->lastChildThroughBoxes(true) == image;
    return isFrame ? parent : nullptr;
}

void readSvgExtent(ldomNode* svg, uint16_t attributeId, int base, int& pixels)
{
    const String8 text = string32ToUtf8(svg->attributeValue(attributeId));
    const Char8* cursor = text.data();
    StyleLength length;
    if (!parseStyleLength(cursor, length, {.allowPercent = true}))
        return;
    // A percentage without a base leaves the caller's value alone, just as unreadable text does
    // above.
    if (const int value = pixelsOrNotSet(svg, length, base); value != kNotSet)
        pixels = value;
}

// Takes the box in width and height and shrinks one of them to the picture's shape. The cross
// products compare the shapes without division: for 400 x 300 in a box of 200 x 200, 60000 <=
// 80000, so the width stays and the height becomes 150.
void fitIntoBox(Size natural, int& width, int& height)
{
    if (int64_t(natural.height) * width <= int64_t(natural.width) * height)
        height = natural.heightFor(width);
    else
        width = natural.widthFor(height);
}

// What is not given follows the other extent, and goes on following it when a limit changes that.
Size sizeFromGivenExtent(Size natural, const Extent& width, const Extent& height)
{
    if (width.given < 0) {
        // The height is limited before the width is derived from it: for 400 x 300 with a height
        // of 150 and a maximum of 90, the result is 120 x 90.
        const int finalHeight = height.constrained(height.given);
        return {width.constrained(natural.widthFor(finalHeight)), finalHeight};
    }
    const int finalWidth = width.constrained(width.given);
    // When both extents are given here, at least one of them is 0, since styledSize handles two
    // positive ones itself.
    return {finalWidth, height.constrained(height.given < 0 ? natural.heightFor(finalWidth) : height.given)};
}

Size grownToMinimum(Size natural, const Extent& width, const Extent& height)
{
    if (natural.height < height.min) {
        const int widthAtMinHeight = natural.widthFor(height.min);
        // If the width is still too small at the minimum height, the width decides instead: 40 x
        // 30 with minimums of 100 x 60 would be 80 x 60, so it becomes 100 x 75.
        if (widthAtMinHeight >= width.min)
            return {width.limited(widthAtMinHeight), height.min};
    }
    if (natural.width < width.min)
        return {width.min, height.limited(natural.heightFor(width.min))};
    return natural;
}

// The table of CSS 2.1, section 10.4: the shape is kept as far as the limits allow.
Size sizeWithinLimits(Size natural, const Extent& width, const Extent& height)
{
    const bool tooWide = width.isExceededBy(natural.width);
    const bool tooHigh = height.isExceededBy(natural.height);
    if (!tooWide && !tooHigh)
        return grownToMinimum(natural, width, height);
    // The limit that demands the smaller picture decides. For 800 x 600 within 400 x 200, the
    // height limit allows a width of 266, so the result is 266 x 200; within 400 x 500 it would
    // allow 666, so the width limit gives 400 x 300.
    if (tooHigh && (!tooWide || natural.widthFor(height.max) < width.max))
        return {width.raised(natural.widthFor(height.max)), height.max};
    return {width.max, height.raised(natural.heightFor(width.max))};
}

Size styledSize(ldomNode* node, Size natural, int maxWidth, int maxHeight)
{
    const StyleRecord& style = *node->style();
    Extent width = extentOf(node, style.width, style.minWidth, style.maxWidth, maxWidth);
    Extent height = extentOf(node, style.height, style.minHeight, style.maxHeight, maxHeight);

    // The svg element is asked only if the image has no width of its own; what it states then
    // replaces the image's height as well.
    if (ldomNode* svg = width.given < 0 ? svgFrameOf(node) : nullptr) {
        readSvgExtent(svg, AttributeId::width, maxWidth, width.given);
        readSvgExtent(svg, AttributeId::height, maxHeight, height.given);
        if (width.given > 0 && height.given > 0)
            fitIntoBox(natural, width.given, height.given);
    }

    if (width.given > 0 && height.given > 0) // the limits keep the shape that is asked for
        natural = {width.given, height.given};
    else if (width.given >= 0 || height.given >= 0)
        return sizeFromGivenExtent(natural, width, height);
    return sizeWithinLimits(natural, width, height);
}

} // namespace

bool getStyledImageSize(ldomNode* node, int& width, int& height, int maxWidth, int maxHeight)
{
    if (node->nameId() != ElementId::img && node->nameId() != ElementId::image)
        return false;

    const ImageSourceRef source = node->openImageSource();
    Size natural{kPlaceholderSide, kPlaceholderSide};
    if (source)
        natural = {source->imageWidth(), source->imageHeight()};
    if (natural.width < 0 || natural.height < 0)
        return false;
    natural = {applyRenderDpi(natural.width), applyRenderDpi(natural.height)};

    // Tested after scaling, because styledSize divides by both sides. An empty picture gets 0 x 0
    // and still counts as a success.
    const bool isEmpty = natural.width == 0 || natural.height == 0;
    Size size = isEmpty ? Size{0, 0} : styledSize(node, natural, maxWidth, maxHeight);
    if (!source || isDummyImageSource(*source)) // an empty frame needs none of the room that is kept for its picture
        size = {std::min(size.width, natural.width), std::min(size.height, natural.height)};
    width = size.width;
    height = size.height;
    return true;
}
