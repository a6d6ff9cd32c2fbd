// Block layout: gives every element below the given one its render box and reports the vertical content, line by line,
// to a PageSplitContext. Entered for the whole document, and again for each float, table cell and inline box.
#pragma once

#include <cstdint>

class BlockFlowState;
class PageSplitContext;
class ldomNode;
enum class LineDirection : uint8_t;

// What a caller puts into *baseline to ask for one. It comes back as the distance from the top of the pass.
constexpr int BASELINE_NONE = 0;
constexpr int BASELINE_LAST_LINE = 1;
constexpr int BASELINE_FIRST_LINE = 2;

// Where a pass lays out its element: at x, y of the parent, in a container of that width.
struct LayoutArea {
    int x = 0;
    int y = 0;
    int width = 0;
    int usableLeftOverflow = 0; // room beside the container into which glyphs may hang
    int usableRightOverflow = 0;
    LineDirection direction{};
};

// With the flags of the element's document. Returns the y below the element (legacy layout: its height with margins).
int layoutBlockElement(PageSplitContext& context, ldomNode* element, const LayoutArea& area, int* baseline = nullptr);

// The same with BRF_ flags of the caller's choice; they decide between the enhanced and the legacy layout.
int dispatchBlockLayout(PageSplitContext& context, ldomNode* element, const LayoutArea& area, int* baseline,
                        uint32_t flags);

// One element of a running pass, x from its parent's box.
void layoutBlockEnhanced(BlockFlowState& flow, ldomNode* element, int x, int width, uint32_t flags);
