// How the weights of fonts compare: 400 is regular, 700 bold.
#pragma once

#include <cstdlib>

// Too near for the eye: a font of the one weight serves for the other.
inline bool weightsLookAlike(int a, int b)
{
    return std::abs(a - b) <= 24;
}
