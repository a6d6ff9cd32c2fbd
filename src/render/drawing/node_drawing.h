// The painter of laid-out nodes: backgrounds, borders, list markers and text, a parent before its children.
// The view draws a page by drawing the root into a band; formatted text draws its inline boxes and floats through it;
// formulas measure with it where the ink of their parts lies.
#pragma once

#include "core/basic_types.h"

class LVDrawBuf;
class ldomHighlightSpanList;
class ldomNode;

// What is drawn of a node, and where. The spans are in document coordinates.
struct NodeDrawing {
    int bandTop = 0; // only what reaches into this band of the buffer is drawn
    int bandHeight = 0;
    Point origin{}; // from where the node's box counts; for the root: where the document begins
    int pageHeight = 0;
    const ldomHighlightSpanList* marks = nullptr;
    const ldomHighlightSpanList* bookmarks = nullptr;
    bool drawContent = true;
    bool drawBackground = true;
    bool skipOwnBorder = false;
    // The band joins a page that is drawn already, as a footnote does: the background image of a body stays inside the
    // clip, where else it would cover the page.
    bool isExcerpt = false;
};

// With the whole subtree.
void drawDocumentNode(ldomNode* node, LVDrawBuf& buffer, const NodeDrawing& drawing);

// How far the node's ink stays inside each edge of its box, below 0 where it reaches out. False, and the insets
// untouched, when the node draws nothing.
bool measureNodeInk(ldomNode* node, Rect& insets, bool drawHiddenContent, bool ignoreFillsAndLines = false,
                    bool skipOwnBorder = false, Rect* boxInParent = nullptr);
