#include "worddoc/text/character_map.h"

#include "core/text/char_case.h"
#include "core/text/string_convert.h"
#include "stream/encoding/code_page_tables.h"
#include "worddoc/formatting/notes.h"
#include "worddoc/text/character_tables.h"

namespace {

constexpr char32_t kNonBreakingHyphen = 30;
constexpr char32_t kDelete = 127;
constexpr char32_t kHyphenationPoint = 0x2027;

const char32_t* tableOf(WordVersion version, bool macintosh)
{
    if (macintosh)
        return kWordMacintoshTable;
    return version == WordDos ? kCp850Table : version == Word97 ? kCp1252Table : wordWindowsTable();
}

// The 8-bit text of Word 97 is Latin-1, with the letters of Windows in place of the control characters.
char32_t toUnicode(uint16_t character, WordVersion version, bool macintosh)
{
    if (character >= 0x80 && character <= (version == Word97 ? 0x9F : 0xFF)) {
        const char32_t* table = tableOf(version, macintosh);
        return table[character - 0x80] != 0 ? table[character - 0x80] : '?';
    }
    return wordSymbolToUnicode(character);
}

WordCode referenceAt(uint32_t fileOffset)
{
    switch (wordGetNoteKind(fileOffset)) {
    case WordNoteKind::Footnote:
        return WordFootnoteReference;
    case WordNoteKind::Endnote:
        return WordEndnoteReference;
    default:
        return WordOtherNoteReference;
    }
}

} // namespace

char32_t wordTranslateChar(uint16_t character, uint32_t fileOffset, WordVersion version, bool macintosh)
{
    const char32_t code = toUnicode(character, version, macintosh);
    switch (code) {
    case WordPicture:
        return version == WordDos ? WordNothing : WordPicture; // from DOS it is the number of the page
    case WordCellEnd:
    case WordTab:
    case WordLineBreak:
    case WordPageBreak:
    case WordParagraphEnd:
    case WordColumnBreak:
        return code;
    case WordNoteMark:
        return referenceAt(fileOffset);
    case kNonBreakingHyphen:
        return '-';
    case kDelete:
    case kHyphenationPoint:
        return WordNothing;
    default:
        return code < ' ' ? char32_t(WordNothing) : code;
    }
}

char16_t wordSymbolToUnicode(uint16_t code)
{
    const size_t index = size_t(code - kWordFirstSymbolCode);
    return index < std::size(kWordSymbolTable) ? char16_t(kWordSymbolTable[index]) : char16_t(code);
}

char16_t wordToUpper(char16_t character)
{
    Char32 upper = character;
    upperCaseChars32(&upper, 1);
    return char16_t(upper);
}

void wordUtf8Encode(char16_t character, std::string& text)
{
    const Char32 unit = character;
    Char8 bytes[3];
    text.append(bytes, encodeUtf8Units(&unit, 1, bytes));
}
