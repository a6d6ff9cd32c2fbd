/*
 * Drives the base class of the text parsers through a small reader that opens its protected parts.
 * Bytes pass through a decoder into a buffer of characters, from which lines are cut; the tests
 * follow them from the choice of the encoding to the last line. Detecting or selecting an encoding
 * is followed by rewind, so that reading starts again at the first byte with the new decoder. Many
 * texts are far longer than a block, because the hard cases lie where blocks meet.
 */
#include "stream/parser/text_file_base.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/docview_callback.h"
#include "core/text/string_convert.h"
#include "stream/stream_tools.h"
#include "support/texts.h"

namespace {

// Stands in for a real parser: it has no format of its own, and detection means finding an
// encoding.
class Reader : public LVTextFileBase {
public:
    explicit Reader(const std::string& bytes)
        : LVTextFileBase(LVMemoryStreamFor(bytes.data(), uint32_t(bytes.size()), true, OpenRead))
    {
    }
    Reader(const std::string& bytes, const Char32* encoding) : Reader(bytes)
    {
        // Skips detection, so a test can use texts too short for it or name the very decoder it
        // wants.
        selectEncoding(encoding);
        rewind();
    }

    bool detectFormat() override { return autodetectEncoding(false); }
    bool parseDocument() override { return true; }

    using LVFileParserBase::_firstPagesCountdown;
    using LVTextFileBase::ReadTextBytes;
    using LVTextFileBase::selectDeclaredEncoding;

    std::u32string readAll()
    {
        std::u32string text;
        // hasChar has to come before each access, since it is the only call in this loop that can
        // bring in more characters.
        while (hasChar())
            text += _chars[_charPos++];
        return text;
    }
};

// Stops at the first whole piece that reaches the size, so the result may be longer: three-byte
// pieces for a size of 4 give 6 bytes.
std::string repeated(const std::string& piece, size_t size)
{
    std::string text;
    while (text.size() < size)
        text += piece;
    return text;
}

} // namespace

TEST(TextFileBaseTest, DecidesTheEncodingAtTheFirstForeignLetter)
{
    // 6123 lines of 49 bytes are 300027 bytes of plain ASCII, which fit both encodings below. Only
    // the letters behind them can tell the two apart.
    const std::string ascii = repeated("She went to the window and looked at the street.\n", 300000);
    // The literals are broken before the 5, which would otherwise be read as one more hex digit of
    // the escape.
    const std::pair<const char*, const char32_t*> cases[] = {
        {"the caf\xE9, a coffee for \xA3"
         "5",
         U"the café, a coffee for £5"},
        {"the caf\xC3\xA9, a coffee for \xC2\xA3"
         "5",
         U"the café, a coffee for £5"},
    };
    for (const auto& [bytes, text] : cases) {
        Reader reader(ascii + bytes + "\n" + ascii);
        EXPECT_TRUE(reader.detectFormat());
        reader.rewind();
        // ASCII gives one character for each byte, so the number of bytes is also the index of the
        // first foreign part.
        EXPECT_EQ(reader.readAll().substr(ascii.size(), std::u32string_view(text).size()), text);
    }
}

TEST(TextFileBaseTest, EndsLinesAtEveryKindOfLineEnd)
{
    // "\r\n" and "\n\r" end one line each, while "\r\r" ends two and leaves an empty line between
    // "c" and "d". The end of the text counts as the end of the last line, so "d" gets the flag
    // too.
    Reader reader("a\r\nb\n\rc\r\rd", U"utf-8");
    for (const char* line : {"a", "b", "c", "", "d"}) {
        EXPECT_FALSE(reader.atEnd());
        uint32_t flags = 0;
        EXPECT_EQ(utf8(reader.readLine(2000, &flags)), line);
        EXPECT_EQ(flags, TEXT_LINE_ENDED);
    }
    EXPECT_TRUE(reader.atEnd());
}

TEST(TextFileBaseTest, TellsTheEndAfterALastLineFeedButNotAfterAPair)
{
    Reader lineFeed("a\n", U"utf-8");
    EXPECT_EQ(utf8(lineFeed.readLine(2000)), "a");
    EXPECT_TRUE(lineFeed.atEnd());

    Reader pair("a\r\n", U"utf-8");
    EXPECT_EQ(utf8(pair.readLine(2000)), "a");
    // The pair leaves one more empty line to read, unlike the single line feed above. Code that
    // loops until atEnd meets this line.
    EXPECT_FALSE(pair.atEnd());
    EXPECT_EQ(utf8(pair.readLine(2000)), "");
    EXPECT_TRUE(pair.atEnd());
}

TEST(TextFileBaseTest, CutsLongLinesBehindABlank)
{
    std::string line = repeated("word ", 10000);
    Reader reader(line + "\nnext", U"utf-8");
    std::string joined;
    uint32_t flags = 0;
    // Flags of 0 mean that the line goes on in the next piece.
    while (flags == 0) {
        String32 piece = reader.readLine(2001, &flags);
        if (flags == 0) {
            // The limit of 2001 falls on the first letter of the 401st word. The cut waits for the
            // blank behind that word: 401 * 5 = 2005. Four such pieces leave 1980 characters,
            // which come with the end of the line.
            EXPECT_EQ(piece.length(), 2005);
            EXPECT_EQ(piece.lastChar(), U' ');
        }
        joined += utf8(piece);
    }
    EXPECT_EQ(joined, line);
    EXPECT_EQ(utf8(reader.readLine(2001)), "next");
}

TEST(TextFileBaseTest, CutsTextWithoutBlanksButNoCharacter)
{
    const std::string accented = "e\xCC\x81"; // a letter and its accent
    // The "x" in front puts the accents at even indexes, so a cut after exactly 2000 characters
    // would begin the next piece with an accent.
    Reader reader("x" + repeated(accented, 300000), U"utf-8");
    int length = 0;
    while (!reader.atEnd()) {
        String32 piece = reader.readLine(2000);
        // Without a blank a piece may run past the limit of 2000, but not beyond twice that.
        EXPECT_LE(piece.length(), 4000);
        EXPECT_NE(piece[0], 0x301u);
        length += piece.length();
    }
    // 300000 bytes are 100000 pairs of two characters, and the "x" makes one more.
    EXPECT_EQ(length, 200001);
}

TEST(TextFileBaseTest, FindsHeadingMarksOnlyForWhoeverTakesTheFlags)
{
    // A line made of one kind of mark, with or without blanks, becomes "* * *"; mixed marks or
    // other letters leave it alone. The control characters count only as a pair around some text,
    // and are then taken away.
    struct {
        const char* line;
        const char* read;
        bool isHeading;
    } cases[] = {
        {"   ---- ", "* * *", true},   {"*", "* * *", true},    {"= = =", "* * *", true}, {"--a", "--a", false},
        {"-*-", "-*-", false},         {"   ", "   ", false},   {"", "", false},          {" \x14One\x15", "One", true},
        {"\x14One", "\x14One", false}, {"\x14", "\x14", false},
    };
    for (const auto& c : cases) {
        uint32_t flags = 0;
        EXPECT_EQ(utf8(Reader(c.line, U"utf-8").readLine(2000, &flags)), c.read);
        EXPECT_EQ(flags, TEXT_LINE_ENDED | (c.isHeading ? TEXT_LINE_HEADING : 0u)) << c.line;
        // Without the flags the caller couldn't be told about a heading, so the line comes back
        // unchanged. A new reader is needed because the first has used up its line.
        EXPECT_EQ(utf8(Reader(c.line, U"utf-8").readLine(2000)), c.line);
    }
}

// Blocks end inside characters, and the last bytes of a text come in a block of their own.
TEST(TextFileBaseTest, LosesNothingWhereBlocksMeet)
{
    struct {
        const Char32* encoding;
        std::string character;
        Char32 expected;
    } cases[] = {
        {U"utf-8", "\xE6\xBC\xA2", 0x6F22},
        {U"utf-8", "\xF0\x9F\x98\x80", 0x1F600},
        {U"utf-16le", {"\x3D\xD8\x00\xDE", 4}, 0x1F600},
        {U"gbk", "\x9D\x68", 0x6F22},
        {U"euc-jp", "\xB4\xC1", 0x6F22},
    };
    for (const auto& c : cases) {
        for (size_t block : {4096, 8192, 16384}) {
            // Sizes on both sides of the border let it fall on different bytes of a character. For
            // three-byte characters and a block of 4096 the texts have 4092, 4095, 4098, 4101 and
            // 4104 bytes, plus the one in front.
            for (size_t size = block - 4; size <= block + 8; ++size) {
                std::string text = repeated(c.character, size);
                // One byte in front moves the characters across the borders of the blocks.
                std::string first = c.encoding == std::u32string_view(U"utf-16le") ? std::string("a\0", 2) : "a";
                std::u32string expected = U'a' + std::u32string(text.size() / c.character.size(), c.expected);
                // The comparison stands inside EXPECT_TRUE, so a failure prints the encoding and
                // the size and not two texts of thousands of characters.
                EXPECT_TRUE(Reader(first + text, c.encoding).readAll() == expected)
                    << utf8(c.encoding) << " " << text.size();
            }
        }
    }
}

// The incomplete bytes vanish without a replacement character, even if they are the whole text.
TEST(TextFileBaseTest, DropsACharacterCutOffByTheEndOfTheText)
{
    EXPECT_EQ(Reader("text\xE6\xBC", U"utf-8").readAll(), U"text");
    EXPECT_EQ(Reader("text\x9D", U"gbk").readAll(), U"text");
    EXPECT_EQ(Reader(std::string("a\0b", 3), U"utf-16le").readAll(), U"a");
    EXPECT_EQ(Reader("\xE6", U"utf-8").readAll(), U"");
}

TEST(TextFileBaseTest, SkipsTheByteOrderMarkOfADetectedText)
{
    std::string utf16 = "\xFF\xFE";
    for (char c : std::string("Call me Ishmael."))
        utf16 += {c, '\0'};
    Reader reader(utf16);
    ASSERT_TRUE(reader.detectFormat());
    reader.rewind();
    EXPECT_EQ(reader.encodingName(), "utf-16le");
    // The line begins with the 'C', so the mark has chosen the decoder without becoming a
    // character of the text.
    EXPECT_EQ(utf8(reader.readLine(2000)), "Call me Ishmael.");
}

TEST(TextFileBaseTest, DetectsNothingInAFewBytes)
{
    // Fifteen bytes are too few and sixteen are enough, even for plain ASCII.
    EXPECT_FALSE(Reader("fifteen bytes..").autodetectEncoding(false));
    EXPECT_TRUE(Reader("sixteen bytes...").autodetectEncoding(false));
    EXPECT_TRUE(
        Reader("\xD0\xEE\xF1\xF1\xE8\xFF, \xEE\xE4\xE8\xED\xED\xE0\xE4\xF6\xE0\xF2\xFC").autodetectEncoding(true));
}

TEST(TextFileBaseTest, KeepsItsDecoderForAnUnknownName)
{
    Reader reader("\xD0\xC8", U"windows-1251");
    // An unknown name changes neither the decoder nor the name that is reported, so the two bytes
    // are still read as Russian.
    reader.selectEncoding(U"klingon");
    reader.rewind();
    EXPECT_EQ(reader.readAll(), U"РИ");
    EXPECT_EQ(reader.encodingName(), "windows-1251");
}

// Converted texts often keep the declaration of their former encoding.
TEST(TextFileBaseTest, BelievesADeclarationOnlyWhereItCanBeTrue)
{
    // ASCII agrees with any code page, so there the declaration wins. It loses if its name is
    // unknown, if it asks for UTF-16 in a text of single bytes, or if a byte order mark or valid
    // UTF-8 speaks against it. The Russian bytes are no valid UTF-8, but could be koi8-r, so that
    // name replaces the detected cp1251.
    struct {
        std::string bytes;
        const Char32* declared;
        const char* inUse;
    } cases[] = {
        {"Plain ASCII so far.", U"windows-1251", "windows-1251"},
        {"Plain ASCII so far.", U"utf-16", "utf-8"},
        {"Plain ASCII so far.", U"klingon", "utf-8"},
        {{"\xFF\xFEp\0l\0a\0i\0n\0 \0t\0e\0x\0t\0", 22}, U"windows-1251", "utf-16le"},
        {"\xEF\xBB\xBFPlain ASCII so far.", U"windows-1251", "utf-8"},
        {"A caf\xC3\xA9 and a restaurant.", U"windows-1251", "utf-8"},
        {"\xD0\xEE\xF1\xF1\xE8\xFF, \xEE\xE4\xE8\xED\xED\xE0\xE4\xF6\xE0\xF2\xFC", U"utf-8", "cp1251"},
        {"\xD0\xEE\xF1\xF1\xE8\xFF, \xEE\xE4\xE8\xED\xED\xE0\xE4\xF6\xE0\xF2\xFC", U"koi8-r", "koi8-r"},
    };
    for (const auto& c : cases) {
        Reader reader(c.bytes);
        EXPECT_TRUE(reader.autodetectEncoding(false));
        reader.rewind();
        // Detection has to come first, as the declaration is weighed against its result.
        reader.selectDeclaredEncoding(c.declared);
        EXPECT_EQ(utf8(reader.encodingName()), c.inUse) << c.bytes;
    }
}

TEST(TextFileBaseTest, ReadsTheStartOfATextAheadOfItsLines)
{
    std::string text = repeated("abcdefghi\n", 40000);
    Reader reader(text, U"utf-8");
    std::vector<Char32> start(16383);
    // The room for characters is one less than the bytes asked for, so the count stops at 16383.
    // Lines have ten characters, which puts an 'a' at 16380.
    EXPECT_EQ(reader.ReadTextBytes(0, 16384, start.data(), int(start.size())), 16383);
    EXPECT_EQ(start[16380], U'a');
    // Reading ahead must not cost the lines anything: after rewind the first one is complete.
    reader.rewind();
    EXPECT_EQ(utf8(reader.readLine(2000)), "abcdefghi");

    Reader shortText("abc", U"utf-8");
    EXPECT_EQ(shortText.ReadTextBytes(0, 16384, start.data(), int(start.size())), 3);
}

TEST(TextFileBaseTest, TellsOnceThatTheFirstPagesAreThereInALongText)
{
    struct Listener : LVDocViewCallback {
        int firstPages = 0;
        void OnLoadFileFirstPagesReady() override { ++firstPages; }
    };
    // 1000 bytes are only 200 lines, so the loop also reads past their end, and no message comes.
    // The long text has 20000 lines and must give exactly one message, though the loop goes on
    // long after the countdown of 100.
    for (size_t size : {1000, 100000}) {
        Listener listener;
        Reader reader(repeated("line\n", size), U"utf-8");
        reader.setProgressListener(&listener);
        reader._firstPagesCountdown = 100;
        for (int line = 0; line < 300; ++line) {
            reader.readLine(2000);
            reader.reportProgress();
        }
        EXPECT_EQ(listener.firstPages, size == 1000 ? 0 : 1);
    }
}
