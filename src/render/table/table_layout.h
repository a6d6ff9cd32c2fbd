// Tables: the structure is read from the tree into rows, cells and columns, the columns get their widths, the cells are
// laid out, and the rows are placed and reported for page splitting. Fractions, scripts and ruby are small tables too.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/fingerprint.h"
#include "core/text/string_list.h"
#include "render/pages/page_split_context.h"
#include "style/render_method.h"
#include "style/style_codes.h"

class ldomNode;
class TextLanguageConfig;
struct TableRow;

struct TableColumn {
    int index = 0;
    int x = 0;
    int width = 0; // what the style asks for, later the result
    int percent = 0;
    bool isAuto = true;   // neither pixels nor a percentage were asked for
    bool isFixed = false; // takes no more part in the sharing of room
    int minWidth = 0;     // of its content
    int wordWidth = 0;    // of its longest word, where minWidth is of parts of words
    int maxWidth = 0;
    int64_t maxWidthSum = 0; // over all cells that touch it
    int cellCount = 0;
    int busyUntilRow = 0; // the first row that no cell from above reaches into
    ldomNode* element = nullptr;
};

enum class CellAlignment : uint8_t { baseline, top, middle, bottom };

struct TableCell {
    ldomNode* element = nullptr;   // null: only takes a place in the grid
    TableRow* row = nullptr;       // the first it occupies
    TableColumn* column = nullptr; // likewise, once the columns have their widths
    int colspan = 1;
    int rowspan = 1;
    LineDirection direction{};
    ldomNode* languageNode = nullptr; // the element whose language applies; null for the main one
    TextLanguageConfig* language = nullptr;
    CellAlignment verticalAlignment = CellAlignment::baseline;
    int width = 0; // what the style asks for, later the result
    int percent = 0;
    int minWidth = 0;    // of its content
    int wordWidth = 0;   // of its longest word or picture, where minWidth is of parts of them
    int insets = 0;      // beside its content, in all of these widths
    int spareInsets = 0; // of these, what gives way to a word that lacks room
    int maxWidth = 0;
    int blankEnd = 0; // of maxWidth: what a formula that is too wide can do without
    int height = 0;
    int baseline = 0;        // of its first line, from its top
    int alignmentHeight = 0; // what it offers as the row's baseline
    size_t linesEnd = 0;     // in the context of its row, where its lines follow those of the cells before it
    std::optional<Fingerprint> twinLayout{}; // of a cell in a formula: see TwinSearch::layoutIn()

    int firstColumn() const { return column->index; }
    int lastColumn() const { return column->index + colspan - 1; }
    int firstRow() const;
    int lastRow() const { return firstRow() + rowspan - 1; }
};

struct TableRowGroup {
    ldomNode* element = nullptr;
    RenderMethod method{};
    std::vector<TableRow*> rows{};
};

struct TableRow {
    int index = 0;
    ldomNode* element = nullptr; // null for a row made for loose cells, or by MathML
    TableRowGroup* group = nullptr;
    std::vector<TableCell> cells; // those that start in it
    int y = 0;                    // inside the table
    int height = 0;
    int baseline = 0;
    int extra = 0;                             // how far its cells reach into the rows below
    String32List linkIds;                      // the footnotes that its cells cite
    std::unique_ptr<PageSplitContext> context; // the lines of its cells, when the page may break inside it
};

inline int TableCell::firstRow() const
{
    return row->index;
}

// What block layout tells a table.
struct TableRequest {
    int top = 0;      // the y of its first line for the page context
    int width = 0;    // of the border box: what it may take
    int minWidth = 0; // where shrinking stops
    bool shrinkToFit = false;
    LineDirection direction{};
    bool keepRowsTogether = false;
    bool enhanced = false; // not called by the legacy layout
    bool rubyTable = false;
};

struct TableSize {
    int width = 0;
    int height = 0;
};

// Lays out everything inside the table; its own render box is the caller's.
TableSize renderTable(PageSplitContext& context, ldomNode* element, const TableRequest& request);

// One table while it is laid out. Its width becomes the one it takes.
struct TableLayout : TableRequest {
    ldomNode* element = nullptr;
    bool reordered = false;     // the rows don't stand in the order of their elements
    uint16_t mathElementId = 0; // the MathML construct that the table stands for
    ldomNode* caption = nullptr;
    LineDirection captionDirection{};
    ldomNode* captionLanguageNode = nullptr;
    std::vector<std::unique_ptr<TableRow>> rows{};
    std::vector<std::unique_ptr<TableColumn>> columns{};
    std::vector<std::unique_ptr<TableRowGroup>> rowGroups{};

    // The steps of renderTable, in their order.
    void buildStructure();
    void moveHeaderFooterRows();
    void computeColumnWidths();
    int layoutCells(PageSplitContext& context); // the table's height

    TableRow& addRow(ldomNode* rowElement = nullptr, TableRowGroup* group = nullptr);
    void ensureColumns(int count);
    bool isRtl() const;
    bool collapsesBorders() const;

    template <class Visitor>
    void forEachCell(Visitor visit)
    {
        for (const auto& row : rows) {
            for (TableCell& cell : row->cells)
                visit(cell);
        }
    }

private:
    // The steps of layoutCells that follow the cells' own layout (table_rows.cpp).
    void spreadRowspans();
    int placeRows(PageSplitContext& context, int captionHeight, bool splitRows);
    void placeCellsWithoutRow();
    void alignCellsVertically();
    void adjustMathRows();
    void placeRowGroups();
};

// The digits of the text as one number. A "d" ends it and multiplies it by unit, a "%" ends it and negates it.
int parseSpanValue(const String32& text, int unit = 0);
// The value of a colspan or rowspan attribute: 1 to 99, and 1 for whatever is not.
int cellSpanOf(const String32& attributeValue);
