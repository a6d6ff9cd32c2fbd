// The methods of a table's parts, and the tabularBox elements that stand in where a book leaves out a table, a row or a
// cell. Rows, columns and their groups get their methods from their table alone, top down; until then they are blocks.
// So block layout, which can't lay them out, never meets one, whatever surrounds it.
#pragma once

class ldomNode;

enum class TablePart { Table, ColumnGroup, RowGroup, Row };

// Gives the children of that part their methods, and so on down to the cells. Returns the number of cells.
int initTableRendMethods(ldomNode* element, TablePart part);

// Puts the cells among the children of a block into rows, and rows and other parts into tables.
void completeTablesIn(ldomNode* block);
