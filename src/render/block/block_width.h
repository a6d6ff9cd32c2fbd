// How wide a block is, how high its style wants it, and where it stands between the edges of its container.
#pragma once

#include <cstdint>

#include "style/css/style_value.h"

class BlockFlowState;
class ldomNode;
struct BlockElement;

// Fills in the element's width, height wish and least width, and turns its left margin into its distance from the
// container's edge. The content of a float or inline-block may get a style whose percentages are resolved.
void resolveBlockSize(const BlockFlowState& flow, BlockElement& element);

// Whether the BRF_ flags let a width or height in this unit count.
bool isSizeHonoured(StyleLength size, uint32_t flags);
// Tables size their own parts; the wrappers of layout follow their style whatever they stand for.
bool takesWidthFromStyle(const ldomNode* element);
