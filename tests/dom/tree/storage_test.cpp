/*
 * Tests the record storages and node tables beneath a document, without parsing anything.
 * Collection gives them a small memory limit and a cache file on a device that can be made to
 * fail, and DomStorage fills the text storage with recognisable texts and remembers their
 * addresses. Many tests push a storage past its limit, so that chunks go out to the cache file and
 * come back when read, and then check contents, memory in use or reported failures. The last ones
 * deal with the numbered slots of the nodes.
 */
#include "dom/tree/storage.h"

#include <gtest/gtest.h>

#include <cstring>

#include "core/fatal_error.h"
#include "core/pack_buffer.h"
#include "dom/cache/cache_file.h"
#include "dom/tree/node_collection.h"
#include "stream/deadline_timer.h"
#include "support/faulty_device.h"
#include "support/recording_log.h"

namespace {

// The lowest layer of a document alone, with a tenth of the usual memory and its cache file on a device that can fail.
class Collection : public tinyNodeCollection {
public:
    // The multiplier is global and counts while the storages are built, so it is lowered just
    // around the constructor and then put back to 1.
    static std::unique_ptr<Collection> make()
    {
        setStorageSizeMultiplier(0.1f);
        auto collection = std::make_unique<Collection>();
        setStorageSizeMultiplier(1);
        return collection;
    }

    bool createCacheFile() override
    {
        auto file = std::make_unique<CacheFile>(kCurrentDomVersion, CacheCompression::Zlib);
        if (!hasCacheDirectory || !file->create(device))
            return false;
        attachCacheFile(std::move(file));
        return true;
    }
    // Saving and loading a whole document is refused here, so the tests call save() and load() on
    // single storages.
    SaveResult swapToCache(const DeadlineTimer&) override { return SaveResult::Failed; }
    SaveResult updateCacheFile(const DeadlineTimer&, LVDocViewCallback*) override { return SaveResult::Failed; }
    bool loadFromCacheFile(CacheLoadingCallback*, LVDocViewCallback*) override { return false; }

    using tinyNodeCollection::_cacheFailed;
    using tinyNodeCollection::_cacheFile;
    using tinyNodeCollection::_changed;
    using tinyNodeCollection::_saveStage;

    bool hasCacheDirectory = true;
    LVCountedRef<FaultyDevice> device = new FaultyDevice;
};

class DomStorage : public testing::Test {
protected:
    // Number 27 gives 27 followed by a thousand letters b. Such a record takes 1024 bytes, so
    // about 32 fill a chunk of 32768.
    static std::string textNumber(size_t number)
    {
        return std::to_string(number) + std::string(1000, char('a' + number % 26));
    }

    // The number of a text is its index in addresses, which lets expectAllTexts() work out each
    // text again, however often this is called.
    void addTexts(int count)
    {
        for (int i = 0; i < count; ++i)
            addresses.push_back(texts.allocText(0x12, 0x11, textNumber(addresses.size())));
    }
    void expectAllTexts()
    {
        for (size_t i = 0; i < addresses.size(); ++i)
            ASSERT_EQ(texts.textAt(addresses[i]), textNumber(i));
    }
    static bool keepsLimit(const ldomDataStorageManager& storage)
    {
        return storage.uncompressedSize() <= storage.limit() + storage.limit() / 10;
    }

    std::unique_ptr<Collection> collection = Collection::make();
    // Refers into collection, which must therefore be declared first.
    ldomDataStorageManager& texts = collection->textStorage();
    std::vector<uint32_t> addresses;
};

TEST_F(DomStorage, RecordsStartOnMultiplesOf16AndALargeOneGetsItsOwnChunk)
{
    // An address counts units of 16 bytes. A text needs 14 bytes besides its characters, so ab
    // fills one unit and abc takes two, which puts the third text at 3.
    EXPECT_EQ(texts.allocText(0x12, 0x11, "ab"), 0u);
    EXPECT_EQ(texts.allocText(0x22, 0x11, "abc"), 1u);
    EXPECT_EQ(texts.allocText(0x32, 0x11, ""), 3u);
    // The upper 16 bits are the number of the chunk. This text gets chunk 1 to itself, 40014 bytes
    // rounded up to 40016, and the next record starts chunk 2 instead of going back to 0.
    EXPECT_EQ(texts.allocText(0x42, 0x11, std::string(40000, 'x')), 0x10000u);
    EXPECT_EQ(texts.allocText(0x52, 0x11, "y"), 0x20000u);
    EXPECT_EQ(texts.uncompressedSize(), 32768u + 40016 + 32768);

    ldomDataStorageManager& elements = collection->elementStorage();
    EXPECT_EQ(elements.allocElement(0x13, 0, 0, 0), 0u);
    EXPECT_EQ(elements.allocElement(0x23, 0x13, 2, 1), 2u);
    EXPECT_EQ(elements.allocElement(0x33, 0x13, 1, 0), 5u);
}

TEST_F(DomStorage, AnAddressOutsideIsReportedAndReadsAsNothing)
{
    texts.allocText(0x12, 0x11, "ab");
    const RecordingLog log;
    // Address 1 is byte 16, just past the only record. 0x50000 below names chunk 5, which does not
    // exist.
    EXPECT_EQ(texts.recordAt(1), nullptr);
    EXPECT_EQ(texts.parentOf(0x50000), 0u);
    EXPECT_FALSE(texts.setParent(1, 0x21));
    EXPECT_TRUE(log.has("ERROR Offset 16 is out of bounds (16) for storage chunk t0, chunkCount=1"));
}

TEST_F(DomStorage, SwapsOutToStayWithinItsLimitAndBringsEverythingBack)
{
    addTexts(90);
    EXPECT_FALSE(collection->hasCacheFile());
    addTexts(900);
    EXPECT_TRUE(collection->hasCacheFile());
    EXPECT_TRUE(keepsLimit(texts));
    expectAllTexts();
    EXPECT_LE(texts.uncompressedSize(), texts.limit() + 32768); // the chunk that takes new records always stays
}

TEST_F(DomStorage, WithoutACacheFileRenderBoxesArePackedAndCanStillChangeAndBeSaved)
{
    collection->hasCacheDirectory = false;
    ldomDataStorageManager& boxes = collection->renderBoxStorage();
    constexpr uint32_t kCount = 5 * ldomDataStorageManager::kBoxesPerChunk;
    const auto boxNumber = [](uint32_t number, int round) {
        return ldomRenderBox{
            .y = int32_t(number * 0x01010101u), .height = round, .languageNode = 0x12300 + number % 300};
    };
    const auto expectAllBoxes = [&](int round) {
        for (uint32_t number = 0; number < kCount; ++number) {
            ldomRenderBox box;
            boxes.readRenderBox(elementIndexOf(number), box);
            const ldomRenderBox expected = boxNumber(number, round);
            ASSERT_EQ(std::memcmp(&box, &expected, sizeof box), 0) << number;
        }
    };

    // The second round changes boxes in chunks that are packed by then, so they have to be
    // unpacked and packed again.
    for (const int round : {1, 2}) {
        for (uint32_t number = 0; number < kCount; ++number)
            boxes.writeRenderBox(elementIndexOf(number), boxNumber(number, round));
        EXPECT_TRUE(keepsLimit(boxes));
        expectAllBoxes(round);
    }

    collection->hasCacheDirectory = true;
    ASSERT_TRUE(collection->createCacheFile());
    ASSERT_EQ(boxes.save(DeadlineTimer()), SaveResult::Done);
    // Loading takes in the chunk list only, so the boxes checked next come from the file.
    ASSERT_TRUE(boxes.load());
    expectAllBoxes(2);
}

TEST_F(DomStorage, TheChunkInUseIsNotTheOneThatGoes)
{
    addTexts(1);
    for (int i = 0; i < 500; ++i) {
        addTexts(1);
        // Reading text 0 each time keeps its chunk recently used, so it should not go out and need
        // no reading back.
        texts.textAt(addresses[0]);
    }
    EXPECT_EQ(collection->device->reads, 0);
}

// A section of half a million paragraphs.
TEST_F(DomStorage, ARecordLargerThanTheLimitStaysWhileItsChildrenAreRead)
{
    ldomDataStorageManager& elements = collection->elementStorage();
    const uint32_t section = elements.allocElement(0x13, 0, 60000, 0);
    std::vector<uint32_t> paragraphs;
    for (int i = 0; i < 3000; ++i)
        paragraphs.push_back(elements.allocElement(0x23, 0x13, 20, 0));
    ASSERT_GT(60000 * sizeof(uint32_t), elements.limit());

    // Section and paragraphs are read in turn. Were the section dropped for each paragraph, there
    // would be thousands of reads instead of at most one per chunk.
    for (const uint32_t paragraph : paragraphs) {
        EXPECT_EQ(elements.elementAt(section).childCount, 60000u);
        EXPECT_EQ(elements.elementAt(paragraph).childCount, 20u);
    }
    EXPECT_LE(collection->device->reads, elements.chunkCount());
}

TEST_F(DomStorage, ChangesAndNewRecordsInASavedChunkSurviveItsSwapping)
{
    addTexts(1);
    ASSERT_TRUE(collection->createCacheFile());
    ASSERT_EQ(texts.save(DeadlineTimer()), SaveResult::Done);
    // The first of these texts go into the chunk saved above. Its saved copy is then out of date,
    // so the chunk must be written again when it goes out.
    addTexts(500);
    EXPECT_TRUE(texts.setParent(addresses[0], 0x71));
    expectAllTexts();
    EXPECT_EQ(texts.parentOf(addresses[0]), 0x71u);
}

TEST_F(DomStorage, OnlyWritingAChunkReopensAFinishedSave)
{
    addTexts(500);
    ASSERT_EQ(texts.save(DeadlineTimer()), SaveResult::Done);
    collection->_changed = false;
    // Set by hand to look like a finished save. Reading moves saved chunks in and out without
    // writing and leaves this alone; after setParent() the changed chunk has to be written on its
    // way out, which puts the stage back to 0.
    collection->_saveStage = 13;
    expectAllTexts();
    EXPECT_FALSE(collection->_changed);

    texts.setParent(addresses[0], 0x71);
    expectAllTexts();
    EXPECT_TRUE(collection->_changed);
    EXPECT_EQ(collection->_saveStage, 0);
}

TEST_F(DomStorage, WithoutACacheFileEverythingStaysInMemory)
{
    collection->hasCacheDirectory = false;
    addTexts(500);
    EXPECT_FALSE(keepsLimit(texts));
    expectAllTexts();
}

TEST_F(DomStorage, AFullDiskLosesNoText)
{
    addTexts(300);
    // From here no chunk can be written, so new texts have to stay in memory, while chunks that
    // went out before can still be read.
    collection->device->room = 0;
    addTexts(300);
    EXPECT_TRUE(collection->_cacheFailed);
    expectAllTexts();
    EXPECT_EQ(texts.save(DeadlineTimer()), SaveResult::Failed);

    collection->allocTinyNode(NodeKind::PersistentText);
    EXPECT_EQ(collection->saveNodeData(DeadlineTimer()), SaveResult::Failed);
}

TEST_F(DomStorage, AChunkThatCannotBeReadBackIsFatal)
{
    static int fatalCode = 0;
    addTexts(300);
    collection->device->unreadableEnd = UINT32_MAX;
    setFatalHandler([](int code, const char*) { fatalCode = code; });
    // The first chunk has gone out by now, so this has to read the device.
    texts.textAt(addresses[0]);
    setFatalHandler(nullptr);
    EXPECT_EQ(fatalCode, 111);
}

TEST_F(DomStorage, ASaveWithoutTimeStillGetsOnAndLoadsAgain)
{
    addTexts(90);
    ASSERT_TRUE(collection->createCacheFile());
    // Starts at 1 to count the call that returns Done. Without time each call still saves one
    // chunk, and the assertion ends the loop should the saving stop getting on.
    int slices = 1;
    while (texts.save(DeadlineTimer(0)) == SaveResult::TimedOut)
        ASSERT_LE(++slices, texts.chunkCount());
    EXPECT_EQ(slices, texts.chunkCount());

    ASSERT_TRUE(texts.load());
    EXPECT_EQ(texts.uncompressedSize(), 0u);
    addTexts(1);
    expectAllTexts();
}

TEST_F(DomStorage, RefusesAChunkListThatCannotBeTrue)
{
    ASSERT_TRUE(collection->createCacheFile());
    // Writes a chunk list, a count followed by a size of 16 for each entry, and loads it. The list
    // is refused if it holds fewer entries than it counts.
    const auto loads = [&](uint32_t count, int entries) {
        PackBuffer list(0, true);
        list.putUInt32(count);
        for (int i = 0; i < entries; ++i)
            list.putUInt32(16);
        return collection->_cacheFile->write(CacheBlockType::TextStorage, 0xFFFF, list, true) && texts.load();
    };
    EXPECT_TRUE(loads(0, 0));
    EXPECT_TRUE(loads(3, 3));
    EXPECT_FALSE(loads(3, 2));
    EXPECT_FALSE(loads(65536, 65536)); // an address has 16 bits for the chunk
}

TEST_F(DomStorage, BoxesAndStyleSlotsAreZeroUntilWrittenAndSurviveSwapping)
{
    ldomDataStorageManager& boxes = collection->renderBoxStorage();
    ldomRenderBox box;
    boxes.readRenderBox(elementIndexOf(5000), box);
    EXPECT_EQ(box.y, 0);
    // Asking for box 5000 is enough to create the chunks up to it.
    EXPECT_EQ(boxes.chunkCount(), 3);

    for (uint16_t number = 1; number < 30000; number += 97) {
        boxes.writeRenderBox(elementIndexOf(number), {.y = number});
        collection->setStyleIndex(elementIndexOf(number), number);
    }
    EXPECT_TRUE(keepsLimit(boxes) && keepsLimit(collection->styleStorage()));
    for (uint16_t number = 1; number < 30000; number += 97) {
        boxes.readRenderBox(elementIndexOf(number), box);
        ASSERT_EQ(box.y, number);
        ASSERT_EQ(collection->styleIndexOf(elementIndexOf(number)), number);
    }

    collection->zeroAllNodeStyles();
    EXPECT_EQ(collection->styleIndexOf(elementIndexOf(98)), 0);
}

TEST_F(DomStorage, AfterBuildingOnlyABookOfSeveralChunksGetsACacheFileAndStaysInMemory)
{
    addTexts(10);
    collection->swapStoragesToCache();
    EXPECT_FALSE(collection->hasCacheFile());

    addTexts(50);
    const uint32_t inMemory = texts.uncompressedSize();
    // 60 texts need a second chunk, which calls for a file. The chunks remain in memory all the
    // same.
    collection->swapStoragesToCache();
    EXPECT_TRUE(collection->hasCacheFile());
    EXPECT_EQ(texts.uncompressedSize(), inMemory);
}

// -- the slots of the nodes -------------------------------------------------------------------------------------------

TEST_F(DomStorage, NodesAreNumberedByKindAndFreedNumbersComeBackLastFirst)
{
    EXPECT_EQ(collection->allocTinyNode(NodeKind::PersistentText)->nodeIndex(), 0x10u);
    for (uint32_t number = 1; number <= 4096; ++number) {
        const ldomNode* element = collection->allocTinyNode(NodeKind::PersistentElement);
        ASSERT_EQ(element, collection->nodeByIndex(number << 4 | 1));
    }

    collection->recycleTinyNode(0x51);
    collection->recycleTinyNode(0x91);
    // An index is the node's number times 16, plus 1 for an element. Numbers 9 and 5 come back
    // first, then 4097 is new: 4097 << 4 | 1 is 0x10011. Mutable elements draw on the same numbers
    // as persistent ones.
    for (const uint32_t index : {0x91u, 0x51u, 0x10011u})
        EXPECT_EQ(collection->allocTinyNode(NodeKind::MutableElement)->nodeIndex(), index);
}

TEST_F(DomStorage, NodeTablesLoadOnlyWhenWholeAndPersistent)
{
    ASSERT_TRUE(collection->createCacheFile());
    collection->allocTinyNode(NodeKind::PersistentText);
    for (int i = 0; i < 5000; ++i)
        collection->allocTinyNode(NodeKind::PersistentElement);
    ASSERT_EQ(collection->saveNodeData(DeadlineTimer()), SaveResult::Done);
    collection->allocTinyNode(NodeKind::PersistentElement);
    ASSERT_TRUE(collection->loadNodeData());
    EXPECT_EQ(collection->elementCount(), 5000);
    EXPECT_EQ(collection->nodeByIndex(elementIndexOf(5000))->dataIndex(), 5000u << 4 | 3);

    // Slot 0 counts too, so 5001 slots were saved, 905 of them in the second block. The 904
    // written here are one too few, and the failed load leaves the 5001 elements in memory alone.
    const std::string oneSlotShort((5000 - 4096) * 8, '\0');
    ASSERT_TRUE(collection->_cacheFile->write(CacheBlockType::ElementNodes, 1, oneSlotShort.data(),
                                              int(oneSlotShort.size()), true));
    collection->allocTinyNode(NodeKind::MutableElement);
    EXPECT_FALSE(collection->loadNodeData());
    EXPECT_EQ(collection->elementCount(), 5001);

    // This save replaces the short block but contains a mutable element, which is refused as well.
    ASSERT_EQ(collection->saveNodeData(DeadlineTimer()), SaveResult::Done);
    EXPECT_FALSE(collection->loadNodeData());
}

TEST_F(DomStorage, BlockRenderingFlagsBringWhatTheyBuildOn)
{
    // 0x40000 brings 0x20000, 0x10000 and 1 with it, which makes 0x70001. Setting the same flags
    // again reports no change, and the true for 0 means that a new collection starts with other
    // flags.
    const std::pair<uint32_t, uint32_t> cases[] = {
        {0, 0}, {1, 1}, {0x10, 0x11}, {0x20000, 0x30001}, {0x40000, 0x70001}};
    for (const auto& [given, stored] : cases) {
        EXPECT_TRUE(collection->setBlockRenderingFlags(given));
        EXPECT_EQ(collection->blockRenderingFlags(), stored);
        EXPECT_FALSE(collection->setBlockRenderingFlags(given));
    }
}

} // namespace
