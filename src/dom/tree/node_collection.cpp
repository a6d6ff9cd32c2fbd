/*
 * Keeps a document's nodes in two tables of slots, one for texts and one for elements, which grow
 * by whole chunks so that a node's address never changes. A node is reached through an index that
 * joins its number in the table with its kind, and freed numbers are handed out again. Four
 * storages share one cache file, which is created when one of them first has to swap. The slot
 * tables go to that file block by block, in slices of time, and come back through checks before
 * they replace the tables in use. Settings, the stylesheet and the memory reports sit on top of
 * this.
 */
#include "dom/tree/node_collection.h"

#include <algorithm>
#include <cstdio>

#include "core/fatal_error.h"
#include "core/log.h"
#include "core/pack_buffer.h"
#include "dom/cache/cache_file.h"
#include "dom/document.h"
#include "dom/tree/chunk_packing.h"
#include "render/text/formatted_text_cache.h"
#include "stream/deadline_timer.h"
#include "style/block_rendering_flags.h"
#include "style/css/style_sheet.h"
#include "style/render_method.h"
#include "style/style_tables.h"

namespace {

// The number stands above the four bits of the kind in a 32-bit index, and the highest gives
// 0xFFFFFF0. It also keeps chunk numbers at 4095 or below, so they fit the uint16_t of a cache
// block.
constexpr uint32_t kMaxNodeNumber = 0xFFFFFF;
constexpr int kTooManyNodes = 1003;
// loadNodeData() refuses a counts block that does not hold this value.
constexpr uint32_t kNodeCountsMagic = 0x19283746;

// Bytes that each storage keeps in memory.
constexpr uint32_t kTextLimit = 1048576;
constexpr uint32_t kElementLimit = 1887436;
constexpr uint32_t kRenderBoxLimit = 1887436;
constexpr uint32_t kStyleSlotLimit = 419430;

float storageSizeMultiplier = 1;

// Clamped because converting a float outside the range of uint32_t is undefined. A multiplier of
// 0.5 turns 1048576 into 524288, 5000 would pass the top and gives UINT32_MAX, and a negative one
// gives 0.
uint32_t scaledLimit(uint32_t limit)
{
    return uint32_t(std::clamp(double(storageSizeMultiplier * float(limit)), 0.0, double(UINT32_MAX)));
}

// std::exchange stores the new value and returns the old one, so the comparison is between old and
// new.
template <class Value>
bool change(Value& setting, Value value)
{
    return std::exchange(setting, value) != value;
}

// Both tables number their chunks from 0, so only the block type keeps their blocks apart in the
// cache file.
CacheBlockType slotBlockType(uint32_t elementBit)
{
    return elementBit ? CacheBlockType::ElementNodes : CacheBlockType::TextNodes;
}

// A view of the slots themselves, not a copy: unpacking into it fills the nodes. The memory layout
// of ldomNode is thereby part of the cache format.
std::span<uint8_t> bytesOf(std::span<ldomNode> slots)
{
    return {reinterpret_cast<uint8_t*>(slots.data()), slots.size_bytes()};
}

// What the memory report counts for a node and for a heap record.
constexpr int kNodesPerKilobyte = 64;
// A flat figure for each record, so what long child or attribute lists take is not counted.
constexpr int kHeapElementSize = 68;

} // namespace

void setStorageSizeMultiplier(float multiplier)
{
    storageSizeMultiplier = multiplier;
}

// The parent and the name ids keep their old values, since allocElement() overwrites them when the
// record is used again.
void ldomMutableElement::reset()
{
    constexpr size_t kMaxKeptChildren = 256;
    // clear() keeps the capacity, and a released record stays in the pool. Without this, an
    // element that once had thousands of children would hold on to their room.
    if (children.capacity() > kMaxKeptChildren)
        children = std::vector<uint32_t>();
    children.clear();
    attributes.clear();
    renderMethod = RenderMethod::invisible;
}

tinyNodeCollection::tinyNodeCollection()
    : _textStorage(*this, StorageKind::Text, scaledLimit(kTextLimit)),
      _elementStorage(*this, StorageKind::Elements, scaledLimit(kElementLimit)),
      _renderBoxStorage(*this, StorageKind::RenderBoxes, scaledLimit(kRenderBoxLimit)),
      _styleStorage(*this, StorageKind::NodeStyles, scaledLimit(kStyleSlotLimit)),
      _styleTable(std::make_unique<StyleRefTable>()), _fontTable(std::make_unique<FontRefTable>()),
      _formattedTextCache(std::make_unique<FormattedTextCache>()), _docProps(createEmptyProps())
{
}

// The delegated constructor makes fresh storages, tables and empty properties, so nothing that
// belongs to the nodes is shared with the other document. The registry index stays -1 until it is
// set.
tinyNodeCollection::tinyNodeCollection(const tinyNodeCollection& other) : tinyNodeCollection()
{
    _floatingPunctuation = other._floatingPunctuation;
    _blockRenderingFlags = other._blockRenderingFlags;
    _requestedDomVersion = other._requestedDomVersion;
    _interlineScale = other._interlineScale;
    _docFlags = other._docFlags;
    // If the copied sheet still names the other document, styleSheet() replaces it at its first
    // use.
    if (other._styleSheet)
        _styleSheet = std::make_unique<DocStyleSheet>(*other._styleSheet);
}

// Defined here because the header only declares CacheFile, DocStyleSheet and the tables, and
// unique_ptr needs the complete types to delete them.
tinyNodeCollection::~tinyNodeCollection() = default;

// Made at its first use, when the document around this part of it stands.
DocStyleSheet& tinyNodeCollection::styleSheet() const
{
    // The cast holds only as long as every collection is part of an ldomDocument.
    auto* document = static_cast<ldomDocument*>(const_cast<tinyNodeCollection*>(this));
    if (!_styleSheet || _styleSheet->document() != document) [[unlikely]] {
        auto sheet = std::make_unique<DocStyleSheet>(document);
        if (_styleSheet)
            sheet->assignFrom(*_styleSheet); // copied from another document
        _styleSheet = std::move(sheet);
    }
    return *_styleSheet;
}

// -- nodes ------------------------------------------------------------------------------------------------------------

bool tinyNodeCollection::holdsNode(uint32_t index) const
{
    const uint32_t number = nodeNumberOf(index);
    // The order matters: at() does not check its number, so the count must be tested before the
    // slot is looked up.
    return number != 0 && number <= _slots[index & kElementBit].count && nodeByIndex(index)->isInUse();
}

int tinyNodeCollection::countFinalBlocks() const
{
    if (!_finalBlockCount) {
        // The lambda adds to the stored value itself, so later calls return it without another
        // walk over the elements.
        int& count = _finalBlockCount.emplace(0);
        forEachElement([&count](const ldomNode* element) { count += element->renderMethod() == RenderMethod::final; });
    }
    return *_finalBlockCount;
}

// Records the parent in the new element but does not add the element to the parent's children.
ldomNode* tinyNodeCollection::allocElement(ldomNode* parent, uint16_t namespaceId, uint16_t nameId)
{
    ldomNode* node = allocTinyNode(NodeKind::MutableElement);
    if (!node)
        return nullptr;
    // The record is taken only once there is a slot, so running out of numbers leaves no record
    // behind. Until this line _data may still hold a link of the free list.
    node->_data = _heapElements.allocate();
    ldomMutableElement& element = _heapElements[node->_data];
    element.parent = parent;
    element.namespaceId = namespaceId;
    element.nameId = nameId;
    return node;
}

// The caller must set _data of the returned node, as allocElement() does.
ldomNode* tinyNodeCollection::allocTinyNode(NodeKind kind)
{
    const uint32_t elementBit = uint32_t(kind) & kElementBit;
    SlotTable& table = _slots[elementBit];
    uint32_t number = table.freeHead;
    if (number != 0) {
        // A free slot keeps the number of the next free one in _data, and 0 ends the list. After
        // freeing 5 and then 9, the head is 9 and slot 9 holds 5, so 9 is handed out first.
        table.freeHead = table.at(number)->_data;
    } else if (table.count < kMaxNodeNumber) {
        number = ++table.count;
        // Number 0 is never handed out but has its slot, so number 1 adds chunk 0 and number 4096
        // adds chunk 1.
        if (number / SlotTable::kSlotsPerChunk == table.chunks.size())
            table.addChunk();
    } else {
        raiseFatalError(kTooManyNodes, elementBit ? "allocTinyNode: can't create any more element nodes (hard limit)"
                                                  : "allocTinyNode: can't create any more text nodes (hard limit)");
        return nullptr;
    }

    ldomNode* node = table.at(number);
    node->setHandle(number << 4 | uint32_t(kind), _registryIndex);
    ++_liveNodeCount;
    // The hash covers all elements, so a new node makes it stale; 0 means that it must be computed
    // again.
    _nodeStyleHash = 0;
    return node;
}

// The count stays as it is, because it is the highest number handed out and not the number of
// nodes in use.
void tinyNodeCollection::recycleTinyNode(uint32_t index)
{
    ldomNode* node = nodeByIndex(index);
    node->setHandle(0, _registryIndex);
    node->_data = std::exchange(_slots[index & kElementBit].freeHead, nodeNumberOf(index));
    --_liveNodeCount;
    _nodeStyleHash = 0;
}

// -- settings ---------------------------------------------------------------------------------------------------------

bool tinyNodeCollection::setFloatingPunctuation(bool on)
{
    return change(_floatingPunctuation, on);
}

bool tinyNodeCollection::setRequestedDomVersion(uint32_t version)
{
    return change(_requestedDomVersion, version);
}

bool tinyNodeCollection::setInterlineScale(int scale)
{
    return change(_interlineScale, scale);
}

// Each feature brings along those that it builds on.
bool tinyNodeCollection::setBlockRenderingFlags(uint32_t flags)
{
    if (flags != BRF_LEGACY)
        flags |= BRF_ENHANCED_LAYOUT;
    // The order carries the flags along: BRF_FLOAT_BOXES adds BRF_FLOATS_AS_BLOCKS, which the next
    // test sees and adds BRF_WRAP_FLOATS.
    if (flags & BRF_FLOAT_BOXES)
        flags |= BRF_FLOATS_AS_BLOCKS;
    if (flags & BRF_FLOATS_AS_BLOCKS)
        flags |= BRF_WRAP_FLOATS;
    // Compared after the additions, so passing the same incomplete set twice reports no change the
    // second time.
    return change(_blockRenderingFlags, flags);
}

void tinyNodeCollection::setDocFlag(uint32_t mask, bool on)
{
    ZRLog::writeDebug("setDocFlag(%04x, %s)", mask, on ? "true" : "false");
    _docFlags = on ? _docFlags | mask : _docFlags & ~mask;
}

void tinyNodeCollection::setDocFlags(uint32_t flags)
{
    ZRLog::writeDebug("setDocFlags(%04x)", flags);
    _docFlags = flags;
}

uint32_t tinyNodeCollection::getPersistenceFlags() const
{
    // docFlag() returns a bool, so the result is 1 or 0 and not the mask's own value.
    const uint32_t flags = docFlag(DOC_FLAG_PREFORMATTED_TEXT);
    ZRLog::writeTrace("getPersistenceFlags() returned %d", int(flags));
    return flags;
}

int tinyNodeCollection::fontDocumentId() const
{
    return docFlag(DOC_FLAG_ENABLE_INTERNAL_STYLES) && docFlag(DOC_FLAG_ENABLE_DOC_FONTS) ? _registryIndex : -1;
}

// -- storages and the cache file --------------------------------------------------------------------------------------

std::array<ldomDataStorageManager*, 4> tinyNodeCollection::storages()
{
    return {&_textStorage, &_elementStorage, &_renderBoxStorage, &_styleStorage};
}

void tinyNodeCollection::attachCacheFile(std::unique_ptr<CacheFile> file)
{
    // The storages get a plain pointer and _cacheFile owns the file, so the two must change
    // together. The pointer comes from _cacheFile because file is null after the move.
    _cacheFile = std::move(file);
    for (ldomDataStorageManager* storage : storages())
        storage->setCacheFile(_cacheFile.get());
}

bool tinyNodeCollection::canSwap()
{
    // A failure is final, and an attached file is enough; createCacheFile() runs only when neither
    // holds.
    return !_cacheFailed && (_cacheFile || createCacheFile());
}

bool tinyNodeCollection::updateCacheFileUntimed(LVDocViewCallback* callback)
{
    return updateCacheFile(DeadlineTimer(), callback) != SaveResult::Failed;
}

// Layout is about to read the whole book, so what fits in memory stays there until the save in slices writes it.
void tinyNodeCollection::swapStoragesToCache()
{
    constexpr uint32_t kMoreThanAnyLimit = 0xFFFFFF;
    for (ldomDataStorageManager* storage : storages()) {
        if (!storage->wouldSwap(kMoreThanAnyLimit))
            continue;
        // One refusal ends the loop, since all the storages depend on the same cache file.
        if (!canSwap())
            return;
        storage->compact();
    }
}

String32 tinyNodeCollection::cacheFileName() const
{
    return _cacheFile ? _cacheFile->path() : String32();
}

void tinyNodeCollection::markChanged()
{
    _changed = true;
    // Blocks written by earlier slices may describe the old state, so the next save must not go on
    // after them.
    restartSave();
}

// -- the slot tables in the cache file --------------------------------------------------------------------------------
//
// A block for each chunk of slots, packed as they lie in memory, from number 0 up to the count; then a block with a
// magic number and the two counts.

SaveResult tinyNodeCollection::saveNodeData(const DeadlineTimer& timer)
{
    if (!_cacheFile)
        return SaveResult::Failed;
    const int elementChunks = int(_slots[kElementBit].chunks.size());
    const int textChunks = int(_slots[0].chunks.size());
    // With 5000 elements and 300 texts there are four blocks: 0 and 1 hold elements, 2 holds texts
    // and 3 the counts. saveBlocks() remembers the number it reached, so the chunks must not
    // change between slices unless markChanged() restarts the save.
    return saveBlocks(elementChunks + textChunks + 1, timer, [&](int block) {
        if (block < elementChunks)
            return saveSlots(kElementBit, uint32_t(block));
        if (block < elementChunks + textChunks)
            return saveSlots(0, uint32_t(block - elementChunks));
        return saveNodeCounts();
    });
}

bool tinyNodeCollection::saveSlots(uint32_t elementBit, uint32_t chunk)
{
    // With a count of 5000, chunk 1 has the slots 4096 to 5000, which are 905, and 906 are packed
    // to make pairs.
    const std::vector<uint8_t> packed = packChunk(bytesOf(_slots[elementBit].usedSlotsOf(chunk)));
    if (_cacheFile->write(slotBlockType(elementBit), uint16_t(chunk), packed.data(), int(packed.size()), false))
        return true;
    ZRLog::writeError("Cannot write node data");
    return false;
}

bool tinyNodeCollection::saveNodeCounts()
{
    // loadNodeData() must read these three values in the same order.
    PackBuffer counts(3 * sizeof(uint32_t), true);
    counts.putUInt32(kNodeCountsMagic).putInt32(elementCount()).putInt32(textCount());
    return _cacheFile->write(CacheBlockType::NodeCounts, 0, counts, true);
}

bool tinyNodeCollection::loadNodeData()
{
    PackBuffer counts(0, true);
    if (!_cacheFile || !_cacheFile->read(CacheBlockType::NodeCounts, 0, counts))
        return false;
    uint32_t magic = 0;
    // Filled apart from _slots, so that a missing or bad block leaves the present nodes untouched.
    SlotTable elements;
    SlotTable texts;
    counts.getUInt32(magic).getUInt32(elements.count).getUInt32(texts.count);
    if (magic != kNodeCountsMagic || !loadSlots(kElementBit, elements) || !loadSlots(0, texts))
        return false;

    // This destroys the old slots, so pointers to earlier nodes end here.
    _slots[kElementBit] = std::move(elements);
    _slots[0] = std::move(texts);
    // The old figure belongs to the replaced tree; countFinalBlocks() counts anew when asked.
    _finalBlockCount.reset();
    return true;
}

bool tinyNodeCollection::loadSlots(uint32_t elementBit, SlotTable& table)
{
    // Checked before anything is allocated, so a damaged count cannot ask for endless chunks. A
    // zero in either table refuses the whole load.
    if (table.count == 0 || table.count > kMaxNodeNumber)
        return false;
    // The bound is inclusive because slot 0 takes part: a count of 4096 needs two chunks, just as
    // allocTinyNode() made them.
    for (uint32_t chunk = 0; chunk <= table.count / SlotTable::kSlotsPerChunk; ++chunk) {
        table.addChunk();
        const std::span<ldomNode> slots = table.usedSlotsOf(chunk);
        PackBuffer block(0, true);
        if (!_cacheFile->read(slotBlockType(elementBit), uint16_t(chunk), block) ||
            !unpackChunk({block.data(), size_t(block.size())}, bytesOf(slots)))
            return false;
        if (!adoptLoadedSlots(slots, int(chunk)))
            return false;
    }
    return true;
}

bool tinyNodeCollection::adoptLoadedSlots(std::span<ldomNode> slots, int chunk)
{
    for (ldomNode& node : slots) {
        // The registry index in a saved handle is that of the document which wrote it, so it is
        // replaced by this one's.
        node.setHandle(node.dataIndex(), _registryIndex);
        // An index of 0 is a free or unused slot and passes. A mutable node cannot be loaded,
        // because its _data is the number of a heap record that was not saved with the slots.
        if (node.dataIndex() != 0 && !node.isPersistent()) {
            // The index counts within the chunk: segment 1 with index 904 is node number 5000.
            ZRLog::writeError("Invalid cached node, flag PERSISTENT are NOT set: segment=%d, index=%d", chunk,
                              int(&node - slots.data()));
            return false;
        }
    }
    return true;
}

// -- the memory report ------------------------------------------------------------------------------------------------

void tinyNodeCollection::logMemoryUsage() const
{
    // Storage sizes are in bytes here, while memoryUsageText() gives kilobytes. The casts to int
    // are needed because %d reads its arguments unchecked.
    ZRLog::writeInfo("*** Document memory usage: elements:%d, textNodes:%d, ptext=(%d uncompressed), "
                     "ptelems=(%d uncompressed), rects=(%d uncompressed), nodestyles=(%d uncompressed), styles:%d, "
                     "fonts:%d, renderedNodes:%d, totalNodes:%d(%dKb), mutableElements:%d(~%dKb)",
                     elementCount(), textCount(), int(_textStorage.uncompressedSize()),
                     int(_elementStorage.uncompressedSize()), int(_renderBoxStorage.uncompressedSize()),
                     int(_styleStorage.uncompressedSize()), _styleTable->itemCount(), _fontTable->itemCount(),
                     _formattedTextCache->count(), _liveNodeCount, _liveNodeCount / kNodesPerKilobyte,
                     mutableElementCount(), mutableElementCount() * kHeapElementSize / 1024);
}

String32 tinyNodeCollection::memoryUsageText() const
{
    const auto kilobytes = [](const ldomDataStorageManager& storage) { return int(storage.uncompressedSize() / 1024); };
    // The fixed text has 143 characters and the thirteen numbers take at most 11 each, so the
    // result stays within 286. A longer text would be cut off by snprintf.
    char text[400];
    std::snprintf(text, sizeof text,
                  "Elements: %d, %d KB\n"
                  "Text nodes: %d, %d KB\n"
                  "Styles: %d, %d KB\n"
                  "Font instances: %d\n"
                  "Rects: %d KB\n"
                  "Cached rendered blocks: %d\n"
                  "Total nodes: %d, %d KB\n"
                  "Mutable elements: %d, %d KB",
                  elementCount(), kilobytes(_elementStorage), textCount(), kilobytes(_textStorage),
                  _styleTable->itemCount(), kilobytes(_styleStorage), _fontTable->itemCount(),
                  kilobytes(_renderBoxStorage), _formattedTextCache->count(), _liveNodeCount,
                  _liveNodeCount / kNodesPerKilobyte, mutableElementCount(),
                  mutableElementCount() * kHeapElementSize / 1024);
    return String32(text);
}
