// Fractions, scripts, radicals and limits are laid out as small tables; these are the steps that table layout takes
// for them. All three leave other tables alone.
#pragma once

#include <cstdint>
#include <vector>

class ldomNode;
struct TableCell;
struct TableLayout;

// Turns the one row of cells that the markup gives into the rows of the construct, and sets mathElementId.
void mathmlRestructureTable(TableLayout& table);

// How much of a measured cell's width are the spaces that end it: all, when there is nothing else in it.
int mathmlBlankEndOf(const TableCell& cell);

// With the heights and baselines of the rows known, moves the parts to where mathematical typesetting wants them.
void mathmlPlaceTableCells(TableLayout& table);

// A cell as the measuring of intrinsic widths sees it.
struct MeasuredCell {
    int minWidth = 0;
    int maxWidth = 0;
    int colspan = 1;
    int rowspan = 1;
};
using MeasuredRows = std::vector<std::vector<MeasuredCell>>;

// Stacks the measured cells of a script or under/over element as mathmlRestructureTable will.
void mathmlRegroupWidthCells(uint16_t elementId, ldomNode* element, MeasuredRows& rows);
