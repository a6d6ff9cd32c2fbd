/*
 * Corrects boxes that layout has already sized and placed, so each entry point must run after
 * that. For a line, it works out the wanted ascent and descent, carries the growth from the
 * operator up through its ancestors to the inline box, and raises the line's needed baseline and
 * height to match. In a table cell the wrapper and the operator take over the cell's inner size,
 * and under or over a base the operator takes a column's width. Both horizontal paths skip an
 * operator already marked with kBoxStretched.
 */
#include "render/mathml/math_stretch.h"

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "graphics/fonts/font.h"
#include "render/block/box_edges.h"
#include "render/drawing/node_drawing.h"
#include "render/mathml/math_element.h"
#include "render/mathml/math_length.h"
#include "render/mathml/math_names.h"
#include "style/render_method.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

// More than a page of any device. Brackets around fractions in brackets would double their height with each level.
constexpr int kMaxStretchedHeight = 2400;

bool stretches(const ldomNode* element, const Char32* direction)
{
    return element->attributeValue(AttributeId::Mtransform) == direction;
}

ldomNode* onlyChildOf(const ldomNode* element)
{
    return element->childCount() == 1 ? element->childAt(0) : nullptr;
}

// A glyph is scaled to fill its box, so the box must not be higher than the glyph is to be.
void trimToInk(ldomNode* mo)
{
    Rect insets;
    if (!measureNodeInk(mo, insets, false))
        return;
    ldomRenderBoxAccess box(mo);
    // The top edge moves down and the baseline, which counts from it, shrinks by as much, so the
    // glyph stays where it was. With insets of 3 and 2, a box 20 high with its baseline at 15
    // becomes 15 high with its baseline at 12.
    box.setInnerBoxY(box.getInnerBoxY() + insets.top);
    box.setBaselineOffset(box.getBaselineOffset() - insets.top);
    box.setHeight(box.getHeight() - insets.top - insets.bottom);
}

// -- to the height of a line ------------------------------------------------------------------------------------------

struct Extent {
    int ascent;
    int descent;

    int height() const { return ascent + descent; }
    // Keeps the ratio of the two parts: 30 above and 10 below, scaled to 100, give 75 and 25. The
    // 64-bit total keeps the products from overflowing, and an extent without height has no ratio
    // to keep.
    Extent scaledTo(int64_t total) const
    {
        return height() > 0 ? Extent{int(ascent * total / height()), int(descent * total / height())} : *this;
    }
};

// The total includes `up`, so what is added below the baseline is the difference.
struct Growth {
    int up;    // of the ascent
    int total; // of the height
};

ldomNode* stretchyOperatorIn(const ldomNode* inlineBox)
{
    ldomNode* content = inlineBox->isInlineBoxWrapper() ? onlyChildOf(inlineBox) : nullptr;
    if (!content || !stretches(content, kStretchVertically))
        return nullptr;
    if (content->nameId() != ElementId::mo && content->attributeValue(AttributeId::Memb) != kEmbellishedTop)
        return nullptr;
    ldomNode* mo = mathmlCoreOperator(content);
    return mo && stretches(mo, kStretchVertically) ? mo : nullptr;
}

// Percentages and em both count from the operator's own font size: at 20 pixels, 200% is 40.
// Without a usable length or a font there is no limit.
std::optional<int> sizeLimitOf(ldomNode* mo, uint16_t attributeId)
{
    const std::optional<StyleLength> limit = mathLengthOf(mo, attributeId, {.allowPercent = true});
    if (!limit || !mo->font())
        return std::nullopt;
    const int em = mo->font()->fontSize();
    return std::min<int>(lengthToPixels(mo, *limit, em, em), INT16_MAX); // a box has 16 bits for its baseline
}

Extent targetExtent(ldomNode* mo, const ldomNode* row, Extent line)
{
    Extent target = line;
    if (mo->hasAttribute(AttributeId::Msymmetric)) {
        // Both sides of the axis get the larger of the two distances. With the axis at 5, a line
        // of 30 above and 10 below gives a half of 25, hence 30 above and 20 below the baseline.
        const int axis = mathMetricOf(row, MathAxisHeight);
        const int half = std::max(line.ascent - axis, line.descent + axis);
        target = {half + axis, half - axis};
    }
    // The order decides conflicts: maxsize comes after minsize and wins over it, and the page
    // limit wins over both.
    if (const auto least = sizeLimitOf(mo, AttributeId::minsize); least && target.height() < *least)
        target = target.scaledTo(*least);
    if (const auto most = sizeLimitOf(mo, AttributeId::maxsize); most && target.height() > *most)
        target = target.scaledTo(*most);
    return target.height() > kMaxStretchedHeight ? target.scaledTo(kMaxStretchedHeight) : target;
}

// An operator never shrinks.
Growth growthTo(const ldomNode* mo, Extent target)
{
    // The baseline is read from the box around the operator, the height from the operator itself.
    // Each side is clamped alone: from 20 and 12 to a target of 30 and 10, it grows by 10 above
    // and by nothing below.
    const int ascent = ldomRenderBoxAccess(mo->parentNode()).getBaselineOffset();
    const int descent = ldomRenderBoxAccess(mo).getHeight() - ascent;
    const int up = std::max(target.ascent - ascent, 0);
    return {up, up + std::max(target.descent - descent, 0)};
}

// Top edge and baseline offset change by the same amount in opposite directions, so the baseline
// keeps its place among the neighbours.
void growAroundBaseline(ldomRenderBoxAccess& box, Growth growth)
{
    box.setY(box.getY() - growth.up);
    box.setBaselineOffset(box.getBaselineOffset() + growth.up);
    box.setHeight(box.getHeight() + growth.total);
}

// Grows the wrapper of an operator that is the base of something, and returns the final block in whose line it stands.
ldomNode* growNestedWrapper(ldomNode* wrapper, Growth growth)
{
    ldomNode* block = wrapper->parentNode();
    while (block->renderMethod() != RenderMethod::final && block->parentNode())
        block = block->parentNode();

    ldomRenderBoxAccess box(wrapper);
    const int roomAbove = box.getY();
    const int baseline = box.getBaselineOffset();
    growAroundBaseline(box, growth);
    // The wrapper would now start above its block's content. With room for 4 and a growth of 10,
    // its y is -6 and the block's content moves down by 6, which brings the wrapper's top to where
    // that content began.
    if (roomAbove < growth.up) {
        box.setBaselineOffset(roomAbove + baseline);
        ldomRenderBoxAccess blockBox(block);
        blockBox.setInnerBoxY(blockBox.getInnerBoxY() + growth.up - roomAbove);
    }
    return block;
}

// What stands below a base follows its foot.
void lowerScripts(const ldomNode* element, int distance)
{
    const uint16_t id = element->nameId();
    if (!isMathScriptId(id) || id == ElementId::mover || id == ElementId::msup)
        return;

    const auto next = [](const ldomNode* cell) { return cell->nextSiblingThroughBoxes(true, ElementId::mathBox); };
    const ldomNode* base = element->firstChildThroughBoxes(true, ElementId::mathBox);
    // Cells after the base alternate between below and above, starting below, and mprescripts
    // starts the count afresh. In base, sub, sup, mprescripts, sub, sup, only the two subs move.
    bool isBelow = true;
    for (ldomNode* cell = base ? next(base) : nullptr; cell; cell = next(cell)) {
        const bool isDivider = cell->nameId() == ElementId::mprescripts;
        if (isBelow && !isDivider) {
            ldomRenderBoxAccess box(cell);
            box.setY(box.getY() + distance);
        }
        isBelow = isDivider || !isBelow;
    }
}

// From the operator up to the inline box, which is left to the caller.
void growEmbellishments(ldomNode* mo, const ldomNode* inlineBox, Growth growth)
{
    for (ldomNode* element = mo; element && element != inlineBox; element = element->parentNode()) {
        if (element->isInlineBoxWrapper()) {
            // The loop still steps to the parent after `continue`, so the walk resumes above the
            // returned block.
            element = growNestedWrapper(element, growth);
            continue;
        }
        ldomRenderBoxAccess box(element);
        box.setY(0);
        box.setHeight(box.getHeight() + growth.total);
        lowerScripts(element, growth.total);
    }
}

// -- to a cell --------------------------------------------------------------------------------------------------------

void fillCellHeight(ldomNode* cell, ldomNode* wrapper, ldomNode* mo)
{
    ldomRenderBoxAccess cellBox(cell);
    const BoxEdges insets = insetsOf(cell, *cell->style(), cellBox.getWidth());
    const int height = cellBox.getHeight() - insets.vertical();
    // Replaces any earlier vertical shift of the content, since the operator now takes all the
    // height between the insets.
    cellBox.setInnerBoxY(insets.top);
    for (const ldomNode* element : {wrapper, mo}) {
        ldomRenderBoxAccess box(element);
        box.setY(0);
        box.setInnerBoxY(0);
        box.setHeight(height);
    }
}

void fillCellWidth(ldomNode* cell, ldomNode* wrapper, ldomNode* mo)
{
    ldomRenderBoxAccess cellBox(cell);
    const BoxEdges insets = insetsOf(cell, *cell->style(), cellBox.getWidth());
    const int width = cellBox.getWidth() - insets.horizontal();
    cellBox.setInnerBoxX(insets.left);
    cellBox.setInnerBoxWidth(width);
    for (const ldomNode* element : {wrapper, mo}) {
        ldomRenderBoxAccess box(element);
        box.setX(0);
        box.setInnerBoxX(0);
        box.setWidth(width);
    }
    ldomRenderBoxAccess(mo).setInnerBoxWidth(width);
}

// -- to the column of an under/over element ---------------------------------------------------------------------------

int offsetWithin(const ldomNode* top, const ldomNode* element)
{
    // The sum leaves out `top` itself, which must be an ancestor of the element or the element
    // itself, or the walk would run past the root.
    int offset = 0;
    for (; element != top; element = element->parentNode()) {
        const ldomRenderBoxAccess box(element);
        offset += box.getX() + (box.hasBoxFlag(kBoxInnerSet) ? box.getInnerBoxX() : 0);
    }
    return offset;
}

// False when the operator needs no stretching.
bool fillColumn(ldomNode* mo, const ldomNode* top, int width)
{
    if (const ldomRenderBoxAccess box(mo); box.hasBoxFlag(kBoxStretched) || box.getWidth() >= width)
        return false;
    // The offset includes the operator's own x, so subtracting it puts the left edge at that of
    // `top`. At x 7 in a cell at x 20, the offset is 27 and the new x is -20.
    const int offset = offsetWithin(top, mo);
    trimToInk(mo);
    ldomRenderBoxAccess box(mo);
    box.setX(box.getX() - offset);
    box.setWidth(width);
    box.setBoxFlag(kBoxStretched);
    return true;
}

// The width is that of the first cell met on the way down from `top`.
void mathmlStretchHorizontal(const ldomNode* element, const ldomNode* top, std::optional<int> width)
{
    for (int i = 0; ldomNode* child = element->childAt(i); ++i) {
        const uint16_t id = child->nameId();
        // The width is passed down by value: later siblings and their descendants see it, but one
        // found deeper doesn't come back up. An operator that needs no stretching ends the scan at
        // its own level only.
        if (id == ElementId::mathBox && !width)
            width = ldomRenderBoxAccess(child).getWidth();
        if (child->isInternalBox() || isMathUnderOverId(id))
            mathmlStretchHorizontal(child, top, width);
        else if (width && id == ElementId::mo && stretches(child, kStretchHorizontally) &&
                 !fillColumn(child, top, *width))
            return;
    }
}

} // namespace

void mathmlStretchInLine(ldomNode* inlineBox, int /*lineY*/, int lineBaseline, int lineHeight, int& neededBaseline,
                         int& neededHeight)
{
    ldomNode* mo = stretchyOperatorIn(inlineBox);
    const ldomNode* row = mo ? inlineBox->parentThroughBoxes() : nullptr;
    if (!row || !setsChildrenInRow(row->nameId()))
        return;

    // Must come before growEmbellishments, which changes the boxes that the growth is worked out
    // from.
    const Growth growth = growthTo(mo, targetExtent(mo, row, {lineBaseline, lineHeight - lineBaseline}));
    ldomRenderBoxAccess(mo).setBoxFlag(kBoxStretched);
    growEmbellishments(mo, inlineBox, growth);

    ldomRenderBoxAccess box(inlineBox);
    growAroundBaseline(box, growth);
    neededBaseline = std::max(neededBaseline, box.getBaselineOffset());
    neededHeight = std::max(neededHeight, box.getHeight());
}

void mathmlStretchInCell(ldomNode* cell)
{
    ldomNode* wrapper = cell->nameId() == ElementId::mtd ? onlyChildOf(cell) : nullptr;
    ldomNode* mo = wrapper && wrapper->nameId() == ElementId::inlineBox ? onlyChildOf(wrapper) : nullptr;
    if (!mo || mo->nameId() != ElementId::mo)
        return;

    // Filling the height sets values taken from the cell, so a second run gives the same result.
    // Trimming subtracts from the box as it stands, so the horizontal case checks the flag first.
    if (stretches(mo, kStretchVertically)) {
        fillCellHeight(cell, wrapper, mo);
    } else if (stretches(mo, kStretchHorizontally) && !ldomRenderBoxAccess(mo).hasBoxFlag(kBoxStretched)) {
        trimToInk(mo);
        fillCellWidth(cell, wrapper, mo);
    } else {
        return;
    }
    ldomRenderBoxAccess(mo).setBoxFlag(kBoxStretched);
}

void mathmlStretchUnderOver(ldomNode* underOver)
{
    mathmlStretchHorizontal(underOver, underOver, std::nullopt);
}
