#include "stream/encoding/symbol_fonts.h"

#include <algorithm>

#include "core/text/char_classes.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/encoding/code_page_tables.h"

namespace {

constexpr Char32 kFirstPlace = ' ';
constexpr Char32 kPrivatePage = 0xF000; // where Windows puts these typefaces
constexpr Char32 kNone = U'\uFFFD';     // in the tables: what no other typeface shows

// clang-format off

constexpr std::u32string_view kSymbol =
    U" !∀#∃%&∍()∗+,−./"
    U"0123456789:;<’>?"
    U"”“ΒΧΔΕΦΓΗΙϑΚΛΜΝΟ"
    U"ΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    U"�αβχδεφγηιϕκλμνο"
    U"πθρστυϖωξψζ{|}∼�"
    U"����������������"
    U"���•������������"
    U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓"
    U"°±″≥×∝∂•÷≠≡≈…|⎯↵"
    U"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉"
    U"∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    U"⋄〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪"
    U"�〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭�";

constexpr std::u32string_view kWingdings =
    U" ✏✂✁����☎✆✉�����"
    U"�������⌨������✇✍"
    U"✍✌���☜☞☝☟�☺😐☹�☠⚐"
    U"⚑✈☼�❄✝✞�✠✡☪☯�☸♈♉"
    U"♊♋♌♍♎♏♐♑♒♓�&●❍■□"
    U"□❑❒◆◆◆❖◆⌧�⌘❀✿❝❞�"
    U"�①②③④⑤⑥⑦⑧⑨⑩�❶❷❸❹"
    U"❺❻❼❽❾❿��������·•"
    U"▪○○○◉◎❍▪□�✦★✶✴✹✵"
    U"���⌑�✪✰���������"
    U"����������������"
    U"�����⌫⌦�➢���➲��←"
    U"→↑↓↖↗↙↘←→↑↓↖↗↙↘⇦"
    U"⇨⇧⇩⇔⇕⇖⇗⇙⇘▭▫✗✓☒☑�";

// clang-format on

static_assert(kSymbol.size() == 0x100 - kFirstPlace && kWingdings.size() == kSymbol.size());

constexpr std::pair<std::string_view, SymbolFont> kTypefaces[] = {
    {"Symbol", SymbolFont::Symbol},     {"Wingdings", SymbolFont::Wingdings}, {"Wingdings 2", SymbolFont::Other},
    {"Wingdings 3", SymbolFont::Other}, {"Webdings", SymbolFont::Other},
};

// The place that a letter of Windows' western code page stands for: texts in these typefaces are decoded with it.
Char32 placeOfLetter(Char32 letter)
{
    const Char32* const end = kCp1252Table + 0x20; // from 0xA0 on, it is Latin-1
    const Char32* found = std::find(kCp1252Table, end, letter);
    return found == end ? letter : 0x80 + Char32(found - kCp1252Table);
}

} // namespace

SymbolFont symbolFontNamed(std::string_view typeface)
{
    for (const auto& [name, font] : kTypefaces) {
        if (equalIgnoringCase(typeface, name))
            return font;
    }
    return SymbolFont::None;
}

Char32 symbolCharacter(SymbolFont font, Char32 place)
{
    const size_t index = (place & 0xFF) - kFirstPlace;
    if (index == 0)
        return ' ';
    const std::u32string_view table = font == SymbolFont::Symbol      ? kSymbol
                                      : font == SymbolFont::Wingdings ? kWingdings
                                                                      : std::u32string_view();
    return index < table.size() && table[index] != kNone ? table[index] : kUnknownSymbol;
}

void showSymbols(SymbolFont font, std::span<Char32> text)
{
    for (Char32& c : text) {
        if (isCharBetween(c, kPrivatePage | kFirstPlace, kPrivatePage | 0xFF))
            c = symbolCharacter(font == SymbolFont::None ? SymbolFont::Symbol : font, c);
        else if (const Char32 place = font == SymbolFont::None ? 0 : placeOfLetter(c);
                 isCharBetween(place, kFirstPlace, 0xFF) && place != kNoBreakSpace)
            c = symbolCharacter(font, place);
    }
}
