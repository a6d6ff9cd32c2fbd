/*
 * Checks the radical sign, which is passed around as an SVG path inside a URL. One function writes
 * that URL from font size, line thickness and colour; the other reads it back and draws it, so
 * both must agree on the format. The last test feeds the drawing altered URLs.
 */
#include "render/mathml/radical_sign.h"

#include "support/gray_pictures.h"

TEST(RadicalSign, IsAPathThatGrowsWithTheFont)
{
    const RadicalSignImage small = mathmlRadicalSignImage(16, 1, 0xFF);
    // The whole text is compared, because the drawing side depends on its wording. The colour 0xFF
    // is written with six digits.
    EXPECT_EQ(small.url.view(), "data:image/svg;-zr-plain,<svg version='1.1' width='8' height='4' viewBox='0 0 8 4'>"
                                "<path fill='none' stroke-linecap='square' stroke-linejoin='miter' stroke-width='1.25'"
                                " stroke='#0000ff' d='M 10 6 L 4 0 L 3 1'/></svg>");

    const RadicalSignImage large = mathmlRadicalSignImage(40, 2, 0);
    EXPECT_EQ(std::pair(large.width, large.height), std::pair(20, 12));
    EXPECT_TRUE(large.url.endsWithChars("d='M 20 12 L 8 0 L 5 3'/></svg>"));
}

TEST(RadicalSign, RunsIntoTheBottomRightCornerOfItsBox)
{
    LVGrayDrawBuf buffer(30, 30, 8);
    buffer.clearTo(0xFFFFFF);
    drawRadicalSign(mathmlRadicalSignImage(40, 1, 0).url, buffer, {0, 0, 28, 28}, 0);

    // The ten pixels up the diagonal from the corner must be black. The blank points lie just
    // outside the box, to either side of the stroke, and further up the diagonal where the stroke
    // has ended.
    for (int step = 1; step <= 10; ++step)
        EXPECT_EQ(buffer.pixelAt(28 - step, 28 - step), 0u) << pictureOf(buffer);
    for (const Point blank : {Point{28, 28}, Point{27, 18}, Point{18, 27}, Point{10, 10}})
        EXPECT_EQ(buffer.pixelAt(blank.x, blank.y), 0xFFu) << pictureOf(buffer);
}

TEST(RadicalSign, IgnoresWhatABookPassesOffAsOne)
{
    for (const char* width : {"width='-18'", "width='2000000000'", "width=''"}) {
        String8 url = mathmlRadicalSignImage(40, 1, 0).url;
        // Without this check a width other than 18 would leave the URL intact, and a proper sign
        // would be drawn.
        ASSERT_TRUE(url.replaceFirst("width='18'", width));
        LVGrayDrawBuf buffer(30, 30, 8);
        buffer.clearTo(0xFFFFFF);
        drawRadicalSign(url, buffer, buffer.fullRect(), 0);
        // A width that is negative, huge or missing makes the whole sign invalid: not one pixel
        // may change.
        expectPixels(buffer, [](int, int) { return 0xFF; });
    }
}
