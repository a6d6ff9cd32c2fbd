// The painter of laid-out nodes: backgrounds, borders, list markers and text, a parent before its children.
// The view draws a page by drawing the root into a band; formatted text draws its inline boxes and floats through it;
// formulas measure with it where the ink of their parts lies.
#pragma once

#include "core/basic_types.h"

class LVDrawBuf;
class ldomHighlightSpanList;
class ldomNode;

// Draws what of the node's subtree reaches into the band of dx by dy pixels at x0, y0 of the buffer. docX and docY move
// the node's box into the band: 0 and minus the start of the page for the root. The spans of marks and bookmarks are in
// document coordinates; either list may be null.
void drawDocumentNode(ldomNode* node, LVDrawBuf& buffer, int x0, int y0, int dx, int dy, int docX, int docY,
                      int pageHeight, const ldomHighlightSpanList* marks, const ldomHighlightSpanList* bookmarks,
                      bool drawContent = true, bool drawBackground = true, bool skipOwnBorder = false);

// The same for a band that joins a page which is drawn already, such as a footnote: the background image of a body
// stays inside the clip, where else it would cover the page.
void drawDocumentExcerpt(ldomNode* root, LVDrawBuf& buffer, int x0, int y0, int dy, int docY, int pageHeight,
                         const ldomHighlightSpanList* marks);

// How far the node's ink stays inside each edge of its box, below 0 where it reaches out. False, and the insets
// untouched, when the node draws nothing.
bool measureNodeInk(ldomNode* node, Rect& insets, bool drawHiddenContent, bool ignoreFillsAndLines = false,
                    bool skipOwnBorder = false, Rect* boxInParent = nullptr);
