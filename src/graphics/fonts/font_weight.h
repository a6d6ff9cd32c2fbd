// The weights of fonts, and how they compare.
#pragma once

#include <cstdlib>

constexpr int kRegularWeight = 400;
constexpr int kBoldWeight = 700;
constexpr int kWeightToBold = kBoldWeight - kRegularWeight;

// Too near for the eye: a font of the one weight serves for the other.
inline bool weightsLookAlike(int a, int b)
{
    return std::abs(a - b) <= 24;
}
