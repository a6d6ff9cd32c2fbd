/*
 * Turns a style's margins, paddings and borders into pixels for the four sides of a box, each
 * clamped to the box range.
 */
#include "render/block/box_edges.h"

#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

// The one base serves all four sides, top and bottom included.
BoxEdges edgesOf(ldomNode* element, const std::array<StyleLength, 4>& lengths, int base)
{
    const auto pixels = [&](BoxSide side) {
        // A value of 0 gives 0 in whatever unit, without a conversion.
        return lengths[side].value ? clampToBoxRange(lengthToPixels(element, lengths[side], base)) : 0;
    };
    return {pixels(kSideLeft), pixels(kSideRight), pixels(kSideTop), pixels(kSideBottom)};
}

} // namespace

BoxEdges marginsOf(ldomNode* element, const StyleRecord& style, int base)
{
    return edgesOf(element, style.margin, base);
}

BoxEdges paddingsOf(ldomNode* element, const StyleRecord& style, int base)
{
    return edgesOf(element, style.padding, base);
}

BoxEdges bordersOf(ldomNode* element, const StyleRecord& style)
{
    const auto pixels = [&](BorderSide side) { return clampToBoxRange(getBorderWidth(element, style, side)); };
    // Positional: the order must match the fields of BoxEdges.
    return {pixels(kBorderLeft), pixels(kBorderRight), pixels(kBorderTop), pixels(kBorderBottom)};
}

BoxEdges insetsOf(ldomNode* element, const StyleRecord& style, int base)
{
    // A border of 2 and a padding of 10 give 12.
    return bordersOf(element, style) + paddingsOf(element, style, base);
}
