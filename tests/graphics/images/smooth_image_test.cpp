/*
 * Shrinks a 4 x 4 picture to 2 x 2, once directly and once through a tiling wrapper, and checks
 * that both give the same averages.
 */
#include <gtest/gtest.h>

#include "graphics/images/image_factory.h"
#include "support/decoded_image.h"
#include "support/synthetic_image.h"

TEST(SmoothImage, AveragesWhateverTheOrderOfTheRows)
{
    // Black and white columns; the lower half is invisible.
    const ImageSourceRef stripes(new SyntheticImage(4, 4, [](int x, int y) {
        return y > 1 ? 0xFF123456 : x % 2 ? Color32(0xFFFFFF) : Color32(0);
    }));
    // Tiled at its own size without an offset, the picture stays the same.
    const ImageSourceRef tiled = makeStretchImageSource(stripes, 4, 4, ImageStretch::Tile, ImageStretch::Tile, 0, 0);
    for (const ImageSourceRef& source : {stripes, tiled}) {
        const DecodedImage image(makeSmoothImageSource(source, 2, 2));
        ASSERT_TRUE(image.succeeded);
        ASSERT_EQ(image.rows.size(), 2u);
        for (int x = 0; x < 2; ++x) {
            // Each result averages two black and two white pixels, 127.5, so rounding either way
            // passes.
            EXPECT_NEAR(int(image.at(x, 0) & 0xFF), 0x7F, 1);
            EXPECT_EQ(image.at(x, 0) >> 24, 0u);
            EXPECT_EQ(image.at(x, 1) >> 24, 0xFFu);
        }
    }
    // A width of 0 fails at decoding, a missing source already here.
    EXPECT_FALSE(DecodedImage(makeSmoothImageSource(stripes, 0, 2)).succeeded);
    EXPECT_FALSE(makeSmoothImageSource({}, 2, 2));
}
