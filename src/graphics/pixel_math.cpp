/*
 * Reduces colours to a few gray levels by ordered dithering. A table of 8 x 8 thresholds, repeated
 * in both directions, decides at each position whether a gray goes to the level below or above.
 * Results depend only on the arguments, so pixels can be handled in any order.
 */
#include "graphics/pixel_math.h"

namespace {

constexpr uint8_t kThresholds[8][8] = {
    {0, 32, 12, 44, 2, 34, 14, 46},   {48, 16, 60, 28, 50, 18, 62, 30}, {8, 40, 4, 36, 10, 42, 6, 38},
    {56, 24, 52, 20, 58, 26, 54, 22}, {3, 35, 15, 47, 1, 33, 13, 45},   {51, 19, 63, 31, 49, 17, 61, 29},
    {11, 43, 7, 39, 9, 41, 5, 37},    {59, 27, 55, 23, 57, 25, 53, 21},
};

// Of 1 to 64, spread otherwise: made for the 16 levels of the screen.
constexpr uint8_t kThresholds16[8][8] = {
    {1, 49, 13, 61, 4, 52, 16, 64},   {33, 17, 45, 29, 36, 20, 48, 32}, {9, 57, 5, 53, 12, 60, 8, 56},
    {41, 25, 37, 21, 44, 28, 40, 24}, {3, 51, 15, 63, 2, 50, 14, 62},   {35, 19, 47, 31, 34, 18, 46, 30},
    {11, 59, 7, 55, 10, 58, 6, 54},   {43, 27, 39, 23, 42, 26, 38, 22},
};

int thresholdAt(int x, int y)
{
    return kThresholds[y & 7][x & 7];
}

// 256 times the mean of the three channels.
int channelMean(Color32 color)
{
    // 85 stands for 256 / 3, so white gives 65025, which is 254 after the division by 256.
    return int(((color >> 16) & 0xFF) + ((color >> 8) & 0xFF) + (color & 0xFF)) * 85;
}

} // namespace

uint8_t ditherTo1Bit(Color32 color, int x, int y)
{
    const int mean = channelMean(color);
    if (mean < 4165)
        return 0;
    if (mean / 256 > 239)
        return 1;
    const int value = mean / 256 + thresholdAt(x, y);
    if (value < 38)
        return 0;
    // A mean of 128 turns white from threshold 33 on. Without the limit, sums from 289 up would
    // give 2.
    return value <= 282 ? uint8_t((value - 33) >> 7) : 1;
}

uint8_t ditherTo2Bits(Color32 color, int x, int y)
{
    const int mean = channelMean(color);
    if (mean < 1360)
        return 0;
    if (mean / 256 > 249)
        return 3;
    const int value = mean / 256 + thresholdAt(x, y);
    if (value < 38)
        return 0;
    // A mean of 100 gives 1 at threshold 40 and 2 at threshold 63.
    return value <= 282 ? uint8_t((value - 33) >> 6) : 3;
}

uint8_t ditherToDepth(Color32 color, int x, int y, int bitsPerPixel)
{
    const int gray = colorToGray8(color);
    if (gray < (1 << bitsPerPixel) - 1)
        return 0;
    if (gray >= 256 - (1 << bitsPerPixel))
        return depthMask(bitsPerPixel);
    const int shift = bitsPerPixel - 2;
    // At depth 4, gray 110 gives 111 at threshold 40 and 116 at threshold 60, masked to 0x60 and
    // 0x70. At depth 3 the value can leave 0 to 255 on both sides, hence the clamp.
    const int value = (thresholdAt(x, y) + (gray << shift) - 33) >> shift;
    return uint8_t(std::clamp(value, 0, 255)) & depthMask(bitsPerPixel);
}

uint8_t ditherTo16Levels(Color32 color, int x, int y)
{
    uint32_t value = colorToGray8(color) * 961u + 128;
    value += value >> 8;
    const uint32_t level = value >> 14;
    // Gray 100 is level 5 and fraction 57, so 57 of 64 positions get 102 and the others 85. White
    // is level 15 and fraction 1, which can round up to 16, hence the limit of 255.
    const uint32_t fraction = (value >> 8) & 63;
    const bool roundsUp = fraction >= kThresholds16[y & 7][x & 7];
    return uint8_t(std::min((level + roundsUp) * 17, 255u));
}
