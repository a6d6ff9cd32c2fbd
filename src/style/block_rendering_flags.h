// The bits of a document's block rendering flags: which features of CSS layout are on. Styling, boxing and layout read
// the same word, and it stands in the settings and in cache files.
#pragma once

#include <cstdint>

constexpr uint32_t BRF_ENHANCED_LAYOUT = 0x1;       // without it, the legacy layout
constexpr uint32_t BRF_BREAK_WITHOUT_CONTENT = 0x2; // a forced page break counts also right after another

constexpr uint32_t BRF_MARGIN_COLLAPSING = 0x10;
constexpr uint32_t BRF_NEGATIVE_TOP_BOTTOM_MARGINS = 0x20;
constexpr uint32_t BRF_MOVE_UP_IN_MAIN_FLOW = 0x40;

constexpr uint32_t BRF_AUTO_MARGIN_PLACEMENT = 0x100;
constexpr uint32_t BRF_NEGATIVE_SIDE_MARGINS = 0x200;
constexpr uint32_t BRF_WIDER_THAN_CONTAINER = 0x400;
constexpr uint32_t BRF_BEYOND_PASS_EDGES = 0x800;

constexpr uint32_t BRF_CONTENT_BOX_SIZES = 0x1000; // paddings and borders are added to CSS widths and heights
constexpr uint32_t BRF_SIZES_IN_ANY_UNIT = 0x2000;
constexpr uint32_t BRF_CSS_WIDTHS = 0x4000;
constexpr uint32_t BRF_CSS_HEIGHTS = 0x8000;

constexpr uint32_t BRF_WRAP_FLOATS = 0x10000;      // each floating element gets a floatBox; without it nothing floats
constexpr uint32_t BRF_FLOATS_AS_BLOCKS = 0x20000; // a floating element is a block, and no inline content
constexpr uint32_t BRF_FLOAT_BOXES = 0x40000;      // floatBoxes are laid out as floats
constexpr uint32_t BRF_FLOATS_OUTLIVE_BLOCK = 0x100000;
constexpr uint32_t BRF_EXACT_FLOATS = 0x200000;

constexpr uint32_t BRF_BOX_INLINE_BLOCKS = 0x1000000; // inline blocks, and blocks in inline elements, get an inlineBox
constexpr uint32_t BRF_COMPLETE_TABLES = 0x2000000;   // tabularBoxes stand in for missing tables, rows and cells

constexpr uint32_t BRF_LEGACY = 0;
constexpr uint32_t BRF_FULL_FEATURED = 0x7FFFFFFF;
