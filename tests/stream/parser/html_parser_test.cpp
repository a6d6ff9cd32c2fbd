/*
 * Feeds short HTML texts to the parser and compares the events it sends, written down by a log as
 * one string with texts in brackets. Recognising the format is tried apart from parsing: it looks
 * at the content, the stream's name and the length, and finds the encoding on the way. A parser
 * reads one stream, so each case makes a new one.
 */
#include "stream/parser/html_parser.h"

#include <gtest/gtest.h>

#include <string>

#include "stream/stream_tools.h"
#include "support/event_log.h"
#include "support/texts.h"

TEST(HtmlParserTest, TellsNamesInLowerCase)
{
    EventLog log;
    LVHTMLParser(streamOf("<P Class=Big XML:Lang='EN'>Text<BR></P>"), &log).parseDocument();
    EXPECT_EQ(log.text, "<p class=\"Big\" xml:lang=\"EN\">[Text]<br></p>");
}

// Inside a style element the comment marks don't hide the text; each leaves a blank in its place.
// Elsewhere a comment disappears with its content.
TEST(HtmlParserTest, ReadsStylesHiddenInAComment)
{
    EventLog log;
    LVHTMLParser(streamOf("<style><!--p>b{margin:0}--></STYLE><!--hidden--><b>a</b>"), &log).parseDocument();
    EXPECT_EQ(log.text, "<style>[ p>b{margin:0} ]</style><b>[a]</b>");
}

TEST(HtmlParserTest, TellsTheWordsBeforeTheFirstTagOfAText)
{
    // A '<' with a blank behind it is text. A header or a byte order mark in front of the first
    // tag is left out, but real text there is kept.
    const std::pair<const char*, const char*> cases[] = {
        {"1 < 2.<br>Second", "[1 < 2.]<br>[Second]"},
        {"First<!-- hidden --> words", "[First][ words]"},
        {"Content-Type: text/html\n\n<HTML><p>First", "<html><p>[First]"},
        {"\xEF\xBB\xBF\n<!DOCTYPE html><p>First", "<p>[First]"},
    };
    for (const auto& [text, events] : cases) {
        EventLog log;
        LVHTMLParser parser(streamOf(text), &log);
        // No detection runs in this test, so the encoding is set by hand.
        parser.selectEncoding(U"utf-8");
        parser.parseDocument();
        EXPECT_EQ(log.text, events) << text;
    }
}

TEST(HtmlParserTest, RecognisesHtml)
{
    // Lifts the short samples above the least length that detection asks for; the 21 bytes at the
    // end of the test stay below it.
    const std::string filler(31, ' ');
    // An html tag or document type is enough whatever the name is. Other known tags need a name
    // ending in .htm or .html, in any case, and that name alone proves nothing. For a document
    // type its own name counts, not a path that it mentions.
    struct {
        const char* start;
        const Char32* name;
        bool isHtml;
    } cases[] = {
        {"text before <HTML><Body>", U"book", true},
        {"<!DOCTYPE HTML PUBLIC>", U"book", true},
        {"<!DOCTYPE book SYSTEM 'books/about.html'>", U"book", false},
        {"<div><p>Hi</p></div>", U"/books/Page.HTML", true},
        {"<div><p>Hi</p></div>", U"/books/page.txt", false},
        {"<h1>Hi</h1>", U"page.htm", true},
        {"a text that would have no bullet", U"page.html", false},
        {"a<b a < b <name@host> <http://host/>", U"page.html", false},
    };
    EventLog log;
    for (const auto& c : cases)
        EXPECT_EQ(LVHTMLParser(streamOf(c.start + filler, c.name), &log).detectFormat(), c.isHtml) << c.start;
    EXPECT_FALSE(LVHTMLParser(streamOf("<html><body>too short"), &log).detectFormat());
}

TEST(HtmlParserTest, ReadsTheEncodingOfAMetaElement)
{
    // Order, quotes and case of the attributes don't matter, and a meta element without an
    // encoding neither ends the search nor replaces what was found.
    struct {
        const char* meta;
        const char* encoding;
    } cases[] = {
        {"<meta http-equiv=\"Content-Type\" content=\"text/html; charset=KOI8-R\">", "koi8-r"},
        {"<meta content='text/html;charset=koi8-r' http-equiv=Content-Type>", "koi8-r"},
        {"<meta name=viewport content=x><META CharSet = 'windows-1251'>", "windows-1251"},
        {"<meta charset=\"koi8-r\"><meta http-equiv=\"refresh\" content=\"1\">", "koi8-r"},
    };
    EventLog log;
    for (const auto& c : cases) {
        LVHTMLParser parser(streamOf(std::string("<html><head>") + c.meta + "</head><body>text"), &log);
        EXPECT_TRUE(parser.detectFormat());
        EXPECT_EQ(string32ToUtf8(parser.encodingName()), c.encoding) << c.meta;
    }

    // Text that was just read byte by byte can't be UTF-16, so the declaration must not spoil the
    // parsing.
    LVHTMLParser parser(streamOf("<html><head><meta charset=utf-16></head><body>text"), &log);
    EXPECT_TRUE(parser.detectFormat());
    parser.parseDocument();
    EXPECT_NE(log.text.find("<body>[text]"), std::string::npos);
}
