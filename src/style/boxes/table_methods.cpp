/*
 * Works in two directions. initTableRendMethods() goes from a table down: it asks roleIn() what a
 * child is to its part, gives the method for that role and goes on through groups and rows to the
 * cells. completeTablesIn() goes up from a block: it boxes cells into rows, and rows and other
 * parts into tables, then starts the way down from those. Both plan their boxes with planRuns(). A
 * tabularBox carries no mark of what it stands for, so that is worked out from its place, its
 * method or its children.
 */
#include "style/boxes/table_methods.h"

#include <optional>

#include "dom/document.h"
#include "style/block_rendering_flags.h"
#include "style/boxes/autoboxing.h"
#include "style/boxes/child_edits.h"
#include "style/boxes/wrapper_boxes.h"

namespace {

bool isTabularBox(const ldomNode* node)
{
    return node->nameId() == ElementId::tabularBox;
}

// -- from a table down to its cells -----------------------------------------------------------------------------------

// What a child is to the part it stands in; nothing when it doesn't belong there.
std::optional<Display> roleIn(TablePart part, const ldomNode* child)
{
    // Display::None is a role as well: such a child is hidden by initChild() and not boxed. An
    // empty result makes a child stray, as text is in each part.
    if (child->isText())
        return std::nullopt;
    const Display display = displayOf(child);
    if (part == TablePart::ColumnGroup)
        return display == Display::TableColumn ? display : Display::None;
    if (display == Display::None)
        return display;

    const Display expected = part == TablePart::Row ? Display::TableCell : Display::TableRow;
    // A tabularBox stands for the part expected here, a cell in a row and a row elsewhere. One
    // that is a table itself is stray and needs a box around it.
    if (isTabularBox(child))
        return child->renderMethod() != RenderMethod::table ? std::optional(expected) : std::nullopt;
    const bool belongs =
        display == expected || (part == TablePart::Table && isTablePart(display) && display != Display::TableCell);
    return belongs ? std::optional(display) : std::nullopt;
}

// Wraps each longest run of children that `belongs` accepts, if `isWanted` accepts one of them too.
template <class Belongs, class IsWanted>
void planRuns(ChildEdits& edits, Belongs belongs, IsWanted isWanted)
{
    // For cell, cell, row, cell and a test for cells, the first run is 0 to 1 and the next starts
    // at 3: the row at 2 was just refused, so the loop steps over it.
    const ldomNode* parent = edits.parent();
    for (int first = 0; first < parent->childCount(); ++first) {
        int end = first;
        bool wanted = false;
        for (; end < parent->childCount() && belongs(parent->childAt(end)); ++end)
            wanted = wanted || isWanted(parent->childAt(end));
        if (wanted)
            edits.wrapTrimmed(first, end - 1, ElementId::tabularBox);
        first = end;
    }
}

void boxStrayContent(ldomNode* element, TablePart part)
{
    const auto isStray = [part](const ldomNode* child) { return !roleIn(part, child); };
    ChildEdits edits(element);
    planRuns(edits, isStray, isStray);
    for (ldomNode* box : edits.apply())
        box->initStyleFromParent();
}

// Blocks stay, and count as cells.
void dropStrayElement(ldomNode* element)
{
    const Display display = displayOf(element);
    // Goes by the order of the Display values. Enhanced layout drops what lies before Block as
    // well as what lies after Table; otherwise elements before Block keep their method.
    if (element->document()->hasBlockRenderingFlag(BRF_ENHANCED_LAYOUT)) {
        if (display < Display::Block || display > Display::Table)
            element->assignRenderMethod(RenderMethod::killed);
    } else if (display > Display::Table) {
        element->assignRenderMethod(RenderMethod::invisible);
    }
}

// Methods are chosen children first, so a cell has its own unless it is a new box.
void initCell(ldomNode* cell)
{
    const RenderMethod method = cell->renderMethod();
    if (method == RenderMethod::block || method == RenderMethod::final)
        return;
    chooseMethodOfBlock(cell);
    // A cell can't be the table as well, so a block box takes its place. It stands at the same
    // position, so the loop in initTableRendMethods() goes on undisturbed, and on a later pass
    // roleIn() takes the box for the cell.
    if (cell->renderMethod() == RenderMethod::table)
        completeBox(wrapElement(cell, ElementId::tabularBox), RenderMethod::block);
}

int initPart(ldomNode* element, RenderMethod method, TablePart part)
{
    element->assignRenderMethod(method);
    return initTableRendMethods(element, part);
}

int initChild(ldomNode* child, Display role)
{
    switch (role) {
    case Display::TableRowGroup:
        return initPart(child, RenderMethod::tableRowGroup, TablePart::RowGroup);
    case Display::TableHeaderGroup:
        return initPart(child, RenderMethod::tableHeaderGroup, TablePart::RowGroup);
    case Display::TableFooterGroup:
        return initPart(child, RenderMethod::tableFooterGroup, TablePart::RowGroup);
    case Display::TableRow:
        return initPart(child, RenderMethod::tableRow, TablePart::Row);
    case Display::TableColumnGroup:
        return initPart(child, RenderMethod::tableColumnGroup, TablePart::ColumnGroup);
    case Display::TableCell:
        initCell(child);
        return 1;
    case Display::TableColumn:
        child->assignRenderMethod(RenderMethod::tableColumn);
        return 0;
    case Display::TableCaption:
        child->assignRenderMethod(RenderMethod::final);
        return 0;
    default:
        child->assignRenderMethod(RenderMethod::invisible);
        return 0;
    }
}

// -- from stray parts up to a table -----------------------------------------------------------------------------------

bool isCell(const ldomNode* node)
{
    return displayOf(node) == Display::TableCell;
}

bool isRow(const ldomNode* node)
{
    if (!isTabularBox(node))
        return displayOf(node) == Display::TableRow;
    for (int i = 0; const ldomNode* child = node->childAt(i); ++i) {
        if (isCell(child))
            return true;
    }
    return false;
}

// Cells are left out, since by then they stand in rows. A row is fine in a row group and a column
// in a column group; the groups themselves want a table.
bool lacksTable(const ldomNode* child, Display parentDisplay)
{
    if (isRow(child))
        return !isRowGroup(parentDisplay);
    const Display display = displayOf(child);
    if (display == Display::TableColumn)
        return parentDisplay != Display::TableColumnGroup;
    return isTablePart(display) && display != Display::TableCell;
}

// What may stand among table parts without ending their run.
bool isNeutral(const ldomNode* node)
{
    return isTabularBox(node) || node->renderMethod() == RenderMethod::invisible;
}

// A box that holds just one such run is the one that was made for it before.
template <class IsPart>
bool isBoxOfRun(const ldomNode* element, IsPart isPart)
{
    if (!isTabularBox(element))
        return false;
    bool hasPart = false;
    for (int i = 0; const ldomNode* child = element->childAt(i); ++i) {
        if (isPart(child))
            hasPart = true;
        else if (!isNeutral(child))
            return false;
    }
    return hasPart;
}

template <class IsPart>
std::vector<ldomNode*> boxRuns(ldomNode* element, IsPart isPart)
{
    ChildEdits edits(element);
    // Neutral children may join a run, but without a true part among them no box is made.
    planRuns(
        edits, [&](const ldomNode* child) { return isPart(child) || isNeutral(child); }, isPart);
    return edits.apply();
}

} // namespace

int initTableRendMethods(ldomNode* element, TablePart part)
{
    if (part == TablePart::Table)
        element->assignRenderMethod(RenderMethod::table);
    // Strays are boxed before the loop, which then meets the boxes as rows or cells and goes down
    // into them.
    if (element->document()->hasBlockRenderingFlag(BRF_COMPLETE_TABLES))
        boxStrayContent(element, part);

    int cellCount = 0;
    for (int i = 0; ldomNode* child = element->childAt(i); ++i) {
        if (const std::optional<Display> role = roleIn(part, child))
            cellCount += initChild(child, *role);
        else if (child->isElement())
            dropStrayElement(child);
        child->makePersistent();
    }
    return cellCount;
}

// Of two cells and a visible paragraph, the cells first get a box as their row; isRow() knows it
// by its cells, so the second step puts a table box around it. The paragraph stays outside.
void completeTablesIn(ldomNode* block)
{
    const Display display = displayOf(block);
    if (display != Display::TableRow) {
        // This is such a row already; its table goes around it from the parent.
        if (isBoxOfRun(block, isCell))
            return;
        for (ldomNode* row : boxRuns(block, isCell))
            completeBox(row, RenderMethod::block);
    }

    const auto isPart = [display](const ldomNode* child) { return lacksTable(child, display); };
    // A box made for such a run becomes the table itself, or repeated passes would nest one in the
    // other.
    if (isBoxOfRun(block, isPart)) {
        initTableRendMethods(block, TablePart::Table);
        return;
    }
    for (ldomNode* table : boxRuns(block, isPart)) {
        table->initStyleFromParent();
        initTableRendMethods(table, TablePart::Table);
        table->makePersistent();
    }
}
