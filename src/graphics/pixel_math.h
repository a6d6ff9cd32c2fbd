// Colours, grays and dithering: the arithmetic that all draw buffers and images share.
// Grays are 0 black to 255 white; in a Color32 the top byte is transparency, 0 opaque and 255 invisible.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/basic_types.h"

constexpr uint32_t transparencyOf(Color32 color)
{
    return color >> 24;
}

// -- colour to gray ---------------------------------------------------------------------------------------------------

// The bits of a byte that hold a pixel of 1 to 8 bits.
constexpr uint8_t depthMask(int bitsPerPixel)
{
    return bitsPerPixel >= 1 && bitsPerPixel <= 8 ? uint8_t(0xFF00 >> bitsPerPixel) : 0;
}

// Red, twice green and blue: 0 to 1020.
constexpr uint32_t weightedGray(Color32 color)
{
    return ((color >> 16) & 0xFF) + ((color >> 7) & 0x1FE) + (color & 0xFF);
}

constexpr uint8_t colorToGray8(Color32 color)
{
    return uint8_t(weightedGray(color) / 4);
}

constexpr uint8_t colorToGrayMasked(Color32 color, int bitsPerPixel)
{
    return colorToGray8(color) & depthMask(bitsPerPixel);
}

// The byte that fills: at depths 1 and 2 it holds the pixel in every place.
constexpr uint8_t colorToGrayFill(Color32 color, int bitsPerPixel)
{
    const uint32_t gray = weightedGray(color);
    switch (bitsPerPixel) {
    case 1:
        return gray >= 512 ? 0xFF : 0;
    case 2:
        return uint8_t(gray / 256 * 0x55);
    case 3:
    case 4:
    case 8:
        return uint8_t(gray / 4) & depthMask(bitsPerPixel);
    default:
        return uint8_t(gray / 4);
    }
}

// -- gray to colour ---------------------------------------------------------------------------------------------------

// A stored gray pixel as 8 bits: a bit, a level of depth 2, or a byte whose top bits hold the level.
constexpr uint8_t expandGray(uint32_t pixel, int bitsPerPixel)
{
    switch (bitsPerPixel) {
    case 1:
        return pixel ? 0xFF : 0;
    case 2:
        return uint8_t((pixel & 3) * 0x55);
    case 3:
        return uint8_t((pixel >> 6) | ((pixel & 0xE0) >> 3) | (pixel & 0xE0));
    case 4:
        return uint8_t((pixel & 0xF0) | (pixel >> 4));
    default:
        return uint8_t(pixel);
    }
}

constexpr Color32 grayToColor(uint8_t gray)
{
    return gray * 0x010101u;
}

// -- 16-bit colours ---------------------------------------------------------------------------------------------------

constexpr uint16_t colorToRgb565(Color32 color)
{
    return uint16_t(((color >> 8) & 0xF800) | ((color >> 5) & 0x07E0) | ((color >> 3) & 0x001F));
}

constexpr Color32 rgb565ToColor(uint16_t pixel)
{
    return ((pixel << 8) & 0xF80000u) | ((pixel << 5) & 0x00FC00u) | ((pixel << 3) & 0x0000FFu);
}

// -- blending ---------------------------------------------------------------------------------------------------------

// A colour laid over a pixel: transparency 0 replaces the pixel, 255 leaves it.
constexpr Color32 blendColor32(Color32 pixel, Color32 color, uint32_t transparency)
{
    if (transparency == 0)
        return color;
    if (transparency >= 255)
        return pixel;
    const uint32_t opacity = 255 - transparency;
    // Red and blue in one multiplication: their products stay 16 bits apart.
    const uint32_t redBlue = ((color & 0xFF00FF) * opacity + (pixel & 0xFF00FF) * transparency) >> 8;
    const uint32_t green = ((color & 0x00FF00) * opacity + (pixel & 0x00FF00) * transparency) >> 8;
    return (redBlue & 0xFF00FF) | (green & 0x00FF00);
}

constexpr uint16_t blendRgb565(uint16_t pixel, uint16_t color, uint32_t transparency)
{
    if (transparency == 0)
        return color;
    if (transparency >= 255)
        return pixel;
    const uint32_t opacity = 255 - transparency;
    const uint32_t red = ((color & 0xF800) * opacity + (pixel & 0xF800) * transparency) >> 8;
    const uint32_t green = ((color & 0x07E0) * opacity + (pixel & 0x07E0) * transparency) >> 8;
    const uint32_t blue = ((color & 0x001F) * opacity + (pixel & 0x001F) * transparency) >> 8;
    return uint16_t((red & 0xF800) | (green & 0x07E0) | (blue & 0x001F));
}

// The colour between four neighbours, transparency included; fx and fy are the distance from the top left one in 1/16.
constexpr Color32 interpolateColors(Color32 topLeft, Color32 topRight, Color32 bottomLeft, Color32 bottomRight,
                                    uint32_t fx, uint32_t fy)
{
    // Two channels at a time: the weights add up to 256, so no sum reaches the next one.
    const auto channelPair = [=](int shift) {
        return (((topLeft >> shift) & 0xFF00FF) * (16 - fx) + ((topRight >> shift) & 0xFF00FF) * fx) * (16 - fy) +
               (((bottomLeft >> shift) & 0xFF00FF) * (16 - fx) + ((bottomRight >> shift) & 0xFF00FF) * fx) * fy;
    };
    return ((channelPair(0) >> 8) & 0x00FF00FF) | (channelPair(8) & 0xFF00FF00);
}

// -- opacity ----------------------------------------------------------------------------------------------------------
// Colours can be averaged only after they were weighted by their opacity: one that can't be seen must not count.

constexpr Color32 multipliedByOpacity(Color32 color)
{
    const uint32_t opacity = 255 - transparencyOf(color);
    if (opacity == 255)
        return color;
    const auto channel = [=](int shift) { return (((color >> shift) & 0xFF) * opacity + 127) / 255 << shift; };
    return (color & 0xFF000000) | channel(16) | channel(8) | channel(0);
}

constexpr Color32 dividedByOpacity(Color32 color)
{
    const uint32_t opacity = 255 - transparencyOf(color);
    if (opacity == 0 || opacity == 255)
        return color;
    const auto channel = [=](int shift) { return std::min(((color >> shift) & 0xFF) * 255 / opacity, 255u) << shift; };
    return (color & 0xFF000000) | channel(16) | channel(8) | channel(0);
}

// The colour of a pixel stored as blue, green, red and alpha, its colours premultiplied. Alpha is for the caller.
constexpr Color32 colorFromPremultipliedBgra(const uint8_t* pixel)
{
    const Color32 color = (255u - pixel[3]) << 24 | pixel[2] << 16 | pixel[1] << 8 | pixel[0];
    return dividedByOpacity(color) & kRgbBits;
}

// -- ordered dither ---------------------------------------------------------------------------------------------------
// x and y are counted from the corner of what is drawn.

uint8_t ditherTo1Bit(Color32 color, int x, int y);                    // 0 or 1
uint8_t ditherTo2Bits(Color32 color, int x, int y);                   // 0 to 3
uint8_t ditherToDepth(Color32 color, int x, int y, int bitsPerPixel); // depths 3 to 7: a byte with the level on top
uint8_t ditherTo16Levels(Color32 color, int x, int y);                // a byte that is a multiple of 17
