// The directions of ldomNode::elementAtPoint and ldomDocument::positionAtPoint: what to take for a point that lies
// between boxes or beside the text. Forward is the first box that doesn't end above the point, backward the last one
// that doesn't start below it.
#pragma once

enum PointDirection : int {
    kPointExact = 0,   // the point must lie within the box's width
    kPointForward = 1, // these three take the word under the point
    kPointBackward = -1,
    kPointForwardToLineStart = 2,
    kPointBackwardToLineStart = -2,
    kPointForwardToLineEnd = 3,
    kPointBackwardToLineEnd = -3,
};
