// The grid of a table: which columns and rows each cell covers, and the borders that follow from its neighbours.
#pragma once

struct TableLayout;

// Gives every cell its column, drops the rows and columns behind the last cell, and mirrors a right-to-left table.
void placeCellsOnGrid(TableLayout& table);

// Gives the cells styles in which every line of the grid is drawn once, by the cell below it or to its right, and takes
// the table's own border away.
void collapseTableBorders(TableLayout& table);
