// In the cache file each blob is a block of its own, never packed, so that it can be read through a window. The index
// block holds "BLOBINDX", the count, and the name and size of each.

#include "dom/cache/blob_cache.h"

#include <algorithm>

#include "core/log.h"
#include "core/pack_buffer.h"
#include "core/text/string_convert.h"
#include "dom/cache/cache_file.h"
#include "stream/stream_tools.h"

namespace {

constexpr const char* kIndexMagic = "BLOBINDX";
// Marks an empty blob that was added while there was no cache file. getBlob gives null for this as
// it does for size 0.
constexpr int32_t kSizeWithoutBytes = -1;

void logNewBlob(const uint8_t* data, int size, const String32& name)
{
    if (!ZRLog::isLevelOn(ZRLog::DEBUG))
        return;
    // Zeroed because a blob may have fewer than four bytes: one of two bytes is logged with 00,00
    // at the end.
    uint8_t first[4] = {};
    std::copy_n(data, std::min(size, 4), first);
    ZRLog::writeDebug("ldomBlobCache::addBlob( %s, size=%d, [%02x,%02x,%02x,%02x] )", string32ToUtf8(name).data(), size,
                      first[0], first[1], first[2], first[3]);
}

} // namespace

// With a cache file the bytes go straight into it. Without one, or when that write fails, the item
// keeps a copy until saveToCache writes it, so the result is true either way.
bool ldomBlobCache::addBlob(const uint8_t* data, int size, const String32& name)
{
    size = data ? std::max(size, 0) : 0;
    logNewBlob(data, size, name);

    // The item's position in _items is also its block number, so items must not be reordered or
    // removed singly.
    BlobItem item{name, size, {}};
    if (size == 0 && !_cacheFile)
        item.size = kSizeWithoutBytes;
    else if (!_cacheFile || !writeBlob(_items.size(), data, size))
        item.bytes.assign(data, data + size);
    _items.push_back(std::move(item));
    // Even a blob that is already in the file needs this, since only saveToCache writes the index
    // that lists it.
    _changed = true;
    return true;
}

LVStreamRef ldomBlobCache::getBlob(const String32& name) const
{
    // Names are not checked for duplicates when added; the earliest blob of a name is the one
    // found.
    const auto item = std::find_if(_items.begin(), _items.end(), [&](const BlobItem& it) { return it.name == name; });
    if (item == _items.end() || item->size <= 0)
        return nullptr;
    // Bytes still in memory mean that the blob has not reached the file.
    if (!item->bytes.empty())
        return LVMemoryStreamFor(item->bytes.data(), uint32_t(item->bytes.size()), true, OpenRead);
    return _cacheFile ? _cacheFile->openBlockStream(CacheBlockType::Blob, uint16_t(item - _items.begin())) : nullptr;
}

bool ldomBlobCache::setCacheFile(CacheFile* file)
{
    _cacheFile = file;
    // Blobs added before the file was attached are saved into it; the file's own index is read
    // only when there are none.
    return _items.empty() ? loadIndex() : saveToCache(DeadlineTimer()) == SaveResult::Done;
}

SaveResult ldomBlobCache::saveToCache(const DeadlineTimer& timer)
{
    if (!_changed || !_cacheFile)
        return SaveResult::Done;

    // Can be resumed: blobs written by an earlier call have no bytes left and are skipped.
    for (size_t number = 0; number < _items.size(); ++number) {
        std::vector<uint8_t>& bytes = _items[number].bytes;
        if (bytes.empty())
            continue;
        if (!writeBlob(number, bytes.data(), int(bytes.size())))
            return SaveResult::Failed;
        // Assigning a new vector releases the memory, which clear() would keep as capacity.
        bytes = std::vector<uint8_t>();
        // Tested after a write, so even an expired timer lets each call store one blob. _changed
        // stays true, and the next call goes on from there.
        if (timer.isExpired())
            return SaveResult::TimedOut;
    }
    // The index comes last, so it lists no blob whose bytes are still waiting. If writing it
    // fails, _changed stays set for another try.
    _changed = !writeIndex();
    return _changed ? SaveResult::Failed : SaveResult::Done;
}

bool ldomBlobCache::writeBlob(size_t number, const uint8_t* data, int size)
{
    // Block numbers have 16 bits: 65535 is the last that fits, and 65536 would wrap to 0 and
    // overwrite the first blob.
    return number <= UINT16_MAX && _cacheFile->write(CacheBlockType::Blob, uint16_t(number), data, size, false);
}

bool ldomBlobCache::writeIndex()
{
    PackBuffer buffer(0, true);
    buffer.putMagic(kIndexMagic).putUInt32(uint32_t(_items.size()));
    for (const BlobItem& item : _items)
        buffer.putString32(item.name).putInt32(item.size);
    return _cacheFile->write(CacheBlockType::BlobIndex, 0, buffer, false);
}

// A file without a readable index has no blobs.
bool ldomBlobCache::loadIndex()
{
    PackBuffer block(0, true);
    if (!_cacheFile->findBlock(CacheBlockType::BlobIndex, 0) || !_cacheFile->read(CacheBlockType::BlobIndex, 0, block))
        return true;

    PackBuffer buffer(block.data(), block.size()); // this one has an end
    uint32_t count = 0;
    buffer.checkMagic(kIndexMagic);
    buffer.getUInt32(count);
    // Stopping at the first error keeps a damaged count from filling the list with empty items.
    for (uint32_t i = 0; i < count && !buffer.hasError(); ++i) {
        BlobItem& item = _items.emplace_back();
        buffer.getString32(item.name).getInt32(item.size);
    }
    // The last item may be only half read, so the whole list is dropped.
    if (buffer.hasError())
        _items.clear();
    return !buffer.hasError();
}
