/*
 * Draws synthetic pictures into gray and colour buffers and compares the resulting pixels with
 * expected ones. A test makes a picture from a function of x and y, sets the buffer's clip,
 * smoothing, inversion or dithering, and then draws, since those settings have to be in place
 * beforehand. The expected values come either from tables or from repeating the scaling sum and
 * passing the colour through pixelOf, which reduces it to what the depth can hold. The later tests
 * turn to sources that break the rules, empty sizes and huge ones.
 */
#include "graphics/image_drawing.h"

#include <gtest/gtest.h>

#include <memory>

#include "graphics/color_draw_buf.h"
#include "graphics/gray_draw_buf.h"
#include "graphics/pixel_math.h"
#include "support/gray_pictures.h"
#include "support/synthetic_image.h"

namespace {

// Depths below 16 go to the gray buffer, the last two to the colour buffer.
constexpr int kDepths[] = {1, 2, 3, 4, 8, 16, 32};

std::unique_ptr<LVBaseDrawBuf> makeBuffer(int width, int height, int depth)
{
    if (depth >= 16)
        return std::make_unique<LVColorDrawBuf>(width, height, depth);
    return std::make_unique<LVGrayDrawBuf>(width, height, depth);
}

// An opaque colour as pixelAt shows it once it is drawn.
uint32_t pixelOf(Color32 color, int depth)
{
    // Depths 1 and 2 mask the fill value down to the bits of one pixel. Depth 16 goes to RGB565
    // and back, because pixelAt reports a full colour without the lost low bits: pure red 0xFF0000
    // reads as 0xF80000.
    switch (depth) {
    case 1:
        return colorToGrayFill(color, 1) & 1;
    case 2:
        return colorToGrayFill(color, 2) & 3;
    case 16:
        return rgb565ToColor(colorToRgb565(color));
    case 32:
        return color;
    default:
        return colorToGrayMasked(color, depth);
    }
}

Color32 noise(int x, int y)
{
    // The product wraps in 32 bits, and the mask applies to the whole of it. It clears the top
    // byte, so that each colour is opaque. The sum inside is signed, so coordinates have to stay
    // small enough not to overflow it.
    return uint32_t(x * 7919 + y * 104729 + x * y * 3141) * 2654435761u & 0xFFFFFF;
}

ImageSourceRef makeImage(int width, int height, SyntheticImage::ColorAt colorAt = noise)
{
    return ImageSourceRef(new SyntheticImage(width, height, colorAt));
}

TEST(ImageDrawing, AGiantPictureIsNotSmoothed)
{
    // The left edge is 1 - 500000 = -499999. Page column 0 is thus column 499999 of the rectangle,
    // and 499999 * 2 / 1000000 gives source column 0, while the next one gives exactly 1.
    // Smoothing would mix black and white here, at the middle of the picture.
    constexpr int kGiant = 1000000;
    const ImageSourceRef image = makeImage(2, 1, [](int x, int) { return Color32(x == 0 ? 0x000000 : 0xFFFFFF); });
    LVColorDrawBuf page(2, 1, 32);
    page.setSmoothScaling(true);
    page.drawImage(image, 1 - kGiant / 2, 0, kGiant, 1, false);
    EXPECT_EQ(page.pixelAt(0, 0), 0x000000u);
    EXPECT_EQ(page.pixelAt(1, 0), 0xFFFFFFu);
}

TEST(ImageDrawing, ScalesIntoTheRectangleAndTheClip)
{
    constexpr int kWidth = 11;
    constexpr int kHeight = 7;
    constexpr Color32 kBackground = 0x5A5A5A;
    const ImageSourceRef image = makeImage(kWidth, kHeight);
    // In order: the picture's own size of 11 x 7, a smaller one, one that sticks out on all four
    // sides, one that runs off the right and bottom, and a single column that is stretched
    // downwards.
    const Rect places[] = {{3, 2, 14, 9}, {5, 1, 10, 4}, {-4, -3, 31, 20}, {17, 11, 40, 60}, {2, 2, 3, 14}};
    // The whole buffer, a part of it, and a single pixel.
    const Rect clips[] = {{0, 0, 21, 13}, {5, 3, 18, 12}, {7, 2, 8, 3}};
    for (const int depth : kDepths) {
        for (const Rect& clip : clips) {
            for (const Rect& place : places) {
                SCOPED_TRACE(testing::Message() << "depth " << depth << ", clip from " << clip.left << ", at "
                                                << place.left << ", " << place.top);
                const auto buffer = makeBuffer(21, 13, depth);
                buffer->clearTo(kBackground);
                buffer->setClipRectangle(clip);
                buffer->drawImage(image, place.left, place.top, place.width(), place.height(), false);
                // Source coordinates round down: in the place from 5 to 10, buffer column 7 has
                // offset 2 and shows source column 2 * 11 / 5 = 4. Whatever lies outside the clip
                // or the place must still hold the background.
                ASSERT_NO_FATAL_FAILURE(expectPixels(*buffer, [&](int x, int y) {
                    if (!clip.isPointInside({x, y}) || !place.isPointInside({x, y}))
                        return pixelOf(kBackground, depth);
                    return pixelOf(
                        noise((x - place.left) * kWidth / place.width(), (y - place.top) * kHeight / place.height()),
                        depth);
                }));
            }
        }
    }
}

TEST(ImageDrawing, BlendsAndInverts)
{
    // The top byte of a colour is its transparency: 0x00 is opaque, 0xFF invisible. The 16-bit
    // rows show that 0xF0 already counts as invisible and 0x0F as opaque; with 1 bit there is no
    // blending, and the change comes between 0x7F and 0x80.
    struct {
        int depth;
        Color32 background;
        Color32 color;
        uint32_t pixel;
        uint32_t inverted;
    } const cases[] = {
        {32, 0x102030, 0xFFABCDEF, 0x102030, 0x000000}, // invisible: black when inverted, at every depth
        {16, 0x102030, 0xF0ABCDEF, 0x102030, 0x000000},
        {8, 0x204060, 0xFFABCDEF, 0x40, 0x00},
        {4, 0x404040, 0xFFABCDEF, 0x40, 0x00},
        {2, 0x555555, 0xFFABCDEF, 1, 0},
        {1, 0xFFFFFF, 0x80000000, 1, 0},
        {32, 0x102030, 0x00ABCDEF, 0xABCDEF, 0x543210}, // opaque
        {16, 0x102030, 0x0FFF0000, 0xF80000, 0x00FCF8},
        {8, 0x204060, 0x00404040, 0x40, 0xBF},
        {4, 0x404040, 0x00ABABAB, 0xA0, 0x50},
        {2, 0x555555, 0x00ABABAB, 2, 1},
        {1, 0xFFFFFF, 0x7F7F7F7F, 0, 1},
        {1, 0x000000, 0x00808080, 1, 0},
        {32, 0xFFFFFF, 0x80000000, 0x7F7F7F, 0x808080},       // half transparent
        {32, 0xFF000000, 0x80123456, 0x80123456, 0x80EDCBA9}, // over nothing, the colour stays as it is
        {16, 0xFFFFFF, 0x80000000, 0x787C78, 0x808080},
        {8, 0xFFFFFF, 0x80000000, 0x7F, 0x80},
        {4, 0xFFFFFF, 0x80000000, 0x70, 0x80},
        {3, 0xFFFFFF, 0x80000000, 0x60, 0x80},
        {2, 0xFFFFFF, 0x80000000, 1, 2},
    };
    for (const auto& c : cases) {
        const ImageSourceRef image = makeImage(1, 1, [&](int, int) { return c.color; });
        for (const bool invert : {false, true}) {
            const auto buffer = makeBuffer(3, 1, c.depth);
            buffer->clearTo(c.background);
            buffer->setImageInversion(invert);
            buffer->drawImage(image, 1, 0, 1, 1, false);
            // Inversion applies to the blended result, in the levels of the depth. Half black on
            // white in 16 bits is 0x787C78, with red 15 of 31 and green 31 of 63; inverted they
            // are 16 and 32, which read as 0x80 each.
            EXPECT_EQ(buffer->pixelAt(1, 0), invert ? c.inverted : c.pixel)
                << "depth " << c.depth << ", colour " << std::hex << c.color << (invert ? ", inverted" : "");
        }
    }
}

// The mean of an even gray survives, with a little more contrast, and the pattern moves with the image.
TEST(ImageDrawing, DithersGrays)
{
    for (const int depth : kGrayDepths) {
        for (const Color32 gray : {0x00u, 0x50u, 0x80u, 0xB4u, 0xFFu}) {
            SCOPED_TRACE(testing::Message() << "depth " << depth << ", gray " << gray);
            LVGrayDrawBuf buffer(32, 32, depth);
            LVGrayDrawBuf moved(37, 35, depth);
            // The multiplication copies the gray into all three channels: 0x50 becomes 0x505050.
            const ImageSourceRef image = makeImage(32, 32, [=](int, int) { return gray * 0x010101; });
            for (LVGrayDrawBuf* target : {&buffer, &moved})
                target->setDitherImages(true);
            buffer.drawImageDefault(image, 0, 0, 32, 32);
            // The picture starts at 5, 3, so this clip hides its first 4 columns and 5 rows, which
            // is why the comparison below starts at x = 4 and y = 5. A pattern tied to the page or
            // the clip would not match the first buffer.
            moved.setClipRectangle({9, 8, 37, 35});
            moved.drawImageDefault(image, 5, 3, 32, 32);

            int sum = 0;
            for (int y = 0; y < 32; ++y) {
                for (int x = 0; x < 32; ++x) {
                    sum += expandGray(buffer.pixelAt(x, y), depth);
                    if (x >= 4 && y >= 5) {
                        ASSERT_EQ(moved.pixelAt(x + 5, y + 3), buffer.pixelAt(x, y)) << x << ", " << y;
                    }
                }
            }
            if (depth > 1) { // black and white alone are meant to part sharply
                // There are 32 * 32 = 1024 pixels. Pure black and pure white must come out without
                // a single stray dot, so they get no tolerance.
                EXPECT_NEAR(sum / 1024.0, gray, gray == 0 || gray == 255 ? 0 : 20);
            }
        }
    }
}

// Marks in the border of 12 x 12 pixels keep three pixels at each side as they are.
TEST(ImageDrawing, StretchesTheMiddleOfNinePatches)
{
    // Each inner pixel carries its own coordinates, x in the green byte and y in the blue one, so
    // the result tells which source pixel was used.
    const ImageSourceRef image = makeImage(12, 12, [](int x, int y) {
        const bool isMark = (y == 0 && x >= 4 && x < 8) || (x == 0 && y >= 4 && y < 8);
        const bool isBorder = x == 0 || y == 0 || x == 11 || y == 11;
        return isMark ? 0 : isBorder ? 0xFFFFFFFF : uint32_t(x << 8 | y);
    });
    ASSERT_TRUE(image->findNinePatchBorders());

    // Three columns stay at each end, and the 14 between them share source columns 4 to 7: the
    // i-th shows 4 + i * 4 / 14, which gives runs of 4, 3, 4 and 3.
    const int columns[] = {1, 2, 3, 4, 4, 4, 4, 5, 5, 5, 6, 6, 6, 6, 7, 7, 7, 8, 9, 10};
    const int rows[] = {1, 2, 9, 10}; // too low for all six: two at each side are left
    // Both rounds expect the same exact pixels, so a nine patch is not smoothed even when
    // smoothing is on.
    for (const bool smooth : {false, true}) {
        LVColorDrawBuf buffer(20, 4, 32);
        buffer.setSmoothScaling(smooth);
        buffer.drawImageDefault(image, 0, 0, 20, 4);
        expectPixels(buffer, [&](int x, int y) { return columns[x] << 8 | rows[y]; });
    }
}

TEST(ImageDrawing, SmoothsAnImageThatChangesItsSize)
{
    const ImageSourceRef image = makeImage(2, 2, [](int x, int) { return x ? 0xFFFFFF : 0x000000; });
    LVGrayDrawBuf buffer(8, 3, 8);
    buffer.setSmoothScaling(true);
    buffer.setClipRectangle({1, 0, 8, 2});
    buffer.drawImageDefault(image, 0, 0, 8, 3);
    // Pixel centres are mapped onto each other: column x lies at (x + 0.5) * 2 / 8 - 0.5 in the
    // source. Column 2 is at 0.125, and 0.125 * 255 rounds down to 31; positions before the first
    // or after the last centre take the edge colour.
    const uint32_t expected[] = {0, 0, 31, 95, 159, 223, 255, 255};
    expectPixels(buffer, [&](int x, int y) { return y < 2 ? expected[x] : 0; });

    // At its own size the picture must arrive unblended, although smoothing is still on. The clip
    // is still set too, so column 0 and row 2 stay 0.
    buffer.drawImageDefault(makeImage(8, 3), 0, 0, 8, 3);
    expectPixels(buffer, [&](int x, int y) { return x > 0 && y < 2 ? colorToGray8(noise(x, y)) : 0; });
}

TEST(ImageDrawing, SmoothsWithoutTheColoursOfWhatIsInvisible)
{
    constexpr Color32 kInvisibleWhite = 0xFFFFFFFF;
    constexpr Color32 kInvisibleBlack = 0xFF000000;
    struct Case {
        Color32 ink, gap, page;
        int expected;
    };
    // Each target pixel covers one ink column and one gap column, so the ink counts half. White
    // ink on white must stay 255; if the black of the gap were averaged in, about 191 would come
    // out.
    for (const Case& c :
         {Case{kBlackColor, kInvisibleWhite, kWhiteColor, 127}, Case{kWhiteColor, kInvisibleBlack, kWhiteColor, 255},
          Case{kWhiteColor, kInvisibleBlack, kBlackColor, 128}}) {
        LVGrayDrawBuf buffer(2, 2, 8);
        buffer.setSmoothScaling(true);
        buffer.clearTo(c.page);
        buffer.drawImageDefault(makeImage(4, 4, [&c](int x, int) { return x % 2 ? c.ink : c.gap; }), 0, 0, 2, 2);
        EXPECT_NEAR(int(buffer.pixelAt(1, 1)), c.expected, 2);
    }
}

TEST(ImageDrawing, StandsMisbehavingSources)
{
    for (const bool smooth : {false, true}) {
        SCOPED_TRACE(smooth);
        LVColorDrawBuf buffer(6, 6, 32);
        buffer.setSmoothScaling(smooth);
        // The source is altered before it is drawn, and the buffer is cleared to a colour the
        // picture lacks, so that untouched pixels can be told apart.
        const auto draw = [&](auto change) {
            SyntheticImage* image = new SyntheticImage(3, 3, [](int, int) { return 0xFFFFFF; });
            change(*image);
            buffer.clearTo(0x123456);
            buffer.drawImageDefault(ImageSourceRef(image), 0, 0, 6, 6);
        };

        // Rows numbered below 0 or past the last one must be ignored without disturbing the real
        // ones.
        draw([](SyntheticImage& image) {
            image.firstDecodedRow = -5;
            image.extraRows = 1000;
        });
        expectPixels(buffer, [](int, int) { return 0xFFFFFF; });

        // The rows that never came leave the buffer as it was.
        draw([](SyntheticImage& image) { image.extraRows = -1; });
        EXPECT_EQ(buffer.pixelAt(3, 0), 0xFFFFFFu);
        EXPECT_EQ(buffer.pixelAt(3, 5), 0x123456u);

        // Without the end of decoding, smoothing leaves even the first row undrawn, while plain
        // drawing has already put it in place as the row arrived.
        draw([](SyntheticImage& image) {
            image.extraRows = -1;
            image.endsDecoding = false;
        });
        EXPECT_EQ(buffer.pixelAt(3, 0), smooth ? 0x123456u : 0xFFFFFFu);
    }
}

TEST(ImageDrawing, DrawsNothingWithoutASize)
{
    for (const int depth : {8, 16, 32}) {
        const auto buffer = makeBuffer(4, 4, depth);
        buffer->setSmoothScaling(true);
        for (const Point& size : {Point{0, 4}, Point{4, 0}, Point{-3, 4}, Point{4, -3}})
            buffer->drawImageDefault(makeImage(2, 2), 0, 0, size.x, size.y);
        buffer->drawImageDefault(ImageSourceRef(), 0, 0, 4, 4);
        // Counted before the picture of 0 x 0 pixels is drawn; for that one only the unchanged
        // pixels are checked.
        EXPECT_EQ(buffer->drawnImageCount(), 0u);
        buffer->drawImageDefault(makeImage(0, 0), 0, 0, 4, 4);
        expectPixels(*buffer, [](int, int) { return 0; });
    }
}

// Sizes from a book: neither the source's nor the rectangle's costs memory beyond what is seen.
TEST(ImageDrawing, StandsHugeSizes)
{
    LVGrayDrawBuf buffer(4, 4, 8);
    buffer.setSmoothScaling(true);
    const ImageSourceRef image = makeImage(1 << 30, 1 << 30);
    LVImageScaledDrawCallback drawing(buffer, image, 0, 0, 4, 4, {false, false, true});
    // Decoding ends without a single row having been delivered, which the callback has to survive.
    drawing.endDecode(*image, true);

    // Buffer column 2 has offset 1000000002, and twice that over 2000000004 is exactly 1, so the
    // second source column starts there.
    buffer.setSmoothScaling(false);
    buffer.drawImageDefault(makeImage(2, 2, [](int x, int) { return x ? 0xFFFFFF : 0x404040; }), -1000000000,
                            -1000000000, 2000000004, 2000000004);
    expectPixels(buffer, [](int x, int) { return x < 2 ? 0x40 : 0xFF; });
}

} // namespace
