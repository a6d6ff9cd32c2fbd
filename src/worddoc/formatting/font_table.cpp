// Behind the table's own head, a description of each font (FFN): the length of what follows, the kind and weight of the
// font, its character set, and later its name, which ends with a 0. Word 97 has more before the name, in two-byte text.
#include "worddoc/formatting/font_table.h"

#include "stream/encoding/code_pages.h"
#include "worddoc/storage/word_source.h"

namespace {

constexpr uint32_t kFontsField6 = 0xD0;
constexpr uint32_t kFontsField8 = 0x112;
constexpr uint32_t kCharacterSetField = 4;
constexpr uint8_t kSymbolSet = 2;
constexpr int kFirstWindowsPage = 1250;
constexpr int kWesternPage = 1252;
constexpr int kLastWindowsPage = 1258;

// Western, Thai and the Macintosh's fonts leave it to the document. Characters of two bytes and signs have no table;
// their code pages are the ones with smaller numbers.
const char32_t* codePageOf(uint8_t characterSet)
{
    const int codePage = codePageOfCharacterSet(characterSet);
    const bool isWindowsPage = codePage >= kFirstWindowsPage && codePage <= kLastWindowsPage;
    return isWindowsPage && codePage != kWesternPage ? getCodePageTable(codePage) : nullptr;
}

std::string readName(WordBytes name, uint32_t characterSize)
{
    std::string ascii;
    for (; name.u8(0) != 0; name = name.from(characterSize))
        ascii += char(name.u8(0));
    return ascii;
}

} // namespace

std::vector<WordFont> wordReadFonts(const WordSource& source)
{
    std::vector<WordFont> fonts;
    if (source.version < Word6)
        return fonts;
    const bool isWord97 = source.version == Word97;
    const std::vector<uint8_t> bytes = source.tableAt(isWord97 ? kFontsField8 : kFontsField6);
    for (WordBytes font = WordBytes(bytes).from(isWord97 ? 4 : 2); font.size() > 0; font = font.from(1 + font.u8(0))) {
        const WordBytes description = font.part(0, 1 + font.u8(0));
        const uint8_t characterSet = description.u8(kCharacterSetField);
        fonts.push_back({isWord97 ? readName(description.from(40), 2) : readName(description.from(6), 1),
                         characterSet == kSymbolSet, codePageOf(characterSet)});
    }
    return fonts;
}
