/*
 * Checks one parser of MathML lengths against a table of texts and options. A case expects either
 * a length or nothing; the parser reports this with its return value and hands the length out
 * through a parameter.
 */
#include "render/mathml/math_length.h"

#include <gtest/gtest.h>

TEST(MathLength, IsACssLengthOrANamedSpace)
{
    using enum StyleLengthUnit;
    // Values are counted in 256ths of a unit, so 1.5em is 384. A bare digit means eighteenths of
    // an em: 2 gives 2 * 256 / 18 = 28. The named spaces work alike, with 5 / 18 giving 71 and -3
    // / 18 giving -42, cut towards zero. Zero needs no unit.
    const struct {
        const Char32* text;
        MathLengthOptions options;
        std::optional<StyleLength> length;
    } cases[] = {
        {U"1.5em", {}, StyleLength{em, 384}},
        {U"0", {}, StyleLength{px, 0}},
        {U"2", {}, {}},
        {U"2", {.allowDigit = true}, StyleLength{em, 28}},
        {U"6", {.allowDigit = true}, {}},
        {U"50%", {}, {}},
        {U"50%", {.allowPercent = true}, StyleLength{percent, 50 * 256}},
        {U"-1px", {}, {}},
        {U"thickmathspace", {}, StyleLength{em, 71}},
        {U"thickmathspace", {.allowNamedSpaces = false}, {}},
        {U"negativethinmathspace", {}, {}},
        {U"negativethinmathspace", {.allowNegative = true}, StyleLength{em, -42}},
        {U"inherit", {}, {}},
        {U"", {}, {}},
    };
    for (const auto& [text, options, expected] : cases) {
        SCOPED_TRACE(String8(text).data());
        StyleLength length;
        EXPECT_EQ(parseMathLength(text, length, options), expected.has_value());
        // A refused text must leave the length as it was constructed.
        EXPECT_EQ(length, expected.value_or(StyleLength{}));
    }
}
