// Where persistent nodes, render boxes and style slots live: lists of chunks, of which only the recently used ones stay
// in memory as they are. The others lie in the document's cache file and come back when they are touched. A document
// that has no such file keeps them, and packs all but those of texts.
//
// A record is found by its address, (chunk index << 16) | (byte offset / 16), and never moves. A pointer to it is good
// only until the next call on the same storage, which may swap its chunk out.
//
// In the cache file a chunk is the block (storage's type, chunk index) with its used bytes, packed as text_packing.h
// and chunk_packing.h tell. The block (type, 0xFFFF) holds the 32-bit chunk count and the 32-bit used size of each.
#pragma once

#include <array>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "dom/cache/save_result.h"
#include "dom/tree/node.h"
#include "dom/tree/render_box.h"

class CacheFile;
class DeadlineTimer;
class tinyNodeCollection;

enum class StorageKind : char { Text = 't', Elements = 'e', RenderBoxes = 'r', NodeStyles = 's' };

enum class StoredItemType : uint16_t { Freed, Element, Text };

struct ldomStoredItemHeader {
    StoredItemType type;
    uint16_t sizeDiv16;
    uint32_t dataIndex;
    uint32_t parentIndex; // a data index, as it was when written
};

// The UTF-8 bytes follow directly behind the length.
struct ldomStoredText : ldomStoredItemHeader {
    static constexpr uint32_t kTextOffset = 14;
    static constexpr size_t kMaxLength = 0xFFFF;

    uint16_t length;

    Char8* bytes() { return reinterpret_cast<Char8*>(this) + kTextOffset; }
};

// The children's node indexes follow, then the attributes.
struct ldomStoredElement : ldomStoredItemHeader {
    static constexpr size_t kMaxAttributes = INT16_MAX;

    uint16_t nameId;
    uint16_t namespaceId;
    uint16_t attributeCount;
    RenderMethod renderMethod;
    uint8_t reserved;
    uint32_t childCount;

    std::span<uint32_t> children() { return {reinterpret_cast<uint32_t*>(this + 1), childCount}; }
    std::span<ldomAttributeEntry> attributes()
    {
        return {reinterpret_cast<ldomAttributeEntry*>(children().data() + childCount), attributeCount};
    }
};
static_assert(sizeof(ldomStoredElement) == 24 && sizeof(ldomAttributeEntry) == 8);

struct ldomStorageChunk {
    struct Free {
        void operator()(uint8_t* bytes) const { std::free(bytes); }
    };

    std::unique_ptr<uint8_t[], Free> buffer; // null while the chunk is swapped out or packed
    std::vector<uint8_t> packed;             // its present contents, or empty
    uint32_t bufferSize = 0;
    uint32_t usedSize = 0;
    uint64_t lastUse = 0;
    bool saved = false;         // the cache file holds its present contents
    bool namesOldFonts = false; // the cache file's copy of these style slots is from an earlier reading

    void noteChange()
    {
        saved = false;
        if (!packed.empty())
            packed = std::vector<uint8_t>();
    }
};

class ldomDataStorageManager {
public:
    static constexpr uint32_t kBoxesPerChunk = 2048;
    static constexpr uint32_t kStyleSlotsPerChunk = 4096;

    ldomDataStorageManager(tinyNodeCollection& owner, StorageKind kind, uint32_t limit);

    // -- texts and elements -------------------------------------------------------------------------------------------

    // Append a record and give its address; the caller fills in the text, or the element's other fields.
    uint32_t allocText(uint32_t dataIndex, uint32_t parentIndex, size_t length);
    uint32_t allocText(uint32_t dataIndex, uint32_t parentIndex, std::string_view text);
    uint32_t allocElement(uint32_t dataIndex, uint32_t parentIndex, size_t childCount, size_t attributeCount);

    ldomStoredItemHeader* recordAt(uint32_t address) // null, and logged, outside the storage
    {
        return isOpenAt(address) ? recordInWindow<ldomStoredItemHeader>(address) : openRecordAt(address);
    }
    // An address outside the storage reads as an element without name, parent, children or attributes.
    ldomStoredElement& elementAt(uint32_t address)
    {
        return isOpenAt(address) ? *recordInWindow<ldomStoredElement>(address) : openElementAt(address);
    }
    std::string_view textAt(uint32_t address);
    uint32_t parentOf(uint32_t address);
    bool setParent(uint32_t address, uint32_t parentIndex); // whether that changed it
    void freeRecord(uint32_t address);                      // its space is used again while its chunk takes new records
    void markModified(uint32_t address);

    // -- render boxes and style slots, by an element's index; what was never written reads as zeros -------------------

    void readRenderBox(uint32_t elementIndex, ldomRenderBox& box)
    {
        box = slotOf<ldomRenderBox>(elementIndex, kBoxesPerChunk);
    }
    void writeRenderBox(uint32_t elementIndex, const ldomRenderBox& box);
    NodeStyleSlot readNodeStyleSlot(uint32_t elementIndex)
    {
        return slotOf<NodeStyleSlot>(elementIndex, kStyleSlotsPerChunk);
    }
    bool writeNodeStyleSlot(uint32_t elementIndex, NodeStyleSlot slot); // whether that changed it
    // The font that follows from the element's style, after a load: no change that a save would have to write.
    void renewFontIndex(uint32_t elementIndex, uint16_t fontIndex);
    void clear(); // forgets all chunks, so that every slot reads as zeros

    // -- memory and the cache file ------------------------------------------------------------------------------------

    uint32_t uncompressedSize() const { return _uncompressedSize; } // bytes in memory
    uint32_t limit() const { return _limit; }
    int chunkCount() const { return int(_chunks.size()); }
    void setCacheFile(CacheFile* cacheFile) { _cacheFile = cacheFile; }

    // When the chunks in memory are more than a tenth over the limit, swaps out the ones not used for longest; never
    // the one that takes new records. A record that is larger than a usual chunk is held besides the limit: a walk
    // through its children needs it at each of them.
    void compact(uint32_t reservedBytes = 0, const ldomStorageChunk* excluded = nullptr);
    bool wouldSwap(uint32_t reservedBytes) const;
    // Writes the changed chunks, at least one however short the time, and then their list.
    [[nodiscard]] SaveResult save(const DeadlineTimer& timer);
    [[nodiscard]] bool load();

private:
    // Every question to a node comes here, so the way into a chunk is kept as short as can be. Its window is opened by
    // the first access, which also notes the use, and all are closed whenever a chunk comes or goes.
    struct Window {
        uint8_t* bytes = nullptr;
        uint32_t size = 0; // 0: closed
    };

    static uint32_t chunkOf(uint32_t address) { return address >> 16; }
    static uint32_t offsetOf(uint32_t address) { return (address & 0xFFFF) << 4; }
    bool isOpen(uint32_t index, uint32_t offset = 0) const
    {
        return index < _windows.size() && offset < _windows[index].size;
    }
    bool isOpenAt(uint32_t address) const { return isOpen(chunkOf(address), offsetOf(address)); }
    template <class Record>
    Record* recordInWindow(uint32_t address) const
    {
        return reinterpret_cast<Record*>(_windows[chunkOf(address)].bytes + offsetOf(address));
    }
    template <class Slot>
    Slot& slotOf(uint32_t elementIndex, uint32_t slotsPerChunk)
    {
        const uint32_t number = nodeNumberOf(elementIndex);
        const uint32_t index = number / slotsPerChunk;
        uint8_t* bytes = isOpen(index) ? _windows[index].bytes : openSlotChunk(index);
        return reinterpret_cast<Slot*>(bytes)[number % slotsPerChunk];
    }
    template <class Slot>
    bool writeSlot(uint32_t elementIndex, uint32_t slotsPerChunk, const Slot& value);

    uint32_t appendRecord(StoredItemType type, size_t size, uint32_t dataIndex, uint32_t parentIndex);
    uint32_t findRoom(StoredItemType type, uint32_t size); // an offset in the last chunk
    // The rare paths of an access stay out of line: the common one is then small enough to be inlined.
    [[gnu::cold, gnu::noinline]] ldomStoredItemHeader* openRecordAt(uint32_t address);
    [[gnu::cold, gnu::noinline]] ldomStoredElement& openElementAt(uint32_t address);
    [[gnu::cold, gnu::noinline]] uint8_t* openSlotChunk(uint32_t index);
    uint8_t* openWindow(uint32_t index);
    void closeWindows();
    void addChunk(uint32_t size);
    void adoptBuffer(ldomStorageChunk& chunk, uint8_t* mallocedBytes, uint32_t size);
    void ensureInMemory(uint32_t index);
    bool restoreFromCache(uint32_t index);
    bool saveChunk(uint32_t index, bool forGood);
    bool swapOut(uint32_t index);
    void pack(ldomStorageChunk& chunk);
    bool unpack(ldomStorageChunk& chunk, std::span<const uint8_t> packed);
    void renewFonts(ldomStorageChunk& chunk);
    bool packsWell() const { return _kind != StorageKind::Text; }
    bool holdsSlots() const { return _kind == StorageKind::RenderBoxes || _kind == StorageKind::NodeStyles; }
    void makeRoomFor(uint32_t chunkSize);
    uint64_t room() const { return uint64_t(_limit) + _largeChunkSize; }
    bool isOverLimit(uint32_t reservedBytes) const;
    std::vector<uint32_t> chunksBeyondLimit(uint32_t reservedBytes, const ldomStorageChunk* excluded) const;
    bool saveChunkList();

    std::vector<ldomStorageChunk> _chunks;
    std::vector<Window> _windowList;
    std::span<Window> _windows;         // the same, by chunk: unlike a vector, a span has its size at hand
    std::vector<uint32_t> _openWindows; // their indexes
    // Elements are often changed soon after they were stored. The offsets of what they left in the last chunk, by size
    // / 16.
    std::array<std::vector<uint32_t>, 8> _holes;
    uint64_t _useClock = 0;
    tinyNodeCollection& _owner;
    CacheFile* _cacheFile = nullptr;
    uint32_t _uncompressedSize = 0;
    uint32_t _limit;
    uint32_t _largeChunkSize = 0; // of the largest chunk that had to be made for one record
    StorageKind _kind;
    bool _appendsToLastChunk = false; // not so after a load: records are never added to a chunk from the cache file
    bool _limitWarned = false;
};
