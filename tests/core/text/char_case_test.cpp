/*
 * Checks case changes and full-width forms, first on plain arrays of 32-bit characters and then on
 * the string classes built over shared text. The array functions work in place and map one
 * character to one character, so lengths stay the same.
 */
#include "core/text/char_case.h"

#include <gtest/gtest.h>

#include <string>

#include "core/text/string_classes.h"

namespace {

// Takes the text by value, so the function changes a private copy and the caller's text can serve
// again as input or expectation.
std::u32string changed(void (*change)(Char32*, int), std::u32string text)
{
    change(text.data(), int(text.size()));
    return text;
}

} // namespace

TEST(CharCase, PairsChangeInBothDirections)
{
    const struct {
        std::u32string lower;
        std::u32string upper;
    } cases[] = {
        {U"az{`", U"AZ{`"},   {U"éøþ", U"ÉØÞ"},           {U"αρσωϋ", U"ΑΡΣΩΫ"},       {U"жюя", U"ЖЮЯ"},
        {U"ἀὅὑᾠῠ", U"ἈὍὙᾨῨ"}, {U"ёђіїєґәў", U"ЁЂІЇЄҐӘЎ"}, {U"ÿčłőžșệư", U"ŸČŁŐŽȘỆƯ"}, {U"άέήίόύώ", U"ΆΈΉΊΌΎΏ"},
    };
    for (const auto& [lower, upper] : cases) {
        EXPECT_EQ(changed(upperCaseChars32, lower), upper);
        EXPECT_EQ(changed(lowerCaseChars32, upper), lower);
    }
}

TEST(CharCase, LettersWithoutACounterpartStay)
{
    // Signs among the letters of Latin-1; Greek Extended letters that face an accent or nothing at the capital's place.
    for (const std::u32string text : {U"÷×ß", U"Ὰ᾽῾", U"ὐὒὔὖῆῖῦᾳῥὰ", U"中א"}) {
        EXPECT_EQ(changed(upperCaseChars32, text), text);
        EXPECT_EQ(changed(lowerCaseChars32, text), text);
    }
}

TEST(CharCase, SomeLettersChangeOneWayOnly)
{
    EXPECT_EQ(changed(upperCaseChars32, U"ςı"), U"ΣI");
    EXPECT_EQ(changed(lowerCaseChars32, U"İΣI"), U"iσi");
}

TEST(CharCase, CapitalizedWords)
{
    // Letters after the first of a word are left alone, so "éTÉ" becomes "ÉTÉ". A hyphen starts a
    // new word but a soft hyphen does not, and the digit in "3rd" already counts as its start. An
    // apostrophe starts one in "d'artagnan", though not in "don't".
    const struct {
        std::u32string text;
        std::u32string expected;
    } cases[] = {
        {U"hello, world", U"Hello, World"},
        {U"o-neil d'artagnan", U"O-Neil D'Artagnan"},
        {U"don't! we’ll 'tis", U"Don't! We’ll 'Tis"},
        {U"3rd éTÉ", U"3rd ÉTÉ"},
        {U"soft\u00ADhyphen", U"Soft\u00ADhyphen"},
        {U"“так” ἀρχή άλφα", U"“Так” Ἀρχή Άλφα"},
        {U"a÷b", U"A÷B"},
        {U"÷b", U"÷B"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(changed(capitalizeWordsChars32, text), expected);
}

TEST(CharCase, FullWidth)
{
    // Printable ASCII moves up by 0xFEE0, so 'A' (0x41) becomes U+FF21. The space has its own wide
    // form, U+3000, and the tab stays.
    EXPECT_EQ(changed(toFullWidthChars32, U"Ab ~!\té"), U"Ａｂ\u3000～！\té");
}

TEST(CharCase, StringsChangeWithoutTouchingTheirCopies)
{
    String32 text(U"été à Paris");
    const String32 copy = text;
    text.toUpperCase();
    EXPECT_TRUE(text == U"ÉTÉ À PARIS");
    // Capitalizing does not lower the other letters, so the text must be made lower case first.
    text.toLowerCase();
    text.capitalizeWords();
    EXPECT_TRUE(text == U"Été À Paris");
    EXPECT_TRUE(copy == U"été à Paris");

    String32 wide(U"A1");
    wide.toFullWidth();
    EXPECT_TRUE(wide == U"Ａ１");

    // In 8-bit strings just the ASCII letters change; altering single bytes of "É" would break the
    // character.
    String8 bytes("Été.TXT"); // UTF-8 stays whole
    const String8 bytesCopy = bytes;
    bytes.toLowerCase();
    EXPECT_TRUE(bytes == "Été.txt");
    bytes.toUpperCase();
    EXPECT_TRUE(bytes == "ÉTé.TXT");
    EXPECT_TRUE(bytesCopy == "Été.TXT");

    String32 empty;
    empty.toUpperCase();
    EXPECT_TRUE(empty.isEmpty());
}
