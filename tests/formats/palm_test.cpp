/*
 * Builds Palm books byte by byte in memory and checks what the reader makes of them. Small helpers
 * write fields and headers, these go into a list of records, and database() turns the list into a
 * file for OpenedBook or straight for the importer. Record numbers inside the headers are places
 * in that list, with the header itself as 0, so moving a record means changing the fields that
 * point at it.
 */
#include <zlib.h>

#include "core/doc_properties.h"
#include "formats/palm/mobi_markup.h"
#include "formats/palm/palm_database.h"
#include "formats/palm/palm_import.h"
#include "formats/palm/palm_text.h"
#include "opened_book.h"

namespace {

using namespace std::string_literals;
using Numbers = std::vector<int>;
using Records = std::vector<std::string>;

// High byte first: size is already lowered when the shift uses it, so number(0x1234, 2) shifts by
// 8, then by 0, and gives 12 34.
std::string number(size_t value, size_t size = 4)
{
    std::string bytes;
    while (size-- > 0)
        bytes += char(value >> (8 * size));
    return bytes;
}

// Keeps the length as long as the value ends inside the string; at the very end it appends, and an
// offset beyond that throws.
void put(std::string& bytes, size_t offset, const std::string& value)
{
    bytes.replace(offset, value.size(), value);
}

std::string database(const std::string& type, const Records& records)
{
    std::string file(76, '\0');
    put(file, 0, "Short name");
    put(file, 60, type);
    file += number(records.size(), 2);
    std::string data;
    for (const std::string& record : records) {
        // Offsets count from the start of the file, table included. With two records, the first of
        // 16 bytes, they are 78 + 16 = 94 and 110.
        file += number(78 + 8 * records.size() + data.size()) + number(0);
        data += record;
    }
    return file + data;
}

std::string docHeader(size_t compression, size_t textRecords, size_t encryption = 0)
{
    return number(compression, 2) + number(0, 2) + number(0) + number(textRecords, 2) + number(4096, 2) +
           number(encryption, 2) + number(0, 2);
}

std::string mobiHeader(size_t compression, size_t textRecords, const std::vector<std::pair<int, std::string>>& extended)
{
    std::string header = docHeader(compression, textRecords) + "MOBI" + number(232) + std::string(224, '\0');
    put(header, 28, number(65001));
    put(header, 36, number(6));
    put(header, 108, number(textRecords + 1));
    put(header, 128, number(0x40));
    put(header, 244, number(0xFFFFFFFF));
    header += "EXTH" + number(0) + number(extended.size());
    for (const auto& [type, data] : extended)
        header += number(size_t(type)) + number(8 + data.size()) + data;
    // Where the name starts and its 9 bytes. This has to wait until the EXTH block is complete, as
    // the name goes behind it.
    put(header, 84, number(header.size()) + number(9));
    return header + "Full name";
}

// An index of two chapters, the first with a section, listed level by level.
Records indexRecords(size_t first, size_t section, size_t second)
{
    const std::string tags = "TAGX" + number(28) + number(1) + "\1\1\1\0\3\1\2\0\4\1\4\0\0\0\0\1"s;
    // Numbers take 7 bits to a byte, with the high bit set on the last. The offset has two bytes
    // and must stay below 16384: 148 becomes 01 94, for 1 * 128 + 20.
    const auto entry = [](size_t offset, int label, int depth) {
        return "\1k\7"s + char(offset >> 7) + char(0x80 | offset) + char(0x80 | label) + char(0x80 | depth);
    };
    // Entries of 7 bytes follow a header of 28, hence 28, 35 and 42 in the closing list, which
    // itself starts at 49. Labels are offsets into the third record, where a length byte and three
    // letters make 4 bytes each.
    return {"INDX" + number(28) + std::string(16, '\0') + number(1) + tags,
            "INDX" + std::string(16, '\0') + number(49) + number(3) + entry(first, 0, 0) + entry(second, 4, 0) +
                entry(section, 8, 1) + "IDXT" + number(28, 2) + number(35, 2) + number(42, 2),
            "\x83One\x83Two\x83Sub"};
}

// Its first text record ends inside a character, and both have trailers.
Records smallMobi()
{
    std::string text = "<html><head><guide>no</guide></head><BODY><p><a filepos=0000000000>Café</a></p>"
                       "<mbp:pagebreak/><p>Middle <img recindex=\"00002\"></p><mbp:pagebreak/><p>End</p></body></html>";
    const size_t lastBreak = text.rfind("<mbp");
    put(text, text.find("0000000000") + 7, std::to_string(lastBreak));
    const size_t cut = text.find("é") + 1;

    std::string header = mobiHeader(1, 2, {{100, "Ann"}, {100, "Bob"}, {103, "About"}, {201, number(0)}, {524, "fr"}});
    put(header, 242, number(3, 2) + number(5));
    // The first record repeats the second byte of é, which the 1 behind it counts, then has an
    // entry of 3 bytes: x, y and the size with its high bit set. Left in the text, these would
    // split "Café". The second repeats nothing, hence 0, and its entry is the size byte alone.
    Records records = {header, text.substr(0, cut) + text[cut] + "\1xy\x83", text.substr(cut) + "\0\x81"s, kSmallGif,
                       kSmallGif};
    for (const std::string& record : indexRecords(text.find("<p>"), text.find("<p>Middle") + 1, text.find("<p>End")))
        records.push_back(record);
    return records;
}

TEST(PalmBook, PalmDocIsPlainText)
{
    // F4 is a space and "t". In 80 4B the distance is 9 and the length 6, so it copies "winkle"
    // out of "Twinkle, t". The 02 passes two bytes unchanged; without it E9 would become a space
    // and "i".
    const std::string packed = "Twinkle,\xF4\x80\x4B little star, how I wonder\x02 \xE9 what you are";
    OpenedBook book(database("TEXtREAd", {docHeader(2, 1, /*reading position*/ 7), packed}));
    EXPECT_EQ(book.visibleText(), "Twinkle, twinkle little star, how I wonder é what you are\n");
    EXPECT_EQ(book.property(DocProperty::kTitle), "Short name");
    EXPECT_EQ(book.property(DocProperty::kFormatId), "3");
}

TEST(PalmBook, PalmDocMayHoldHtmlWithPictures)
{
    OpenedBook book(database("TEXtREAd", {docHeader(1, 1), "<HTML><body>Text<img recindex=1></body>", kSmallGif}));
    EXPECT_EQ(book.visibleText(), "Text\n");
    EXPECT_EQ(book.pictureWidths(), Numbers{3});
    EXPECT_EQ(book.property(DocProperty::kFormatId), "6");
}

TEST(PalmBook, MobiHasCoverLinksAndContents)
{
    OpenedBook book(database("BOOKMOBI", smallMobi()));
    EXPECT_EQ(book.pageText(0), "");
    EXPECT_EQ(book.pageText(1), "Café");
    EXPECT_EQ(book.pageText(2), "Middle");
    EXPECT_EQ(book.pageText(3), "End");
    EXPECT_EQ(book.pictureWidths(), (Numbers{3, 3}));
    EXPECT_EQ(book.linkedPages(), Numbers{3});
    EXPECT_EQ(book.contents(), "One@1 [Sub@2] Two@3");
    EXPECT_EQ(book.property(DocProperty::kTitle), "Full name");
    EXPECT_EQ(book.property(DocProperty::kAuthors), "Ann, Bob");
    EXPECT_EQ(book.property(DocProperty::kLanguage), "fr");
}

TEST(PalmBook, ATextIsUnpackedWholeHoweverLong)
{
    constexpr uint32_t kCount = 700;
    constexpr size_t kLength = 60'000;
    std::string packed(compressBound(kLength), '\0');
    uLongf size = packed.size();
    const std::string text(kLength, 'x');
    ASSERT_EQ(compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(text.data()),
                       text.size()),
              Z_OK);
    Records records(kCount + 1, packed.substr(0, size));
    records[0] = docHeader(10, kCount);
    const LVCountedRef<PalmDatabase> book = PalmDatabase::open(streamOf(database("TEXtREAd", records)));
    ASSERT_TRUE(book);
    const PalmTextLayout layout{.compression = PalmCompression::Zlib, .recordCount = kCount};
    EXPECT_EQ(unpackPalmText(*book, layout, SIZE_MAX)->size(), kCount * kLength);
    // A limit doesn't cut a record: 179,999 is reached within the third, which is still kept
    // whole.
    EXPECT_EQ(unpackPalmText(*book, layout, 3 * kLength - 1)->size(), 3 * kLength);
}

TEST(PalmBook, AnchorsCutNoCharacter)
{
    // Offset 7 is the second byte of é and 10 the "m" of "&amp;", so each anchor moves back to
    // where its character starts, while its id keeps the number asked for.
    const std::string html = mobiTextAsHtml("<body>é&amp;b", {7, 10}, "");
    EXPECT_EQ(html, "<html><body><span id=\"filepos7\"></span>é<span id=\"filepos10\"></span>&amp;b");
}

TEST(PalmBook, ParagraphsKeepTheirSpaceAndIndent)
{
    // A negative width becomes a hanging indent, with padding of the same size. Negative heights,
    // an img and a tag that the text ends within pass unchanged.
    const std::pair<std::string, std::string> cases[] = {
        {R"(<p height="0pt" width="1em">)", R"(<p height="0pt" width="1em">)"},
        {R"(<p height="4em" width="0pt">)",
         R"(<p style="margin-top: 4em; text-indent: 0; " height="4em" width="0pt">)"},
        {"<DIV WIDTH=-20>", R"(<DIV style="padding-left: 20px; text-indent: -20px; " WIDTH=-20>)"},
        {"<p height=-1em>", "<p height=-1em>"},
        {"<img height=9><p width=", "<img height=9><p width="},
    };
    for (const auto& [text, html] : cases)
        EXPECT_EQ(mobiTextAsHtml(text, {}, ""), "<html><body>" + html);
}

// The codes 11, 10 and 01 are told by their first byte, 0011 to 0000 by the table of lengths.
TEST(PalmBook, HuffmanPhrasesMayBePackedThemselves)
{
    std::string tables = "HUFF" + number(24) + number(16) + number(16 + 1024);
    for (int byte = 0; byte < 256; ++byte)
        tables += number(byte >= 0x40 ? 3 << 8 | 0x80 | 2 : 2);
    // A phrase's number is the highest code of its length minus the code: 11 is 3 - 3 = 0, and
    // 0011 is 6 - 3 = 3. The lowest codes of the other lengths are out of reach, so the search
    // stops at 4.
    for (size_t length = 1; length <= 32; ++length)
        tables += length == 4 ? number(0) + number(6) : number(0xFFFFFFFF) + number(0);

    // A9 is packed itself and reads 10 10 10 01, "lalala " with its space. The phrase 22 is its
    // own code twice and must add nothing instead of unpacking forever.
    const std::pair<std::string, bool> phrases[] = {{"<p>", true},   {"la", true}, {" ", true}, {"\xA9\xA9", false},
                                                    {"\x22", false}, {"!", true},  {"", true}};
    std::string offsets, texts;
    for (const auto& [text, isPlain] : phrases) {
        offsets += number(2 * std::size(phrases) + texts.size(), 2);
        texts += number(text.size() | (isPlain ? 0x8000 : 0), 2) + text;
    }
    const std::string dictionary = "CDIC" + number(16) + number(std::size(phrases)) + number(3) + offsets + texts;

    std::string header = mobiHeader(17480, 1, {});
    put(header, 112, number(2) + number(2));
    // 11, 0011, 0010 (which holds itself), 10, 0001
    OpenedBook book(database("BOOKMOBI", {header, "\xCC\xA1", tables, dictionary}));
    EXPECT_EQ(book.visibleText(), "lalala lalala la!\n");
}

Records smallEReader()
{
    const std::string text = "\\xOne\\x\r\nCaf\xE9 \\m=\"a.gif\"\r\n\\X0Two\\X0\nEnd";
    std::string packed(200, '\0');
    uLongf size = uLongf(packed.size());
    compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(text.data()),
             uLong(text.size()));
    // The numbers 2 and 3 are places in the list returned below: the picture, then the title and
    // author.
    std::string header(132, '\0');
    put(header, 0, number(10, 2));
    put(header, 12, number(2, 2));
    put(header, 40, number(2, 2));
    put(header, 44, number(3, 2));
    put(header, 52, number(3, 2));
    return {header, packed.substr(0, size), "PNG a.gif" + std::string(53, '\0') + kSmallGif, "Title\0Author\0"s};
}

TEST(PalmBook, EReaderIsMarkupWithNamedPictures)
{
    OpenedBook book(database("PNRdPPrs", smallEReader()));
    EXPECT_EQ(book.pageText(0), "One Café Two End");
    EXPECT_EQ(book.contents(), "One@0 Two@0");
    EXPECT_EQ(book.pictureWidths(), Numbers{3});
    EXPECT_EQ(book.property(DocProperty::kTitle), "Title");
    EXPECT_EQ(book.property(DocProperty::kAuthors), "Author");
}

// Each case spoils one field of a book that otherwise opens. The last writes at 132, just where
// the header ends, and so lengthens it to 138 bytes.
TEST(PalmBook, IsRefusedWithItsReason)
{
    const std::string protectedBook = "This book has copy protection and can't be opened.";
    const std::string variant = "This kind of file can't be opened. Try the book in another format, such as EPUB.";
    const struct {
        const char* type;
        size_t offset;
        std::string value;
        std::string reason;
    } cases[] = {
        {"BOOKMOBI", 12, number(2, 2), protectedBook},  {"BOOKMOBI", 36, number(8), variant},
        {"BOOKMOBI", 0, number(3, 2), variant},         {"BOOKMOBI", 8, number(0, 2), "Cannot open document"},
        {"PNRdPPrs", 0, number(260, 2), protectedBook}, {"PNRdPPrs", 132, "longer", variant},
    };
    for (const auto& [type, offset, value, reason] : cases) {
        Records records = type == "BOOKMOBI"s ? smallMobi() : smallEReader();
        put(records[0], offset, value);
        EXPECT_EQ(utf8(OpenedBook(database(type, records)).failure), reason) << type << " at " << offset;
    }
}

// Without styles and layout, which would take all the time.
ImportResult importBytes(const std::string& bytes)
{
    const LVStreamRef stream = streamOf(bytes);
    if (recognisePalmBook(stream) == DocFormatNone)
        return ImportResult::Damaged;
    ldomDocument document;
    document.registerBuiltinNames();
    document.setContainer(openPalmParts(stream));
    return importPalmBook({stream, document, nullptr, false});
}

TEST(PalmBook, SurvivesEveryCutAndEveryDamagedByte)
{
    for (const auto& [type, records] : {std::pair("BOOKMOBI", smallMobi()), std::pair("PNRdPPrs", smallEReader())}) {
        const std::string file = database(type, records);
        const size_t lastRecord = file.size() - records.back().size();
        for (size_t i = 0; i < file.size(); ++i) {
            // A cut at or after the start of the last record leaves the others whole, and the book
            // is still imported with that one shortened or empty.
            const ImportResult expected = i < lastRecord ? ImportResult::Damaged : ImportResult::Done;
            EXPECT_EQ(importBytes(file.substr(0, i)), expected) << type << " cut at " << i;
            std::string damaged = file;
            // The result isn't compared, as a changed byte may or may not matter; the import just
            // has to return.
            damaged[i] = char(~damaged[i]);
            importBytes(damaged);
        }
    }
}

} // namespace
