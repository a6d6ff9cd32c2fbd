/*
 * Tests the gray draw buffer against per-pixel definitions of its operations: filling, patterns,
 * dashes, inverting, turning, conversion, sampling and drawing images. Where old contents matter,
 * two buffers get the same noise and one of them is kept as the state before. Other tests fix the
 * rules around the pixels: how the clip follows changes, who owns the memory, and what happens
 * without pixels or with damaged memory.
 */
#include "graphics/gray_draw_buf.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "graphics/pixel_math.h"
#include "support/gray_pictures.h"
#include "support/synthetic_image.h"

namespace {

// A colour as pixelAt shows it after a fill.
uint32_t pixelOf(Color32 color, int depth)
{
    // Below depth 3 the fill byte holds several pixels, so only its lowest one is kept for
    // comparison. From depth 3 a pixel has a byte of its own.
    const uint8_t fill = colorToGrayFill(color, depth);
    return depth == 1 ? fill & 1 : depth == 2 ? fill & 3 : fill;
}

// What invertRectangle makes of a pixel. One-bit pixels stay as they are, two-bit ones swap only
// black and white, and deeper ones flip the whole byte, unused low bits included: 0xA0 becomes
// 0x5F.
uint32_t inverted(uint32_t pixel, int depth)
{
    switch (depth) {
    case 1:
        return pixel;
    case 2:
        return pixel == 0 ? 3 : pixel == 3 ? 0 : pixel;
    default:
        return ~pixel & 0xFF;
    }
}

// Each operation, at every depth and with edges anywhere in a byte, does to each pixel of the clipped rectangle what
// its definition says, and to no other.
TEST(GrayDrawBuf, DrawsExactlyThePixelsOfTheRectangle)
{
    constexpr Color32 kDark = 0x00404040;
    constexpr Color32 kLight = 0x80C0C0C0; // its transparency counts for nothing
    constexpr std::array<uint8_t, 4> kPattern = {0b10000001, 0b01101100, 0, 0b11110000};

    // The function expected gets buffer coordinates, not ones relative to the rectangle, and is
    // asked only for pixels inside both rectangle and clip.
    struct {
        const char* name;
        std::function<void(LVDrawBuf&, const Rect&)> draw;
        std::function<uint32_t(int x, int y, uint32_t old, int depth)> expected;
    } const operations[] = {
        {"fill", [](LVDrawBuf& buffer, const Rect& rect) { buffer.fillRectangle(rect, kLight); },
         [](int, int, uint32_t, int depth) { return pixelOf(kLight, depth); }},
        {"pattern",
         [&](LVDrawBuf& buffer, const Rect& rect) { buffer.fillRectangleWithPattern(rect, kDark, kLight, kPattern); },
         [&](int x, int y, uint32_t, int depth) {
             // The pattern is fixed to the buffer's origin, so neighbouring rectangles join
             // without a seam. Its highest bit is the leftmost pixel, and a set bit takes the
             // second colour: in row 0 columns 0 and 7 are light.
             return pixelOf(kPattern[size_t(y % 4)] >> (7 - x % 8) & 1 ? kLight : kDark, depth);
         }},
        {"dashes along x",
         [](LVDrawBuf& buffer, const Rect& rect) {
             // Dashes count from column 0 of the buffer as well. With 2 on and 3 off, a rectangle
             // that starts at 3 begins with a gap and has its first dash at 5 and 6.
             buffer.drawDashedLine(rect, kDark, 2, 3, DashDirection::Horizontal);
         },
         [](int x, int, uint32_t old, int depth) { return x % 5 < 2 ? pixelOf(kDark, depth) : old; }},
        {"dashes along y",
         [](LVDrawBuf& buffer, const Rect& rect) { buffer.drawDashedLine(rect, kDark, 1, 2, DashDirection::Vertical); },
         [](int, int y, uint32_t old, int depth) { return y % 3 < 1 ? pixelOf(kDark, depth) : old; }},
        {"dashes of no length",
         [](LVDrawBuf& buffer, const Rect& rect) {
             // The period is 0 here, so the position within it cannot be found with a remainder.
             // Nothing may be drawn.
             buffer.drawDashedLine(rect, kDark, 0, 0, DashDirection::Horizontal);
         },
         [](int, int, uint32_t old, int) { return old; }},
        {"invert", [](LVDrawBuf& buffer, const Rect& rect) { buffer.invertRectangle(rect); },
         [](int, int, uint32_t old, int depth) { return inverted(old, depth); }},
    };
    // Among them are one without width, one whose right edge lies before its left, one far larger
    // than the buffer, and one that starts and ends inside the same byte at one bit per pixel.
    const Rect rects[] = {{3, 1, 13, 5}, {0, 0, 37, 7},   {8, 2, 16, 3},      {9, 0, 10, 7},
                          {4, 4, 4, 6},  {20, 5, 12, 6},  {-50, -9, 900, 99}, {21, 6, 37, 7},
                          {5, 0, 7, 2},  {30, -3, 35, 2}, {12, 0, 24, 4}};
    // The last clip has its edges the wrong way round and must let nothing through.
    const Rect clips[] = {{0, 0, 37, 7}, {5, 1, 30, 6}, {10, 3, 11, 4}, {30, 5, 2, 1}};

    for (const int depth : kGrayDepths) {
        for (const auto& operation : operations) {
            for (const Rect& clip : clips) {
                for (const Rect& rect : rects) {
                    SCOPED_TRACE(testing::Message() << operation.name << " at depth " << depth << ", rectangle "
                                                    << rect.left << ", " << rect.top << ", " << rect.right << ", "
                                                    << rect.bottom << ", clip from " << clip.left);
                    LVGrayDrawBuf before(37, 7, depth);
                    LVGrayDrawBuf buffer(37, 7, depth);
                    fillWithNoise(before);
                    fillWithNoise(buffer);
                    buffer.setClipRectangle(clip);
                    operation.draw(buffer, rect);
                    ASSERT_NO_FATAL_FAILURE(expectPixels(buffer, [&](int x, int y) {
                        const uint32_t old = before.pixelAt(x, y);
                        // Both tests are needed, since the rectangle may reach beyond the clip.
                        const bool isDrawn = rect.isPointInside({x, y}) && clip.isPointInside({x, y});
                        return isDrawn ? operation.expected(x, y, old, depth) : old;
                    }));
                }
            }
        }
    }
}

TEST(GrayDrawBuf, StartsBlackAndIsClearedWhole)
{
    // Rows are filled up to whole bytes: 11 pixels of 2 bits are 22 bits, so 3 bytes. Depths 3 and
    // 4 take a byte for each pixel and keep the level in its high bits, which makes white 0xE0 and
    // 0xF0.
    struct {
        int depth;
        int rowBytes;
        uint8_t white;
    } const cases[] = {{1, 2, 0xFF}, {2, 3, 0xFF}, {3, 11, 0xE0}, {4, 11, 0xF0}, {8, 11, 0xFF}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.depth);
        LVGrayDrawBuf buffer(11, 3, c.depth);
        EXPECT_EQ(buffer.rowBytes(), c.rowBytes);
        EXPECT_EQ(buffer.backgroundColor(), 0xFFFFFFu);
        const auto bytes = [&] {
            // Takes the three rows as one block, including the unused bits at the row ends. This
            // relies on rows that follow each other without a gap.
            return std::vector<uint8_t>(buffer.rowPointer(0), buffer.rowPointer(2) + c.rowBytes);
        };
        EXPECT_EQ(bytes(), std::vector<uint8_t>(size_t(c.rowBytes) * 3, 0));

        // clearTo must ignore this small clip and set it back to the whole buffer.
        buffer.setClipRectangle({2, 2, 4, 3});
        buffer.clearTo(0xFFFFFF);
        EXPECT_EQ(bytes(), std::vector<uint8_t>(size_t(c.rowBytes) * 3, c.white));
        EXPECT_EQ(buffer.clipRect(), buffer.fullRect());
    }
}

TEST(GrayDrawBuf, KeepsTheClipInside)
{
    LVGrayDrawBuf buffer(20, 10, 4);
    buffer.setClipRectangle({-5, -5, 30, 20});
    EXPECT_EQ(buffer.clipRect(), (Rect{0, 0, 20, 10}));
    buffer.setClipRectangle({3, -5, 30, 7});
    EXPECT_EQ(buffer.clipRect(), (Rect{3, 0, 20, 7}));
    {
        // Puts back the clip and the text colour at the end of the block, so neither change below
        // may be seen after it.
        const DrawBufStateSaver saver(buffer);
        buffer.setForeground(0x123456);
        buffer.resetClipRectangle();
    }
    EXPECT_EQ(buffer.clipRect(), (Rect{3, 0, 20, 7}));
    EXPECT_EQ(buffer.textColor(), 0u);
}

TEST(GrayDrawBuf, InvertsAllBytes)
{
    LVGrayDrawBuf buffer(5, 1, 2);
    setPixel(buffer, 1, 0, 1);
    setPixel(buffer, 4, 0, 3);
    buffer.invertAll();
    EXPECT_EQ(buffer.pixelAt(0, 0), 3u);
    EXPECT_EQ(buffer.pixelAt(1, 0), 2u) << "unlike invertRectangle, which leaves grays";
    EXPECT_EQ(buffer.pixelAt(4, 0), 0u);
}

// Also where rows end inside a byte, as on screens of 758 pixels.
TEST(GrayDrawBuf, TurnsEveryPixel)
{
    for (const int depth : kGrayDepths) {
        // At one bit per pixel only the width 8 fills its bytes exactly.
        for (const int width : {1, 7, 8, 13, 22}) {
            constexpr int kHeight = 5;
            for (int turns = 0; turns < 4; ++turns) {
                SCOPED_TRACE(testing::Message() << turns << " turns of width " << width << " at depth " << depth);
                LVGrayDrawBuf before(width, kHeight, depth);
                LVGrayDrawBuf buffer(width, kHeight, depth);
                fillWithNoise(before);
                fillWithNoise(buffer);
                buffer.rotateBy(turns);
                ASSERT_EQ(buffer.bufferWidth(), turns % 2 ? kHeight : width);
                ASSERT_EQ(buffer.bufferHeight(), turns % 2 ? width : kHeight);
                ASSERT_NO_FATAL_FAILURE(expectPixels(buffer, [&](int x, int y) {
                    // Where the pixel at x, y came from, by the number of clockwise quarter turns.
                    // With width 7 and one turn, the new top right corner 4, 0 comes from 0, 5 - 1
                    // - 4, the old top left corner.
                    const Point sources[] = {
                        {x, y}, {y, kHeight - 1 - x}, {width - 1 - x, kHeight - 1 - y}, {width - 1 - y, x}};
                    return before.pixelAt(sources[turns].x, sources[turns].y);
                }));
            }
        }
    }
}

// The clip of before a quarter turn reaches outside the new buffer.
TEST(GrayDrawBuf, StaysInsideAfterAQuarterTurn)
{
    // The buffer becomes 3 wide and 40 high while its clip stays 40 wide and 3 high. Filling must
    // therefore respect the buffer's own width too, or it would write past the row ends.
    LVGrayDrawBuf buffer(40, 3, 2);
    buffer.rotateBy(1);
    EXPECT_EQ(buffer.clipRect(), (Rect{0, 0, 40, 3}));
    buffer.fillRectangle({0, 0, 40, 40}, 0xFFFFFF);
    expectPixels(buffer, [](int, int y) { return y < 3 ? 3 : 0; });
}

TEST(GrayDrawBuf, BecomesMonochrome)
{
    LVGrayDrawBuf levels(12, 2, 2);
    for (int x = 0; x < 12; ++x) {
        // Three columns for each of the four levels, from black at the left to white at the right.
        setPixel(levels, x, 0, uint32_t(x / 3));
        setPixel(levels, x, 1, uint32_t(x / 3));
    }
    // Conversion works in place, so the dithered variant needs its own copy made beforehand.
    LVGrayDrawBuf dithered(12, 2, 2);
    levels.copyTo(dithered, 0, 0);

    // Without dithering, levels 0 and 1 turn black and levels 2 and 3 white, which splits the row
    // in the middle.
    levels.convertToMonochrome(false);
    EXPECT_EQ(levels.bitsPerPixel(), 1);
    EXPECT_EQ(levels.rowBytes(), 2);
    EXPECT_EQ(pictureOf(levels), "######      \n"
                                 "######      \n");
    // Dithering leaves black and white areas solid. Of the six pixels of level 1 five are black,
    // and of those of level 2 four.
    dithered.convertToMonochrome(true);
    EXPECT_EQ(pictureOf(dithered), "####### #   \n"
                                   "#### ## #   \n");
}

TEST(GrayDrawBuf, ResizesToBlackPixelsOfItsOwn)
{
    uint8_t pixels[4 * 3] = {1, 2, 3};
    LVGrayDrawBuf buffer(4, 3, 8, pixels);
    EXPECT_EQ(buffer.pixelAt(2, 0), 3u);
    // The new pixels belong to the buffer, and the clip grows along: the fill below reaches all
    // six columns, although the buffer was four wide before.
    buffer.resizeTo(6, 2);
    buffer.fillRectangle({0, 0, 100, 1}, 0xFFFFFF);
    EXPECT_EQ(pictureOf(buffer), "      \n######\n");
    EXPECT_EQ(pixels[2], 3) << "the caller's pixels are left alone";
}

// Sizes may come from a book.
TEST(GrayDrawBuf, WithoutPixelsDrawsNothing)
{
    // The first size would overflow a 32-bit product, and the others have no area. None of them
    // gets memory, so the calls below must do nothing and the reading ones return 0 or null.
    const Point sizes[] = {{1 << 30, 1 << 30}, {0, 0}, {0, 100}, {100, -1}};
    for (const int depth : {1, 8}) {
        for (const Point& size : sizes) {
            LVGrayDrawBuf buffer(size.x, size.y, depth);
            const uint8_t glyph[1] = {0xFF};
            buffer.clearTo(0xFFFFFF);
            buffer.fillRectangle({0, 0, 10, 10}, 0xFFFFFF);
            buffer.blendGlyph(0, 0, {glyph, GlyphBitmapKind::Mono, 8, 1, 1}, nullptr);
            buffer.invertRectangle({0, 0, 10, 10});
            buffer.invertAll();
            // A quarter turn swaps the sides and a half turn does not, so both are tried.
            buffer.rotateBy(1);
            buffer.rotateBy(2);
            buffer.copyRescaled(LVGrayDrawBuf(3, 3, 8), 0, 0, 10, 10);
            // The buffer without pixels also serves as the source, for a copy and for rescaling.
            LVGrayDrawBuf other(3, 3, depth);
            buffer.copyTo(other, 0, 0);
            other.copyRescaled(buffer, 0, 0, 3, 3);
            EXPECT_EQ(buffer.pixelAt(0, 0), 0u);
            EXPECT_EQ(buffer.averageColorIn({0, 0, 160, 160}), 0u);
            EXPECT_EQ(buffer.rowPointer(0), nullptr);
        }
    }
}

TEST(GrayDrawBufDeathTest, EndsTheProcessWhenItsMemoryIsCorrupted)
{
    // An exit status keeps only 8 bits, so -5 arrives as 251.
    const testing::ExitedWithCode exitedWithMinus5(uint8_t(-5));
    // Writes one byte behind the last of the three rows, where a buffer with its own memory keeps
    // a guard. The damage is noticed only by a later call, here an inversion or a resize.
    // EXPECT_EXIT runs this in a child process, so the test itself goes on.
    const auto overrun = [](LVGrayDrawBuf& buffer) { buffer.rowPointer(2)[buffer.rowBytes()] = 0; };
    EXPECT_EXIT(
        {
            LVGrayDrawBuf buffer(5, 3, 2);
            overrun(buffer);
            buffer.invertRectangle({0, 0, 1, 1});
        },
        exitedWithMinus5, "corrupted bitmap buffer");
    EXPECT_EXIT(
        {
            LVGrayDrawBuf buffer(5, 3, 8);
            overrun(buffer);
            buffer.resizeTo(1, 1);
        },
        exitedWithMinus5, "corrupted bitmap buffer");
    EXPECT_EXIT(LVGrayDrawBuf(5, 3, 5), exitedWithMinus5, "wrong bpp");

    // Behind the 15 pixels lies a zero, the same value that overrun writes, and here it must not
    // end the process.
    uint8_t pixels[3 * 5 + 1] = {};
    LVGrayDrawBuf(5, 3, 8, pixels).invertRectangle({0, 0, 1, 1}); // the caller's memory has no guard
}

// Positions are in 1/16 pixel.
TEST(GrayDrawBuf, SamplesBetweenItsPixels)
{
    LVGrayDrawBuf buffer(3, 2, 8);
    const uint8_t values[2][3] = {{0, 160, 80}, {32, 255, 16}};
    for (int y = 0; y < 2; ++y) {
        for (int x = 0; x < 3; ++x)
            setPixel(buffer, x, y, values[y][x]);
    }
    EXPECT_EQ(buffer.interpolatedColorAt(16, 0), 160u);
    EXPECT_EQ(buffer.interpolatedColorAt(8, 0), 80u);
    // A quarter to the right and half a row down. The weights of the four pixels add up to 16 * 16
    // = 256, hence the shift by 8: 16352 >> 8 = 63.
    EXPECT_EQ(buffer.interpolatedColorAt(4, 8), (8u * (12 * 0 + 4 * 160) + 8u * (12 * 32 + 4 * 255)) >> 8);
    EXPECT_EQ(buffer.interpolatedColorAt(2 * 16 + 9, 16 + 9), 16u) << "the last pixel has no neighbour";

    // Covers the first two pixels of the top row whole: (0 + 160) / 2 = 80.
    EXPECT_EQ(buffer.averageColorIn({0, 0, 32, 16}), 80u);
    // The area takes 4/16 of each of two columns, 8/16 of the upper row and 4/16 of the lower one.
    // Weighted by these shares, the sum is 9712 over an area of 96, so 101.
    EXPECT_EQ(buffer.averageColorIn({12, 8, 20, 20}),
              (4 * 8 * 0 + 4 * 8 * 160 + 4 * 4 * 32 + 4 * 4 * 255) / (8u * 12u));
    // Only the part inside the buffer counts, which leaves the last pixel of the lower row.
    EXPECT_EQ(buffer.averageColorIn({40, 16, 999, 999}), 16u);
    // An area without width gives 0 instead of a division by zero.
    EXPECT_EQ(buffer.averageColorIn({16, 0, 16, 16}), 0u);
}

TEST(GrayDrawBuf, DithersImagesByItsOwnSwitch)
{
    const ImageSourceRef image(new SyntheticImage(1, 1, [](int, int) { return 0x848484; }));
    LVGrayDrawBuf buffer(4, 2, 1);
    // Neither a width of 0 nor a missing image draws anything or counts as a drawn image.
    buffer.drawImage(image, 0, 0, 0, 2, true);
    buffer.drawImage(ImageSourceRef(), 0, 0, 4, 2, true);
    EXPECT_EQ(buffer.drawnImageCount(), 0u);
    EXPECT_EQ(pictureOf(buffer), "####\n####\n");

    // The gray 0x84 lies just above the middle, so without dithering it turns white. The fourth
    // column stays black.
    buffer.drawImageDefault(image, 0, 0, 3, 2);
    EXPECT_EQ(pictureOf(buffer), "   #\n   #\n");
    buffer.setDitherImages(true);
    // The last argument says no, yet the image is dithered, because the buffer's own switch
    // decides.
    buffer.drawImage(image, 0, 0, 4, 2, false);
    EXPECT_EQ(pictureOf(buffer), "# # \n # #\n");
    EXPECT_EQ(buffer.drawnImageCount(), 2u);
    // The two images that were drawn cover 3 * 2 + 4 * 2 pixels, counted at their drawn size and
    // not at the source's single pixel.
    EXPECT_EQ(buffer.drawnPixelCount(), 14u);
}

} // namespace
