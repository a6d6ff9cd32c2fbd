/*
 * Turns a stored character into Unicode in two steps: first by the code page or symbol font that
 * applies to it, then by sorting out the control codes that the conversion acts on. The generation
 * of the document and the font decide the first step; the second gives a code of WordCode, a plain
 * character, or WordNothing for what isn't shown.
 */
#include "worddoc/text/character_map.h"

#include "core/text/char_case.h"
#include "core/text/string_convert.h"
#include "stream/encoding/code_page_tables.h"
#include "stream/encoding/symbol_fonts.h"
#include "worddoc/text/character_tables.h"
#include "worddoc/word_document.h"

namespace {

constexpr uint16_t kSymbolPage = 0xF000; // in the private use area
constexpr char32_t kNonBreakingHyphen = 30;
constexpr char32_t kDelete = 127;
constexpr char32_t kHyphenationPoint = 0x2027;

// Null for a number outside the font list; the callers then go on without a font.
const WordFont* fontOf(const WordDocument& document, uint16_t fontNumber)
{
    return fontNumber < document.fonts.size() ? &document.fonts[fontNumber] : nullptr;
}

// The order matters: a Macintosh file uses its own table whatever its version, and the code page
// of a font counts only for the Windows generations before Word 97.
const char32_t* tableOf(const WordOrigin& origin, const WordFont* font)
{
    if (origin.isMacFile)
        return kWordMacintoshTable;
    if (origin.version == WordDos)
        return kCp850Table;
    if (origin.version == Word97)
        return kCp1252Table;
    return font && font->codePage ? font->codePage : origin.windowsTable;
}

// The tables begin at 0x80, so a lower byte must not come here.
char16_t fromTable(const char32_t* table, uint16_t byte)
{
    constexpr char32_t kUnassigned = 0xFFFD;
    return table[byte - 0x80] != kUnassigned ? char16_t(table[byte - 0x80]) : u'?';
}

// The 8-bit text of Word 97 is Latin-1, with the letters of Windows in place of the control characters.
char32_t toUnicode(const WordDocument& document, uint16_t character, uint16_t fontNumber)
{
    const bool isWord97 = document.origin.version == Word97;
    const WordFont* font = fontOf(document, fontNumber);
    // Before Word 97 a symbol is stored as a bare byte: 0xB7 becomes 0xF0B7 and is then looked up.
    // Codes below the space keep their meaning as control codes in these fonts too.
    if (!isWord97 && font && font->hasSymbols && character >= ' ' && character <= 0xFF)
        return wordSymbolToUnicode(document, fontNumber, kSymbolPage | character);
    if (character >= 0x80 && character <= (isWord97 ? 0x9F : 0xFF))
        return fromTable(tableOf(document.origin, font), character);
    return wordSymbolToUnicode(document, fontNumber, character);
}

// The mark in the text is the same for all notes; only its place in the file tells which kind it
// is.
WordCode referenceAt(const WordNotes& notes, uint32_t fileOffset)
{
    switch (wordGetNoteKind(notes, fileOffset)) {
    case WordNoteKind::Footnote:
        return WordFootnoteReference;
    case WordNoteKind::Endnote:
        return WordEndnoteReference;
    default:
        return WordOtherNoteReference;
    }
}

} // namespace

char32_t wordTranslateChar(const WordDocument& document, uint16_t character, uint32_t fileOffset, uint16_t fontNumber)
{
    const char32_t code = toUnicode(document, character, fontNumber);
    switch (code) {
    case WordPicture:
        return document.origin.version == WordDos ? WordNothing : WordPicture; // from DOS it is the number of the page
    case WordCellEnd:
    case WordTab:
    case WordLineBreak:
    case WordPageBreak:
    case WordParagraphEnd:
    case WordColumnBreak:
        return code;
    case WordNoteMark:
        return referenceAt(document.notes, fileOffset);
    case kNonBreakingHyphen:
        return '-';
    case kDelete:
    case kHyphenationPoint:
        return WordNothing;
    default:
        // Control codes without a case above vanish here.
        return code < ' ' ? char32_t(WordNothing) : code;
    }
}

// Some fonts that hold the letters of a language call themselves fonts of symbols, too.
char16_t wordSymbolToUnicode(const WordDocument& document, uint16_t fontNumber, uint16_t code)
{
    if (code < (kSymbolPage | ' ') || code > (kSymbolPage | 0xFF))
        return code;
    const WordFont* font = fontOf(document, fontNumber);
    const SymbolFont symbols = font ? symbolFontNamed(font->typeface) : SymbolFont::None;
    // This relies on the order of the enumeration: None and Symbol must not come after Symbol, or
    // the cases below would be passed over.
    if (symbols > SymbolFont::Symbol)
        return char16_t(symbolCharacter(symbols, code));
    // The low byte is then an ordinary letter: 0xF041 gives A, and from 0x80 on the Windows table
    // decides.
    if (font && font->hasSymbols && symbols == SymbolFont::None)
        return uint8_t(code) < 0x80 ? uint8_t(code) : fromTable(kCp1252Table, uint8_t(code));
    // Left are the Symbol font itself and codes whose font is missing or doesn't claim to hold
    // symbols.
    const char32_t symbol = symbolCharacter(SymbolFont::Symbol, code);
    return symbol != kUnknownSymbol ? char16_t(symbol) : u'?';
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
    // Three bytes are enough for any 16-bit unit; 0x20AC takes all three.
    Char8 bytes[3];
    text.append(bytes, encodeUtf8Units(&unit, 1, bytes));
}
