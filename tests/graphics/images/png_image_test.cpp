/*
 * Writes PNG files in memory with libpng, decodes them through LVPngImageSource and compares
 * pixels, sizes and success. makePng covers the colour types, bit depths, transparency and
 * interlacing. For files that libpng wouldn't write, the tests cut the bytes or build chunks by
 * hand, where a chunk is a length, a four-letter type, the data and a CRC over type and data. PNG
 * stores opacity and Color32 transparency, so the expected top byte is 255 minus the stored value.
 */
#include "graphics/images/png_image.h"

#include <gtest/gtest.h>

#include <string>

#include <png.h>
#include <zlib.h>

#include "stream/stream_tools.h"
#include "support/decoded_image.h"
#include "support/recording_log.h"

namespace {

struct PngOptions {
    std::vector<png_color> palette = {};
    std::vector<uint8_t> paletteAlpha = {};
    // The gray level that counts as fully transparent, or -1 for none. It is used only when
    // paletteAlpha is empty.
    int transparentGray = -1;
    bool isInterlaced = false;
};

std::string makePng(int width, int bitDepth, int colorType, const std::vector<std::string>& rows,
                    const PngOptions& options = {})
{
    std::string bytes;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    // libpng takes a plain function pointer, so the lambda captures nothing and gets the string
    // back through the io pointer.
    const auto write = [](png_structp state, png_bytep data, size_t size) {
        static_cast<std::string*>(png_get_io_ptr(state))->append(reinterpret_cast<char*>(data), size);
    };
    png_set_write_fn(png, &bytes, write, nullptr);
    png_set_IHDR(png, info, png_uint_32(width), png_uint_32(rows.size()), bitDepth, colorType,
                 options.isInterlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                 PNG_FILTER_TYPE_DEFAULT);
    if (!options.palette.empty())
        png_set_PLTE(png, info, options.palette.data(), int(options.palette.size()));
    png_color_16 transparent = {};
    transparent.gray = png_uint_16(options.transparentGray);
    if (!options.paletteAlpha.empty())
        png_set_tRNS(png, info, options.paletteAlpha.data(), int(options.paletteAlpha.size()), nullptr);
    else if (options.transparentGray >= 0)
        png_set_tRNS(png, info, nullptr, 0, &transparent);
    // Writes what stands before the pixels, so palette and transparency have to be set by now.
    png_write_info(png, info);
    std::vector<png_bytep> pointers;
    for (const std::string& row : rows)
        pointers.push_back(reinterpret_cast<png_bytep>(const_cast<char*>(row.data())));
    // Takes pointers to all rows at once because an interlaced file needs seven passes over them,
    // which the library runs by itself.
    png_write_image(png, pointers.data());
    png_write_end(png, nullptr);
    png_destroy_write_struct(&png, &info);
    return bytes;
}

ImageSourceRef sourceOf(const std::string& bytes)
{
    return ImageSourceRef(new LVPngImageSource(nullptr, LVMemoryStreamFromArray(bytes.data(), uint32_t(bytes.size()))));
}

// The range constructor turns each int into a char, so 255 keeps its bits even where char is
// signed.
std::string bytesOf(std::initializer_list<int> values)
{
    return {values.begin(), values.end()};
}

TEST(PngImage, GivesThePixelsOfEveryKind)
{
    // An opacity of 55 becomes 255 - 55 = 0xC8. Of 16 bits the high byte is kept. The packed
    // palette byte 00 01 10 00 holds the indices 0, 1, 2 and a filler, and the 4-bit value 3
    // becomes 3 * 17 = 0x33. A palette entry without its own opacity is opaque, and a transparent
    // level keeps its colour below the 0xFF.
    struct {
        const char* name;
        std::string bytes;
        std::vector<Color32> pixels;
    } const cases[] = {
        {"colour", makePng(2, 8, PNG_COLOR_TYPE_RGB, {bytesOf({1, 2, 3, 255, 254, 253})}), {0x010203, 0xFFFEFD}},
        {"colour and opacity",
         makePng(2, 8, PNG_COLOR_TYPE_RGB_ALPHA, {bytesOf({1, 2, 3, 255, 9, 8, 7, 55})}),
         {0x010203, 0xC8090807}},
        {"16 bits", makePng(1, 16, PNG_COLOR_TYPE_RGB, {bytesOf({1, 99, 2, 99, 3, 99})}), {0x010203}},
        {"palette",
         makePng(3, 2, PNG_COLOR_TYPE_PALETTE, {bytesOf({0b00011000})}, {{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}}),
         {0x010203, 0x040506, 0x070809}},
        {"palette with transparency",
         makePng(2, 8, PNG_COLOR_TYPE_PALETTE, {bytesOf({1, 0})}, {{{1, 2, 3}, {4, 5, 6}}, {55}}),
         {0x040506, 0xC8010203}},
        {"black and white", makePng(3, 1, PNG_COLOR_TYPE_GRAY, {bytesOf({0b01000000})}), {0, 0xFFFFFF, 0}},
        {"4-bit gray", makePng(2, 4, PNG_COLOR_TYPE_GRAY, {bytesOf({0x3F})}), {0x333333, 0xFFFFFF}},
        {"gray with a transparent level",
         makePng(2, 8, PNG_COLOR_TYPE_GRAY, {bytesOf({7, 8})}, {{}, {}, 7}),
         {0xFF070707, 0x080808}},
        {"gray and opacity", makePng(1, 8, PNG_COLOR_TYPE_GRAY_ALPHA, {bytesOf({7, 0})}), {0xFF070707}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const DecodedImage image(sourceOf(c.bytes));
        EXPECT_TRUE(image.succeeded && !image.endedWithFailure);
        ASSERT_EQ(image.rows.size(), 1u);
        EXPECT_EQ(image.rows.at(0), c.pixels);
    }
}

std::vector<std::string> noise(int height, size_t rowBytes)
{
    // The fixed seed gives the same bytes on each call, starting with 60, and the unsigned
    // arithmetic may wrap around. Noise hardly compresses, so a file's length grows evenly with
    // its rows, which the test of the cut file relies on.
    uint32_t seed = 1;
    std::vector<std::string> rows(size_t(height), std::string(rowBytes, 0));
    for (std::string& row : rows) {
        for (char& value : row)
            value = char((seed = seed * 1664525 + 1013904223) >> 24);
    }
    return rows;
}

TEST(PngImage, PutsInterlacedPicturesTogether)
{
    for (const int colorType : {PNG_COLOR_TYPE_RGB, PNG_COLOR_TYPE_GRAY}) {
        // Gray pictures use only the first 19 bytes of each row. Neither 19 nor 21 is a multiple
        // of 8, so the interlacing pattern is cut off at both edges.
        const auto rows = noise(21, 3 * 19);
        const DecodedImage plain(sourceOf(makePng(19, 8, colorType, rows)));
        const DecodedImage interlaced(sourceOf(makePng(19, 8, colorType, rows, {{}, {}, -1, true})));
        EXPECT_TRUE(interlaced.succeeded);
        EXPECT_EQ(interlaced.rows.size(), 21u);
        EXPECT_EQ(interlaced.rows, plain.rows);
    }
}

TEST(PngImage, ACutFileGivesItsFirstRowsAndFails)
{
    const std::string whole = makePng(300, 8, PNG_COLOR_TYPE_RGB, noise(100, 900));
    const ImageSourceRef source = sourceOf(whole.substr(0, whole.size() / 2));
    // The header survives the cut, so the full height is known until a decoding fails. After that
    // the source reports 0 x 0.
    ASSERT_TRUE(source->decodeTo(nullptr));
    EXPECT_EQ(source->imageHeight(), 100);
    const DecodedImage image(source);
    EXPECT_FALSE(image.succeeded);
    EXPECT_TRUE(image.endedWithFailure);
    // Half the file holds roughly 50 of the 100 rows; the bounds leave room for the compression.
    EXPECT_GT(image.rows.size(), 10u);
    EXPECT_LT(image.rows.size(), 60u);
    EXPECT_EQ(source->imageWidth(), 0);
    EXPECT_EQ(source->imageHeight(), 0);

    // All that is missing here is the mark of the end.
    EXPECT_TRUE(DecodedImage(sourceOf(whole.substr(0, whole.size() - 12))).succeeded);
}

TEST(PngImage, UnpacksNoMegabytesBehindTheLastRow)
{
    // Eight rows of 8 gray pixels, each with a filter byte, need just 72 unpacked bytes. The
    // smaller surplus is tolerated, the larger one makes the decoding fail.
    for (const size_t unpackedSize : {100'000u, 64'000'000u}) {
        const std::string unpacked(unpackedSize, 0);
        std::string data(compressBound(unpackedSize), 0);
        // Goes in as the room in the buffer and comes back as the compressed length.
        uLongf size = data.size();
        compress(reinterpret_cast<Bytef*>(data.data()), &size, reinterpret_cast<const Bytef*>(unpacked.data()),
                 unpackedSize);
        std::string bytes;
        const auto putNumber = [&bytes](uint32_t number) {
            for (int shift = 24; shift >= 0; shift -= 8)
                bytes += char(number >> shift);
        };
        const std::string png = makePng(8, 8, PNG_COLOR_TYPE_GRAY, {std::string(8, 0)});
        const std::string chunk = "IDAT" + data.substr(0, size);
        // The signature takes 8 bytes and the header chunk 4 + 4 + 13 + 4 = 25.
        bytes = png.substr(0, 33); // with the header
        putNumber(uint32_t(size));
        bytes += chunk;
        putNumber(uint32_t(crc32(0, reinterpret_cast<const Bytef*>(chunk.data()), uInt(chunk.size()))));
        EXPECT_EQ(DecodedImage(sourceOf(bytes)).succeeded, unpackedSize == 100'000u);
    }
}

TEST(PngImage, ReadsNoMillionChunksBeforeThePixels)
{
    const std::string png = makePng(1, 8, PNG_COLOR_TYPE_GRAY, {bytesOf({0})});
    // The length has to be given because the text starts with zero bytes, where a plain C string
    // would end.
    constexpr std::string_view kEmptyText("\0\0\0\0tEXt\x96\x42\xC5\x85", 12);
    for (const int count : {1000, 100'000}) {
        std::string bytes = png.substr(0, 33); // with the header
        for (int i = 0; i < count; ++i)
            bytes += kEmptyText;
        EXPECT_EQ(sourceOf(bytes + png.substr(33))->decodeTo(nullptr), count == 1000);
    }
}

TEST(PngImage, RefusesSizesNoBookNeeds)
{
    std::string bytes = makePng(1, 8, PNG_COLOR_TYPE_GRAY, {bytesOf({0})});
    const auto setNumber = [&bytes](size_t position, uint32_t value) {
        for (int i = 0; i < 4; ++i)
            bytes[position + size_t(i)] = char(value >> (24 - 8 * i));
    };
    const RecordingLog log;
    for (const uint32_t side : {16385u, 1000000u}) {
        setNumber(16, side);
        setNumber(20, side);
        // The CRC covers the 4 letters of the type and 13 bytes of data, from byte 12 on. Without
        // a new one the header would be refused as damaged before its size mattered.
        setNumber(29, uint32_t(crc32(0, reinterpret_cast<const Bytef*>(&bytes[12]), 17)));
        const ImageSourceRef source = sourceOf(bytes);
        EXPECT_TRUE(source->decodeTo(nullptr)); // it is told in a frame of that size
        EXPECT_EQ(source->imageWidth(), int(side));
        EXPECT_TRUE(DecodedImage(source).rows.empty());
    }
    EXPECT_TRUE(log.has("ERROR libpng: the picture is too large"));
}

} // namespace
