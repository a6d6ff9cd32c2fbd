#include "stream/plain_text/text_lines.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string_view>

#include "core/log.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/plain_text/text_parser.h"

namespace {

constexpr int kTabWidth = 8;

// The layout shows in so many lines; long ones hold a whole book in that number, and few of them say enough.
constexpr int kMeasuredLines = 2000;
constexpr int kMeasuredChars = 512 * 1024;
constexpr int kLinesPerRead = 200;

constexpr int kMinMeasuredLines = 10;
constexpr int kMaxPlainBackslashes = 20;
constexpr int kWideColumn = 80;      // texts wrapped for a terminal or a typewriter end before
constexpr int kMinWrappedWidth = 60; // narrower lines without any space between paragraphs are verses or a list
constexpr int kMaxWrappedWidth = 160;

constexpr std::u32string_view kBlanks = U" \t\f\u00A0\u3000";

int percentOf(int part, int whole)
{
    return part * 100 / whole;
}

// How often lines begin or end at a column.
class ColumnCounts {
public:
    void add(int column)
    {
        ++(column < int(_counts.size()) ? _counts[column] : _beyond);
        ++_lines;
    }
    int first() const
    {
        auto used = std::find_if(_counts.begin(), _counts.end(), [](int count) { return count > 0; });
        return used == _counts.end() ? 0 : int(used - _counts.begin());
    }
    int peakFrom(int column) const
    {
        auto peak = std::max_element(_counts.begin() + column, _counts.end());
        return peak == _counts.end() || *peak == 0 ? 0 : int(peak - _counts.begin());
    }

    // Where all lines end but so many in a hundred.
    int edge(int percentBeyond) const
    {
        int column = int(_counts.size());
        for (int beyond = _beyond; column > 0 && beyond <= _lines * percentBeyond / 100; beyond += _counts[column])
            --column;
        return column;
    }

private:
    std::array<int, 1000> _counts = {};
    int _beyond = 0;
    int _lines = 0;
};

int columnBehind(std::u32string_view text, int column)
{
    for (Char32 c : text)
        column += c == '\t' ? kTabWidth - column % kTabWidth : c == '\f' ? 0 : isWideChar(c) ? 2 : 1;
    return column;
}

// A tab or several spaces in a row.
bool findWideBlank(std::u32string_view text)
{
    auto isWide = [](Char32 previous, Char32 c) { return (previous | c) == ' ' || c == '\t'; };
    return std::adjacent_find(text.begin(), text.end(), isWide) != text.end();
}

// What stands behind a backslash. Programs, regular expressions and TeX have backslashes too: the letters that they
// share with the language count only with what follows them there.
bool isPmlCommand(std::u32string_view text)
{
    constexpr std::u32string_view kToggles = U"Bcilopux";
    constexpr std::u32string_view kValueCommands = U"QTmqw";
    const std::u32string_view rest = text.substr(1);
    const auto startsWithDigits = [rest](size_t count) {
        return rest.size() >= count && std::all_of(rest.begin(), rest.begin() + count, isAsciiDigit);
    };
    if (text[0] == 'a')
        return startsWithDigits(3);
    if (text[0] == 'X')
        return startsWithDigits(1);
    if (text[0] == 'C')
        return startsWithDigits(1) && rest.substr(1).starts_with(U"=\"");
    if (kValueCommands.find(text[0]) != kValueCommands.npos)
        return rest.starts_with(U"=\"");
    const size_t wordEnd = std::find_if_not(rest.begin(), rest.end(), isAsciiLetter) - rest.begin();
    const bool isTex = wordEnd < rest.size() && (rest[wordEnd] == '{' || rest[wordEnd] == '[');
    return kToggles.find(text[0]) != kToggles.npos && !isTex && !startsWithDigits(1);
}

int countPmlCommands(std::u32string_view text)
{
    int commands = 0;
    for (size_t i = text.find('\\'); i < text.size() - 1; i = text.find('\\', i + 2))
        commands += isPmlCommand(text.substr(i + 1));
    return commands;
}

bool isPml(const std::vector<TextFileLine>& lines)
{
    int commands = 0;
    for (const TextFileLine& line : lines)
        commands += line.isBlank() ? 0 : countPmlCommands(line.text.view());
    return commands > kMaxPlainBackslashes;
}

uint32_t flagsOfLongLines(int textLines, int emptyLines)
{
    if (emptyLines > textLines && emptyLines < textLines * 110 / 100)
        return TXT_FMT_DOUBLE_SPACED | TXT_FMT_PARA_PER_LINE;
    return emptyLines > textLines * 2 / 3 ? uint32_t(TXT_FMT_EMPTY_LINE_PARAS) : 0;
}

} // namespace

bool isWideChar(Char32 c)
{
    return c >= 0x1100 && (c < 0x1160 || (c >= 0x2E80 && c < 0xA4D0) || (c >= 0xAC00 && c < 0xD7A4) ||
                           (c >= 0xF900 && c < 0xFB00) || (c >= 0xFE30 && c < 0xFE70) || (c >= 0xFF00 && c < 0xFF61) ||
                           (c >= 0xFFE0 && c < 0xFFE7) || (c >= 0x20000 && c < 0x40000));
}

bool TextFileLine::endsBehind(int edge, const TextFileLine& next) const
{
    const std::u32string_view words = next.words();
    const auto wordEnd = std::find_if(words.begin(), words.end(), [](Char32 c) { return c == ' ' || isWideChar(c); });
    const int wordWidth = std::max(int(wordEnd - words.begin()), 1);
    return rpos + 1 + wordWidth > edge;
}

TextFileLine::TextFileLine(String32 lineText, uint32_t lineFlags) : text(std::move(lineText)), flags(lineFlags)
{
    const std::u32string_view line = text.view();
    const size_t start = line.find_first_not_of(kBlanks);
    if (start == line.npos)
        return;
    _start = uint32_t(start);
    _length = uint32_t(line.find_last_not_of(kBlanks) + 1 - start);
    hasWideBlanks = findWideBlank(words());
    lpos = columnBehind(line.substr(0, start), 0);
    rpos = columnBehind(words(), lpos);
}

// -- the layout -------------------------------------------------------------------------------------------------------

TextLayout TextLayout::detectFormatFlags(const std::vector<TextFileLine>& lines)
{
    TextLayout layout;
    int lineCount = int(lines.size());
    int emptyLines = int(std::count_if(lines.begin(), lines.end(), [](auto& line) { return line.isBlank(); }));
    int textLines = lineCount - emptyLines;
    if (lineCount >= kMinMeasuredLines && isPml(lines))
        layout.flags = TXT_FMT_PML;
    else if (textLines >= kMinMeasuredLines) {
        layout.measureEdges(lines, textLines);
        layout.fullEdge = layout.findFullEdge(lines);
        layout.flags = layout.avgRight >= kWideColumn && !layout.isWrapped()
                           ? flagsOfLongLines(textLines, emptyLines)
                           : layout.flagsOfWrappedText(lines, textLines);
    }
    return layout;
}

void TextLayout::measureEdges(const std::vector<TextFileLine>& lines, int textLines)
{
    ColumnCounts lefts;
    ColumnCounts rights;
    int64_t leftSum = 0;
    int64_t rightSum = 0;
    for (const TextFileLine& line : lines) {
        if (line.isBlank())
            continue;
        if (!(line.flags & TEXT_LINE_HEADING)) // a marked line has lost its blanks
            lefts.add(line.lpos);
        rights.add(line.rpos);
        leftSum += line.lpos;
        rightSum += line.rpos;
    }
    minLeft = lefts.first();
    leftPeak = lefts.peakFrom(0);
    leftPeak2 = lefts.peakFrom(leftPeak + 1);
    rightPeak = rights.peakFrom(0);
    maxRight = rights.edge(1); // a single address or table tells nothing of the others
    mostRight = rights.edge(10);
    avgRight = int(rightSum / textLines);
    avgCenter = (int(leftSum / textLines) + avgRight) / 2;
}

// Most lines of a wrapped text had no room for the word that begins the next one. Where letters differ in width, as in
// a text taken from printed pages, they come less near to the edge.
int TextLayout::findFullEdge(const std::vector<TextFileLine>& lines) const
{
    const int edges[] = {maxRight, maxRight * 4 / 5, mostRight * 4 / 5};
    int fullLines[std::size(edges)] = {};
    int followedLines = 0;
    for (size_t i = 1; i < lines.size(); ++i) {
        if (lines[i].isBlank() || lines[i - 1].isBlank())
            continue;
        ++followedLines;
        for (size_t edge = 0; edge < std::size(edges); ++edge)
            fullLines[edge] += lines[i - 1].endsBehind(edges[edge], lines[i]);
    }
    for (size_t edge = 0; edge < std::size(edges) && mostRight <= kMaxWrappedWidth; ++edge) {
        if (fullLines[edge] > followedLines / 2)
            return edges[edge];
    }
    return 0;
}

uint32_t TextLayout::flagsOfWrappedText(const std::vector<TextFileLine>& lines, int textLines) const
{
    int indented = 0;
    int indentedInText = 0;    // right behind a line that is not
    int indentedBehindEnd = 0; // of those, behind a line that had room for more
    int centered = 0;
    int atRightEdge = 0;
    int width = rightPeak - leftPeak;
    for (size_t i = 0; i < lines.size(); ++i) {
        const TextFileLine& line = lines[i];
        atRightEdge += line.rpos == maxRight;
        if (line.lpos <= minLeft + 1)
            continue;
        if (i > 0 && !lines[i - 1].isBlank() && lines[i - 1].lpos < line.lpos) {
            ++indentedInText;
            indentedBehindEnd += !lines[i - 1].endsBehind(maxRight * 4 / 5, line);
        }
        if (abs(line.lpos - leftPeak) <= abs((line.lpos + line.rpos) / 2 - avgCenter))
            ++indented;
        else if (line.lpos > minLeft + width / 10 && line.lpos < maxRight - width / 10 && line.width() < width * 9 / 10)
            ++centered;
    }

    int lineCount = int(lines.size());
    int emptyLines = lineCount - textLines;
    int indentedPercent = percentOf(indented, textLines);
    int emptyPercent = percentOf(emptyLines, lineCount);
    bool hasShortLines = maxRight <= kWideColumn || isWrapped();
    uint32_t found = 0;
    if (!hasShortLines) // not wrapped, but full of short paragraphs
        found |= flagsOfLongLines(textLines, emptyLines);
    else if (emptyPercent > 5)
        found |= TXT_FMT_EMPTY_LINE_PARAS;
    // Between empty lines an indented line may as well belong to a letter or a poem.
    const bool startsParas = found == 0 || indentedInText > emptyLines;
    // Where most lines are indented, they may belong to the one in front of them, as in a dictionary.
    const int maxIndentedPercent = indentedBehindEnd > indentedInText / 2 ? 90 : 55;
    if (indentedPercent > 5 && indentedPercent < maxIndentedPercent && startsParas)
        found |= TXT_FMT_INDENTED_PARAS | (emptyPercent <= 6 ? uint32_t(TXT_FMT_EMPTY_LINE_HEADINGS) : 0);
    if (found == 0 && isWrapped() && maxRight >= kMinWrappedWidth)
        found |= TXT_FMT_SHORT_LAST_LINES;
    if (percentOf(centered, textLines) > 1)
        found |= TXT_FMT_CENTERED_HEADINGS;
    if (hasShortLines)
        found |= TXT_FMT_SHORT_LINES;
    if (rightPeak == maxRight && percentOf(atRightEdge, lineCount) > 30)
        found |= TXT_FMT_JUSTIFIED;
    ZRLog::writeDebug("detectFormatFlags() min_left=%d, max_right=%d, ident=%d, empty=%d, flags=%d", minLeft, maxRight,
                      indentedPercent, emptyPercent, int(found));
    return found;
}

// Nearer to the middle of the text than to either of its edges.
bool TextLayout::isCentered(const TextFileLine& line) const
{
    if (line.isBlank() || !(flags & (TXT_FMT_SHORT_LINES | TXT_FMT_JUSTIFIED)))
        return false;
    if (line.lpos == minLeft || line.lpos <= leftPeak2 || line.rpos >= maxRight)
        return false;
    int offCenter = abs((line.lpos + line.rpos) / 2 - avgCenter);
    return offCenter < abs(line.lpos - leftPeak) && offCenter < abs(line.rpos - avgRight);
}

// -- the window -------------------------------------------------------------------------------------------------------

TextLineQueue::TextLineQueue(LVTextParser& parser, LVXMLParserCallback& receiver, bool preformatted)
    : _parser(parser), _tags(receiver)
{
    if (preformatted)
        _layout.flags = TXT_FMT_PREFORMATTED;
    readLines(kMeasuredLines, kMeasuredChars);
    if (!preformatted)
        _layout = TextLayout::detectFormatFlags(_lines);
}

void TextLineQueue::readLines(int maxLines, int maxChars)
{
    for (int chars = 0; maxLines > 0 && chars < maxChars && !_parser.atEnd(); --maxLines) {
        uint32_t flags = 0;
        // A rule drawn with "-" stays as it is where lines do.
        String32 text =
            _parser.readLine(LVTextParser::kMaxParaLength, _layout.has(TXT_FMT_PREFORMATTED) ? nullptr : &flags);
        chars += text.length();
        _lines.emplace_back(std::move(text), flags);
    }
}

void TextLineQueue::removeLines(int count)
{
    _lines.erase(_lines.begin(), _lines.begin() + std::min(count, lineCount()));
}

bool TextLineQueue::hasLine(int index)
{
    if (index >= lineCount())
        readLines(kLinesPerRead, kMeasuredChars);
    return index < lineCount();
}

bool TextLineQueue::moveTo(int& index)
{
    if (index >= kLinesPerRead) {
        removeLines(index - kLinesBehind);
        index = kLinesBehind;
    }
    return !_parser.isStopRequested() && hasLine(index);
}
