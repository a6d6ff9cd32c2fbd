/*
 * Reads CSS lengths and colors into StyleLength values, and reduces url() notations to plain
 * addresses. Both public parsers go through parseValue(), which hands a copy of the cursor to the
 * parser it is given; the helpers may therefore stop halfway without putting anything back.
 * Numbers are fixed point, with StyleLength::kOne standing for 1, and are capped rather than
 * allowed to overflow.
 */
#include "style/css/style_value.h"

#include "core/paths.h"
#include "core/text/string_convert.h"
#include "style/css/css_colors.h"
#include "style/css/css_scan.h"

namespace {

using Unit = StyleLengthUnit;

struct NamedLength {
    std::string_view name;
    // The option that must be set for the name to count; without it the name is passed over and
    // the value fails.
    bool LengthOptions::*isAllowed;
    StyleLength length;
};

// Font sizes by name are relative: x-large is one and a half rem, and smaller is 80 percent.
constexpr NamedLength kNamedLengths[] = {
    {"auto", &LengthOptions::allowAuto, StyleLength::keyword(LengthKeyword::automatic)},
    {"none", &LengthOptions::allowNone, StyleLength::keyword(LengthKeyword::none)},
    {"normal", &LengthOptions::allowNormal, StyleLength::keyword(LengthKeyword::normal)},
    {"contain", &LengthOptions::allowContainCover, StyleLength::keyword(LengthKeyword::contain)},
    {"cover", &LengthOptions::allowContainCover, StyleLength::keyword(LengthKeyword::cover)},
    {"xx-small", &LengthOptions::allowFontSizeKeywords, {Unit::rem, StyleLength::kOne * 3 / 5}},
    {"x-small", &LengthOptions::allowFontSizeKeywords, {Unit::rem, StyleLength::kOne * 3 / 4}},
    {"small", &LengthOptions::allowFontSizeKeywords, {Unit::rem, StyleLength::kOne * 8 / 9}},
    {"medium", &LengthOptions::allowFontSizeKeywords, {Unit::rem, StyleLength::kOne}},
    {"large", &LengthOptions::allowFontSizeKeywords, {Unit::rem, StyleLength::kOne * 6 / 5}},
    {"x-large", &LengthOptions::allowFontSizeKeywords, {Unit::rem, StyleLength::kOne * 3 / 2}},
    {"xx-large", &LengthOptions::allowFontSizeKeywords, {Unit::rem, StyleLength::kOne * 2}},
    {"smaller", &LengthOptions::allowFontSizeKeywords, {Unit::percent, StyleLength::kOne * 80}},
    {"larger", &LengthOptions::allowFontSizeKeywords, {Unit::percent, StyleLength::kOne * 125}},
};

// In the order of StyleLengthUnit, from px on.
constexpr std::string_view kUnitNames[] = {"px", "in",  "cm", "mm", "pt",   "pc",   "em", "ex",
                                           "ch", "rem", "vw", "vh", "vmin", "vmax", "%"};
// A unit is found by adding its index here to Unit::px, so a name added or dropped without its
// enumerator would shift the units behind it.
static_assert(int(Unit::px) + std::size(kUnitNames) - 1 == int(Unit::percent));

constexpr int kFinestFraction = 1000000; // further digits don't count

std::optional<StyleLength> parseNamedLength(const Char8*& cursor, LengthOptions options)
{
    // Accepted whatever the options say; the default value stands for it.
    if (matchKeywordIgnoreCase("inherit", cursor))
        return StyleLength{};
    for (const NamedLength& named : kNamedLengths) {
        if (options.*named.isAllowed && matchKeywordIgnoreCase(named.name, cursor))
            return named.length;
    }
    return std::nullopt;
}

// The digits behind the point, rounded to fixed point.
int parseFraction(const Char8*& cursor)
{
    int numerator = 0;
    int denominator = 1;
    for (; isAsciiDigit(uint8_t(*cursor)); ++cursor) {
        // Digits past the sixth are passed but not counted, which keeps the numerator below a
        // million.
        if (denominator < kFinestFraction) {
            numerator = numerator * 10 + (*cursor - '0');
            denominator *= 10;
        }
    }
    // Adding half the denominator rounds to nearest: ".25" gives (25 * kOne + 50) / 100. With no
    // digits behind the point the result is 0.
    return (numerator * StyleLength::kOne + denominator / 2) / denominator;
}

std::optional<int32_t> parseFixedPoint(const Char8*& cursor)
{
    const std::optional<int32_t> whole = parseDigits(cursor);
    // A point may open a number only with a digit behind it: ".5" is one, "." is not.
    if (!whole && !(cursor[0] == '.' && isAsciiDigit(uint8_t(cursor[1]))))
        return std::nullopt;
    const int fraction = matchChar('.', cursor) ? parseFraction(cursor) : 0;
    // Computed in 64 bits and capped, so a huge number becomes the largest value. Its negative
    // fits in 32 bits too.
    return int32_t(std::min<int64_t>(int64_t(whole.value_or(0)) * StyleLength::kOne + fraction, INT32_MAX));
}

std::optional<StyleLength> parseNumericLength(const Char8*& cursor, LengthOptions options)
{
    const bool isNegative = matchChar('-', cursor);
    if (!isNegative)
        matchChar('+', cursor);
    const std::optional<int32_t> number = parseFixedPoint(cursor);
    // "-0" passes even where negative lengths are not allowed.
    if (!number || (isNegative && *number != 0 && !options.allowNegative))
        return std::nullopt;

    // A bare zero is a length in px. Any other number without a unit stays unspecified, for the
    // caller to interpret.
    Unit unit = *number == 0 ? Unit::px : Unit::unspecified;
    if (const std::optional<int> index = matchKeywordOf(kUnitNames, cursor))
        unit = Unit(int(Unit::px) + *index);
    else if (isIdentifierStart(*cursor) || *cursor == ',') // an unknown unit, or "0,5em"
        return std::nullopt;
    if (unit == Unit::percent && !options.allowPercent)
        return std::nullopt;
    return StyleLength{unit, isNegative ? -*number : *number};
}

std::optional<StyleLength> parseHexColor(const Char8*& cursor)
{
    const Char8* start = cursor;
    while (hexDigitValue(uint8_t(*cursor)) >= 0)
        ++cursor;
    // All hex digits in a row are counted first, so a run of 4, 5 or 8 is refused instead of being
    // cut to a shorter color.
    const bool isShort = cursor - start == 3;
    if (!isShort && cursor - start != 6)
        return std::nullopt;

    Color32 color = 0;
    for (const Char8 digit : std::string_view(start, cursor)) {
        const auto value = Color32(hexDigitValue(uint8_t(digit)));
        // Multiplying by 0x11 doubles a digit: "f80" becomes ff, 88, 00, the same as "ff8800". In
        // the long form each digit adds its own four bits.
        color = isShort ? color << 8 | value * 0x11 : color << 4 | value;
    }
    return StyleLength::rgb(color);
}

std::optional<StyleLength> parseColor(const Char8*& cursor)
{
    // After the mark only hex digits will do; a failure there doesn't fall back to the names
    // below.
    if (matchChar('#', cursor))
        return parseHexColor(cursor);
    if (matchKeywordIgnoreCase("transparent", cursor))
        return StyleLength::keyword(LengthKeyword::transparent);
    if (matchKeywordIgnoreCase("currentcolor", cursor))
        return StyleLength::keyword(LengthKeyword::currentColor);
    if (matchKeyword("inherit", cursor))
        return StyleLength{};
    if (matchKeyword("none", cursor))
        return StyleLength{Unit::unspecified, 0};
    if (const std::optional<Color32> color = matchColorName(cursor))
        return StyleLength::rgb(*color);
    return std::nullopt;
}

// Passes the spaces before a value, and changes nothing unless the value is there.
template <class Parse>
bool parseValue(const Char8*& cursor, StyleLength& result, Parse parse)
{
    const Char8* text = cursor;
    skipSpacesAndComments(text);
    const std::optional<StyleLength> value = parse(text);
    if (!value)
        return false;
    result = *value;
    cursor = text;
    return true;
}

// Takes one of the marks off each end that has one, and the white space around what is left.
std::string_view unwrapped(std::string_view text, std::string_view openingMarks, std::string_view closingMarks)
{
    if (!text.empty() && openingMarks.find(text.front()) != std::string_view::npos)
        text.remove_prefix(1);
    // Tested again because the text may have been a single opening mark and is now empty.
    if (!text.empty() && closingMarks.find(text.back()) != std::string_view::npos)
        text.remove_suffix(1);
    return trimmed(text);
}

} // namespace

bool parseStyleLength(const Char8*& cursor, StyleLength& length, LengthOptions options)
{
    return parseValue(cursor, length, [options](const Char8*& text) {
        // A leading letter decides for the names, so signs, digits and a leading point go to the
        // number parser.
        return isAsciiLetter(uint8_t(*text)) ? parseNamedLength(text, options) : parseNumericLength(text, options);
    });
}

bool parseStyleColor(const Char8*& cursor, StyleLength& color)
{
    return parseValue(cursor, color, parseColor);
}

void normalizeCssUrl(String8& url, const String32& codeBase)
{
    const Char8* start = url.begin();
    while (isWhitespace(uint8_t(*start)))
        ++start;
    matchKeywordIgnoreCase("url", start);
    // The parentheses go first because the quotes are inside them: from ( "a b.png" ) the inner
    // call leaves "a b.png" in its quotes, and the outer one takes those off. The result is a view
    // into `url`, so both branches below build a new string before they assign.
    const std::string_view address = unwrapped(unwrapped(trimmed({start, url.end()}), "(", ")"), "\"'", "\"'");

    // Embedded image data is no path, and joining it to a folder would spoil it.
    if (codeBase.isEmpty() || address.starts_with("data:image"))
        url = String8(address.data(), int(address.size()));
    else
        url = string32ToUtf8(LVJoinRelativePath(codeBase, decodeUtf8(address)));
}
