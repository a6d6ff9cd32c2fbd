/*
 * Covers images that keep their pixels, either unpacked into memory at 8, 16 or 32 bits or living
 * in a draw buffer. An unpacked image reads its source once, in the constructor, and later serves
 * the rows from its own store. makeUnpackedImageSource does this only within a limit of bytes and
 * otherwise hands back the source. A draw buffer image keeps no copy, so each decoding shows the
 * buffer's present size and content.
 */
#include "graphics/images/stored_images.h"

#include <gtest/gtest.h>

#include "graphics/color_draw_buf.h"
#include "graphics/gray_draw_buf.h"
#include "graphics/images/image_factory.h"
#include "support/decoded_image.h"
#include "support/synthetic_image.h"

namespace {

TEST(StoredImages, UnpackedPixelsComeBack)
{
    const std::vector<Color32> pixels = {0x00FFFFFF, 0x00000000, 0x80FF0000, 0xFF123456, 0x40808080};
    // With 8 bits the colour becomes gray without its two lowest bits, so white reads FC, and
    // transparency is kept. With 16 bits 5, 6 and 5 bits remain and transparency is lost:
    // 0xFF123456 comes back as an opaque 0x103450.
    struct {
        int depth;
        std::vector<Color32> expected;
    } const cases[] = {
        {8, {0x00FCFCFC, 0x00000000, 0x803C3C3C, 0xFF343434, 0x40808080}},
        {16, {0x00F8FCF8, 0x00000000, 0x00F80000, 0x00103450, 0x00808080}},
        {32, pixels},
    };
    for (const auto& c : cases) {
        int decodedRows = 0;
        const ImageSourceRef source(new SyntheticImage(5, 3, [&](int x, int y) {
            decodedRows += x == 0;
            // Each row starts one pixel later in the list, so rows that were swapped would show.
            return pixels[size_t(x + y) % 5];
        }));
        const ImageSourceRef unpacked(new LVUnpackedImgSource(source, c.depth));
        EXPECT_EQ(decodedRows, 3);
        const DecodedImage image(unpacked);
        EXPECT_TRUE(image.succeeded);
        EXPECT_EQ(image.rowOrder, (std::vector{0, 1, 2}));
        EXPECT_EQ(decodedRows, 3); // the source is not asked again
        for (int y = 0; y < 3; ++y) {
            for (int x = 0; x < 5; ++x)
                EXPECT_EQ(image.at(x, y), c.expected[size_t(x + y) % 5])
                    << "depth " << c.depth << ", " << x << ", " << y;
        }
    }
}

TEST(StoredImages, UnpackedRowsThatNeverCameAreTransparent)
{
    for (const int depth : {8, 16, 32}) {
        auto* source = new SyntheticImage(3, 3, [](int, int) { return 0; });
        // One row too few: row 2 never arrives.
        source->extraRows = -1;
        const DecodedImage broken(ImageSourceRef(new LVUnpackedImgSource(ImageSourceRef(source), depth)));
        EXPECT_EQ(broken.at(2, 1), 0u);
        // The store starts out as transparent white. 16 bits have no room for transparency, so
        // there the missing row is an opaque white.
        EXPECT_EQ(broken.at(0, 2), depth == 8 ? 0xFFFCFCFC : depth == 16 ? 0x00F8FCF8 : 0xFFFFFFFF);

        source = new SyntheticImage(3, 3, [](int, int) { return 0; });
        // Surplus rows have to be dropped, as there is room for three.
        source->extraRows = 1000;
        EXPECT_EQ(DecodedImage(ImageSourceRef(new LVUnpackedImgSource(ImageSourceRef(source), depth))).rows.size(), 3u);
    }
}

TEST(StoredImages, UnpacksOnlyWhatFits)
{
    // A colour pixel takes 4 bytes and a gray one 1 byte, and the limit itself is still allowed:
    // 80 * 80 * 4 = 25600 fits, as does 160 * 160 in gray, but 160 * 161 = 25760 doesn't. An empty
    // picture isn't unpacked either.
    struct {
        int width;
        int height;
        int64_t maxBytes;
        bool gray;
        bool isUnpacked;
    } const cases[] = {
        {100, 100, 25600, false, false},
        {80, 80, 25600, false, true},
        {80, 80, 25599, false, false},
        {160, 160, 25600, true, true},
        {160, 161, 25600, true, false},
        {0, 0, 25600, true, false},
        {1 << 30, 1 << 30, 25600, false, false},            // 0 bytes in 32 bits
        {1 << 20, 1 << 20, int64_t(1) << 42, false, false}, // allowed, but there's no such memory
    };
    for (const auto& c : cases) {
        const ImageSourceRef source(new SyntheticImage(c.width, c.height, [](int, int) { return 0; }));
        const ImageSourceRef unpacked = makeUnpackedImageSource(source, c.maxBytes, c.gray);
        EXPECT_EQ(unpacked == source, !c.isUnpacked) << c.width << " x " << c.height;
        EXPECT_EQ(unpacked->imageWidth(), c.width);
    }
    EXPECT_FALSE(makeUnpackedImageSource({}, 25600, true));
}

TEST(StoredImages, ShowsWhatTheDrawBufferHolds)
{
    // 16 bits keep 5, 6 and 5 bits and fill the gap with the highest ones, so 0x20 returns as
    // 0x21. With 2 bits gray 0x40 is level 1 of 0 to 3, which is 0x55.
    const std::pair<LVDrawBuf*, Color32> cases[] = {
        {new LVColorDrawBuf(4, 3, 32), 0x204060},
        {new LVColorDrawBuf(4, 3, 16), 0x214163},
        {new LVGrayDrawBuf(4, 3, 8), 0x404040},
        {new LVGrayDrawBuf(4, 3, 2), 0x555555},
    };
    for (const auto& [newBuffer, expected] : cases) {
        SCOPED_TRACE(newBuffer->bitsPerPixel());
        const LVRef<LVDrawBuf> buffer(newBuffer);
        // Made before anything is drawn, so the pixels below have to come from the buffer at the
        // time of decoding.
        const ImageSourceRef source = makeDrawBufImageSource(buffer);
        buffer->clearTo(0xFFFFFF);
        // The right and bottom edges are exclusive: this fills columns 1 and 2 of row 1.
        buffer->fillRectangle({1, 1, 3, 2}, 0x204060);
        const DecodedImage image(source);
        EXPECT_EQ(image.rowOrder, (std::vector{0, 1, 2}));
        EXPECT_EQ(image.rows.at(1), (std::vector<Color32>{0xFFFFFF, expected, expected, 0xFFFFFF}));

        buffer->resizeTo(2, 5);
        EXPECT_EQ(DecodedImage(source).rows.size(), 5u);
        buffer->resizeTo(0, 0);
        EXPECT_TRUE(DecodedImage(source).rows.empty());
    }
}

} // namespace
