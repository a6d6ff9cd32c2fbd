/*
 * Collects styles as the XML streams by and answers for them later. startElement remembers the
 * style or list that was opened last, and the property elements that follow fill it; fonts have to
 * come before the styles that name them, because readTextProperties looks them up at once. List
 * levels become patterns such as "%1.%2", which labelledItem fills in. The outline style goes into
 * a counter, from which nextHeadingNumber draws the number of a heading while the attributes of
 * that heading are still current.
 */
#include "formats/office/odt_styles.h"

#include "core/text/string_convert.h"
#include "style/css/font_family_list.h"

namespace {

using Name = std::u32string_view;

constexpr int kMaxListNumber = 1'000'000;
constexpr int kNoList = 0;
constexpr int kLeastBoldWeight = 600;

// A format is named by its first numerals.
WordNumberFormat numberFormatLike(Name numerals)
{
    constexpr std::pair<Name, WordNumberFormat> kFormats[] = {
        {U"", WordNoNumber},
        {U"a", WordLowerLetter},
        {U"A", WordUpperLetter},
        {U"i", WordLowerRoman},
        {U"I", WordUpperRoman},
        {U"а, б, .., аа, аб, ... (ru)", WordLowerRussian},
        {U"а, б, .., аа, бб, ... (ru)", WordLowerRussian},
        {U"А, Б, .., Аа, Аб, ... (ru)", WordUpperRussian},
        {U"А, Б, .., Аа, Бб, ... (ru)", WordUpperRussian},
        {U"01, 02, 03, ...", WordTwoDigits},
        {U"1st", WordOrdinal},
        {U"①, ②, ③, ...", WordCircledDigits},
        {U"一, 二, 三, ...", WordIdeographs},
    };
    const auto* row = std::ranges::find(kFormats, numerals, &std::pair<Name, WordNumberFormat>::first);
    // What has no row gets digits, and "1" itself is found that way.
    return row == std::end(kFormats) ? WordDigits : row->second;
}

// "1.25cm", "0.5in"; nothing for shares of the page and for other words.
std::optional<int> twipsOf(const String32& length)
{
    constexpr std::pair<Name, double> kUnits[] = {
        {U"cm", 1440 / 2.54}, {U"mm", 144 / 2.54}, {U"in", 1440}, {U"pt", 20}};
    for (const auto& [unit, twips] : kUnits) {
        // Clamped before the cast, since a double beyond the range of int has no defined result
        // there. "1.25cm" gives 708.66 and so 708, "0.5in" gives 720.
        if (double value = 0;
            length.view().ends_with(unit) && length.substr(0, length.length() - int(unit.size())).parseDouble(value))
            return int(std::clamp<double>(value * twips, -Formatting::kMaxIndent, Formatting::kMaxIndent));
    }
    return std::nullopt;
}

// The parser trims the values of attributes, but a word stands apart from its number: "Chapter 1", "§ 1", "(1)".
String32 withTrailingBlank(const String32& prefix)
{
    // "Chapter" gets a blank, "(" and "A-" do not; a single character other than "§" counts as a
    // sign, not as a word.
    const bool isWord = prefix == U"§" || (prefix.length() > 1 && Name(U"([-").find(prefix.lastChar()) == Name::npos);
    return isWord ? prefix + U" " : prefix;
}

// "%1%.%2%" means "%1.%2".
String32 patternOf(Name numbersInSigns)
{
    String32 pattern;
    bool isInNumber = false;
    for (const Char32 c : numbersInSigns) {
        // A percent sign inside a number closes it and is dropped, so "(%1%.%2%)" turns into
        // "(%1.%2)".
        if (c != '%' || !isInNumber)
            pattern += c;
        isInNumber ^= c == '%';
    }
    return pattern;
}

} // namespace

void OdtStyleReader::startElement(Name name)
{
    const String32 family = attribute(U"family");
    if (name == U"style" && (family == U"paragraph" || family == U"text")) {
        NamedStyles::Style& style = (family == U"text" ? _textStyles : _paragraphStyles).define(attribute(U"name"));
        style.parent = attribute(U"parent-style-name");
        // The pointer stays good while more styles are defined, because a map does not move its
        // elements.
        _style = &style.formatting;
        if (attribute(U"name") == U"Title")
            _style->isTitle = true;
        if (hasAttribute(U"list-style-name") && !(attribute(U"list-style-name") == U"Outline"))
            _style->listId = kNoList; // such headings are counted by the list that they stand in, or not at all
    } else if (name == U"list-style") {
        _listStyle = &(_listStyles[attribute(U"name")] = {});
        // List levels may have text properties of their own, which would otherwise go to the
        // paragraph or text style read before.
        _style = nullptr;
    } else if (name == U"outline-style") {
        _listStyle = &_outline.firstItems;
        _style = nullptr;
    } else if (_listStyle && (name == U"list-level-style-number" || name == U"outline-level-style")) {
        // Levels with bullets need no reading, as a ListItem is a bullet by default.
        readNumberedLevel(*_listStyle);
    } else if (name == U"font-face") {
        String8List families;
        splitFontFamilyList(string32ToUtf8(attribute(U"font-family")).data(), families);
        if (families.count() > 0)
            _typefaces[attribute(U"name")] = symbolFontNamed(families[0].view());
    } else if (name.ends_with(U"-style") || name == U"style" || name == U"master-styles") {
        // Has to stay behind the branches above, some of whose names end alike. Skipping the whole
        // element keeps the properties of other families, such as table cells, out of the style
        // that _style still points to.
        skipElement();
    } else if (_style && name == U"text-properties") {
        readTextProperties(*_style);
    } else if (_style && name == U"paragraph-properties") {
        readParagraphProperties(*_style);
    }
}

void OdtStyleReader::readTextProperties(Formatting& formatting) const
{
    const auto read = [&](Name property, TextMark mark, auto isOn) {
        // An absent attribute leaves the mark to the parent style; a present one settles it either
        // way, so a "normal" weight can take bold away.
        if (const String32 value = attribute(property); !value.isEmpty())
            formatting.setMark(mark, isOn(value));
    };
    const auto isDrawn = [](const String32& line) { return !(line == U"none"); };
    const auto raise = [](const String32& position) { // "super", "sub 58%", "-33% 58%"
        return position.startsWithChars(U"super")                       ? 1
               : position.startsWithChars(U"sub") || position[0] == '-' ? -1
               : position[0] == '0'                                     ? 0
                                                                        : 1;
    };
    read(U"font-weight", MarkBold,
         [](const String32& value) { return value == U"bold" || value.toInt() >= kLeastBoldWeight; });
    read(U"font-style", MarkItalic, [](const String32& value) { return !(value == U"normal"); });
    read(U"text-underline-style", MarkUnderline, isDrawn);
    read(U"text-line-through-style", MarkStrike, isDrawn);
    // Both marks are settled together: "super" also removes an inherited subscript, and "0% 100%"
    // removes either.
    read(U"text-position", MarkSuperscript, [&](const String32& value) { return raise(value) > 0; });
    read(U"text-position", MarkSubscript, [&](const String32& value) { return raise(value) < 0; });
    read(U"font-variant", MarkSmallCapitals, [](const String32& value) { return value == U"small-caps"; });
    read(U"text-transform", MarkCapitals, [](const String32& value) { return value == U"uppercase"; });
    read(U"display", MarkHidden, [](const String32& value) { return value == U"none"; });
    if (const auto typeface = _typefaces.find(attribute(U"font-name")); typeface != _typefaces.end())
        formatting.symbolFont = typeface->second;
}

void OdtStyleReader::readParagraphProperties(Formatting& formatting) const
{
    // "start" and "justify" are stored as Usual rather than left unset, so they overrule an
    // inherited centre.
    if (const String32 side = attribute(U"text-align"); !side.isEmpty())
        formatting.alignment = side == U"center"                    ? TextAlignment::Center
                               : side == U"end" || side == U"right" ? TextAlignment::Right
                                                                    : TextAlignment::Usual;
    // Another value, such as "auto", stores false and so cancels an inherited break.
    if (const String32 kind = attribute(U"break-before"); !kind.isEmpty())
        formatting.breaksPageBefore = kind == U"page";
    const auto read = [this](std::optional<int>& indent, Name attributeName) {
        // A length that twipsOf can't read leaves the indent to the parent style.
        if (const std::optional<int> twips = twipsOf(attribute(attributeName)))
            indent = twips;
    };
    read(formatting.leftIndent, U"margin-left");
    read(formatting.rightIndent, U"margin-right");
    read(formatting.firstLineIndent, U"text-indent");
}

void OdtStyleReader::readNumberedLevel(ListStyle& list) const
{
    const int level = attribute(U"level").toInt();
    // Levels count from 1 here. One beyond the list is ignored rather than clamped, or it would
    // overwrite the deepest entry.
    if (level < 1 || level > int(list.size()))
        return;
    String32 numbers;
    // Level 3 with display-levels 2 starts at 3 - 2 + 1 = 2 and gives "%2.%3". Levels above that
    // show no number are passed over, so they must have been read before this one.
    for (int shown = level - std::clamp(attribute(U"display-levels").toInt(), 1, level) + 1; shown <= level; ++shown) {
        if (shown == level || list[size_t(shown - 1)].numberFormat != WordNoNumber)
            numbers += String32(numbers.isEmpty() ? U"%" : U".%") + String32::fromInt(shown);
    }
    const WordNumberFormat format = numberFormatLike(attribute(U"num-format").view());
    String32 label = withTrailingBlank(attribute(U"num-prefix")) + (format == WordNoNumber ? String32() : numbers) +
                     attribute(U"num-suffix");
    if (hasAttribute(U"num-list-format")) // newer documents say it all in one pattern: "(%1%.%2%)"
        label = patternOf(attribute(U"num-list-format").view());
    list[size_t(level - 1)] = {.numberFormat = format, .number = listNumber(U"start-value", 1), .label = label};
}

std::optional<ListItem> OdtStyleReader::nextHeadingNumber(const Formatting& heading)
{
    // Such a heading leaves the counter as it was, so the next counted one goes on without a gap.
    if (heading.listId == kNoList || attribute(U"is-list-header") == U"true")
        return {};
    const bool restarts = attribute(U"restart-numbering") == U"true";
    return _outline.next(heading.headingLevel.value_or(1) - 1,
                         restarts ? std::optional(listNumber(U"start-value", 1)) : std::nullopt);
}

int OdtStyleReader::listNumber(Name attributeName, int absent) const
{
    const String32 text = attribute(attributeName);
    return text.isEmpty() ? absent : std::clamp(text.toInt(), 0, kMaxListNumber);
}

ListItem OdtStyleReader::firstItemOf(const String32& listStyle, int level) const
{
    const auto found = _listStyles.find(listStyle);
    // An unknown style gives bullets. Levels past the last entry borrow its format, so level 10
    // reads entry 8, but they keep their own depth.
    ListItem item =
        found == _listStyles.end() ? ListItem() : found->second[size_t(std::min(level, ListItem::kMaxLevel))];
    item.level = level;
    return item;
}
