// Block layout: gives every element below the given one its render box and reports the vertical content, line by line,
// to a PageSplitContext. Entered for the whole document, and again for each float, table cell and inline box.
#pragma once

#include <cstdint>

class BlockFlowState;
class PageSplitContext;
class ldomNode;

// What a caller puts into *baseline to ask for one. It comes back as the distance from the top of the pass.
constexpr int BASELINE_NONE = 0;
constexpr int BASELINE_LAST_LINE = 1;
constexpr int BASELINE_FIRST_LINE = 2;

// Lays the element out at x, y of its parent, in a container of that width, with the flags of its document. Glyphs may
// hang into the usable overflows. Returns the y below the element (legacy layout: its height with margins).
int layoutBlockElement(PageSplitContext& context, ldomNode* element, int x, int y, int width,
                       int usableLeftOverflow = 0, int usableRightOverflow = 0, int direction = 0,
                       int* baseline = nullptr);

// The same with BRF_ flags of the caller's choice; they decide between the enhanced and the legacy layout.
int dispatchBlockLayout(PageSplitContext& context, ldomNode* element, int x, int y, int width, int usableLeftOverflow,
                        int usableRightOverflow, int direction, int* baseline, uint32_t flags);

// One element of a running pass, x from its parent's box.
void layoutBlockEnhanced(BlockFlowState& flow, ldomNode* element, int x, int width, uint32_t flags);
