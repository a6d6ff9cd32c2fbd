/*
 * Compares RescaledSource, which delivers a scaled picture row by row, with the sampling methods
 * of the buffer it reads from. When both sides shrink, a pixel is the average of the source area
 * it covers; otherwise it is interpolated at one point. Gray buffers of each depth must also
 * deliver white as full white.
 */
#include "graphics/rescaled_source.h"

#include <gtest/gtest.h>

#include "graphics/color_draw_buf.h"
#include "graphics/gray_draw_buf.h"

namespace {

// Every pixel another colour, so that a sample from the wrong place shows.
void fillWithColors(LVColorDrawBuf& buffer)
{
    for (int y = 0; y < buffer.bufferHeight(); ++y) {
        for (int x = 0; x < buffer.bufferWidth(); ++x) {
            const Color32 color = uint32_t(x * 7919 + y * 104729 + x * y * 31) & 0xFFFFFF;
            reinterpret_cast<Color32*>(buffer.rowPointer(y))[x] = color;
        }
    }
}

TEST(RescaledSource, samplesAsTheBufferItself)
{
    constexpr int kWidth = 23;
    constexpr int kHeight = 17;
    LVColorDrawBuf source(kWidth, kHeight, 32);
    fillWithColors(source);

    // The sizes cover shrinking, equal size, growing, and one side shrinking while the other
    // grows. Only the first three shrink on both sides and are averaged.
    const Point sizes[] = {{7, 5}, {22, 16}, {1, 1}, {23, 17}, {40, 5}, {7, 60}, {100, 90}};
    for (const Point& size : sizes) {
        SCOPED_TRACE(testing::Message() << size.x << " x " << size.y);
        // The place starts away from the origin, so readRow has to count its rows from place.top.
        const Rect place = {3, -2, 3 + size.x, -2 + size.y};
        RescaledSource rescaled(source, place, place);
        EXPECT_EQ(rescaled.isAveraged(), size.x < kWidth && size.y < kHeight);

        std::vector<Color32> row(size_t(size.x));
        for (int y = 0; y < size.y; ++y) {
            rescaled.readRow(place.top + y, row.data());
            // Positions are in sixteenths of a source pixel. For 5 rows, row 1 begins at 1 * 17 *
            // 16 / 5 = 54, a little over 3 source rows down, and ends at 108, where row 2 begins.
            const int top = y * kHeight * 16 / size.y;
            const int bottom = (y + 1) * kHeight * 16 / size.y;
            for (int x = 0; x < size.x; ++x) {
                const int left = x * kWidth * 16 / size.x;
                const int right = (x + 1) * kWidth * 16 / size.x;
                ASSERT_EQ(row[size_t(x)], rescaled.isAveraged() ? source.averageColorIn({left, top, right, bottom})
                                                                : source.interpolatedColorAt(left, top))
                    << x << ", " << y;
            }
        }
    }
}

TEST(RescaledSource, seesGraysAtTheirFullBrightness)
{
    for (const int depth : {1, 2, 3, 4, 8}) {
        LVGrayDrawBuf source(9, 9, depth);
        source.clearTo(0xFFFFFF);
        Color32 colors[3] = {};
        // The second rectangle limits what is read: columns 1 to 3 of the 4, so exactly three
        // colours are written.
        RescaledSource(source, {0, 0, 4, 4}, {1, 1, 4, 4}).readRow(1, colors);
        EXPECT_EQ(colors[0], 0xFFFFFFu) << "depth " << depth;
        EXPECT_EQ(colors[2], 0xFFFFFFu) << "depth " << depth;
    }
}

} // namespace
