/*
 * Finds the Unicode character that looks like a given place in the typefaces Symbol and Wingdings.
 * The code is first cut to 8 bits, then looked up by typeface: Wingdings has one table, while
 * Symbol takes its letters from two Greek strings and the rest from a table. A code that leads to
 * no character, or a typeface other than these two, gives a box, so callers get a visible
 * character in each case.
 */
#include "formats/office/symbol_fonts.h"

#include <algorithm>
#include <iterator>

namespace {

struct Symbol {
    uint8_t code;
    Char32 character;
};

constexpr Symbol kSymbol[] = {
    {0x22, U'∀'}, {0x24, U'∃'}, {0x27, U'∋'}, {0x2A, U'∗'}, {0x2D, U'−'}, {0x40, U'≅'}, {0x5C, U'∴'}, {0x5E, U'⊥'},
    {0xA2, U'′'}, {0xA3, U'≤'}, {0xA5, U'∞'}, {0xAB, U'↔'}, {0xAC, U'←'}, {0xAD, U'↑'}, {0xAE, U'→'}, {0xAF, U'↓'},
    {0xB0, U'°'}, {0xB1, U'±'}, {0xB2, U'″'}, {0xB3, U'≥'}, {0xB4, U'×'}, {0xB5, U'∝'}, {0xB6, U'∂'}, {0xB7, U'•'},
    {0xB8, U'÷'}, {0xB9, U'≠'}, {0xBA, U'≡'}, {0xBB, U'≈'}, {0xBC, U'…'}, {0xC6, U'∅'}, {0xC7, U'∩'}, {0xC8, U'∪'},
    {0xC9, U'⊃'}, {0xCA, U'⊇'}, {0xCC, U'⊂'}, {0xCD, U'⊆'}, {0xCE, U'∈'}, {0xCF, U'∉'}, {0xD0, U'∠'}, {0xD1, U'∇'},
    {0xD5, U'∏'}, {0xD6, U'√'}, {0xD7, U'⋅'}, {0xD8, U'¬'}, {0xD9, U'∧'}, {0xDA, U'∨'}, {0xDB, U'⇔'}, {0xDC, U'⇐'},
    {0xDE, U'⇒'}, {0xE5, U'∑'}, {0xF2, U'∫'},
};

constexpr Symbol kWingdings[] = {
    {0x22, U'✂'}, {0x28, U'☎'}, {0x2A, U'✉'}, {0x4A, U'☺'}, {0x4B, U'☺'}, {0x4C, U'☹'}, {0x6C, U'●'}, {0x6E, U'■'},
    {0x6F, U'□'}, {0x71, U'❑'}, {0x75, U'◆'}, {0x76, U'❖'}, {0x9F, U'•'}, {0xA7, U'▪'}, {0xA8, U'□'}, {0xAB, U'★'},
    {0xD8, U'➢'}, {0xDF, U'←'}, {0xE0, U'→'}, {0xE1, U'↑'}, {0xE2, U'↓'}, {0xE7, U'←'}, {0xE8, U'→'}, {0xEF, U'⇦'},
    {0xF0, U'⇨'}, {0xF3, U'⇔'}, {0xFB, U'✗'}, {0xFC, U'✓'}, {0xFD, U'☒'}, {0xFE, U'☑'},
};

// Of Symbol, from "A" and from "a" on.
constexpr std::u32string_view kGreekCapitals = U"ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ";
// Both strings need exactly 26 characters, as they are indexed by the distance from the first
// letter: "c" is 2 and gives χ.
constexpr std::u32string_view kGreekLetters = U"αβχδεφγηιϕκλμνοπθρστυϖωξψζ";

constexpr Char32 kUnknown = U'□';

template <size_t count>
Char32 lookUp(const Symbol (&table)[count], int code)
{
    const auto* row = std::ranges::find(table, code, &Symbol::code);
    // 0 means that there is no row, so no table may map a code to character 0.
    return row == std::end(table) ? 0 : row->character;
}

} // namespace

Char32 symbolCharacter(std::u32string_view typeface, int code)
{
    // Drops the offset of the private use area: 0xF0B7 and 0xB7 both become 0xB7.
    code &= 0xFF;
    Char32 character = 0;
    if (typeface == U"Wingdings") {
        character = lookUp(kWingdings, code);
    } else if (typeface == U"Symbol") {
        // Letters are tested before the table, so a row of kSymbol with a letter's code would have
        // no effect. Visible ASCII without a row, such as the digits, stands for itself.
        if (code >= 'A' && code <= 'Z')
            character = kGreekCapitals[size_t(code - 'A')];
        else if (code >= 'a' && code <= 'z')
            character = kGreekLetters[size_t(code - 'a')];
        else if (character = lookUp(kSymbol, code); !character && code > ' ' && code < 0x7F)
            character = Char32(code);
    }
    return character ? character : kUnknown;
}
