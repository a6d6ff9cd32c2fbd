// A document into its cache file and back.
#include <gtest/gtest.h>

#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "core/docview_callback.h"
#include "core/fatal_error.h"
#include "dom/cache/cache_directory.h"
#include "dom/cache/cache_file.h"
#include "dom/sample_book.h"
#include "stream/open_path.h"
#include "style/render_method.h"
#include "support/shared_files.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

constexpr const char* kCss = "h1 { font-size: 40px } td { border: 1px solid }";

// Gives each test an empty folder as its cache directory. TearDown runs before the members are
// destroyed, so the cache is closed while its folder still exists.
class DocumentSaveTest : public testing::Test {
protected:
    // A failed assertion in SetUp keeps the test body from running without a cache. The limit of
    // 64 << 20 is 67108864.
    void SetUp() override { ASSERT_TRUE(ldomDocCache::openDirectory(text32(folder.path()), 64 << 20)); }
    void TearDown() override
    {
        ldomDocCache::close();
        // The multiplier is shared by the whole process; tests that shrink it to force swapping
        // rely on this to put it back.
        setStorageSizeMultiplier(1);
    }

    // Each call gives the same file name and checksum, and this is how a second book finds the
    // cache file of the first. The checksum is above 0x7FFFFFFF, so it needs the 64-bit setter.
    static SampleBook unopenedBook()
    {
        SampleBook book(kCss);
        book->docProps()->putCharsText("doc.file.name", "sample.html");
        book->docProps()->putInt64("doc.file.crc32", 0xFEDCBA98);
        return book;
    }
    // The link points at the paragraph with the id p7, so a test that follows it needs at least
    // eight paragraphs. Rendering belongs here because a file saved without a layout is not
    // accepted on loading.
    static SampleBook laidOutBook(int paragraphCount = 20)
    {
        SampleBook book = unopenedBook();
        book.parse("<h1>Top</h1><a id='link' href='#p7'>see</a> loose <table><tr><td>cell</table>" +
                   sampleParagraphs(paragraphCount));
        book.render();
        return book;
    }
    // The path of its cache file.
    static std::string saveAndClose(SampleBook book)
    {
        // Without a time limit the save has to finish in one call. The book came in by value, so
        // it is closed by the end of the caller's statement, and the file can then be read or
        // opened again.
        EXPECT_EQ(book->swapToCache(DeadlineTimer()), SaveResult::Done);
        return utf8(book->cacheFileName());
    }
    // Starts a save and continues it for as long as it reports that time ran out. Returns the
    // number of continuing calls, 0 if the first call was enough. The bound of 10000 turns a save
    // without progress into a failed check rather than an endless loop.
    static int saveInSlices(SampleBook& book, int milliseconds)
    {
        int slices = 0;
        SaveResult result = book->swapToCache(DeadlineTimer(milliseconds));
        for (; result == SaveResult::TimedOut && slices < 10000; ++slices)
            result = book->updateCacheFile(DeadlineTimer(milliseconds));
        EXPECT_EQ(result, SaveResult::Done);
        return slices;
    }
    // Whether the book would come back, were the power to go now.
    static bool isSoundOnDisk(const SampleBook& book)
    {
        // A separate reader works on a copy of the bytes that are on disk at this moment, so the
        // book's own open file is left alone and nothing still held in memory can help.
        return CacheFile(kCurrentDomVersion, CacheCompression::Zlib)
            .open(streamOf(readFile(utf8(book->cacheFileName()))));
    }

    // The path of every 13th text with its place on the pages.
    static std::vector<std::pair<std::string, int>> placesOf(const SampleBook& book)
    {
        std::vector<std::pair<std::string, int>> places;
        int count = 0;
        book->rootElement()->visitNodes([&](ldomNode* node) {
            // The count goes up for text nodes only, because the test for text comes first in the
            // condition. The texts numbered 0, 13, 26 and so on are taken, each at its offset 1.
            if (const ldomXPointerBase position(node, 1); node->isText() && count++ % 13 == 0)
                places.emplace_back(utf8(position.toPathString()), position.screenPoint().y);
        });
        return places;
    }
    // `book` is closed on the way.
    static void expectToComeBackUnchanged(SampleBook& book)
    {
        // Text and places must be read while the document exists. The page entries can wait, since
        // they belong to the book and survive the reset of its document.
        const std::string text = xmlDump(book.document);
        const auto places = placesOf(book);
        book.document.reset();

        SampleBook reopened = unopenedBook();
        // The width shapes the pages: with another one the render below would lay out anew and
        // return true instead of using the saved layout.
        reopened.width = book.width;
        ASSERT_TRUE(reopened->loadFromCacheFile());
        EXPECT_FALSE(reopened.render()) << "the layout comes from the file";
        // Comparing inside EXPECT_TRUE keeps a failure short, where EXPECT_EQ would print both
        // operands, here whole books.
        EXPECT_TRUE(reopened.pageEntries() == book.pageEntries());
        EXPECT_TRUE(xmlDump(reopened.document) == text);
        EXPECT_TRUE(placesOf(reopened) == places);
    }

    FixedFontManager fonts;
    TemporaryDirectory folder;
};

} // namespace

TEST_F(DocumentSaveTest, EverythingOfTheBookComesBack)
{
    SampleBook book = laidOutBook();
    book->docProps()->putCharsText("doc.title", "Заглавие");
    book->docProps()->putInt("doc.file.format.id", 4);
    book->addBlob(reinterpret_cast<const uint8_t*>("picture"), 7, U"@blob#1");
    book->embeddedFonts().addOrUpdate(U"a.ttf", "Face", true, false);
    book->makeHeadingToc();
    book->pageMap()->addPage(U"xii", {book->elementById(U"p3"), 0}, {});
    // Taken now because the book is moved away and closed in the next statement.
    const int pageMarkY = book->pageMap()->itemAt(0)->documentY();
    // The name of the cache file is made from the document's file name and its checksum in
    // lower-case hex.
    EXPECT_TRUE(saveAndClose(std::move(book)).ends_with("/sample.html.fedcba98.0.zrq"));

    // The format starts at 0, so the 4 checked below can only have come through the callback.
    struct : CacheLoadingCallback {
        void onCachedFormatKnown(int formatId) override { format = formatId; }
        int format = 0;
    } loading;
    SampleBook reopened = unopenedBook();
    ASSERT_TRUE(reopened->loadFromCacheFile(&loading));
    EXPECT_EQ(loading.format, 4);
    EXPECT_EQ(utf8(reopened->docProps()->textOr("doc.title", "")), "Заглавие");
    EXPECT_EQ(reopened->openObjectStream(U"@blob#1")->GetLength(), 7u);
    EXPECT_TRUE(reopened->embeddedFonts().entryForUrl(U"a.ttf")->bold);
    // The entry has to resolve to a node of the new document, as the one it was made from is gone.
    EXPECT_EQ(utf8(reopened->toc()->childAt(0)->resolvePosition().nodeText()), "Top");
    EXPECT_EQ(reopened->pageMap()->itemAt(0)->documentY(), pageMarkY);

    // Follows the link as a reader would: from its id to its href, and from there to the
    // paragraph, all within the reopened document.
    const String32 target = reopened->positionFromString(U"#link").getLinkHref();
    EXPECT_EQ(utf8(reopened->positionFromString(target).nodeText()), "Line 7");
}

TEST_F(DocumentSaveTest, TheSectionsComeBack)
{
    SampleBook book = unopenedBook();
    // The sheet makes these elements blocks, so the sections stand below each other and have
    // different tops to compare.
    book->loadStyleSheetText("FictionBook, body, section { display: block }", true);
    parseXmlInto(*book.document,
                 "<FictionBook><body><section>One</section><section>Two</section></body></FictionBook>");
    book.render();
    ASSERT_EQ(book->sections().size(), 2u);
    const int secondTop = book->sections()[1].top;
    EXPECT_GT(secondTop, book->sections()[0].top);
    saveAndClose(std::move(book));

    SampleBook reopened = unopenedBook();
    ASSERT_TRUE(reopened->loadFromCacheFile());
    ASSERT_EQ(reopened->sections().size(), 2u);
    EXPECT_EQ(reopened->sections()[1].top, secondTop);
}

TEST_F(DocumentSaveTest, EvenSlicesWithoutTimeComeToAnEnd)
{
    SampleBook book = laidOutBook(3000);
    // Each call finds its time already used up and must still do a piece of the work, or the loop
    // in saveInSlices would run into its bound. More than 14 calls show that the save really was
    // split.
    EXPECT_GT(saveInSlices(book, 0), 14);
    EXPECT_TRUE(isSoundOnDisk(book));
    expectToComeBackUnchanged(book);
}

TEST_F(DocumentSaveTest, ARealBookThatDoesNotFitInMemoryComesBack)
{
    SKIP_WITHOUT_SHARED_FILES();
    // Set before the book is created, so that parsing already runs short of storage. The book must
    // then have a cache file before any save is asked for.
    setStorageSizeMultiplier(0.1f);
    SampleBook book = unopenedBook();
    book.width = 600;
    book.parse(readFile(sharedFile("books/html/sherlock-holmes.html")));
    ASSERT_TRUE(book->hasCacheFile());
    book.render();
    saveInSlices(book, 20);
    EXPECT_TRUE(isSoundOnDisk(book));
    expectToComeBackUnchanged(book);
}

TEST_F(DocumentSaveTest, ANewLayoutIsSavedWhereverTheLastSaveStood)
{
    // Interrupts a save at 24 successive points: after the first call alone, then after one to 23
    // further slices. The results of those slices are ignored, since the save may be finished by
    // then.
    for (int slices = 0; slices < 24; ++slices) {
        SampleBook book = laidOutBook();
        ASSERT_EQ(book->swapToCache(DeadlineTimer(0)), SaveResult::TimedOut);
        for (int i = 0; i < slices; ++i)
            book->updateCacheFile(DeadlineTimer(0));

        // The narrower page makes the layout that is partly or wholly on disk out of date. The
        // next save must replace it and still leave a sound file.
        book.width = 40;
        ASSERT_TRUE(book.render());
        saveInSlices(book, 0);
        ASSERT_TRUE(isSoundOnDisk(book));
        expectToComeBackUnchanged(book);
    }
}

TEST_F(DocumentSaveTest, AReopenedBookCanBeLaidOutOnMorePagesAndSavedAgain)
{
    saveAndClose(laidOutBook(2000));
    SampleBook book = unopenedBook();
    ASSERT_TRUE(book->loadFromCacheFile());
    book.width = 40;
    EXPECT_TRUE(book.render());
    // No save was asked for after the new layout. It has to reach the file by the time the helper
    // has closed the document, since the next book must load it without rendering.
    expectToComeBackUnchanged(book);
}

TEST_F(DocumentSaveTest, ReadingAReopenedBookLeavesItsFileAlone)
{
    const std::string path = saveAndClose(laidOutBook());
    const std::string bytes = readFile(path);
    {
        // The inner scope closes the book before the bytes are compared, so a write made on
        // closing would be noticed too.
        SampleBook book = unopenedBook();
        ASSERT_TRUE(book->loadFromCacheFile());
        book.render();
        placesOf(book);
    }
    EXPECT_TRUE(readFile(path) == bytes);
}

TEST_F(DocumentSaveTest, ABookThatDoesNotFitInMemoryFindsItsFontsAgainWithoutChangingItsFile)
{
    // Asks every element for its font. The sizes are gathered in the order of the walk, so two
    // lists are equal only if each element found a font of the same size again.
    const auto fontSizesOf = [](const SampleBook& book) {
        std::vector<int> sizes;
        book->forEachElement([&](const ldomNode* element) { sizes.push_back(element->font()->fontSize()); });
        return sizes;
    };
    setStorageSizeMultiplier(0.01f);
    SampleBook original = laidOutBook(9000);
    const std::vector<int> sizes = fontSizesOf(original);
    const std::string path = saveAndClose(std::move(original));
    const std::string bytes = readFile(path);
    {
        SampleBook book = unopenedBook();
        ASSERT_TRUE(book->loadFromCacheFile());
        EXPECT_FALSE(book.render());
        EXPECT_TRUE(fontSizesOf(book) == sizes);
    }
    EXPECT_TRUE(readFile(path) == bytes);
}

TEST_F(DocumentSaveTest, AChunkSwappedOutAfterTheSaveMakesAnotherOneDue)
{
    setStorageSizeMultiplier(0.01f);
    SampleBook book = laidOutBook(3000);
    saveInSlices(book, 0);
    // Changes one node in memory. The dump then walks the whole book, and with so little storage
    // the changed chunk is swapped out into the file, which is not sound again until another save
    // is complete.
    book->elementById(U"p0")->assignRenderMethod(RenderMethod::killed);
    xmlDump(book.document);
    ASSERT_FALSE(isSoundOnDisk(book));

    saveInSlices(book, 0);
    EXPECT_TRUE(isSoundOnDisk(book));
}

TEST_F(DocumentSaveTest, ADamagedFileIsRefusedOrDoesNoHarm)
{
    SampleBook original = laidOutBook();
    const std::string text = xmlDump(original.document);
    const std::string path = saveAndClose(std::move(original));
    const std::string bytes = readFile(path);

    int refusals = 0;
    // Two kinds of damage are tried at every 61st byte: one flipped bit, and a file cut off at
    // that point, which for 0 is empty. Each try starts from the saved bytes, whatever the last
    // book did to the file.
    for (size_t at = 0; at < bytes.size(); at += 61) {
        std::string changed = bytes;
        changed[at] ^= 0x10;
        for (const std::string& damaged : {changed, bytes.substr(0, at)}) {
            writeFile(path, damaged);
            SampleBook book = unopenedBook();
            // Damage need not be refused, but a file that is accepted must give the full text and
            // a layout that needs no repeating.
            if (book->loadFromCacheFile())
                ASSERT_TRUE(!book.render() && xmlDump(book.document) == text) << at;
            else
                ++refusals;
        }
    }
    // Asks for more than one refusal per offset on average once 4095 bytes are left out. A file of
    // 40000 bytes has 656 offsets and 1312 tries, of which more than 588 must be refused.
    EXPECT_GT(refusals, int(bytes.size() - 4095) / 61);
}

TEST_F(DocumentSaveTest, ABookThatWasNeverLaidOutIsParsedAgain)
{
    SampleBook parsed = unopenedBook();
    parsed.parse(sampleParagraphs(3));
    // The save itself reports success even without a layout; it is the loading below that turns
    // the file down.
    saveAndClose(std::move(parsed));

    SampleBook book = unopenedBook();
    EXPECT_FALSE(book->loadFromCacheFile());
    EXPECT_EQ(book->swapToCache(DeadlineTimer()), SaveResult::Failed);
}

TEST_F(DocumentSaveTest, APartOfABookIsNeverSaved)
{
    SampleBook part = laidOutBook();
    part->forbidCacheFile();
    EXPECT_EQ(part->swapToCache(DeadlineTimer()), SaveResult::Failed);
    // Closing the part must not write a file either, so the check comes after it.
    part.document.reset();
    EXPECT_FALSE(unopenedBook()->loadFromCacheFile());
}

TEST_F(DocumentSaveTest, WithoutItsStylesABookIsStyledAnew)
{
    const std::string path = saveAndClose(laidOutBook());
    {
        CacheFile file(kCurrentDomVersion, CacheCompression::Zlib);
        ASSERT_TRUE(file.open(LVOpenPathStream(text32(path), OpenAppend)) &&
                    file.write(CacheBlockType::Styles, 0, "ZRSTYLES....\xFF\xFF\xFF\xFF", 16, true) &&
                    file.flush(true));
    }
    SampleBook book = unopenedBook();
    ASSERT_TRUE(book->loadFromCacheFile());
    // Loading succeeds without the styles, but they have to be worked out again and the layout
    // with them. The pages must equal those of a fresh book.
    EXPECT_TRUE(book.render());
    EXPECT_EQ(book.pageEntries(), laidOutBook().pageEntries());
}

TEST_F(DocumentSaveTest, OnAFullDiskTheBookStaysReadableAndSavingIsGivenUp)
{
    setStorageSizeMultiplier(0.01f);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit is lowered, to 8192 bytes per file; the hard one stays, so the process
    // can raise it again afterwards.
    const rlimit full{8192, usual.rlim_max};
    // Writing past the limit raises SIGXFSZ, which ends the process by default. With the signal
    // ignored the write fails with an error instead, as on a full disk.
    const auto usualHandler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    SampleBook book = laidOutBook(3000);
    SaveResult result = SaveResult::TimedOut;
    while (result == SaveResult::TimedOut)
        result = book->updateCacheFile(DeadlineTimer(20));
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, usualHandler);

    EXPECT_EQ(result, SaveResult::Failed);
    // The limit is lifted by now, yet the answer stays the same: after one failure the document
    // does not take up saving again.
    EXPECT_EQ(book->updateCacheFile(DeadlineTimer()), SaveResult::Failed);
    EXPECT_FALSE(isSoundOnDisk(book));
    EXPECT_EQ(utf8(book->elementById(U"p5")->textContent()), "Line 5");

    const std::string path = utf8(book->cacheFileName());
    EXPECT_TRUE(std::filesystem::exists(path));
    // The incomplete file stays while the document is open and is deleted when it closes, so no
    // later book can find it.
    book.document.reset();
    EXPECT_FALSE(std::filesystem::exists(path));
}

TEST_F(DocumentSaveTest, AFatalErrorDeletesOnlyTheFileOfAnOpenBook)
{
    const std::string path = saveAndClose(laidOutBook());
    // No book is open here, so the call must leave the saved file alone. The load two lines below
    // proves that it did.
    removeFatalCleanupFile();
    SampleBook book = unopenedBook();
    ASSERT_TRUE(book->loadFromCacheFile());

    // Creating and destroying a second document must not make the cleanup forget the file of the
    // book that is still open.
    emptyDocument(); // another one comes and goes
    removeFatalCleanupFile();
    EXPECT_FALSE(std::filesystem::exists(path));
}
