// The generations before Word 97, and files that are refused or damaged.
#include <gtest/gtest.h>

#include "worddoc/word_files.h"

using namespace word_files;

namespace {

const Bytes kDosSignature("\x31\xBE\0\0\0\xAB", 6);
const Bytes kCompoundSignature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";

// Entries grow from the front and blocks from the back of 128 bytes; the last byte counts the
// entries. Block offsets count from byte 4, behind the start position, so 123 stands for that last
// byte.
Bytes dosPage(size_t start, const std::vector<std::pair<size_t, Bytes>>& endsAndBlocks)
{
    Bytes page = padded(le(start, 4), 128);
    size_t blockOffset = 123;
    for (const auto& [end, block] : endsAndBlocks) {
        blockOffset -= block.size() + 1;
        put(page, 4 + blockOffset, le(block.size(), 1) + block);
        // Each entry takes 6 bytes: where the run ends, and the offset of its block or 0xFFFF for
        // none. The second run of the first page below has end 136 and offset 119.
        put(page, 4 + 6 * page.back()++, le(end, 4) + le(block.empty() ? 0xFFFF : blockOffset, 2));
    }
    return page;
}

// Two pages of characters, one of paragraphs.
Bytes dosFile()
{
    const Bytes text = "one caf\x82 three\r\nfou\1\r\n";
    Bytes header = padded(kDosSignature, 128);
    // The text ends at 128 + 22 = 150. In pages of 128 bytes the header is 0, the text 1, the
    // characters 2 and 3 and the paragraphs 4, so 5 is where the file ends.
    put(header, 14, le(128 + text.size(), 4) + le(4, 2) + le(5, 2) + le(5, 2));
    return header + padded(text, 128) + dosPage(128, {{132, ""}, {136, le(0x0100, 2)}}) +
           dosPage(136, {{144, ""}, {150, le(0x0200, 2)}}) + dosPage(128, {{144, ""}, {150, le(0x0300, 2)}});
}

Bytes macFile()
{
    Bytes header = padded(Bytes("\xFE\x37\0\x23", 4), 256);
    // Numbers have their highest byte first here, so le does not serve: the text runs from 256 to
    // 261.
    put(header, 20, Bytes("\0\0\1\0\0\0\1\5", 8));
    return header + "caf\x8E\r";
}

// A heading in its built-in style, a row of two cells, and a paragraph with an italic word.
Bytes word2File()
{
    const Bytes text = "H\r\na\r\ab\r\a\r\aend\r\n";
    const auto paragraph = [](int style, const Bytes& modifiers) {
        const Bytes content = padded(le(style, 7) + modifiers, 2);
        return le(content.size() / 2, 1) + content;
    };
    const Bytes inTable = "\x18\1";
    // Two cells have three edges, 0, 100 and 200. The 8 is one more than the 7 bytes that follow
    // it.
    const Bytes rowEnd = inTable + "\x19\1\x9A" + le(8, 2) + "\2" + le(0, 2) + le(100, 2) + le(200, 2);
    const Bytes styles = le(4, 2) + le(3, 2) + le(0, 1) + le(3, 2) + "\xFF" + le(3, 2) + "\xFF" + le(1, 2) + le(0, 2);

    Bytes file = Bytes("\xDB\xA5\x2D\0", 4);
    put(file, 24, le(384, 4));
    put(file, 52, le(text.size(), 4));
    put(file, 384, text);
    // The cells take 387 to 392, the mark of the row 393 and 394, and the last paragraph begins at
    // 395.
    put(file, 512,
        propertyPage({{384, paragraph(252, "")}, {387, paragraph(0, inTable)}, {393, paragraph(0, rowEnd)}, {395, ""}},
                     400, 1));
    put(file, 1024, propertyPage({{384, ""}, {395, "\1\2"}}, 400, 1));
    for (const auto& [field, table] :
         {std::pair(0x5E, styles), {0xA6, le(0, 8) + le(1, 2)}, {0xA0, le(0, 8) + le(2, 2)}}) {
        // The offset of a table is the size of the file before it is appended. Pages 1 and 2 are
        // those at 512 and 1024.
        put(file, field, le(file.size(), 4) + le(table.size(), 2));
        file += table;
    }
    return file;
}

// A list from 5 on and a bullet, on two pages of which the bin table names only the first.
Bytes word6Stream()
{
    // The second 0x0C is the size of what follows, 8 + 2 + 2 bytes; the last two are the number to
    // start from.
    const auto item = [](int level, int format) {
        const Bytes content =
            padded(le(0, 2) + "\x0D" + le(level, 1) + "\x0C\x0C" + le(format, 8) + le(0, 2) + le(5, 2), 2);
        return le(content.size() / 2, 1) + content;
    };
    Bytes stream = le(0xA5DC, 2) + le(101, 2);
    put(stream, 24, le(768, 4));
    put(stream, 52, le(6, 4));
    put(stream, 768, "a\r\x80\rc\r");
    put(stream, 1024, propertyPage({{768, item(10, 0)}, {770, item(10, 0)}}, 772, 7));
    put(stream, 1536, propertyPage({{772, item(11, 255)}}, 774, 7));
    // The first page is 2 and there are 2 of them, which leads to the one at 1536 that the bin
    // table leaves out.
    put(stream, 0x18C, le(2, 4) + le(2, 2));
    put(stream, 0xC0, le(2048, 4) + le(10, 4));
    return stream + le(0, 8) + le(2, 2);
}

Bytes word6File(const Bytes& stream = word6Stream())
{
    return compoundFile({{u"WordDocument", stream}});
}

Bytes word97File()
{
    return Word97File().run(modifier(0x0835, 1)).paragraph(u"text\r", modifier(0x2403, 2)).bytes();
}

// Works on a copy; bytes written past the end make it longer.
Bytes changed(Bytes file, size_t offset, const Bytes& bytes)
{
    put(file, offset, bytes);
    return file;
}

TEST(WordGenerations, Dos)
{
    EXPECT_EQ(body(dosFile()),
              "<p>one <b>café</b> three</p><p style=\"text-align: justify; text-indent: 1.3em; \"><i>fou</i></p>");
}

TEST(WordGenerations, Macintosh)
{
    EXPECT_EQ(body(macFile()), "<p>café</p>");
}

TEST(WordGenerations, Word2)
{
    const std::string shown = body(word2File());
    EXPECT_TRUE(shown.starts_with(R"(<p style="text-align: left; margin-left: 7%; margin-top: 14px; )"
                                  R"(margin-bottom: 14px; "><span style="font-size: 120%; "><b>H</b></span></p>)"))
        << shown;
    EXPECT_TRUE(shown.ends_with("<tr><td>a</td><td>b</td></tr></table></p><p><i>end</i></p>")) << shown;
}

TEST(WordGenerations, Word6)
{
    EXPECT_EQ(body(word6File()), R"(<ol><li value="5">a</li><li value="6">€</li></ol><ul><li>c</li></ul>)");
}

TEST(WordGenerations, AByteWithoutALetterIsAQuestionMark)
{
    EXPECT_EQ(body(word6File(changed(word6Stream(), 770, "\x81"))),
              R"(<ol><li value="5">a</li><li value="6">?</li></ol><ul><li>c</li></ul>)");
}

TEST(WordGenerations, Word6InRussian)
{
    // 0x419 is the language Russian, for which the bytes are read as code page 1251.
    const Bytes stream = changed(changed(word6Stream(), 6, le(0x419, 2)), 768, "\xDF\r\xE6");
    EXPECT_EQ(body(word6File(stream)), R"(<ol><li value="5">Я</li><li value="6">ж</li></ol><ul><li>c</li></ul>)");
}

TEST(WordGenerations, InWord6TheFontNamesTheCharacterSet)
{
    Bytes stream = word6Stream();
    const auto font = [](int characterSet) {
        return "\x07" + le(0, 3) + le(uint64_t(characterSet), 2) + "F" + le(0, 1);
    };
    // Each font takes 8 bytes, and the size in front counts its own two: 26.
    const Bytes fonts = le(2 + 3 * 8, 2) + font(0) + font(204) + font(238);
    put(stream, 768, "\xF8\r\xF8\r\xF8\r");
    const auto inFont = [](int number) { return "\3\x5D" + le(uint64_t(number), 2); };
    put(stream, 0xD0, le(stream.size(), 4) + le(fonts.size(), 4));
    stream += fonts;
    stream = padded(stream, 512);
    // The page of characters comes first and takes 512 bytes, so its bin table lies right behind
    // it.
    put(stream, 0xB8, le(stream.size() + 512, 4) + le(10, 4));
    const size_t page = stream.size() / 512;
    stream += propertyPage({{768, inFont(0)}, {770, inFont(1)}, {772, inFont(2)}}, 774, 1) + le(0, 8) + le(page, 2);
    const std::string shown = body(word6File(stream));
    for (const char* letter : {">ø<", ">ш<", ">ř<"})
        EXPECT_NE(shown.find(letter), shown.npos) << shown;
}

TEST(WordGenerations, Word6AfterAFastSave)
{
    // Three positions bound two pieces of two characters. The first lies at 900 and the second at
    // 800, so reading the file straight on would give the wrong order.
    const Bytes pieces = le(0, 4) + le(2, 4) + le(4, 4) + le(0, 2) + le(900, 6) + le(0, 2) + le(800, 6);
    Bytes stream = le(0xA699, 2) + le(104, 2); // with two-byte text
    put(stream, 10, le(4, 2));
    put(stream, 52, le(4, 4));
    put(stream, 352, le(1000, 4) + le(5 + pieces.size(), 4));
    put(stream, 800, twoByteText(u"語\r"));
    put(stream, 900, twoByteText(u"日本"));
    put(stream, 1000, "\2" + le(pieces.size(), 4) + pieces);
    EXPECT_EQ(body(word6File(stream)), "<p>日本語</p>");
}

TEST(WordFiles, AreRecognisedBySignatureAndSize)
{
    // The sizes lie on either side of each limit: 128, 384 and three blocks of 512. One byte more
    // than whole blocks is accepted too.
    const std::tuple<Bytes, size_t, bool> cases[] = {
        {kDosSignature, 127, false},      {kDosSignature, 128, true},        {"\x9B\xA5\x21", 383, false},
        {"\x9B\xA5\x21", 384, true},      {kCompoundSignature, 1024, false}, {kCompoundSignature, 1536, true},
        {kCompoundSignature, 1537, true}, {"{\\rtf1", 2048, false},
    };
    for (const auto& [signature, size, isWord] : cases)
        EXPECT_EQ(isWordBinary(streamOf(padded(signature, size))), isWord) << size;
}

TEST(WordFiles, TheLastBlockMayBeShortOrFollowedByAByte)
{
    const Bytes file = word97File();
    // The file ends with the depot of the small blocks, mostly zeros, so cutting them leaves a
    // last block that is not full.
    const Bytes short97 = file.substr(0, file.find_last_not_of('\0') + 1);
    ASSERT_NE(short97.size() % 512, 0u);
    EXPECT_EQ(exactBody(short97), exactBody(file));
    EXPECT_EQ(exactBody(file + "\n"), exactBody(file));
}

TEST(WordFiles, OtherProgramsWriteEarlierNumbersThanWord97)
{
    const Bytes file = word97File();
    EXPECT_EQ(exactBody(changed(file, kFirstStreamOffset + 2, le(191, 2))), exactBody(file));
}

TEST(WordFiles, TheNamesOfStreamsMayBeInCapitals)
{
    EXPECT_NE(body(compoundFile({{u"WORDDOCUMENT", word6Stream()}})), kRefused);
}

TEST(WordFiles, ARefusalSaysWhyAndLeavesNothingBehind)
{
    struct Case {
        Bytes file;
        const char* message;
        ImportResult result = ImportResult::Damaged;
    };
    const Bytes file = word97File();
    // Offsets into the Word 97 file rest on its layout: the first stream begins at block 2, and
    // the root is directory entry 0. Entry 4 of the depot continues the third block of that
    // stream, before the text, which starts in its fifth.
    const Case cases[] = {
        {changed(file, kFirstStreamOffset + 11, "\3"), "Encrypted documents", ImportResult::Protected},
        {changed(word2File(), 10, "\4"), "Word2: fast saved", ImportResult::UnsupportedVariant},
        {changed(macFile(), 10, "\x20"), "MacWord: fast saved", ImportResult::UnsupportedVariant},
        {changed(dosFile(), 117, "\2"), "autosave", ImportResult::UnsupportedVariant},
        {changed(dosFile(), 14, le(5, 4)), "Software (textblock) error"},
        {compoundFile({{u"Workbook", "x"}}), "Excel spreadsheet"},
        {compoundFile({{u"WordDocument", "x"}}), "too small to handle"},
        {changed(file, 48, le(kEndOfChain, 4)), "No Rootlist found"},
        {changed(file, kDepotOffset + 4, le(1, 4)), "The Big Block Depot is damaged"},     // the directory is a circle
        {changed(file, kDepotOffset + 16, le(9999, 4)), "The Big Block Depot is damaged"}, // before the text
        {changed(file, kDirectoryOffset + 76, le(4, 4)), "The Property Set Storage is damaged"},
        {changed(file, kFirstStreamOffset + 422, le(0xFFFFFFF0, 4)), "I can't find the text"},
    };
    // Read again after each refusal, it shows that no state of the failed import stays behind.
    const std::string sound = body(file);
    for (const Case& refused : cases) {
        const auto document = emptyDocument();
        testing::internal::CaptureStderr();
        EXPECT_EQ(importWordBook({streamOf(refused.file), *document, nullptr, false}), refused.result)
            << refused.message;
        const std::string messages = testing::internal::GetCapturedStderr();
        EXPECT_NE(messages.find(refused.message), messages.npos) << refused.message << ": " << messages;
        EXPECT_EQ(body(file), sound) << refused.message;
    }
}

TEST(WordFiles, ALinkOfTheDirectoryThatLeadsNowhereCostsNoText)
{
    // Data is entry 3 of the directory, and 68 is the field of its left link, which is otherwise
    // none.
    const size_t leftOfData = kDirectoryOffset + 3 * 128 + 68;
    EXPECT_EQ(exactBody(changed(word97File(), leftOfData, le(99, 4))), exactBody(word97File()));
}

TEST(WordFiles, LostFormattingCostsNoText)
{
    // The first 4096 bytes of the document are the blocks 2 to 9 and the pages 10 and 11, so the
    // chain breaks behind the text.
    const Bytes chainEndsBeforePages = changed(word97File(), kDepotOffset + 4 * 9, le(9999, 4));
    EXPECT_EQ(body(chainEndsBeforePages), "<p>text</p>");
    EXPECT_EQ(body(dosFile().substr(0, 131)), "<p>one</p>");
}

TEST(WordFiles, NoDamagedByteHarmsTheReaderOrTheNextBook)
{
    testing::internal::CaptureStderr();
    for (const Bytes& file : {dosFile(), macFile(), word2File(), word6File(), word97File()}) {
        const std::string sound = exactBody(file);
        // Starts at bytes that are not zero but overwrites the next one too, and at the last
        // offset makes the file one byte longer. The results do not count, only that each reading
        // returns and leaves the sound file readable as before.
        for (size_t offset = 0; offset < file.size(); ++offset)
            if (file[offset] != 0)
                exactBody(changed(file, offset, "\xFD\xFF"));
        EXPECT_EQ(exactBody(file), sound);
    }
    testing::internal::GetCapturedStderr();
}

} // namespace
