// The blocks of a cache file: finding room for them, writing and reading them. Opening a file and completing it stand
// in cache_index.cpp, the layout of the bytes in cache_format.h.

#include "dom/cache/cache_file.h"

#include <algorithm>
#include <array>
#include <filesystem>

#define XXH_INLINE_ALL // for a hashing state on the stack
#include <xxhash.h>

#include "core/fatal_error.h"
#include "core/log.h"
#include "core/pack_buffer.h"
#include "core/text/string_convert.h"
#include "stream/stream_fragment.h"
#include "stream/zip/inflater.h"

namespace {

constexpr uint64_t kNeverMatches = UINT64_MAX; // the high half of a true hash is 0
constexpr uint32_t kPieceSize = 16384;

// Only the setting that cacheCompressionType() reports. write() and unpack() go by the
// _compression of their own file.
CacheCompression processCompression = CacheCompression::Zlib;

MallocedBytes allocateBytes(uint32_t count)
{
    // At least one byte, so that an empty block gets a pointer too; read() takes null for a
    // failure.
    return MallocedBytes(static_cast<uint8_t*>(reallocateOrFail(nullptr, std::max(count, 1u))));
}

void logBlockError(const char* what, const CacheFileItem& item)
{
    ZRLog::writeError("CacheFile::%s block %d:%d of size %d", what, int(item.type), int(item.index),
                      int(item.dataSize));
}

// A book can do without its cache file. The last room on the device is for reading positions and settings.
bool leavesRoomForOthers(const String32& path, uint64_t size)
{
    constexpr uint64_t kRoomForOthers = 2 << 20;
    std::error_code unknown; // then the room counts as endless
    // A block of 4096 bytes needs 2097152 + 4096 = 2101248 bytes available.
    return std::filesystem::space(string32ToUtf8(path).data(), unknown).available >= size + kRoomForOthers;
}

} // namespace

void setCacheCompressionType(CacheCompression type)
{
    processCompression = type;
}

CacheCompression cacheCompressionType()
{
    return processCompression;
}

CacheFile::CacheFile(uint32_t domVersion, CacheCompression compression)
    : _domVersion(domVersion), _compression(compression)
{
}

// -- room -------------------------------------------------------------------------------------------------------------

const CacheFileItem* CacheFile::findBlock(CacheBlockType type, uint16_t index) const
{
    return itemOf(type, index);
}

CacheFileItem* CacheFile::itemOf(CacheBlockType type, uint16_t index) const
{
    return _itemsByKey.get(cacheBlockKey(type, index));
}

// A block that has grown looks for a new place, which may be its old one. Null when the file can't grow any more.
CacheFileItem* CacheFile::allocBlock(CacheBlockType type, uint16_t index, uint32_t size)
{
    CacheFileItem* item = itemOf(type, index);
    // Compares with the data, not with the room of the block. One of 3000 bytes in a place of 4096
    // that needs 3500 is freed, and takes the same place again unless a smaller free one fits.
    if (item && item->dataSize >= size)
        return item;
    // The old content is given up before a new place is found. If there is none, the block is no
    // longer in the file.
    if (item)
        freeBlock(*item);

    item = takeFreeBlock(size);
    if (!item)
        item = appendBlock(size);
    if (!item)
        return nullptr;
    item->type = type;
    item->index = index;
    // Only the place is settled here. Sizes and hashes are set by storeBytes(), which has to
    // follow.
    _itemsByKey.set(item->key(), item);
    return item;
}

// The smallest that fits.
CacheFileItem* CacheFile::takeFreeBlock(uint32_t size)
{
    auto best = _freeItems.end();
    for (auto candidate = _freeItems.begin(); candidate != _freeItems.end(); ++candidate) {
        // For 5000 bytes and free places of 4096, 12288 and 8192 the last is taken. It is handed
        // out whole, and the bytes left over stay part of the block.
        const uint32_t room = (*candidate)->blockSize;
        if (room >= size && (best == _freeItems.end() || room < (*best)->blockSize))
            best = candidate;
    }
    if (best == _freeItems.end())
        return nullptr;
    CacheFileItem* item = *best;
    _freeItems.erase(best);
    return item;
}

CacheFileItem* CacheFile::appendBlock(uint32_t size)
{
    const uint64_t blockSize = wholeCacheBlockUnits(size);
    // The sum is made in 64 bits, so it can't wrap. The limit keeps positions and sizes within a
    // signed 32-bit number.
    if (_fileSize + blockSize > INT32_MAX || !leavesRoomForOthers(_path, blockSize))
        return nullptr;
    // _itemsByKey and _freeItems hold pointers to these items, so adding one must not move the
    // others.
    _items.push_back({.magic = CacheFileItem::kMagic,
                      .sequence = uint32_t(_items.size()),
                      .position = _fileSize,
                      .blockSize = uint32_t(blockSize)});
    // The file itself may still be shorter than this; padLastBlock() brings it up to the size when
    // the block is written.
    _fileSize += uint32_t(blockSize);
    return &_items.back();
}

void CacheFile::freeBlock(CacheFileItem& item)
{
    // Must come before the type and index are reset, as the key is made from them.
    _itemsByKey.remove(item.key());
    item.type = CacheBlockType::Free;
    item.index = 0;
    item.dataSize = 0;
    _freeItems.push_back(&item);
    _indexChanged = true;
}

// -- writing ----------------------------------------------------------------------------------------------------------

bool CacheFile::write(CacheBlockType type, uint16_t index, const PackBuffer& buffer, bool compress)
{
    return !buffer.hasError() && write(type, index, buffer.data(), buffer.position(), compress);
}

bool CacheFile::write(CacheBlockType type, uint16_t index, const void* data, int size, bool compress)
{
    const std::span content(static_cast<const uint8_t*>(data), size_t(size));
    // Always the hash of the unpacked content, so an unchanged block is recognised without packing
    // it. A block whose last write failed has kNeverMatches here and is written again.
    const uint64_t hash = hashCacheBytes(content);
    const CacheFileItem* present = itemOf(type, index);
    if (present && present->contentSize() == content.size() && present->dataHash == hash)
        return true;
    // The flag goes up before the first change to the file; if that fails, nothing is changed. An
    // unchanged block has returned above and doesn't raise it.
    if (!_dirty && !setDirtyFlag(true))
        return false;

    std::span<const uint8_t> packed;
    // Stays empty when zlib fails, and the content is then stored as it is. The span points into
    // the packer's buffer, so nothing may be packed before storeBytes() is done.
    if (compress && _compression == CacheCompression::Zlib && !content.empty())
        packed = _packer.zlibPack(content);
    const std::span<const uint8_t> stored = packed.empty() ? content : packed;

    CacheFileItem* item = allocBlock(type, index, uint32_t(stored.size()));
    if (!item || !storeBytes(*item, stored, packed.empty() ? hash : hashCacheBytes(packed)))
        return false;
    // storeBytes() has described the packed bytes as if they were the content. For 10000 bytes
    // packed into 4000, dataSize stays 4000 and packedHash covers those; dataHash now covers the
    // 10000. An unpackedSize other than 0 is what makes read() unpack.
    if (!packed.empty()) {
        item->dataHash = hash;
        item->unpackedSize = uint32_t(content.size());
    }
    return true;
}

// Leaves the item as that of an unpacked block; after a failure, of one that nobody will take for sound.
bool CacheFile::storeBytes(CacheFileItem& item, std::span<const uint8_t> bytes, uint64_t hash)
{
    // Set even if the write fails, since the item changes either way.
    _indexChanged = true;
    item.dataSize = uint32_t(bytes.size());
    item.unpackedSize = 0;
    // The padding must come straight after the data, because it is written from where the stream
    // then stands.
    const bool isStored = _stream->MoveTo(item.position) == item.position &&
                          _stream->WriteFully(bytes.data(), item.dataSize) == item.dataSize && padLastBlock(item);
    item.dataHash = item.packedHash = isStored ? hash : kNeverMatches;
    return isStored;
}

// Brings the file to its allocated size. The stream stands behind the block's data.
bool CacheFile::padLastBlock(const CacheFileItem& item)
{
    // The block ends within the file, so the bytes behind its data exist and may keep their old
    // values.
    if (_stream->GetLength() >= item.position + item.blockSize)
        return true;
    std::array<uint8_t, kCacheBlockUnit> padding;
    padding.fill(0xFF);
    // With 1000 bytes of data in a block of 4096, 3096 are filled. The loop serves blocks in which
    // more than one unit is missing.
    for (uint32_t missing = item.blockSize - item.dataSize; missing > 0;) {
        const uint32_t count = std::min(missing, kCacheBlockUnit);
        if (_stream->WriteFully(padding.data(), count) != count)
            return false;
        missing -= count;
    }
    return true;
}

// -- reading ----------------------------------------------------------------------------------------------------------

bool CacheFile::read(CacheBlockType type, uint16_t index, PackBuffer& buffer)
{
    uint8_t* data;
    int size;
    if (!read(type, index, data, size))
        return false;
    // The buffer takes over the malloced bytes, so they aren't freed here.
    buffer.adopt(data, size);
    return true;
}

bool CacheFile::read(CacheBlockType type, uint16_t index, uint8_t*& data, int& size)
{
    // The caller gets null and 0 on failure. On success the bytes are the caller's, to be released
    // with free().
    data = nullptr;
    size = 0;
    const CacheFileItem* item = itemOf(type, index);
    if (!item) {
        ZRLog::writeError("CacheFile::read: Block %d:%d not found in file", int(type), int(index));
        return false;
    }

    MallocedBytes bytes = readStored(*item);
    if (bytes && item->unpackedSize)
        bytes = unpack(*item, {bytes.get(), item->dataSize});
    if (!bytes)
        return false;
    // For a block stored unpacked this is the only check. A packed one has had its stored bytes
    // checked in unpack() already.
    if (hashCacheBytes({bytes.get(), item->contentSize()}) != item->dataHash) {
        logBlockError("read: CRC doesn't match for", *item);
        return false;
    }
    data = bytes.release();
    size = int(item->contentSize());
    return true;
}

MallocedBytes CacheFile::readStored(const CacheFileItem& item)
{
    if (_stream->MoveTo(item.position) != item.position)
        return nullptr;
    MallocedBytes bytes = allocateBytes(item.dataSize);
    const uint32_t count = _stream->ReadFully(bytes.get(), item.dataSize);
    // Fewer bytes than listed, as in a file that was cut off, fail the whole block.
    if (count != item.dataSize) {
        ZRLog::writeError("CacheFile::read: Cannot read block %d:%d of size %d, bytesRead=%d", int(item.type),
                          int(item.index), int(item.dataSize), int(count));
        return nullptr;
    }
    return bytes;
}

MallocedBytes CacheFile::unpack(const CacheFileItem& item, std::span<const uint8_t> stored)
{
    // Checked first, so that damaged bytes never reach zlib.
    if (hashCacheBytes(stored) != item.packedHash) {
        logBlockError("read: packed data CRC doesn't match for", item);
        return nullptr;
    }
    // Tested before the memory is allocated: the size must be one that deflate can reach from this
    // many bytes, and must fit the int that read() returns.
    const bool isPossibleSize = item.unpackedSize <= std::min<uint64_t>(stored.size() * kMaxDeflateRatio, INT32_MAX);
    if (_compression == CacheCompression::Zlib && isPossibleSize) {
        MallocedBytes content = allocateBytes(item.unpackedSize);
        if (_packer.zlibUnpack(stored, {content.get(), item.unpackedSize}))
            return content;
    }
    logBlockError("read: error while uncompressing data for", item);
    return nullptr;
}

LVStreamRef CacheFile::openBlockStream(CacheBlockType type, uint16_t index)
{
    const CacheFileItem* item = itemOf(type, index);
    if (!item || item->dataSize == 0)
        return nullptr;
    // Gives the bytes as they are stored, neither unpacked nor checked against a hash, so it suits
    // blocks written without compression.
    return new LVStreamFragment(_stream, item->position, item->dataSize);
}

// -- checking ---------------------------------------------------------------------------------------------------------

bool CacheFile::validateContents()
{
    ZRLog::writeInfo("Started validation of cache file contents");
    for (const CacheFileItem& item : _items) {
        // Blocks with key 0 and those of type Index are passed over. The first other block that
        // fails ends the check.
        if (item.key() == 0 || item.type == CacheBlockType::Index || validate(item))
            continue;
        ZRLog::writeError("Contents validation is failed for block type=%d index=%d", int(item.type), int(item.index));
        return false;
    }
    ZRLog::writeInfo("Finished validation of cache file contents -- successful");
    return true;
}

// In pieces: a picture's block may be larger than the memory that is free.
bool CacheFile::validate(const CacheFileItem& item)
{
    if (_stream->MoveTo(item.position) != item.position) {
        logBlockError("validate: Cannot set position for", item);
        return false;
    }
    XXH32_state_t hash;
    // The digest has to equal what hashCacheBytes() gives for the same bytes in one go, since
    // packedHash was made that way.
    XXH32_reset(&hash, 0);
    uint8_t piece[kPieceSize];
    for (uint32_t remaining = item.dataSize; remaining > 0;) {
        // A block of 40000 bytes is read as 16384, 16384 and 7232.
        const uint32_t count = std::min(remaining, kPieceSize);
        if (_stream->ReadFully(piece, count) != count) {
            logBlockError("validate: Cannot read", item);
            return false;
        }
        XXH32_update(&hash, piece, count);
        remaining -= count;
    }
    // packedHash covers the bytes as stored, packed or not, so nothing needs unpacking. A block
    // whose write failed holds kNeverMatches, which no 32-bit digest equals.
    if (XXH32_digest(&hash) != item.packedHash) {
        logBlockError("validate: packed data CRC doesn't match for", item);
        return false;
    }
    return true;
}
