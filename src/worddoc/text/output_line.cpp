/*
 * Holds a line of text as segments of one look, each with a running width, and passes it to the
 * output hooks. The appends fill the last segment, and setFormat begins another when the look
 * changes; split moves the tail of a line into a new one. The left indent is kept in WordDiagram
 * and not in the line, so it must be set before the line is written, which resets it to 0. A table
 * row uses the joined text alone and drops the formats.
 */
#include "worddoc/text/output_line.h"

#include "worddoc/text/character_map.h"
#include "worddoc/word_output.h"

namespace {

constexpr char kWhiteSpace[] = " \t\n\v\f\r";
constexpr char kCellMark = char(WordCellEnd);
// A change in any other style flag does not begin a new segment; the segment keeps the flags it
// began with.
constexpr uint16_t kVisibleStyles =
    WordBold | WordItalic | WordUnderline | WordStrike | WordDeleted | WordSuperscript | WordSubscript;

bool looksTheSame(const WordCharacterInfo& a, const WordCharacterInfo& b)
{
    return a.fontSize == b.fontSize && a.fontNumber == b.fontNumber && a.colour == b.colour &&
           (a.styleFlags & kVisibleStyles) == (b.styleFlags & kVisibleStyles);
}

int32_t toDrawingUnits(WordWidth width)
{
    // A millipoint is 16/25 of a drawing unit, and the 12 rounds to the nearest one: a column of
    // 6400 gives 4096. The clamp also keeps the result far inside 32 bits.
    return int32_t((16 * std::clamp<WordWidth>(width, 0, kWordMaxLineWidth) + 12) / 25);
}

// 0 when there is none. A hyphen after a space begins a word, such as a negative number.
size_t lastCut(std::string_view text)
{
    // The cut is the length of what stays. "one-two" gives 4, while "a -5" gives 2, so that the
    // minus goes along with its number. Stopping at 1 keeps the look back at end - 2 inside the
    // text.
    for (size_t end = text.size(); end > 1; --end)
        if (text[end - 1] == ' ' || (text[end - 1] == '-' && text[end - 2] != ' '))
            return end;
    return 0;
}

// True at the last space of a run, so that several spaces in a row count as one gap.
bool endsGap(std::string_view text, size_t index)
{
    return text[index] == ' ' && !text.substr(index + 1).starts_with(' ');
}

// Before Word 6 each mark has a paragraph end before it.
std::string_view withoutRowEnd(std::string_view text)
{
    const auto remove = [&](char mark) {
        const bool found = text.ends_with(mark);
        text.remove_suffix(found);
        return found;
    };
    // With | for the mark, "a|b||" loses the mark of the row and then that of the last cell, which
    // leaves "a|b". The marks between the cells have to stay for splitCells.
    if (!remove(kCellMark))
        remove('\n');
    remove('\n');
    remove(kCellMark);
    return text;
}

// A cell for each column, whatever the text has: the last one takes the rest.
std::vector<std::string_view> splitCells(std::string_view text, size_t columns)
{
    std::vector<std::string_view> cells;
    // Stops one short of the columns: "a|b|c" in two columns gives "a" and "b|c".
    for (size_t mark; cells.size() + 1 < columns && (mark = text.find(kCellMark)) != text.npos;) {
        cells.push_back(text.substr(0, mark));
        text.remove_prefix(mark + 1);
    }
    cells.push_back(text);
    // Too few marks leave empty cells at the end. With no columns the result is empty. The cells
    // are views into the caller's text, which has to outlive them.
    cells.resize(columns);
    return cells;
}

} // namespace

// -- the line ---------------------------------------------------------------------------------------------------------

void WordOutputLine::setFormat(const WordCharacterInfo& format)
{
    // A segment without width takes the new format in place, so that several changes in a row
    // leave no empty segments behind.
    if (_segments.back().width == 0) // also a space that only begins the line
        _segments.back().format = format;
    else if (!looksTheSame(_segments.back().format, format))
        _segments.push_back({format});
}

void WordOutputLine::append(char16_t character)
{
    wordUtf8Encode(character, _segments.back().text);
    // Kept in step with the text on every append, so that width() has only to add up the segments.
    _segments.back().width += wordCharacterWidth(character);
}

void WordOutputLine::append(std::string_view ascii)
{
    for (const char character : ascii)
        append(char16_t(character));
}

void WordOutputLine::append(std::u16string_view text)
{
    for (const char16_t character : text)
        append(character);
}

void WordOutputLine::beginWithSpace()
{
    _segments.front().text.insert(0, 1, ' ');
}

void WordOutputLine::clear()
{
    // The last segment is emptied rather than erased, because it carries the current format and
    // back() needs a segment to exist.
    _segments.erase(_segments.begin(), _segments.end() - 1);
    _segments.back().text.clear();
    _segments.back().width = 0;
}

WordWidth WordOutputLine::width() const
{
    WordWidth sum = 0;
    for (const WordOutputSegment& segment : _segments)
        sum += segment.width;
    return sum;
}

bool WordOutputLine::hasText() const
{
    return std::ranges::any_of(_segments, [](const WordOutputSegment& segment) {
        return segment.text.find_first_not_of(kWhiteSpace) != std::string::npos;
    });
}

bool WordOutputLine::endsWithSpace() const
{
    return _segments.back().text.ends_with(' ');
}

WordOutputLine WordOutputLine::split()
{
    WordOutputLine rest;
    // If no cut is found, the rest is an empty line in the current format and this line stays
    // whole.
    rest.setFormat(_segments.back().format);
    // The search runs from the end, and the last word may span several segments: in "one tw"
    // followed by a bold "o", the cut lies in the first segment and the bold one moves as a whole.
    for (auto segment = _segments.rbegin(); segment != _segments.rend(); ++segment) {
        const size_t cut = lastCut(segment->text);
        if (cut == 0)
            continue;
        const std::string tail = segment->text.substr(cut);
        rest._segments = {{segment->format, tail, wordTextWidth(tail)}};
        segment->text.resize(cut);
        // Has to come before the insert below, while the rest holds the tail alone; afterwards its
        // width would include the segments that move.
        segment->width -= rest.width();
        rest._segments.insert(rest._segments.end(), segment.base(), _segments.end());
        _segments.erase(segment.base(), _segments.end());
        // The loop cannot go on, because the erase has invalidated its iterator.
        break;
    }
    return rest;
}

void WordOutputLine::trimEnd()
{
    WordOutputSegment& last = _segments.back();
    // The width is taken off in the body, before the step removes the character. Only the last
    // segment is trimmed.
    for (; !last.text.empty() && std::string_view(kWhiteSpace).find(last.text.back()) != std::string::npos;
         last.text.pop_back())
        last.width -= wordCharacterWidth(char16_t(last.text.back()));
}

void WordOutputLine::spreadSpaces(WordWidth count)
{
    int gaps = 0;
    for (const WordOutputSegment& segment : _segments)
        for (size_t i = 0; i < segment.text.size(); ++i)
            gaps += endsGap(segment.text, i);

    for (WordOutputSegment& segment : _segments) {
        for (size_t i = 0; i < segment.text.size(); ++i) {
            if (!endsGap(segment.text, i))
                continue;
            // Dividing by the gaps still to come uses up the whole count: 5 spaces over 3 gaps
            // become 1, 2 and 2. Without a gap this line is not reached.
            const WordWidth added = count / gaps--;
            segment.text.insert(i, size_t(added), ' ');
            segment.width += added * kWordColumnWidth;
            count -= added;
            // Steps over the new spaces to the old one behind them, which would otherwise count as
            // another gap and bring the divisor to 0.
            i += size_t(added);
        }
    }
}

// -- writing ----------------------------------------------------------------------------------------------------------

WordWidth wordLeftPosition(const WordDiagram& diagram)
{
    return (25 * WordWidth(diagram.left) + 8) / 16;
}

void wordSetLeftIndent(WordDiagram& diagram, WordWidth indent)
{
    diagram.left = toDrawingUnits(indent);
}

void wordWriteLine(WordDiagram& diagram, const WordOutputLine& line)
{
    for (const WordOutputSegment& segment : line.segments())
        wordOutTextRun(diagram, segment.text, toDrawingUnits(segment.width), segment.format.styleFlags,
                       segment.format.fontSize);
    diagram.left = 0;
}

void wordAlignLine(WordDiagram& diagram, WordOutputLine& line, WordWidth available, WordAlignment alignment)
{
    line.trimEnd();
    const WordWidth room = available - line.width();
    // A width above the maximum stands for no limit, where there is no edge to align to. With 76
    // columns available and 10 used, centring indents by 33.
    if (available <= kWordMaxLineWidth && line.width() > 0 && room > 0) {
        if (alignment == WordAlignment::Centre)
            wordSetLeftIndent(diagram, room / 2);
        else if (alignment == WordAlignment::Right)
            wordSetLeftIndent(diagram, room);
    }
    wordWriteLine(diagram, line);
}

void wordJustifyLine(WordDiagram& diagram, WordOutputLine& line, WordWidth available, WordWidth rightIndent,
                     WordAlignment alignment)
{
    if (alignment != WordAlignment::Justified)
        return wordAlignLine(diagram, line, available, alignment);
    line.trimEnd();
    // The right indent is added, so a negative one narrows the line. The left position counts as
    // room already used.
    const WordWidth room = available + rightIndent - line.width() - wordLeftPosition(diagram);
    // Only whole columns can be filled: a room of 16000 gives 2 spaces and leaves 3200 over.
    if (available <= kWordMaxLineWidth && room > 0)
        line.spreadSpaces(room / kWordColumnWidth);
    wordWriteLine(diagram, line);
}

void wordWriteTableRow(WordDiagram& diagram, const WordOutputLine& line, const WordRowInfo& row)
{
    std::string text;
    for (const WordOutputSegment& segment : line.segments())
        text += segment.text;

    // The cells point into the joined text, which lives until the hook returns. The count of
    // columns must not exceed the widths that the row can hold.
    wordOutTableRow(diagram, splitCells(withoutRowEnd(text), row.columnCount),
                    std::span(row.columnWidth).first(row.columnCount));
}
