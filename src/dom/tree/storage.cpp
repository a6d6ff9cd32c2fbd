/*
 * Keeps DOM records and per-element slots in chunks, and decides for each chunk whether its bytes
 * lie in memory, packed, or in the cache file. An access goes through the chunk's window; when
 * that is closed, openWindow() notes the use and lets ensureInMemory() bring the bytes back.
 * Adding and restoring a chunk both end in compact(), which gives up the least recently used ones
 * by swapOut() or pack(). A chunk's saved flag and packed copy vouch for its present contents, so
 * a change that must last has to reach noteChange() before the chunk can be dropped. load() reads
 * just the list of chunk sizes, and save() writes changed chunks first and that list last.
 */
#include "dom/tree/storage.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cstring>

#include "core/fatal_error.h"
#include "core/log.h"
#include "core/pack_buffer.h"
#include "dom/cache/cache_file.h"
#include "dom/tree/chunk_packing.h"
#include "dom/tree/node_collection.h"
#include "dom/tree/text_packing.h"
#include "stream/deadline_timer.h"

static_assert(std::endian::native == std::endian::little, "records go to the cache file as they lie in memory");

namespace {

// Offsets are stored divided by this, so 16 bits of an address reach almost 1 MB into a chunk.
constexpr uint32_t kRecordAlignment = 16;
// Block index of the chunk list. Chunks share the 16-bit index space with it, so their own indexes
// must stay below.
constexpr uint16_t kChunkListIndex = 0xFFFF;

constexpr int kCannotRestore = 111;
constexpr int kCannotAllocateText = 1001;
constexpr int kCannotAllocateElement = 1002;

// For records chunkSize is the usual size, which a bigger record may exceed; for slots it is the
// exact size, which load() insists on.
struct StorageTraits {
    CacheBlockType blockType;
    uint32_t chunkSize;
    const char* logName;
};

StorageTraits traitsOf(StorageKind kind)
{
    switch (kind) {
    case StorageKind::Text:
        return {CacheBlockType::TextStorage, 0x8000, "TEXT NODES"};
    case StorageKind::Elements:
        return {CacheBlockType::ElementStorage, 0x4000, "ELEMENTS"};
    case StorageKind::RenderBoxes:
        return {CacheBlockType::RenderBoxStorage, ldomDataStorageManager::kBoxesPerChunk * sizeof(ldomRenderBox),
                "RENDERED RECTS"};
    case StorageKind::NodeStyles:
        break;
    }
    return {CacheBlockType::NodeStyleStorage, ldomDataStorageManager::kStyleSlotsPerChunk * sizeof(NodeStyleSlot),
            "ELEMENTS' STYLE DATA"};
}

// The zeros matter: a slot that was never written must read as empty, and a new record's fields
// start from them. The bytes must come from the malloc family, because the chunk releases them
// with std::free.
uint8_t* allocateZeros(uint32_t size)
{
    return static_cast<uint8_t*>(std::memset(reallocateOrFail(nullptr, size), 0, size));
}

} // namespace

ldomDataStorageManager::ldomDataStorageManager(tinyNodeCollection& owner, StorageKind kind, uint32_t limit)
    : _owner(owner), _limit(limit), _kind(kind)
{
}

// -- texts and elements -----------------------------------------------------------------------------------------------

uint32_t ldomDataStorageManager::allocText(uint32_t dataIndex, uint32_t parentIndex, size_t length)
{
    assert(length <= ldomStoredText::kMaxLength);
    const uint32_t address =
        appendRecord(StoredItemType::Text, ldomStoredText::kTextOffset + length, dataIndex, parentIndex);
    static_cast<ldomStoredText*>(recordAt(address))->length = uint16_t(length);
    return address;
}

// No markModified() is needed after the copy: appendRecord() has just noted the change, and the
// chunk that takes records is not swapped out.
uint32_t ldomDataStorageManager::allocText(uint32_t dataIndex, uint32_t parentIndex, std::string_view text)
{
    const uint32_t address = allocText(dataIndex, parentIndex, text.size());
    text.copy(static_cast<ldomStoredText*>(recordAt(address))->bytes(), text.size());
    return address;
}

uint32_t ldomDataStorageManager::allocElement(uint32_t dataIndex, uint32_t parentIndex, size_t childCount,
                                              size_t attributeCount)
{
    assert(attributeCount <= ldomStoredElement::kMaxAttributes);
    // An element with 3 children and 2 attributes takes 24 + 12 + 16 = 52 bytes, which
    // appendRecord() rounds up to 64.
    const size_t size =
        sizeof(ldomStoredElement) + childCount * sizeof(uint32_t) + attributeCount * sizeof(ldomAttributeEntry);
    const uint32_t address = appendRecord(StoredItemType::Element, size, dataIndex, parentIndex);
    auto* element = static_cast<ldomStoredElement*>(recordAt(address));
    element->childCount = uint32_t(childCount);
    element->attributeCount = uint16_t(attributeCount);
    return address;
}

uint32_t ldomDataStorageManager::appendRecord(StoredItemType type, size_t size, uint32_t dataIndex,
                                              uint32_t parentIndex)
{
    const uint32_t alignedSize = uint32_t(size + kRecordAlignment - 1) / kRecordAlignment * kRecordAlignment;
    const uint32_t offset = findRoom(type, alignedSize);
    // Taken only after findRoom(), which may add a chunk and so move the whole vector. The buffer
    // can be used without opening a window, since the chunk that takes records stays in memory.
    ldomStorageChunk& chunk = _chunks.back();
    const ldomStoredItemHeader header{type, uint16_t(alignedSize / kRecordAlignment), dataIndex, parentIndex};
    std::memcpy(chunk.buffer.get() + offset, &header, sizeof header);
    chunk.noteChange();
    // Chunk 2 and byte offset 0x40 give 0x20004.
    return uint32_t(_chunks.size() - 1) << 16 | offset / kRecordAlignment;
}

uint32_t ldomDataStorageManager::findRoom(StoredItemType type, uint32_t size)
{
    const uint32_t sizeDiv16 = size / kRecordAlignment;
    // A hole is reused only for a record of exactly its rounded size, and only sizes up to 112
    // bytes are collected (7 * 16, as there are 8 lists). usedSize and the window stay as they
    // are, because the hole already lies within them.
    if (_appendsToLastChunk && sizeDiv16 < _holes.size() && !_holes[sizeDiv16].empty()) {
        const uint32_t offset = _holes[sizeDiv16].back();
        _holes[sizeDiv16].pop_back();
        // The freed record's bytes are still there; callers rely on fields they don't set being
        // zero.
        std::memset(_chunks.back().buffer.get() + offset, 0, size);
        return offset;
    }
    // The flag is tested first because there may be no chunk at all. It is also false after a
    // load, which makes the first new record start a chunk of its own.
    if (!_appendsToLastChunk || _chunks.back().bufferSize - _chunks.back().usedSize < size) {
        if (_chunks.size() >= kChunkListIndex && type == StoredItemType::Text)
            raiseFatalError(kCannotAllocateText, "Unexpected error while allocation of text");
        else if (_chunks.size() >= kChunkListIndex)
            raiseFatalError(kCannotAllocateElement, "Unexpected error while allocation of element");
        _appendsToLastChunk = true;
        // Holes are bare offsets into the last chunk, so they would point to wrong places in the
        // new one.
        for (std::vector<uint32_t>& holes : _holes)
            holes.clear();
        // A record above the usual size gets a chunk that it fills alone: a text of 65535 bytes
        // needs 14 + 65535, rounded up to 65552, against the usual 32768. It then starts at offset
        // 0, so its address still fits.
        addChunk(std::max(size, traitsOf(_kind).chunkSize));
    }
    const uint32_t offset = std::exchange(_chunks.back().usedSize, _chunks.back().usedSize + size);
    // An open window has to grow with usedSize, or the new record would seem to lie outside and
    // take the slow path. A closed one must stay at size 0, as its pointer is null.
    if (const uint32_t last = uint32_t(_chunks.size() - 1); isOpen(last))
        _windows[last].size += size;
    return offset;
}

ldomStoredItemHeader* ldomDataStorageManager::openRecordAt(uint32_t address)
{
    const uint32_t index = chunkOf(address);
    const uint32_t offset = offsetOf(address);
    // The bound is usedSize, not bufferSize: the room behind the last record holds nothing yet.
    const uint32_t usedSize = index < _chunks.size() ? _chunks[index].usedSize : 0;
    if (offset < usedSize)
        return reinterpret_cast<ldomStoredItemHeader*>(openWindow(index) + offset);
    ZRLog::writeError("Offset %d is out of bounds (%d) for storage chunk %c%d, chunkCount=%d", int(offset),
                      int(usedSize), char(_kind), int(index), chunkCount());
    return nullptr;
}

ldomStoredElement& ldomDataStorageManager::openElementAt(uint32_t address)
{
    if (ldomStoredItemHeader* record = openRecordAt(address))
        return *static_cast<ldomStoredElement*>(record);
    // One shared element stands in for all bad addresses. It is emptied on each call, so what a
    // caller wrote into it doesn't show up at the next one.
    static constinit ldomStoredElement absent{};
    return absent = {};
}

std::string_view ldomDataStorageManager::textAt(uint32_t address)
{
    auto* text = static_cast<ldomStoredText*>(recordAt(address));
    return text ? std::string_view(text->bytes(), text->length) : std::string_view();
}

uint32_t ldomDataStorageManager::parentOf(uint32_t address)
{
    const ldomStoredItemHeader* record = recordAt(address);
    return record ? record->parentIndex : 0;
}

// False means that nothing was written, either because the parent is the same already or because
// the address is bad. An unchanged chunk thus stays saved and needn't be written again.
bool ldomDataStorageManager::setParent(uint32_t address, uint32_t parentIndex)
{
    ldomStoredItemHeader* record = recordAt(address);
    if (!record || record->parentIndex == parentIndex)
        return false;
    record->parentIndex = parentIndex;
    markModified(address);
    return true;
}

void ldomDataStorageManager::freeRecord(uint32_t address)
{
    ldomStoredItemHeader* record = recordAt(address);
    // Freeing twice must have no effect: the offset would enter the hole list twice, and two new
    // records would then share the same bytes.
    if (!record || record->type == StoredItemType::Freed)
        return;
    record->type = StoredItemType::Freed;
    record->dataIndex = 0;
    // sizeDiv16 is left in the freed record and picks the list. Space in earlier chunks is not
    // reused, since new records go to the last chunk alone.
    if (_kind == StorageKind::Elements && chunkOf(address) == _chunks.size() - 1 && record->sizeDiv16 < _holes.size())
        _holes[record->sizeDiv16].push_back(offsetOf(address));
    markModified(address);
}

// Whoever changes a record through a pointer must call this before another access to the storage.
// That access may swap the chunk out, and a chunk still marked as saved is dropped without being
// written.
void ldomDataStorageManager::markModified(uint32_t address)
{
    if (recordAt(address))
        _chunks[chunkOf(address)].noteChange();
}

// -- render boxes and style slots -------------------------------------------------------------------------------------

template <class Slot>
bool ldomDataStorageManager::writeSlot(uint32_t elementIndex, uint32_t slotsPerChunk, const Slot& value)
{
    Slot& stored = slotOf<Slot>(elementIndex, slotsPerChunk);
    // Comparing bytes is exact here, as neither slot type has padding. Writing an equal value
    // leaves the chunk saved, which spares a rewrite.
    if (std::memcmp(&stored, &value, sizeof value) == 0)
        return false;
    stored = value;
    // The same division as in slotOf(): node number 5000 lies in chunk 2 for boxes (2048 each) and
    // in chunk 1 for styles (4096 each), at slot 904 in both.
    _chunks[nodeNumberOf(elementIndex) / slotsPerChunk].noteChange();
    return true;
}

void ldomDataStorageManager::writeRenderBox(uint32_t elementIndex, const ldomRenderBox& box)
{
    writeSlot(elementIndex, kBoxesPerChunk, box);
}

bool ldomDataStorageManager::writeNodeStyleSlot(uint32_t elementIndex, NodeStyleSlot slot)
{
    return writeSlot(elementIndex, kStyleSlotsPerChunk, slot);
}

void ldomDataStorageManager::renewFontIndex(uint32_t elementIndex, uint16_t fontIndex)
{
    // noteChange() is left out on purpose. If a chunk unchanged since the load is dropped, the new
    // index goes with it, and renewFonts() finds it again when the chunk returns.
    slotOf<NodeStyleSlot>(elementIndex, kStyleSlotsPerChunk).fontIndex = fontIndex;
}

uint8_t* ldomDataStorageManager::openSlotChunk(uint32_t index)
{
    // A slot's place follows from the node number alone, so chunks that were skipped have to exist
    // too; they are added full of zeros.
    while (_chunks.size() <= index)
        addChunk(traitsOf(_kind).chunkSize);
    return openWindow(index);
}

void ldomDataStorageManager::clear()
{
    // The windows hold raw pointers into the buffers that the next line frees.
    closeWindows();
    _chunks.clear();
    _uncompressedSize = 0;
    _largeChunkSize = 0;
    _appendsToLastChunk = false;
}

// -- memory -----------------------------------------------------------------------------------------------------------

uint8_t* ldomDataStorageManager::openWindow(uint32_t index)
{
    ldomStorageChunk& chunk = _chunks[index];
    chunk.lastUse = ++_useClock;
    // This must come before the window is set up: restoring a buffer closes all windows, and so
    // may the compacting that follows.
    if (!chunk.buffer)
        ensureInMemory(index);
    // The list grows only when a chunk beyond its end is opened. Resizing may move it, so the span
    // has to be set anew.
    if (_windows.size() < _chunks.size()) {
        _windowList.resize(_chunks.size());
        _windows = _windowList;
    }
    // A window that is already open is merely refreshed; its index is in the list for
    // closeWindows() already.
    if (_windows[index].size == 0)
        _openWindows.push_back(index);
    _windows[index] = {chunk.buffer.get(), chunk.usedSize};
    return chunk.buffer.get();
}

void ldomDataStorageManager::closeWindows()
{
    for (const uint32_t index : _openWindows)
        _windows[index] = {};
    _openWindows.clear();
}

// The order counts: usedSize, lastUse and the raised room must be set before compact() weighs the
// chunks. The new chunk is excluded, because the caller is about to use it.
void ldomDataStorageManager::addChunk(uint32_t size)
{
    ldomStorageChunk& chunk = _chunks.emplace_back();
    adoptBuffer(chunk, allocateZeros(size), size);
    // Slots count as used from the start, so each can be read before it is written. A record chunk
    // starts empty and is filled by findRoom().
    chunk.usedSize = holdsSlots() ? size : 0;
    chunk.lastUse = ++_useClock;
    makeRoomFor(size);
    compact(0, &chunk);
}

void ldomDataStorageManager::makeRoomFor(uint32_t chunkSize)
{
    // An element with 10000 children takes 40032 bytes, more than the usual 16384, and raises the
    // room by that much. Only the largest such chunk counts, not their sum.
    if (chunkSize > traitsOf(_kind).chunkSize)
        _largeChunkSize = std::max(_largeChunkSize, chunkSize);
}

// Takes ownership of the bytes, or of null to give the buffer up, and frees the previous buffer.
// Windows are closed first, since one of them may point into it.
void ldomDataStorageManager::adoptBuffer(ldomStorageChunk& chunk, uint8_t* mallocedBytes, uint32_t size)
{
    closeWindows();
    // Unsigned wrap-around makes this work for shrinking too: going from 16384 bytes to 0 adds
    // 2^32 - 16384, which takes 16384 off the total.
    _uncompressedSize += size - chunk.bufferSize;
    chunk.buffer.reset(mallocedBytes);
    chunk.bufferSize = size;
}

void ldomDataStorageManager::ensureInMemory(uint32_t index)
{
    ldomStorageChunk& chunk = _chunks[index];
    // The packed copy is kept beside the buffer after unpacking, so packing an unchanged chunk
    // again costs nothing; noteChange() drops it.
    const bool isUnpacked = !chunk.packed.empty() && unpack(chunk, chunk.packed);
    if (!isUnpacked && !restoreFromCache(index)) {
        // The second attempt comes after a flush of the cache file. If that fails as well, the
        // error is fatal, and should raiseFatalError() return, the chunk reads as zeros of the
        // right size.
        if (_cacheFile)
            _cacheFile->flush(false);
        ZRLog::writeWarn("restoreFromCache() failed for chunk %c%d, will try after flush", char(_kind), int(index));
        if (!restoreFromCache(index)) {
            ZRLog::writeError("restoreFromCache() failed for chunk %c%d", char(_kind), int(index));
            raiseFatalError(kCannotRestore, "restoreFromCache() failed for chunk");
            adoptBuffer(chunk, allocateZeros(chunk.usedSize), chunk.usedSize);
        }
    }
    compact(0, &chunk);
}

bool ldomDataStorageManager::restoreFromCache(uint32_t index)
{
    uint8_t* bytes = nullptr;
    int size = 0;
    if (!_cacheFile || !_cacheFile->read(traitsOf(_kind).blockType, uint16_t(index), bytes, size))
        return false;
    ldomStorageChunk& chunk = _chunks[index];
    // Owned from here on, so the packed bytes are freed whether or not unpacking succeeds.
    const MallocedBytes packed(bytes);
    if (!unpack(chunk, {packed.get(), size_t(size)}))
        return false;
    // Needed at each restore while the flag is set, because the copy in the file keeps its old
    // font indexes until the chunk is written again.
    if (chunk.namesOldFonts)
        renewFonts(chunk);
    return true;
}

// A font follows from the style, so those found since the load are known by it.
void ldomDataStorageManager::renewFonts(ldomStorageChunk& chunk)
{
    auto* slots = reinterpret_cast<NodeStyleSlot*>(chunk.buffer.get());
    // The span covers a whole chunk, which holds because load() accepts style chunks of exactly
    // that size. A slot without a style gets font 0, none.
    for (NodeStyleSlot& slot : std::span(slots, kStyleSlotsPerChunk))
        slot.fontIndex = slot.styleIndex ? _owner.styleFontMap().get(slot.styleIndex) : 0;
}

bool ldomDataStorageManager::isOverLimit(uint32_t reservedBytes) const
{
    // With a limit of 1,000,000 and no oversized chunk, this is true from 1,100,001 bytes on.
    // compact() then goes down to the limit itself, so the tenth between them keeps it from
    // running for each new chunk. The sum is 64-bit so that it can't wrap.
    return uint64_t(_uncompressedSize) + reservedBytes > room() + _limit / 10;
}

// Changes nothing and doesn't ask whether the document can swap: true just means that some chunk
// lies beyond the limit.
bool ldomDataStorageManager::wouldSwap(uint32_t reservedBytes) const
{
    return isOverLimit(reservedBytes) && !chunksBeyondLimit(reservedBytes, nullptr).empty();
}

void ldomDataStorageManager::compact(uint32_t reservedBytes, const ldomStorageChunk* excluded)
{
    if (!isOverLimit(reservedBytes))
        return;
    if (!std::exchange(_limitWarned, true)) {
        ZRLog::writeWarn("Storage for %s reached max allowed uncompressed size (%u > %u)", traitsOf(_kind).logName,
                         _uncompressedSize, _limit);
        ZRLog::writeWarn(" -> check settings.");
    }
    const bool canSwap = _owner.canSwap();
    // Texts are not packed in memory, so without swapping they all stay as they are, even over the
    // limit.
    if (!canSwap && !packsWell())
        return;
    for (const uint32_t index : chunksBeyondLimit(reservedBytes, excluded)) {
        if (!canSwap)
            pack(_chunks[index]);
        else if (!swapOut(index))
            return;
    }
}

// The chunks used last fill the limit; these are the others, but for the one that takes new records.
std::vector<uint32_t> ldomDataStorageManager::chunksBeyondLimit(uint32_t reservedBytes,
                                                                const ldomStorageChunk* excluded) const
{
    std::vector<uint32_t> inMemory;
    for (uint32_t index = 0; index < _chunks.size(); ++index) {
        if (_chunks[index].buffer)
            inMemory.push_back(index);
    }
    // Latest use first, so the loop below gives room to recent chunks before older ones.
    std::ranges::sort(inMemory, std::greater(), [this](uint32_t index) { return _chunks[index].lastUse; });

    std::vector<uint32_t> beyond;
    uint64_t kept = reservedBytes;
    for (const uint32_t index : inMemory) {
        const ldomStorageChunk& chunk = _chunks[index];
        const bool takesRecords = _appendsToLastChunk && &chunk == &_chunks.back();
        // A chunk that doesn't fit doesn't end the loop, so a smaller, older one may still be
        // kept. With room for 100 and sizes 40, 50, 30 and 5, the third goes and the fourth stays,
        // at 95. The excluded chunk and the one taking records are kept whatever their size, but
        // use up room for those after them.
        if (kept + chunk.bufferSize < room() || takesRecords || &chunk == excluded)
            kept += chunk.bufferSize;
        else
            beyond.push_back(index);
    }
    return beyond;
}

bool ldomDataStorageManager::swapOut(uint32_t index)
{
    // Writing makes the cache file dirty, so a finished save is due again; one that is under way just goes on.
    if (!_chunks[index].saved && !_owner._changed)
        _owner.markChanged();
    // Returns at once for a chunk that is saved already, so dropping an unchanged one costs no
    // write. The buffer may go only after this has succeeded.
    if (!saveChunk(index, false))
        return false;
    adoptBuffer(_chunks[index], nullptr, 0);
    // Assigning a new vector releases the memory, which clear() would keep.
    _chunks[index].packed = std::vector<uint8_t>();
    return true;
}

void ldomDataStorageManager::pack(ldomStorageChunk& chunk)
{
    if (chunk.packed.empty())
        chunk.packed = packChunk({chunk.buffer.get(), chunk.usedSize});
    adoptBuffer(chunk, nullptr, 0);
}

bool ldomDataStorageManager::unpack(ldomStorageChunk& chunk, std::span<const uint8_t> packed)
{
    const bool isText = _kind == StorageKind::Text;
    const auto canUnpack = isText ? canUnpackTextsTo : canUnpackTo;
    const auto unpackBytes = isText ? unpackTexts : unpackChunk;
    // Asked before allocating, so sizes that don't go together cost no memory.
    if (!canUnpack(chunk.usedSize, packed.size()))
        return false;
    // At least one byte, because an empty chunk also needs a buffer that isn't null: null means
    // not in memory. The buffer has no spare room behind usedSize, which is enough for a chunk
    // that takes no more records.
    MallocedBytes bytes(static_cast<uint8_t*>(reallocateOrFail(nullptr, std::max(chunk.usedSize, 1u))));
    if (!unpackBytes(packed, {bytes.get(), chunk.usedSize}))
        return false;
    // Reached only when everything was unpacked; on failure the chunk is left as it was, and
    // ensureInMemory() can try the next source.
    adoptBuffer(chunk, bytes.release(), chunk.usedSize);
    return true;
}

// -- the cache file ---------------------------------------------------------------------------------------------------

// On a full disk the book stays readable: the chunk stays in memory, and so do all others from then on. Texts would get
// smaller still by zlib, which takes too long while the book is opened, so only those that wait for the save pass it.
bool ldomDataStorageManager::saveChunk(uint32_t index, bool forGood)
{
    ldomStorageChunk& chunk = _chunks[index];
    if (chunk.saved)
        return true;
    const bool isText = _kind == StorageKind::Text;
    std::vector<uint8_t> packedNow;
    // A chunk that isn't saved has either a packed copy or its buffer, so one of the two can
    // always be written. The copy made here is temporary and isn't kept in the chunk.
    if (chunk.packed.empty())
        packedNow = (isText ? packTexts : packChunk)({chunk.buffer.get(), chunk.usedSize});
    const std::vector<uint8_t>& packed = chunk.packed.empty() ? packedNow : chunk.packed;
    chunk.saved = _cacheFile->write(traitsOf(_kind).blockType, uint16_t(index), packed.data(), int(packed.size()),
                                    forGood && isText);
    if (chunk.saved) {
        // Slots in memory had their fonts renewed when they were restored, so the copy just
        // written names present ones.
        chunk.namesOldFonts = false;
    } else {
        ZRLog::writeError("Error while swapping of chunk %c%d to cache file", char(_kind), int(index));
        _owner._cacheFailed = true;
    }
    return chunk.saved;
}

SaveResult ldomDataStorageManager::save(const DeadlineTimer& timer)
{
    if (!_cacheFile)
        return SaveResult::Done;
    bool wroteAny = false;
    for (uint32_t index = 0; index < _chunks.size(); ++index) {
        if (_chunks[index].saved)
            continue;
        // The timer is not asked before the first changed chunk. With three of them and a timer
        // that has always expired, the first two calls write one each and time out; the third
        // writes the last one and the list. Each call can start at index 0, since saved chunks are
        // skipped.
        if (std::exchange(wroteAny, true) && timer.isExpired())
            return SaveResult::TimedOut;
        if (!saveChunk(index, true))
            return SaveResult::Failed;
    }
    // The list comes last, when all the chunks it names are in the file. It is written even if no
    // chunk had changed.
    return saveChunkList() ? SaveResult::Done : SaveResult::Failed;
}

bool ldomDataStorageManager::saveChunkList()
{
    PackBuffer list((chunkCount() + 1) * int(sizeof(uint32_t)), true);
    list.putUInt32(uint32_t(_chunks.size()));
    for (const ldomStorageChunk& chunk : _chunks)
        list.putUInt32(chunk.usedSize);
    if (_cacheFile->write(traitsOf(_kind).blockType, kChunkListIndex, list, true))
        return true;
    ZRLog::writeError("ldomDataStorageManager::save() - Cannot write chunk index");
    return false;
}

bool ldomDataStorageManager::load()
{
    if (!_cacheFile)
        return false;
    PackBuffer list(0, true);
    if (!_cacheFile->read(traitsOf(_kind).blockType, kChunkListIndex, list)) {
        ZRLog::writeError("ldomDataStorageManager::load() - Cannot read chunk index");
        return false;
    }
    const size_t listSize = size_t(list.size());
    uint32_t count = 0;
    list.getUInt32(count);
    // The first test also protects the second: with count at most 0xFFFF, count + 1 can't wrap. An
    // unreadable count stays 0 and fails for want of 4 bytes. Three chunks need 16.
    if (count > kChunkListIndex || listSize < (count + 1) * sizeof(uint32_t))
        return false;

    // Built aside, so a list that is refused halfway leaves the storage as it was.
    std::vector<ldomStorageChunk> chunks(count);
    for (ldomStorageChunk& chunk : chunks) {
        list.getUInt32(chunk.usedSize);
        // No contents are read here. A saved chunk without a buffer is fetched by ensureInMemory()
        // when first touched.
        chunk.saved = true;
        chunk.namesOldFonts = _kind == StorageKind::NodeStyles;
        // Slot chunks must be whole, since slots are found by dividing the node number; record
        // chunks must end on a 16-byte boundary, as appendRecord() leaves them.
        if (holdsSlots() ? chunk.usedSize != traitsOf(_kind).chunkSize : chunk.usedSize % kRecordAlignment != 0)
            return false;
    }
    clear();
    _chunks = std::move(chunks);
    // The extra room isn't stored in the file, so it is worked out again from chunks above the
    // usual size.
    for (const ldomStorageChunk& chunk : _chunks)
        makeRoomFor(chunk.usedSize);
    return true;
}
