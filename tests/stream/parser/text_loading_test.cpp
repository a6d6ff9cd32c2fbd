/*
 * Loads whole texts from streams and files into one string, with the encoding found on the way.
 * Most tests go through a helper that wraps bytes in a memory stream and gives the result as
 * UTF-8. The result keeps the lines, joined by single line feeds, but not the byte order mark or
 * the last line end.
 */
#include "stream/parser/text_loading.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "core/text/string_convert.h"
#include "stream/stream_tools.h"
#include "support/faulty_device.h"
#include "support/shared_files.h"
#include "support/temporary_directory.h"

namespace {

// The same sentence in both constants. The second has no mark or declaration, so its bytes alone
// must give the encoding away.
constexpr char kRussian[] = "Все счастливые семьи похожи друг на друга";
constexpr char kRussianInCp1251[] = "\xC2\xF1\xE5 \xF1\xF7\xE0\xF1\xF2\xEB\xE8\xE2\xFB\xE5 \xF1\xE5\xEC\xFC\xE8 "
                                    "\xEF\xEE\xF5\xEE\xE6\xE8 \xE4\xF0\xF3\xE3 \xED\xE0 \xE4\xF0\xF3\xE3\xE0";

std::string load(const std::string& bytes)
{
    return string32ToUtf8(loadStreamText(LVMemoryStreamFor(bytes.data(), uint32_t(bytes.size()), true, OpenRead)))
        .data();
}

} // namespace

TEST(TextLoadingTest, JoinsLinesWithLineFeeds)
{
    EXPECT_EQ(load("a\r\n\r\nb"), "a\n\nb");
    // Empty lines at the start are left out, those between other lines are kept.
    EXPECT_EQ(load("\n\na\n\nb\n"), "a\n\nb");
    EXPECT_EQ(load("a\r\n"), "a");
    EXPECT_EQ(load("a"), "a");
    EXPECT_EQ(load(""), "");
}

TEST(TextLoadingTest, LeavesStylesheetsAsTheyAre)
{
    // A line with nothing but "*" is a heading mark to a reader that asks for flags; in a
    // stylesheet it has to stay as it is.
    EXPECT_EQ(load("\xEF\xBB\xBFp { margin: 0 }\n*\n{ color: red }"), "p { margin: 0 }\n*\n{ color: red }");
    // With its mark this text has 14 bytes, fewer than detection asks for, and must be loaded all
    // the same.
    EXPECT_EQ(load("\xEF\xBB\xBFp{margin:0}"), "p{margin:0}");

    std::string longLine = "q::before { content: \"";
    // Makes 80000 characters in one line, half with blanks and half without. Such a line is read
    // in pieces cut in two different ways, and no line feed may appear where they are joined.
    for (int i = 0; i < 20000; ++i)
        longLine += i < 10000 ? "a b " : "abcd";
    longLine += "\" }\nq { margin: 0 }";
    EXPECT_TRUE(load(longLine) == longLine);
}

TEST(TextLoadingTest, ReadsRussianInItsOldEncoding)
{
    EXPECT_EQ(load(kRussianInCp1251), kRussian);
}

TEST(TextLoadingTest, ReadsABookFromFourEncodings)
{
    SKIP_WITHOUT_SHARED_FILES();
    for (std::string encoding : {"utf16le", "cp1251", "cp866", "koi8r"}) {
        std::string path = sharedFile("books/txt/formatting-ru." + encoding + ".txt");
        String32 text = loadFileText(utf8ToString32(path.data()));
        EXPECT_GE(text.findChars(U"Чистая реклама в классическом стиле"), 0) << encoding;
    }
}

TEST(TextLoadingTest, GivesNothingForAMissingFile)
{
    TemporaryDirectory folder;
    std::ofstream(folder.file("style.css")) << "p { margin: 0 }\n";
    EXPECT_EQ(loadFileText(utf8ToString32(folder.file("style.css").data())), "p { margin: 0 }");
    // A missing file and a null stream both give an empty string, so a caller can't tell them from
    // an empty text.
    EXPECT_TRUE(loadFileText(utf8ToString32(folder.file("missing.css").data())).isEmpty());
    EXPECT_TRUE(loadStreamText(nullptr).isEmpty());
}

// A stream may give less than it was asked for: the encoding is told from all of the text, not from its first piece.
TEST(TextLoadingTest, ReadsFromAStreamThatGivesLittleAtATime)
{
    class SmallPieces : public FaultyDevice {
    public:
        using FaultyDevice::FaultyDevice;
        StreamStatus ReadData(void* target, uint32_t count, uint32_t* countRead) override
        {
            // Five bytes at most for each call, while the text has 41. The loader has to go on
            // reading after a short answer and not take it for the end.
            return FaultyDevice::ReadData(target, std::min(count, 5u), countRead);
        }
    };
    const LVStreamRef stream(new SmallPieces(kRussianInCp1251));
    EXPECT_STREQ(string32ToUtf8(loadStreamText(stream)).data(), kRussian);
}
