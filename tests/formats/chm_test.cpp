/*
 * Builds small CHM files in memory and opens them as books or as bare containers. The helpers go
 * from the bottom up: number() writes the integers, makeChm() lays out headers, directory and
 * data, and smallBook() supplies files whose links and encodings are awkward. The later tests
 * alter single fields or bytes of such a file, to see that bad sizes and looping indexes are
 * refused before the data is read.
 */
#include "core/doc_properties.h"
#include "formats/book_parts.h"
#include "formats/chm/chm_directory.h"
#include "formats/chm/chm_import.h"
#include "opened_book.h"
#include "support/shared_files.h"

namespace {

using namespace std::string_literals;
using Files = std::vector<std::pair<std::string, std::string>>;

// Writes the low `size` bytes of the value, lowest first. Higher bytes are dropped without notice,
// so number(kNoPage) gives four bytes of FF.
std::string number(uint64_t value, size_t size = 4)
{
    std::string bytes;
    for (; size > 0; --size, value >>= 8)
        bytes += char(value);
    return bytes;
}

// Nothing in it is compressed, and one page lists the files. With `indexed` a second is an index that leads to that
// page.
std::string makeChm(const Files& files, std::optional<char> indexed = {})
{
    constexpr size_t kPageSize = 256;
    constexpr uint64_t kNoPage = 0xFFFFFFFF;
    // Seven bits a byte, high ones first, with the top bit set on all but the last. 300 becomes
    // 0x82 0x2C, being 2 * 128 + 44. A form of two or four bytes is enough here, as leading groups
    // of zero do no harm; values must stay below 2 to the 28th.
    const auto packed = [](size_t value) {
        const std::string low{char(0x80 | value >> 7), char(value & 0x7F)};
        return value >> 14 ? std::string{char(0x80 | value >> 21), char(0x80 | value >> 14)} + low : low;
    };
    std::string entries, data;
    for (const auto& [path, content] : files) {
        // find() gives npos for new content, which min() turns into the end of the data, where the
        // content is then appended.
        const size_t start = std::min(data.find(content), data.size()); // equal files are stored once
        // The path's length takes a single byte, so a path must be shorter than 128. The zero
        // after it names the section that is not compressed.
        entries += char(path.size()) + path + '\0' + packed(start) + packed(content.size());
        data += start == data.size() ? content : "";
    }
    // The number after the mark is the room left in the page. The entries must fit in 236 bytes,
    // or the subtraction wraps and resize() cuts them. Sixteen names such as /a.htm take 12 bytes
    // each, 192 in all.
    std::string page =
        "PMGL" + number(kPageSize - 20 - entries.size()) + number(0) + number(kNoPage) + number(kNoPage) + entries;
    page.resize(kPageSize);
    // With an index, page 1 is the root of the search and there are two pages; without one the
    // root is kNoPage and there is a single page.
    std::string directory = "ITSP" + number(1) + number(84) + number(10) + number(kPageSize) + number(2) + number(1) +
                            number(indexed ? 1 : kNoPage) + number(0) + number(0) + number(kNoPage) +
                            number(indexed ? 2 : 1);
    directory.resize(84);
    directory += page;
    if (indexed)
        directory += "PMGI" + number(kPageSize - 11) + "\1/" + *indexed + std::string(kPageSize - 11, '\0');
    // These fields add up to 96 bytes, so the directory begins at 96 and the data right behind it.
    return "ITSF" + number(3) + number(96) + std::string(60, '\0') + number(96, 8) + number(directory.size(), 8) +
           number(96 + directory.size(), 8) + directory + data;
}

// One record of /#SYSTEM: its code and length in two bytes each, then the data. The tests below
// find the title under 3, the first page under 2 and the language under 4.
std::string record(int code, const std::string& data)
{
    return number(uint64_t(code), 2) + number(data.size(), 2) + data;
}

std::string entry(const std::string& title, const std::string& link)
{
    return "<LI><OBJECT type='text/sitemap'><param name='Name' value='" + title + "'>" +
           (link.empty() ? "" : "<param name='Local' value='" + link + "'>") + "</OBJECT>";
}

// In Russian, which only the book as a whole says.
Files smallBook()
{
    // The title, z.htm and the first entry of the contents are in windows-1251, which just the
    // language number 1049 gives away; B.htm states its own encoding. Links differ from the stored
    // paths in case and in slashes. /index.hhc is an empty list of contents, and the real one has
    // another name.
    return {
        {"/#SYSTEM", number(3) + record(3, "\xC4\xE0\0"s) + record(2, "z.htm\0"s) + record(4, number(1049))},
        {"/a.htm", "<html><body><p>Left over</p></body></html>"},
        {"/Dir/B.htm", "<html><head><meta charset='utf-8'></head><body><p>Два<p style='page-break-before: always'>"
                       "<a name='Mark'></a>Три<img src='../P.GIF'></body></html>"},
        {"/p.gif", kSmallGif},
        {"/z.htm", "<title>no</title>\xD0\xE0\xE7 <a href='ms-its:x.chm::/DIR/b.HTM#Mark'>on</a>"},
        {"/index.hhc", "<ul></ul>"},
        {"/toc.hhc", "<HTML><OBJECT><param name='Font' value='x'></OBJECT><UL>" + entry("\xDF", "Z.htm") +
                         entry("Folder", "") + "<UL>" + entry("Two", "dir\\b.htm") + entry("Three", "dir/b.htm#Mark") +
                         entry("Gone", "gone.htm") + "</UL></UL>"},
    };
}

TEST(ChmBook, HasEachPageOnceInTheOrderOfItsContents)
{
    OpenedBook book(makeChm(smallBook()));
    ASSERT_TRUE(book.isOpen);
    // The pages follow the contents: z.htm, then B.htm, whose page break makes it two pages.
    // /a.htm is in no list and comes last.
    EXPECT_EQ(book.visibleText(), "Раз on\nДва\nТри\nLeft over\n");
    // Folder has no link and takes the page of its first child. The entry for the missing gone.htm
    // is left out.
    EXPECT_EQ(book.contents(), "Я@0 Folder@1 [Two@1 Three@2]");
    EXPECT_EQ(book.linkedPages(), std::vector<int>{2});
    EXPECT_EQ(book.pictureWidths(), std::vector<int>{3});
    EXPECT_EQ(book.property(DocProperty::kTitle), "Да");
    EXPECT_EQ(book.property(DocProperty::kLanguage), "ru");
}

TEST(ChmBook, EndsWhereItIsTooLarge)
{
    const std::string endless = "<table><caption>" + std::string(10'000'000, 'x'); // a caption is laid out in one piece
    OpenedBook book(makeChm({{"/a.htm", endless}, {"/b.htm", "<p>b</p>"}, {"/c.htm", "<p>c</p>"}}));
    ASSERT_TRUE(book.isOpen);
    EXPECT_TRUE(book.visibleText().ends_with("This book is too large. The rest of it is not shown.\n"));
}

TEST(ChmBook, HasNoPagesWithoutEndInTheSameBytes)
{
    // makeChm() stores these sixteen equal pages once, so a small file asks for the same bytes
    // again and again. The book must end long before the sixteenth.
    const std::string page = "<p>" + std::string(5000, 'x');
    Files files;
    for (char name = 'a'; name <= 'p'; ++name)
        files.push_back({std::string("/") + name + ".htm", page});
    OpenedBook book(makeChm(files));
    ASSERT_TRUE(book.isOpen);
    EXPECT_EQ(book.view.getSectionPages().size(), 3u); // and the end
}

TEST(ChmBook, WithoutContentsBeginsWithItsFirstPage)
{
    Files files = smallBook();
    // Drops both .hhc files, the last two of the list. The page named in /#SYSTEM then goes first,
    // and the others follow in the order of the directory.
    files.resize(files.size() - 2);
    OpenedBook book(makeChm(files));
    EXPECT_EQ(book.visibleText(), "Раз on\nLeft over\nДва\nТри\n");
    EXPECT_EQ(book.contents(), "@0 @1 @2");
    EXPECT_EQ(book.view.getSectionPages(), (std::vector<int>{0, 0, 1, 2}));
}

TEST(ChmBook, WithAWindowOfNoSizeNeverReachesTheLibrary)
{
    // The two calls differ in the window size alone, so the refusal can come from nothing else.
    const auto opens = [](uint64_t windowSize) {
        const std::string control = number(6) + "LZXC" + number(2) + number(2) + number(windowSize) + number(1);
        return bool(openChmParts(streamOf(makeChm({{"::DataSpace/Storage/MSCompressed/ControlData", control}}))));
    };
    EXPECT_TRUE(opens(2));
    EXPECT_FALSE(opens(0));
}

// It reads each packed block into a buffer of 38912 bytes, as long as the reset table says that the block is.
TEST(ChmBook, AsksTheLibraryForNoBlockThatIsLargerThanItsBuffer)
{
    // Takes the edges between packed blocks: block i runs from edges[i] to edges[i + 1]. The last
    // edge is not listed in the table but stands in its header as the packed length, and closes
    // the last block.
    const auto soundBlocks = [](const std::vector<uint64_t>& edges) {
        std::string table = number(2) + number(edges.size() - 1) + number(8) + number(40) + number(0, 8) +
                            number(edges.back(), 8) + number(kChmBlockSize, 8);
        for (size_t i = 0; i + 1 < edges.size(); ++i)
            table += number(edges[i], 8);
        const std::string path = "::DataSpace/Storage/MSCompressed/Transform/{7FC28940-9D31-11D0-9B27-00A0C91E9C7C}/"
                                 "InstanceData/ResetTable";
        return readChmDirectory(streamOf(makeChm({{path, table}}))).compression.isSoundBlock;
    };
    // The second block is one byte longer than the buffer. The third is 80000 - 77825 = 2175 bytes
    // long and stays usable after the bad one.
    EXPECT_EQ(soundBlocks({0, 38912, 38912 + 38913, 80000}), (std::vector<bool>{true, false, true}));
    // An edge that goes backwards spoils the block it ends.
    EXPECT_EQ(soundBlocks({0, 50, 40}), (std::vector<bool>{true, false}));
    EXPECT_EQ(soundBlocks({50, 0, 38913}), (std::vector<bool>{false, false}));
}

TEST(ChmBook, IsReadThroughItsIndexUnlessThatLeadsNowhereOrInACircle)
{
    // The index leads to page 0, the list of files. In the loop below 1 is the index itself, a
    // circle, and 2 lies behind the last page.
    const LVContainerRef parts = openChmParts(streamOf(makeChm(smallBook(), 0)));
    ASSERT_TRUE(parts);
    EXPECT_EQ(readStreamBytes(parts->OpenItemStream(U"a.htm", OpenRead), 100),
              "<html><body><p>Left over</p></body></html>");
    for (const char page : {1, 2})
        EXPECT_FALSE(openChmParts(streamOf(makeChm(smallBook(), page)))) << int(page);
}

TEST(ChmBook, SurvivesEveryDamagedByteOfItsDirectory)
{
    const std::string file = makeChm(smallBook());
    int opened = 0;
    // Goes through the headers and the directory, up to the title at the start of the data.
    for (size_t i = 0; i < file.find("\xC4\xE0"); ++i) {
        std::string damaged = file;
        damaged[i] = char(~damaged[i]);
        const LVStreamRef stream = streamOf(damaged);
        ldomDocument document;
        document.registerBuiltinNames();
        // The container may be null here when the damage was noticed, and the import has to cope
        // with that too.
        document.setContainer(openChmParts(stream));
        opened += importChmBook({stream, document, nullptr, false}) == ImportResult::Done;
    }
    // Some bytes do not matter to the reader. If no file opened at all, the loop would have tested
    // nothing but early refusals.
    EXPECT_GT(opened, 0);
}

// What a file cut in the middle still has of each of its parts.
TEST(ChmBook, GivesTheSameOfDamagedDataHoweverOftenItIsAsked)
{
    SKIP_WITHOUT_SHARED_FILES();
    const LVContainerRef parts = openChmParts(streamOf(readFile(sharedFile("books/damaged/cut.chm"))));
    ASSERT_TRUE(parts);
    std::vector<std::string> texts;
    const auto textOf = [&](int index) {
        return readStreamBytes(parts->OpenItemStream(parts->GetItemInfo(index)->GetItemName(), OpenRead), 1 << 20);
    };
    for (int i = 0; i < parts->GetItemCount(); ++i)
        texts.push_back(textOf(i));
    // Backwards, so that each part is now read after a different neighbour than before. What the
    // first reading left behind must not change the result.
    for (int i = parts->GetItemCount(); i-- > 0;)
        EXPECT_EQ(textOf(i), texts[size_t(i)]) << i;
}

} // namespace
