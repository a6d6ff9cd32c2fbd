/*
 * Opens the cache directory in a temporary folder, stores files of known sizes for named books and
 * checks which of them are left on disk. The directory is reached through static calls and stays
 * open between them, so the fixture opens it before each test and closes it after. Opening it
 * again stands for a restart: the index is read back, and what no longer belongs or fits is
 * deleted.
 */
#include "dom/cache/cache_directory.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "core/pack_buffer.h"
#include "support/recording_log.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

using Names = std::set<std::string>;

const std::string kIndexText = "Lorivanter3 Document Cache Directory Index\nV1.00\n";

class CacheDirectoryTest : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(open(1000)); }
    void TearDown() override { ldomDocCache::close(); }

    bool open(uint32_t maxSize) { return ldomDocCache::openDirectory(text32(folder), maxSize); }
    std::string pathOf(const std::string& book) const { return folder + "/" + book + ".00000001.0.zrq"; }

    // The directory learns a file's true size when it opens it again.
    void store(const std::string& book, uint32_t size, uint32_t bookFileSize = 0)
    {
        String32 path;
        LVStreamRef stream = ldomDocCache::createNew(text32(book), 1, 0, bookFileSize, path);
        ASSERT_TRUE(stream);
        ASSERT_EQ(stream->WriteFully(std::string(size, 'x').data(), size), size);
        stream.clear();
        ASSERT_TRUE(use(book));
    }
    LVStreamRef use(const std::string& book) { return ldomDocCache::openExisting(text32(book), 1, 0, usedPath); }

    // Names are cut at the first dot, so a file that ends in .keep counts under its book as well.
    Names booksOnDisk() const
    {
        Names books;
        for (const auto& file : std::filesystem::directory_iterator(folder)) {
            const std::string name = file.path().filename();
            if (name != "zrqcache.inx")
                books.insert(name.substr(0, name.find('.')));
        }
        return books;
    }

    TemporaryDirectory parent;
    // Neither level exists yet, so opening has to make both, and ../../ leads from here back to
    // the parent.
    const std::string folder = parent.file("state/cache");
    const std::string indexPath = folder + "/zrqcache.inx";
    String32 usedPath;
};

} // namespace

TEST(CacheFileName, IsShortAndSafeForAnyBook)
{
    // Up to 25 characters are kept. Of 26 the first 12 and the last 12 stay with a dash between,
    // which drops m and n and makes 25.
    const std::pair<const char*, const char*> cases[] = {
        {"alice.fb2", "alice.fb2"},
        {"a  (b)/../c.txt", "a_b_.._c.txt"},
        {"Мир.fb2", "Mir.fb2"},
        {"", "_noname"},
        {"(a)", "_a__noname"},
        {"ab        ", "ab__noname"},
        {"abcdefghijklmnopqrstuvwxy", "abcdefghijklmnopqrstuvwxy"},
        {"abcdefghijklmnopqrstuvwxyz", "abcdefghijkl-opqrstuvwxyz"},
    };
    for (const auto& [book, name] : cases)
        EXPECT_EQ(utf8(ldomDocCache::makeFileName(text32(book), 0xF0ABC, 1)), name + std::string(".000f0abc.1.zrq"));
}

TEST_F(CacheDirectoryTest, FindsABooksFileAgainAfterARestart)
{
    EXPECT_EQ(readFile(indexPath), kIndexText + std::string("\0\0\0\0\x1C\xDF\x44\x21", 8));
    store("one", 10);
    ASSERT_TRUE(open(1000));

    ASSERT_TRUE(use("one"));
    EXPECT_EQ(utf8(usedPath), pathOf("one"));
    EXPECT_FALSE(use("two"));
    EXPECT_FALSE(ldomDocCache::openExisting(U"one", 2, 0, usedPath)) << "the book has changed";
}

TEST_F(CacheDirectoryTest, MakesRoomByDeletingWhatWasUsedLongestAgo)
{
    for (const char* book : {"one", "two", "three"})
        store(book, 300);
    // Using the first book makes the second the oldest. The fourth brings 900 bytes to 1200, and
    // deleting the second brings them back to 900.
    use("one");
    store("four", 300, 3000);
    EXPECT_EQ(booksOnDisk(), (Names{"one", "three", "four"}));

    ASSERT_TRUE(open(100));
    EXPECT_EQ(booksOnDisk(), Names{"four"}) << "the latest stays, however large";

    EXPECT_TRUE(ldomDocCache::clear());
    EXPECT_EQ(booksOnDisk(), Names{});
}

TEST_F(CacheDirectoryTest, CountsWhatFilesHaveGrownTo)
{
    for (const char* book : {"one", "two"}) {
        // These files are not opened again after writing, so the directory does not know yet that
        // they hold 1200 bytes together.
        const LVStreamRef stream = ldomDocCache::createNew(text32(book), 1, 0, 10, usedPath);
        ASSERT_TRUE(stream && stream->WriteFully(std::string(600, 'x').data(), 600) == 600);
        ASSERT_EQ(stream->FlushData(false), StreamOk);
    }
    EXPECT_EQ(booksOnDisk(), (Names{"one", "two"}));
    ldomDocCache::keepWithinSize();
    EXPECT_EQ(booksOnDisk(), Names{"two"});
}

TEST_F(CacheDirectoryTest, RemovesAtItsStartWhatSmallBooksLeft)
{
    ASSERT_TRUE(open(100000));
    store("large", 300, 40000);
    // Size cannot be the reason for a deletion under this limit. Only the book of 500 bytes loses
    // its file, and only at the next opening.
    for (const uint32_t bookFileSize : {40000u, 500u}) {
        const std::string book = std::to_string(bookFileSize);
        const LVStreamRef stream = ldomDocCache::createNew(text32(book), 1, 0, bookFileSize, usedPath);
        ASSERT_TRUE(stream && stream->WriteFully("swapped", 7) == 7);
    }
    ASSERT_TRUE(open(100000));
    EXPECT_EQ(booksOnDisk(), (Names{"40000", "large"}));
}

TEST_F(CacheDirectoryTest, UsesAndSparesAFileThatTheUserKeeps)
{
    // The kept file alone is fifty times the limit, yet it survives, and storing the book again
    // writes to this same file.
    writeFile(pathOf("kept") + ".keep", std::string(5000, 'k'));
    ASSERT_TRUE(open(100));
    EXPECT_EQ(use("kept")->GetLength(), 5000u);

    store("kept", 2000);
    store("other", 50, 5000);
    EXPECT_EQ(readFile(pathOf("kept") + ".keep"), std::string(2000, 'x'));
    EXPECT_FALSE(std::filesystem::exists(pathOf("kept")));
}

TEST_F(CacheDirectoryTest, RemovesStrayCacheFilesOnlyByAnIndexItCanRead)
{
    store("one", 10);
    writeFile(folder + "/notes.txt", "not ours");
    std::string index = readFile(indexPath);
    // The last four bytes are the checksum, so this changes an entry that the checksum covers. The
    // first opening then deletes nothing; the second finds a readable index without the book and
    // removes its file.
    index[index.size() - 6] ^= 1;
    writeFile(indexPath, index);

    ASSERT_TRUE(open(1000));
    EXPECT_FALSE(use("one"));
    EXPECT_EQ(booksOnDisk(), (Names{"notes", "one"}));

    ASSERT_TRUE(open(1000));
    EXPECT_EQ(booksOnDisk(), Names{"notes"});
}

TEST_F(CacheDirectoryTest, DeletesNothingOutsideWhateverTheIndexSays)
{
    writeFile(parent.file("book.fb2"), "precious");
    PackBuffer index(0, true);
    // The entry is larger than the limit and gets a matching checksum, so making room would pick
    // it if its path were followed.
    index.putMagic(kIndexText.c_str()).putUInt32(1).putString8("../../book.fb2").putUInt32(5000);
    index.putCrc(index.position() - int(kIndexText.size()));
    writeFile(indexPath, std::string(index.data(), index.data() + index.position()));

    ASSERT_TRUE(open(1000));
    store("one", 10, 100);
    ldomDocCache::clear();
    EXPECT_EQ(readFile(parent.file("book.fb2")), "precious");
}

TEST_F(CacheDirectoryTest, WritesTheIndexOnlyWhenItChanges)
{
    store("one", 10);
    const RecordingLog log;
    ASSERT_TRUE(open(1000));
    // With a single entry, using it changes neither the list nor its order.
    use("one");
    EXPECT_FALSE(log.has("TRACE Writing cache index"));
    store("two", 10);
    EXPECT_TRUE(log.has("TRACE Writing cache index"));
}

TEST_F(CacheDirectoryTest, StaysClosedWhereNoFolderCanBe)
{
    // The index is a plain file, so no folder can be made below it. The failed attempt also closes
    // the directory that SetUp opened.
    EXPECT_FALSE(ldomDocCache::openDirectory(text32(indexPath + "/below"), 1000));
    EXPECT_FALSE(ldomDocCache::isOpen());
    EXPECT_FALSE(ldomDocCache::createNew(U"one", 1, 0, 0, usedPath));
}
