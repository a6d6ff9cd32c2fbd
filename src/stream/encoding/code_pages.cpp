/*
 * Finds the table of a one-byte code page by name or by Windows number, turns the character set of
 * a font into such a number, and builds the way back for two code pages. Names go through
 * kCharsets and numbers through kNumberedCodePages, which differ in how they fail: an unknown name
 * gives null, an unknown number cp1252. The tables and names handed out live as long as the
 * program, so callers free nothing. The reverse tables are the only state made at run time.
 */
#include "stream/encoding/code_pages.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/text/text_tools.h"
#include "stream/encoding/code_page_tables.h"

namespace {

using std::string_view;

constexpr Char32 kReplacement = 0xFFFD; // of a byte without a character

// The names have to be in lower case, with blanks between them, for isEncodingNameAmong(). The
// first entry that has the name wins.
struct Charset {
    const Char32* table;
    string_view names;
};

// Those of the web's encoding standard, and what books write besides. "us-ascii" is none: a text with other letters
// says nothing about them by that name.
constexpr Charset kCharsets[] = {
    {kCp1250Table, "windows-1250 cp1250 x-cp1250"},
    {kCp1251Table, "windows-1251 cp1251 x-cp1251"},
    {kCp1252Table, "windows-1252 cp1252 x-cp1252 iso-8859-1 iso_8859-1 iso8859-1 iso88591 iso_8859-1:1987 latin-1 "
                   "latin1 l1 iso-ir-100 csisolatin1 cp819 ibm819"},
    {kCp1253Table, "windows-1253 cp1253 x-cp1253"},
    {kCp1254Table, "windows-1254 cp1254 x-cp1254 iso-8859-9 iso_8859-9 iso8859-9 iso88599 iso_8859-9:1989 latin5 l5 "
                   "iso-ir-148 csisolatin5"},
    {kCp1255Table, "windows-1255 cp1255 x-cp1255"},
    {kCp1256Table, "windows-1256 cp1256 x-cp1256"},
    {kCp1257Table, "windows-1257 cp1257 x-cp1257"},
    {kCp1258Table, "windows-1258 cp1258 x-cp1258"},
    {kCp437Table, "cp437 ibm437"},
    {kCp737Table, "cp737"},
    {kCp775Table, "cp775"},
    {kCp850Table, "cp850 windows-850 ibm850"},
    {kCp852Table, "cp852 windows-852 ibm852"},
    {kCp866Table, "cp866 windows-866 ibm866 csibm866 866"},
    {kCp874Table, "windows-874 cp874 dos-874 tis-620 iso-8859-11 iso8859-11 iso885911"},
    {kKoi8rTable, "koi8-r koi8r koi-8r koi8_r koi8 koi cskoi8r"},
    {kKoi8uTable, "koi8-u koi8u koi8-ru"},
    {kMacRomanTable, "macintosh cp10000 mac x-mac-roman csmacintosh"},
    {kMacArabicTable, "cp10004"},
    {kMacGreekTable, "cp10006"},
    {kMacCyrillicTable, "x-mac-cyrillic cp10007 x-mac-ukrainian"},
    {kMacCentralEuropeTable, "cp10029"},
    {kMacTurkishTable, "cp10081"},
    {kIso8859_2Table, "iso-8859-2 iso_8859-2 iso8859-2 iso8859_2 iso88592 iso_8859-2:1987 latin-2 latin2 l2 latin-5 "
                      "iso-ir-101 csisolatin2"},
    {kIso8859_3Table, "iso-8859-3 iso_8859-3 iso8859-3 iso88593 iso_8859-3:1988 latin3 l3 iso-ir-109 csisolatin3"},
    {kIso8859_4Table, "iso-8859-4 iso_8859-4 iso8859-4 iso88594 iso_8859-4:1988 latin4 l4 iso-ir-110 csisolatin4"},
    {kIso8859_5Table, "iso-8859-5 iso_8859-5 iso8859-5 iso88595 iso_8859-5:1988 cyrillic iso-ir-144 "
                      "csisolatincyrillic"},
    {kIso8859_6Table, "iso-8859-6 iso_8859-6 iso8859-6 iso88596 iso_8859-6:1987 iso-8859-6-e iso-8859-6-i arabic "
                      "asmo-708 ecma-114 iso-ir-127 csisolatinarabic csiso88596e csiso88596i"},
    {kIso8859_7Table, "iso-8859-7 iso_8859-7 iso8859-7 iso88597 iso_8859-7:1987 greek greek8 sun_eu_greek elot_928 "
                      "ecma-118 iso-ir-126 csisolatingreek"},
    {kIso8859_8Table, "iso-8859-8 iso_8859-8 iso8859-8 iso88598 iso_8859-8:1988 iso-8859-8-e iso-8859-8-i hebrew "
                      "logical visual iso-ir-138 csisolatinhebrew csiso88598e csiso88598i"},
    {kIso8859_10Table, "iso-8859-10 iso8859-10 iso885910 latin6 l6 iso-ir-157 csisolatin6"},
    {kIso8859_13Table, "iso-8859-13 iso8859-13 iso885913"},
    {kIso8859_14Table, "iso-8859-14 iso8859-14 iso885914"},
    {kIso8859_15Table, "iso-8859-15 iso_8859-15 iso8859-15 iso885915 l9 csisolatin9"},
    {kIso8859_16Table, "iso-8859-16 iso8859-16 iso8859_16"},
};

// The name is one that findCharsetTable() knows too, and leads there to the same table.
struct NumberedCodePage {
    int number;
    const Char32* name;
    const Char32* table;
};

constexpr NumberedCodePage kNumberedCodePages[] = {
    {1250, U"cp1250", kCp1250Table}, {1251, U"cp1251", kCp1251Table},
    {204, U"cp1251", kCp1251Table}, // the Russian character set of a Windows font
    {1253, U"cp1253", kCp1253Table}, {1254, U"cp1254", kCp1254Table},
    {1255, U"cp1255", kCp1255Table}, {1256, U"cp1256", kCp1256Table},
    {1257, U"cp1257", kCp1257Table}, {1258, U"cp1258", kCp1258Table},
    {874, U"cp874", kCp874Table},    {866, U"cp866", kCp866Table},
    {850, U"cp850", kCp850Table},    {737, U"cp737", kCp737Table},
};
// Serves 1252 itself as well, which is why the list above has no entry for it.
constexpr NumberedCodePage kDefaultCodePage = {1252, U"cp1252", kCp1252Table};

// Those from 77 to 89 are the Macintosh's, whose Hebrew and Thai have their letters where Windows has them.
constexpr std::pair<int, int> kCharacterSetPages[] = {
    {0, 1252},   {2, kSymbolCodePage}, {128, 932},  {129, 949},  {134, 936},  {136, 950},  {161, 1253},
    {162, 1254}, {163, 1258},          {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874},
    {238, 1250}, {77, 10000},          {78, 10001}, {79, 10003}, {80, 10008}, {81, 10002}, {83, 1255},
    {84, 10004}, {85, 10006},          {86, 10081}, {87, 874},   {88, 10029}, {89, 10007},
};

const NumberedCodePage& findCodePage(int number)
{
    for (const NumberedCodePage& page : kNumberedCodePages) {
        if (page.number == number)
            return page;
    }
    return kDefaultCodePage;
}

// From characters back to bytes; a character that the code page lacks becomes '?'.
class ReverseTable {
public:
    // ASCII goes in first and claims page 0, then the upper half follows in rising order; were a
    // character to stand at two bytes, the higher one would win.
    explicit ReverseTable(const Char32* table)
    {
        for (int byte = 0; byte < 0x80; ++byte)
            add(Char32(byte), uint8_t(byte));
        for (int byte = 0x80; byte < 0x100; ++byte) {
            // Without this check U+FFFD would turn into some byte and take up one of the five
            // pages.
            if (table[byte - 0x80] != kReplacement)
                add(table[byte - 0x80], uint8_t(byte));
        }
    }
    // _pages points into the object's own _bytes, so a copy would point into the original.
    ReverseTable(const ReverseTable&) = delete;

    const uint8_t* const* pages() const { return _pages; }

private:
    // Splits the character into page and entry: U+0416, byte 0xC6 of cp1251, goes to entry 0x16 of
    // page 4. The character has to be below 0x10000, and a table with characters in more than five
    // pages would run past _bytes.
    void add(Char32 character, uint8_t byte)
    {
        uint8_t*& page = _pages[character >> 8];
        if (!page) {
            page = _bytes[_pageCount++];
            std::fill_n(page, 256, uint8_t('?'));
        }
        page[character & 0xFF] = byte;
    }

    // Null for a high byte that none of the characters has; check that before looking up the low
    // byte.
    uint8_t* _pages[256] = {};
    uint8_t _bytes[5][256]; // the characters of cp1252 lie in five pages, those of cp1251 in four
    int _pageCount = 0;
};

} // namespace

bool isEncodingNameAmong(const Char32* name, string_view lowerCaseNames)
{
    // The view runs up to the terminating zero, so the name must not be null.
    const std::u32string_view wanted = name;
    // Only A to Z are lowered, and only in the name; a capital in the list would never match.
    const auto isSame = [](Char32 a, char b) { return (U'A' <= a && a <= U'Z' ? a + 0x20 : a) == Char32(b); };
    while (!lowerCaseNames.empty()) {
        if (std::ranges::equal(wanted, takeSpaceSeparatedWord(lowerCaseNames), isSame))
            return true;
    }
    return false;
}

const Char32* findCharsetTable(const Char32* name)
{
    for (const Charset& charset : kCharsets) {
        if (isEncodingNameAmong(name, charset.names))
            return charset.table;
    }
    return nullptr;
}

const Char32* getCodePageTable(int codePage)
{
    return findCodePage(codePage).table;
}

const Char32* getCodePageName(int codePage)
{
    return findCodePage(codePage).name;
}

// The result may be a code page without a table here: 128 gives 932, for which getCodePageTable()
// falls back to cp1252. Callers that need a true match have to look at the number first.
int codePageOfCharacterSet(int characterSet)
{
    const auto* found = std::ranges::find(kCharacterSetPages, characterSet, &std::pair<int, int>::first);
    return found == std::end(kCharacterSetPages) ? 0 : found->second;
}

// Takes fewer names than findCharsetTable(): "latin1" finds cp1252 there but gives null here.
const uint8_t* const* findReverseCharsetTable(const Char32* name)
{
    if (isEncodingNameAmong(name, "windows-1251 cp1251")) {
        // Built on the first call that asks for it and then kept, so the pages stay valid after
        // the return.
        static const ReverseTable cp1251(kCp1251Table);
        return cp1251.pages();
    }
    if (isEncodingNameAmong(name, "windows-1252 cp1252")) {
        static const ReverseTable cp1252(kCp1252Table);
        return cp1252.pages();
    }
    return nullptr;
}
