/*
 * Compares copies between draw buffers, pixel by pixel, with a simple model of the result: copies
 * of the same gray depth, copies from gray to colour, and rescaling into gray. The first test
 * fills two buffers with the same noise, draws into one and uses the other as the record of what
 * was there before. Clips and positions outside the target are part of the model, so a stray write
 * shows as a wrong pixel.
 */
#include <gtest/gtest.h>

#include "graphics/color_draw_buf.h"
#include "graphics/gray_draw_buf.h"
#include "graphics/pixel_math.h"
#include "support/gray_pictures.h"

namespace {

// Rows that end inside a byte, at places that start inside one: exactly the pixels within the source and the clip are
// written.
TEST(GrayDrawBufCopy, CopiesPixelsOfTheSameDepth)
{
    // The source is 13 pixels wide and 6 high. At 40 it lies wholly to the right of the target,
    // and at -13 it ends just before column 0; neither may write anything. At 17, 4 it is cut at
    // the right and at the bottom.
    const Point positions[] = {{0, 0}, {3, 1}, {-5, -2}, {8, 2}, {17, 4}, {-1, 0}, {40, 0}, {-13, 1}};
    const Rect clips[] = {{0, 0, 27, 9}, {5, 2, 18, 8}, {9, 3, 10, 4}, {0, 0, 0, 0}};
    for (const int depth : kGrayDepths) {
        LVGrayDrawBuf source(13, 6, depth);
        fillWithNoise(source, 7);
        for (const Rect& clip : clips) {
            for (const Point& position : positions) {
                for (const bool leaveOutBlack : {false, true}) {
                    SCOPED_TRACE(testing::Message()
                                 << "depth " << depth << ", position " << position.x << ", " << position.y
                                 << ", clip from " << clip.left << (leaveOutBlack ? ", on top" : ""));
                    LVGrayDrawBuf before(27, 9, depth);
                    LVGrayDrawBuf target(27, 9, depth);
                    // Both get the same noise, which differs from that of the source made with 7.
                    // If the source had the same pattern, a missing copy could go unnoticed.
                    fillWithNoise(before);
                    fillWithNoise(target);
                    target.setClipRectangle(clip);
                    if (leaveOutBlack)
                        source.copyOnTop(target, position.x, position.y);
                    else
                        source.copyTo(target, position.x, position.y);
                    ASSERT_NO_FATAL_FAILURE(expectPixels(target, [&](int x, int y) {
                        const Point from = {x - position.x, y - position.y};
                        const bool isCopied = clip.isPointInside({x, y}) && source.fullRect().isPointInside(from);
                        // This is read even where from lies outside the source, so pixelAt has to
                        // cope with such points. The value is used only when isCopied holds.
                        const uint32_t pixel = source.pixelAt(from.x, from.y);
                        // A black source pixel, value 0, lets the old one show through in
                        // copyOnTop but overwrites it in copyTo.
                        return isCopied && (pixel || !leaveOutBlack) ? pixel : before.pixelAt(x, y);
                    }));
                }
            }
        }
    }
}

TEST(GrayDrawBufCopy, CopiesAWholeBuffer)
{
    LVGrayDrawBuf source(13, 6, 1);
    LVGrayDrawBuf target(13, 6, 1);
    fillWithNoise(source);
    source.copyTo(target, 0, 0);
    expectPixels(target, [&](int x, int y) { return source.pixelAt(x, y); });
}

TEST(GrayDrawBufCopy, FillsColourBuffersWithGrays)
{
    // Gray levels are widened by repeating their bits: 0x20 at depth 3 is the bits 001, which
    // become 00100100, or 0x24. In 16 bits, 0x24 gives 4 for red and blue and 9 for green,
    // together 0x2124.
    struct {
        int depth;
        uint32_t pixel;
        Color32 color;
        uint16_t rgb565;
    } const cases[] = {
        {1, 1, 0xFFFFFF, 0xFFFF},    {2, 1, 0x555555, 0x52AA},    {2, 3, 0xFFFFFF, 0xFFFF},
        {3, 0x20, 0x242424, 0x2124}, {4, 0xA0, 0xAAAAAA, 0xAD55}, {8, 0x47, 0x474747, 0x4228},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "depth " << c.depth);
        LVGrayDrawBuf source(3, 2, c.depth);
        // The copy goes to 0, 1, so this pixel arrives at 1, 2. The rest of the source stays
        // black.
        setPixel(source, 1, 1, c.pixel);

        LVColorDrawBuf target32(4, 4, 32);
        target32.clearTo(0x123456);
        // Column 0 of the source falls outside this clip, so the old colour must remain there.
        target32.setClipRectangle({1, 0, 4, 4});
        source.copyTo(target32, 0, 1);
        expectPixels(target32, [&](int x, int y) {
            const bool isCopied = x >= 1 && x < 3 && y >= 1 && y < 3;
            return !isCopied ? 0x123456 : x == 1 && y == 2 ? c.color : 0;
        });

        LVColorDrawBuf target16(4, 4, 16);
        // Red keeps five bits in this format, so it is read back as 0xF80000.
        target16.clearTo(0xFF0000);
        source.copyOnTop(target16, 0, 1);
        expectPixels(target16, [&](int x, int y) { return x == 1 && y == 2 ? rgb565ToColor(c.rgb565) : 0xF80000; });
    }
    LVGrayDrawBuf other(3, 2, 4);
    LVGrayDrawBuf source(3, 2, 8);
    source.clearTo(0xFFFFFF);
    source.copyTo(other, 0, 0);
    EXPECT_EQ(pictureOf(other), "###\n###\n") << "another gray depth receives nothing";
}

// A source of any depth keeps its brightness, at any size.
TEST(GrayDrawBufCopy, RescalesWithTheSourcesBrightness)
{
    for (const int depth : kGrayDepths) {
        for (const int sourceDepth : {1, 2, 3, 4, 8, 32}) {
            // The source is 16 by 8, so these sizes shrink it, enlarge it, and shrink its width
            // while enlarging its height.
            for (const Point& size : {Point{5, 4}, Point{33, 29}, Point{4, 20}}) {
                SCOPED_TRACE(testing::Message() << "depth " << sourceDepth << " to " << depth << ", width " << size.x);
                std::unique_ptr<LVDrawBuf> source;
                if (sourceDepth == 32)
                    source = std::make_unique<LVColorDrawBuf>(16, 8, 32);
                else
                    source = std::make_unique<LVGrayDrawBuf>(16, 8, sourceDepth);
                source->clearTo(0xFFFFFF);

                LVGrayDrawBuf target(37, 31, depth);
                target.setClipRectangle({3, 3, 30, 30});
                target.copyRescaled(*source, 1, 2, size.x, size.y);
                LVGrayDrawBuf expected(37, 31, depth);
                // White must come out as full white at the target's depth, without a gray edge.
                // For the size 5 by 4 the visible part is columns 3 to 5 and rows 3 to 5.
                expected.fillRectangle(intersection({1, 2, 1 + size.x, 2 + size.y}, {3, 3, 30, 30}), 0xFFFFFF);
                ASSERT_EQ(pictureOf(target), pictureOf(expected));
            }
        }
    }
}

TEST(GrayDrawBufCopy, RescalesColoursToGrays)
{
    LVColorDrawBuf source(2, 1, 32);
    source.fillRectangle({0, 0, 1, 1}, 0xFF0000);
    source.fillRectangle({1, 0, 2, 1}, 0x00FF00);
    LVGrayDrawBuf target(4, 1, 8);
    target.copyRescaled(source, 0, 0, 4, 1);
    // Gray is (red + 2 * green + blue) / 4, so pure red gives 63 and pure green 127. The second
    // pixel lies halfway between both and gives 381 / 4 = 95; the last has no right neighbour and
    // stays green.
    const int expected[] = {63, (127 + 2 * 127 + 0) / 4, 127, 127};
    expectPixels(target, [&](int x, int) { return expected[x]; });

    // Invisible colours leave what is there, half transparent ones mix with it.
    LVGrayDrawBuf over(3, 1, 8);
    over.clearTo(0x404040);
    LVColorDrawBuf transparent(3, 1, 32);
    // The top byte is transparency, not opacity: 0xFF is invisible and 0 covers fully.
    const Color32 colors[] = {0xFFFFFFFF, 0x80FFFFFF, 0x00FFFFFF};
    for (int x = 0; x < 3; ++x)
        reinterpret_cast<Color32*>(transparent.rowPointer(0))[x] = colors[x];
    over.copyRescaled(transparent, 0, 0, 3, 1);
    // Half transparent white has the weight 255 - 128 = 127 and the old gray 128, which makes
    // 40577 >> 8 = 158.
    const int mixed[] = {0x40, (255 * 127 + 128 * 0x40) >> 8, 255};
    expectPixels(over, [&](int x, int) { return mixed[x]; });
}

} // namespace
