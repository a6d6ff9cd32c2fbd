// The lowest layer of a document: the slots of its nodes, the four storages behind them, the styles and fonts its
// elements share, its settings, and what it must know of its cache file to swap. Only ldomDocument derives from it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/bucket_map.h"
#include "core/properties/properties.h"
#include "dom/cache/save_result.h"
#include "dom/dom_versions.h"
#include "dom/tree/node.h"
#include "dom/tree/storage.h"
#include "stream/deadline_timer.h"

class CacheFile;
class CacheLoadingCallback;
class DeadlineTimer;
class DocStyleSheet;
class FontRefTable;
class FormattedTextCache;
class StyleRefTable;

// Scales the memory limits of the storages of every document made from now on.
void setStorageSizeMultiplier(float multiplier);

enum DocFlag : uint32_t {
    DOC_FLAG_ENABLE_INTERNAL_STYLES = 0x1, // the book's own stylesheets apply
    DOC_FLAG_ENABLE_FOOTNOTES = 0x2,       // footnotes stand on the pages that cite them
    DOC_FLAG_PREFORMATTED_TEXT = 0x4,      // plain text is imported as it is
    DOC_FLAG_ENABLE_DOC_FONTS = 0x8,       // the book's own fonts are used
    DOC_FLAG_NONLINEAR_PAGEBREAK = 0x10,   // non-linear parts start on a new page
    DOC_FLAG_DEFAULTS = DOC_FLAG_ENABLE_INTERNAL_STYLES | DOC_FLAG_ENABLE_FOOTNOTES | DOC_FLAG_ENABLE_DOC_FONTS,
};

constexpr uint32_t kCurrentDomVersion = kDomVersionHtmlRules;
constexpr int kInterlineScaleUnit = 1024; // 100 %

struct ldomMutableElement {
    ldomNode* parent = nullptr;
    uint16_t nameId = 0;
    uint16_t namespaceId = 0;
    RenderMethod renderMethod{};
    std::vector<uint32_t> children;
    std::vector<ldomAttributeEntry> attributes;

    void reset(); // for its next owner; short lists keep their room
};

struct ldomMutableText {
    uint32_t parentIndex = 0;
    String8 text;

    void reset() { text.clear(); }
};

// The heap records of mutable nodes, known by 32-bit numbers. A record stays where it is and is used again when freed.
template <class Record>
class HeapRecords {
public:
    Record& operator[](uint32_t number) const { return *_records[number]; }
    int liveCount() const { return int(_records.size() - _freeNumbers.size()); }

    uint32_t allocate()
    {
        if (_freeNumbers.empty()) {
            _records.push_back(std::make_unique<Record>());
            return uint32_t(_records.size() - 1);
        }
        const uint32_t number = _freeNumbers.back();
        _freeNumbers.pop_back();
        return number;
    }
    void release(uint32_t number)
    {
        _records[number]->reset();
        _freeNumbers.push_back(number);
    }

private:
    std::vector<std::unique_ptr<Record>> _records;
    std::vector<uint32_t> _freeNumbers;
};

class tinyNodeCollection {
public:
    virtual ~tinyNodeCollection();
    tinyNodeCollection& operator=(const tinyNodeCollection&) = delete;

    // -- nodes --------------------------------------------------------------------------------------------------------

    ldomNode* nodeByIndex(uint32_t index) const // null for 0; the index must be one that was handed out
    {
        return index ? _slots[index & kElementBit].at(nodeNumberOf(index)) : nullptr;
    }
    ldomNode* rootElement() const { return elementCount() > 0 ? nodeByIndex(elementIndexOf(1)) : nullptr; }
    bool holdsNode(uint32_t index) const; // for an index from outside: it was handed out and is still in use

    int elementCount() const { return int(_slots[kElementBit].count); } // the highest number handed out
    int textCount() const { return int(_slots[0].count); }
    int liveNodeCount() const { return _liveNodeCount; }
    int mutableElementCount() const { return _heapElements.liveCount(); }
    int countFinalBlocks() const;
    int registryIndex() const { return _registryIndex; }

    // Calls visit(ldomNode*) for every element in use, in the order of their numbers.
    template <class Visitor>
    void forEachElement(Visitor visit) const
    {
        for (uint32_t number = 1; number <= _slots[kElementBit].count; ++number) {
            if (ldomNode* node = _slots[kElementBit].at(number); node->isElement())
                visit(node);
        }
    }

    ldomNode* allocElement(ldomNode* parent, uint16_t namespaceId, uint16_t nameId);
    ldomNode* allocTinyNode(NodeKind kind);
    void recycleTinyNode(uint32_t index); // the node's record must have been released

    // -- settings: a setter tells whether the value changed -----------------------------------------------------------

    bool floatingPunctuation() const { return _floatingPunctuation; }
    uint32_t requestedDomVersion() const { return _requestedDomVersion; }
    int interlineScale() const { return _interlineScale; }
    uint32_t blockRenderingFlags() const { return _blockRenderingFlags; }
    bool hasBlockRenderingFlag(uint32_t flag) const { return _blockRenderingFlags & flag; }
    bool setFloatingPunctuation(bool on);
    bool setRequestedDomVersion(uint32_t version);
    bool setInterlineScale(int scale);
    bool setBlockRenderingFlags(uint32_t flags);

    uint32_t docFlags() const { return _docFlags; }
    bool docFlag(uint32_t mask) const { return _docFlags & mask; }
    void setDocFlag(uint32_t mask, bool on);
    void setDocFlags(uint32_t flags);
    uint32_t getPersistenceFlags() const; // the flags that change the tree, and so choose the cache file
    int fontDocumentId() const;           // for the font manager: the registry index, -1 when the book's fonts are off

    const PropsHandle& docProps() const { return _docProps; }
    void setDocProps(PropsHandle props) { _docProps = std::move(props); }

    // -- styles and fonts of elements, by node index (tree/node_style.cpp) --------------------------------------------

    StyleRefTable& styleTable() const { return *_styleTable; }
    FontRefTable& fontTable() const { return *_fontTable; }
    LVBucketMap<int32_t, uint16_t>& styleFontMap() { return _styleFontMap; }
    DocStyleSheet& styleSheet() const;
    FormattedTextCache& formattedTextCache() const { return *_formattedTextCache; }

    NodeStyleSlot nodeStyleSlot(uint32_t elementIndex) { return _styleStorage.readNodeStyleSlot(elementIndex); }
    void setNodeStyleSlot(uint32_t elementIndex, NodeStyleSlot slot); // a change clears the node style hash
    uint16_t styleIndexOf(uint32_t elementIndex) { return nodeStyleSlot(elementIndex).styleIndex; }
    uint16_t fontIndexOf(uint32_t elementIndex) { return nodeStyleSlot(elementIndex).fontIndex; }
    void setStyleIndex(uint32_t elementIndex, uint16_t index);
    LVCountedRef<StyleRecord> styleOfElement(uint32_t elementIndex);
    LVGuardedRef<LVFont> fontOfElement(uint32_t elementIndex);
    void zeroAllNodeStyles();
    virtual void clearNodeAuxData() {}

    // Defined in style/node_styles.cpp.
    void setNodeFont(uint32_t elementIndex, LVGuardedRef<LVFont> font);
    void releaseNodeStyleIndex(uint32_t elementIndex);
    void releaseFontIndex(uint16_t fontIndex); // one use; with the last, styleFontMap forgets the font too

    // -- storages and the cache file ----------------------------------------------------------------------------------

    ldomDataStorageManager& textStorage() { return _textStorage; }
    ldomDataStorageManager& elementStorage() { return _elementStorage; }
    ldomDataStorageManager& renderBoxStorage() { return _renderBoxStorage; }
    ldomDataStorageManager& styleStorage() { return _styleStorage; }

    virtual bool createCacheFile() = 0;
    virtual SaveResult swapToCache(const DeadlineTimer& timer) = 0;
    virtual SaveResult updateCacheFile(const DeadlineTimer& timer, LVDocViewCallback* callback = nullptr) = 0;
    virtual bool loadFromCacheFile(CacheLoadingCallback* loading, LVDocViewCallback* progress) = 0;
    bool updateCacheFileUntimed(LVDocViewCallback* callback = nullptr);
    void swapStoragesToCache(); // after building: gives the document its cache file and keeps within the limits

    bool hasCacheFile() const { return _cacheFile != nullptr; }
    String32 cacheFileName() const;
    void markChanged(); // the cache file is out of date: the next save starts from its first stage

    // The slot tables in the cache file. All nodes must be persistent to be saved; a failed load changes nothing.
    [[nodiscard]] SaveResult saveNodeData(const DeadlineTimer& timer); // goes on where time ran out
    [[nodiscard]] bool loadNodeData();

    void logMemoryUsage() const;
    String32 memoryUsageText() const;

protected:
    tinyNodeCollection();
    tinyNodeCollection(const tinyNodeCollection& other); // its settings and stylesheet; none of its nodes

    void attachCacheFile(std::unique_ptr<CacheFile> file); // to the storages too; null lets go of it

    int _registryIndex = -1;     // set by the document, before its first node
    uint32_t _nodeStyleHash = 0; // of all elements' styles and fonts; 0 until computed, and again after any change

    std::unique_ptr<CacheFile> _cacheFile;
    bool _changed = true;      // the cache file lacks something
    bool _cacheFailed = false; // creating or writing the cache file failed; it is never tried again
    int _saveStage = 0;        // where a save in slices goes on; 0 is the first stage
    int _savedBlocks = 0;      // of a stage that writes several

    void restartSave() { _saveStage = _savedBlocks = 0; }
    // Calls write(number) for the blocks that no slice has reached yet: at least one, however short the time.
    template <class WriteBlock>
    SaveResult saveBlocks(int count, const DeadlineTimer& timer, WriteBlock write)
    {
        for (bool wroteAny = false; _savedBlocks < count; ++_savedBlocks) {
            if (std::exchange(wroteAny, true) && timer.isExpired())
                return SaveResult::TimedOut;
            if (!write(_savedBlocks))
                return SaveResult::Failed;
        }
        _savedBlocks = 0;
        return SaveResult::Done;
    }

private:
    friend class ldomDataStorageManager;
    friend class ldomNode;

    struct SlotTable {
        static constexpr uint32_t kSlotsPerChunk = 4096;

        std::vector<std::unique_ptr<ldomNode[]>> chunks;
        uint32_t count = 0;
        uint32_t freeHead = 0; // the node number freed last

        ldomNode* at(uint32_t number) const { return &chunks[number / kSlotsPerChunk][number % kSlotsPerChunk]; }
        void addChunk() { chunks.push_back(std::make_unique<ldomNode[]>(kSlotsPerChunk)); }
        // In pairs, which are what packing takes.
        std::span<ldomNode> usedSlotsOf(uint32_t chunk) const
        {
            return {chunks[chunk].get(), std::min(kSlotsPerChunk, (count + 2 - chunk * kSlotsPerChunk) / 2 * 2)};
        }
    };

    std::array<ldomDataStorageManager*, 4> storages();
    bool canSwap();
    bool saveSlots(uint32_t elementBit, uint32_t chunk);
    bool saveNodeCounts();
    bool loadSlots(uint32_t elementBit, SlotTable& table);
    bool adoptLoadedSlots(std::span<ldomNode> slots, int chunk);

    SlotTable _slots[2]; // texts, elements
    HeapRecords<ldomMutableElement> _heapElements;
    HeapRecords<ldomMutableText> _heapTexts;
    int _liveNodeCount = 0;
    mutable std::optional<int> _finalBlockCount = 0; // not known of a tree from the cache file, until it is asked for
    std::array<uint32_t, 64> _childPositionHints{};  // by parent: where childIndexOf found a child last

    ldomDataStorageManager _textStorage;
    ldomDataStorageManager _elementStorage;
    ldomDataStorageManager _renderBoxStorage;
    ldomDataStorageManager _styleStorage;

    std::unique_ptr<StyleRefTable> _styleTable;
    std::unique_ptr<FontRefTable> _fontTable;
    LVBucketMap<int32_t, uint16_t> _styleFontMap{113};
    mutable std::unique_ptr<DocStyleSheet> _styleSheet;
    std::unique_ptr<FormattedTextCache> _formattedTextCache;

    bool _floatingPunctuation = false;
    uint32_t _blockRenderingFlags = 0x7FFFFFFF;
    uint32_t _requestedDomVersion = kCurrentDomVersion;
    int _interlineScale = kInterlineScaleUnit;
    uint32_t _docFlags = DOC_FLAG_DEFAULTS;
    PropsHandle _docProps;
};
