/*
 * Reads an image of a known kind forward from its first byte and fills in its pixel size, depth,
 * colours, palette and compression. The entry point at the end picks the JPEG, PNG or DIB reader
 * by that kind, and each takes its fields in file order, since bytes once read cannot be taken
 * back. A failed read is remembered by the shared byte reader and makes the result false, when
 * some of the picture's fields may be set already.
 */
#include "worddoc/storage/bitmap_headers.h"

#include <string_view>

namespace {

constexpr uint32_t kMaxPaletteSize = 256;

bool isOneOf(int value, std::initializer_list<int> values)
{
    return std::ranges::count(values, value) > 0;
}

// Sizes of 32 bits are stored signed, so 0x80000000 and more turn negative and are refused here,
// as is the negative height of a top-down DIB.
bool hasPixels(const WordPictureInfo& picture)
{
    return picture.pixelWidth > 0 && picture.pixelHeight > 0;
}

// -- JPEG -------------------------------------------------------------------------------------------------------------

enum JpegMarker : uint8_t {
    Baseline = 0xC0,
    ExtendedSequential = 0xC1,
    FirstRestart = 0xD0,
    StartOfImage = 0xD8,
    EndOfImage = 0xD9,
    Adobe = 0xEE,
    Fill = 0xFF,
};

// The next one that has a segment, or ends the image. So does the end of the bytes.
uint8_t nextJpegMarker(WordPictureBytes& bytes)
{
    for (uint8_t last = 0; !bytes.failed();) {
        const uint8_t byte = bytes.u8();
        // After 0xFF, a 0 is a stuffed data byte, and the others here have no length field. In FF
        // D8 FF E0 the D8 is passed over and E0 returned.
        const bool standsAlone = byte <= 1 || (byte >= FirstRestart && byte <= StartOfImage);
        if (last == Fill && byte != Fill && !standsAlone)
            return byte;
        last = byte;
    }
    return EndOfImage;
}

void readJpegSegment(WordPictureBytes& bytes, uint8_t marker, WordPictureInfo& picture)
{
    constexpr uint16_t kMinAdobeLength = 12;
    const int64_t start = bytes.position();
    const uint16_t length = bytes.u16BigEndian();
    if (marker == Baseline || marker == ExtendedSequential) {
        picture.bits = bytes.u8();
        picture.pixelHeight = bytes.u16BigEndian();
        picture.pixelWidth = bytes.u16BigEndian();
        picture.components = bytes.u8();
    } else if (marker == Adobe && length >= kMinAdobeLength) {
        // The comparison stops at the first wrong letter, and skipTo below passes the rest. With
        // |= a name once found outlasts a later segment without it.
        picture.hasAdobeMarker |=
            std::ranges::all_of(std::string_view("Adobe"), [&](char c) { return bytes.u8() == c; });
    }
    // The length counts its own two bytes, hence the start taken before it. A length of 0 would
    // mean going back, which fails the reader and so ends the walk.
    bytes.skipTo(start + length);
}

bool readJpeg(WordPictureBytes& bytes, WordPictureInfo& picture)
{
    // The walk runs through the compressed data too, up to the end marker. Bytes that stop before
    // it also give EndOfImage, but then failed() refuses the image.
    for (uint8_t marker; (marker = nextJpegMarker(bytes)) != EndOfImage;) {
        // 0xC4 and 0xCC are left out because they bring tables, not a frame of another coding.
        const bool isOtherCoding = isOneOf(marker, {0xC2, 0xC3, 0xC5, 0xC6, 0xC7, 0xC9, 0xCA, 0xCB, 0xCD, 0xCE, 0xCF});
        if (isOtherCoding)
            return false;
        readJpegSegment(bytes, marker, picture);
    }
    picture.compression = WordCompression::Jpeg;
    picture.hasColour = picture.components > 2;
    return !bytes.failed() && hasPixels(picture) && picture.bits == 8 && isOneOf(picture.components, {1, 3, 4});
}

// -- PNG --------------------------------------------------------------------------------------------------------------

constexpr uint32_t chunkType(const char (&name)[5])
{
    return uint32_t(name[0] << 24 | name[1] << 16 | name[2] << 8 | name[3]);
}

bool isChunkType(uint32_t type)
{
    return std::ranges::all_of(std::array{0, 8, 16, 24}, [&](int shift) {
        // Setting bit 0x20 makes a capital small: 'I' (0x49) is tested as 'i' (0x69).
        const uint8_t lowerCase = uint8_t(type >> shift) | 0x20;
        return lowerCase >= 'a' && lowerCase <= 'z';
    });
}

bool readPngHeader(WordPictureBytes& bytes, WordPictureInfo& picture)
{
    enum ColourType : uint8_t { Indexed = 1, Colour = 2, Alpha = 4 };
    picture.pixelWidth = int32_t(bytes.u32BigEndian());
    picture.pixelHeight = int32_t(bytes.u32BigEndian());
    picture.bits = bytes.u8();
    const uint8_t type = bytes.u8();
    picture.hasColour = type & Colour;
    // Type 2 gives 3 components and type 6, with alpha, 4. Type 3 has 1, an index into the
    // palette; gray has 1, or 2 with alpha.
    picture.components = (picture.hasColour && !(type & Indexed) ? 3 : 1) + (type & Alpha ? 1 : 0);
    // This must come before the shift below, which relies on a small depth. Samples of 16 bits are
    // refused here.
    if (!isOneOf(picture.bits, {1, 2, 4, 8}))
        return false;
    // The size tells readPngPalette that a palette is expected and how much of it to keep, 16
    // entries for 4 bits.
    picture.palette.resize(type & Indexed ? 1u << picture.bits : 0);

    const bool hasUsualMethods = bytes.u16() == 0;
    const bool isInterlaced = bytes.u8() != 0;
    return hasUsualMethods && !isInterlaced;
}

bool readPngPalette(WordPictureBytes& bytes, uint32_t length, WordPictureInfo& picture)
{
    if (picture.palette.empty() || !picture.hasColour || length % 3 != 0 || length / 3 > kMaxPaletteSize)
        return false;
    // With 4 bits and a chunk of 60 bytes, 16 of its 20 entries are read and readPngChunks skips
    // the others. The braces take their bytes from left to right, so red comes first.
    for (size_t i = 0; i < std::min<size_t>(length / 3, picture.palette.size()); ++i)
        picture.palette[i] = {bytes.u8(), bytes.u8(), bytes.u8()};
    return true;
}

void addGrayPalette(WordPictureInfo& picture)
{
    const int white = (1 << picture.bits) - 1;
    for (int i = 0; i <= white; ++i) {
        // Spreads the levels evenly from black to white: 2 bits give 0, 85, 170 and 255.
        const uint8_t gray = uint8_t(i * UINT8_MAX / white);
        picture.palette.push_back({gray, gray, gray});
    }
}

bool readPngChunks(WordPictureBytes& bytes, WordPictureInfo& picture)
{
    constexpr int64_t kCheckValueSize = 4;
    while (true) {
        const uint32_t length = bytes.u32BigEndian();
        const uint32_t type = bytes.u32BigEndian();
        // In 64 bits a length near 4 GB cannot wrap round to an earlier place; skipTo fails
        // instead, and the next round returns false.
        const int64_t end = int64_t(bytes.position()) + length;
        if (bytes.failed() || !isChunkType(type))
            return false;
        if (type == chunkType("IEND"))
            return true;
        if (type == chunkType("IHDR") && !readPngHeader(bytes, picture))
            return false;
        if (type == chunkType("PLTE") && !readPngPalette(bytes, length, picture))
            return false;
        bytes.skipTo(end);
        bytes.skip(kCheckValueSize);
    }
}

bool readPng(WordPictureBytes& bytes, WordPictureInfo& picture)
{
    const bool hasSignature = bytes.u32BigEndian() == 0x89504E47 && bytes.u32BigEndian() == 0x0D0A1A0A;
    if (!hasSignature || !readPngChunks(bytes, picture) || !hasPixels(picture))
        return false;
    picture.compression = WordCompression::Png;
    if (picture.components == 1 && picture.bits <= 4 && picture.palette.empty())
        addGrayPalette(picture);
    return true;
}

// -- Windows bitmaps --------------------------------------------------------------------------------------------------

WordCompression dibCompression(uint32_t code, int bits)
{
    // A run-length code counts only with its own depth: code 1 with 4 bits becomes Unknown, which
    // readDib refuses.
    if (code == 1 && bits == 8)
        return WordCompression::Rle8;
    if (code == 2 && bits == 4)
        return WordCompression::Rle4;
    return code == 0 ? WordCompression::None : WordCompression::Unknown;
}

void readDibPalette(WordPictureBytes& bytes, uint32_t size, int padding, WordPictureInfo& picture)
{
    // A size of 0 stands for the full palette, 16 entries for 4 bits. The cap keeps a damaged
    // count from claiming much memory.
    picture.palette.resize(std::min(size > 0 ? size : 1u << picture.bits, kMaxPaletteSize));
    for (auto& [red, green, blue] : picture.palette) {
        blue = bytes.u8();
        green = bytes.u8();
        red = bytes.u8();
        bytes.skip(padding);
        picture.hasColour |= red != green || green != blue;
    }
}

bool readDib(WordPictureBytes& bytes, WordPictureInfo& picture)
{
    enum HeaderSize : int { Core = 12, Windows = 40, Os2 = 64 };
    const int64_t start = bytes.position();
    const int headerSize = int(bytes.u32());
    if (!isOneOf(headerSize, {Core, Windows, Os2}))
        return false;

    const bool isCore = headerSize == Core;
    // The core header has sizes of 16 bits and no fields for compression or palette size; reading
    // those would run into its palette.
    picture.pixelWidth = isCore ? bytes.u16() : int32_t(bytes.u32());
    picture.pixelHeight = isCore ? bytes.u16() : int32_t(bytes.u32());
    const uint16_t planes = bytes.u16();
    picture.bits = bytes.u16();
    picture.compression = dibCompression(isCore ? 0 : bytes.u32(), picture.bits);
    bytes.skip(isCore ? 0 : 12); // the size in bytes and the resolution
    const uint32_t paletteSize = isCore ? 0 : bytes.u32();
    // Of the 40 bytes of a Windows header 36 are read by now, of the 12 of a core header all.
    bytes.skipTo(start + headerSize);
    if (planes != 1 || !hasPixels(picture) || !isOneOf(picture.bits, {1, 4, 8, 24}) ||
        picture.compression == WordCompression::Unknown)
        return false;

    picture.hasColour = picture.bits == 24;
    picture.components = picture.hasColour ? 3 : 1;
    // Palette entries take three bytes after a core header and four after the others, hence the
    // padding.
    if (!picture.hasColour)
        readDibPalette(bytes, paletteSize, isCore ? 0 : 1, picture);
    return !bytes.failed();
}

} // namespace

bool wordReadBitmapHeader(WordPictureBytes& bytes, WordPictureInfo& picture)
{
    switch (picture.kind) {
    case WordPictureKind::Jpeg:
        return readJpeg(bytes, picture);
    case WordPictureKind::Png:
        return readPng(bytes, picture);
    case WordPictureKind::Dib:
        return readDib(bytes, picture);
    default:
        return false;
    }
}
