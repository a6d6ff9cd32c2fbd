/*
 * Compares what wordNumberText returns for a number format and a number with a table of expected
 * numerals.
 */
#include "worddoc/formatting/list_text.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

TEST(WordListText, NumbersAreWrittenAsTheirFormatSays)
{
    // The numbers lie where a format changes its way: 26 is the last single letter, so 28 is "bb";
    // circled digits end at 20, so 21 is written plainly; and 0, which has no Roman numeral, stays
    // a digit.
    const std::pair<uint8_t, std::vector<std::pair<int, std::u16string>>> cases[] = {
        {WordDigits, {{0, u"0"}, {12, u"12"}}},
        {WordUpperRoman, {{0, u"0"}, {1994, u"MCMXCIV"}}},
        {WordLowerLetter, {{26, u"z"}, {28, u"bb"}}},
        {WordOrdinal, {{1, u"1st"}, {12, u"12th"}, {22, u"22nd"}}},
        {WordTwoDigits, {{7, u"07"}, {10, u"10"}}},
        {WordLowerRussian, {{3, u"в"}, {10, u"к"}, {26, u"ы"}, {29, u"я"}, {30, u"аа"}}}, // without ё, й, ъ and ь
        {WordCircledDigits, {{20, u"⑳"}, {21, u"21"}}},
        {WordIdeographs,
         {{10, u"十"}, {12, u"十二"}, {20, u"二十"}, {105, u"一百零五"}, {110, u"一百一十"}, {1005, u"一千零五"}}},
        {37, {{3, u"三"}}},
        {WordBullet, {{1, u""}}},
    };
    for (const auto& [format, numerals] : cases) {
        for (const auto& [number, numeral] : numerals)
            EXPECT_EQ(wordNumberText(format, number), numeral) << int(format) << ": " << number;
    }
}
