// Gray draw buffers as the tests see them: raw pixel values, written and compared one by one.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "graphics/gray_draw_buf.h"

constexpr int kGrayDepths[] = {1, 2, 3, 4, 8};

// What pixelAt gives: a bit, a level of 0 to 3, or the byte.
inline void setPixel(LVGrayDrawBuf& buffer, int x, int y, uint32_t value)
{
    const int bits = buffer.bitsPerPixel() <= 2 ? buffer.bitsPerPixel() : 8;
    for (int bit = 0; bit < bits; ++bit) {
        const int position = x * bits + bit;
        uint8_t& byte = buffer.rowPointer(y)[position / 8];
        const uint8_t mask = uint8_t(0x80 >> position % 8);
        byte = value >> (bits - 1 - bit) & 1 ? byte | mask : byte & ~mask;
    }
}

// Every pixel another level, as far as there are levels. The bits behind the last pixel of a row stay as they are.
inline void fillWithNoise(LVGrayDrawBuf& buffer, uint32_t seed = 1)
{
    const int depth = buffer.bitsPerPixel();
    for (int y = 0; y < buffer.bufferHeight(); ++y) {
        for (int x = 0; x < buffer.bufferWidth(); ++x) {
            seed = seed * 1664525 + 1013904223;
            const uint32_t level = seed >> (32 - depth);
            setPixel(buffer, x, y, depth <= 2 ? level : level << (8 - depth));
        }
    }
}

// One character a pixel, '#' black to ' ' white, a line a row.
inline std::string pictureOf(const LVDrawBuf& buffer)
{
    constexpr char kShades[] = "#*+:-. ";
    std::string picture;
    for (int y = 0; y < buffer.bufferHeight(); ++y) {
        std::vector<Color32> colors(size_t(buffer.bufferWidth()));
        buffer.readRowColors(y, colors.data());
        for (const Color32 color : colors)
            picture += kShades[(color & 0xFF) * 6 / 255];
        picture += '\n';
    }
    return picture;
}

// Compares every pixel with expected(x, y).
template <class Expected>
void expectPixels(const LVDrawBuf& buffer, Expected expected)
{
    for (int y = 0; y < buffer.bufferHeight(); ++y) {
        for (int x = 0; x < buffer.bufferWidth(); ++x)
            ASSERT_EQ(buffer.pixelAt(x, y), uint32_t(expected(x, y))) << "pixel " << x << ", " << y;
    }
}
