#include "core/text/char_classes.h"
#include "style/language/text_language.h"

namespace {

struct HangingMarks {
    std::u32string_view characters;
    int percent;
    int percentBesideSpace; // French sets its guillemets off by a space, and they would hang alone
};

// The escapes are the Arabic comma, full stop, semicolon and question mark.
constexpr HangingMarks kHangingMarks[] = {
    {U"',-.`‐‘’‚‛\u060C\u06D4", 70, 70}, {U"\":;“”„‟\u061B", 50, 50}, {U"«»", 50, 20}, {U"‹›", 70, 20}, {U"–", 30, 30},
    {U"!?¡¿—…\u061F", 20, 20},           {U"()[]{}", 5, 5},
};

// Letters whose slanted or open side leaves the margin looking ragged.
constexpr std::u32string_view kLettersHangingAtStart = U"AJTVWXYvwxy";
constexpr std::u32string_view kLettersHangingAtEnd = U"AFKLTVWXYkrtvwxy";
constexpr int kLetterPercent = 5;

bool holds(std::u32string_view characters, Char32 c)
{
    return characters.find(c) != std::u32string_view::npos;
}

bool isSpace(Char32 c)
{
    return c == ' ' || c == 0x00A0 || isCharBetween(c, 0x2000, 0x200A);
}

} // namespace

int TextLanguageConfig::hangingPercentFor(bool lineEnd, bool& notPunctuation, const Char32* text, int index,
                                          int charsAfter) const
{
    const Char32 c = text[index];
    for (const HangingMarks& marks : kHangingMarks) {
        if (holds(marks.characters, c)) {
            notPunctuation = false;
            const bool besideSpace =
                lineEnd ? index > 0 && isSpace(text[index - 1]) : charsAfter > 0 && isSpace(text[index + 1]);
            return besideSpace ? marks.percentBesideSpace : marks.percent;
        }
    }
    notPunctuation = true;
    return holds(lineEnd ? kLettersHangingAtEnd : kLettersHangingAtStart, c) ? kLetterPercent : 0;
}
