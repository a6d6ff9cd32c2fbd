/*
 * Runs documents through the XML parser and compares the events it reports, most of them written
 * down by a log as one string with texts in brackets. Besides well-formed markup the tests cover
 * broken markup, the places where buffers end or long texts are cut, the flags a callback can set,
 * and input built to be slow. Format and encoding are detected by a separate call, which comes
 * before parsing where a test needs it.
 */
#include "stream/parser/xml_parser.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "stream/stream_tools.h"
#include "support/event_log.h"
#include "support/texts.h"

namespace {

// The last two arguments allow XHTML and don't insist on FictionBook. Parsing has to succeed for
// any input given here, so broken markup shows in the events and not in the result.
std::string parse(const std::string& bytes, uint32_t flags = 0)
{
    EventLog log(flags);
    LVXMLParser parser(streamOf(bytes), &log, true, false);
    EXPECT_TRUE(parser.parseDocument());
    return log.text;
}

std::string repeated(const std::string& piece, size_t count)
{
    std::string text;
    while (count-- > 0)
        text += piece;
    return text;
}

// Keeps the length of each piece beside the joined text, so a test can see where the cuts were and
// that nothing was lost between them.
class PieceLengths : public LVXMLParserCallback {
public:
    void OnTextData(const Char32* characters, int length, uint32_t) override
    {
        lengths.push_back(length);
        text += String32(characters, length);
    }

    std::vector<int> lengths;
    String32 text;
};

} // namespace

TEST(XmlParserTest, TellsMarkupAndTextInOrder)
{
    // Text before the first tag is dropped. An empty element is closed under its name with the
    // slash, but an unquoted value swallows it: e=f/ gives "f/" and no closing event. An attribute
    // whose name begins with '@' is left out, yet a '>' inside its quotes doesn't end the tag.
    // Values are trimmed at both ends and keep their inner blanks. CDATA and scripts are passed on
    // without decoding.
    struct {
        const char* document;
        const char* events;
    } cases[] = {
        {"before<p\tclass=\"x\">a</p>", "<p class=\"x\">[a]</p>"},
        {"<?xml version=\"1.0\" encoding='utf-8'?><a/>", "<?xml version=\"1.0\" encoding=\"utf-8\"></?xml/><a></a/>"},
        {"<l:a l:href = \"#n1\" b c=d e=f/>", "<l:a l:href=\"#n1\" b=\"\" c=\"d\" e=\"f/\">"},
        {"<a t=\" &lt;b&gt; \tc  d \"/>", "<a t=\"<b> \tc  d\"></a/>"},
        {"<a t=\"File > Save\" h='#x'>", "<a t=\"File > Save\" h=\"#x\">"},
        {"<a @t=\"b > c\" h='#x'>", "<a h=\"#x\">"},
        {"<p>if x < 3 but y > 4 <\n<b>", "<p>[if x < 3 but y > 4 < ]<b>"},
        {"1 < 2 <p>a</p>", "<p>[a]</p>"},
        {"<a><!-- a -- <b> -->text</a ignored>", "<a>[text]</a>"},
        {"<a><!-->b<!--->c<!----->d<!-- > --!>e<!----></a>", "<a>[b][c][d][e]</a>"},
        {"<!DOCTYPE html><a/>", "<a></a/>"},
        {"<!DOCTYPE a [\n<!ENTITY b \"c\">\n<!ENTITY d \"e\"> ]><a/>", "<a></a/>"},
        {"<!DOCTYPE a [<!-- <b> --> <!ENTITY d \"e\">]><a/>", "<a></a/>"},
        {"<a><![CDATA[a &amp; b < c]]]>d</a>", "<a>[a &amp; b < c]][d]</a>"},
        {"<script>if (a<b) x('</s');</SCRIPT>", "<script>[if (a<b) x('</s');]</SCRIPT>"},
        {"<a><![CDATA[cut off", "<a>[cut off]"},
        {"<a>text\n</a>\n  ", "<a>[text ]</a>"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(parse(c.document), c.events);
        // The same wherever the parser's buffers happen to end.
        const std::string events = parse(std::string("<!>") + c.document);
        // The exclamation marks make a declaration of 4018 to 4107 bytes, which moves the document
        // over byte 4096 one step at a time. The events to match come from the same document
        // behind the shortest such declaration, so that only the length differs.
        for (size_t size = 4096 - 80; size < 4096 + 10; ++size)
            EXPECT_EQ(parse("<" + std::string(size, '!') + ">" + c.document), events) << size;
    }
}

TEST(XmlParserTest, GoesOnBehindBrokenMarkup)
{
    // A value without its closing quote ends at the '>', even if more quotes follow in the text.
    // Stray quotes and words behind a value are skipped, and a new '<' ends a tag left open. At
    // the end of the document an unfinished closing tag still counts, a lone '<' is text, and an
    // unfinished comment is dropped.
    struct {
        const char* document;
        const char* events;
    } cases[] = {
        {"<p class=\"a\"\">text</p>", "<p class=\"a\">[text]</p>"},
        {"<p class=a\"\" \"\"/>text", "<p class=\"a\"\"\"></p/>[text]"},
        {"<p @x=\"1 2\" t=\"say \"yes\" now\" class=\"a\">", "<p t=\"say\" class=\"a\">"},
        {"<p class=\"a\" <b>text</b>", "<p class=\"a\"><b>[text]</b>"},
        {"<p class=\"a>text</p>", "<p class=\"a\">[text]</p>"},
        {"<p class=\"a>text</p><p class=\"b\">", "<p class=\"a\">[text]</p><p class=\"b\">"},
        {"<p class=\"a>the \"Beagle\"</p>", "<p class=\"a\">[the \"Beagle\"]</p>"},
        {"<p>a <3 b>c</q>", "<p>[a <3 b>c]</q>"},
        {"<p>a</p><", "<p>[a]</p>[<]"},
        {"<p>a</p", "<p>[a]</p>"},
        {"<p>a<!-- b", "<p>[a]"},
        {"no tag at all", ""},
        {"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(parse(c.document), c.events) << c.document;
}

TEST(XmlParserTest, SendsLongTextsInPieces)
{
    const std::string words = repeated("word ", 4000);
    const std::string letters = repeated("x", 20000);
    for (const std::string& text : {words, letters}) {
        PieceLengths pieces;
        LVXMLParser(streamOf("<p>" + text + "</p>"), &pieces, true, false).parseDocument();
        EXPECT_TRUE(pieces.text == String32(text.c_str()));
        EXPECT_EQ(pieces.lengths.size(), 3u);
        // A piece holds at most 8192 characters. Text with blanks is cut behind the last blank
        // that fits, 1638 * 5 = 8190, and text without them at the limit. Both samples have 20000
        // characters and so make three pieces.
        EXPECT_EQ(pieces.lengths[0], text == words ? 8190 : 8192);
    }
}

TEST(XmlParserTest, KeepsNoEndlessAttribute)
{
    constexpr size_t kLimit = 8 * 1024 * 1024;
    // The value is 100000 characters longer than 8 MiB. The parser must stop collecting near that
    // limit, yet still find the end of the tag and report the text behind it.
    const std::string events = parse("<a b='" + std::string(kLimit + 100000, 'x') + "'>y</a>");
    EXPECT_LT(events.size(), kLimit + 100);
    EXPECT_NE(events.find('y'), std::string::npos);
}

TEST(XmlParserTest, NeverCutsAReference)
{
    // Moves the references over the border at 8192. For lengths of 8182 to 8184 it falls inside
    // "&eacute;", for 8186 to 8191 inside "&#1078;". Cut there, neither half could be decoded.
    for (size_t length = 8192 - 10; length <= 8192; ++length) {
        PieceLengths pieces;
        LVXMLParser(streamOf("<p>" + repeated("x", length) + "&#1078;&eacute;yy</p>"), &pieces, true, false)
            .parseDocument();
        EXPECT_EQ(pieces.text.substr(int(length)), String32(U"жéyy")) << length;
    }
}

TEST(XmlParserTest, SplitsPreformattedTextAtIndentedLines)
{
    // An indented line starts a new piece and keeps one blank of its indentation; a line without
    // any is joined to the one before. With TF_PRE alone, below, the text stays in one piece with
    // its line feed.
    EXPECT_EQ(parse("<pre>One\nline.\r\n  Two\n\n\tThree</pre>", TF_PRE | TF_TRIM | TF_PRE_PARA_SPLIT),
              "<pre>[One line.][ Two][ Three]</pre>");
    EXPECT_EQ(parse("<pre>a\r\n\tb</pre>", TF_PRE), "<pre>[a\n       b]</pre>");
}

TEST(XmlParserTest, LeavesOutIndentationWhenAsked)
{
    const char* const document = "<a>\n  <b> x </b>\n  <c/>\n  y</a>";
    EXPECT_EQ(parse(document), "<a>[ ]<b>[ x ]</b>[ ]<c></c/>[ y]</a>");
    // The flag removes only texts that are nothing but white space. A blank beside real text, as
    // before the "y", stays.
    EXPECT_EQ(parse(document, TF_NO_INDENTATION), "<a><b>[ x ]</b><c></c/>[ y]</a>");
}

TEST(XmlParserTest, NoByteEndsAText)
{
    // The length is given because the literal would otherwise end at its zero byte. The parser
    // must not take that byte for the end either, and reports a replacement character.
    EXPECT_EQ(parse(std::string("<a>one \0 two</a>", 16)), "<a>[one \uFFFD two]</a>");
}

TEST(XmlParserTest, StopsWhenAsked)
{
    struct Stopper : EventLog {
        void OnTagBody() override
        {
            // The log comes first, so the event that stops the parser is still written down.
            // Nothing follows it, not even closing tags, and the stop counts as success.
            EventLog::OnTagBody();
            _parser->requestStop();
        }
    } log;
    EXPECT_TRUE(LVXMLParser(streamOf("<a><b>text</b></a>"), &log, true, false).parseDocument());
    EXPECT_EQ(log.text, "<a>");
}

TEST(XmlParserTest, RecognisesXml)
{
    const std::string filler(31, ' ');
    // A declaration or an xmlns attribute in the first tag marks XML, and only a byte order mark
    // and white space may stand before it. With fb2Only nothing but a FictionBook counts, with or
    // without a declaration, and an html element needs allowXhtml.
    struct {
        const char* start;
        bool allowXhtml, fb2Only, isXml;
    } cases[] = {
        {"<?xml version=\"1.0\"?><a>", true, false, true},
        {"<?xml version=\"1.0\"?><a>", true, true, false},
        {"<?xml version=\"1.0\"?><FictionBook>", false, true, true},
        {"<FictionBook>", false, true, true},
        {"<html xmlns=\"http://www.w3.org/1999/xhtml\">", true, false, true},
        {"<html xmlns=\"http://www.w3.org/1999/xhtml\">", false, false, false},
        {"\xEF\xBB\xBF\r\n<a xmlns=\"urn:a\">", true, false, true},
        {"text <a xmlns=\"urn:a\">", true, false, false},
        {"<a>", true, false, false},
    };
    EventLog log;
    for (const auto& c : cases) {
        LVXMLParser parser(streamOf(c.start + filler), &log, c.allowXhtml, c.fb2Only);
        EXPECT_EQ(parser.detectFormat(), c.isXml) << c.start;
    }
    // These 30 bytes are too few in spite of the declaration; the filler keeps the other samples
    // above the limit.
    EXPECT_FALSE(LVXMLParser(streamOf("<?xml version=\"1.0\"?><a>123456"), &log, true, false).detectFormat());
}

TEST(XmlParserTest, ReadsTheDeclaredEncoding)
{
    struct Receiver : EventLog {
        void OnEncodingDetected(const Char32* name, const Char32* byteTable) override
        {
            encoding = name;
            isCodePage = byteTable != nullptr;
        }
        String32 encoding;
        bool isCodePage = false;
    } receiver;
    const std::string text = "\xCF\xF0\xE8\xE2\xE5\xF2"; // in cp1251; cp866 has other letters there
    // The three forms differ in quotes and blanks around the equals sign. The last puts the
    // encoding behind 300 blanks, so looking at a short start of the document isn't enough.
    const std::string declarations[] = {"encoding=\"windows-1251\"", "encoding = 'windows-1251'",
                                        std::string(300, ' ') + "encoding='windows-1251'"};
    for (const std::string& declared : declarations) {
        LVXMLParser parser(streamOf("<?xml version='1.0' " + declared + "?><a>" + text + "</a>"), &receiver, true,
                           false);
        ASSERT_TRUE(parser.detectFormat());
        // The callback has the name as soon as detection is over, before any parsing.
        EXPECT_EQ(receiver.encoding, "windows-1251") << declared;
        parser.parseDocument();
        EXPECT_TRUE(receiver.isCodePage);
        EXPECT_NE(receiver.text.find("[Привет]"), std::string::npos);
        // Cleared so that no declaration can pass on what the one before it left behind.
        receiver = {};
    }
}

TEST(XmlParserTest, IgnoresADeclarationThatUtf16Disproves)
{
    std::string utf16 = "\xFF\xFE";
    // The declaration could only be read because the bytes are UTF-16, so its claim to be
    // windows-1251 can't be true. Following it would break the text.
    for (char c : std::string("<?xml version=\"1.0\" encoding=\"windows-1251\"?><a>text</a>"))
        utf16 += {c, '\0'};
    EventLog log;
    LVXMLParser parser(streamOf(utf16), &log, true, false);
    ASSERT_TRUE(parser.detectFormat());
    parser.parseDocument();
    EXPECT_NE(log.text.find("<a>[text]</a>"), std::string::npos);
}

// Each of these would take minutes if any part of the parser went over the same text again and again.
TEST(XmlParserTest, TakesWildInputInProportionToItsLength)
{
    // Most of these open something and leave it unfinished, such as a quote, a comment, CDATA or a
    // reference. A parser that searched to the end of the document for each missing end would need
    // time in the square of the length.
    const char* pieces[] = {"<",       "<a ",    "<a b=\"",   "<a \"",      "&",           "&a",     "&#1",
                            "<!--",    "<!-- -", "<![CDATA[", "<![CDATA[]", "<script><",   "]]",     "<![",
                            "<!a [<!", "\n ",    "<a>&lt ",   "a:",         "</",          "<?xml ", "\t",
                            "<!a [ ",  "a&amp",  "<a/",       "<a =",       "<pre>\r\n\t "};
    for (const char* piece : pieces) {
        for (uint32_t flags : {0u, uint32_t(TF_PRE), uint32_t(TF_PRE | TF_TRIM | TF_PRE_PARA_SPLIT)}) {
            struct Receiver : LVXMLParserCallback {
                // Passes on the flags and records nothing, so the time is spent in the parser
                // itself.
                uint32_t getCallbackFlags() const override { return flags; }
                uint32_t flags;
            } receiver;
            receiver.flags = flags;
            // Each document has about 200000 bytes however long its piece is: "<" is repeated
            // 200000 times, "<![CDATA[]" 20000 times.
            const std::string document = "<a>" + repeated(piece, 200000 / std::char_traits<char>::length(piece));
            EXPECT_TRUE(LVXMLParser(streamOf(document), &receiver, true, false).parseDocument());
        }
    }
    // Zero bytes have a path of their own, as each is replaced, so a long run of them is tried as
    // well.
    parse("<a>" + std::string(100000, '\0') + "</a>");
}
