// Stretchy operators grow to their line, cell or column after ordinary layout has placed them.
// Only render boxes change; an operator whose box is marked as stretched is drawn fitted into it.
#pragma once

class ldomNode;

// For an inline box in a formula that has been placed on its line. The last two may grow.
void mathmlStretchInLine(ldomNode* inlineBox, int lineY, int lineBaseline, int lineHeight, int& neededBaseline,
                         int& neededHeight);

// For a cell of an `mtable` that is a final block.
void mathmlStretchInCell(ldomNode* cell);

// For an `munder`, `mover` or `munderover` with the attribute has-hstretch.
void mathmlStretchUnderOver(ldomNode* underOver);
