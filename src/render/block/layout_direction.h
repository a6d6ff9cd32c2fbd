// The direction in which the lines of a block run, as layout hands it down and as render boxes keep it.
#pragma once

#include "style/style_codes.h"

constexpr int DIRECTION_UNSET = 0;
constexpr int DIRECTION_LTR = 1;
constexpr int DIRECTION_RTL = 3;

// The CSS property has the last word, over the "dir" attribute and the parent.
constexpr int applyStyleDirection(Direction styleDirection, int direction)
{
    switch (styleDirection) {
    case Direction::Unset:
        return DIRECTION_UNSET;
    case Direction::Ltr:
        return DIRECTION_LTR;
    case Direction::Rtl:
        return DIRECTION_RTL;
    default:
        return direction;
    }
}
