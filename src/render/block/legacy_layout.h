// The older, simpler block layout, for documents whose rendering flags are 0. It knows no floats, no direction and no
// collapsing margins: every block is as wide as its container, and stands below the one before.
#pragma once

class PageSplitContext;
class ldomNode;

// x and y count from the parent's box. Returns the height that the element takes with its margins.
int layoutBlockLegacy(PageSplitContext& context, ldomNode* element, int x, int y, int width, int usableRightOverflow);
