#include "stream/encoding/symbol_fonts.h"

#include <algorithm>

#include "core/text/char_classes.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/encoding/code_page_tables.h"

namespace {

constexpr Char32 kFirstPlace = ' ';
constexpr Char32 kPrivatePage = 0xF000; // where Windows puts these typefaces
constexpr char16_t kNone = u'\uFFFD';   // in the tables: what no other typeface shows

// Of 16 bits, as the reader of Word's binary documents passes them on.
// clang-format off

constexpr std::u16string_view kSymbol =
    u" !∀#∃%&∋()∗+,−./"
    u"0123456789:;<’>?"
    u"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟ"
    u"ΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    u"�αβχδεφγηιϕκλμνο"
    u"πθρστυϖωξψζ{|}∼�"
    u"����������������"
    u"���•������������"
    u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓"
    u"°±″≥×∝∂•÷≠≡≈…|⎯↵"
    u"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉"
    u"∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    u"⋄〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪"
    u"�〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭�";

constexpr std::u16string_view kWingdings =
    u" ✏✂✁����☎✆✉�����"
    u"�������⌨������✇✍"
    u"✍✌���☜☞☝☟�☺☺☹�☠⚐"
    u"⚑✈☼�❄✝✞�✠✡☪☯�☸♈♉"
    u"♊♋♌♍♎♏♐♑♒♓�&●❍■□"
    u"□❑❒◆◆◆❖◆⌧�⌘❀✿❝❞�"
    u"�①②③④⑤⑥⑦⑧⑨⑩�❶❷❸❹"
    u"❺❻❼❽❾❿��������·•"
    u"▪○○○◉◎❍▪□�✦★✶✴✹✵"
    u"���⌑�✪✰���������"
    u"����������������"
    u"�����⌫⌦�➢���➲��←"
    u"→↑↓↖↗↙↘←→↑↓↖↗↙↘⇦"
    u"⇨⇧⇩⇔⇕⇖⇗⇙⇘▭▫✗✓☒☑�";

// clang-format on

static_assert(kSymbol.size() == 0x100 - kFirstPlace && kWingdings.size() == kSymbol.size());

constexpr std::pair<std::string_view, SymbolFont> kTypefaces[] = {
    {"Symbol", SymbolFont::Symbol},     {"Wingdings", SymbolFont::Wingdings}, {"Wingdings 2", SymbolFont::Other},
    {"Wingdings 3", SymbolFont::Other}, {"Webdings", SymbolFont::Other},
};

// The place that a letter stands for: texts in these typefaces are decoded with Windows' western code page. Symbol has
// nothing where that has "•" and "…", so there they are meant as they stand.
Char32 placeOfLetter(SymbolFont font, Char32 letter)
{
    const Char32* const end = kCp1252Table + 0x20; // from 0xA0 on, it is Latin-1
    const Char32* found = font == SymbolFont::Symbol ? end : std::find(kCp1252Table, end, letter);
    return found == end ? letter : 0x80 + Char32(found - kCp1252Table);
}

bool isPrivatePlace(Char32 c)
{
    return isCharBetween(c, kPrivatePage | kFirstPlace, kPrivatePage | 0xFF);
}

bool isGreekOrLater(Char32 c)
{
    return c >= 0x370 && isLetterChar(c);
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
    const std::u16string_view table = font == SymbolFont::Symbol      ? kSymbol
                                      : font == SymbolFont::Wingdings ? kWingdings
                                                                      : std::u16string_view();
    return index < table.size() && table[index] != kNone ? table[index] : kUnknownSymbol;
}

void showSymbols(SymbolFont font, std::span<Char32> text)
{
    if (font == SymbolFont::None && std::none_of(text.begin(), text.end(), isPrivatePlace)) // nearly all texts
        return;
    // A text that has its Greek letters already isn't written in places: "α-helix" stays.
    const bool hasPlaces = font != SymbolFont::None && std::ranges::none_of(text, isGreekOrLater);
    for (Char32& c : text) {
        if (isPrivatePlace(c))
            c = symbolCharacter(font == SymbolFont::None ? SymbolFont::Symbol : font, c);
        else if (const Char32 place = hasPlaces ? placeOfLetter(font, c) : 0;
                 isCharBetween(place, kFirstPlace, 0xFF) && place != kNoBreakSpace)
            c = symbolCharacter(font, place);
    }
}
