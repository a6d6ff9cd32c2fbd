#include "formats/office/odt_styles.h"

namespace {

using Name = std::u32string_view;

constexpr int kMaxListNumber = 1'000'000;
constexpr int kLeastBoldWeight = 600;

const Char32* markerStyleOf(Name numberFormat)
{
    constexpr std::pair<Name, const Char32*> kStyles[] = {
        {U"", U"none"}, {U"a", U"lower-alpha"}, {U"A", U"upper-alpha"}, {U"i", U"lower-roman"}, {U"I", U"upper-roman"},
    };
    const auto* row = std::ranges::find(kStyles, numberFormat, &std::pair<Name, const Char32*>::first);
    return row == std::end(kStyles) ? U"decimal" : row->second;
}

} // namespace

void OdtStyleReader::startElement(Name name)
{
    const String32 family = attribute(U"family");
    if (name == U"style" && (family == U"paragraph" || family == U"text")) {
        NamedStyles::Style& style = (family == U"text" ? _textStyles : _paragraphStyles).define(attribute(U"name"));
        style.parent = attribute(U"parent-style-name");
        _style = &style.formatting;
    } else if (name == U"list-style") {
        _listStyle = &(_listStyles[attribute(U"name")] = {});
        _style = nullptr;
    } else if (name.ends_with(U"-style") || name == U"style" || name == U"master-styles") {
        skipElement();
    } else if (_listStyle && name == U"list-level-style-number") {
        readNumberedLevel(*_listStyle);
    } else if (_style && name == U"text-properties") {
        readTextProperties(*_style);
    } else if (_style && name == U"paragraph-properties") {
        readParagraphProperties(*_style);
    }
}

void OdtStyleReader::readTextProperties(Formatting& formatting) const
{
    const auto read = [&](Name property, TextMark mark, auto isOn) {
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
    read(U"text-position", MarkSuperscript, [&](const String32& value) { return raise(value) > 0; });
    read(U"text-position", MarkSubscript, [&](const String32& value) { return raise(value) < 0; });
    read(U"display", MarkHidden, [](const String32& value) { return value == U"none"; });
}

void OdtStyleReader::readParagraphProperties(Formatting& formatting) const
{
    if (const String32 side = attribute(U"text-align"); !side.isEmpty())
        formatting.alignment = side == U"center"                    ? TextAlignment::Center
                               : side == U"end" || side == U"right" ? TextAlignment::Right
                                                                    : TextAlignment::Usual;
    if (const String32 kind = attribute(U"break-before"); !kind.isEmpty())
        formatting.breaksPageBefore = kind == U"page";
}

void OdtStyleReader::readNumberedLevel(ListStyle& list) const
{
    if (const int level = attribute(U"level").toInt(); level >= 1 && level <= int(list.size()))
        list[size_t(level - 1)] = {.markerStyle = markerStyleOf(attribute(U"num-format").view()),
                                   .number = listNumber(U"start-value", 1)};
}

int OdtStyleReader::listNumber(Name attributeName, int absent) const
{
    const String32 text = attribute(attributeName);
    return text.isEmpty() ? absent : std::clamp(text.toInt(), 0, kMaxListNumber);
}

ListItem OdtStyleReader::firstItemOf(const String32& listStyle, int level) const
{
    const auto found = _listStyles.find(listStyle);
    ListItem item =
        found == _listStyles.end() ? ListItem() : found->second[size_t(std::min(level, ListItem::kMaxLevel))];
    item.level = level;
    return item;
}
