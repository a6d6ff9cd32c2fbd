/*
 * Checks LVColorDrawBuf pixel by pixel at 16 and 32 bits: fills, patterns, dashes, glyphs, copies
 * to other depths, scaling, quarter turns and resizing. The drawing tests clear a buffer to one
 * colour, set a clip, draw, and hand expectPixels a function that works out the colour for a
 * position. One set of expected colours serves both depths because stored() cuts it down to what
 * 16 bits can hold. A drawing that is shifted or spills over the clip thus shows up as a pixel
 * that differs.
 */
#include "graphics/color_draw_buf.h"

#include <gtest/gtest.h>

#include "graphics/gray_draw_buf.h"
#include "support/gray_pictures.h"

namespace {

constexpr int kColorDepths[] = {16, 32};

// A colour as a buffer of the depth gives it back.
Color32 stored(Color32 color, int depth)
{
    // The mask keeps 5 bits of red, 6 of green and 5 of blue. The lost low bits read back as
    // zeros, so white comes back as 0xF8FCF8.
    return depth == 16 ? color & 0xF8FCF8 : color;
}

// Gives each pixel its own colour, in steps that 16 bits can still tell apart: 8 for red and blue,
// 4 for green. Pixel (2, 1) becomes 0x100418.
void fillWithColors(LVColorDrawBuf& buffer)
{
    for (int y = 0; y < buffer.bufferHeight(); ++y) {
        for (int x = 0; x < buffer.bufferWidth(); ++x)
            buffer.fillRectangle({x, y, x + 1, y + 1}, uint32_t(x << 19 | y << 10 | (x + y) << 3));
    }
}

TEST(ColorDrawBuf, StoresColours)
{
    LVColorDrawBuf buffer(3, 2, 16);
    EXPECT_EQ(buffer.rowBytes(), 6);
    EXPECT_EQ(buffer.pixelAt(0, 0), 0u);
    buffer.clearTo(0x00FF8040);
    // Red 0xFF becomes 31, green 0x80 becomes 32 and blue 0x40 becomes 8, which packs to 31 << 11
    // | 32 << 5 | 8 = 0xFC08.
    EXPECT_EQ(reinterpret_cast<uint16_t*>(buffer.rowPointer(1))[2], 0xFC08);
    buffer.clearTo(0xFFFFFF);
    EXPECT_EQ(buffer.pixelAt(1, 1), 0xF8FCF8u);
    // Positions outside the buffer read as 0. The buffer is white here, so a read of a
    // neighbouring pixel would be noticed.
    EXPECT_EQ(buffer.pixelAt(3, 0), 0u);
    EXPECT_EQ(buffer.pixelAt(0, -1), 0u);

    LVColorDrawBuf deep(3, 2, 32);
    // The top byte isn't part of the colour proper, yet 32 bits have room for it and must give it
    // back.
    deep.clearTo(0x80FF8040);
    EXPECT_EQ(deep.pixelAt(2, 1), 0x80FF8040u);
}

TEST(ColorDrawBuf, DrawsExactlyThePixelsOfTheRectangle)
{
    constexpr Color32 kOld = 0xFFFFFF;
    constexpr Color32 kRed = 0xF80000;
    constexpr Color32 kBlue = 0x0000F8;
    // Right and bottom edges are exclusive. The rectangle starts left of the buffer and ends below
    // it, so what may change is its overlap with the clip: columns 2 to 12 and rows 2 to 7.
    const Rect clip = {2, 1, 15, 8};
    const Rect rect = {-3, 2, 13, 20};
    const Rect drawn = {2, 2, 13, 8};
    // The top byte of a colour is its transparency, with 0 for opaque. At 0x80 about half of the
    // white shows through the red, and each depth rounds in its own steps: at 16 bits blue falls
    // from 31 to 15, which reads back as 0x78, at 32 bits from 0xFF to 0x7F.
    struct {
        const char* name;
        void (*draw)(LVDrawBuf&, const Rect&);
        Color32 (*expected)(int x, int y, int depth);
    } const operations[] = {
        {"fill", [](LVDrawBuf& buffer, const Rect& area) { buffer.fillRectangle(area, kRed); },
         [](int, int, int) { return kRed; }},
        {"blend", [](LVDrawBuf& buffer, const Rect& area) { buffer.fillRectangle(area, 0x80FF0000); },
         [](int, int, int depth) -> Color32 { return depth == 16 ? 0xF07C78 : 0xFE7F7F; }},
        {"pattern",
         [](LVDrawBuf& buffer, const Rect& area) {
             buffer.fillRectangleWithPattern(area, kRed, kBlue, {0b10000001, 0b01101100, 0, 0b11110000});
         },
         [](int x, int y, int) {
             // The pattern is anchored to the buffer's origin and not to the rectangle, so
             // adjoining areas fit together. The highest bit is the leftmost pixel, and a set bit
             // takes the second colour: (8, 4) uses row 0 and its top bit, which gives blue.
             constexpr uint8_t kPattern[] = {0b10000001, 0b01101100, 0, 0b11110000};
             return kPattern[y % 4] >> (7 - x % 8) & 1 ? kBlue : kRed;
         }},
        {"dashes along x",
         [](LVDrawBuf& buffer, const Rect& area) {
             // Dashes are counted from the buffer's origin too. With 2 on and 3 off, columns 5, 6,
             // 10 and 11 turn red; counting from the rectangle's left edge at -3 would shift them.
             buffer.drawDashedLine(area, kRed, 2, 3, DashDirection::Horizontal);
         },
         [](int x, int, int) { return x % 5 < 2 ? kRed : kOld; }},
        {"dashes along y",
         [](LVDrawBuf& buffer, const Rect& area) { buffer.drawDashedLine(area, kRed, 1, 2, DashDirection::Vertical); },
         [](int, int y, int) { return y % 3 < 1 ? kRed : kOld; }},
        {"dashes of no length",
         [](LVDrawBuf& buffer, const Rect& area) { buffer.drawDashedLine(area, kRed, 0, 0, DashDirection::Vertical); },
         [](int, int, int) { return kOld; }},
        {"invert", [](LVDrawBuf& buffer, const Rect& area) { buffer.invertRectangle(area); },
         [](int, int, int) -> Color32 { return 0; }},
    };
    for (const int depth : kColorDepths) {
        for (const auto& operation : operations) {
            SCOPED_TRACE(testing::Message() << operation.name << ", depth " << depth);
            // The buffer is larger than the clip on all four sides, so spilling over any edge hits
            // a pixel that is compared.
            LVColorDrawBuf buffer(17, 9, depth);
            buffer.clearTo(kOld);
            buffer.setClipRectangle(clip);
            operation.draw(buffer, rect);
            expectPixels(buffer, [&](int x, int y) {
                return stored(drawn.isPointInside({x, y}) ? operation.expected(x, y, depth) : kOld, depth);
            });
        }
    }
}

// One pixel of a glyph, behind a column and a row that the clip hides.
TEST(ColorDrawBuf, BlendsEachKindOfGlyph)
{
    constexpr Color32 kOld = 0x2040E0;
    constexpr Color32 kColor = 0xFF8000;
    // The glyphs are 2 by 2 and only their last pixel is set. Whoever steps wrongly over the
    // hidden row or column reads a zero instead.
    constexpr uint8_t kMono[] = {0, 0x40};
    constexpr uint8_t kGray[] = {0, 0, 0, 0x80};
    // Three bytes a pixel, one coverage for each channel. Full red, half green and no blue turn
    // 0x2040E0 into 0xFF60E0; read as Bgr, the same bytes swap the roles of red and blue.
    constexpr uint8_t kRgb[] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0x80, 0};
    // Here the three coverages lie below each other, in three rows of the bitmap for each row of
    // pixels. The second pixel row starts at byte 6, so its second column is bytes 7, 9 and 11.
    constexpr uint8_t kRgbRows[] = {0, 0, 0, 0, 0, 0, 0, 0xFF, 0, 0x80, 0, 0};
    // The colour is already multiplied by its alpha, so only the old colour is scaled: red is 0x80
    // + 0x20 / 2 = 0x90. The text colour plays no part.
    constexpr uint8_t kBgra[] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x00, 0x40, 0x80, 0x80};
    struct {
        GlyphBitmapKind kind;
        const uint8_t* bytes;
        int pitch;
        Color32 expected;
    } const cases[] = {
        {GlyphBitmapKind::Mono, kMono, 1, 0xFF8000},       {GlyphBitmapKind::Gray, kGray, 2, 0x906070},
        {GlyphBitmapKind::Rgb, kRgb, 6, 0xFF60E0},         {GlyphBitmapKind::Bgr, kRgb, 6, 0x206000},
        {GlyphBitmapKind::RgbRows, kRgbRows, 2, 0xFF60E0}, {GlyphBitmapKind::BgrRows, kRgbRows, 2, 0x206000},
        {GlyphBitmapKind::Bgra, kBgra, 8, 0x906070},       {GlyphBitmapKind::Gray2, kGray, 2, kOld},
        {GlyphBitmapKind::Gray4, kGray, 2, kOld},
    };
    for (const auto& c : cases) {
        for (const int depth : kColorDepths) {
            // A null colour means the buffer's foreground. In the other case the foreground is a
            // colour that would be noticed if it were used in place of the one passed.
            for (const bool usesTextColor : {false, true}) {
                LVColorDrawBuf buffer(4, 4, depth);
                buffer.clearTo(kOld);
                buffer.setForeground(usesTextColor ? kColor : 0x123456);
                // The glyph crosses the edge of the clip, and its visible pixel is expected all
                // the same.
                buffer.setSkipClippedGlyphs(false);
                buffer.setClipRectangle({1, 1, 3, 3});
                buffer.blendGlyph(0, 0, {c.bytes, c.kind, 2, 2, c.pitch}, usesTextColor ? nullptr : &kColor);
                SCOPED_TRACE(testing::Message() << "kind " << int(c.kind) << ", depth " << depth);
                expectPixels(buffer, [&](int x, int y) { return stored(x == 1 && y == 1 ? c.expected : kOld, depth); });
            }
        }
    }
}

TEST(ColorDrawBuf, CopiesIntoEveryDepth)
{
    // The last colour survives 16 bits when the high bits of a channel are repeated in the low
    // ones: 0x84 is kept as 16, and 16 << 3 | 16 >> 2 is 0x84 again. So both source depths share
    // one table.
    constexpr Color32 kColors[] = {0xFFFFFF, 0x000000, 0xFF0000, 0x848284};
    // Gray values weigh green twice: red gives 255 / 4 = 0x3F, and 0x848284 gives (132 + 2 * 130 +
    // 132) / 4 = 0x83. Fewer bits keep the top of that, and 4 bits are read back in the upper half
    // of the byte.
    struct {
        int targetDepth;
        uint32_t old;
        uint32_t expected[4];
    } const cases[] = {
        {1, 1, {1, 0, 0, 1}},
        {2, 2, {3, 0, 0, 2}},
        {4, 0x50, {0xF0, 0x00, 0x30, 0x80}},
        {8, 0x55, {0xFF, 0x00, 0x3F, 0x83}},
        {16, 0x505450, {0xF8FCF8, 0x000000, 0xF80000, 0x808080}},
        {32, 0x555555, {0xFFFFFF, 0x000000, 0xFF0000, 0x848284}},
    };
    for (const int depth : kColorDepths) {
        LVColorDrawBuf source(4, 2, depth);
        for (int x = 0; x < 4; ++x)
            source.fillRectangle({x, 0, x + 1, 2}, kColors[x]);
        for (const auto& c : cases) {
            // Both buffers are built in each round, but only the one that fits the target depth is
            // drawn to. The other merely needs some depth.
            LVGrayDrawBuf gray(7, 4, c.targetDepth < 16 ? c.targetDepth : 8);
            LVColorDrawBuf color(7, 4, c.targetDepth);
            LVDrawBuf& target = c.targetDepth < 16 ? static_cast<LVDrawBuf&>(gray) : color;
            for (const bool leaveOutBlack : {false, true}) {
                SCOPED_TRACE(testing::Message() << "from " << depth << " to " << c.targetDepth
                                                << (leaveOutBlack ? " bits, on top" : " bits"));
                target.clearTo(0x555555);
                // The old value must differ from black's 0 at these depths as well, or a black
                // pixel that was left out would look like one that was copied.
                if (c.targetDepth == 1 || c.targetDepth == 2)
                    target.clearTo(0xAAAAAA);
                // Source column 0 lands on x 1, left of the clip, and source row 1 on y 3, below
                // it. That leaves columns 1 to 3 of row 0.
                target.setClipRectangle({2, 0, 5, 3});
                if (leaveOutBlack)
                    source.copyOnTop(target, 1, 2);
                else
                    source.copyTo(target, 1, 2);
                expectPixels(target, [&](int x, int y) {
                    const bool isCopied = x >= 2 && x < 5 && y == 2;
                    const bool isLeftOut = leaveOutBlack && isCopied && kColors[x - 1] == 0;
                    return isCopied && !isLeftOut ? c.expected[x - 1] : c.old;
                });
            }
        }
    }
}

// A copy takes over the top byte as it is and doesn't blend. The second source column falls off
// the target's right edge.
TEST(ColorDrawBuf, KeepsTransparencyInCopies)
{
    LVColorDrawBuf source(2, 1, 32);
    source.clearTo(0x80FF8040);
    LVColorDrawBuf target(2, 1, 32);
    source.copyTo(target, 1, 0);
    EXPECT_EQ(target.pixelAt(1, 0), 0x80FF8040u);
}

TEST(ColorDrawBuf, DrawsOtherBuffersScaled)
{
    // The left half of the source is black and the right half white, so at half the size column 1
    // comes from the black part and column 2 from the white one.
    LVGrayDrawBuf source(4, 4, 4);
    source.fillRectangle({2, 0, 4, 4}, 0xFFFFFF);
    for (const int depth : kColorDepths) {
        LVColorDrawBuf buffer(5, 4, depth);
        buffer.clearTo(0x808080);
        buffer.setClipRectangle({1, 0, 4, 3});
        buffer.copyRescaled(source, 1, 1, 2, 2);
        expectPixels(buffer, [&](int x, int y) {
            const bool isDrawn = x >= 1 && x < 3 && y >= 1 && y < 3;
            return !isDrawn ? 0x808080 : x == 1 ? 0 : stored(0xFFFFFF, depth);
        });
        // A target of no width and a source of no size must change nothing; neither gives a scale
        // that could be computed.
        buffer.copyRescaled(source, 0, 0, 0, 5);
        buffer.copyRescaled(LVGrayDrawBuf(0, 0, 8), 0, 0, 5, 5);
        EXPECT_EQ(buffer.pixelAt(1, 0), 0x808080u);
    }
}

TEST(ColorDrawBuf, Turns)
{
    for (const int depth : kColorDepths) {
        for (const int turns : {0, 1, 2, 3}) {
            SCOPED_TRACE(testing::Message() << turns << " quarter turns, depth " << depth);
            LVColorDrawBuf before(7, 4, depth);
            LVColorDrawBuf buffer(7, 4, depth);
            fillWithColors(before);
            fillWithColors(buffer);
            buffer.rotateBy(turns);
            ASSERT_EQ(buffer.bufferWidth(), turns % 2 ? 4 : 7);
            expectPixels(buffer, [&](int x, int y) {
                // Where the pixel at (x, y) came from, by number of clockwise quarter turns. After
                // one turn the top left pixel is the old bottom left one, (0, 3).
                const Point from[] = {{x, y}, {y, 3 - x}, {6 - x, 3 - y}, {6 - y, x}};
                return before.pixelAt(from[turns].x, from[turns].y);
            });
            // A turn swaps width and height, so a clip left from before could reach past the new
            // rows.
            buffer.fillRectangle({-9, -9, 99, 99}, 0); // whatever the clip is now
        }
    }
}

TEST(ColorDrawBuf, ChangesItsSize)
{
    LVColorDrawBuf buffer(3, 2, 16);
    buffer.clearTo(0xFFFFFF);
    buffer.setClipRectangle({1, 1, 2, 2});
    // Asking for the size it already has keeps pixels and clip; a new size starts with zeros and a
    // clip of the whole buffer.
    buffer.resizeTo(3, 2);
    EXPECT_EQ(buffer.pixelAt(0, 0), 0xF8FCF8u);
    EXPECT_EQ(buffer.clipRect(), (Rect{1, 1, 2, 2}));
    buffer.resizeTo(5, 4);
    EXPECT_EQ(buffer.pixelAt(0, 0), 0u);
    EXPECT_EQ(buffer.clipRect(), (Rect{0, 0, 5, 4}));

    alignas(4) uint8_t pixels[4 * 4] = {};
    LVColorDrawBuf borrower(2, 2, 32, pixels);
    // Pixels lent by the caller can't grow, so the request is ignored and drawing still goes to
    // the caller's array, up to its last byte.
    borrower.resizeTo(100, 100);
    EXPECT_EQ(borrower.bufferWidth(), 2);
    borrower.clearTo(0xFFFFFFFF);
    EXPECT_EQ(pixels[15], 0xFF);
}

// Of no size, or of one that no device has memory for.
TEST(ColorDrawBuf, DrawsNothingWithoutPixels)
{
    constexpr uint8_t kGlyph[] = {0xFF};
    // A side of 1 << 20 would take 4 terabytes, and its number of pixels doesn't fit an int. It
    // has to end up like a buffer of no size, with null rows.
    for (const int side : {0, -5, 1 << 20}) {
        LVColorDrawBuf buffer(side, side, 32);
        LVColorDrawBuf other(2, 2, 32);
        buffer.clearTo(0xFFFFFF);
        buffer.fillRectangle({0, 0, 9, 9}, 0xFFFFFF);
        buffer.blendGlyph(0, 0, {kGlyph, GlyphBitmapKind::Gray, 1, 1, 1}, nullptr);
        buffer.copyTo(other, 0, 0);
        buffer.copyRescaled(other, 0, 0, 9, 9);
        other.copyRescaled(buffer, 0, 0, 2, 2);
        other.copyTo(buffer, 0, 0);
        buffer.rotateBy(1);
        buffer.rotateBy(2);
        EXPECT_EQ(buffer.pixelAt(0, 0), 0u);
        EXPECT_EQ(buffer.rowPointer(0), nullptr);
        EXPECT_TRUE(buffer.fullRect().isEmpty());
        EXPECT_EQ(other.pixelAt(0, 0), 0u);
    }
}

} // namespace
