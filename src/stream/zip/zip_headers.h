// The records of a ZIP archive, as far as the reader uses them. Numbers are little-endian.
//
//   local header        "PK" 3 4   30 bytes, the name, extra data; then the member's packed data
//   (data descriptor)   "PK" 7 8   the sizes, where the archive was written to a pipe and the header lacks them
//   directory header    "PK" 1 2   46 bytes, the name, extra data, a comment; one for each member, after all of them
//   end record          "PK" 5 6   at 16 the offset of the first directory header; only a comment follows
#pragma once

#include "stream/stream.h"

constexpr uint32_t kZipLocalSignature = 0x04034B50;
constexpr uint32_t kZipDirectorySignature = 0x02014B50;
constexpr uint32_t kZipEndSignature = 0x06054B50;

enum ZipMethod : uint16_t { ZipStored = 0, ZipDeflated = 8 };

// A size or offset that is not in its field: it stands behind the data or in a 64-bit record.
constexpr uint32_t kZipValueElsewhere = 0xFFFFFFFF;

struct ZipLocalHeader {
    static constexpr uint32_t kSize = 30;

    uint32_t signature = 0; // not checked by read()
    uint16_t flags = 0;
    uint16_t method = 0;
    uint32_t crc = 0;
    uint32_t packedSize = 0;
    uint32_t size = 0;
    uint16_t nameLength = 0;
    uint16_t extraLength = 0;

    bool read(LVStream& archive, uint32_t offset); // false when it isn't there as a whole
    uint32_t lengthInFile() const { return kSize + nameLength + extraLength; }
    static bool isKnown(uint32_t sizeField) { return sizeField != 0 && sizeField != kZipValueElsewhere; }
    bool isEncrypted() const { return flags & 0x1; }
    bool hasSizesElsewhere() const
    {
        constexpr uint16_t kSizesFollowData = 0x8;
        return method == ZipDeflated && !isKnown(packedSize) && (packedSize != 0 || flags & kSizesFollowData);
    }
};

struct ZipDirectoryHeader {
    static constexpr uint32_t kSize = 46;

    uint8_t hostSystem = 0; // 0: MS-DOS
    uint16_t flags = 0;
    uint16_t method = 0;
    uint32_t packedSize = 0;
    uint32_t size = 0;
    uint16_t nameLength = 0;
    uint16_t extraLength = 0;
    uint16_t commentLength = 0;
    uint32_t attributes = 0;
    uint32_t localHeaderOffset = 0;

    bool read(LVStream& archive, uint32_t offset);
    uint32_t lengthInFile() const { return kSize + nameLength + extraLength + commentLength; }
};
