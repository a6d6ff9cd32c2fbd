// Lays out the caption and the cells of a table whose columns have their widths, and finds the rows' heights and
// baselines.
#include <algorithm>

#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "render/block/block_layout.h"
#include "render/block/box_edges.h"
#include "render/block/formatted_line_rules.h"
#include "render/mathml/formula_twins.h"
#include "render/mathml/math_tables.h"
#include "render/table/table_layout.h"
#include "render/text/first_line_indent.h"
#include "render/text/formatted_text.h"
#include "style/block_rendering_flags.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

// Each row gets a context of its own for its lines. The table's context only supplies the page
// height and hears of the progress.
class CellLayout {
public:
    CellLayout(const TableLayout& table, PageSplitContext& context) : _table(table), _context(context) {}

    int layoutCaption();
    // With splitRows the row keeps the lines of its cell; else only the footnotes that its cells cite.
    void layoutRow(TableRow& row, bool splitRows);

private:
    int formatText(ldomNode* element, int width, BoxEdges insets, LineDirection direction, const ldomNode* languageNode,
                   LVRef<FormattedText>& text);
    void layoutCell(TableCell& cell, PageSplitContext& lines);
    void layoutTextCell(TableCell& cell, const BoxEdges& insets, PageSplitContext& lines);
    void layoutCellOfFormula(TableCell& cell, const BoxEdges& insets, PageSplitContext& lines);
    void layoutBlockCell(TableCell& cell, PageSplitContext& lines);

    const TableLayout& _table;
    PageSplitContext& _context;
};

// The first line reaches out by a negative indent, into the padding. The formatter indents all the others.
void widenForNegativeIndent(ldomNode* element, int width, LineDirection direction, BoxEdges& insets)
{
    const StyleLength textIndent = firstLineIndentOf(element);
    if (textIndent.value >= 0)
        return;
    const int indent = clampToBoxRange(lengthToPixels(element, textIndent, width));
    // The border is the limit. With a border of 2 and a padding of 10 the inset is 12: an indent
    // of -6 makes it 6, one of -20 makes it 2, not -8.
    const BoxEdges borders = bordersOf(element, *element->style());
    if (direction == LineDirection::Rtl)
        insets.right = std::max(insets.right + indent, borders.right);
    else
        insets.left = std::max(insets.left + indent, borders.left);
}

// Returns the height with the insets.
int CellLayout::formatText(ldomNode* element, int width, BoxEdges insets, LineDirection direction,
                           const ldomNode* languageNode, LVRef<FormattedText>& text)
{
    // The insets are a copy, so the caller's stay as they were. Only left or right changes, and
    // the heights computed from top and bottom still hold.
    if (_table.enhanced)
        widenForNegativeIndent(element, width, direction, insets);
    // Insets wider than the cell leave a width of zero, not a negative one.
    const int innerWidth = std::max(width - insets.horizontal(), 0);
    ldomRenderBoxAccess box(element);
    box.setWidth(width);
    if (_table.enhanced) {
        box.setInnerBoxX(insets.left);
        box.setInnerBoxY(insets.top);
        box.setInnerBoxWidth(innerWidth);
        box.setBoxFlag(kBoxInnerSet);
        box.addDirection(direction);
        box.setLanguageNode(languageNode ? languageNode->nodeIndex() : 0);
    }
    box.flush();

    const int textHeight = element->formatFinalBlock(text, box, innerWidth);
    _context.updateRenderProgress(1);
    return textHeight + insets.vertical();
}

int CellLayout::layoutCaption()
{
    ldomNode* caption = _table.caption;
    if (!caption)
        return 0;
    // The caption lies inside the table's borders. Its height is handed on to placeRows; without a
    // caption it is zero.
    const BoxEdges borders = bordersOf(_table.element, *_table.element->style());
    const int width = _table.width - borders.horizontal();
    LVRef<FormattedText> text;
    const int height = formatText(caption, width, insetsOf(caption, *caption->style(), width), _table.captionDirection,
                                  _table.captionLanguageNode, text);

    ldomRenderBoxAccess box(caption);
    box.setX(borders.left);
    box.setY(borders.top);
    box.setHeight(height);
    return height;
}

void CellLayout::layoutTextCell(TableCell& cell, const BoxEdges& insets, PageSplitContext& lines)
{
    LVRef<FormattedText> text;
    cell.height = formatText(cell.element, cell.width, insets, cell.direction, cell.languageNode, text);
    // Measured from the top of the cell: an inset of 5 and a first baseline at 14 give 19. A cell
    // without lines has its baseline at the end of its top inset.
    cell.baseline = insets.top + (text->lines().empty() ? 0 : text->lines().front().baseline);

    const bool citesFootnotes = showsFootnotesOnPages(cell.element);
    // Top and bottom insets are lines of their own, tied to the text, so that no page is cut
    // between them and it. Positions count from the top of the cell and begin at 0 again for the
    // next one.
    lines.addLine(0, insets.top, LINE_KEEP_WITH_NEXT);
    for (size_t i = 0; i < text->lines().size(); ++i) {
        const FormattedLine& line = text->lines()[i];
        const int lineTop = insets.top + line.y;
        reportFormattedLine(
            *text, line, formattedLineFlags(*cell.element->style(), *text, i), lines.pageHeight(),
            [&](int top, int bottom, int flags) { lines.addLine(lineTop + top, lineTop + bottom, flags); });
        // This has to follow the report of the line, because links go to the last line that the
        // context has.
        if (citesFootnotes)
            addFootnoteLinks(lines, *text, line);
    }
    lines.addLine(cell.height - insets.bottom, cell.height, LINE_KEEP_WITH_PREVIOUS);
}

// Nobody asks for its lines, so all that its layout gives fits into render boxes.
void CellLayout::layoutCellOfFormula(TableCell& cell, const BoxEdges& insets, PageSplitContext& lines)
{
    const TwinSearch twin(cell.element, cell.direction, cell.language);
    const auto layOut = [&] {
        layoutTextCell(cell, insets, lines);
        ldomRenderBoxAccess box(cell.element);
        box.setHeight(cell.height);
        box.setBaselineOffset(clampToBoxRange(cell.baseline));
    };
    twin.copyOrLayOut(cell.width, std::ref(layOut));
    cell.twinLayout = twin.layoutIn(cell.width);
    // Height and baseline are read back from the render box, which holds them even when layOut
    // hasn't run. That is why layOut stores both there.
    const ldomRenderBoxAccess box(cell.element);
    cell.height = box.getHeight();
    cell.baseline = box.getBaselineOffset();
}

void CellLayout::layoutBlockCell(TableCell& cell, PageSplitContext& lines)
{
    uint32_t flags = cell.element->document()->blockRenderingFlags();
    if (lines.attachLinks())
        flags &= ~BRF_MOVE_UP_IN_MAIN_FLOW; // the lines are stacked by their heights
    // The layout gets the address of the baseline and can replace this value with the one it
    // finds.
    cell.baseline = BASELINE_FIRST_LINE;
    cell.height = dispatchBlockLayout(lines, cell.element, {.width = cell.width, .direction = cell.direction},
                                      &cell.baseline, flags);

    // The legacy layout finds no baselines.
    if (!(flags & BRF_ENHANCED_LAYOUT) && cell.verticalAlignment == CellAlignment::baseline)
        cell.verticalAlignment = CellAlignment::top;
}

void CellLayout::layoutCell(TableCell& cell, PageSplitContext& lines)
{
    const BoxEdges paddings = paddingsOf(cell.element, *cell.element->style(), cell.width);
    const BoxEdges insets = paddings + bordersOf(cell.element, *cell.element->style());
    ldomRenderBoxAccess box(cell.element);

    if (cell.element->renderMethod() == RenderMethod::final) {
        box.setBoxFlag(kBoxRubyCell, _table.rubyTable);
        if (_table.enhanced) {
            box.setSideSpaceLeft(paddings.left);
            box.setSideSpaceRight(paddings.right);
        }
        // formatText opens the same render box again, so what is set here must be written first,
        // and reloaded below before more is set.
        box.flush();
        // Here attachLinks means that the row is to be split. Its cells must then report their
        // lines, so they don't take the way through the twins.
        if (_table.mathElementId && !lines.attachLinks())
            layoutCellOfFormula(cell, insets, lines);
        else
            layoutTextCell(cell, insets, lines);
    } else {
        layoutBlockCell(cell, lines);
    }
    // Asked only now, because layoutBlockCell may have changed the alignment to top.
    const bool isOnBaseline = cell.verticalAlignment == CellAlignment::baseline;
    // What is lined up across the row: the baseline, or else the lower end of the content. A cell
    // 40 high with a bottom inset of 6 gives 34.
    cell.alignmentHeight = isOnBaseline ? cell.baseline : cell.height - insets.bottom;

    box.reload();
    box.setX(cell.column->x);
    box.setY(0);
    box.setWidth(cell.width);
    box.setHeight(cell.height);
}

// Places in a row may have no element; these never count as baseline cells.
bool standsOnBaseline(const TableCell& cell)
{
    return cell.element && cell.verticalAlignment == CellAlignment::baseline;
}

// Cells on the baseline move down to the lowest of their baselines, and may make the row higher by that.
void measureRow(TableRow& row)
{
    // With baseline cells in the row, they alone decide its baseline; without them, the lowest
    // content end does.
    const bool hasBaselineCells = std::ranges::any_of(row.cells, standsOnBaseline);
    for (const TableCell& cell : row.cells) {
        if (standsOnBaseline(cell) || !hasBaselineCells)
            row.baseline = std::max(row.baseline, cell.alignmentHeight);
    }
    // Needs the final baseline of the row, hence a second loop. Cells 30 and 24 high with
    // baselines at 12 and 20 give a row baseline of 20: the first moves down by 8 and makes the
    // row 38 high.
    for (TableCell& cell : row.cells) {
        int height = cell.height;
        if (standsOnBaseline(cell)) {
            height += row.baseline - cell.alignmentHeight;
            cell.alignmentHeight = row.baseline;
        }
        // Cells that span several rows don't raise this one; spreadRowspans follows once all rows
        // are measured.
        if (cell.rowspan == 1)
            row.height = std::max(row.height, height);
    }
}

void CellLayout::layoutRow(TableRow& row, bool splitRows)
{
    // Has no page list, so it only gathers. Passing splitRows as attachLinks decides whether links
    // stay with their lines or only their ids are collected.
    auto lines = std::make_unique<PageSplitContext>(nullptr, _context.pageHeight(), 0, splitRows);
    for (TableCell& cell : row.cells) {
        if (cell.element)
            layoutCell(cell, *lines);
        // The lines of a cell run from the end of the previous cell's to here. A cell without an
        // element has an empty range.
        cell.linesEnd = lines->lines().size();
    }
    measureRow(row);

    // Copied before the context is moved or freed. A row higher than a page keeps its lines even
    // when rows aren't split, which needs the height from measureRow.
    row.linkIds = lines->linkIds();
    if (splitRows || row.height > _context.pageHeight())
        row.context = std::move(lines);
}

} // namespace

int TableLayout::layoutCells(PageSplitContext& context)
{
    // A table of one column is mostly a frame around running text, which must be able to go on on the next page.
    const bool splitRows = context.attachLinks() && enhanced && columns.size() == 1;

    // Caption and rows are only measured here. Their places follow below, when all heights are
    // known.
    CellLayout cells(*this, context);
    const int captionHeight = cells.layoutCaption();
    for (const auto& row : rows)
        cells.layoutRow(*row, splitRows);
    if (mathElementId)
        mathmlPlaceTableCells(*this);

    // Must come before placeRows, which stacks the rows, and after the loop, since a spanning cell
    // concerns the heights of several rows.
    spreadRowspans();
    const int height = placeRows(context, captionHeight, splitRows);
    // Uses the alignment heights that measureRow left in the cells, so it waits until the rows
    // have their final heights.
    alignCellsVertically();
    if (mathElementId)
        adjustMathRows();
    placeRowGroups();
    placeCellsWithoutRow();
    return height;
}
