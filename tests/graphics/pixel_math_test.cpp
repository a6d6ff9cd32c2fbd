/*
 * Pins down the integer arithmetic on colours and grays. Fixed examples cover the conversions to
 * gray, to filled bytes and to RGB565, while blending is compared with blendedChannel for the
 * transparencies between the two ends. The dithers run over every gray at every place of an 8 by 8
 * tile, and are then checked at single places of the table.
 */
#include "graphics/pixel_math.h"

#include <gtest/gtest.h>

namespace {

// The rule for one channel, which the code applies to several at once.
uint32_t blendedChannel(uint32_t pixel, uint32_t color, uint32_t transparency)
{
    // The weights add up to 255 but the shift divides by 256, so even equal values come out a
    // little darker: 255 * 255 >> 8 is 254.
    return ((255 - transparency) * color + transparency * pixel) >> 8;
}

TEST(PixelMath, turnsColoursIntoGrays)
{
    EXPECT_EQ(colorToGray8(0xFFFFFF), 255);
    // Red weighs a quarter and green a half, rounded down: 255 / 4 gives 63 and 255 / 2 gives 127.
    EXPECT_EQ(colorToGray8(0xFF0000), 63);
    EXPECT_EQ(colorToGray8(0x00FF00), 127);
    EXPECT_EQ(colorToGray8(0xFF000000), 0) << "transparency is no colour";
    EXPECT_EQ(colorToGrayMasked(0xFFFFFF, 3), 0xE0);
    EXPECT_EQ(colorToGrayMasked(0xFFFFFF, 16), 0);
}

TEST(PixelMath, fillsEveryPixelOfAByte)
{
    // At depths 1 and 2 a byte holds several pixels, so the level is repeated: 0x40 >> 6 is 1, and
    // 01 four times over is 0x55. At depths 3 and 4 the level stands once, in the high bits.
    struct {
        Color32 color;
        int depth;
        int fill;
    } const cases[] = {
        {0x808080, 1, 0xFF}, {0x7F7F7F, 1, 0x00}, {0x404040, 2, 0x55}, {0x3F3F3F, 2, 0x00}, {0xFFFFFF, 2, 0xFF},
        {0xFFFFFF, 3, 0xE0}, {0xFFFFFF, 4, 0xF0}, {0xABABAB, 4, 0xA0}, {0xABABAB, 8, 0xAB},
    };
    for (const auto& c : cases)
        EXPECT_EQ(colorToGrayFill(c.color, c.depth), c.fill) << std::hex << c.color << " at depth " << c.depth;
}

TEST(PixelMath, expandsStoredGrays)
{
    EXPECT_EQ(expandGray(1, 1), 255);
    EXPECT_EQ(expandGray(1, 2), 0x55);
    // Grays of 3 and 4 bits come in the high bits, and their pattern is repeated downwards: 010
    // becomes 01001001, which is 0x49. That way the brightest level reaches 255.
    EXPECT_EQ(expandGray(0xA0, 4), 0xAA);
    EXPECT_EQ(expandGray(0xE0, 3), 0xFF);
    EXPECT_EQ(expandGray(0x40, 3), 0x49);
    EXPECT_EQ(expandGray(0x33, 8), 0x33);
}

TEST(PixelMath, convertsRgb565)
{
    // Red 0xFF >> 3 is 31, green 0x80 >> 2 is 32 and blue 0x40 >> 3 is 8, which pack into 0xFC08.
    EXPECT_EQ(colorToRgb565(0xFF8040), 0xFC08);
    EXPECT_EQ(rgb565ToColor(0xFFFF), 0xF8FCF8u);
    // The counter is wider than 16 bits, since a uint16_t could never exceed 0xFFFF and the loop
    // would not end.
    for (uint32_t pixel = 0; pixel <= 0xFFFF; ++pixel)
        ASSERT_EQ(colorToRgb565(rgb565ToColor(uint16_t(pixel))), pixel);
}

TEST(PixelMath, blendsChannelByChannel)
{
    EXPECT_EQ(blendColor32(0xFFFFFF, 0x80FF0000, 0x80), 0xFE7F7Fu);
    // At 0 and 255 one of the two colours comes back exactly, which the rule with its shift would
    // not give. The loop below therefore leaves both ends out.
    EXPECT_EQ(blendColor32(0x123456, 0xABCDEF, 0), 0xABCDEFu);
    EXPECT_EQ(blendColor32(0x123456, 0xABCDEF, 255), 0x123456u);

    for (uint32_t transparency = 1; transparency < 255; ++transparency) {
        const auto blend = [transparency](uint32_t pixel, uint32_t color) {
            return blendedChannel(pixel, color, transparency);
        };
        // Channels near 0 lie beside channels near 255, so a carry or borrow into a neighbour
        // would show. The differing top bytes must leave no trace in the result.
        ASSERT_EQ(blendColor32(0x99FF0180, 0x0102FFFE, transparency),
                  blend(0xFF, 0x02) << 16 | blend(0x01, 0xFF) << 8 | blend(0x80, 0xFE));
        ASSERT_EQ(blendRgb565(31 << 11 | 1 << 5 | 17, 2 << 11 | 63 << 5 | 30, transparency),
                  blend(31, 2) << 11 | blend(1, 63) << 5 | blend(17, 30));
    }
}

TEST(PixelMath, undoesThePremultiplicationOfGlyphPictures)
{
    const uint8_t half[] = {0, 64, 128, 128};
    const uint8_t opaque[] = {1, 2, 3, 255};
    const uint8_t broken[] = {200, 0, 0, 100}; // brighter than its alpha allows
    // Each channel is divided by alpha: 128 * 255 / 128 is 255, and 64 * 255 / 128 is 127. In the
    // broken pixel 200 * 255 / 100 would be 510 and has to stop at 255.
    EXPECT_EQ(colorFromPremultipliedBgra(half), 0xFF7F00u);
    EXPECT_EQ(colorFromPremultipliedBgra(opaque), 0x030201u);
    EXPECT_EQ(colorFromPremultipliedBgra(broken), 0x0000FFu);
}

// Each dither leaves black black and white white, never gets darker for a lighter gray at the same place, and its mean
// over a tile follows the gray.
TEST(PixelMath, dithersToTheGrayInTheMean)
{
    struct {
        const char* name;
        int (*levelAt)(Color32, int, int);
        int white;
        int tolerance; // of the mean, in 1/255: few levels raise the contrast
    } const cases[] = {
        {"1 bit", [](Color32 c, int x, int y) { return int(ditherTo1Bit(c, x, y)); }, 1, 98},
        {"2 bits", [](Color32 c, int x, int y) { return int(ditherTo2Bits(c, x, y)); }, 3, 34},
        {"3 bits", [](Color32 c, int x, int y) { return int(ditherToDepth(c, x, y, 3)); }, 0xE0, 36},
        {"4 bits", [](Color32 c, int x, int y) { return int(ditherToDepth(c, x, y, 4)); }, 0xF0, 20},
        {"16 levels", [](Color32 c, int x, int y) { return int(ditherTo16Levels(c, x, y)); }, 255, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // One level for each place of the tile, kept from the gray before, because the order must
        // hold place by place and not just in the mean.
        int previous[64] = {};
        for (int gray = 0; gray <= 255; ++gray) {
            int sum = 0;
            for (int i = 0; i < 64; ++i) {
                const int level = c.levelAt(grayToColor(uint8_t(gray)), i % 8, i / 8);
                if (gray == 0 || gray == 255) {
                    ASSERT_EQ(level, gray == 0 ? 0 : c.white);
                }
                ASSERT_GE(level, previous[i]) << "gray " << gray << " at " << i % 8 << ", " << i / 8;
                previous[i] = level;
                sum += level;
            }
            // Scales the mean level to 0..255, whatever number the dither uses for white.
            ASSERT_NEAR(sum * 255.0 / (64 * c.white), gray, c.tolerance);
        }
    }
}

TEST(PixelMath, dithersByTheTable)
{
    EXPECT_EQ(ditherTo1Bit(0x808080, 0, 0), 0); // threshold 0
    EXPECT_EQ(ditherTo1Bit(0x808080, 2, 1), 1); // threshold 60
    // The table repeats every 8 pixels, so (10, 9) meets the same threshold as (2, 1).
    EXPECT_EQ(ditherTo1Bit(0x808080, 10, 9), 1);
    EXPECT_EQ(ditherTo2Bits(0x606060, 0, 0), 0);
    EXPECT_EQ(ditherTo2Bits(0x606060, 2, 1), 1);
    EXPECT_EQ(ditherToDepth(0x777777, 0, 0, 4), 0x60);
    EXPECT_EQ(ditherToDepth(0x777777, 2, 1, 4), 0x70);
    // Here the place (0, 0) yields the upper of the two levels, while in the dithers above it
    // yields the lower.
    EXPECT_EQ(ditherTo16Levels(0x181818, 0, 0), 0x22); // between 0x11 and 0x22
    EXPECT_EQ(ditherTo16Levels(0x181818, 1, 0), 0x11);
}

} // namespace
