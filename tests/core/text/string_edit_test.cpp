#include <gtest/gtest.h>

#include "core/text/string_classes.h"
#include "core/text/string_convert.h"
#include "core/text/text_tools.h"
#include "support/texts.h"

TEST(StringEdit, SplitsIntoTwoParts)
{
    struct {
        const char* text;
        const char* before; // null: no pair
        const char* after;
    } const cases[] = {{"a=b", "a", "b"},
                       {"a==b", "a", "=b"},
                       {"=b", nullptr, nullptr},
                       {"a=", nullptr, nullptr},
                       {"a", nullptr, nullptr}};
    for (const auto& c : cases) {
        String32 before(U"-"), after(U"-");
        const bool isPair = String32(c.text).splitPairAscii("=", before, after);
        EXPECT_EQ(c.before != nullptr, isPair) << c.text;
        EXPECT_EQ(c.before ? c.before : "-", utf8(before)) << c.text;
        EXPECT_EQ(c.after ? c.after : "-", utf8(after)) << c.text;
    }
    int x = 7, y = 7;
    EXPECT_FALSE(String32(U"12,z").splitIntPair(String32(U","), x, y));
    EXPECT_EQ(7, x);
    EXPECT_TRUE(String32(U"12,-3").splitIntPair(String32(U","), x, y));
    EXPECT_EQ(12, x);
    EXPECT_EQ(-3, y);
}

TEST(StringEdit, SubstitutesParametersOfMessages)
{
    String32 text(U"Page $1 of $2");
    EXPECT_TRUE(text.substituteIntParam(2, 300));
    EXPECT_TRUE(text.substituteParam(1, String32(U"$7")));
    EXPECT_FALSE(text.substituteIntParam(3, 1));
    EXPECT_EQ("Page $7 of 300", utf8(text));
}

TEST(StringEdit, ReplacesRanges)
{
    String8 text("abcdef");
    text.replaceRange(2, 2, String8("--+"));
    EXPECT_STREQ("ab--+ef", text.data());
    text.replaceRange(100, 5, String8("!"));
    EXPECT_STREQ("ab--+ef!", text.data());
    text.replaceRange(2, INT32_MAX, text);
    EXPECT_STREQ("abab--+ef!", text.data());
    text.replaceChar('-', '=');
    EXPECT_STREQ("abab==+ef!", text.data());
}

TEST(StringEdit, ShortensTitlesAtASpace)
{
    const auto shortened = [](const char* text) {
        String32 title(text);
        title.shortenWithEllipsis(10);
        return utf8(title);
    };
    EXPECT_EQ("Hello wonderful...", shortened("Hello wonderful world"));
    EXPECT_EQ("Helloworld...", shortened("Helloworldwide"));
    EXPECT_EQ("nine char", shortened("nine char"));
}

TEST(StringEdit, CompactsWhiteSpace)
{
    struct {
        const char* text;
        bool keepLeading, keepTrailing, joinHyphen;
        const char* result;
    } const cases[] = {
        {"  a \t b  ", false, false, false, "a b "},   {"a ", false, false, false, "a"},
        {"  a\r\n\r\nb ", true, true, false, " a b "}, {"hyp-\nhen", false, false, true, "hyp hen"},
        {"1 -\n2", false, false, true, "1 - 2"},       {" \t ", false, false, false, ""},
    };
    for (const auto& c : cases) {
        String32 text(c.text);
        text.compactSpaces(c.keepLeading, c.keepTrailing, c.joinHyphen);
        EXPECT_EQ(c.result, utf8(text)) << c.text;
    }
}

TEST(TextTools, DecodesTheEscapesOfLinks)
{
    const std::pair<const char*, const char*> cases[] = {
        {"a%20b", "a b"}, {"100%", "100%"}, {"%E2%82%AC", "€"}, {"%zz%41", "%zzA"}, {"é%41%", "éA%"}, {"%00", "%00"},
    };
    for (const auto& [text, decoded] : cases)
        EXPECT_EQ(decoded, utf8(percentDecode(String32(text)))) << text;
}

TEST(TextTools, DropsSoftHyphens)
{
    const String32 text(U"\u00ADhy\u00AD\u00ADphen\u00AD");
    EXPECT_EQ("hyphen", utf8(dropSoftHyphens(text)));
    EXPECT_EQ(10, text.length());
}
