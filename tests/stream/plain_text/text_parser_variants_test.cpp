/*
 * Feeds in-memory byte strings to three text parsers and checks which of them accept the bytes and
 * what they make of them. Where a document is read, detectFormat comes first and parseDocument
 * follows on the same parser. The results are taken from the text an EventLog has gathered, so the
 * tests compare markup and not a document tree.
 */
#include "stream/plain_text/text_parser_variants.h"

#include <gtest/gtest.h>

#include "stream/stream_tools.h"
#include "support/event_log.h"
#include "support/texts.h"

namespace {

const std::string kStart = "\xEF\xBB\xBF# Lorivanter 3 - exported bookmarks\r\n# file name: moby.epub\r\n";

std::string para(const std::string& content)
{
    return "<p style=\"text-indent: 0em\">" + content + "</p>";
}

} // namespace

TEST(TextParserVariantsTest, ReadsExportedBookmarks)
{
    EventLog events;
    LVTextBookmarkParser parser(streamOf(kStart + "# file path: /books/\r\n# author: Melville\r\n# series: Sea\r\n\r\n"
                                                  "## 12.50% - comment\r\n<< Call me Ishmael.\r\n>> Who?\r\n\r\nend"),
                                &events);
    ASSERT_TRUE(parser.detectFormat());
    ASSERT_TRUE(parser.parseDocument());
    // The comparison starts at the book title; what the parser sends before it is not checked. The
    // input has no title line, hence No Title, and the series line leaves no trace here.
    EXPECT_EQ(events.text.substr(events.text.find("<book-title>")),
              "<book-title>[Bookmarks: Melville  moby.epub  ]</book-title></title-info></description><body><title>" +
                  para("[Lorivanter Bookmarks file]") + "</title>" + para("<strong>[file: ]</strong>[moby.epub]") +
                  para("<strong>[path: ]</strong>[/books/]") + para("<strong>[title: ]</strong>[No Title]") +
                  para("<strong>[author: ]</strong>[Melville]") + "<empty-line></empty-line/><section>" +
                  para("<strong>[12.50% - comment]</strong>[ ]") + para("<strong>[<< ]</strong>[Call me Ishmael.]") +
                  para("<strong>[>> ]</strong>[Who?]") + "<empty-line></empty-line/>" + para("[end]") +
                  "</section></body></FictionBook>");
}

TEST(TextParserVariantsTest, ReadsWhatOthersRefuseInItsEncoding)
{
    std::string text; // a greeting in cp1251, with a character that no text should hold
    for (int i = 0; i < 20; ++i)
        text += "\xCF\xF0\xE8\xE2\xE5\xF2, \xEA\xE0\xEA \xE4\xE5\xEB\xE0 \xF3 \xF2\xE5\xE1\xFF?\n\x01";
    EventLog events;
    LVTextRobustParser parser(streamOf(text), &events, false);
    ASSERT_TRUE(parser.detectFormat());
    ASSERT_TRUE(parser.parseDocument());
    // This literal is UTF-8, so it is found only if the bytes were decoded as cp1251, where CF is
    // П.
    EXPECT_NE(events.text.find("Привет, как дела у тебя?"), std::string::npos);
}

TEST(TextParserVariantsTest, LeavesOtherTextsAlone)
{
    for (const std::string& text :
         {kStart.substr(3), kStart.substr(0, 40), std::string("# file name: x\r\n"), std::string()})
        EXPECT_FALSE(LVTextBookmarkParser(streamOf(text), nullptr).detectFormat()) << text;
}

TEST(TextParserVariantsTest, OpensWhatIsNoTextAsALastResort)
{
    EventLog events;
    std::string bytes = "one\x01\xFF\ntwo";
    // Both parsers get the same bytes, each on a stream of its own: the first refuses them, the
    // second takes them.
    EXPECT_FALSE(LVTextParser(streamOf(bytes), &events, false).detectFormat());
    LVTextRobustParser parser(streamOf(bytes), &events, false);
    ASSERT_TRUE(parser.detectFormat());
    ASSERT_TRUE(parser.parseDocument());
    EXPECT_NE(events.text.find("[two]</p>"), std::string::npos);
}
