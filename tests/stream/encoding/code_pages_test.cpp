/*
 * Looks up the tables that turn bytes into characters, by name and by number, and the reverse
 * tables that lead back. A table covers only the bytes from 0x80 on, since those below are ASCII,
 * and characterIn() does that shift. Bytes without a character hold 0xFFFD. The last test maps
 * language ids to a language code and a code page, where an unknown id still gets a code page but
 * no language.
 */
#include "stream/encoding/code_pages.h"

#include <gtest/gtest.h>

#include <string>

#include "stream/encoding/language_ids.h"

namespace {

// The byte must be at least 0x80. A missing table gives 0, which no case expects, so an unknown
// name fails its check instead of crashing the test.
Char32 characterIn(const Char32* table, int byte)
{
    return table ? table[byte - 0x80] : 0;
}

TEST(CodePages, NamesFindTheirTable)
{
    const struct {
        const Char32* name;
        int byte;
        Char32 character;
    } cases[] = {
        {U"windows-1250", 0x8A, U'Š'}, {U"cp1251", 0xE6, U'ж'},       {U"ISO-8859-5", 0xD6, U'ж'},
        {U"cp1252", 0x9C, U'œ'},       {U"Windows-1252", 0x80, U'€'}, {U"iso-8859-1", 0xE9, U'é'},
        {U"latin-1", 0x81, 0xFFFD},    {U"cp1253", 0xD9, U'Ω'},       {U"cp1253", 0x81, 0xFFFD},
        {U"cp1254", 0xFE, U'ş'},       {U"cp1257", 0xE6, U'ę'},       {U"cp737", 0x97, U'Ω'},
        {U"cp775", 0xA5, U'ź'},        {U"cp850", 0x82, U'é'},        {U"cp852", 0x8B, U'ő'},
        {U"windows-866", 0xA6, U'ж'},  {U"KOI8-R", 0xD6, U'ж'},       {U"latin-5", 0xF5, U'ő'},
        {U"iso-8859-2", 0x9C, U'ś'},   {U"iso8859-16", 0xFE, U'ț'},   {U"tis-620", 0xA1, U'ก'},
        {U"Windows-1255", 0xE0, U'א'}, {U"iso-8859-6", 0xC8, U'ب'},   {U"greek", 0xD9, U'Ω'},
        {U"iso-8859-9", 0xFD, U'ı'},   {U"ISO_8859-15", 0xA4, U'€'},  {U"koi8-u", 0xA4, U'є'},
        {U"x-mac-roman", 0x8E, U'é'},
    };
    for (const auto& [name, byte, character] : cases)
        EXPECT_EQ(characterIn(findCharsetTable(name), byte), character) << byte << ' ' << uint32_t(character);
    EXPECT_EQ(findCharsetTable(U"utf-8"), nullptr);
    EXPECT_EQ(findCharsetTable(U""), nullptr);
}

TEST(CodePages, NumbersFindTheirTableAndName)
{
    // Pointers are compared: a number and a name must lead to the very same table, not to one with
    // equal content.
    EXPECT_EQ(getCodePageTable(204), findCharsetTable(U"cp1251"));
    EXPECT_EQ(std::u32string(getCodePageName(204)), U"cp1251");
    EXPECT_EQ(getCodePageTable(866), findCharsetTable(U"cp866"));
    EXPECT_EQ(getCodePageTable(1256), findCharsetTable(U"windows-1256"));
    EXPECT_EQ(getCodePageTable(1), findCharsetTable(U"cp1252"));
    EXPECT_EQ(std::u32string(getCodePageName(1)), U"cp1252");
}

TEST(CodePages, ReverseTablesLeadBackToTheBytes)
{
    for (const Char32* name : {U"Windows-1251", U"cp1252"}) {
        const Char32* table = findCharsetTable(name);
        // Two steps: the high byte of the character picks a page, the low byte a place in it.
        // U+0436, 'ж', is found in cp1251 at pages[0x04][0x36] as 0xE6.
        const uint8_t* const* pages = findReverseCharsetTable(name);
        ASSERT_NE(pages, nullptr);
        for (int byte = 1; byte < 0x100; ++byte) {
            const Char32 character = byte < 0x80 ? Char32(byte) : characterIn(table, byte);
            // Bytes that stand for no character have no way back, and several of them share
            // 0xFFFD.
            if (character != 0xFFFD) {
                EXPECT_EQ(pages[character >> 8][character & 0xFF], byte);
            }
        }
        // Inside a page that exists, a character the encoding lacks gives '?'. A page without any
        // of its characters is null, so a caller must check the pointer before the second step.
        EXPECT_EQ(pages[0x20][0xFF], '?');
        EXPECT_EQ(pages[0x4E], nullptr);
    }
    EXPECT_EQ(findReverseCharsetTable(U"cp1250"), nullptr);
}

TEST(LanguageIds, TellLanguageAndCodePage)
{
    // The low ten bits of an id are the language, the higher ones the region. 1050 is 0x41A and
    // 3098 is 0xC1A, so both are "hr", but the region changes the code page from 1250 to 1251.
    const struct {
        int lcid;
        const char* language;
        int codePage;
    } cases[] = {
        {1, "ar", 1256},       {2052, "zh", 936},      {1033, "en", 1252},    {20490, "es", 1252}, {1049, "ru", 1251},
        {1041, "ja", 932},     {1038, "hu", 1250},     {1050, "hr", 1250},    {3098, "hr", 1251},  {1068, "az", 1252},
        {1054, "th", 874},     {1066, "vi", 1258},     {1065, "fa", 1256},    {2092, "az", 1251},  {2087, "lt", 1257},
        {1122, "fy", 1252},    {0, nullptr, 1251},     {1071, nullptr, 1251}, {2, nullptr, 1251},  {-1, nullptr, 1251},
        {2050, nullptr, 1251}, {30000, nullptr, 1251},
    };
    for (const auto& [lcid, language, codePage] : cases) {
        // Two null pointers count as equal here, while null and an empty string don't.
        EXPECT_STREQ(langIdToLanguageCode(lcid), language) << lcid;
        EXPECT_EQ(langIdToCodePage(lcid), codePage) << lcid;
    }
}

} // namespace
