/*
 * Feeds the factory functions tiny PNG, GIF and JPEG files kept as hex digits, a file on disk, an
 * icon in text form and empty references, and checks what comes back. An ImageSourceRef that tests
 * false means that no image could be made. Otherwise DecodedImage decodes the source and keeps its
 * rows for the comparisons. A Color32 holds the transparency in its top byte, with 0 for opaque,
 * then red, green and blue.
 */
#include "graphics/images/image_factory.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "stream/stream_tools.h"
#include "support/decoded_image.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

// Two digits make one byte, so "89" gives the byte 137. The loop bound leaves out an odd last
// digit, and std::stoi throws if a pair holds no number.
std::string unhex(const std::string& hex)
{
    std::string bytes;
    for (size_t i = 0; i + 1 < hex.size(); i += 2)
        bytes += char(std::stoi(hex.substr(i, 2), nullptr, 16));
    return bytes;
}

// 2 x 1 pixels: red and a blue that is half transparent.
const std::string kPng =
    unhex("89504e470d0a1a0a0000000d4948445200000002000000010806000000f4227f8a0000000e4944415478da63f8cfc000420d"
          "000f7a037e6a8131e10000000049454e44ae426082");
// 2 x 1 pixels: red and white.
const std::string kGif = unhex("47494638396102000100800000ff0000ffffff2c0000000002000100000202440a003b");
// 2 x 1 gray pixels.
const std::string kJpeg =
    unhex("ffd8ffe000104a46494600010100000100010000ffdb0043000302020302020303030304030304050805050404050a070706"
          "080c0a0c0c0b0a0b0b0d0e12100d0e110e0b0b1016101113141515150c0f171816141812141514ffc0000b08000100020101"
          "1100ffc40014000100000000000000000000000000000008ffc40014100100000000000000000000000000000000ffda0008"
          "010100003f002a3fffd9");

TEST(ImageFactory, ChoosesTheDecoderByTheData)
{
    // Data of no known kind still gives an image, 50 x 50 pixels with a black corner, while data
    // that starts like a known kind but can't be read gives none. The PNG is cut inside its
    // header, after the width, and the GIF right after the byte that opens its picture block.
    struct {
        const char* name;
        std::string bytes;
        int width; // 0: no image
        int height;
        Color32 firstPixel;
    } const cases[] = {
        {"PNG", kPng, 2, 1, 0xFF0000},
        {"GIF", kGif, 2, 1, 0xFF0000},
        {"JPEG", kJpeg, 2, 1, 0x404040},
        {"text", "Once upon a time", 50, 50, 0x000000},
        {"one letter", "G", 50, 50, 0x000000},
        {"broken PNG", kPng.substr(0, 20), 0, 0, 0},
        {"broken GIF", kGif.substr(0, 20), 0, 0, 0},
        {"broken JPEG", kJpeg.substr(0, 2) + "nothing that belongs into a JPEG", 0, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const LVStreamRef stream = streamOf(c.bytes);
        // The signature stands at byte 0, so the factory has to go back there itself.
        stream->MoveTo(1); // where someone else has left it
        const ImageSourceRef source = makeImageSourceFromStream(stream);
        ASSERT_EQ(bool(source), c.width > 0);
        if (!source)
            continue;
        EXPECT_EQ(source->imageWidth(), c.width);
        EXPECT_EQ(source->imageHeight(), c.height);
        const DecodedImage image(source);
        EXPECT_TRUE(image.succeeded);
        EXPECT_EQ(image.at(0, 0), c.firstPixel);
    }
    EXPECT_FALSE(makeImageSourceFromStream({}));
    EXPECT_FALSE(makeImageSourceFromStreamCopy({}));
}

TEST(ImageFactory, ReadsFilesAndCopies)
{
    const TemporaryDirectory directory;
    const std::string path = directory.file("picture.png");
    std::ofstream(path, std::ios::binary) << kPng;
    const ImageSourceRef fromFile = makeImageSourceFromFile(String32(path.c_str()));
    // The file changes before anything is decoded, so the source must have taken the bytes when it
    // was made. Each temporary ofstream closes at the end of its statement, which writes its data
    // out before the next line runs.
    std::ofstream(path, std::ios::binary) << "gone";
    ASSERT_TRUE(fromFile);
    EXPECT_EQ(DecodedImage(fromFile).at(0, 0), 0xFF0000u);
    EXPECT_FALSE(makeImageSourceFromFile(U"/no/such/picture.png"));

    const ImageSourceRef copied = makeImageSourceFromStreamCopy(streamOf(kGif));
    ASSERT_TRUE(copied);
    EXPECT_EQ(DecodedImage(copied).at(1, 0), 0xFFFFFFu);
}

TEST(ImageFactory, DrawsPlaceholders)
{
    // A placeholder is a black frame, one pixel wide, around white. At 1 x 1 only the frame is
    // left.
    const DecodedImage box(makeDummyImageSource(nullptr, 4, 3));
    EXPECT_EQ(box.rows.at(0), (std::vector<Color32>{0, 0, 0, 0}));
    EXPECT_EQ(box.rows.at(1), (std::vector<Color32>{0, 0xFFFFFF, 0xFFFFFF, 0}));
    EXPECT_EQ(box.rows.at(2), box.rows.at(0));
    EXPECT_EQ(DecodedImage(makeDummyImageSource(nullptr, 4, 5)).rows.at(3), box.rows.at(1));
    EXPECT_EQ(DecodedImage(makeDummyImageSource(nullptr, 1, 1)).rows.at(0), (std::vector<Color32>{0}));
    // Without an area no rows come, yet the end of the decoding is still reported once.
    for (const Point& size : {Point{0, 3}, Point{3, 0}, Point{-3, -3}}) {
        const DecodedImage empty(makeDummyImageSource(nullptr, size.x, size.y));
        EXPECT_TRUE(empty.rows.empty());
        EXPECT_EQ(empty.endCount, 1);
    }
}

TEST(ImageFactory, ReadsIcons)
{
    // The first string gives width 3, height 1, two colours and one character per pixel; the
    // colours and then the rows follow. In the broken icon the height is no number.
    const char* const icon[] = {"3 1 2 1", ". c None", "# c #FF0000", "#.#"};
    const ImageSourceRef source = makeXpmImageSource(icon);
    ASSERT_TRUE(source);
    EXPECT_EQ(DecodedImage(source).at(2, 0), 0xFF0000u);
    const char* const broken[] = {"3 one 2 1"};
    EXPECT_FALSE(makeXpmImageSource(broken));
}

} // namespace
