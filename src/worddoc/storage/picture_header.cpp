// A picture begins with its length, the size of its header, a mapping mode and the size at which it is shown. By the
// mode, a Windows metafile follows, which may wrap a bitmap, or records of OfficeArt, the last of which is the image.
#include "worddoc/storage/picture_header.h"

#include "worddoc/storage/bitmap_headers.h"

namespace {

using Kind = WordPictureKind;

constexpr uint32_t kMinLength = 46;
constexpr uint32_t kShownSizeField = 28;
constexpr int kTwipsPerPoint = 20;
constexpr int64_t kFullScale = 1000;
constexpr int64_t kOneMillimetre = 2835; // in thousandths of a point
constexpr int32_t kHorizontalMargins = 120;
constexpr int32_t kVerticalMargins = 144;

enum MappingMode : uint16_t { Isotropic = 7, Anisotropic = 8, LinkedFile = 94, OfficeArt = 100, LinkedShape = 102 };

// -- Windows metafiles ------------------------------------------------------------------------------------------------

bool readMetafileHeader(WordPictureBytes& bytes)
{
    // Two fields of 16 bits in one read: type 1, then a header size of 9 words. Those 18 bytes are
    // the 4 and 2 read here, the 10 skipped and the last 2.
    constexpr uint32_t kTypeAndHeaderSize = 0x00090001;
    constexpr uint16_t kVersion = 0x0300;
    if (bytes.u32() != kTypeAndHeaderSize || bytes.u16() != kVersion)
        return false;
    bytes.skip(10); // sizes and counts
    return bytes.u16() == 0;
}

Kind findBitmapInMetafile(WordPictureBytes& bytes)
{
    enum Function : uint16_t { End = 0, DibStretchBlt = 0x0B41, StretchDib = 0x0F43 };
    constexpr int64_t kRecordHeaderSize = 6;
    if (!readMetafileHeader(bytes))
        return Kind::Unknown;
    while (true) {
        // Record sizes count words and include the record's own six bytes. A size below 3 makes
        // the skip at the end of the loop negative; the reader fails and the next round gives up,
        // so a damaged size cannot hold the loop.
        const int64_t size = 2 * int64_t(bytes.u32());
        const uint16_t function = bytes.u16();
        if (function == End || bytes.failed())
            return Kind::Unknown;
        if (function == DibStretchBlt || function == StretchDib) {
            // StretchDib has one more field of two bytes. After the skip the cursor stands on the
            // first byte of the DIB header, where readDib begins.
            bytes.skip(function == DibStretchBlt ? 20 : 22); // the operation and two rectangles
            return Kind::Dib;
        }
        bytes.skip(size - kRecordHeaderSize);
    }
}

// -- OfficeArt --------------------------------------------------------------------------------------------------------

struct ImageRecord {
    uint16_t type;
    Kind kind;
    uint8_t headerSize;
    // A record whose instance has this value carries a second id of kIdSize bytes before the
    // image.
    uint16_t instanceWithSecondId;
};

constexpr ImageRecord kImageRecords[] = {
    {0xF01A, Kind::Emf, 50, 0x3D5},  {0xF01B, Kind::Wmf, 50, 0x217}, {0xF01C, Kind::Pict, 50, 0x543},
    {0xF01D, Kind::Jpeg, 17, 0x46B}, {0xF01E, Kind::Png, 17, 0x6E1}, {0xF01F, Kind::Dib, 17, 0x7A9},
};
constexpr uint8_t kIdSize = 16;

// Moves to the record that comes next, inside this one or behind it. False for an unknown one.
bool passRecord(WordPictureBytes& bytes, uint16_t type, uint32_t length)
{
    enum Type : uint16_t { FirstContainer = 0xF000, LastContainer = 0xF005, StoreEntry = 0xF007, Drawing, Group };
    constexpr uint16_t kWithoutImage[] = {0xF006, 0xF00A, 0xF00B, 0xF00D, 0xF00E, 0xF00F, 0xF010, 0xF011, 0xF122};

    // Only the entry's own fields are passed, not its whole length, because the image record may
    // lie inside it.
    if (type == StoreEntry) {
        bytes.skip(33); // up to the length of its name
        bytes.skip(2 * (bytes.u8() + 1));
    } else if (type == Drawing || type == Group) {
        bytes.skip(type == Drawing ? 8 : 16);
    } else if (std::ranges::count(kWithoutImage, type) > 0) {
        bytes.skip(length);
    } else {
        // For a container nothing is skipped: its first child follows its header directly, so the
        // caller's loop walks nested records without a stack.
        return type >= FirstContainer && type <= LastContainer;
    }
    return true;
}

Kind findImageInOfficeArt(WordPictureBytes& bytes)
{
    while (true) {
        // The low four bits are not part of the instance. A PNG record with instance 0x6E1 has 17
        // + 16 = 33 bytes before its image, with another instance 17.
        const uint16_t instance = bytes.u16() >> 4;
        const uint16_t type = bytes.u16();
        const uint32_t length = bytes.u32();
        const auto image = std::ranges::find(kImageRecords, type, &ImageRecord::type);
        if (image != std::end(kImageRecords)) {
            bytes.skip(image->headerSize + (instance == image->instanceWithSecondId ? kIdSize : 0));
            return image->kind;
        }
        // Each round takes at least the eight bytes of a record header, so the loop comes to an
        // end even on damaged lengths.
        if (bytes.failed() || !passRecord(bytes, type, length))
            return Kind::Unknown;
    }
}

// -- the picture ------------------------------------------------------------------------------------------------------

Kind findImage(WordPictureBytes& bytes, uint16_t mappingMode)
{
    switch (mappingMode) {
    case LinkedFile:
    case LinkedShape:
        return Kind::External;
    case Isotropic:
    case Anisotropic:
        return findBitmapInMetafile(bytes);
    case OfficeArt:
        return findImageInOfficeArt(bytes);
    default:
        return Kind::Unknown;
    }
}

// False for a picture that is too small to be seen.
bool readShownSize(WordPictureBytes& bytes, WordPictureInfo& picture)
{
    // Rounds twips up to whole points, so that 1441 become 73. The scales follow in the file after
    // both sizes, and the reads must keep that order.
    int64_t width = (bytes.u16() + kTwipsPerPoint - 1) / kTwipsPerPoint;
    int64_t height = (bytes.u16() + kTwipsPerPoint - 1) / kTwipsPerPoint;
    width *= bytes.u16();
    height *= bytes.u16();
    // Rounds to the nearest point: 72 points at a scale of 500 are 36000 thousandths, which gives
    // 36.
    picture.width = int32_t((width + kFullScale / 2) / kFullScale);
    picture.height = int32_t((height + kFullScale / 2) / kFullScale);
    // Compares the unrounded values. Whatever passes is at least 3 points each way, so fitToPage
    // does not divide by zero.
    return width >= kOneMillimetre && height >= kOneMillimetre;
}

void fitToPage(const WordReaderOptions& options, WordPictureInfo& picture)
{
    const double maxWidth = options.pageWidth - kHorizontalMargins;
    const double maxHeight = options.pageHeight - kVerticalMargins;
    // One factor for both sides keeps the proportions, and the 1.0 prevents enlarging. With room
    // for 475 by 698, a picture of 950 by 300 gets the factor 0.5 and becomes 475 by 150.
    const double factor = std::min({1.0, maxWidth / picture.width, maxHeight / picture.height});
    picture.width = int32_t(picture.width * factor);
    picture.height = int32_t(picture.height * factor);
}

bool readHeaders(const WordReaderOptions& options, WordPictureBytes& bytes, WordPictureInfo& picture)
{
    // The length counts from the picture's first byte, as position() does, so these four bytes are
    // already part of it.
    picture.length = bytes.u32();
    bytes.setLength(picture.length);
    const uint16_t headerSize = bytes.u16();
    const uint16_t mappingMode = bytes.u16();
    bytes.skipTo(kShownSizeField);
    if (picture.length < kMinLength || !readShownSize(bytes, picture))
        return false;
    fitToPage(options, picture);

    // By now 36 bytes are read; a header size below that would mean going back and fails the
    // reader.
    bytes.skipTo(headerSize);
    picture.kind = findImage(bytes, mappingMode);
    // Must be taken before wordReadBitmapHeader reads on: it is the distance from the picture's
    // start to the image itself, with any metafile or OfficeArt records before it included.
    picture.headerLength = bytes.position();
    return picture.kind != Kind::Unknown && !bytes.failed();
}

} // namespace

WordPictureResult wordReadPictureInfo(WordDocument& document, uint32_t dataOffset, WordPictureInfo& picture)
{
    // Clears what an earlier picture left, such as a palette to which addGrayPalette would append.
    picture = {};
    WordPictureBytes bytes(document);
    // The cursor must be placed before the headers are read. The offset is one in the file, as
    // wordReadBlockAt expects.
    if (!wordReadBlockAt(document.data, dataOffset) || !readHeaders(document.options, bytes, picture))
        return WordPictureResult::Unreadable;
    // An Unsupported picture still has its kind, shown size and lengths filled in; linked pictures
    // and metafile images end here as well.
    return wordReadBitmapHeader(bytes, picture) ? WordPictureResult::Bitmap : WordPictureResult::Unsupported;
}
