// The directions of ldomNode::elementAtPoint and ldomDocument::positionAtPoint: what to take for a point that lies
// between boxes or beside the text. Forward is the first box that doesn't end above the point, backward the last one
// that doesn't start below it.
#pragma once

class ldomDocument;
class ldomXPointerBase;

enum PointDirection : int {
    kPointExact = 0,   // the point must lie within the box's width
    kPointForward = 1, // these three take the word under the point
    kPointBackward = -1,
    kPointForwardToLineStart = 2,
    kPointBackwardToLineStart = -2,
    kPointForwardToLineEnd = 3,
    kPointBackwardToLineEnd = -3,
};

struct DocRows {
    int top = 0;
    int bottom = 0;

    bool hold(int y) const { return y >= top && y < bottom; }
};

// Where a line ends the next one begins, and that may be on the next page.
ldomXPointerBase lastCharBefore(const ldomXPointerBase& end);

// The start of the first line that begins on these rows, or the end of the last one. It looks into every cell of a
// table row, while a point beside the text only leads to the outer ones. Unset when there is none.
ldomXPointerBase lineEdgeOnRows(const ldomDocument& document, DocRows rows, bool atEnd);
