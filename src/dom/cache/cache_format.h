// The records that frame a cache file. All numbers are little-endian.
//
//   0      CacheFileHeader, 104 bytes; zeros up to 1024
//   1024   blocks, one behind the other, each a whole number of 1024-byte units
//
// One of the blocks is the index: a CacheFileItem for every block, also for the free ones and for itself. Its own item
// can't hold the hash of the index, so the header has the true copy.
#pragma once

#include <cstdint>
#include <span>

class PackBuffer;

enum class CacheCompression : int32_t {
    None = 0,
    Zlib = 1,
    Foreign = 2, // by a method that this program lacks: it writes such files unpacked and can't read packed blocks
};

enum class CacheBlockType : uint16_t {
    Free = 0,
    Index = 1,
    TextStorage = 2, // the four storages: a block for each chunk, and one for the list of chunks
    ElementStorage = 3,
    RenderBoxStorage = 4,
    NodeStyleStorage = 5,
    NameTables = 6,
    Pages = 7,
    Properties = 8,
    NodeCounts = 9,
    ElementNodes = 10,
    TextNodes = 11,
    RenderContext = 12,
    Toc = 13,
    PageMap = 14,
    Styles = 15,
    BlobIndex = 16,
    Blob = 17,
    EmbeddedFonts = 18,
    Sections = 19,
};

constexpr uint32_t kCacheBlockUnit = 1024;

constexpr uint64_t wholeCacheBlockUnits(uint64_t size)
{
    return (size + kCacheBlockUnit - 1) / kCacheBlockUnit * kCacheBlockUnit;
}

// XXH32 with seed 0, widened to the stored size.
uint64_t hashCacheBytes(std::span<const uint8_t> bytes);

constexpr uint32_t cacheBlockKey(CacheBlockType type, uint16_t index)
{
    return uint32_t(type) << 16 | index;
}

// Where a block lies and what it holds. Stored in this order, with four zero bytes at the end.
struct CacheFileItem {
    static constexpr uint32_t kStoredSize = 48;
    static constexpr uint32_t kMagic = 0xC007B00C;

    uint32_t key() const { return cacheBlockKey(type, index); }
    uint32_t contentSize() const { return unpackedSize ? unpackedSize : dataSize; }

    void serialize(PackBuffer& buffer) const;
    void deserialize(PackBuffer& buffer);
    bool validate(uint32_t fileLength) const;

    uint32_t magic = 0;
    CacheBlockType type = CacheBlockType::Free;
    uint16_t index = 0;
    uint32_t sequence = 0; // the item's place in the index
    uint32_t position = 0;
    uint32_t blockSize = 0;    // the room that it has
    uint32_t dataSize = 0;     // the bytes stored there
    uint64_t dataHash = 0;     // XXH32 of the content
    uint64_t packedHash = 0;   // XXH32 of the stored bytes
    uint32_t unpackedSize = 0; // 0 when the content is stored as it is
};

// A text of 40 bytes that tells the compression, the dirty flag, the DOM version, the file size, four zero bytes and
// the item of the index.
struct CacheFileHeader {
    static constexpr uint32_t kStoredSize = 104;

    void serialize(PackBuffer& buffer) const;
    void deserialize(PackBuffer& buffer);
    bool validate(uint32_t expectedDomVersion) const;

    bool hasKnownMagic = true;
    CacheCompression compression = CacheCompression::None;
    uint32_t dirty = 0; // set from the first change of a block to the end of the next complete save
    uint32_t domVersion = 0;
    uint32_t fileSize = 0;
    CacheFileItem indexItem; // zeros while there is no index
};
