/*
 * Builds small GIF files in memory, decodes them and checks the pixels. packPixels compresses
 * pixel values through CodeWriter, frame wraps the result in a picture record, and a file is the
 * string from screen followed by the other pieces, with transparentColor directly before the frame
 * it affects. sourceOf turns the bytes into an image source and DecodedImage collects its rows,
 * which are compared with colorOf, the counterpart of colorTable. The LZW decoder is also tested
 * alone, on packed noise and on hand-written codes.
 */
#include "graphics/images/gif_image.h"

#include <gtest/gtest.h>

#include <array>
#include <string>

#include "graphics/images/gif_lzw.h"
#include "stream/stream_tools.h"
#include "support/decoded_image.h"

namespace {

// -- writing GIF files ------------------------------------------------------------------------------------------------

class CodeWriter {
public:
    // Codes are laid down from the lowest bit up and may straddle bytes, since the bit count runs
    // on between calls. Codes 4 and 1 of 3 bits each give the byte 0x0C; unused high bits of the
    // last byte stay 0.
    void write(int code, int size)
    {
        for (int i = 0; i < size; ++i, ++_bitCount) {
            if (_bitCount % 8 == 0)
                bytes += '\0';
            if (code >> i & 1)
                bytes.back() = char(bytes.back() | 1 << _bitCount % 8);
        }
    }
    std::string bytes;

private:
    int _bitCount = 0;
};

// Packs by LZW: the longest string already in the table is written as one code, and that string
// plus the next pixel becomes a new entry. Needs at least one pixel, and each has to be below 1 <<
// minimumSize.
std::string packPixels(const std::string& pixels, int minimumSize)
{
    constexpr int kNone = -1;
    constexpr int kMaxCodes = 4096;
    const int clearCode = 1 << minimumSize;
    CodeWriter writer;
    std::vector<std::array<int, 256>> longer(kMaxCodes); // the code of a string and one more pixel
    int next = 0;
    int size = minimumSize + 1;
    const auto clear = [&] {
        // Written in the old width, because the reader only falls back to the short one after
        // seeing this code.
        writer.write(clearCode, size);
        for (auto& codes : longer)
            codes.fill(kNone);
        // The two codes after the plain pixels mean clear and end. With a minimum size of 3 these
        // are 8 and 9, and the first string gets 10.
        next = clearCode + 2;
        size = minimumSize + 1;
    };

    clear();
    int current = kNone;
    for (const char character : pixels) {
        const auto pixel = uint8_t(character);
        const int known = current == kNone ? pixel : longer[size_t(current)][pixel];
        if (known != kNone) {
            current = known;
            continue;
        }
        writer.write(current, size);
        // Codes have at most 12 bits, so a full table is thrown away instead of growing.
        if (next == kMaxCodes) {
            clear();
        } else {
            // The reader adds each entry one code later than this writer, so the width grows just
            // as the first entry that needs it is added. With a minimum size of 2 that is entry 8,
            // and the code after it has 4 bits.
            if (next == 1 << size)
                ++size;
            longer[size_t(current)][pixel] = next++;
        }
        current = pixel;
    }
    writer.write(current, size);
    // The reader still adds an entry after the last string, although nothing is added here, so the
    // end code may already need the wider size.
    if (next == 1 << size && next < kMaxCodes)
        ++size;
    writer.write(clearCode + 1, size);
    return writer.bytes;
}

std::string number16(int value)
{
    // Low byte first: 300 becomes 0x2C, 0x01.
    return {char(value), char(value >> 8)};
}

std::string blocks(const std::string& data)
{
    std::string result;
    // A block's length has to fit in one byte, so 300 bytes become blocks of 255 and 45. A block
    // of length 0 ends the list.
    for (size_t i = 0; i < data.size(); i += 255) {
        const std::string piece = data.substr(i, 255);
        result += char(piece.size()) + piece;
    }
    return result + '\0';
}

// Colour i of a table is 0x010101 * i + `shade` red.
std::string colorTable(int bits, int shade = 0)
{
    std::string colors;
    for (int i = 0; i < 1 << bits; ++i)
        colors += {char(i + shade), char(i), char(i)};
    return colors;
}

std::string screen(int width, int height, int background = 0)
{
    // 0x80 announces a colour table and the 2 gives its size, 2 to the power of 2 + 1 = 8 colours,
    // which has to agree with colorTable(3). The header takes 13 bytes and the table 24.
    return std::string("GIF89a") + number16(width) + number16(height) + char(0x80 | 2) + char(background) + '\0' +
           colorTable(3);
}

std::string frame(const Rect& place, const std::string& pixels, int flags = 0, const std::string& colors = "")
{
    // The minimum code size is fixed at 3, so pixels must be 0 to 7. When flags announce a colour
    // table, colors has to hold just as many entries as their low bits say.
    return std::string(1, ',') + number16(place.left) + number16(place.top) + number16(place.width()) +
           number16(place.height()) + char(flags) + colors + '\x03' + blocks(packPixels(pixels, 3));
}

std::string transparentColor(int index)
{
    // The length is given because the literal contains zero bytes, at which it would otherwise
    // end.
    return std::string("!\xF9\x04\x01\0\0", 6) + char(index) + '\0';
}

std::string pixelNoise(size_t count, int colors)
{
    uint32_t seed = 1;
    std::string pixels(count, 0);
    for (char& pixel : pixels)
        pixel = char(((seed = seed * 1664525 + 1013904223) >> 24) % uint32_t(colors));
    return pixels;
}

ImageSourceRef sourceOf(const std::string& bytes)
{
    return ImageSourceRef(new LVGifImageSource(nullptr, LVMemoryStreamFromArray(bytes.data(), uint32_t(bytes.size()))));
}

// -- codes ------------------------------------------------------------------------------------------------------------

TEST(GifLzw, UnpacksWhatWasPacked)
{
    // In the last case each code stands for one pixel more than the one before, so 2236 codes
    // cover 2236 * 2237 / 2 = 2500966 pixels and the strings get over two thousand long.
    struct {
        const char* name;
        std::string pixels;
        int minimumSize;
    } const cases[] = {
        {"noise that fills the table several times", pixelNoise(60000, 256), 8},
        {"two colours", pixelNoise(60000, 2), 2},
        {"one colour, strings of thousands of pixels", std::string(2500000, 1), 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Bytes after the end code must neither fail nor add pixels.
        const std::string packed = packPixels(c.pixels, c.minimumSize) + "ignored";
        std::vector<uint8_t> pixels(c.pixels.size());
        GifLzwDecoder decoder(c.minimumSize, pixels);
        // Feeding single bytes makes the decoder carry unfinished codes from one call to the next.
        for (const char& byte : packed)
            ASSERT_TRUE(decoder.decode({reinterpret_cast<const uint8_t*>(&byte), 1}));
        EXPECT_EQ(decoder.pixelCount(), pixels.size());
        EXPECT_TRUE(std::string(pixels.begin(), pixels.end()) == c.pixels);
    }
}

TEST(GifLzw, KnowsOddCodesFromDamagedOnes)
{
    // With a minimum size of 2, codes 0 to 3 are pixels and 6 is the first string. The lists are
    // short enough that the width never grows beyond 3 bits.
    constexpr int kClear = 4;
    constexpr int kEnd = 5;
    struct {
        const char* name;
        std::vector<int> codes; // all of 3 bits
        bool isSound;
        std::string pixels;
    } const cases[] = {
        {"two clear codes", {kClear, kClear, 1, kEnd, 2}, true, "1"},
        {"no pixels", {kClear, kEnd}, true, ""},
        {"an undefined string after a clear code", {kClear, 1, kClear, 6}, true, "1"},
        {"no clear code", {1, 2, kEnd}, true, "12"},
        {"no end code", {kClear, 1, kClear, kClear, 2}, true, "12"},
        {"a string that is just being defined", {kClear, 1, 6, kEnd}, true, "111"},
        {"a string that is defined later", {kClear, 1, 7}, false, ""},
        {"an undefined string at the start", {6}, false, ""},
        {"too many pixels", {kClear, 1, 6, kClear, 1, 2}, false, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        CodeWriter writer;
        for (const int code : c.codes)
            writer.write(code, 3);
        // Room for four pixels: in the last case 1 and 6 give three, the 1 after the clear code
        // fills the buffer, and the 2 is one too many.
        std::vector<uint8_t> pixels(4);
        GifLzwDecoder decoder(2, pixels);
        EXPECT_EQ(decoder.decode({reinterpret_cast<const uint8_t*>(writer.bytes.data()), writer.bytes.size()}),
                  c.isSound);
        if (c.isSound) {
            std::string written;
            for (size_t i = 0; i < decoder.pixelCount(); ++i)
                written += char('0' + pixels[i]);
            EXPECT_EQ(written, c.pixels);
        }
    }
    std::vector<uint8_t> pixels(4);
    const uint8_t bytes[4] = {};
    // Pixels are bytes, so a minimum size of 9 bits must be refused whatever the data.
    EXPECT_FALSE(GifLzwDecoder(9, pixels).decode(bytes));
}

// -- files ------------------------------------------------------------------------------------------------------------

Color32 colorOf(char pixel, int shade = 0)
{
    // The shade goes to red alone, as in colorTable. The top byte stays 0, which means opaque.
    return Color32(pixel + shade) << 16 | Color32(pixel) << 8 | Color32(pixel);
}

TEST(GifImage, PlacesTheFirstPictureOnTheScreen)
{
    const std::string pixels = {1, 2, 3, 4, 5, 6};
    // The 3 x 2 picture leaves a margin of one pixel in background colour 7. Its pixel 5 is
    // transparent, and the second picture, which would cover the whole screen, must not show.
    const std::string file = screen(5, 4, 7) + transparentColor(5) + frame({1, 1, 4, 3}, pixels) +
                             frame({0, 0, 5, 4}, std::string(20, 1)) + ";";
    const ImageSourceRef source = sourceOf(file);
    ASSERT_TRUE(source->decodeTo(nullptr));
    EXPECT_EQ(source->imageWidth(), 5);
    EXPECT_EQ(source->imageHeight(), 4);
    const DecodedImage image(source);
    EXPECT_TRUE(image.succeeded);
    const Color32 around = colorOf(7);
    EXPECT_EQ(image.rows.at(0), std::vector<Color32>(5, around));
    EXPECT_EQ(image.rows.at(1), (std::vector<Color32>{around, colorOf(1), colorOf(2), colorOf(3), around}));
    EXPECT_EQ(image.rows.at(2), (std::vector<Color32>{around, colorOf(4), 0xFF000000, colorOf(6), around}));
    EXPECT_EQ(image.rows.at(3), image.rows.at(0));
}

TEST(GifImage, UsesThePicturesOwnColours)
{
    constexpr int kOwnColors = 0x80;
    for (const int bits : {1, 3, 4}) {
        const std::string picture =
            frame({0, 0, 9, 1}, std::string(9, 1), kOwnColors | (bits - 1), colorTable(bits, 100));
        EXPECT_EQ(DecodedImage(sourceOf(screen(9, 1) + picture)).at(8, 0), colorOf(1, 100)) << bits << " bits";
    }
}

TEST(GifImage, SortsInterlacedRows)
{
    constexpr int kInterlaced = 0x40;
    for (const int height : {1, 2, 3, 5, 8, 21}) {
        std::string fileOrder;
        // Interlaced rows come in four passes, given as first row and step. For a height of 5 the
        // file order is 0, 4, 2, 1, 3; low pictures leave some passes empty.
        for (const auto& [first, step] : {std::pair(0, 8), std::pair(4, 8), std::pair(2, 4), std::pair(1, 2)}) {
            for (int row = first; row < height; row += step)
                fileOrder += std::string(3, char(row % 8));
        }
        const DecodedImage image(
            sourceOf(screen(3, height + 1) + frame({0, 1, 3, height + 1}, fileOrder, kInterlaced)));
        ASSERT_EQ(image.rows.size(), size_t(height) + 1);
        for (int row = 0; row < height; ++row)
            EXPECT_EQ(image.at(2, row + 1), colorOf(char(row % 8))) << "row " << row << " of " << height;
    }
}

TEST(GifImage, MissingPixelsAreTransparent)
{
    // Only three of the eight pixels are in the data, yet its end code is in place, so this counts
    // as success rather than damage.
    const DecodedImage image(sourceOf(screen(4, 2) + transparentColor(6) + frame({0, 0, 4, 2}, {1, 1, 1})));
    EXPECT_TRUE(image.succeeded);
    EXPECT_EQ(image.rows.at(0), (std::vector<Color32>{colorOf(1), colorOf(1), colorOf(1), 0xFF000000}));
    EXPECT_EQ(image.rows.at(1), std::vector<Color32>(4, 0xFF000000));
}

TEST(GifImage, ADamagedFileDrawsNothing)
{
    const std::string good = frame({0, 0, 4, 2}, std::string(8, 1));
    // A screen and its table take 37 bytes, so 31 bytes end inside the table. The case called cut
    // lacks just the zero byte that closes the picture's blocks.
    struct {
        const char* name;
        std::string bytes;
        bool hasSize; // the header alone is sound
    } const cases[] = {
        {"31 bytes", (screen(4, 2) + good).substr(0, 31), false},
        {"screen too wide", screen(4096, 2) + good, false},
        {"screen without rows", screen(4, 0) + good, false},
        {"no picture", screen(4, 2) + transparentColor(1) + ";", true},
        {"picture beside the screen", screen(4, 2) + frame({1, 0, 5, 2}, std::string(8, 1)), true},
        {"picture without pixels", screen(4, 2) + frame({1, 0, 1, 2}, "1"), true},
        {"too many pixels", screen(4, 2) + frame({0, 0, 4, 2}, std::string(9, 1)), true},
        {"cut", (screen(4, 2) + good).substr(0, 13 + 24 + good.size() - 1), true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const ImageSourceRef source = sourceOf(c.bytes);
        EXPECT_EQ(source->decodeTo(nullptr), c.hasSize);
        const DecodedImage image(source);
        EXPECT_FALSE(image.succeeded);
        // Not even the start of decoding may be reported, so that a receiver never gets half a
        // picture.
        EXPECT_EQ(image.beginCount, 0);
    }
    // 4095 is still accepted in both directions, one less than the width refused above.
    EXPECT_TRUE(sourceOf(screen(4095, 4095) + good)->decodeTo(nullptr));
}

} // namespace

TEST(GifImage, ATransparentBackgroundSurroundsASmallFrame)
{
    // Colour 5 is both background and transparent here, so the uncovered pixels are invisible
    // instead of showing the table's colour 5.
    const DecodedImage image(sourceOf(screen(3, 1, 5) + transparentColor(5) + frame({1, 0, 2, 1}, {1})));
    EXPECT_EQ(image.rows.at(0), (std::vector<Color32>{0xFF000000, colorOf(1), 0xFF000000}));
}
