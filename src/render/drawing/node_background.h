// The background image of an element, sized, repeated and placed as its style says.
#pragma once

#include "core/basic_types.h"

class LVDrawBuf;
class ldomNode;
struct StyleRecord;

// `box` is the area to fill in the buffer, `style` the node's style. Without such an image nothing is drawn.
void drawNodeBackgroundImage(ldomNode* node, const StyleRecord& style, LVDrawBuf& buffer, const Rect& box);
