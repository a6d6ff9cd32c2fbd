/*
 * Checks how words are looked up in dictionaries that consist of an index and a data file, from
 * single functions up to whole translations. An index line holds a word, an offset and a length,
 * the numbers in base64 digits, so the lines written here must fit their article texts byte for
 * byte. Helpers build a packed data file in memory, which lets plain and packed input run through
 * the same assertions. Later tests write file pairs into a temporary folder and look at the markup
 * of a translation, its order and its limits. The last one needs shared files and is skipped
 * without them.
 */
#include "app/dictionary/local_dictionary.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include "app/dictionary/unwrapped_text.h"
#include "support/shared_files.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

// Low byte first, as gzip headers store numbers: 300 becomes 0x2C 0x01. Bits above the sixteenth
// are lost.
std::string twoBytes(size_t number)
{
    return {char(number & 0xFF), char(number >> 8)};
}

// With a name and a check sum in its header.
std::string dictzipOf(std::string text, size_t chunkLength)
{
    z_stream state{};
    // Window bits of -15 give raw deflate data without a zlib header, because the gzip header is
    // put together by hand below.
    deflateInit2(&state, 9, Z_DEFLATED, -15, 8, Z_DEFAULT_STRATEGY);
    std::string sizes, chunks;
    for (size_t start = 0; start < text.size(); start += chunkLength) {
        // deflate() runs once per chunk, so the packed form of a chunk has to fit in here. Much
        // longer chunks would need a larger buffer.
        Bytef packed[512];
        state.next_in = reinterpret_cast<Bytef*>(&text[start]);
        state.avail_in = uInt(std::min(chunkLength, text.size() - start));
        state.next_out = packed;
        state.avail_out = sizeof packed;
        // A full flush ends on a byte boundary and forgets the earlier text, so each chunk can be
        // unpacked without those before it. The 44 characters of kText in chunks of 10 give five
        // chunks, the last one of 4.
        deflate(&state, Z_FULL_FLUSH);
        chunks.append(packed, state.next_out);
        sizes += twoBytes(size_t(state.next_out - packed));
    }
    deflateEnd(&state);

    const std::string table = twoBytes(1) + twoBytes(chunkLength) + twoBytes(sizes.size() / 2) + sizes;
    // Flag byte 0x0E announces an extra field, a name and a header check sum. The explicit length
    // of 10 keeps the zero bytes of the literal, and the extra field is 4 bytes longer than the
    // table because of "RA" and the table's own length.
    std::string header = std::string("\x1F\x8B\x08\x0E\0\0\0\0\0\0", 10) + twoBytes(table.size() + 4) + "RA" +
                         twoBytes(table.size()) + table + "name" + '\0';
    // The low half of the CRC-32 over all header bytes before it, so nothing may be added to the
    // header afterwards.
    header += twoBytes(crc32(0, reinterpret_cast<const Bytef*>(header.data()), uInt(header.size())) & 0xFFFF);
    return header + chunks;
}

std::string article(TinyDictDataFile& data, int offset, int size)
{
    return data.readArticle({"", offset, size}).value_or("unreadable").data();
}

const std::string kText = "The quick brown fox jumps over the lazy dog.";

TEST(DictIndex, ReadsBase64Numbers)
{
    // "B/////" is 1 * 2^30 plus five digits of 63, which is exactly INT32_MAX. "CAAAAA" is 2 *
    // 2^30, one more than fits, and yields -1 just as a character that is no digit does.
    const std::pair<const char*, int> cases[] = {
        {"", 0}, {"B", 1}, {"BA", 64}, {"/", 63}, {"A-", -1}, {"\xC3", -1}, {"B/////", INT32_MAX}, {"CAAAAA", -1}};
    for (const auto& [digits, number] : cases)
        EXPECT_EQ(decodeBase64Number(digits), number) << digits;
}

TEST(DictIndex, FindsEveryEntryWhereverItStandsAmongTheSamples)
{
    std::string lines;
    for (int word = 1000; word < 2000; ++word) {
        for (int copy = 0; copy < 3; ++copy)
            lines += std::to_string(word) + "\tA\tB\n";
    }
    // The line without tabs is no entry, and the well-formed one behind it is not taken either, so
    // the count stays at 1000 words times 3 copies.
    const TinyDictIndexFile index(streamOf(lines + "no entry\n3000\tA\tB\n"));
    EXPECT_EQ(index.count(), 3000);
    for (int word = 1000; word < 2000; ++word)
        ASSERT_EQ(index.find(std::to_string(word), true).size(), 3u) << word;
    // As a prefix, "15" covers 1500 to 1599, three copies each. As a whole word it must find
    // nothing, which the loop below checks along with words before the first and behind the last
    // entry.
    EXPECT_EQ(index.find("15", false).size(), 300u);
    for (const char* absent : {"0", "15", "3000"})
        EXPECT_TRUE(index.find(absent, true).empty()) << absent;
}

TEST(DictIndex, FindsWordsInThePrintedOrderWhateverTheirCaseAndPunctuation)
{
    std::string lines = "00-database-info\tA\tB\n";
    // Sorted as if case and hyphens were not there. By bytes, "life-of-man" would stand before
    // "Lifelong", and a binary search that compared bytes would miss words.
    const char* const kWords[] = {"Lifelong", "life-of-man", "Life-saving", "Lift", "lift", "Lift bridge", "Lifting"};
    for (int copy = 0; copy < 20; ++copy)
        lines += "Lifeless\tA\tB\n";
    for (const char* word : kWords)
        lines += std::string(word) + "\tA\tB\n";
    const TinyDictIndexFile index(streamOf(lines));
    for (const char* word : kWords)
        EXPECT_FALSE(index.find(word, true).empty()) << word;
    EXPECT_EQ(index.find("lift", true).size(), 2u);
    EXPECT_EQ(index.find("lift", false).size(), 4u);
    EXPECT_EQ(index.find("lifeofman", true).size(), 1u);
    // Nothing is left of this word once punctuation is ignored. It must not act like the empty
    // prefix, which matches every entry.
    EXPECT_TRUE(index.find("?", false).empty());
}

TEST(DictData, GivesEveryRangeOfAPlainOrAPackedFileAndNoneBeyond)
{
    const int size = int(kText.size());
    for (const std::string& file : {kText, dictzipOf(kText, 10)}) {
        std::optional<TinyDictDataFile> data = TinyDictDataFile::open(streamOf(file));
        ASSERT_TRUE(data);
        for (int offset = 0; offset <= size; ++offset) {
            for (int length = 0; offset + length <= size; ++length)
                ASSERT_EQ(article(*data, offset, length), kText.substr(size_t(offset), size_t(length)));
        }
        EXPECT_EQ(article(*data, 1, size), "unreadable");
        // The sum of offset and length exceeds 32 bits here, so a range check that adds them as
        // int would go wrong.
        EXPECT_EQ(article(*data, INT32_MAX, INT32_MAX), "unreadable");
    }
}

TEST(DictData, ACutFileOrADamagedHeaderDoesNotOpenAndADamagedChunkSparesTheRest)
{
    const std::string file = dictzipOf(kText, 10);
    // Behind "name" follow its closing zero and the two bytes of the check sum, 4 + 1 + 2 = 7.
    const size_t firstChunk = file.find("name") + 7;
    // Starts behind the two bytes that mark a gzip file, since data without them can open as a
    // plain file.
    for (size_t at = 2; at < file.size(); ++at) {
        EXPECT_FALSE(TinyDictDataFile::open(streamOf(file.substr(0, at)))) << at;

        std::string damaged = file;
        damaged[at] ^= 0x55;
        std::optional<TinyDictDataFile> data = TinyDictDataFile::open(streamOf(damaged));
        if (at < firstChunk) {
            EXPECT_FALSE(data) << at;
        } else if (data) {
            // "The" lies in the first chunk and "jumps", at offset 20, in the third. One changed
            // byte can spoil only one of them.
            EXPECT_TRUE(article(*data, 0, 3) == "The" || article(*data, 20, 5) == "jumps") << at;
        }
    }
}

TEST(LocalDictionary, TranslatesWithEveryDictionaryThatHasBothItsFiles)
{
    const TemporaryDirectory folder;
    EXPECT_EQ(ZRTinyDict(text32(folder.file("a/b"))).translate("fox").view(),
              "<title><p>No dictionaries found</p></title>");

    // Q is 16 and D is 3, which cuts "fox" out of kText. The offset z is 51, beyond the 44
    // characters, so the article of "foxes" cannot be read and its place shows a message instead.
    writeFile(folder.file("R&D.index"), "fox\tQ\tD\nfoxes\tz\tD\nlazy\tj\tE\n");
    writeFile(folder.file("R&D.dict.dz"), dictzipOf(kText, 10));
    writeFile(folder.file("lone.index"), "fox\tA\tD\n");
    writeFile(folder.file("other.dict"), kText);
    ZRTinyDict dictionary(text32(folder.path()));

    const std::string code = "<code style=\"text-align: left; text-indent: 0; font-size: 22\">";
    EXPECT_EQ(dictionary.translate("FOX").view(), "<title><p>From dictionary R&amp;D:</p></title>" + code +
                                                      "fox</code><hr/>" + code + "[cannot read article]</code>");
    EXPECT_EQ(dictionary.translate("<B>").view(), "<title><p>Article for word &lt;b&gt; not found</p></title>");
}

TEST(LocalDictionary, ShowsTheWordItselfFromEveryDictionaryBeforeLongerWords)
{
    const TemporaryDirectory folder;
    writeFile(folder.file("a.index"), "don't\tA\tB\ndon'ts\tB\tB\n");
    writeFile(folder.file("a.dict"), "13");
    writeFile(folder.file("b.index"), "don't\tA\tB\ndon'ts\tB\tB\n");
    writeFile(folder.file("b.dict"), "24");
    const String8 text = ZRTinyDict(text32(folder.path())).translate("Don’t");
    const auto placeOf = [&text](const char* article) { return text.findChars(article); };
    EXPECT_GE(std::min(placeOf(">1<"), placeOf(">2<")), 0);
    // The order of the two dictionaries is left open. Only the later of the two exact hits has to
    // stand before the earlier of the two longer words.
    EXPECT_GT(std::min(placeOf(">3<"), placeOf(">4<")), std::max(placeOf(">1<"), placeOf(">2<")));
}

TEST(LocalDictionary, JoinsLinesThatWereBrokenForATerminal)
{
    // The address has no space at which it could have been broken, so its length must not count
    // against a wrap width. "dog-" and "iron" are joined without a space.
    const std::string articles[] = {
        "dog\n"
        "    n 1: a member of the genus Canis (probably descended from the\n"
        "         common wolf) that has been domesticated by man since\n"
        "         prehistoric times [syn: {dog}, {domestic dog}, {dog-\n"
        "         iron}]\n"
        "    2: a dull unattractive unpleasant girl or woman; she is a dog\n"
        "    3: informal term for a man",
        "http://example.org/an/address/that/is/far/longer/than/any/of/the/lines/that/could/be/broken"};
    EXPECT_EQ(
        unwrapped(articles[0], findWrapWidth(articles)),
        "dog\n"
        "    n 1: a member of the genus Canis (probably descended from the common wolf) that has been domesticated by "
        "man since prehistoric times [syn: {dog}, {domestic dog}, {dog-iron}]\n"
        "    2: a dull unattractive unpleasant girl or woman; she is a dog\n"
        "    3: informal term for a man");

    // This long line has spaces and was still not broken, so the text was not wrapped and stays as
    // it is.
    const std::string ofLongLines[] = {articles[0] + std::string(80, 'x')};
    EXPECT_EQ(unwrapped(articles[0], findWrapWidth(ofLongLines)), articles[0]);
}

TEST(LocalDictionary, ShowsSignsOfAPlainArticleAndFollowsTheTagsOfAMarkedUpOne)
{
    const TemporaryDirectory folder;
    // Offset 12 and length 11 select "<b>bold</b>", and "Haus <neut>" with its line break fills
    // the 12 bytes before it.
    writeFile(folder.file("d.index"), "bold\tM\tL\nhaus\tA\tM\n");
    writeFile(folder.file("d.dict"), "Haus <neut>\n<b>bold</b>");
    ZRTinyDict dictionary(text32(folder.path()));
    EXPECT_GE(dictionary.translate("haus").findChars(">Haus &lt;neut&gt;\n<"), 0);
    EXPECT_GE(dictionary.translate("bold").findChars("><b>bold</b><"), 0);
}

TEST(LocalDictionary, OneLetterDoesNotBringUpAllOfALargeOne)
{
    const TemporaryDirectory folder;
    std::string index = "a\tA\tD\n";
    // Together the 2000 longer words would bring in about 8 MB, all from the same stretch of the
    // data file.
    for (int word = 1000; word < 3000; ++word)
        index += "a" + std::to_string(word) + "\tD\tBAA\n"; // of 4096 bytes each
    writeFile(folder.file("large.index"), index);
    writeFile(folder.file("large.dict"), "own" + std::string(4096, 'x'));

    const String8 text = ZRTinyDict(text32(folder.path())).translate("a");
    EXPECT_GE(text.findChars(">own<"), 0);
    EXPECT_LT(text.length(), 300'000);
}

TEST(LocalDictionary, AWordWithoutEndAndAFolderWithoutEndAreCut)
{
    const TemporaryDirectory folder;
    std::string index;
    // With articles of length 0, a limit on article text alone would never be reached. The markup
    // around each hit has to count too.
    for (int i = 0; i < 100'000; ++i)
        index += "a\tA\tA\n"; // without text
    writeFile(folder.file("endless.index"), index);
    writeFile(folder.file("endless.dict"), "x");
    EXPECT_LT(ZRTinyDict(text32(folder.path())).translate("a").length(), 500'000);

    for (int i = 0; i < 300; ++i) { // each keeps two files open
        writeFile(folder.file(std::to_string(i) + ".index"), "a\tA\tB\n");
        writeFile(folder.file(std::to_string(i) + ".dict"), "x");
    }
    EXPECT_EQ(openDictionariesIn(text32(folder.path())).size(), 100u);
}

TEST(LocalDictionary, FindsAndReadsEveryArticleOfARealOne)
{
    SKIP_WITHOUT_SHARED_FILES();
    TinyDictionaryList dictionaries = openDictionariesIn(text32(sharedFile("dictionaries")));
    ASSERT_EQ(dictionaries.size(), 1u);
    auto& [name, index, data] = dictionaries[0];
    // An empty prefix returns every entry, which gives the loop below the whole index to look up
    // again.
    const std::vector<TinyDictEntry> entries = index.find("", false);
    EXPECT_GE(entries.size(), 1693u);
    for (const TinyDictEntry& entry : entries) {
        EXPECT_FALSE(index.find(entry.word, true).empty()) << entry.word;
        EXPECT_EQ(data.readArticle(entry).value_or("").length(), entry.articleSize) << entry.word;
    }
    EXPECT_GE(ZRTinyDict(text32(sharedFile("dictionaries"))).translate("Water").findChars("вода"), 0);
}

} // namespace
