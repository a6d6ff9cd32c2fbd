// The sizes that a book's text can be set in, in pixels, ascending: for the view's steps and for the font size menu.
#pragma once

#include <array>

inline constexpr auto kBookFontSizes = [] {
    constexpr int kSmallest = 16;
    constexpr int kLastOfFineSteps = 150;
    constexpr int kCoarseStep = 5;
    constexpr int kLeftOut = 245;

    std::array<int, 164> sizes{};
    int next = kSmallest;
    for (int& size : sizes) {
        size = next == kLeftOut ? next + kCoarseStep : next;
        next = size + (size < kLastOfFineSteps ? 1 : kCoarseStep);
    }
    return sizes;
}();
static_assert(kBookFontSizes.back() == 300);
