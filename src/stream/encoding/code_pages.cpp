#include "stream/encoding/code_pages.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "stream/encoding/code_page_tables.h"

namespace {

constexpr Char32 kReplacement = 0xFFFD; // of a byte without a character

struct CharsetTableEntry {
    const Char8* name;
    const Char32* table;
};

constexpr CharsetTableEntry kCharsetTables[] = {
    {"windows-1250", kCp1250Table},
    {"cp1250", kCp1250Table},
    {"windows-1251", kCp1251Table},
    {"cp1251", kCp1251Table},
    {"iso-8859-5", kIso8859_5Table},
    {"iso_8859-5", kIso8859_5Table},
    {"iso8859-5", kIso8859_5Table},
    {"windows-1252", kCp1252Table},
    {"cp1252", kCp1252Table},
    {"iso-8859-1", kCp1252Table},
    {"iso_8859-1", kCp1252Table},
    {"iso8859-1", kCp1252Table},
    {"latin-1", kCp1252Table},
    {"windows-1253", kCp1253Table},
    {"cp1253", kCp1253Table},
    {"windows-1254", kCp1254Table},
    {"cp1254", kCp1254Table},
    {"windows-1257", kCp1257Table},
    {"cp1257", kCp1257Table},
    {"cp775", kCp775Table},
    {"cp737", kCp737Table},
    {"cp866", kCp866Table},
    {"windows-866", kCp866Table},
    {"cp850", kCp850Table},
    {"windows-850", kCp850Table},
    {"cp852", kCp852Table},
    {"windows-852", kCp852Table},
    {"koi-8r", kKoi8rTable},
    {"koi8r", kKoi8rTable},
    {"koi8-r", kKoi8rTable},
    {"cp10000", kMacRomanTable},
    {"cp10004", kMacArabicTable},
    {"cp10006", kMacGreekTable},
    {"cp10007", kMacCyrillicTable},
    {"cp10029", kMacCentralEuropeTable},
    {"cp10081", kMacTurkishTable},
    {"iso8859-2", kIso8859_2Table},
    {"iso-8859-2", kIso8859_2Table},
    {"iso8859_2", kIso8859_2Table},
    {"latin-2", kIso8859_2Table},
    {"latin-5", kIso8859_2Table},
    {"iso8859-16", kIso8859_16Table},
    {"iso-8859-16", kIso8859_16Table},
    {"iso8859_16", kIso8859_16Table},
};

struct NumberedCodePage {
    int number;
    const Char32* name;
    const Char32* table;
};

constexpr NumberedCodePage kNumberedCodePages[] = {
    {1250, U"cp1250", kCp1250Table}, {1251, U"cp1251", kCp1251Table},
    {204, U"cp1251", kCp1251Table}, // the Russian character set of a Windows font
    {1253, U"cp1253", kCp1253Table}, {1254, U"cp1254", kCp1254Table},
    {1257, U"cp1257", kCp1257Table}, {866, U"cp866", kCp866Table},
    {850, U"cp850", kCp850Table},    {737, U"cp737", kCp737Table},
};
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
    explicit ReverseTable(const Char32* table)
    {
        for (int byte = 0; byte < 0x80; ++byte)
            add(Char32(byte), uint8_t(byte));
        for (int byte = 0x80; byte < 0x100; ++byte) {
            if (table[byte - 0x80] != kReplacement)
                add(table[byte - 0x80], uint8_t(byte));
        }
    }
    ReverseTable(const ReverseTable&) = delete;

    const uint8_t* const* pages() const { return _pages; }

private:
    void add(Char32 character, uint8_t byte)
    {
        uint8_t*& page = _pages[character >> 8];
        if (!page) {
            page = _bytes[_pageCount++];
            std::fill_n(page, 256, uint8_t('?'));
        }
        page[character & 0xFF] = byte;
    }

    uint8_t* _pages[256] = {};
    uint8_t _bytes[5][256]; // the characters of cp1252 lie in five pages, those of cp1251 in four
    int _pageCount = 0;
};

} // namespace

bool isSameEncodingName(const Char32* name, const Char8* lowerCaseName)
{
    for (;; ++name, ++lowerCaseName) {
        const Char32 c = U'A' <= *name && *name <= U'Z' ? *name + 0x20 : *name;
        if (c != Char32(*lowerCaseName))
            return false;
        if (c == 0)
            return true;
    }
}

const Char32* findCharsetTable(const Char32* name)
{
    for (const CharsetTableEntry& entry : kCharsetTables) {
        if (isSameEncodingName(name, entry.name))
            return entry.table;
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

int codePageOfCharacterSet(int characterSet)
{
    const auto* found = std::ranges::find(kCharacterSetPages, characterSet, &std::pair<int, int>::first);
    return found == std::end(kCharacterSetPages) ? 0 : found->second;
}

const uint8_t* const* findReverseCharsetTable(const Char32* name)
{
    if (isSameEncodingName(name, "windows-1251") || isSameEncodingName(name, "cp1251")) {
        static const ReverseTable cp1251(kCp1251Table);
        return cp1251.pages();
    }
    if (isSameEncodingName(name, "windows-1252") || isSameEncodingName(name, "cp1252")) {
        static const ReverseTable cp1252(kCp1252Table);
        return cp1252.pages();
    }
    return nullptr;
}
