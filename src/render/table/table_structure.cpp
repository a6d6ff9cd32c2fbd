// A table's way through layout, and its first step: reading rows, cells and columns from the tree.
#include <algorithm>

#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "render/block/box_edges.h"
#include "render/block/layout_direction.h"
#include "render/block/layout_errors.h"
#include "render/block/stacked_children.h"
#include "render/mathml/math_tables.h"
#include "render/table/table_layout.h"
#include "style/block_rendering_flags.h"
#include "style/language/text_language.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

// A larger span isn't cut to this limit: cellSpanOf turns 100 into 1, not into 99.
constexpr int kMaxSpan = 99;
constexpr int kReorderedWarning = 2;

// Unlike in a block, dir="auto" inherits.
LineDirection directionOf(const ldomNode* element, LineDirection direction)
{
    // The attribute comes first and the style's direction is applied to its result. A value other
    // than rtl and ltr leaves the inherited direction as the starting point.
    const String32 dir = element->attributeValue(AttributeId::dir);
    if (dir == U"rtl")
        direction = LineDirection::Rtl;
    else if (dir == U"ltr")
        direction = LineDirection::Ltr;
    return applyStyleDirection(element->style()->direction, direction);
}

CellAlignment alignmentOf(const StyleRecord& style)
{
    switch (style.verticalAlignKeyword()) {
    case VerticalAlign::Top:
        return CellAlignment::top;
    case VerticalAlign::Middle:
        return CellAlignment::middle;
    case VerticalAlign::Bottom:
        return CellAlignment::bottom;
    default:
        return CellAlignment::baseline;
    }
}

// Fills in one of the two at most. An unspecified width touches neither, so the defaults of the
// cell or column remain.
void readWidth(ldomNode* element, int& pixels, int& percent)
{
    const StyleLength width = element->style()->width;
    // The division drops the fraction: 33.5% is taken as 33.
    if (width.isPercent())
        percent = clampToBoxRange(width.value / StyleLength::kOne);
    else if (!width.isUnspecified())
        pixels = clampToBoxRange(lengthToPixels(element, width, 0));
}

// What the parts of a table hand down to its cells.
struct Inherited {
    LineDirection direction;
    ldomNode* languageNode;
    TextLanguageConfig* language;
};

// Asks the language manager for the node that sets the language. inheritedBy repeats this just
// where a lang attribute stands and otherwise passes the known answer down.
Inherited searchedFor(const ldomNode* element, LineDirection direction)
{
    ldomNode* languageNode = element->document()->nodeByIndex(uint32_t(TextLanguageManager::langNodeIndexFor(element)));
    return {direction, languageNode, TextLanguageManager::getConfigForNode(languageNode)};
}

// Takes the outer values as a copy, so what one child changes doesn't reach its siblings.
Inherited inheritedBy(const ldomNode* element, Inherited outer)
{
    outer.direction = directionOf(element, outer.direction);
    return element->hasAttribute(AttributeId::lang) ? searchedFor(element, outer.direction) : outer;
}

// Walks the table's tree in document order and appends what it finds to the layout. The open row
// group is kept in _group, so that rows made meanwhile are entered in it; outside a group it is
// null.
class StructureReader {
public:
    explicit StructureReader(TableLayout& table) : _table(table) {}

    void readChildren(ldomNode* parent, Inherited outer, bool insideRow);

private:
    void readCell(ldomNode* element, Inherited inherited);
    void readGroup(ldomNode* element, Inherited inherited);
    void readColumn(ldomNode* element, int index);

    TableLayout& _table;
    TableRowGroup* _group = nullptr;
};

// Calls itself for rows, row groups and column groups. A row group inside a row or inside another
// group matches no branch, so it is passed over together with its content.
void StructureReader::readChildren(ldomNode* parent, Inherited outer, bool insideRow)
{
    int columnIndex = 0;
    for (int i = 0; ldomNode* child = parent->childAt(i); ++i) {
        const RenderMethod method = child->renderMethod();
        if (method == RenderMethod::invisible)
            continue;
        const Inherited inherited = inheritedBy(child, outer);

        // A killed child becomes no cell and takes no column. It gets a fresh box of placeholder
        // size instead.
        if (method == RenderMethod::killed) {
            child->resetRenderBox();
            givePlaceholderSize(child);
        } else if (method == RenderMethod::block || method == RenderMethod::final) {
            readCell(child, inherited);
        } else if (isRowGroup(method) && !insideRow && !_group) {
            readGroup(child, inherited);
        } else if (method == RenderMethod::tableRow) {
            // The row must be added before its children are read, since readCell puts a cell into
            // the last row of the table.
            _table.addRow(child, _group);
            readChildren(child, inherited, true);
        } else if (method == RenderMethod::tableColumnGroup) {
            readChildren(child, inherited, false);
        } else if (method == RenderMethod::tableColumn) {
            readColumn(child, columnIndex++);
        }
    }
}

void StructureReader::readCell(ldomNode* element, Inherited inherited)
{
    // Leaves before a row is made, so a caption in front of the first row doesn't create an empty
    // one. Of several captions the last one read stays.
    if (element->style()->display == Display::TableCaption) {
        _table.caption = element;
        _table.captionDirection = inherited.direction;
        _table.captionLanguageNode = inherited.languageNode;
        return;
    }

    // A loose cell before the first row gets a row without an element, which is why row->element
    // may be null later on. A loose cell after a row joins that row.
    TableRow& row = _table.rows.empty() ? _table.addRow(nullptr, _group) : *_table.rows.back();
    TableCell& cell = row.cells.emplace_back();
    cell.element = element;
    cell.row = &row;
    cell.colspan = cellSpanOf(element->attributeValue(_table.rubyTable ? AttributeId::rbspan : AttributeId::colspan));
    cell.rowspan = cellSpanOf(element->attributeValue(AttributeId::rowspan));
    cell.direction = inherited.direction;
    cell.languageNode = inherited.languageNode;
    cell.language = inherited.language;
    cell.verticalAlignment = alignmentOf(*element->style());
    readWidth(element, cell.width, cell.percent);
    // In this mode the style's width covers the content alone, so borders and paddings are added
    // to compare whole cells. They are resolved against a width of 0. A width in percent stays as
    // it is.
    if (cell.width > 0 && element->document()->hasBlockRenderingFlag(BRF_CONTENT_BOX_SIZES))
        cell.width += insetsOf(element, *element->style(), 0).horizontal();
}

// _group is set just while the children are read. It can go back to null instead of to an earlier
// group because readChildren opens no group within a group.
void StructureReader::readGroup(ldomNode* element, Inherited inherited)
{
    _table.rowGroups.push_back(std::make_unique<TableRowGroup>(TableRowGroup{element, element->renderMethod()}));
    _group = _table.rowGroups.back().get();
    readChildren(element, inherited, false);
    _group = nullptr;
}

void StructureReader::readColumn(ldomNode* element, int index)
{
    // The column must exist before it is indexed; a gap before it is filled with columns that have
    // no element.
    _table.ensureColumns(index + 1);
    TableColumn& column = *_table.columns[size_t(index)];
    column.element = element;
    readWidth(element, column.width, column.percent);
}

// Brings the items that match to the front, in their order. False when they stood there already.
template <class Range, class Predicate>
bool moveToFront(Range& items, Predicate matches)
{
    // stable_partition doesn't tell whether it moved anything, so the order is tested first. This
    // keeps a table with its header already in front from being marked as reordered.
    if (std::ranges::is_partitioned(items, matches))
        return false;
    std::stable_partition(items.begin(), items.end(), matches);
    return true;
}

} // namespace

// Reads digits and passes over other characters until 'd' or '%' ends the number. With a unit of
// 10, "12d" gives 120; "50%" gives -50, "3" gives 3 and an empty text gives 0.
int parseSpanValue(const String32& text, int unit)
{
    int64_t number = 0;
    for (const Char32 ch : text) {
        if (ch == 'd')
            return int(std::clamp<int64_t>(number * unit, INT32_MIN, INT32_MAX));
        if (ch == '%')
            return int(-number);
        // Held at INT32_MAX after each digit, so the next multiplication by 10 fits into 64 bits
        // however long the text is.
        if (ch >= '0' && ch <= '9')
            number = std::min<int64_t>(number * 10 + (ch - '0'), INT32_MAX);
    }
    return int(number);
}

// What is no usable count becomes 1: a missing number (0), a percentage (negative) or more than
// kMaxSpan.
int cellSpanOf(const String32& attributeValue)
{
    const int span = parseSpanValue(attributeValue);
    return span >= 1 && span <= kMaxSpan ? span : 1;
}

TableRow& TableLayout::addRow(ldomNode* rowElement, TableRowGroup* group)
{
    // Rows are held by pointer, so the addresses kept in cells and groups stay valid while the
    // vector grows and when rows change places.
    TableRow& row = *rows.emplace_back(std::make_unique<TableRow>());
    row.index = int(rows.size()) - 1;
    row.element = rowElement;
    row.group = group;
    if (group)
        group->rows.push_back(&row);
    return row;
}

// Grows the list and never shrinks it; columns that exist keep their data.
void TableLayout::ensureColumns(int count)
{
    for (int index = int(columns.size()); index < count; ++index)
        columns.push_back(std::make_unique<TableColumn>(TableColumn{.index = index}));
}

bool TableLayout::isRtl() const
{
    return direction == LineDirection::Rtl;
}

bool TableLayout::collapsesBorders() const
{
    return element->style()->borderCollapse == BorderCollapse::Collapse;
}

void TableLayout::buildStructure()
{
    StructureReader(*this).readChildren(element, searchedFor(element, direction), false);
}

// Only the first header and the first footer count; others stay where they are written.
void TableLayout::moveHeaderFooterRows()
{
    for (const RenderMethod method : {RenderMethod::tableHeaderGroup, RenderMethod::tableFooterGroup}) {
        const auto found = std::ranges::find(rowGroups, method, &TableRowGroup::method);
        if (found == rowGroups.end())
            continue;
        const TableRowGroup* moved = found->get();
        const bool isHeader = method == RenderMethod::tableHeaderGroup;
        // For the header the moved group itself matches and goes to the front. For the footer all
        // others match, so it sinks to the end: footer, body, header becomes header, footer, body
        // and then header, body, footer.
        reordered |= moveToFront(rowGroups, [=](const auto& group) { return (group.get() == moved) == isHeader; });
        // The operator |= evaluates its right side even when reordered is already true, so the
        // rows follow their group in any case.
        reordered |= moveToFront(rows, [=](const auto& row) { return (row->group == moved) == isHeader; });
    }
}

// The order of steps matters: rows take their final places before column widths are computed and
// cells laid out, because both work on the rows as they then stand.
TableSize renderTable(PageSplitContext& context, ldomNode* element, const TableRequest& request)
{
    TableLayout table{request, element};
    table.buildStructure();
    if (table.enhanced) {
        table.moveHeaderFooterRows();
        mathmlRestructureTable(table);
    }
    if (table.rubyTable && table.rows.size() >= 2) {
        std::swap(table.rows[0], table.rows[1]); // the annotation stands above its base
        table.reordered = true;
    }
    table.computeColumnWidths();

    if (table.enhanced && table.reordered) {
        // Children now lie in another order than in the tree, and the flag records this in the
        // table's box. Ruby tables are swapped on purpose and so cause no warning.
        ldomRenderBoxAccess(element).setBoxFlag(kBoxChildrenReordered);
        if (!table.rubyTable)
            element->document()->warnOnce("table rows/thead/tfoot re-ordered", kReorderedWarning);
    }
    const int height = table.layoutCells(context);
    if (table.enhanced) {
        markStackedChildren(*element);
        for (const auto& group : table.rowGroups)
            markStackedChildren(*group->element);
    }
    return {table.width, height};
}
