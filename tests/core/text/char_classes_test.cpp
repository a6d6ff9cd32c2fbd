/*
 * Checks how single characters are classified, and how a word is located from a position in a
 * text. The rows favour the edges of ranges and tables, where a wrong bound shows first. Code
 * points above 16 bits are included, since they must not be mistaken for the character that their
 * low half resembles.
 */
#include "core/text/char_classes.h"

#include <gtest/gtest.h>

#include <string_view>

TEST(CharClasses, PropertyWords)
{
    // A character can have several flags at once, as the hyphen does, and one outside the known
    // ranges gets 0, even 0xFFFFFFFF.
    const struct {
        Char32 c;
        int flags;
    } cases[] = {
        {U'"', 0},
        {U'-', kCharClosing | kCharDash | kCharSign},
        {U'e', kCharLowerCase | kCharVowel},
        {0x00AD, kCharSoftHyphen},
        {0x044C, kCharLowerCase | kCharLetterSign}, // Cyrillic soft sign
        {0x04A3, kCharLowerCase | kCharConsonant},  // the last one of its table
        {0x04A4, 0},
        {0x05D0, kCharRightToLeft},            // alef
        {0x1F08, kCharUpperCase | kCharVowel}, // Greek capital alpha with smooth breathing
        {0x1FFF, 0},
        {0x2014, kCharDash | kCharSign},
        {0x201C, kCharOpening},
        {0x201D, kCharClosing},
        {0x2026, kCharPunctuation},
        {0x3001, kCharPunctuation},
        {0x3041, kCharCjk},
        {0xFF01, kCharCjk},
        {0xFF02, kCharPunctuation},
        {0x2CEAF, kCharCjk},
        {0x2CEB0, 0},
        {0xFFFFFFFF, 0},
    };
    for (const auto& [c, flags] : cases) {
        EXPECT_EQ(charPropFlags(c), flags) << std::hex << uint32_t(c);
        // The word starts with all bits set, so a function that writes nothing, or merely adds
        // flags, fails the check.
        uint16_t word = 0xFFFF;
        charPropFlagsChars32(&c, 1, &word);
        EXPECT_EQ(word, flags) << std::hex << uint32_t(c);
    }
}

TEST(CharClasses, LettersBreaksAndSpaces)
{
    // The tests for letters and alphabetic characters differ both ways: '5' passes the first and
    // not the second, while alef and even U+00F7 do the opposite. The soft hyphen is no word
    // break, and U+2006 is a break without being a stretchable space, unlike U+2005.
    const struct {
        Char32 c;
        bool isLetter;
        bool isAlpha;
        bool isBreak;
        bool isSpace;
    } cases[] = {
        {0, false, false, true, false},       {U' ', false, false, true, true},      {U'5', true, false, false, false},
        {U'Z', true, true, false, false},     {U'[', false, false, true, false},     {U'\'', false, false, true, false},
        {0x00A0, false, false, true, true},   {0x00AD, false, false, false, false},  {0x00E9, true, true, false, false},
        {0x00F7, false, true, true, false},   {0x05D0, false, true, false, false},   {0x1680, false, true, true, false},
        {0x2005, false, false, true, true},   {0x2006, false, false, true, false},   {0x3000, false, false, true, true},
        {0x4E00, false, false, false, false}, {0x20020, false, false, false, false}, // a letter whose low 16 bits look
                                                                                     // like a space
    };
    for (const auto& [c, isLetter, isAlpha, isBreak, isSpace] : cases) {
        EXPECT_EQ(isLetterChar(c), isLetter) << std::hex << uint32_t(c);
        EXPECT_EQ(isAlphaChar(c), isAlpha) << std::hex << uint32_t(c);
        EXPECT_EQ(isWordBreakChar(c), isBreak) << std::hex << uint32_t(c);
        EXPECT_EQ(isStretchableSpaceChar(c), isSpace) << std::hex << uint32_t(c);
    }
}

TEST(CharClasses, WordSpan)
{
    // A position lies between characters, and the search looks back from it: in "abc def" position
    // 4 skips the space and finds "abc", as 0 to 3 with the end exclusive. From there the word
    // also extends forward, so position 1 gives all of "abc". A soft hyphen stays inside a word,
    // but the final digit of the last long row does not belong to it. When no letter is found, the
    // span covers the first character alone, and position 0 gives an empty one.
    const struct {
        std::u32string_view text;
        int pos;
        int start;
        int end;
    } cases[] = {
        {U"abc def", 0, 0, 0},    {U"abc def", 1, 0, 3}, {U"abc def", 4, 0, 3},
        {U"abc def", 5, 4, 7},    {U"abc def", 7, 4, 7}, {U"abc def", 99, 4, 7}, // past the end: as at the end
        {U"a, -- ", 6, 0, 1},     {U" abc", 4, 1, 4}, // the first character belongs to the word only as a letter
        {U"“abc”", 3, 1, 4},      {U"“abc", 1, 0, 1},    {U"  ", 2, 0, 1},
        {U"xy\u00ADz1", 5, 0, 4}, {U"", 3, 0, 0},
    };
    for (const auto& [text, pos, expectedStart, expectedEnd] : cases) {
        // These starting values match no expected result, which proves that the function sets all
        // three outputs itself.
        int start = -1;
        int end = -1;
        bool hasRtl = true;
        locateWordSpan(text.data(), int(text.size()), pos, start, end, hasRtl);
        EXPECT_EQ(start, expectedStart) << text.size() << " characters, at " << pos;
        EXPECT_EQ(end, expectedEnd) << text.size() << " characters, at " << pos;
        EXPECT_FALSE(hasRtl);
    }
}
