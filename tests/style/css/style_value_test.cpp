/*
 * Runs the parsers of lengths, colours and urls over tables of texts and expected results. A
 * number is held in 1/256 of its unit, so 1.5em is 384. expectValue checks the answer, the value
 * and the cursor together: a text that does not parse must leave both value and cursor as they
 * were.
 */
#include "style/css/style_value.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

using enum StyleLengthUnit;

// No case expects this value, so a parser that writes its result before it fails is caught.
constexpr StyleLength kUntouched{vmax, 12345};

struct ValueCase {
    const char* text;
    std::optional<StyleLength> value; // none: it does not parse
    // Where the cursor must stand after a success. It is not used when value is none, as the
    // cursor must then still be at the start.
    const char* rest = "";
    LengthOptions options = {};
};

template <class Parse>
void expectValue(const ValueCase& c, Parse parse)
{
    SCOPED_TRACE(c.text);
    const char* cursor = c.text;
    StyleLength value = kUntouched;
    EXPECT_EQ(parse(cursor, value), c.value.has_value());
    EXPECT_EQ(value.unit, c.value.value_or(kUntouched).unit);
    EXPECT_EQ(value.value, c.value.value_or(kUntouched).value);
    EXPECT_STREQ(cursor, c.value ? c.rest : c.text);
}

} // namespace

TEST(StyleValue, Lengths)
{
    constexpr LengthOptions fontSize{.allowFontSizeKeywords = true};
    // Decimals go to the nearest step: 0.1px is 25.6 and becomes 26. Values too large stop at
    // INT32_MAX on either side. A wrong ending refuses the whole text, so "1,5em" is not read as
    // 1, but a blank ends the number and leaves " px" behind. Keywords need their option; smaller
    // is 80 percent, or 80 * 256 = 20480.
    const ValueCase cases[] = {
        {"1.5em", {{em, 384}}},
        {" /* c */ 0.1PX;", {{px, 26}}, ";"},
        {".5", {{unspecified, 128}}},
        {"0", {{px, 0}}},
        {"3 px", {{unspecified, 768}}, " px"},
        {"+2em", {{em, 512}}},
        {"-0px", {{px, 0}}},
        {"0m", {}},
        {"2inch", {}},
        {"1,5em", {}},
        {"12.3456789pt", {{pt, 3160}}},
        {"1rem", {{rem, 256}}},
        {"1ex", {{ex, 256}}},
        {"1mm", {{mm, 256}}},
        {"1vmin", {{vmin, 256}}},
        {"99999999999px", {{px, INT32_MAX}}},
        {"-99999999999.9px", {{px, -INT32_MAX}}, "", {.allowNegative = true}},
        {" -3px", {}},
        {"- 3px", {}, "", {.allowNegative = true}},
        {" 50%", {}},
        {"50%", {{percent, 12800}}, "", {.allowPercent = true}},
        {".em", {}},
        {"", {}},
        {"INHERIT", {{inherit, 0}}},
        {"auto", {}},
        {"Auto", {{unspecified, -1}}, "", {.allowAuto = true}},
        {"none", {{unspecified, -7}}, "", {.allowNone = true}},
        {"cover", {{unspecified, -6}}, "", {.allowContainCover = true}},
        {"xx-small", {{rem, 153}}, "", fontSize},
        {"small", {{rem, 227}}, "", fontSize},
        {"large", {{rem, 307}}, "", fontSize},
        {"smaller", {{percent, 20480}}, "", fontSize},
        {"larger", {{percent, 32000}}, "", fontSize},
    };
    for (const ValueCase& c : cases)
        expectValue(c, [&](const char*& text, StyleLength& value) { return parseStyleLength(text, value, c.options); });
}

TEST(StyleValue, Colors)
{
    // Three digits are doubled, so #abc is AABBCC. The run of hex digits must be three or six
    // long: the g ends a run of six, while four or seven digits are refused. A name must fit as a
    // whole, so reddish is not red.
    const ValueCase cases[] = {
        {"#abc", {{color, 0xAABBCC}}},
        {" #12Ab9F;", {{color, 0x12AB9F}}, ";"},
        {"#abcdefg", {{color, 0xABCDEF}}, "g"},
        {" #ffff", {}},
        {"#abcdef0", {}},
        {"White", {{color, 0xFFFFFF}}},
        {"blueviolet", {{color, 0x8A2BE2}}},
        {"rebeccapurple", {{color, 0x663399}}},
        {"reddish", {}},
        {"Transparent", {{unspecified, -3}}},
        {"currentColor", {{unspecified, -4}}},
        {"none", {{unspecified, 0}}},
        {"inherit", {{inherit, 0}}},
        {"Inherit", {}},
        {"rgb(1, 2, 3)", {}},
    };
    for (const ValueCase& c : cases)
        expectValue(c, parseStyleColor);
}

TEST(StyleValue, UrlsBecomePaths)
{
    struct Case {
        const char* text;
        const Char32* codeBase;
        const char* path;
    };
    // The code base goes in front, and ../ takes css/ off it again. A data url is left alone, and
    // a lone quote gives an empty path.
    const Case cases[] = {
        {" URL( 'img/a.png' )\n", U"OEBPS/", "OEBPS/img/a.png"},
        {"url(\"../ä.png\")", U"OEBPS/css/", "OEBPS/ä.png"},
        {"url(a.png)", U"", "a.png"},
        {"url(data:image/png;base64,AA//)", U"OEBPS/", "data:image/png;base64,AA//"},
        {"url(')", U"", ""},
    };
    for (const Case& c : cases) {
        String8 url = c.text;
        normalizeCssUrl(url, c.codeBase);
        EXPECT_STREQ(url.data(), c.path);
    }
}
