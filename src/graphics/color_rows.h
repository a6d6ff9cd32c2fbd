// Colours drawn over a row of pixels of any depth: blended by their transparency, turned to gray, dithered, inverted.
// The last step of drawing an image, and of copying between buffers of different depths.
#pragma once

#include <cstdint>
#include <span>

#include "core/basic_types.h"

struct ColorRowOptions {
    bool dither = false; // at the depths of gray buffers
    bool invert = false;
    Point position; // of the first colour in the picture, for the dither pattern
};

// The first colour goes to pixel x; the row holds them all. At depth 1, which can't blend, a pixel is drawn when it is
// more opaque than not.
void drawColorRow(uint8_t* row, int bitsPerPixel, int x, std::span<const Color32> colors,
                  const ColorRowOptions& options);
