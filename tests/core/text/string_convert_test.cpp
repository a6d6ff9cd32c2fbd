/*
 * Checks conversion between 32-bit text and UTF-8, CESU-8, UTF-16 and code pages, and a
 * transliteration to ASCII. Valid text must survive a round trip, while broken input still yields
 * a defined result instead of an error. Counts refer to units of the source encoding, and a
 * character cut by the count is left out.
 */
#include "core/text/string_convert.h"

#include <gtest/gtest.h>

namespace {

TEST(StringConvert, everyWidthHoldsTheSameText)
{
    // One character of each UTF-8 length, at both of its ends.
    const String32 text(U"\x01\x7F\u0080\u07FF\u0800\uD7FF\uFFFD\U00010000\U0010FFFF");
    EXPECT_TRUE(utf8String8ToString32(string32ToUtf8(text)) == text);
    EXPECT_TRUE(cesu8String8ToString32(string32ToCesu8(text)) == text);
    EXPECT_TRUE(utf16String16ToString32(string32ToString16(text)) == text);
}

TEST(StringConvert, writesEachEncodingByItsRules)
{
    const String32 smiley(U"\U0001F600");
    EXPECT_TRUE(string32ToUtf8(smiley) == "\xF0\x9F\x98\x80");
    // CESU-8 encodes each UTF-16 surrogate as three bytes. U+1F600 less 0x10000 is 0xF600, which
    // splits into D83D and DE00, hence six bytes where UTF-8 needs four.
    EXPECT_TRUE(string32ToCesu8(smiley) == "\xED\xA0\xBD\xED\xB8\x80");
    EXPECT_TRUE(string32ToString16(smiley) == u"\xD83D\xDE00");

    // Surrogates stand alone in broken books: they are kept, not joined.
    const Char32 surrogate[] = {0xD83D};
    EXPECT_TRUE(chars32ToUtf8(surrogate, 1) == "\xED\xA0\xBD");

    // 0x200000 needs 22 bits, one more than four UTF-8 bytes can hold. Each such value becomes a
    // single '?'.
    const Char32 tooLarge[] = {'a', 0x200000, 0xFFFFFFFF, 'b'};
    EXPECT_TRUE(chars32ToUtf8(tooLarge, 4) == "a??b");
    EXPECT_TRUE(chars32ToCesu8(tooLarge, 4) == "a??b");
    EXPECT_TRUE(chars32ToUtf16(tooLarge, 4) == u"a??b");
}

TEST(StringConvert, malformedUtf8NeverFails)
{
    struct Case {
        const Char8* bytes;
        const Char32* text;
    };
    // In the first row 0xC3 gives 3 and '(' gives 0x28, so 3 * 64 + 0x28 is 0xE8. The stray 0xA9
    // keeps its low bits, 0x29, which is ')'.
    const Case cases[] = {
        {"\xC3(", U"\u00E8"}, // continuation bytes are not tested
        {"ab\xC3", U"ab"},    // cut in a character
        {"ab\xF0\x9F\x98", U"ab"},
        {"\xA9x", U")x"}, // a stray continuation byte
        {"", U""},
        {nullptr, U""},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.bytes ? c.bytes : "null");
        EXPECT_TRUE(utf8ToString32(c.bytes) == c.text);
        EXPECT_TRUE(cesu8ToString32(c.bytes) == c.text);
        EXPECT_TRUE(String32(c.bytes) == c.text);
        EXPECT_TRUE(utf16String16ToString32(String16(c.bytes)) == c.text);
    }
}

TEST(StringConvert, countsEndAtTheLastWholeCharacter)
{
    // The bytes are d, two for é, j and two for à. Three bytes end after é, while two would cut
    // it, so "d" is left.
    const Char8 text[] = "d\xC3\xA9j\xC3\xA0";
    EXPECT_TRUE(utf8ToString32N(text, 3) == U"d\u00E9");
    EXPECT_TRUE(utf8ToString32N(text, 2) == U"d");
    EXPECT_TRUE(String32(text, 4) == U"d\u00E9j");
    EXPECT_TRUE(String16(text, 4) == u"d\u00E9j");
    EXPECT_TRUE(utf8ToString32N(text, -1).isEmpty());
    EXPECT_TRUE(chars32ToUtf8(U"x", 0).isEmpty());

    // Five bytes cut the second surrogate, and the first one remains as a single character.
    const Char8 pair[] = "\xED\xA0\xBD\xED\xB8\x80";
    EXPECT_TRUE(cesu8ToString32N(pair, 6) == U"\U0001F600");
    EXPECT_EQ(cesu8ToString32N(pair, 5).length(), 1);

    EXPECT_TRUE(utf16ToString32N(u"a\xD83D\xDE00", 3) == U"a\U0001F600");
    EXPECT_TRUE(utf16ToString32N(u"a\xD83D\xDE00", 2) == U"a");
}

TEST(StringConvert, codePages)
{
    // Without a table, the byte's value becomes the code point.
    EXPECT_TRUE(codePageToString32(String8("a\xE9"), nullptr) == U"a\u00E9");

    // The high byte of a character selects a page and the low byte an entry in it. U+0416 needs
    // page 4, which is null here, so it turns into '?'.
    uint8_t latin[256] = {};
    latin[0xE9] = 0x82;
    latin[0x61] = 'a';
    const uint8_t* pages[256] = {latin};
    // U+10061 is no "a": only its low half looks like one.
    EXPECT_TRUE(string32ToCodePage(String32(U"a\u00E9\u0416\U00010061"), pages) == "a\x82??");
}

TEST(StringConvert, transliteratesToPlainAscii)
{
    struct Case {
        const Char32* text;
        const Char8* latin;
    };
    // One letter can become two, so the result may be longer than the source. Characters without a
    // counterpart become '?', and so does the newline, but 0x7F passes through.
    const Case cases[] = {
        {U"Щука, Юг и объём", "SHuka, YUg i ob'em"},
        {U"АЯая", "AYAaya"}, // the ends of the table
        {U"Àþß Æsop", "ApSS AEsop"},
        {U"a\nb\u00FF漢\x7F", "a?b??\x7F"},
        {U"", ""},
    };
    for (const Case& c : cases)
        EXPECT_STREQ(transliterateToLatin(String32(c.text)).data(), c.latin);
}

} // namespace
