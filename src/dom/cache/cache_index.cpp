// The header and the index of a cache file: making a file, completing it, and opening it again.
//
// The dirty flag reaches the device before the first block changes, and is cleared only after all blocks and the index
// have: whenever the power goes, the file is either complete or refused.

#include <algorithm>

#include "core/fatal_error.h"
#include "core/log.h"
#include "core/pack_buffer.h"
#include "core/text/string_convert.h"
#include "dom/cache/cache_file.h"
#include "stream/open_path.h"

namespace {

constexpr uint32_t kMaxItems = 100000;
constexpr uint32_t kSpareItems = 100;
constexpr uint64_t kMaxMissingPadding = 4095; // how much shorter than its header says a file may be

bool checksBlocksOnOpening = true;

LVStreamRef openForCleanup(const String32& path)
{
    const LVStreamRef stream = LVOpenPathStream(path, OpenAppend);
    if (stream)
        setFatalCleanupFile(string32ToUtf8(path).data());
    return stream;
}

bool refuse(const char* reason)
{
    ZRLog::writeError("CacheFile::readIndex: %s", reason);
    return false;
}

} // namespace

void setCacheFileChecksEnabled(bool enabled)
{
    checksBlocksOnOpening = enabled;
}

// -- making -----------------------------------------------------------------------------------------------------------

bool CacheFile::createFile(const String32& path)
{
    const LVStreamRef stream = openForCleanup(path);
    if (!stream)
        ZRLog::writeError("CacheFile::create: cannot create file %s", string32ToUtf8(path).data());
    return stream && create(stream);
}

// The zeros fill the header's unit, so that blocks start at 1024, and the header then goes over
// the first 104 bytes. A new CacheFile has _dirty set, so the file is refused on opening until a
// flush with markSound succeeds.
bool CacheFile::create(const LVStreamRef& stream)
{
    if (stream->MoveTo(0) != 0) {
        ZRLog::writeError("CacheFile::create: cannot seek file");
        return false;
    }
    _stream = stream;
    _fileSize = kCacheBlockUnit;
    const uint8_t zeros[kCacheBlockUnit] = {};
    if (_stream->WriteFully(zeros, kCacheBlockUnit) == kCacheBlockUnit && writeHeader())
        return true;
    _stream.clear();
    return false;
}

// -- completing -------------------------------------------------------------------------------------------------------

bool CacheFile::flush(bool markSound, const DeadlineTimer& timer)
{
    if (!markSound)
        return _stream->FlushDataWithin(false, timer) == StreamOk;
    // setDirtyFlag returns false for a flag that has the wanted value already, which would look
    // like a failure here; hence the look at _dirty first.
    return writeIndex() && (!_dirty || setDirtyFlag(false));
}

bool CacheFile::writeIndex()
{
    if (!_indexChanged)
        return true;

    CacheFileItem* indexItem = reserveIndexBlock();
    PackBuffer buffer(int(_items.size() * CacheFileItem::kStoredSize), false);
    // Each item is a copy, so the zeros for the index's own hashes and size go into the file but
    // not into _items.
    for (CacheFileItem item : _items) {
        if (item.type == CacheBlockType::Index)
            item.dataHash = item.packedHash = item.dataSize = 0;
        item.serialize(buffer);
    }
    const std::span<const uint8_t> bytes(buffer.data(), size_t(buffer.position()));
    if (!indexItem || !storeBytes(*indexItem, bytes, hashCacheBytes(bytes))) {
        ZRLog::writeError("CacheFile::writeIndex: error while writing index!!!");
        return false;
    }
    // The header comes after the index because it carries the item with the new hash. Should it
    // fail, _indexChanged stays set and the next call writes both again.
    _indexChanged = !writeHeader();
    return !_indexChanged;
}

// The index lists its own block, so that block must have its final place before the items are copied.
CacheFileItem* CacheFile::reserveIndexBlock()
{
    // A block with room for one more item than there are is kept. A new one gets room to grow: for
    // 10 items (10 * 2 + 100) * 48 = 5760 bytes, which serves for 119 items at least.
    const auto count = uint32_t(_items.size());
    CacheFileItem* item = itemOf(CacheBlockType::Index, 0);
    if (item && item->blockSize >= (count + 1) * CacheFileItem::kStoredSize)
        return item;
    return allocBlock(CacheBlockType::Index, 0, (count * 2 + kSpareItems) * CacheFileItem::kStoredSize);
}

bool CacheFile::setDirtyFlag(bool dirty)
{
    if (dirty == _dirty)
        return false;
    ZRLog::writeInfo(dirty ? "CacheFile::setting Dirty flag" : "CacheFile::clearing Dirty flag");
    // Blocks and index must be on the device before a header that calls them sound can get there;
    // the system may write in another order. Setting the flag needs no such wait, since just the
    // header has to arrive.
    if (!dirty && _stream->FlushData(true) != StreamOk)
        return false;

    // writeHeader takes the flag from this field, so it changes first and is put back on failure,
    // which lets a later call try again.
    _dirty = dirty;
    if (writeHeaderDurably())
        return true;
    _dirty = !dirty;
    if (_dirty)
        writeHeader(); // the header that calls the file sound may still be on its way to the device
    return false;
}

bool CacheFile::setDomVersion(uint32_t version)
{
    if (version == _domVersion)
        return false;
    ZRLog::writeInfo("CacheFile::setting DOM version value");
    _domVersion = version;
    return writeHeaderDurably();
}

bool CacheFile::writeHeaderDurably()
{
    return writeHeader() && _stream->FlushData(true) == StreamOk;
}

bool CacheFile::writeHeader()
{
    // Without an index the item is all zeros, and readIndex takes position 0 for a file that has
    // no blocks.
    const CacheFileItem* indexItem = itemOf(CacheBlockType::Index, 0);
    const CacheFileHeader header{.compression = _compression,
                                 .dirty = _dirty,
                                 .domVersion = _domVersion,
                                 .fileSize = _fileSize,
                                 .indexItem = indexItem ? *indexItem : CacheFileItem()};
    uint8_t bytes[CacheFileHeader::kStoredSize];
    PackBuffer buffer(bytes, sizeof bytes);
    header.serialize(buffer);
    return _stream->MoveTo(0) == 0 && _stream->WriteFully(bytes, sizeof bytes) == sizeof bytes;
}

// -- opening ----------------------------------------------------------------------------------------------------------

bool CacheFile::openFile(const String32& path)
{
    const LVStreamRef stream = openForCleanup(path);
    if (!stream)
        ZRLog::writeError("CacheFile::open: cannot open file %s", string32ToUtf8(path).data());
    return stream && open(stream);
}

bool CacheFile::open(const LVStreamRef& stream)
{
    _stream = stream;
    if (!readIndex()) {
        ZRLog::writeError("CacheFile::open : cannot read index from file");
        return false;
    }
    if (checksBlocksOnOpening && !validateContents()) {
        ZRLog::writeError("CacheFile::open : file contents validation failed");
        return false;
    }
    return true;
}

bool CacheFile::readIndex()
{
    CacheFileHeader header;
    if (!readHeader(header))
        return false;

    const CacheFileItem& indexItem = header.indexItem;
    if (indexItem.position != 0) {
        // The block may end up to 4095 bytes behind the stated size: with 10240, an index at 8192
        // may have room for 5120 bytes (end 13312) but not for 6144 (end 14336, one above the
        // limit).
        if (indexItem.position >= header.fileSize ||
            uint64_t(indexItem.position) + indexItem.blockSize > header.fileSize + kMaxMissingPadding)
            return refuse("Wrong index file position specified in header");
        if (!readItems(indexItem))
            return false;
        // An index that doesn't list itself, or a header whose item is of another type, ends here.
        if (!itemOf(CacheBlockType::Index, 0))
            return refuse("index block info doesn't match header");
    }
    // Padding missing at the end is counted in: a length of 5000 with the last block ending at
    // 5120 gives 5120.
    _fileSize = uint32_t(wholeCacheBlockUnits(std::max(_stream->GetLength(), endOfBlocks())));
    _dirty = false;
    return true;
}

bool CacheFile::readHeader(CacheFileHeader& header)
{
    uint8_t bytes[CacheFileHeader::kStoredSize];
    if (_stream->MoveTo(0) != 0 || _stream->ReadFully(bytes, sizeof bytes) != sizeof bytes)
        return false;
    PackBuffer buffer(bytes, sizeof bytes);
    header.deserialize(buffer);
    ZRLog::writeInfo("Header read: DirtyFlag=%d", int(header.dirty));
    ZRLog::writeInfo("Header read: DOM level=%u", unsigned(header.domVersion));
    ZRLog::writeInfo("Header read: compression type=%u", unsigned(header.compression));

    if (!header.validate(_domVersion))
        return false;
    // The limit on the length also keeps later sums within 32 bits: with at most 2^31 - 1 bytes,
    // the end of an adopted block can't overflow.
    if (header.fileSize > _stream->GetLength() + kMaxMissingPadding || _stream->GetLength() > INT32_MAX)
        return refuse("file size doesn't match with header");
    if (header.compression != _compression)
        return refuse("compression type does not match the target");
    return true;
}

bool CacheFile::readItems(const CacheFileItem& indexItem)
{
    if (_stream->MoveTo(indexItem.position) != indexItem.position)
        return refuse("cannot move file position to index block");
    const uint32_t count = indexItem.dataSize / CacheFileItem::kStoredSize;
    // Checked before the buffer is made: a damaged size can ask for 100000 * 48 = 4.8 million
    // bytes at most.
    if (count > kMaxItems)
        return refuse("invalid number of blocks in index");

    const uint32_t size = count * CacheFileItem::kStoredSize;
    PackBuffer buffer(int(size), false);
    if (_stream->ReadFully(buffer.data(), size) != size)
        return false;
    const uint64_t hash = hashCacheBytes({buffer.data(), size});
    if (hash != indexItem.dataHash) {
        ZRLog::writeError("CacheFile::readIndex: CRC doesn't match found %08x expected %08x", unsigned(hash),
                          unsigned(indexItem.dataHash));
        return false;
    }

    for (uint32_t i = 0; i < count; ++i) {
        CacheFileItem item;
        item.deserialize(buffer);
        // The index's own entry was stored with zeros for its hashes and size, so the header's
        // copy takes its place, at the same point of the list.
        if (!adoptItem(item.type == CacheBlockType::Index ? indexItem : item))
            return false;
    }
    return true;
}

// Items must come in the order of their positions, as each is compared with the end of the last:
// behind a block at 1024 with 2048 bytes the next may start at 3072 or later.
bool CacheFile::adoptItem(const CacheFileItem& item)
{
    const uint32_t length = _stream->GetLength();
    if (!item.validate(length))
        return false;
    // No hash covers the header's item, and a block that reaches into the next would overwrite it one day.
    if (item.position < endOfBlocks() || uint64_t(item.position) + item.blockSize > length + kMaxMissingPadding)
        return refuse("a block lies in another or beyond the end of the file");

    // A deque leaves its elements in place when it grows at the end, so the pointers in _freeItems
    // and _itemsByKey stay good; a vector would move them.
    CacheFileItem& adopted = _items.emplace_back(item);
    if (item.key() == 0)
        _freeItems.push_back(&adopted);
    else
        _itemsByKey.set(item.key(), &adopted);
    return true;
}

uint32_t CacheFile::endOfBlocks() const
{
    return _items.empty() ? kCacheBlockUnit : _items.back().position + _items.back().blockSize;
}
