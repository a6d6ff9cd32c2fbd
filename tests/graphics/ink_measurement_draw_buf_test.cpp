/*
 * Checks that the buffer keeps the rectangle its drawing calls cover: each call that counts as ink
 * widens the area, and getInkArea reports it.
 */
#include "graphics/ink_measurement_draw_buf.h"

#include <gtest/gtest.h>

#include "graphics/images/image_source.h"

namespace {

// The pixel pointer is null, so measuring has to get by with the size, 5 wide and 7 high.
constexpr GlyphPixels kGlyph = {nullptr, GlyphBitmapKind::Gray, 5, 7, 5};

TEST(InkMeasurementDrawBuf, GrowsAroundWhatIsDrawn)
{
    LVInkMeasurementDrawBuf buffer(false, false);
    Rect ink = {1, 2, 3, 4};
    // Without ink the call returns false and must leave the caller's rectangle alone.
    EXPECT_FALSE(buffer.getInkArea(ink));
    EXPECT_EQ(ink, (Rect{1, 2, 3, 4}));
    EXPECT_EQ(buffer.clipRect(), (Rect{-1000, -1000, 1000, 1000}));

    buffer.fillRectangle({0, 0, 600, 800}, 0xFFFFFF); // the background
    EXPECT_FALSE(buffer.getInkArea(ink));
    buffer.blendGlyph(10, 20, kGlyph, nullptr);
    EXPECT_TRUE(buffer.getInkArea(ink));
    EXPECT_EQ(ink, (Rect{10, 20, 15, 27}));
    // The clip reaches 1000 beyond the ink on each side: 10 - 1000 = -990 and 27 + 1000 = 1027.
    EXPECT_EQ(buffer.clipRect(), (Rect{-990, -980, 1015, 1027}));

    buffer.drawImageDefault(ImageSourceRef(), -30, 22, 50, 2);
    // The line runs from 40 up to 30, and the area must still grow down to 40.
    buffer.drawDashedLine({12, 40, 14, 30}, 0, 1, 1, DashDirection::Vertical);
    buffer.getInkArea(ink);
    EXPECT_EQ(ink, (Rect{-30, 20, 20, 40}));

    buffer.clearTo(0);
    EXPECT_FALSE(buffer.getInkArea(ink));
}

TEST(InkMeasurementDrawBuf, IgnoresDecorationsOnDemand)
{
    LVInkMeasurementDrawBuf buffer(true, true);
    EXPECT_TRUE(buffer.drawsInvisibleContent());
    buffer.fillRectangle({0, 0, 9, 9}, 0);
    buffer.fillRectangleWithPattern({0, 0, 9, 9}, 0, 0, {});
    buffer.drawDashedLine({0, 0, 9, 9}, 0, 1, 1, DashDirection::Horizontal);
    Rect ink;
    EXPECT_FALSE(buffer.getInkArea(ink));
    buffer.blendGlyph(10, 20, kGlyph, nullptr);
    EXPECT_TRUE(buffer.getInkArea(ink));
    EXPECT_EQ(ink, (Rect{10, 20, 15, 27}));
}

} // namespace
