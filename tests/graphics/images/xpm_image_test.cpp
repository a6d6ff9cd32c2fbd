/*
 * Feeds small hand-written pictures to LVXPMImageSource: a good one must decode pixel by pixel,
 * and each malformed one must end up with width and height zero.
 */
#include "graphics/images/xpm_image.h"

#include <gtest/gtest.h>

#include "support/decoded_image.h"

namespace {

using Lines = std::vector<const char*>;

TEST(XpmImage, DecodesItsCharacters)
{
    // The first line gives width 5, height 2, 4 colours and 1 character per pixel. None decodes to
    // 0xFF000000, because the top byte holds transparency.
    const Lines lines = {"5 2 4 1", ". c None", "# c #FF0000", "x c Black", "o c White", ".#xo?", "#####"};
    const ImageSourceRef source(new LVXPMImageSource(lines));
    const DecodedImage image(source);
    EXPECT_TRUE(image.succeeded);
    // A character that is not listed stands for the first colour.
    EXPECT_EQ(image.rows.at(0), (std::vector<Color32>{0xFF000000, 0xFF0000, 0, 0xFFFFFF, 0xFF000000}));
    EXPECT_EQ(image.rows.at(1), std::vector<Color32>(5, 0xFF0000));
}

TEST(XpmImage, AMalformedOneIsEmpty)
{
    // Among the faults are a header of three numbers, a palette of one colour, two characters per
    // pixel, and fewer rows than the header promises.
    const Lines cases[] = {
        {},
        {"2 1 2"},
        {"255 1 2 1", ". c None", "# c Black", ".."},
        {"2 0 2 1", ". c None", "# c Black"},
        {"2 1 1 1", ". c None", ".."},
        {"2 1 2 2", ".. c None", "## c Black", "...."},
        {"2 1 2 1", ". None", "# c Black", ".."},
        {"2 1 2 1", ". c #red", "# c Black", ".."},
        {"2 2 2 1", ". c None", "# c Black", ".."},
        {"2 1 2 1", ". c None", "# c Black", "."},
    };
    for (const Lines& lines : cases) {
        LVXPMImageSource image(lines);
        EXPECT_EQ(image.imageWidth(), 0) << (lines.empty() ? "no lines" : lines[0]);
        EXPECT_EQ(image.imageHeight(), 0);
    }
}

} // namespace
