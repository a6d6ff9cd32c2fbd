/*
 * Makes JPEG files in memory with libjpeg, decodes them through LVJpegImageSource and compares
 * size, colours and log messages. makeJpeg writes a picture of two flat halves, so one pixel from
 * each half is enough to judge the colours. Other tests cut such a file, put it on a device with
 * an unreadable range, or change its header and scans by hand. Calling decodeTo(nullptr) reads the
 * size without receiving pixels, while DecodedImage collects the rows.
 */
#include "graphics/images/jpeg_image.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include <jpeglib.h>

#include "stream/stream_tools.h"
#include "support/decoded_image.h"
#include "support/faulty_device.h"
#include "support/recording_log.h"

namespace {

using Ink = std::vector<uint8_t>; // the components of a colour

// The upper half in one colour, the lower in another.
std::string makeJpeg(int width, int height, J_COLOR_SPACE space, const Ink& upper, const Ink& lower,
                     bool isProgressive = false, bool hasAdobeMarker = true)
{
    jpeg_compress_struct state;
    jpeg_error_mgr errors;
    // The error manager has to be in place before jpeg_create_compress, which may already report
    // errors. The standard one ends the process on a fatal error.
    state.err = jpeg_std_error(&errors);
    jpeg_create_compress(&state);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&state, &bytes, &size);
    state.image_width = JDIMENSION(width);
    state.image_height = JDIMENSION(height);
    state.input_components = int(upper.size());
    state.in_color_space = space;
    // Needs in_color_space to be set, as it chooses the stored colour space from it. It also
    // resets the other parameters, so quality, Adobe marker and progression have to come after it.
    jpeg_set_defaults(&state);
    jpeg_set_quality(&state, 95, TRUE);
    if (!hasAdobeMarker)
        state.write_Adobe_marker = FALSE;
    if (isProgressive)
        jpeg_simple_progression(&state);
    jpeg_start_compress(&state, TRUE);
    // With a height of 32 the rows 0 to 15 get the upper colour and 16 to 31 the lower one.
    for (int y = 0; y < height; ++y) {
        std::vector<uint8_t> pixels;
        for (int x = 0; x < width; ++x)
            pixels.insert(pixels.end(), y < height / 2 ? upper.begin() : lower.begin(),
                          y < height / 2 ? upper.end() : lower.end());
        JSAMPROW row = pixels.data();
        jpeg_write_scanlines(&state, &row, 1);
    }
    // Only now do bytes and size describe the whole file. The library allocated the buffer with
    // malloc and leaves it to the caller, so it outlives the compressor and has to be freed here.
    jpeg_finish_compress(&state);
    jpeg_destroy_compress(&state);
    const std::string jpeg(reinterpret_cast<char*>(bytes), size);
    free(bytes);
    return jpeg;
}

ImageSourceRef sourceOf(const std::string& bytes)
{
    return ImageSourceRef(
        new LVJpegImageSource(nullptr, LVMemoryStreamFromArray(bytes.data(), uint32_t(bytes.size()))));
}

// JPEG loses a little, so each of red, green and blue may be off by 3; the transparency has to
// match exactly. For 0xC86432 a result of 0xCA6330 would pass, with differences of 2, 1 and 2.
void expectNear(Color32 actual, Color32 expected)
{
    EXPECT_EQ(actual >> 24, expected >> 24);
    for (const int shift : {0, 8, 16})
        EXPECT_NEAR(int(actual >> shift & 0xFF), int(expected >> shift & 0xFF), 3) << std::hex << actual;
}

TEST(JpegImage, DecodesEveryColourSpace)
{
    // The width of 33 leaves one column over after two blocks of 16, and the lower check reads
    // just that column. The colours change at row 16, on a block border, so they don't mix. Adobe
    // stores inks inverted, with 255 for no ink: {255, 0, 0, 255} is full red, and {255, 255, 255,
    // 128} gives 255 * 128 / 255 = 0x80 for each component.
    struct {
        const char* name;
        std::string bytes;
        Color32 upper;
        Color32 lower;
    } const cases[] = {
        {"colour", makeJpeg(33, 32, JCS_RGB, {200, 100, 50}, {0, 0, 255}), 0xC86432, 0x0000FF},
        {"progressive", makeJpeg(33, 32, JCS_RGB, {200, 100, 50}, {0, 0, 255}, true), 0xC86432, 0x0000FF},
        {"gray", makeJpeg(33, 32, JCS_GRAYSCALE, {0}, {180}), 0x000000, 0xB4B4B4},
        {"inks as Adobe stores them", makeJpeg(33, 32, JCS_CMYK, {255, 0, 0, 255}, {255, 255, 255, 128}), 0xFF0000,
         0x808080},
        {"without Adobe's marker", makeJpeg(33, 32, JCS_CMYK, {255, 0, 0, 255}, {255, 255, 255, 128}, false, false),
         0xFF0000, 0x808080},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const ImageSourceRef source = sourceOf(c.bytes);
        // The size is asked for after this first pass; the rows below then come from a second
        // decoding of the same source.
        ASSERT_TRUE(source->decodeTo(nullptr));
        EXPECT_EQ(source->imageWidth(), 33);
        EXPECT_EQ(source->imageHeight(), 32);
        const DecodedImage image(source);
        EXPECT_TRUE(image.succeeded && !image.endedWithFailure);
        ASSERT_EQ(image.rows.size(), 32u);
        expectNear(image.at(0, 0), c.upper);
        expectNear(image.at(32, 31), c.lower);
    }
}

// Between their scans the library needs hundreds of megabytes for photographs.
TEST(JpegImage, LargeProgressivePicturesArePackedBetweenTheirScans)
{
    const auto decoded = [](bool isProgressive) {
        return DecodedImage(sourceOf(makeJpeg(6008, 1500, JCS_RGB, {200, 100, 50}, {0, 0, 255}, isProgressive))).rows;
    };
    // Progressive files hold the same coefficients in another order, so the rows have to be equal
    // to the bit, with no tolerance.
    EXPECT_TRUE(decoded(true) == decoded(false));
}

TEST(JpegImage, ShowsWhatACutFileStillHolds)
{
    const std::string whole = makeJpeg(64, 256, JCS_RGB, {200, 100, 50}, {0, 0, 255});
    // The last 60 bytes are missing, yet the decoding has to count as a success and deliver all
    // 256 rows. Only a pixel near the top, well before the cut, is compared.
    const DecodedImage image(sourceOf(whole.substr(0, whole.size() - 60)));
    EXPECT_TRUE(image.succeeded);
    EXPECT_EQ(image.rows.size(), 256u);
    expectNear(image.at(5, 5), 0xC86432);
}

// As the damaged member of an archive does.
TEST(JpegImage, ShowsWhatAStreamGivesThatEndsEarly)
{
    class EndsEarly : public FaultyDevice {
    public:
        using FaultyDevice::FaultyDevice;
        // AtEnd never admits the end, so the decoder can't learn from it that the data has run
        // out.
        bool AtEnd() override { return false; }
    };
    const std::string whole = makeJpeg(64, 256, JCS_RGB, {200, 100, 50}, {0, 0, 255}, true);
    // The last scan covers one component, so its header takes 10 bytes with the marker, and 2
    // bytes of its data remain. The earlier scans are complete, which is why the colour is still
    // close.
    const std::string start = whole.substr(0, whole.rfind("\xFF\xDA") + 12); // into the last scan
    const DecodedImage image(ImageSourceRef(new LVJpegImageSource(nullptr, new EndsEarly(start))));
    EXPECT_TRUE(image.succeeded);
    EXPECT_EQ(image.rows.size(), 256u);
    expectNear(image.at(5, 5), 0xC86432);
}

TEST(JpegImage, TellsWhyItFails)
{
    const std::string whole = makeJpeg(640, 2560, JCS_RGB, {200, 100, 50}, {0, 0, 255});
    const RecordingLog log;
    EXPECT_FALSE(DecodedImage(sourceOf("")).succeeded);
    EXPECT_TRUE(log.has("ERROR zr_jpeg_error: Empty input file"));
    EXPECT_TRUE(log.has("ERROR JPEG setjmp error handling"));

    // A smaller file would end before the unreadable range does, and the failure below would prove
    // nothing about it.
    ASSERT_GT(whole.size(), 8192u);
    auto* device = new FaultyDevice(whole);
    device->unreadableStart = 4096;
    device->unreadableEnd = 8192;
    const DecodedImage broken(ImageSourceRef(new LVJpegImageSource(nullptr, device)));
    EXPECT_FALSE(broken.succeeded);
    // The rows read before the gap have been delivered by the time the error comes, but the end is
    // not reported.
    EXPECT_GT(broken.rows.size(), 0u);
    EXPECT_EQ(broken.endCount, 0);
    EXPECT_TRUE(log.has("ERROR zr_jpeg_error: Input file read error"));
}

// -- hostile files ----------------------------------------------------------------------------------------------------

std::string withSize(std::string jpeg, int width, int height)
{
    // The frame header starts with FF C0 in a baseline file and FF C2 in a progressive one. Two
    // bytes of marker, two of length and one of precision come first, so height and width take
    // bytes 5 to 8, high byte first: 10000 is stored as 27 10. The picture data stays as it was.
    size_t frame = jpeg.find("\xFF\xC0");
    if (frame == std::string::npos)
        frame = jpeg.find("\xFF\xC2");
    for (const int value : {height >> 8, height & 0xFF, width >> 8, width & 0xFF})
        jpeg[frame++ + 5] = char(value);
    return jpeg;
}

TEST(JpegImage, ReadsHugePicturesAtASmallerScale)
{
    const std::string small = makeJpeg(8, 8, JCS_GRAYSCALE, {0}, {0});
    // The scale goes down by halves: 10000 is shown at 1/2, 30000 at 1/4 and 65500 at 1/8, where
    // 8187.5 is rounded up to 8188. At 65500 the size can still be told although decoding fails;
    // 65535 exceeds libjpeg's own limit and fails at once.
    for (const auto& [side, shownSide] : {std::pair{8000, 8000}, {10000, 5000}, {30000, 7500}, {65500, 8188}}) {
        const ImageSourceRef source = sourceOf(withSize(small, side, side));
        EXPECT_TRUE(source->decodeTo(nullptr));
        EXPECT_EQ(source->imageWidth(), shownSide);
    }
    EXPECT_FALSE(DecodedImage(sourceOf(withSize(small, 65500, 65500))).succeeded);
    EXPECT_FALSE(sourceOf(withSize(small, 65535, 65535))->decodeTo(nullptr));
}

TEST(JpegImage, RefusesAThousandScans)
{
    const std::string small = makeJpeg(8, 8, JCS_GRAYSCALE, {0}, {0}, true);
    const size_t firstScan = small.find("\xFF\xDA");
    // From the marker of the first scan up to the next FF byte, which takes in the scan's header
    // and data. Everything before it, including the tables it needs, is kept as the start of the
    // new files.
    const std::string scan = small.substr(firstScan, small.find('\xFF', firstScan + 1) - firstScan);
    const auto withScans = [&](int count, int side) {
        std::string jpeg = small.substr(0, firstScan);
        for (int i = 0; i < count; ++i)
            jpeg += scan;
        return withSize(jpeg + "\xFF\xD9", side, side);
    };
    for (const int side : {8, 1500}) {
        // A new log for each size, so that the message of the first round can't satisfy the
        // second.
        const RecordingLog log;
        EXPECT_TRUE(DecodedImage(sourceOf(withScans(20, side))).succeeded);
        EXPECT_FALSE(DecodedImage(sourceOf(withScans(1000, side))).succeeded);
        EXPECT_TRUE(log.has("ERROR zr_jpeg_error: too many scans for a picture of this size"));
    }
}

} // namespace
