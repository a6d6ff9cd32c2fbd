#include "render/table/table_grid.h"

#include <algorithm>
#include <array>
#include <climits>
#include <span>
#include <vector>

#include "dom/tree/node.h"
#include "render/table/table_layout.h"
#include "style/node_style.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

constexpr std::array kBorderSides{kBorderTop, kBorderRight, kBorderBottom, kBorderLeft};

// A column keeps the kind of width it was first given, and the largest value of that kind.
void passWidthToColumn(const TableCell& cell)
{
    TableColumn& column = *cell.column;
    if (cell.width > 0 && column.percent == 0)
        column.width = std::max(column.width, cell.width);
    else if (cell.percent > 0 && column.width == 0)
        column.percent = std::max(column.percent, cell.percent);
}

void placeRow(TableLayout& table, TableRow& row)
{
    size_t next = 0;
    for (TableCell& cell : row.cells) {
        while (next < table.columns.size() && table.columns[next]->busyUntilRow > row.index)
            ++next;
        table.ensureColumns(int(next) + cell.colspan);
        cell.row = &row;
        cell.column = table.columns[next].get();
        for (int i = 0; i < cell.colspan; ++i, ++next) {
            int& busyUntilRow = table.columns[next]->busyUntilRow;
            busyUntilRow = std::max(busyUntilRow, row.index + cell.rowspan);
        }
        if (cell.colspan == 1)
            passWidthToColumn(cell);
    }
}

// The grid ends with the last row and the last column in which a cell starts.
void trimGrid(TableLayout& table)
{
    int columnCount = 0;
    int rowCount = 0;
    table.forEachCell([&](const TableCell& cell) {
        columnCount = std::max(columnCount, cell.firstColumn() + 1);
        rowCount = std::max(rowCount, cell.firstRow() + 1);
    });
    table.forEachCell([=](TableCell& cell) {
        cell.colspan = std::min(cell.colspan, columnCount - cell.firstColumn());
        cell.rowspan = std::min(cell.rowspan, rowCount - cell.firstRow());
    });

    for (const auto& group : table.rowGroups)
        std::erase_if(group->rows, [=](const TableRow* row) { return row->index >= rowCount; });
    table.rows.resize(size_t(rowCount));
    table.columns.resize(size_t(columnCount));
}

void mirrorGrid(TableLayout& table)
{
    table.forEachCell([&](TableCell& cell) { cell.column = table.columns[size_t(cell.lastColumn())].get(); });
    std::ranges::reverse(table.columns);
    for (size_t i = 0; i < table.columns.size(); ++i)
        table.columns[i]->index = int(i);
    for (const auto& row : table.rows)
        std::ranges::reverse(row->cells);
}

struct CellBorder {
    BorderStyle style = BorderStyle::None;
    StyleLength width;
    StyleLength color;
    int pixels = 0;
};

// The inner borders of the last cell in a column. The cell that follows there draws them as its own left or top border.
struct BordersToFollow {
    CellBorder right;
    CellBorder bottom;
};

// The columns of each row in which cells stand. A short row leaves the others empty.
class OccupiedColumns {
public:
    explicit OccupiedColumns(TableLayout& table) : _spans(table.rows.size())
    {
        table.forEachCell([this](const TableCell& cell) {
            for (int row = cell.firstRow(); row <= cell.lastRow(); ++row) {
                Span& span = _spans[size_t(row)];
                span.first = std::min(span.first, cell.firstColumn());
                span.last = std::max(span.last, cell.lastColumn());
            }
        });
    }
    bool hasCells(int row, int firstColumn, int lastColumn) const
    {
        const Span& span = _spans[size_t(row)];
        return span.first <= firstColumn && lastColumn <= span.last;
    }

private:
    struct Span {
        int first = INT_MAX;
        int last = -1;
    };
    std::vector<Span> _spans;
};

// The widest of the borders that meet on each side of a cell wins; of equal ones, that of the inner element, and the
// cell's own before a neighbour's.
void collapseCellBorders(const TableLayout& table, const OccupiedColumns& occupied, const TableCell& cell,
                         std::vector<BordersToFollow>& columns)
{
    const StyleRef style = workingCopyOf(*cell.element->style());
    std::array<int, 4> widths{};
    for (const BorderSide side : kBorderSides)
        widths[side] = getBorderWidth(cell.element, side);

    const bool atLeft = cell.firstColumn() == 0;
    const bool atRight = cell.lastColumn() == int(table.columns.size()) - 1;
    const bool atBottom = cell.lastRow() == int(table.rows.size()) - 1;
    const auto meet = [&](ldomNode* element, std::array<bool, 4> touches) {
        for (const BorderSide side : kBorderSides) {
            if (element && touches[side])
                collapseBorderSide(*style, widths[side], side, element, false);
        }
    };

    meet(cell.row->element, {true, atRight, false, atLeft});
    meet(table.rows[size_t(cell.lastRow())]->element, {false, false, true, false});
    if (const TableRowGroup* group = cell.row->group)
        meet(group->element, {cell.row == group->rows.front(), atRight, cell.row == group->rows.back(), atLeft});
    meet(table.element, {cell.firstRow() == 0, atRight, atBottom, atLeft});

    const auto meetNeighbour = [&](BorderSide side, const CellBorder& border) {
        if (border.pixels <= widths[side])
            return;
        style->borderStyle(side) = border.style;
        style->borderWidth[side] = border.width;
        style->borderColor[side] = border.color;
        widths[side] = border.pixels;
    };
    const auto handOver = [&](BorderSide side) {
        const CellBorder border{style->borderStyle(side), style->borderWidth[side], style->borderColor[side],
                                widths[side]};
        style->borderStyle(side) = BorderStyle::None;
        return border;
    };

    const std::span ownColumns = std::span(columns).subspan(size_t(cell.firstColumn()), size_t(cell.colspan));
    if (!atLeft)
        meetNeighbour(kBorderLeft, columns[size_t(cell.firstColumn()) - 1].right);
    for (const BordersToFollow& above : ownColumns)
        meetNeighbour(kBorderTop, above.bottom);
    const bool hasRight = !atRight && occupied.hasCells(cell.firstRow(), cell.lastColumn(), cell.lastColumn() + 1);
    const bool hasBelow = !atBottom && occupied.hasCells(cell.lastRow() + 1, cell.firstColumn(), cell.lastColumn());
    std::ranges::fill(ownColumns, BordersToFollow{hasRight ? handOver(kBorderRight) : CellBorder(),
                                                  hasBelow ? handOver(kBorderBottom) : CellBorder()});
    cell.element->assignStyle(style);
}

} // namespace

void placeCellsOnGrid(TableLayout& table)
{
    for (size_t i = 0; i < table.rows.size(); ++i) {
        table.rows[i]->index = int(i);
        placeRow(table, *table.rows[i]);
    }
    trimGrid(table);
    if (table.isRtl())
        mirrorGrid(table);
}

void collapseTableBorders(TableLayout& table)
{
    const OccupiedColumns occupied(table);
    std::vector<BordersToFollow> columns(table.columns.size());
    table.forEachCell([&](const TableCell& cell) {
        if (cell.element)
            collapseCellBorders(table, occupied, cell, columns);
    });

    const StyleRef style = workingCopyOf(*table.element->style());
    for (const BorderSide side : kBorderSides)
        style->borderStyle(side) = BorderStyle::None;
    table.element->assignStyle(style);
}
