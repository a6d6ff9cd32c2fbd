/*
 * Draws glyph bitmaps of several kinds into gray buffers and compares the result with a plain
 * per-pixel model, blended(). The tests cover the mixing of text colour and background at each
 * gray depth, the treatment of glyphs that cross the clip's top or bottom edge, and the kinds a
 * buffer cannot draw. In the last case the buffer must stay as it was and, for some kinds, write
 * an error to the log.
 */
#include <gtest/gtest.h>

#include <vector>

#include "graphics/gray_draw_buf.h"
#include "graphics/pixel_math.h"
#include "support/gray_pictures.h"
#include "support/recording_log.h"

namespace {

constexpr int kWidth = 19;
constexpr int kHeight = 9;

// A glyph of any kind whose bytes are all different.
struct TestGlyph {
    // Does not copy well: pixels points into _bytes, so the pixels of a copy would still refer to
    // the bytes of the original.
    TestGlyph(GlyphBitmapKind kind, int width, int height)
    {
        // A row of 11 pixels takes 2 bytes for Mono, 44 for Bgra and 11 otherwise.
        const int bytes = kind == GlyphBitmapKind::Mono   ? (width + 7) / 8
                          : kind == GlyphBitmapKind::Bgra ? width * 4
                                                          : width;
        for (int i = 0; i < bytes * height; ++i)
            _bytes.push_back(uint8_t(i * 37 + i * i * 3 + 5));
        // Makes sure that full coverage and none both occur. This needs at least two bytes.
        if (kind == GlyphBitmapKind::Gray)
            _bytes[0] = 255, _bytes[1] = 0;
        // Set only after the last push_back, since a growing vector moves its bytes and would
        // leave the pointer behind.
        pixels = {_bytes.data(), kind, width, height, bytes};
    }
    const uint8_t* row(int y) const { return _bytes.data() + y * pixels.pitch; }

    GlyphPixels pixels;

private:
    std::vector<uint8_t> _bytes;
};

// What a glyph pixel makes of the one below it.
uint32_t blended(const TestGlyph& glyph, int x, int y, uint32_t old, Color32 textColor, int depth)
{
    const uint8_t* row = glyph.row(y);
    switch (glyph.pixels.kind) {
    case GlyphBitmapKind::Mono:
        // The leftmost pixel is the highest bit: x = 9 is tested with 0x40 in the second byte.
        if (!(row[x / 8] & (0x80 >> x % 8)))
            return old;
        // On one bit per pixel, text is black whatever its colour. On two, the gray 0x50 becomes
        // level 1.
        return depth == 1 ? 0 : depth == 2 ? colorToGray8(textColor) >> 6 : colorToGrayMasked(textColor, depth);
    case GlyphBitmapKind::Gray: {
        if (depth == 2) {
            // Coverage is reduced to 0 to 3 before mixing, and the 1 added below rounds to the
            // nearest level. Text level 1 with coverage 2 over level 3 gives (2 + 3 + 1) / 3 = 2.
            const uint32_t coverage = row[x] >> 6;
            return ((colorToGray8(textColor) >> 6) * coverage + (3 - coverage) * old + 1) / 3;
        }
        const uint32_t gray = colorToGrayMasked(textColor, depth);
        // Adding 127 rounds the division, and the mask then drops the bits that the depth does not
        // keep. At depth 4, gray 0x50 with coverage 128 over 0xF0 gives 40847 / 255 = 160, which
        // is 0xA0.
        return (old * (255u - row[x]) + row[x] * gray + 127) / 255 & depthMask(depth);
    }
    default: {
        const uint8_t* pixel = row + x * 4;
        // Coloured pixels bring their own colour, so the text colour is not used; the fourth byte
        // is the weight.
        const uint32_t gray = colorToGrayMasked(colorFromPremultipliedBgra(pixel), depth);
        return (old * (255u - pixel[3]) + pixel[3] * gray + 127) / 255 & depthMask(depth);
    }
    }
}

TEST(GrayDrawBufGlyphs, BlendsEachVisiblePixel)
{
    constexpr Color32 kTextColor = 0x505050;
    const Point positions[] = {{3, 1}, {-4, -2}, {8, 0}, {13, 5}, {0, -3}, {-10, 2}, {5, 3}};
    const Rect clips[] = {{0, 0, kWidth, kHeight}, {2, 1, 14, 7}};

    for (const int depth : kGrayDepths) {
        for (const auto kind : {GlyphBitmapKind::Mono, GlyphBitmapKind::Gray, GlyphBitmapKind::Bgra}) {
            // One bit per pixel takes only Mono glyphs, two bits also take Gray ones, and colour
            // needs more than two. For other pairs the buffer must stay unchanged.
            const bool canDraw =
                kind == GlyphBitmapKind::Mono || depth > 2 || (depth == 2 && kind == GlyphBitmapKind::Gray);
            const TestGlyph glyph(kind, 11, 6);
            for (const Rect& clip : clips) {
                for (const Point& position : positions) {
                    SCOPED_TRACE(testing::Message() << "kind " << int(kind) << " at depth " << depth << ", position "
                                                    << position.x << ", " << position.y << ", clip from " << clip.left);
                    LVGrayDrawBuf before(kWidth, kHeight, depth);
                    LVGrayDrawBuf buffer(kWidth, kHeight, depth);
                    fillWithNoise(before);
                    fillWithNoise(buffer);
                    buffer.setClipRectangle(clip);
                    // Otherwise glyphs at the top edge could be left out and those at the bottom
                    // could run past the clip, which the model here does not allow for.
                    buffer.setSkipClippedGlyphs(false);
                    buffer.setForeground(kTextColor);
                    // Gray buffers must take the text colour from setForeground and not from this
                    // argument, so it is white to make a mix-up visible.
                    const Color32 ignored = 0xFFFFFF;
                    buffer.blendGlyph(position.x, position.y, glyph.pixels, &ignored);
                    ASSERT_NO_FATAL_FAILURE(expectPixels(buffer, [&](int x, int y) {
                        const uint32_t old = before.pixelAt(x, y);
                        const Rect drawn =
                            intersection(clip, {position.x, position.y, position.x + 11, position.y + 6});
                        return canDraw && drawn.isPointInside({x, y})
                                   ? blended(glyph, x - position.x, y - position.y, old, kTextColor, depth)
                                   : old;
                    }));
                }
            }
        }
    }
}

// A page never shows half a letter: at the clip's top a glyph is drawn as far as it is visible when more than half of
// it is, at the bottom it runs over the edge.
TEST(GrayDrawBufGlyphs, KeepsLettersWholeAtTheEdgesOfAPage)
{
    // The ends are exclusive, and 0, 0 means that nothing is drawn. At y = 5 exactly 5 of 10 rows
    // are visible, which is not more than half, so the glyph is left out; at 6 it is drawn from
    // row 10 to 15. At 27 the kept glyph passes the clip's end at 30 and stops only at the
    // buffer's end, 35.
    struct {
        int y; // of a glyph of 10 rows, under a clip of rows 10 to 29 in a buffer of 35
        int firstWhenKept, endWhenKept;
        int firstWhenCut, endWhenCut;
    } const cases[] = {
        {15, 15, 25, 15, 25}, {4, 0, 0, 10, 14},    {5, 0, 0, 10, 15},    {6, 10, 16, 10, 16},
        {0, 0, 0, 0, 0},      {22, 22, 32, 22, 30}, {27, 27, 35, 27, 30}, {35, 0, 0, 0, 0},
    };
    const std::vector<uint8_t> solid(10, 255);
    for (const auto& c : cases) {
        for (const bool keepsWhole : {true, false}) {
            SCOPED_TRACE(testing::Message() << "glyph at " << c.y << (keepsWhole ? ", kept whole" : ", cut"));
            LVGrayDrawBuf buffer(3, 35, 8);
            buffer.clearTo(0xFFFFFF);
            buffer.setClipRectangle({0, 10, 3, 30});
            buffer.setSkipClippedGlyphs(keepsWhole);
            buffer.blendGlyph(1, c.y, {solid.data(), GlyphBitmapKind::Gray, 1, 10, 1}, nullptr);
            const int first = keepsWhole ? c.firstWhenKept : c.firstWhenCut;
            const int end = keepsWhole ? c.endWhenKept : c.endWhenCut;
            // The glyph is one column wide at x = 1. Its full coverage puts down the default text
            // colour, black, on white.
            expectPixels(buffer, [&](int x, int y) { return x == 1 && first <= y && y < end ? 0 : 255; });
        }
    }
}

TEST(GrayDrawBufGlyphs, ReportsWhatItCannotDraw)
{
    const char* const kAntialiased = "ERROR Trying to blend antialiased bitmap on 1bpp drawbuf!";
    const char* const kColored = "ERROR Trying to blend rgb bitmap on gray buf!";
    // Colour is checked before antialiasing, so Bgra at depth 1 gets the message about colours.
    // Gray4 and Gray2 on deeper buffers are left out without a message.
    struct {
        int depth;
        GlyphBitmapKind kind;
        const char* message;
    } const cases[] = {
        {1, GlyphBitmapKind::Gray, kAntialiased}, {1, GlyphBitmapKind::Gray4, kAntialiased},
        {1, GlyphBitmapKind::Bgra, kColored},     {2, GlyphBitmapKind::Bgra, kColored},
        {2, GlyphBitmapKind::Gray4, nullptr},     {4, GlyphBitmapKind::Rgb, kColored},
        {8, GlyphBitmapKind::BgrRows, kColored},  {8, GlyphBitmapKind::Gray2, nullptr},
    };
    const std::vector<uint8_t> solid(16, 255);
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "kind " << int(c.kind) << " at depth " << c.depth);
        // Has to exist before the glyph is drawn, or the message would not be recorded.
        const RecordingLog log;
        LVGrayDrawBuf buffer(2, 2, c.depth);
        buffer.clearTo(0xFFFFFF);
        buffer.blendGlyph(0, 0, {solid.data(), c.kind, 1, 1, 4}, nullptr);
        EXPECT_EQ(pictureOf(buffer), "  \n  \n");
        EXPECT_EQ(log.lines(), c.message ? std::vector<std::string>{c.message} : std::vector<std::string>{});
    }
}

} // namespace
