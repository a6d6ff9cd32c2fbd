// The four borders of an element's box, with mitred corners and the light and shade of the three-dimensional styles.
#pragma once

#include "core/basic_types.h"

class LVDrawBuf;
class ldomNode;
struct StyleRecord;

// `box` is the node's box in the buffer, `style` its style.
void drawNodeBorder(ldomNode* node, const StyleRecord& style, LVDrawBuf& buffer, const Rect& box);
