/*
 * Reads the styles and the numbering of a Word document into named styles and list counters. Both
 * readers, and that of the text itself, share DocxPropertyReader, so a property means the same in
 * a style as in a paragraph. Properties that an element doesn't give stay unset, which lets those
 * of an underlying style show through. The styles must be complete before the numbering is built,
 * because a definition may lead through a style to another list. After that nextItem is to be
 * called once per paragraph, in the order of the text, since each call moves a counter on.
 */
#include "formats/office/docx_styles.h"

#include "core/text/string_convert.h"

namespace {

using Name = std::u32string_view;

// Leaves the counters ample room to count on from a number in the file without overflowing an int.
constexpr int kMaxListNumber = 1'000'000;

constexpr std::pair<Name, TextMark> kSwitches[] = {
    {U"b", MarkBold},         {U"i", MarkItalic},      {U"u", MarkUnderline},   {U"strike", MarkStrike},
    {U"dstrike", MarkStrike}, {U"vanish", MarkHidden}, {U"caps", MarkCapitals}, {U"smallCaps", MarkSmallCapitals},
};

constexpr std::pair<Name, WordNumberFormat> kNumberFormats[] = {
    {U"bullet", WordBullet},
    {U"none", WordNoNumber},
    {U"lowerLetter", WordLowerLetter},
    {U"upperLetter", WordUpperLetter},
    {U"lowerRoman", WordLowerRoman},
    {U"upperRoman", WordUpperRoman},
    {U"russianLower", WordLowerRussian},
    {U"russianUpper", WordUpperRussian},
    {U"decimalZero", WordTwoDigits},
    {U"ordinal", WordOrdinal},
    {U"decimalEnclosedCircle", WordCircledDigits},
    {U"decimalEnclosedCircleChinese", WordCircledDigits},
    {U"ideographEnclosedCircle", WordCircledDigits},
    {U"chineseCounting", WordIdeographs},
    {U"chineseCountingThousand", WordIdeographs},
    {U"taiwaneseCounting", WordIdeographs},
    {U"taiwaneseCountingThousand", WordIdeographs},
    {U"japaneseCounting", WordIdeographs},
    {U"ideographDigital", WordIdeographs},
};

// Plain `decimal` has no row and gets WordDigits, just as an unknown name does.
WordNumberFormat numberFormatNamed(Name name)
{
    const auto* row = std::ranges::find(kNumberFormats, name, &std::pair<Name, WordNumberFormat>::first);
    return row == std::end(kNumberFormats) ? WordDigits : row->second;
}

// Makes any level from the file a valid index: -1 becomes 0, and one that is too deep becomes
// kMaxLevel.
size_t levelIndex(int level)
{
    return size_t(std::clamp(level, 0, ListItem::kMaxLevel));
}

// What comes before the first `style` is passed over, as there is no style to hold it. The parts
// of a table style are skipped because their formatting, say that of the first row, would
// otherwise count as the style's own.
struct StylesReader : DocxPropertyReader {
    void startElement(Name name) override
    {
        if (name == U"style")
            defineStyle();
        else if (!style)
            return;
        else if (name == U"basedOn")
            style->parent = value();
        else if (name == U"name")
            readPurpose(value());
        else if (name == U"tblStylePr")
            skipElement();
        else
            readProperty(name, style->formatting);
    }

    void defineStyle()
    {
        const String32 id = attribute(U"styleId");
        style = &styles.define(id);
        // The unnamed style gets the default one as its parent, so paragraphs that name no style
        // resolve to it. `style` is still used after this second define, which therefore must not
        // move the styles defined earlier.
        if (attribute(U"default") == U"1" && attribute(U"type") == U"paragraph")
            styles.define({}).parent = id;
    }

    // The ids are translated into the author's language; the names are not.
    void readPurpose(String32 name)
    {
        const String32 heading = U"heading ";
        name.toLowerCase();
        // Names count from 1 and outline levels from 0, so `heading 2` gives level 1, and `heading
        // 0` is no heading.
        if (int level = 0; name.startsWith(heading) && name.substr(heading.length()).parseInt(level) && level > 0)
            style->formatting.setOutlineLevel(level - 1);
        if (name == U"title")
            style->formatting.isTitle = true;
    }

    NamedStyles styles;
    // Points into `styles`; null until the first definition.
    NamedStyles::Style* style = nullptr;
};

} // namespace

// A switch without a value is on. `none` is there for underlining, whose value is a kind of line:
// `single` counts as on.
bool DocxPropertyReader::isOn() const
{
    const String32 text = value();
    return !(text == U"0" || text == U"false" || text == U"off" || text == U"none");
}

void DocxPropertyReader::readProperty(Name name, Formatting& formatting) const
{
    const String32 text = value();
    for (const auto& [element, mark] : kSwitches) {
        if (name == element)
            return formatting.setMark(mark, isOn());
    }
    if (name == U"vertAlign") {
        // Both marks are set each time, so `baseline` turns off whichever of them the style had.
        formatting.setMark(MarkSubscript, text == U"subscript");
        formatting.setMark(MarkSuperscript, text == U"superscript");
    } else if (name == U"jc") {
        // Left and justified text both count as usual.
        formatting.alignment = text == U"center"                    ? TextAlignment::Center
                               : text == U"right" || text == U"end" ? TextAlignment::Right
                                                                    : TextAlignment::Usual;
    } else if (name == U"ind") {
        readIndents(formatting);
    } else if (name == U"outlineLvl") {
        formatting.setOutlineLevel(text.toInt());
    } else if (name == U"pageBreakBefore") {
        formatting.breaksPageBefore = isOn();
    } else if (name == U"rFonts") {
        readTypeface(formatting);
    } else if (name == U"numId") {
        // Zero is stored as well: it covers the list of the style, and nextItem then finds no list
        // unless the file defines one with that number.
        formatting.listId = text.toInt();
    } else if (name == U"ilvl") {
        formatting.listLevel = text.toInt();
    }
}

// One of a theme takes the place of a named one, and holds letters.
void DocxPropertyReader::readTypeface(Formatting& formatting) const
{
    if (hasAttribute(U"asciiTheme"))
        formatting.symbolFont = SymbolFont::None;
    else if (hasAttribute(U"ascii"))
        formatting.symbolFont = symbolFontNamed(string32ToUtf8(attribute(U"ascii")).view());
}

void DocxPropertyReader::readIndents(Formatting& formatting) const
{
    // An indent that isn't given is left as it was, not set to zero.
    const auto read = [this](std::optional<int>& indent, Name attributeName, int sign = 1) {
        if (hasAttribute(attributeName))
            indent =
                sign * std::clamp(attribute(attributeName).toInt(), -Formatting::kMaxIndent, Formatting::kMaxIndent);
    };
    // `start` and `end` are other names for `left` and `right`; where both are given, the one read
    // later holds.
    read(formatting.leftIndent, U"left");
    read(formatting.leftIndent, U"start");
    read(formatting.rightIndent, U"right");
    read(formatting.rightIndent, U"end");
    read(formatting.firstLineIndent, U"firstLine");
    // Read last, so it wins over `firstLine`. A hanging indent of 360 is stored as -360: the first
    // line begins to the left of the others.
    read(formatting.firstLineIndent, U"hanging", -1);
}

NamedStyles readDocxStyles(const LVStreamRef& stream)
{
    StylesReader reader;
    reader.readXml(stream);
    return std::move(reader.styles);
}

// A paragraph may name a list whose definition only names a style, whose list has the definition that holds.
DocxNumbering::DocxNumbering(const LVStreamRef& stream, const NamedStyles& styles)
{
    // All must be read before the links are followed, as a definition may lead to a list that
    // comes later in the file.
    readXml(stream);
    for (const auto& [id, style] : _definingStyles) {
        // If definition 3 names a style whose list is 7, and list 7 uses definition 5, then 3
        // takes over the first items of 5. A style without a list leaves the definition as it was
        // read.
        const auto list = _lists.find(styles.resolve(style).listId.value_or(0));
        if (list != _lists.end())
            _definitions[id].firstItems = _definitions[list->second.definition].firstItems;
    }
}

void DocxNumbering::startElement(Name name)
{
    const int number = std::clamp(value().toInt(), 0, kMaxListNumber);
    if (name == U"abstractNum") {
        _definitionId = attribute(U"abstractNumId").toInt();
        // A std::map keeps its elements in place, so this pointer holds while more definitions are
        // added.
        _definition = &_definitions[_definitionId];
    } else if (name == U"num") {
        _list = &_lists[attribute(U"numId").toInt()];
        // A list may contain levels of its own within `lvlOverride`; without this they would
        // change the last definition read, which other lists may share.
        _definition = nullptr;
    } else if (name == U"lvl" || name == U"lvlOverride") {
        _level = levelIndex(attribute(U"ilvl").toInt());
    } else if (_definition && name == U"numFmt") {
        _definition->firstItems[_level].numberFormat = numberFormatNamed(value().view());
    } else if (_definition && name == U"isLgl") {
        _definition->firstItems[_level].isLegal = isOn();
    } else if (_definition && name == U"lvlText") {
        _definition->firstItems[_level].label = value();
    } else if (_definition && name == U"start") {
        _definition->firstItems[_level].number = number;
    } else if (_definition && name == U"numStyleLink") {
        _definingStyles[_definitionId] = value();
    } else if (_list && name == U"abstractNumId") {
        _list->definition = value().toInt();
    } else if (_list && name == U"startOverride") {
        _list->restarts[_level] = number;
    }
}

std::optional<ListItem> DocxNumbering::nextItem(const Formatting& paragraph)
{
    const auto list = paragraph.listId ? _lists.find(*paragraph.listId) : _lists.end();
    if (list == _lists.end())
        return {};
    const size_t level = levelIndex(paragraph.listLevel.value_or(0));
    // The restart is taken out as it is used. A list told to start at 5 passes that on once, and
    // its later paragraphs at this level count on.
    return _definitions[list->second.definition].next(int(level), std::exchange(list->second.restarts[level], {}));
}
