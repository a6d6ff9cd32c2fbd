#include "stream/plain_text/pml_import.h"

#include <algorithm>
#include <string_view>

#include "core/log.h"
#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "stream/encoding/code_pages.h"
#include "stream/plain_text/text_lines.h"
#include "stream/plain_text/text_parser.h"

namespace {

constexpr Char32 kEncoding[] = U"windows-1252"; // the only one that the language knows
constexpr Char32 kLink = 'q';

const Char32* styleTag(Char32 letter)
{
    switch (letter) {
    case 'i':
        return U"i";
    case 'u':
        return U"u";
    case 'o':
        return U"strikethrough";
    case kLink:
        return U"a";
    default: // two kinds of bold
        return U"b";
    }
}

// Reads ="value" and moves `pos` behind it.
bool readValue(const String32& line, int& pos, String32& value)
{
    std::u32string_view rest = line.view().substr(std::min(pos, line.length()));
    if (!rest.starts_with(U"=\""))
        return false;
    size_t end = std::min(rest.find('"', 2), rest.size());
    value = line.substr(pos + 2, int(end) - 2);
    pos = std::min(pos + int(end) + 1, line.length());
    return true;
}

} // namespace

void TextLineQueue::DoPMLImport()
{
    ZRLog::writeDebug("DoPMLImport()");
    _lines.clear();
    if (!_parser.hasByteOrderMark())
        _parser.selectEncoding(kEncoding);
    _parser.rewind();
    PmlImporter importer(_tags);
    while (!_parser.atEnd() && !_parser.isStopRequested()) {
        importer.importLine(_parser.readLine(LVTextParser::kMaxParaLength));
        _parser.reportProgress();
    }
    importer.finish();
}

PmlImporter::PmlImporter(TagWriter tags) : _tags(tags), _byteTable(findCharsetTable(kEncoding)) {}

void PmlImporter::importLine(const String32& line)
{
    for (int pos = 0; pos < line.length();) {
        int next = line[pos] == '\\' ? importCommand(line, pos) : pos;
        if (next == pos) {
            next = line.findCharFrom('\\', pos + 1);
            if (next < 0)
                next = line.length();
            addText(line.substr(pos, next - pos));
        }
        pos = next;
    }
    endParagraph();
}

void PmlImporter::finish()
{
    closeSection();
}

// -- commands ---------------------------------------------------------------------------------------------------------

int PmlImporter::importCommand(const String32& line, int pos)
{
    constexpr std::u32string_view kCharacterCommands = U"-\\Ua";
    constexpr std::u32string_view kValueCommands = U"CTQqmw";
    Char32 letter = line[pos + 1];
    if (kCharacterCommands.find(letter) != kCharacterCommands.npos)
        return importCharacter(line, pos);
    if (kValueCommands.find(letter) != kValueCommands.npos)
        return importValueCommand(line, pos);
    if (!importToggle(letter))
        return pos;
    int levelLength = letter == 'X' ? 1 : 0;
    return std::min(pos + 2 + levelLength, line.length());
}

int PmlImporter::importCharacter(const String32& line, int pos)
{
    const Char32* digits = line.data() + pos + 2;
    int character = 0;
    int length = 2;
    switch (line[pos + 1]) {
    case '-':
        character = kSoftHyphen;
        break;
    case '\\':
        character = '\\';
        break;
    case 'U':
        character = parseHexChars32(digits, 4);
        length += 4;
        break;
    default:
        character = parseDecimalChars32(digits, 3);
        if (character >= 0x80)
            character = character <= 0xFF ? int(_byteTable[character - 0x80]) : 0;
        length += 3;
    }
    if (character <= 0)
        return pos;
    const Char32 text[] = {Char32(character), 0};
    addText(text);
    return pos + length;
}

int PmlImporter::importValueCommand(const String32& line, int pos)
{
    Char32 letter = line[pos + 1];
    int end = pos + 2;
    if (letter == kLink && _styles.find(kLink) != _styles.npos) {
        toggleStyle(kLink);
        return end;
    }

    String32 value;
    int valueStart = letter == 'C' ? end + 1 : end; // behind the level
    if (readValue(line, valueStart, value))
        end = valueStart;
    if (letter == 'w') {
        endParagraph();
        _tags.empty(U"hr");
    }
    if (value.isEmpty())
        return end;

    if (letter == 'Q' || letter == 'm' || letter == kLink) {
        writeText();
        openParagraph();
    }
    if (letter == 'Q') {
        _tags.openWith(U"a", U"name", value);
        _tags.close(U"a");
    } else if (letter == 'm') {
        _tags.emptyWith(U"img", U"src", value);
    } else if (letter == kLink) {
        _tags.openWith(U"a", U"href", value);
        _styles += kLink;
    }
    return end;
}

bool PmlImporter::importToggle(Char32 letter)
{
    switch (letter) {
    case 'B':
    case 'b':
    case 'i':
    case 'u':
    case 'o':
        toggleStyle(letter);
        return true;
    case 'd': // sizes and fonts
    case 'l':
    case 'n':
    case 's':
        return true;
    case 'c':
    case 'r':
        endParagraph();
        _alignment = _alignment == 0 ? letter : 0;
        return true;
    case 't':
        _isIndented = !_isIndented;
        return true;
    case 'v':
        _isInvisible = !_isInvisible;
        return true;
    case 'p':
        startSection();
        return true;
    case 'x':
    case 'X':
        toggleTitle(letter == 'x');
        return true;
    default:
        return false;
    }
}

// -- text and styles --------------------------------------------------------------------------------------------------

void PmlImporter::addText(const String32& text)
{
    if (!_isInvisible)
        _text += text;
}

// Blanks alone start no paragraph.
void PmlImporter::writeText()
{
    size_t start = _inParagraph ? 0 : _text.view().find_first_not_of(U" \t");
    if (start < size_t(_text.length())) {
        String32 text = _text.substr(int(start));
        openParagraph();
        _tags.text(text.view());
    }
    _text.clear();
}

void PmlImporter::toggleStyle(Char32 letter)
{
    writeText();
    size_t index = _styles.find(letter);
    if (index == _styles.npos) {
        _styles += letter;
        openStyles(_styles.size() - 1);
        return;
    }
    closeStyles(index);
    _styles.erase(index, 1);
    openStyles(index); // those that were opened later go on
}

void PmlImporter::openStyles(size_t first)
{
    for (size_t i = first; _inParagraph && i < _styles.size(); ++i)
        _tags.open(styleTag(_styles[i]));
}

void PmlImporter::closeStyles(size_t first)
{
    for (size_t i = _styles.size(); _inParagraph && i > first; --i)
        _tags.close(styleTag(_styles[i - 1]));
}

// -- structure --------------------------------------------------------------------------------------------------------

void PmlImporter::openParagraph()
{
    if (_inParagraph)
        return;
    String32 style;
    if (_isIndented)
        style += U"margin-left: 15%; ";
    if (_alignment == 'c')
        style += _isIndented ? U"text-align: center; " : U"text-align: center; text-indent: 0px; ";
    if (_alignment == 'r')
        style += U"text-align: right; ";

    if (style.isEmpty())
        _tags.open(U"p");
    else
        _tags.openWith(U"p", U"style", style);
    _inParagraph = true;
    openStyles(0);
}

void PmlImporter::endParagraph()
{
    writeText();
    if (!_inParagraph)
        return;
    closeStyles(0);
    _tags.close(U"p");
    _inParagraph = false;
}

void PmlImporter::toggleTitle(bool startsSection)
{
    endParagraph();
    if (_inTitle) {
        _tags.close(U"title");
    } else {
        if (startsSection)
            startSection();
        _tags.open(U"title");
    }
    _inTitle = !_inTitle;
}

void PmlImporter::startSection()
{
    closeSection();
    _tags.openWith(U"section", U"id", U"_section" + String32::fromInt(++_sectionCount));
    _inSection = true;
}

void PmlImporter::closeSection()
{
    endParagraph();
    if (_inTitle)
        _tags.close(U"title");
    if (_inSection)
        _tags.close(U"section");
    _inTitle = _inSection = _isIndented = false;
}
