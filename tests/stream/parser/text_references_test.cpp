/*
 * Checks how parsed text is cleaned in place: references become characters, and white space is
 * joined or kept as the flags ask. A last test goes the other way, from text to markup and back.
 * The helper turns the result into UTF-8, so the tables can be written as plain strings.
 */
#include "stream/parser/text_references.h"

#include <gtest/gtest.h>

#include "core/text/string_convert.h"
#include "stream/encoding/code_pages.h"
#include "stream/parser/parser_callback.h"

namespace {

std::string normalized(const char* text, uint32_t flags, const Char32* byteTable = nullptr)
{
    String32 result(text);
    normalizeParsedText(result, flags, byteTable);
    return string32ToUtf8(result).data();
}

} // namespace

TEST(TextReferencesTest, DecodesReferences)
{
    // Decoding happens once: "&amp;lt;" becomes "&lt;" and stays so. A name that isn't known, or
    // that ends with the text, is left as written, while a number without its semicolon
    // disappears. So do zero and numbers above 1114111; 4294967361 is 2^32 + 65 and would turn
    // into 'A' if it wrapped. 128 and 150 are read as in windows-1252, which has no character for
    // 129.
    struct {
        const char* text;
        const char* decoded;
    } cases[] = {
        {"AT&T", "AT&T"},
        {"&unknown; &CounterClockwiseContourIntegralX;", "&unknown; &CounterClockwiseContourIntegralX;"},
        {"&CounterClockwiseContourIntegral;", "∳"},
        {"&AMP;&amp;lt;&zwnj;&AElig;", "&&lt;\u200CÆ"},
        {"&fjlig;", "fj"},
        {"a&nbsp b", "a\u00A0b"},
        {"&amp", "&amp"},
        {"x&", "x&"},
        {"a&;b", "a&;b"},
        {"a & b", "a & b"},
        {"&&lt;", "&<"},
        {"&#65;&#x1F600;&#X42;", "A😀B"},
        {"&#128;&#129;&#150;", "€\u0081–"},
        {"a&#0;b", "ab"},
        {"a&#65 b&#65", "ab"},
        {"a&#65&lt;", "a<"},
        {"a&#1114112;&#4294967361;&#x100000041;b", "ab"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(normalized(c.text, 0), c.decoded) << c.text;
    EXPECT_EQ(normalized("a &amp; b", TF_NO_ENTITIES), "a &amp; b");
}

TEST(TextReferencesTest, TakesReferencesForBytesOfACodePage)
{
    const Char32* cp1251 = findCharsetTable(U"windows-1251");
    // With a table, a name below 256 stands for a byte: eacute is 233, which is "й" in cp1251.
    // Alpha lies above that range, and a number is taken as it is.
    EXPECT_EQ(normalized("&eacute;&nbsp;&alpha;&#233;", 0, cp1251), "й\u00A0αé");
}

TEST(TextReferencesTest, TreatsWhiteSpaceAsTheFlagsAsk)
{
    // Without flags a run of blanks, tabs and line ends becomes one blank, also if references made
    // them, but a no-break space stays. TF_PRE keeps blanks and turns each kind of line end into
    // one line feed. Its tabs reach to the next multiple of eight: "a" at column 8 is followed by
    // seven blanks.
    struct {
        const char* text;
        uint32_t flags;
        const char* normalized;
    } cases[] = {
        {" \r\n a  \t b\n", 0, " a b "},
        {"a & b &  c", 0, "a & b & c"},
        {"a&#13;\nb&#10;&Tab; &#x20;c &#9;d&nbsp; e", 0, "a b c d\u00A0 e"},
        {"a&#10;&#32; b", TF_PRE, "a\n  b"},
        {"a  \t b\nc", TF_ATTRIBUTE, "a  \t b\nc"},
        {"a  b\r\nc\rd\n\re\n\nf", TF_PRE, "a  b\nc\nd\ne\n\nf"},
        {"a&\nb", TF_PRE, "a&\nb"},
        {"a\r\n  b\tc", TF_PRE | TF_PRE_PARA_SPLIT, "a b c"},
        {"\ta\tb\n\tc", TF_PRE, "        a       b\n       c"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(normalized(c.text, c.flags), c.normalized) << c.text;
}

TEST(TextReferencesTest, WritesTextAsMarkup)
{
    const String32 text(U"a < b && \"c\" > d");
    String32 escaped = escapeMarkup(text);
    EXPECT_EQ(escaped, "a &lt; b &amp;&amp; \"c\" &gt; d");
    // Reading the markup back must give the same text. The sample has single blanks only, since
    // longer runs would be joined here.
    normalizeParsedText(escaped, 0, nullptr);
    EXPECT_EQ(escaped, text);
    EXPECT_TRUE(escapeMarkup(String32()).isEmpty());
}
