// What a picture of the document is, and where the bytes of its image begin. It is read through the cursor of
// data_blocks.h.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

struct WordDocument;

enum class WordPictureKind { Unknown, External, Emf, Wmf, Pict, Jpeg, Png, Dib };
enum class WordCompression { Unknown, None, Rle4, Rle8, Jpeg, Png };

struct WordPictureInfo {
    WordPictureKind kind = WordPictureKind::Unknown;
    uint32_t headerLength = 0; // before the image
    uint32_t length = 0;       // with the header
    int32_t width = 0;         // as shown, in points
    int32_t height = 0;

    // Of a bitmap:
    int32_t pixelWidth = 0;
    int32_t pixelHeight = 0;
    int components = 0;
    int bits = 0; // of a component, or of an index into the palette
    bool hasAdobeMarker = false;
    bool hasColour = false;
    WordCompression compression = WordCompression::Unknown;
    std::vector<std::array<uint8_t, 3>> palette; // red, green, blue
};

enum class WordPictureResult {
    Unreadable, // or too small to be seen
    Unsupported,
    Bitmap,
};

WordPictureResult wordReadPictureInfo(WordDocument& document, uint32_t dataOffset, WordPictureInfo& picture);
