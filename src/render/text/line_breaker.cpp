// Where the lines of a paragraph end. A line first takes all the characters that fit; from there the break is looked
// for backwards, so that a book's letters cost one comparison each.
#include <algorithm>
#include <array>
#include <utility>

#include "dom/tree/node.h"
#include "graphics/fonts/font.h"
#include "render/mathml/math_names.h"
#include "render/text/format_pass.h"
#include "render/text/narrowest_line.h"
#include "stream/encoding/ascii_chars.h"
#include "style/language/text_language.h"

namespace {

constexpr int kFallbackBreakThreshold = 3; // percent of the line that may stay unused before a dash will do
constexpr int kMinHyphenatedLength = 4;
constexpr int kMaxHyphenatedLength = 64; // the rest of a longer word is not broken
constexpr int kMaxLookAround = 128;      // keeps endless words and runs of spaces from costing their square

// -- where a line may end ---------------------------------------------------------------------------------------------

// East Asian text keeps these from the ends of its lines,
constexpr std::u32string_view kNeverEndLine = U"\u2060\"'`‘“„〈《「『【〔〖〘〚〝﹙﹛﹝＄（［｛｟｢￡￥";
// and these from their starts.
constexpr std::u32string_view kNeverStartLine = U"\"'·⸺⸻\u3000、。々〉》」』】〕〗〙〛〜〞〟〻〼﹐﹑﹒﹔﹕﹖﹗﹚﹜﹞"
                                                U"！％），．：；？］｝～｠｡｣､･"
                                                U"ぁぃぅぇぉっゃゅょゎゕゖ゛゜ゝゞ"
                                                U"゠ァィゥェォッャュョヮヵヶ・ーヽヾｧｨｩｪｫｬｭｮｯｰﾞﾟ";

bool isOneOf(Char32 c, std::u32string_view characters)
{
    return characters.find(c) != std::u32string_view::npos;
}

bool isEastAsianText(Char32 c)
{
    const bool isFullWidthLetter = isCharBetween(c, 0xFF10, 0xFF5A) && isLetterChar(c - 0xFEE0);
    return isEastAsianChar(c) || isCharBetween(c, 0x3000, 0x3040) ||
           (isCharBetween(c, 0xFF02, 0xFFED) && !isFullWidthLetter);
}

bool isIdeograph(Char32 c)
{
    return isCharBetween(c, 0x4E00, 0x9FFF);
}

bool isSpaceAt(const Paragraph& paragraph, int position)
{
    return paragraph.flags[position] & (LCHAR_SPACE | LCHAR_WRAP_AFTER);
}

struct WordSpan {
    int start = 0;
    int end = 0;
    bool hasRightToLeft = false;
};

// Everything between two spaces.
WordSpan runAround(const Paragraph& paragraph, int position)
{
    const auto endsRun = [&](int i) { return isSpaceAt(paragraph, i) || (paragraph.flags[i] & LCHAR_IS_OBJECT); };
    WordSpan run{.start = position, .end = position};
    while (run.start > 0 && position - run.start < kMaxLookAround && !endsRun(run.start - 1))
        --run.start;
    while (run.end < paragraph.length && run.end - position < kMaxLookAround && !endsRun(run.end))
        ++run.end;
    return run;
}

// Quotation marks that open in one language close in another: the text they touch tells. These two judge the mark at a
// position with a space on its other side.
bool closesQuotation(const Paragraph& paragraph, int position)
{
    if (position == 0 || isSpaceAt(paragraph, position - 1))
        return false;
    const Char32 before = paragraph.text[position - 1];
    return !isOneOf(before, U"'’:：") && !(charPropFlags(before) & kCharOpening); // "l’« ami »"
}

bool opensQuotation(const Paragraph& paragraph, int position)
{
    const Char32 next = position + 1 < paragraph.length ? paragraph.text[position + 1] : U' ';
    return isAlphaChar(next) || isOneOf(next, U"'’‚›"); // a digit may be the number of a note
}

// Russian lines don't begin with a dash, and "-axis" behind a formula is no word of its own.
bool belongsToTextBefore(const Paragraph& paragraph, int dashPosition)
{
    const auto isFormulaLetter = [](Char32 c) { return isCharBetween(c, 0x1D400, 0x1D7FF); };
    const int earliest = std::max(dashPosition - kMaxLookAround, 0);
    int i = dashPosition;
    while (i > earliest && !isAlphaChar(paragraph.text[i]) && !isFormulaLetter(paragraph.text[i]))
        --i;
    return isCharBetween(paragraph.text[i], 0x0400, 0x052F) || isFormulaLetter(paragraph.text[i]);
}

// A minus, a path, an amount, "${name}", "->x", or the dash of somebody who begins to speak. "%-ige" and "--" are none.
bool beginsWord(const Paragraph& paragraph, int position)
{
    const bool isDash = paragraph.text[position] == '-';
    if (isDash && belongsToTextBefore(paragraph, position))
        return false;
    if (isDash && position >= 2 && isOneOf(paragraph.text[position - 2], U".!?…"))
        return true;
    int next = position + 1;
    if (next < paragraph.length && paragraph.text[next] == '-')
        return false;
    const int end = std::min(position + kMaxLookAround, paragraph.length);
    while (next < end && !isSpaceAt(paragraph, next) && !isLetterChar(paragraph.text[next]))
        ++next;
    return next < end && !isSpaceAt(paragraph, next);
}

bool isBeforeAmount(const Paragraph& paragraph, int position)
{
    return position + 2 < paragraph.length && isSpaceAt(paragraph, position + 1) &&
           isAsciiDigit(paragraph.text[position + 2]);
}

// Signs such as "=" may begin and end lines, but not without their bracket: "(= 5". Behind the indent of a line of code
// that would leave a blank one.
bool isInBracket(const Paragraph& paragraph, int position, CharProp property)
{
    const bool isCode = paragraph.sourceAt(position).flags & LSRC_PREFORMATTED;
    if (property == kCharClosing)
        return !isCode && position + 1 < paragraph.length && paragraph.text[position + 1] == ')';
    if (position == 0 || paragraph.text[position - 1] != '(')
        return false;
    if (!isCode)
        return true;
    const int start = runAround(paragraph, position).start;
    const bool isIndented = start == 1 || (start > 1 && isSpaceAt(paragraph, start - 2));
    return !isIndented;
}

// "x = 5": a name or number of one or two characters stays with its value.
bool isShortEquation(const Paragraph& paragraph, int position)
{
    const bool isBetweenSpaces =
        position > 1 && isSpaceAt(paragraph, position - 1) && isSpaceAt(paragraph, position + 1);
    if (paragraph.text[position] != '=' || !isBetweenSpaces || (paragraph.sourceAt(position).flags & LSRC_PREFORMATTED))
        return false;
    const WordSpan name = runAround(paragraph, position - 2);
    return name.end - name.start == 1 || name.end - name.start == 2;
}

// Whether the mark keeps the spaces beside it from ending a line: those before a closing one, or behind an opening one.
bool bindsSpaces(const Paragraph& paragraph, int position, CharProp property)
{
    const Char32 c = paragraph.text[position];
    if (isEastAsianText(c))
        return isOneOf(c, property == kCharOpening ? kNeverEndLine : kNeverStartLine);
    if (isOneOf(c, U"$£¥€") && isBeforeAmount(paragraph, position)) // "$ 5"
        return property == kCharOpening;
    const uint16_t sides = charPropFlags(c) & (kCharOpening | kCharClosing);
    if (!(sides & property))
        return false;
    if (property == kCharOpening && isOneOf(c, U"«“"))
        return !closesQuotation(paragraph, position);
    if (property == kCharClosing && isOneOf(c, U"»”"))
        return !opensQuotation(paragraph, position);
    if (property == kCharClosing && isOneOf(c, U"$%-/:"))
        return !beginsWord(paragraph, position);
    return sides == property || isInBracket(paragraph, position, property) || isShortEquation(paragraph, position);
}

// Judges the nearest character in that direction, over spaces and floats.
bool isBound(const Paragraph& paragraph, int position, int direction, CharProp property)
{
    for (int distance = 1; distance <= kMaxLookAround; ++distance) {
        const int i = position + distance * direction;
        if (i < 0 || i >= paragraph.length)
            break;
        const uint16_t flags = paragraph.flags[i];
        if (flags & LCHAR_IS_FLOAT)
            continue;
        if (flags & LCHAR_IS_OBJECT)
            break;
        if (!(flags & LCHAR_WRAP_AFTER))
            return bindsSpaces(paragraph, i, property);
    }
    return false;
}

bool mustNotStartLine(Char32 c)
{
    if (isCharBetween(c, 0x2000, 0x206F))
        return !isOneOf(c, U"\u2018\u201A\u201B\u201C\u201E\u201F\u2035\u2036\u2037\u2039\u2045\u204C");
    return isOneOf(c, kNeverStartLine) || (charPropFlags(c) & kCharClosing);
}

// Chinese and Japanese break between any two characters, but marks stay with what they open or close. Tells whether a
// line may end behind this one, which is not the last.
bool isEastAsianBreak(const Paragraph& paragraph, int position)
{
    const Char32 last = paragraph.text[position];
    const Char32 next = paragraph.text[position + 1];
    if (std::max(last, next) < 0x2000) // alphabets, which are asked about most
        return false;
    if (isIdeograph(last) && isIdeograph(next)) // nearly all characters: spares them the search among the marks
        return true;
    const Char32 before = position > 0 ? paragraph.text[position - 1] : 0;
    const bool isShared = before != 0 && isCharBetween(last, 0x2000, 0x206F); // quotes and dots of all scripts
    if (!isEastAsianText(isShared ? before : last) && !isEastAsianText(next))
        return false;
    const bool isWithinRow = before == last && last == next; // "！！！！"
    return isWithinRow ||
           (!isOneOf(last, kNeverEndLine) && !(charPropFlags(last) & kCharOpening) && !mustNotStartLine(next));
}

bool isRegularBreak(const Paragraph& paragraph, int position)
{
    const uint16_t* flags = paragraph.flags + position;
    if (flags[0] & LCHAR_WRAP_AFTER)
        return !isBound(paragraph, position, +1, kCharClosing) && !isBound(paragraph, position, -1, kCharOpening);
    if ((flags[0] & (LCHAR_SPACE | LCHAR_IS_FLOAT)) || (flags[1] & (LCHAR_SPACE | LCHAR_JOINED)))
        return false;
    return isEastAsianBreak(paragraph, position);
}

bool isLetter(Char32 c)
{
    return charPropFlags(c) & (kCharUpperCase | kCharLowerCase);
}

// A stop, a bracket, a closing quote. Straight quotes close unless a word follows.
bool isClosingAt(const Paragraph& paragraph, int position)
{
    const Char32 c = paragraph.text[position];
    if (c == '"' || c == '\'')
        return position + 1 == paragraph.length || !isLetter(paragraph.text[position + 1]);
    return mustNotStartLine(c);
}

bool isDashAt(const Paragraph& paragraph, int position)
{
    return (paragraph.flags[position] & LCHAR_FALLBACK_WRAP_AFTER) || isOneOf(paragraph.text[position], U"⸺⸻");
}

// After a dash or a slash, when a word goes before it: a minus stays with its number, and the dash of a dialogue with
// its speech.
bool isFallbackBreak(const Paragraph& paragraph, int position)
{
    if (!isDashAt(paragraph, position))
        return false;
    const bool followsWord = position > 0 && !isSpaceAt(paragraph, position - 1) &&
                             !(charPropFlags(paragraph.text[position - 1]) & kCharOpening);
    return followsWord && (position + 1 == paragraph.length || !isClosingAt(paragraph, position + 1));
}

// Word joiners beside a dash forbid to part "this—that", which may fit no line.
bool isJoinedDash(const Paragraph& paragraph, int position)
{
    return paragraph.text[position] == kWordJoiner && isDashAt(paragraph, position - 1) &&
           position + 1 < paragraph.length && !isClosingAt(paragraph, position + 1);
}

// Where no rule allows a break, as in the code of programs, one at a space or a dash is better than one within a word.
// Tells the end of the last of them in the line, or right behind a space; 0 without one, or when only no-break spaces
// or a dash stand before its text.
int lastResort(const Paragraph& paragraph, int start, int end)
{
    while (start < end && (paragraph.flags[start] & (LCHAR_SPACE | LCHAR_WRAP_AFTER)) == LCHAR_SPACE)
        ++start;
    if (start < end && end < paragraph.length && (paragraph.flags[end] & LCHAR_SPACE))
        return end + 1;
    for (int position = end; position > start; --position) {
        if (isSpaceAt(paragraph, position - 1) || (position > start + 2 && isJoinedDash(paragraph, position - 1)))
            return position;
    }
    return 0;
}

// -- hyphenation ------------------------------------------------------------------------------------------------------

WordSpan wordAround(const Paragraph& paragraph, int position)
{
    const int first = std::max(position - kMaxLookAround, 0);
    const int length = std::min(position + kMaxLookAround, paragraph.length) - first;
    WordSpan word;
    locateWordSpan(paragraph.text + first, length, position - first, word.start, word.end, word.hasRightToLeft);
    word.start += first;
    word.end += first;
    return word;
}

// The end of the longest piece of the word that fits into the room with its hyphen; 0 when there is none.
int lastHyphenationPoint(const Paragraph& paragraph, const WordSpan& word, TextLanguageConfig& language, int room)
{
    LVFont* font = paragraph.sourceAt(word.start).font;
    if (!font || room <= 0)
        return 0;

    const int length = std::min(word.end - word.start, kMaxHyphenatedLength);
    std::array<uint16_t, kMaxHyphenatedLength> widths;
    std::array<uint8_t, kMaxHyphenatedLength> marks{};
    for (int i = 0; i < length; ++i)
        widths[size_t(i)] = uint16_t(std::min(paragraph.widthOf(word.start, word.start + i + 1), kMaxLineWidth));

    const int hyphenWidth = font->hyphenWidth();
    language.hyphMethodInEffect().markHyphenationPoints(paragraph.text + word.start, length, widths.data(),
                                                        marks.data(), uint16_t(hyphenWidth),
                                                        uint16_t(std::min(room, kMaxLineWidth)));
    for (int i = length - 1; i >= 0; --i) {
        if ((marks[size_t(i)] & LCHAR_HYPHEN_AFTER) && widths[size_t(i)] + hyphenWidth <= room)
            return word.start + i + 1;
    }
    return 0;
}

// In the code of a program a hyphen would belong to the word, and in a formula it is a minus.
bool isCodeOrFormula(const TextSource& source)
{
    if ((source.flags & LSRC_PREFORMATTED) ||
        (source.font && source.font->fontFamily() == GenericFontFamily::Monospace))
        return true;
    for (const ldomNode* node = source.node; node; node = node->parentNode()) {
        const uint16_t id = node->nameId();
        if (id == ElementId::code || id == ElementId::kbd || id == ElementId::samp || id == ElementId::tt ||
            isMathElementId(id))
            return true;
    }
    return false;
}

// -- addresses --------------------------------------------------------------------------------------------------------

int endOfWord(const Paragraph& paragraph, int position)
{
    const int runEnd = runAround(paragraph, position).end;
    int end = std::min(position + 1, paragraph.length);
    while (end < runEnd && !isRegularBreak(paragraph, end - 1) && !isFallbackBreak(paragraph, end - 1))
        ++end;
    return end;
}

// In "name@example.org/page" a line may end behind each sign between two words. The dots of "e.g." and "3.14" are none.
bool isAddressBreak(const Paragraph& paragraph, int position)
{
    const Char32* text = paragraph.text + position;
    if (position < 2 || position + 2 >= paragraph.length || !isOneOf(*text, U"./@"))
        return false;
    return isLetter(text[-2]) && isLetter(text[-1]) && isLetter(text[1]) && isLetter(text[2]);
}

// A hyphen would be taken for a part of the address. One slash makes none: "his/her".
bool isAddress(const Paragraph& paragraph, const WordSpan& run)
{
    int slashCount = 0;
    for (int i = run.start; i < run.end; ++i) {
        if (isAddressBreak(paragraph, i) && (paragraph.text[i] != '/' || ++slashCount > 1))
            return true;
    }
    return false;
}

} // namespace

void FormatPass::formatParagraph(std::span<TextSource> sources, bool isLast)
{
    allocate(sources);
    copyText();
    measureText();
    _paragraph.isLast = isLast;

    for (int start = 0; start < _paragraph.length;) {
        LineRange line{.start = start, .indent = fittingIndent(takeIndent(start == 0), start)};
        const LineFit fit = fitLine(line);
        line.end = fit.end;
        if (fit.end < _paragraph.length && _paragraph.text[fit.end] == '\n') {
            line.endsAtLineFeed = true;
        } else if (fit.end < _paragraph.length) {
            chooseBreak(line, fit);
            while (_paragraph.flags[line.end] & LCHAR_COLLAPSED)
                ++line.end;
        }
        addLine(line);
        start = line.next();
    }
}

int FormatPass::takeIndent(bool isFirstLine)
{
    const TextSource& first = _paragraph.sources.front();
    if (first.flags & LSRC_OWN_INDENT)
        return std::max(isFirstLine ? first.indent : -first.indent, 0);
    return std::exchange(_blockIndent, _laterLinesIndent);
}

// The indent must not push a picture or a box over the right edge, nor tear a word by leaving too little room.
int FormatPass::fittingIndent(int indent, int lineStart) const
{
    int first = lineStart;
    while (_paragraph.flags[first] & LCHAR_UNSEEN)
        ++first;
    const bool isText = !(_paragraph.flags[first] & LCHAR_IS_OBJECT);
    if (indent == 0 || (isText && indent + narrowestLine(_formatter.strutHeight) <= _formatter.width))
        return indent;
    return std::min(indent, std::max(_formatter.width - _paragraph.widthOf(first, endOfWord(_paragraph, first)), 0));
}

// Takes characters up to a line feed or the first that doesn't fit, one at least, and places the floats among them.
FormatPass::LineFit FormatPass::fitLine(const LineRange& line)
{
    LineFit fit{.firstSeen = line.start, .available = _formatter.width};
    beginBesideFloats(line, fit);

    const uint16_t* flags = _paragraph.flags;
    const uint32_t* edges = _paragraph.edges;
    const uint32_t origin = edges[line.start] - uint32_t(line.indent);
    const int length = _paragraph.length;
    int limit = fit.available;
    int i = fit.firstSeen;
    for (; i < length; ++i) {
        const bool fits = int(edges[i + 1] - origin) <= limit;
        if (fits && !(flags[i] & (LCHAR_SPACE | LCHAR_IS_FLOAT))) [[likely]]
            continue;

        if (flags[i] & LCHAR_IS_FLOAT) {
            meetFloat(line, i, fit);
        } else if (_paragraph.text[i] == '\n') {
            break;
        } else if (!fits) {
            const bool mayStickOut = (flags[i] & LCHAR_SPACE) && (flags[i] & LCHAR_WRAP_AFTER);
            if (!mayStickOut && i == fit.firstSeen)
                continue;
            i += mayStickOut ? 1 : 0;
            break;
        } else if (!(flags[i] & LCHAR_FIXED_SPACE) && !(flags[i + 1] & LCHAR_SPACE)) {
            fit.allowance += condensableWidth(_paragraph.widthOf(i, i + 1), _formatter.settings);
        }
        limit = fit.available + fit.allowance;
    }
    fit.end = i;
    return fit;
}

// Goes to the line's first character that is seen, and down to where the floats leave room for it.
void FormatPass::beginBesideFloats(const LineRange& line, LineFit& fit)
{
    const auto moveDownToRoom = [&](int width) {
        moveDownTo(firstYWithRoom(_y, _formatter.strutHeight, width));
        fit.available = currentBand().width();
    };

    const int narrowest = std::min(narrowestLine(_formatter.strutHeight), _formatter.width);
    if (!_formatter.floats.empty())
        moveDownToRoom(narrowest);

    for (; _paragraph.flags[fit.firstSeen] & (LCHAR_COLLAPSED | LCHAR_IS_FLOAT); ++fit.firstSeen) {
        if (_paragraph.flags[fit.firstSeen] & LCHAR_IS_FLOAT)
            meetFloat(line, fit.firstSeen, fit);
    }

    if (!_formatter.floats.empty() && fit.firstSeen < _paragraph.length) {
        const int needed = line.indent + _paragraph.widthOf(line.start, endOfFirstPiece(fit.firstSeen));
        moveDownToRoom(needed <= _formatter.width ? std::max(needed, narrowest) : narrowest);
    }
}

// What the line can't begin without: one character, or a whole word where words aren't hyphenated. Beside a float of
// the text itself, such as a drop capital, that would tear the text off.
int FormatPass::endOfFirstPiece(int position) const
{
    const bool mayBreak = _paragraph.sourceAt(position).flags & LSRC_HYPHENATE;
    return mayBreak || _formatter.floats.back().source ? position + 1 : endOfWord(_paragraph, position);
}

// A break may move back over a float, so that the next line meets it again.
void FormatPass::meetFloat(const LineRange& line, int position, LineFit& fit)
{
    TextSource& source = _paragraph.sourceAt(position);
    if (source.flags & LSRC_FLOAT_PLACED)
        return;
    source.flags |= LSRC_FLOAT_PLACED;
    const int textBefore = _paragraph.widthOf(line.start, position);
    placeFloat(source, textBefore > 0 ? line.indent + textBefore - fit.allowance : 0);
    fit.available = currentBand().width();
}

// The last regular break; when that leaves too much unused a dash or a hyphenation point; else wherever the line is
// full.
void FormatPass::chooseBreak(LineRange& line, const LineFit& fit) const
{
    int regularEnd = fit.end;
    int fallbackEnd = 0;
    for (; regularEnd > fit.firstSeen && !isRegularBreak(_paragraph, regularEnd - 1); --regularEnd) {
        if (!fallbackEnd && isFallbackBreak(_paragraph, regularEnd - 1))
            fallbackEnd = regularEnd;
    }

    const int used = regularEnd > fit.firstSeen ? line.indent + _paragraph.widthOf(line.start, regularEnd) : 0;
    const int unusedPercent = fit.available > 0 ? int(int64_t(fit.available - used) * 100 / fit.available) : 0;
    line.end = fallbackEnd && unusedPercent > kFallbackBreakThreshold ? fallbackEnd : regularEnd;
    if (unusedPercent > _formatter.settings.unusedSpaceThreshold)
        hyphenate(line, fit);
    if (line.end == fit.firstSeen) {
        const int spaceEnd = lastResort(_paragraph, fit.firstSeen, fit.end);
        const int nextWidth = _paragraph.widthOf(spaceEnd, runAround(_paragraph, spaceEnd).end);
        const bool tearsNoWord = spaceEnd > fit.end || (spaceEnd > 0 && nextWidth <= fit.available);
        line.end = tearsNoWord ? spaceEnd : fit.end;
    }
}

// How many lines the text takes when each is cut where it is full.
int FormatPass::linesToFill(int start, int end, int width) const
{
    int lines = 0;
    for (int lineEnd = start; start < end; start = lineEnd, ++lines) {
        do
            ++lineEnd;
        while (lineEnd < end && _paragraph.widthOf(start, lineEnd + 1) <= width);
    }
    return lines;
}

// Tries the words between the line's end and the last character that fits, from the right. A word that is too long for
// any line is hyphenated whatever its style says, unless it would take a line more for it.
void FormatPass::hyphenate(LineRange& line, const LineFit& fit) const
{
    const bool isBeforeDash = isDashAt(_paragraph, fit.end);
    const bool mustBreakWord = line.end == fit.firstSeen && !isBeforeDash &&
                               !isCodeOrFormula(_paragraph.sourceAt(line.end)) &&
                               !lastResort(_paragraph, line.end, fit.end);
    const int earliestEnd = std::max(line.end + 1, line.start + 3);
    WordSpan plainRun; // no address: a long one holds hundreds of words to try
    for (int position = fit.end - 1; position > line.start && position >= line.end;) {
        const TextSource& source = _paragraph.sourceAt(position);
        if (source.isObject()) {
            --position;
            continue;
        }
        if ((source.flags & LSRC_NOWRAP) && !mustBreakWord) {
            position -= kMinHyphenatedLength;
            continue;
        }

        const bool isPlain = position >= plainRun.start && position < plainRun.end;
        const WordSpan run = isPlain ? plainRun : runAround(_paragraph, position);
        if (!isPlain && isAddress(_paragraph, run)) {
            int end = fit.end;
            while (end > run.start && !isAddressBreak(_paragraph, end - 1))
                --end;
            if (end > run.start && end >= earliestEnd) {
                line.end = end;
                return;
            }
            position = run.start - 1;
            continue;
        }
        plainRun = run;
        if (!(source.flags & LSRC_HYPHENATE) && !mustBreakWord) {
            position -= kMinHyphenatedLength;
            continue;
        }

        const WordSpan word = wordAround(_paragraph, position);
        if (word.end <= line.end)
            return;
        if (word.end - word.start >= kMinHyphenatedLength && !word.hasRightToLeft) {
            const int room = fit.available + fit.allowance - line.indent - _paragraph.widthOf(line.start, word.start);
            const int end = lastHyphenationPoint(_paragraph, word, *source.language, room);
            const bool isUsual = (source.flags & LSRC_HYPHENATE) && end >= earliestEnd;
            const bool mayHelp =
                mustBreakWord && end > line.end + 1 &&
                linesToFill(end, run.end, fit.available) <= linesToFill(fit.end, run.end, fit.available);
            if (end <= fit.end && (isUsual || mayHelp)) {
                line.end = end;
                line.hyphenated = true;
                return;
            }
        }
        position = word.start - 1;
    }
}
