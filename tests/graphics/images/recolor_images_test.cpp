/*
 * Runs small synthetic rows through the colour transform and the alpha wrapper and compares the
 * exact pixels. The transform needs the average colour of the whole picture, so it has to see all
 * rows before it can pass on the first. The tests therefore also cover repeated decoding, rows
 * that are missing or too many, and sizes that can't be held in memory. Fading works on each pixel
 * alone and changes just the transparency.
 */
#include "graphics/images/recolor_images.h"

#include <gtest/gtest.h>

#include "graphics/images/image_factory.h"
#include "support/decoded_image.h"
#include "support/synthetic_image.h"

namespace {

ImageSourceRef makeRow(const std::vector<Color32>& pixels, int height = 1)
{
    // The lambda holds its own copy of the pixels, as the image outlives the caller's vector.
    return ImageSourceRef(
        new SyntheticImage(int(pixels.size()), height, [pixels](int x, int) { return pixels[size_t(x)]; }));
}

TEST(RecolorImages, ChangesContrastAndBrightness)
{
    // The averages are 0x40, 0x60 and 0x80; what is hardly visible doesn't count.
    const std::vector<Color32> pixels = {0x00205000, 0x806070FF, 0xC0FF0080, 0xFF123456};
    // A multiply of 0x20 keeps the contrast, and an add of 0x80 the brightness. Red 0x60 with
    // multiply 0x40 becomes 0x40 + (0x60 - 0x40) * 2 = 0x80, and an add of 0x70 shifts by (0x70 -
    // 0x80) * 2 = -0x20, cut off at 0. Fully transparent pixels stay as they are.
    struct {
        Color32 multiply;
        Color32 add;
        std::vector<Color32> expected;
    } const cases[] = {
        {0x202020, 0x808080, pixels},
        {0x000000, 0x808080, {0x0040607F, 0x8040607F, 0xC040607F, 0xFF123456}},
        {0x402000, 0x808081, {0x00005081, 0x80807081, 0xC0FF0081, 0xFF123456}},
        {0x202020, 0x7080FF, {0x000050FE, 0x804070FF, 0xC0DF00FF, 0xFF123456}},
    };
    for (const auto& c : cases) {
        // The constructor takes add before multiply, the reverse of the table.
        const ImageSourceRef source(new LVColorTransformImgSource(makeRow(pixels, 3), c.add, c.multiply));
        for (int round = 0; round < 2; ++round) { // nothing is left of the first decoding
            const DecodedImage image(source);
            EXPECT_EQ(image.rowOrder, (std::vector{0, 1, 2}));
            EXPECT_EQ(image.endCount, 1);
            for (int y = 0; y < 3; ++y)
                EXPECT_EQ(image.rows.at(y), c.expected) << std::hex << "multiply " << c.multiply << ", add " << c.add;
        }
    }

    // No pixel here is visible enough to count, so 0x80 stands in for the average.
    const ImageSourceRef invisible(new LVColorTransformImgSource(makeRow({0xC0000000, 0xE0FFFFFF}), 0x808080, 0));
    EXPECT_EQ(DecodedImage(invisible).rows.at(0), (std::vector<Color32>{0xC0808080, 0xE0808080}));
}

TEST(RecolorImages, ColorTransformKeepsToItsSize)
{
    // The source below owns the image; the raw pointer stays valid and changes its behaviour
    // between decodings.
    auto* misbehaving = new SyntheticImage(2, 3, [](int, int) { return 0x102030; });
    misbehaving->firstDecodedRow = -4;
    misbehaving->extraRows = 100;
    const ImageSourceRef source(new LVColorTransformImgSource(ImageSourceRef(misbehaving), 0x808080, 0x202020));
    EXPECT_EQ(DecodedImage(source).rowOrder, (std::vector{0, 1, 2}));

    misbehaving->firstDecodedRow = 1;
    EXPECT_EQ(DecodedImage(source).at(0, 0), 0xFFFFFFFF); // a row that never came is transparent

    // The number of pixels is 2 to the power of 60, which would be 0 in 32 bits, so the decoding
    // has to report a failure.
    const ImageSourceRef huge(new SyntheticImage(1 << 30, 1 << 30, [](int, int) { return 0; }));
    EXPECT_FALSE(DecodedImage(ImageSourceRef(new LVColorTransformImgSource(huge, 0x808080, 0x202020))).succeeded);
}

TEST(RecolorImages, FadesByAlpha)
{
    const std::vector<Color32> pixels = {0x00ABCDEF, 0x80ABCDEF, 0xFFABCDEF};
    // What shows is multiplied: for alpha 128, 0x80 leaves 127 * 127 / 255 = 63, and 255 - 63 is
    // 0xC0. Values above 255 act like 255, and from 0 down the source itself comes back.
    struct {
        int alpha;
        std::vector<Color32> expected;
    } const cases[] = {
        {-1, pixels},
        {0, pixels},
        {1, {0x01ABCDEF, 0x80ABCDEF, 0xFFABCDEF}},
        {128, {0x80ABCDEF, 0xC0ABCDEF, 0xFFABCDEF}},
        {255, {0xFFABCDEF, 0xFFABCDEF, 0xFFABCDEF}},
        {300, {0xFFABCDEF, 0xFFABCDEF, 0xFFABCDEF}},
    };
    for (const auto& c : cases) {
        const ImageSourceRef source = makeRow(pixels, 2);
        const ImageSourceRef faded = makeAlphaImageSource(source, c.alpha);
        EXPECT_EQ(faded == source, c.alpha <= 0);
        const DecodedImage image(faded);
        EXPECT_EQ(image.rowOrder, (std::vector{0, 1}));
        EXPECT_EQ(image.rows.at(1), c.expected) << "alpha " << c.alpha;
    }
    EXPECT_FALSE(makeAlphaImageSource({}, 10));
}

} // namespace
