#include "stream/plain_text/text_lines.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>
#include <string_view>

#include "core/log.h"
#include "core/text/char_classes.h"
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
constexpr int kMinWrappedWidth = 30; // narrower lines are verses or a list
constexpr int kMaxWrappedWidth = 160;
constexpr int kMinFullWidth = 60;       // the same where no sentence goes on in the next line
constexpr int kVotesOfBrokenLine = 3;   // for a column, against one of a line that runs past it
constexpr int kMinColumnGap = 3;        // two spaces stand between sentences
constexpr int kMaxParaIndent = 20;      // further to the right stand signatures and centred lines
constexpr int kVotesOfIndentedPara = 2; // against one of a paragraph with nothing but its first line indented

constexpr std::u32string_view kBlanks = U" \t\f\u00A0\u3000";
constexpr std::u32string_view kQuoteMarks = U"> \t\f\u00A0\u3000"; // in front of each line of a letter that is answered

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

    // What all lines reach but so many in a hundred; those that don't reach the given column don't count.
    int start(int percentBefore, int column) const
    {
        const int lines = std::accumulate(_counts.begin() + column, _counts.end(), _beyond);
        for (int before = 0; column < int(_counts.size()); ++column) {
            before += _counts[column];
            if (before > lines * percentBefore / 100)
                break;
        }
        return column;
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

int widestBlankIn(std::u32string_view text)
{
    int widest = 0;
    int width = 0;
    for (Char32 c : text) {
        width = c == ' ' ? width + 1 : c == '\t' ? kTabWidth : 0;
        widest = std::max(widest, width);
    }
    return widest;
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

// Chinese and Japanese, in contrast to Korean.
bool isWrittenWithoutBlanks(Char32 c)
{
    const bool isHangul = c < 0x1160 || (c >= 0xAC00 && c < 0xD7A4);
    return isWideChar(c) && !isHangul;
}

bool isPunctuation(Char32 c)
{
    return c == U'！' || charPropFlags(c) & kCharPunctuation; // "！" has the flags of a Chinese character
}

bool endsSentence(std::u32string_view text)
{
    const Char32 last = text.back();
    const uint16_t flags = charPropFlags(last);
    return last != ',' && last != ';' && !(flags & kCharDash) &&
           (last == '"' || last == '\'' || isPunctuation(last) || flags & kCharClosing);
}

bool isWideChar(Char32 c)
{
    return c >= 0x1100 && (c < 0x1160 || (c >= 0x2E80 && c < 0xA4D0) || (c >= 0xAC00 && c < 0xD7A4) ||
                           (c >= 0xF900 && c < 0xFB00) || (c >= 0xFE30 && c < 0xFE70) || (c >= 0xFF00 && c < 0xFF61) ||
                           (c >= 0xFFE0 && c < 0xFFE7) || (c >= 0x20000 && c < 0x40000));
}

bool TextFileLine::endsBehind(int edge, const TextFileLine& next) const
{
    return rpos + 1 + next.firstWordWidth() > edge;
}

// Chinese and Japanese may be broken behind each character.
int TextFileLine::firstWordWidth() const
{
    auto isEnd = [](Char32 c) { return c == ' ' || isWrittenWithoutBlanks(c); };
    const auto end = std::find_if(words().begin(), words().end(), isEnd);
    return std::max(columnBehind({words().begin(), end}, 0), 1);
}

bool TextFileLine::isMidSentence(const TextFileLine& next) const
{
    const Char32 first = next.words()[0];
    const uint16_t flags = charPropFlags(first);
    return (isAlphaChar(first) || flags & kCharCjk) && !(flags & kCharUpperCase) && !endsSentence(words());
}

// Programs go on with a small letter too, but behind a sign, and lists of names have lines of a single word.
bool TextFileLine::isBetweenWords(const TextFileLine& next) const
{
    const Char32 last = words().back();
    return isMidSentence(next) && (charPropFlags(last) & kCharCjk || (isAlphaChar(last) && widestBlank > 0));
}

TextFileLine::TextFileLine(String32 lineText, uint32_t lineFlags) : text(std::move(lineText)), flags(lineFlags)
{
    const std::u32string_view line = text.view();
    const size_t start = line.find_first_not_of(kBlanks);
    if (start == line.npos)
        return;
    const size_t end = line.find_last_not_of(kBlanks) + 1;
    const size_t behindMarks = line[start] == '>' ? line.find_first_not_of(kQuoteMarks, start) : start;
    _start = uint32_t(behindMarks == line.npos ? start : behindMarks);
    _length = uint32_t(end - _start);
    _marksLength = uint32_t(_start - start);
    widestBlank = widestBlankIn(words());
    lpos = columnBehind(line.substr(0, start), 0);
    rpos = columnBehind(line.substr(start, end - start), lpos);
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
        layout.findFullEdge(lines);
        layout.findParaIndent(lines);
        layout.flags = layout.avgRight >= kWideColumn && !layout.isWrapped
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
    minLeft = lefts.start(0, 0);
    leftPeak = lefts.peakFrom(0);
    leftPeak2 = lefts.peakFrom(leftPeak + 1);
    rightPeak = rights.peakFrom(0);
    maxRight = rights.edge(1); // a single address or table tells nothing of the others
    avgRight = int(rightSum / textLines);
    avgCenter = (int(leftSum / textLines) + avgRight) / 2;
}

// A sentence that goes on in the next line was broken because its line was full: the first word of the next line would
// have crossed the edge. So the edge is the column that most of these words would have crossed. Programs and verses
// have no such column. The lines that run past it speak against it, but a text is wrapped whatever links, tables and
// code it holds besides.
void TextLayout::findFullEdge(const std::vector<TextFileLine>& lines)
{
    // For each column the lines that run past it, and those broken there; first as differences to the column before.
    std::array<int, kMaxWrappedWidth + 2> past = {};
    std::array<int, kMaxWrappedWidth + 2> broken = {};
    ColumnCounts nextWords; // where they would have ended
    int brokenLines = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
        const TextFileLine& line = lines[i];
        if (line.isBlank())
            continue;
        const int end = std::min(line.rpos, kMaxWrappedWidth + 1);
        ++past[0];
        --past[end];
        if (i + 1 == lines.size() || lines[i + 1].isBlank() || !line.isMidSentence(lines[i + 1]))
            continue;
        const int wordWidth = lines[i + 1].firstWordWidth();
        if (wordWidth >= kMinWrappedWidth) // an address or a check sum crosses every column
            continue;
        const int nextWord = line.rpos + 1 + wordWidth;
        nextWords.add(nextWord);
        if (!line.isBetweenWords(lines[i + 1]))
            continue;
        ++broken[end];
        --broken[std::min(nextWord, kMaxWrappedWidth + 1)];
        ++brokenLines;
    }
    std::partial_sum(past.begin(), past.end(), past.begin());
    std::partial_sum(broken.begin(), broken.end(), broken.begin());

    int mostVotes = 0;
    for (int column = kMinWrappedWidth; column <= kMaxWrappedWidth; ++column) {
        const int votes = kVotesOfBrokenLine * broken[column] - past[column];
        if (votes > mostVotes) {
            mostVotes = votes;
            wrapColumn = column;
        }
    }
    isWrapped = mostVotes > 0 && broken[wrapColumn] > brokenLines / 4;
    if (!isWrapped) {
        wrapColumn = fullEdge = std::max(maxRight, kMinFullWidth);
        return;
    }
    // Where letters differ in width, as in a text taken from printed pages, lines end before the column too.
    fullEdge = std::min(wrapColumn, nextWords.start(5, wrapColumn * 4 / 5) - 1);
}

// A sentence that goes on behind an indented line tells whether the whole paragraph is indented, as in manuals and
// licences, or its first line alone.
void TextLayout::findParaIndent(const std::vector<TextFileLine>& lines)
{
    std::array<int, kMaxParaIndent + 1> votes = {};
    for (size_t i = 1; i < lines.size(); ++i) {
        const TextFileLine& first = lines[i - 1];
        const TextFileLine& second = lines[i];
        if (first.isBlank() || second.isBlank() || first.lpos <= minLeft || first.lpos > kMaxParaIndent)
            continue;
        if (first.isBetweenWords(second) && first.endsBehind(fullEdge, second))
            votes[first.lpos] += second.lpos < first.lpos ? 1 : -kVotesOfIndentedPara;
    }
    const auto indent = std::max_element(votes.begin(), votes.end());
    paraIndent = *indent > 0 ? int(indent - votes.begin()) : 0;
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
    bool hasShortLines = maxRight <= kWideColumn || isWrapped;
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
    if (found == 0 && isWrapped)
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

// Drawn with bars, with dots that lead to a page number, or with gaps between its cells. Justified lines have gaps too,
// but reach the edge.
bool TextLayout::isTableRow(const TextFileLine& line) const
{
    const std::u32string_view text = line.words();
    return text[0] == '|' || text.find(U"....") != text.npos || text.find(U". . . .") != text.npos ||
           (line.widestBlank >= kMinColumnGap && line.rpos < wrapColumn);
}

// The next word would have fitted, so the writer meant the line to end. A little room means nothing within a sentence,
// nor where empty lines or indents show the paragraphs. A line far past the column was not broken there either.
bool TextLayout::endsEarly(const TextFileLine& line, const TextFileLine& next) const
{
    const bool isMidSentence = line.isMidSentence(next);
    const bool isExact = has(TXT_FMT_SHORT_LAST_LINES) && !isMidSentence;
    return !line.endsBehind(isExact ? fullEdge : wrapColumn * 4 / 5, next) ||
           (line.rpos > wrapColumn * 5 / 4 && !isMidSentence);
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
