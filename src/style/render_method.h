// How layout treats an element. Chosen for every element once its children have theirs (style/boxes/); the numbers
// stand in the stored element records and so in cache files.
#pragma once

#include <cstdint>

enum class RenderMethod : uint8_t {
    invisible = 0, // neither laid out nor drawn
    killed = 1,    // misplaced content, shown as a small placeholder
    block = 2,     // a block of blocks
    final = 3,     // a block whose content is formatted into lines
    inlined = 4,   // content of a final block
    table = 5,
    tableRowGroup = 6,
    tableHeaderGroup = 7,
    tableFooterGroup = 8,
    tableRow = 9,
    tableColumnGroup = 10,
    tableColumn = 11,
};

// A block, a final block, a table or a part of one.
constexpr bool isBlockLevel(RenderMethod method)
{
    return method > RenderMethod::killed && method != RenderMethod::inlined;
}

constexpr bool isRowGroup(RenderMethod method)
{
    return method >= RenderMethod::tableRowGroup && method <= RenderMethod::tableFooterGroup;
}
