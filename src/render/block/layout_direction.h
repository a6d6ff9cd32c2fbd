// From the styles' direction to the one in which the lines of a block run.
#pragma once

#include "style/style_codes.h"

// The CSS property has the last word, over the "dir" attribute and the parent.
constexpr LineDirection applyStyleDirection(Direction styleDirection, LineDirection direction)
{
    switch (styleDirection) {
    case Direction::Unset:
        return LineDirection::Unset;
    case Direction::Ltr:
        return LineDirection::Ltr;
    case Direction::Rtl:
        return LineDirection::Rtl;
    default:
        return direction;
    }
}
