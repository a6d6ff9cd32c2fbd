// Places the rows of a table whose cells are laid out, reports them for page splitting, and aligns the cells in them.
#include <algorithm>
#include <cstdio>
#include <span>
#include <utility>

#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "render/block/box_edges.h"
#include "render/block/formatted_line_rules.h"
#include "render/mathml/math_names.h"
#include "render/mathml/math_stretch.h"
#include "render/table/table_layout.h"
#include "style/node_style.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

std::span<const std::unique_ptr<TableRow>> rowsOf(const TableLayout& table, const TableCell& cell)
{
    return std::span(table.rows).subspan(size_t(cell.firstRow()), size_t(cell.rowspan));
}

int heightOfRows(const TableLayout& table, const TableCell& cell)
{
    int height = 0;
    for (const auto& row : rowsOf(table, cell))
        height += row->height;
    return height;
}

// Between the table's edges and its rows.
BoxEdges frameOf(const TableLayout& table)
{
    const StyleRecord& style = *table.element->style();
    return table.collapsesBorders() ? bordersOf(table.element, style) : insetsOf(table.element, style, table.width);
}

// -- cells in their rows ----------------------------------------------------------------------------------------------

int contentShift(const TableLayout& table, const TableCell& cell, int free)
{
    free = std::max(free, 0);
    switch (cell.verticalAlignment) {
    case CellAlignment::baseline: {
        const int shift = cell.alignmentHeight - cell.baseline;
        return table.mathElementId ? shift : std::min(shift, free); // a formula has added it to the cell's height
    }
    case CellAlignment::middle:
        return free / 2;
    case CellAlignment::bottom:
        return free;
    default:
        return 0;
    }
}

// The heights within a row at which a page may end: where a line of one cell begins, and no more than the lower half
// of a line reaches below in the others.
std::vector<int> breaksInside(const TableLayout& table, const TableRow& row)
{
    std::vector<SolidBand> bands;
    size_t index = 0;
    for (const TableCell& cell : row.cells) {
        const int shift = contentShift(table, cell, heightOfRows(table, cell) - cell.height);
        int foot = 0; // of the line before
        for (; index < cell.linesEnd; ++index) {
            const LayoutLine& line = row.context->lines()[index];
            if (line.height <= 0)
                continue;
            // A line that stays with its neighbour reaches into it.
            const int above = breakBeforeOf(line.flags) == LINE_BREAK_AVOID ? foot + 1 : 0;
            foot = fitsIntoMargin(line.height, row.context->pageHeight()) ? line.height / 2 : 0;
            if (breakAfterOf(line.flags) == LINE_BREAK_AVOID)
                foot = -1;
            bands.push_back({line.y + shift - above, line.end() + shift - foot});
        }
    }
    return breaksBetween(std::move(bands));
}

// -- lines for the page splitter --------------------------------------------------------------------------------------

// Reports a table from top to bottom, each line from where the last one ended. Heights count from the table's top.
class TableLines {
public:
    TableLines(const TableLayout& table, PageSplitContext& context) : _table(table), _context(context) {}

    void addUpTo(int y, int flags);
    void addRow(const TableRow& row, int end);
    void addLinesOfRow(const TableRow& row, int end);

private:
    bool isLast(const TableRow& row) const { return &row == _table.rows.back().get(); }

    const TableLayout& _table;
    PageSplitContext& _context;
    int _y = 0;
};

void TableLines::addUpTo(int y, int flags)
{
    if (_context.attachLinks() || !_table.mathElementId) // nobody cuts through the parts of a formula
        _context.addLine(_table.top + _y, _table.top + y, _table.isRtl() ? flags | LINE_RTL : flags);
    _y = y;
}

void TableLines::addRow(const TableRow& row, int end)
{
    const bool isHeading = row.index == 0 && row.height < _context.pageHeight() / 4;
    int before = _table.keepRowsTogether || row.index == 0 ? LINE_KEEP_WITH_PREVIOUS : 0;
    const int after = _table.keepRowsTogether || isHeading || isLast(row) || row.extra > 0 ? LINE_KEEP_WITH_NEXT : 0;
    if (row.context) { // higher than a page
        for (const int y : breaksInside(_table, row))
            addUpTo(row.y + y, std::exchange(before, 0));
    }
    addUpTo(end, before | after);
    _context.addLinks(row.linkIds);
}

// Of a row in which a page may break. A short one still moves to the next page as a whole.
void TableLines::addLinesOfRow(const TableRow& row, int end)
{
    const ldomDocument& document = *_table.element->document();
    const int halfPage = std::min(document.pageHeight(), document.pageWidth()) / 2;
    const int together = _table.keepRowsTogether ? LINE_KEEP_WITH_BOTH : 0;
    const bool staysWhole = together || row.height < halfPage;

    addUpTo(row.y, together | (row.index == 0 ? LINE_KEEP_WITH_BOTH : LINE_KEEP_WITH_NEXT));
    size_t index = 0;
    for (const LayoutLine& line : row.context->lines()) {
        addUpTo(_y + line.height, staysWhole ? (line.flags & LINE_RTL) | LINE_KEEP_WITH_BOTH : line.flags);
        for (const FootnoteLink& link : row.context->linksOf(index++))
            _context.addLink(link.footnote->id);
    }

    const int reached = _y + end - row.y - row.height;
    if (reached != end) {
        std::printf("ZRE WARNING: single column table row height error %d =! %d\n", _table.top + reached,
                    _table.top + end);
    }
    addUpTo(reached, together | (isLast(row) ? LINE_KEEP_WITH_BOTH : LINE_KEEP_WITH_PREVIOUS));
}

void moveBoxBy(const ldomNode* element, int dx, int dy)
{
    ldomRenderBoxAccess box(element);
    box.setX(box.getX() + dx);
    box.setY(box.getY() + dy);
}

void moveContentDown(const TableLayout& table, const TableCell& cell, int shift)
{
    ldomNode* element = cell.element;
    if (element->renderMethod() != RenderMethod::final) {
        for (int i = 0; const ldomNode* child = element->childAt(i); ++i)
            moveBoxBy(child, 0, shift);
    } else if (table.enhanced) {
        ldomRenderBoxAccess box(element);
        box.setInnerBoxY(clampToBoxRange(box.getInnerBoxY() + shift));
    } else { // no inner box: drawing takes the text's place from the padding
        const StyleRef style = workingCopyOf(*element->style());
        style->padding[kSideTop] = StyleLength::pixels(paddingsOf(element, *style, cell.width).top + shift);
        element->assignStyle(style);
    }
}

// The rows that MathML adds have no element: their cells stay children of the row before, whose box grows over them.
void joinAnchorRow(TableRow& anchor, const TableRow& row)
{
    const int offset = row.y - anchor.y;
    int bottom = offset + row.height + row.extra;
    if (&row != &anchor)
        anchor.height += row.height;

    ldomRenderBoxAccess anchorBox(anchor.element);
    for (const TableCell& cell : row.cells) {
        if (!cell.element)
            continue;
        ldomRenderBoxAccess box(cell.element);
        box.setY(box.getY() + offset);
        // Drawing must meet a cell that has been moved out of its row.
        const Rect rect = box.getBoxRect();
        if (rect.bottom < 1)
            box.setOverflowBottom(1 - rect.bottom);
        if (rect.top >= anchor.height)
            box.setOverflowTop(rect.top + 1 - anchor.height);
        bottom = std::max(bottom, rect.bottom);
        anchorBox.setOverflowTop(std::max(anchorBox.getOverflowTop(), -rect.top));
    }

    anchor.extra = std::max(anchor.extra, bottom - anchor.height);
    anchorBox.setHeight(anchor.height);
    anchorBox.setOverflowBottom(anchor.extra);
    anchorBox.setBoxFlag(kBoxChildrenReordered);
}

} // namespace

void TableLayout::spreadRowspans()
{
    forEachCell([this](const TableCell& cell) {
        const int missing = cell.height - heightOfRows(*this, cell);
        if (cell.rowspan == 1 || missing <= 0)
            return;
        int oddPixels = missing % cell.rowspan;
        for (const auto& row : rowsOf(*this, cell))
            row->height += missing / cell.rowspan + (oddPixels-- > 0 ? 1 : 0);
    });
}

// Half of the spacing between two rows goes with each of them. Returns the table's height.
int TableLayout::placeRows(PageSplitContext& context, int captionHeight, bool splitRows)
{
    const BoxEdges frame = frameOf(*this);
    const bool isSpaced = !collapsesBorders() && !rows.empty();
    const int spacing =
        isSpaced ? clampToBoxRange(lengthToPixels(element, element->style()->borderSpacing[kVertical], 0)) : 0;
    const int spacingAbove = spacing / 2;
    const int spacingBelow = spacing - spacingAbove;

    if (enhanced) {
        forEachCell([&](const TableCell& cell) {
            const int reach = heightOfRows(*this, cell) + (cell.rowspan - 1) * spacing;
            cell.row->extra = std::max(cell.row->extra, reach - cell.row->height);
        });
    }

    TableLines lines(*this, context);
    int y = frame.top + captionHeight + spacingBelow;
    lines.addUpTo(y, enhanced ? LINE_KEEP_WITH_NEXT : LINE_KEEP_WITH_BOTH);
    for (const auto& row : rows) {
        row->y = y + spacingAbove;
        y = row->y + row->height + spacingBelow;
        if (splitRows)
            lines.addLinesOfRow(*row, y);
        else
            lines.addRow(*row, y);
        if (!row->element)
            continue;

        ldomRenderBoxAccess box(row->element);
        box.setX(frame.left);
        box.setY(row->y);
        box.setWidth(width - frame.horizontal());
        box.setHeight(row->height);
        box.setBaselineOffset(row->baseline);
        box.setOverflowBottom(row->extra);
    }
    y += spacingAbove + frame.bottom;
    lines.addUpTo(y, enhanced ? LINE_KEEP_WITH_PREVIOUS : LINE_KEEP_WITH_BOTH);
    return y;
}

void TableLayout::alignCellsVertically()
{
    forEachCell([this](const TableCell& cell) {
        if (!cell.element)
            return;
        const TableRow& lastRow = *rows[size_t(cell.lastRow())];
        const int height = lastRow.y + lastRow.height - cell.row->y;
        ldomRenderBoxAccess(cell.element).setHeight(height);
        if (const int shift = contentShift(*this, cell, height - cell.height))
            moveContentDown(*this, cell, shift);
    });
}

void TableLayout::adjustMathRows()
{
    TableRow* anchor = nullptr;
    for (const auto& row : rows) {
        if (row->element)
            anchor = row.get();
        if (anchor)
            joinAnchorRow(*anchor, *row);
    }

    if (isMathUnderOverId(mathElementId) && element->hasAttribute(AttributeId::hasHstretch))
        mathmlStretchUnderOver(element);
    if (mathElementId == ElementId::mtable) {
        forEachCell([](const TableCell& cell) {
            if (cell.element && cell.element->renderMethod() == RenderMethod::final)
                mathmlStretchInCell(cell.element);
        });
    }
}

void TableLayout::placeRowGroups()
{
    for (const auto& group : rowGroups) {
        if (group->rows.empty())
            continue;
        const int groupTop = std::ranges::min(group->rows, {}, &TableRow::y)->y;
        int bottom = groupTop;
        int reach = groupTop;
        for (const TableRow* row : group->rows) {
            bottom = std::max(bottom, row->y + row->height);
            if (!row->element)
                continue;
            ldomRenderBoxAccess rowBox(row->element);
            rowBox.setY(row->y - groupTop);
            reach = std::max(reach, row->y + row->height + rowBox.getOverflowBottom());
        }

        ldomRenderBoxAccess box(group->element);
        box.setX(0);
        box.setY(groupTop);
        box.setWidth(width);
        box.setHeight(bottom - groupTop);
        box.setOverflowBottom(reach - bottom);
    }
}

// A cell's box counts from that of its parent, which for a loose cell is the table or a row group.
void TableLayout::placeCellsWithoutRow()
{
    const int left = frameOf(*this).left;
    forEachCell([&](const TableCell& cell) {
        const ldomNode* parent = cell.element ? cell.element->parentNode() : nullptr;
        if (!parent || parent->renderMethod() == RenderMethod::tableRow)
            return;
        const int parentTop = parent == element ? 0 : ldomRenderBoxAccess(parent).getY();
        moveBoxBy(cell.element, left, cell.row->y - parentTop);
    });
}
