// The margins, borders and paddings of an element in pixels, for block layout, tables and the measuring of widths.
#pragma once

#include <algorithm>
#include <cstdint>

class ldomNode;
struct StyleRecord;

// Render boxes keep horizontal measures and inner offsets in 16 bits.
constexpr int clampToBoxRange(int64_t pixels)
{
    return int(std::clamp<int64_t>(pixels, -INT16_MAX, INT16_MAX));
}

struct BoxEdges {
    int left = 0;
    int right = 0;
    int top = 0;
    int bottom = 0;

    int horizontal() const { return left + right; }
    int vertical() const { return top + bottom; }

    BoxEdges operator+(const BoxEdges& other) const
    {
        return {left + other.left, right + other.right, top + other.top, bottom + other.bottom};
    }
};

// Percentages refer to base. An automatic margin counts as 0.
BoxEdges marginsOf(ldomNode* element, const StyleRecord& style, int base);
BoxEdges paddingsOf(ldomNode* element, const StyleRecord& style, int base);
BoxEdges bordersOf(ldomNode* element, const StyleRecord& style);
BoxEdges insetsOf(ldomNode* element, const StyleRecord& style, int base); // borders and paddings
