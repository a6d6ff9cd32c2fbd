// A picture of the book on its page.
#pragma once

#include "core/basic_types.h"

class LVDrawBuf;
class ldomNode;

// The node is an image element. On a page that is white on black, what was drawn for white paper stays visible. A
// picture that can't be shown leaves a frame; where it is there, but can't be decoded, the frame says so.
void drawPicture(ldomNode* node, LVDrawBuf& buffer, const Rect& place);
