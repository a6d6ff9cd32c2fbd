/*
 * Turns the cells that MathML markup gives for fractions, radicals, scripts and limits into the
 * rows in which they are drawn. sortScripts is a template because it serves two passes:
 * mathmlRegroupWidthCells runs it on measured widths, mathmlRestructureTable on the table itself.
 * Both passes must put a script into the same column, or the widths would belong to other cells,
 * so both ask constructOf first whether to stack the cells or to sort them as scripts. Markup
 * without the expected rows and cells is left as it came.
 */
#include "render/mathml/math_tables.h"

#include <utility>

#include "dom/tree/node.h"
#include "render/mathml/math_names.h"
#include "render/table/table_layout.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

// An under/over element whose limits have moved stands for the script element with the same scripts.
uint16_t constructOf(uint16_t id, const ldomNode* element)
{
    if (!isMathUnderOverId(id) || !element->hasAttribute(AttributeId::Msubsup))
        return id;
    return id == ElementId::munder ? ElementId::msub : id == ElementId::mover ? ElementId::msup : ElementId::msubsup;
}

template <class Cell>
struct ScriptRows {
    std::vector<Cell> top; // prescripts, base, superscripts
    std::vector<Cell> bottom;
};

// Behind the base, subscripts and superscripts alternate; an `mprescripts` element turns the rest into prescripts.
template <class Cell>
ScriptRows<Cell> sortScripts(const std::vector<Cell>& cells, uint16_t construct, const ldomNode* element)
{
    // The base must exist: both callers turn away fewer than two cells. It gets no partner in the
    // bottom row, because its rowspan reaches down there.
    ScriptRows<Cell> after = {{cells.front()}, {}};
    ScriptRows<Cell> before;
    ScriptRows<Cell>* side = &after;
    bool isSuperscript = construct == ElementId::msup;

    const ldomNode* child = element->firstChildThroughBoxes(true, ElementId::mathBox);
    // Cell i belongs to the i-th child, so both advance together. For base, a, b, mprescripts, c,
    // d the top row becomes d, base, b and the bottom row c, a. The divider's cell is dropped
    // where a subscript is due; where a superscript is due, it fills that place and completes the
    // pair.
    for (size_t i = 1; i < cells.size(); ++i) {
        child = child ? child->nextSiblingThroughBoxes(true, ElementId::mathBox) : nullptr;
        const bool isDivider = child && child->nameId() == ElementId::mprescripts;
        if (isSuperscript || !isDivider)
            (isSuperscript ? side->top : side->bottom).push_back(cells[i]);
        isSuperscript = !isSuperscript && !isDivider;
        if (isDivider)
            side = &before;
    }

    before.top.resize(std::max(before.top.size(), before.bottom.size())); // or the base would stand over a prescript
    before.top.insert(before.top.end(), after.top.begin(), after.top.end());
    before.bottom.insert(before.bottom.end(), after.bottom.begin(), after.bottom.end());
    if (before.bottom.empty())
        before.bottom.emplace_back(); // a table drops its last rows when they have no cells
    return before;
}

// Three rows: superscripts, a gap, subscripts; the base spans them all.
void arrangeScripts(TableLayout& table)
{
    std::vector<TableCell>& cells = table.rows.front()->cells;
    for (TableCell& cell : cells)
        cell.verticalAlignment = CellAlignment::baseline;
    // Has to happen before the sorting, which copies the cells and may put prescripts in front of
    // the base.
    cells.front().verticalAlignment = CellAlignment::top;
    cells.front().rowspan = 3;

    ScriptRows<TableCell> rows = sortScripts(cells, table.mathElementId, table.element);
    cells = std::move(rows.top);
    table.addRow().cells.emplace_back();
    table.addRow().cells = std::move(rows.bottom);
}

// One row a cell, the overscript first.
void arrangeUnderOver(TableLayout& table)
{
    std::vector<TableCell> cells = std::exchange(table.rows.front()->cells, {});
    // With two cells there is no overscript, and position 2 below would lie behind the end.
    if (table.mathElementId == ElementId::munderover && cells.size() == 2)
        table.mathElementId = ElementId::munder;
    if (table.mathElementId != ElementId::munder) {
        const auto overscript = cells.begin() + (table.mathElementId == ElementId::mover ? 1 : 2);
        // Base, under, over becomes over, base, under.
        std::rotate(cells.begin(), overscript, overscript + 1);
    }

    table.rows.front()->cells.push_back(cells.front());
    for (size_t i = 1; i < cells.size(); ++i)
        table.addRow().cells.push_back(cells[i]);
}

bool hasShape(const TableLayout& table, size_t rowCount, size_t cellsInRow)
{
    return table.rows.size() == rowCount &&
           std::ranges::all_of(table.rows, [=](const auto& row) { return row->cells.size() == cellsInRow; });
}

} // namespace

void mathmlRestructureTable(TableLayout& table)
{
    const uint16_t id = table.element->nameId();
    if (id == ElementId::mtable) {
        table.mathElementId = id;
    } else if (id == ElementId::mfrac && hasShape(table, 2, 1)) {
        table.mathElementId = id;
        table.forEachCell([](TableCell& cell) { cell.verticalAlignment = CellAlignment::top; });
    } else if (isMathRadicalId(id) && hasShape(table, 1, 2)) {
        table.mathElementId = id;
        std::ranges::reverse(table.rows.front()->cells); // the sign comes first
    } else if (isMathScriptId(id) && table.rows.size() == 1 && table.rows.front()->cells.size() >= 2) {
        table.mathElementId = constructOf(id, table.element);
        table.reordered = true;
        if (isMathUnderOverId(table.mathElementId))
            arrangeUnderOver(table);
        else
            arrangeScripts(table);
    }
}

int mathmlBlankEndOf(const TableCell& cell)
{
    int width = 0;
    ldomNode* child = cell.element->lastChildThroughBoxes();
    // Stops at the first child from the end that is no mspace. Running out of children means that
    // the cell is blank throughout, so its full width counts; otherwise spaces of 4 and 6 pixels
    // give 10, capped at the cell's width.
    for (; child && child->nameId() == ElementId::mspace; child = child->previousSiblingThroughBoxes())
        width += lengthToPixels(child, child->style()->width, 0);
    return child ? std::min(width, cell.maxWidth) : cell.maxWidth;
}

void mathmlRegroupWidthCells(uint16_t elementId, ldomNode* element, MeasuredRows& rows)
{
    if (!isMathScriptId(elementId) || rows.size() != 1 || rows.front().size() < 2)
        return;

    std::vector<MeasuredCell> cells = std::move(rows.front());
    rows.clear();
    const uint16_t construct = constructOf(elementId, element);
    if (isMathUnderOverId(construct)) {
        // The overscript need not come first here: rows of one cell share a column in whatever
        // order.
        for (const MeasuredCell& cell : cells)
            rows.push_back({cell});
        return;
    }
    // Two rows and not three: the gap row of arrangeScripts has no width to measure.
    cells.front().rowspan = 2;
    ScriptRows<MeasuredCell> scripts = sortScripts(cells, construct, element);
    rows.push_back(std::move(scripts.top));
    rows.push_back(std::move(scripts.bottom));
}
