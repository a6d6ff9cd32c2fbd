// Tells a swipe across the page from a tap.
#pragma once

#include <cstdlib>

#include "core/basic_types.h"

// 1 for the next page, which a finger pulls in to the left, -1 for the one before, 0 for a tap.
inline int pagesSwiped(Point down, Point up, int width)
{
    constexpr int kShortestSwipesInWidth = 10;
    const int distance = up.x - down.x;
    return std::abs(distance) * kShortestSwipesInWidth < width ? 0 : distance < 0 ? 1 : -1;
}
