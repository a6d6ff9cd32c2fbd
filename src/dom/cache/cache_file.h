// CacheFile: the file in which one document keeps itself between readings: blocks of bytes, each found by a type and a
// number. The document, its storages and its blobs write into it while the book is open.
// A block reads back as it was written or not at all, and a file opens only after a complete save.
#pragma once

#include <cstdint>
#include <deque>
#include <span>
#include <vector>

#include "core/bucket_map.h"
#include "dom/cache/block_packer.h"
#include "dom/cache/cache_format.h"
#include "stream/stream.h"

class PackBuffer;

// Whether CacheFile::open reads and checks every block; on at first.
void setCacheFileChecksEnabled(bool enabled);

// How new cache files store their blocks, and what is expected of old ones; zlib at first.
void setCacheCompressionType(CacheCompression type);
CacheCompression cacheCompressionType();

class CacheFile {
public:
    CacheFile(uint32_t domVersion, CacheCompression compression);
    CacheFile(const CacheFile&) = delete;
    CacheFile& operator=(const CacheFile&) = delete;

    // The stream is open for reading and writing.
    [[nodiscard]] bool create(const LVStreamRef& stream);
    [[nodiscard]] bool open(const LVStreamRef& stream);
    // The same by path; the file is deleted should the process end in a fatal error.
    [[nodiscard]] bool createFile(const String32& path);
    [[nodiscard]] bool openFile(const String32& path);

    // Bytes that the block holds already are not written again. Of a buffer, the bytes before its cursor are written;
    // one with its error flag set is refused.
    [[nodiscard]] bool write(CacheBlockType type, uint16_t index, const void* data, int size, bool compress);
    [[nodiscard]] bool write(CacheBlockType type, uint16_t index, const PackBuffer& buffer, bool compress);

    // `data` is the caller's, to be released with free(); null on failure.
    [[nodiscard]] bool read(CacheBlockType type, uint16_t index, uint8_t*& data, int& size);
    [[nodiscard]] bool read(CacheBlockType type, uint16_t index, PackBuffer& buffer);
    // A window onto a block that was written without compression; null when it is absent or empty.
    LVStreamRef openBlockStream(CacheBlockType type, uint16_t index);
    const CacheFileItem* findBlock(CacheBlockType type, uint16_t index) const;

    // With `markSound`, completes the file and brings it to the device, however long that takes. Without, passes
    // waiting bytes on to the system while there is time. False when written bytes may be lost.
    bool flush(bool markSound, const DeadlineTimer& timer = DeadlineTimer());
    [[nodiscard]] bool writeIndex();
    bool setDirtyFlag(bool dirty);        // false when it was so already, or could not be written
    bool setDomVersion(uint32_t version); // likewise
    void setAutoFlushThreshold(uint32_t byteCount) { _stream->SetAutoFlushThreshold(byteCount); }
    void releaseCompressor() { _packer.releaseCompressor(); }

    // Compare the stored bytes with their hash, without unpacking them.
    [[nodiscard]] bool validate(const CacheFileItem& item);
    [[nodiscard]] bool validateContents();

    bool isDirty() const { return _dirty; }
    uint32_t fileSize() const { return _fileSize; } // the end of the last block
    const String32& path() const { return _path; }
    void setPath(const String32& path) { _path = path; }

private:
    CacheFileItem* itemOf(CacheBlockType type, uint16_t index) const;
    CacheFileItem* allocBlock(CacheBlockType type, uint16_t index, uint32_t size);
    CacheFileItem* takeFreeBlock(uint32_t size);
    CacheFileItem* appendBlock(uint32_t size);
    void freeBlock(CacheFileItem& item);

    bool storeBytes(CacheFileItem& item, std::span<const uint8_t> bytes, uint64_t hash);
    bool padLastBlock(const CacheFileItem& item);
    MallocedBytes readStored(const CacheFileItem& item);
    MallocedBytes unpack(const CacheFileItem& item, std::span<const uint8_t> stored);

    CacheFileItem* reserveIndexBlock();
    bool writeHeader();
    bool writeHeaderDurably();
    bool readIndex();
    bool readHeader(CacheFileHeader& header);
    bool readItems(const CacheFileItem& indexItem);
    bool adoptItem(const CacheFileItem& item);
    uint32_t endOfBlocks() const;

    LVStreamRef _stream;
    String32 _path;
    uint32_t _domVersion;
    const CacheCompression _compression;
    uint32_t _fileSize = 0;
    bool _dirty = true;
    bool _indexChanged = false;

    std::deque<CacheFileItem> _items; // in the order of their places in the file, the free ones too
    std::vector<CacheFileItem*> _freeItems;
    LVBucketMap<uint32_t, CacheFileItem*> _itemsByKey{1024};
    BlockPacker _packer;
};
