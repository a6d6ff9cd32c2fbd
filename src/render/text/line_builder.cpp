// The characters of one line become its words: how wide each is, what hangs over the line's edges, and how high the
// line must be to hold them.
#include <algorithm>
#include <array>

#include "dom/tree/node.h"
#include "graphics/fonts/font.h"
#include "render/text/format_pass.h"
#include "style/language/text_language.h"
#include "style/style_record.h"

namespace {

// Bounds the two stack buffers in textWidth(). A longer word keeps the widths measured with the
// whole paragraph.
constexpr int kMaxRemeasuredLength = 127;

// Reads the paragraph-wide alignment from its first source, so the paragraph must have one. The
// lines that count as last lines are the paragraph's end and each line that ends at a line feed.
uint32_t alignmentOf(const Paragraph& paragraph, const LineRange& range)
{
    const uint32_t flags = paragraph.sources.front().flags;
    const uint32_t alignment = flags & LSRC_ALIGN_MASK;
    if (paragraph.preformattedLineFeeds || !alignment)
        return LSRC_ALIGN_LEFT;
    if (range.end < paragraph.length && !range.endsAtLineFeed)
        return alignment;

    const uint32_t lastLine = (flags & LSRC_LAST_LINE_ALIGN_MASK) >> LSRC_LAST_LINE_ALIGN_SHIFT;
    // With LSRC_LAST_ALIGN_NOT_FIRST a line that is both first and last skips the last-line
    // alignment and falls through to the ordinary one.
    if (lastLine && !((flags & LSRC_LAST_ALIGN_NOT_FIRST) && range.start == 0))
        return lastLine;
    // A last line is justified only when the last-line alignment asks for it. Otherwise its few
    // words would be pulled apart to the full width.
    return alignment == LSRC_ALIGN_JUSTIFY ? LSRC_ALIGN_LEFT : alignment;
}

bool holdsInlineBox(const Paragraph& paragraph, const LineRange& range)
{
    // The paragraph's hasInlineBox is tested in the loop condition, so a paragraph without inline
    // boxes costs no scan. The character's flag comes before the source lookup for the same
    // reason.
    for (int i = range.start; paragraph.hasInlineBox && i < range.end; ++i) {
        if ((paragraph.flags[i] & LCHAR_IS_OBJECT) && paragraph.sourceAt(i).isInlineBox())
            return true;
    }
    return false;
}

bool isRuby(const TextSource& source)
{
    // The test for an inline box must come first, since only then are the node and its parent
    // looked at.
    return source.isInlineBox() && source.node->parentNode()->style()->display == Display::Ruby;
}

uint8_t breakFlagsOfObject(const TextSource& source)
{
    // For an inline box the style that counts is that of its first child, for other objects that
    // of the node itself. A missing node, child or style gives no flags.
    const ldomNode* element = source.node && source.isInlineBox() ? source.node->childAt(0) : source.node;
    const StyleRecord* style = element ? element->style() : nullptr;
    if (!style)
        return 0;
    return (style->pageBreakBefore == PageBreak::Avoid ? LINE_AVOID_BREAK_BEFORE : 0) |
           (style->pageBreakAfter == PageBreak::Avoid ? LINE_AVOID_BREAK_AFTER : 0);
}

// What a source needs above and below its own baseline.
struct Extent {
    // Either value can be negative, for instance when a line height is much smaller than the
    // font's height.
    int above = 0;
    int below = 0;
};

// Serves one line: build() first, then fitEdges() if the line has to be exact. The line's words
// are the last `wordCount` entries of the formatter's list, so nothing else may append to that
// list meanwhile. The line's width grows with each word and is the x of the next one. Words stand
// at a y relative to the baseline, counted downwards, so raising the baseline leaves those already
// placed correct.
class LineBuilder {
public:
    LineBuilder(TextFormatter& formatter, const Paragraph& paragraph, const LineRange& range, FormattedLine& line)
        : _formatter(formatter), _paragraph(paragraph), _range(range), _line(line), _start(range.start), _end(range.end)
    {
    }

    // Without `separateWords` all that the line holds of a source is one word: enough to know the line's height.
    void build(bool separateWords, int& lastLinkSource);
    // Relies on the words from build() and on the trimmed _start and _end it leaves behind.
    void fitEdges(uint32_t alignment, const FreeBand& band);

private:
    // Appending a word can reallocate the list, so a span or reference taken from here must not be
    // kept across addWord().
    std::span<FormattedWord> words() const { return std::span(_formatter.words).last(size_t(_line.wordCount)); }
    const TextSource& sourceOf(const FormattedWord& word) const { return _formatter.sources[size_t(word.source)]; }
    // A word counts its start from its source; flags, text and widths are indexed from the
    // paragraph's start. This converts the one to the other.
    int startOf(const FormattedWord& word) const { return _paragraph.startOf(sourceOf(word)) + word.start; }
    bool isSpace(int position) const { return _paragraph.flags[position] & LCHAR_SPACE; }
    bool isUnseen(int position) const { return _paragraph.flags[position] & LCHAR_UNSEEN; }
    bool isCollapsibleSpace(int position) const
    {
        return isSpace(position) && !(_paragraph.sourceAt(position).flags & LSRC_PREFORMATTED);
    }

    void trim();
    void buildBlankLine();
    void addWordsOf(const TextSource& source, bool separateWords);
    int wordEnd(int start, int limit) const;
    void allowGapBefore(int start);
    FormattedWord& addWord(const TextSource& source, int start, int end);
    void addTextWord(const TextSource& source, int start, int end);
    int textWidth(const TextSource& source, int start, int end, bool hyphenated) const;
    int expandableCount(int start, int end) const;

    bool isConfined(const TextSource& source) const;
    Extent extentOf(const TextSource& source) const;
    void placeVertically(const TextSource& source, std::span<FormattedWord> words);
    int makeRoom(const TextSource& source, Extent extent, int y);
    void placeWordsAtTopAndBottom();

    bool mayHang(const TextSource& source) const;
    int hangOf(const TextSource& source, int position, bool atLineEnd, int bearing) const;
    void fitLeftEdge(const FormattedWord& word, int overflow);
    void fitRightEdge(FormattedWord& word, int overflow);
    void keepInkOffObjects();
    int lastLetterOf(const FormattedWord& word) const;
    void widen(FormattedWord& word, int pixels);

    TextFormatter& _formatter;
    const Paragraph& _paragraph;
    const LineRange& _range;
    FormattedLine& _line;
    int _start; // of what is seen of the range
    int _end;
    // Set by placeVertically() when words must wait until all the others have settled the line's
    // height.
    bool _hasWordsAtTopOrBottom = false;
};

// -- words ------------------------------------------------------------------------------------------------------------

void LineBuilder::build(bool separateWords, int& lastLinkSource)
{
    trim();
    if (_start == _end) {
        buildBlankLine();
        return;
    }

    const TextSource* last = &_paragraph.sourceAt(_end - 1);
    // Steps by pointer from the first source to the last, which needs the paragraph's sources to
    // lie next to each other in memory.
    for (const TextSource* source = &_paragraph.sourceAt(_start); source <= last; ++source) {
        const size_t wordsBefore = size_t(_line.wordCount);
        addWordsOf(*source, separateWords);
        // Taken only after the words were added, because adding may move the list. It is empty
        // when all that the line holds of the source is unseen.
        const std::span<FormattedWord> added = words().subspan(wordsBefore);
        if (added.empty())
            continue;
        placeVertically(*source, added);
        // The index of the last marked source outlives this line, so a link that runs on over
        // several lines gets its start mark only once.
        if ((source->flags & LSRC_LINK) && !source->isObject() && source->index != lastLinkSource) {
            added.front().flags |= WORD_LINK_START;
            lastLinkSource = source->index;
        }
    }
    if (_hasWordsAtTopOrBottom)
        placeWordsAtTopAndBottom();

    // There is at least one word here: trim() stops at characters that are seen, and such a
    // character yields a word.
    if (_range.start == 0)
        words().front().flags |= WORD_PARA_START;
    if (_range.next() >= _paragraph.length)
        words().back().flags |= WORD_PARA_END;
}

// Leaves out what isn't seen at both ends, and the space at the break where it would be a word of its own.
void LineBuilder::trim()
{
    const auto trimUnseen = [this] {
        while (_start < _end && isUnseen(_start))
            ++_start;
        while (_start < _end && isUnseen(_end - 1))
            --_end;
    };

    trimUnseen();
    // The first line keeps its leading space. The length test here and below keeps a line that is
    // just one space from becoming empty.
    if (_range.start > 0 && _end - _start > 1 && isCollapsibleSpace(_start))
        ++_start;
    if (_end - _start > 1 && isSpace(_end - 1)) {
        const TextSource& source = _paragraph.sourceAt(_end - 1);
        // Only a space that opens its source would be a word of its own. With sources "foo" and "
        // bar" and a break after the space, the space is dropped here. In a single source "foo
        // bar" it stays in the word "foo ", and addTextWord() takes its width off instead.
        if (_paragraph.startOf(source) == _end - 1 && !(source.flags & LSRC_PREFORMATTED))
            --_end;
    }
    // Dropping a space can expose more unseen characters behind it.
    trimUnseen();
}

void LineBuilder::buildBlankLine()
{
    if (_range.start == _range.end) { // between two line feeds
        const TextSource& source = _paragraph.sourceAt(_range.start);
        // The line comes in with the strut's height, which is the least it gets when the source
        // has a line height. Without one the font's height replaces it, even if that is smaller.
        _line.height = source.lineHeight > 0 ? std::max(source.lineHeight, _line.height) : source.font->fontHeight();
        return;
    }

    int last = _range.end - 1;
    while (last >= _range.start && (_paragraph.flags[last] & LCHAR_IS_FLOAT))
        --last;
    // A line of nothing but floats takes no height, and neither does an empty end of the last
    // paragraph unless a line feed closes it.
    if (last < _range.start || (_paragraph.isLast && !_range.endsAtLineFeed)) {
        _line.height = 0;
        _line.baseline = 0;
        return;
    }

    // A word without characters gives the line the height of its text.
    const TextSource& source = _paragraph.sourceAt(last);
    // Start and end are the same, so the word has length 0, but its source still goes through the
    // usual vertical placement.
    addWord(source, last, last);
    placeVertically(source, words());
    placeWordsAtTopAndBottom();
}

void LineBuilder::addWordsOf(const TextSource& source, bool separateWords)
{
    // A source can run over several lines, so only its part between _start and _end is taken.
    int start = std::max(_paragraph.startOf(source), _start);
    const int limit = std::min(_paragraph.endOf(source), _end);
    while (start < limit) {
        if (isUnseen(start)) {
            ++start;
        } else if (source.isObject()) {
            // Ruby gets a gap in front just as an East Asian character does, so it can take part
            // in justification.
            if (isRuby(source))
                allowGapBefore(start);
            addWord(source, start, start + 1).flags = source.isInlineBox() ? WORD_INLINE_BOX : WORD_IMAGE;
            _line.flags |= breakFlagsOfObject(source);
            return;
        } else if (!separateWords) {
            // The height depends on the source's extent and not on how its text is split, so one
            // word gives the same height as many.
            addWord(source, start, limit);
            return;
        } else {
            const int end = wordEnd(start, limit);
            addTextWord(source, start, end);
            start = end;
        }
    }
}

// A word keeps the spaces behind it.
int LineBuilder::wordEnd(int start, int limit) const
{
    // The first character is taken untested, so the caller's loop always moves on. After that a
    // word ends before an unseen or East Asian character, or where a letter follows a space: "ab
    // cd" gives "ab  " and "cd", and " ab" gives " " and "ab".
    int end = start + 1;
    while (end < limit && !isUnseen(end) && !isEastAsianChar(_paragraph.text[end]) &&
           (isSpace(end) || !isSpace(end - 1)))
        ++end;
    return end;
}

// Text without spaces is justified between its characters.
void LineBuilder::allowGapBefore(int start)
{
    // Must run before the new word is added, as it marks the word that is last until then. After a
    // space nothing is marked, because addTextWord() has already decided whether that space may
    // stretch. The count is tested first so that start - 1 is a valid position.
    if (_line.wordCount > 0 && !isSpace(start - 1))
        words().back().flags |= WORD_SPACE_AFTER;
}

// Words must be added from left to right, since x is the line's width so far. The width is the
// paragraph's own measurement; addTextWord() corrects it.
FormattedWord& LineBuilder::addWord(const TextSource& source, int start, int end)
{
    const int width = _paragraph.widthOf(start, end);
    _formatter.words.push_back({.source = source.index,
                                .start = start - _paragraph.startOf(source),
                                .length = end - start,
                                .x = _line.width,
                                .width = width,
                                .minWidth = width});
    ++_line.wordCount;
    _line.width += width;
    return _formatter.words.back();
}

void LineBuilder::addTextWord(const TextSource& source, int start, int end)
{
    const int last = end - 1;
    const bool endsLine = end == _end;
    const bool hyphenated = endsLine && _range.hyphenated;
    if (isEastAsianChar(_paragraph.text[start]))
        allowGapBefore(start);
    FormattedWord& word = addWord(source, start, end);
    // Swaps the paragraph's measurement for the word's own width and keeps the line's width in
    // step.
    widen(word, textWidth(source, start, end, hyphenated) - word.width);
    word.expandableCount = expandableCount(start, end);
    if (hyphenated)
        word.flags |= WORD_HYPHEN;
    if (!isSpace(last))
        return;

    const int spaceWidth = _paragraph.widthOf(last, end);
    const bool isFlexible = !(_paragraph.flags[last] & LCHAR_FIXED_SPACE);
    if (isFlexible)
        word.flags |= WORD_SPACE_AFTER;
    // At the line's end the space stays in the word but no longer counts: a word 40 wide with a
    // space of 8 becomes 32. Inside the line the width stays 40 and only minWidth drops, by what
    // the space may be condensed. Preformatted text keeps its space at the end in full.
    if (endsLine && !(source.flags & LSRC_PREFORMATTED))
        widen(word, -spaceWidth);
    else if (isFlexible)
        word.minWidth -= condensableWidth(spaceWidth, _formatter.settings);
}

// Characters that were joined to others in the paragraph may look different in a word that is drawn on its own.
int LineBuilder::textWidth(const TextSource& source, int start, int end, bool hyphenated) const
{
    int width = _paragraph.widthOf(start, end);
    const int length = end - start;
    // The flag at a position tells of a join with the character before it. So the word's first
    // character shows whether the cut in front went through a join, and at a hyphenated break the
    // character after the word does so for the cut behind.
    const uint16_t flagsAtCuts = _paragraph.flags[start] | (hyphenated ? _paragraph.flags[end] : 0);
    if ((flagsAtCuts & LCHAR_JOINED) && length <= kMaxRemeasuredLength) {
        std::array<uint16_t, kMaxRemeasuredLength> ends{};
        std::array<uint8_t, kMaxRemeasuredLength> flags;
        source.font->measureChars(_paragraph.text + start, length, ends.data(), flags.data(), kMaxLineWidth,
                                  kMissingGlyph, {.language = source.language, .letterSpacing = source.letterSpacing});
        // The measured ends add up from the word's start, so the last one is the whole width.
        width = ends[size_t(length - 1)];
    }
    return hyphenated ? width + source.font->hyphenWidth() : width;
}

// Counts the places where letter spacing may be added. Joined characters and soft hyphens don't
// count, nor do spaces behind letters: "foo " gives 3. A word that starts with a space counts its
// spaces. One fixed space rules out the whole word.
int LineBuilder::expandableCount(int start, int end) const
{
    if (_formatter.settings.maxAddedLetterSpacing == 0)
        return 0;
    int count = 0;
    for (int i = start; i < end; ++i) {
        if (_paragraph.flags[i] & LCHAR_FIXED_SPACE)
            return 0;
        const bool isTrailingSpace = isSpace(i) && !isSpace(start);
        if (!isTrailingSpace && !(_paragraph.flags[i] & LCHAR_JOINED) && _paragraph.text[i] != kSoftHyphen)
            ++count;
    }
    return count;
}

// Of the last word so far.
void LineBuilder::widen(FormattedWord& word, int pixels)
{
    // Words further right would keep their old x, hence the limit to the last word. The pixels may
    // be negative.
    word.width += pixels;
    word.minWidth += pixels;
    _line.width += pixels;
}

// -- above and below the baseline -------------------------------------------------------------------------------------

bool LineBuilder::isConfined(const TextSource& source) const
{
    return (source.flags & LSRC_STRUT_CONFINED) && _paragraph.strutInUse;
}

// An inline box has a baseline of its own, and any other object stands on the line's baseline with
// its full height. Text shares the difference between line height and font height between above
// and below.
Extent LineBuilder::extentOf(const TextSource& source) const
{
    if (source.isInlineBox())
        return {source.baseline, source.height - source.baseline};
    if (source.isObject())
        return {source.height, 0};

    const int fontHeight = source.font->fontHeight();
    int height = source.lineHeight;
    // Confined text gives up line height beyond the strut's, but never gets less than its font's
    // height.
    if (isConfined(source) && height > _formatter.strutHeight)
        height = std::max(_formatter.strutHeight, fontHeight);
    // With a font height of 20, a baseline of 15 and a line height of 30, this gives 20 above and
    // 10 below. An odd pixel goes below.
    const int above = source.font->fontBaseline() + (height - fontHeight) / 2;
    return {above, height - above};
}

void LineBuilder::placeVertically(const TextSource& source, std::span<FormattedWord> words)
{
    const uint32_t alignment = source.flags & LSRC_VALIGN_MASK;
    if (alignment == LSRC_VALIGN_TOP || alignment == LSRC_VALIGN_BOTTOM) { // must wait for the line's height
        const uint16_t edge = alignment == LSRC_VALIGN_TOP ? WORD_ALIGN_TOP : WORD_ALIGN_BOTTOM;
        for (FormattedWord& word : words)
            word.flags |= edge | (isConfined(source) ? WORD_STRUT_CONFINED : 0);
        _hasWordsAtTopOrBottom = true;
        return;
    }

    // The offset of text has these three in it already; the size of an object wasn't known then.
    const Extent extent = extentOf(source);
    // For objects the offset is a reference point: the object's top, bottom or middle is brought
    // to it. An image 30 high, set to the middle, moves down by 15 and so reaches 15 to either
    // side of the point.
    int y = source.verticalOffset;
    if (source.isObject() && alignment == LSRC_VALIGN_TEXT_TOP)
        y += extent.above;
    else if (source.isObject() && alignment == LSRC_VALIGN_TEXT_BOTTOM)
        y -= extent.below;
    else if (source.isObject() && alignment == LSRC_VALIGN_MIDDLE)
        y += extent.above - (extent.above + extent.below) / 2;

    y = makeRoom(source, extent, y);
    for (FormattedWord& word : words)
        word.y = y;
}

// Grows the line around something that stands y below its baseline; what is confined moves into the line instead.
// Returns where it stands then.
int LineBuilder::makeRoom(const TextSource& source, Extent extent, int y)
{
    if (isConfined(source)) {
        const int atTop = extent.above - _line.baseline;
        const int atBottom = _line.height - _line.baseline - extent.below;
        return std::max(std::min(y, atBottom), atTop);
    }
    const int rise = std::max(extent.above - y - _line.baseline, 0);
    _line.baseline += rise;
    _line.height = std::max(_line.height + rise, _line.baseline + y + extent.below);
    return y;
}

// Takes two passes: the line must have its final height before any word is placed, or a later,
// higher word would move the edge away from the earlier ones.
void LineBuilder::placeWordsAtTopAndBottom()
{
    constexpr uint16_t kAtEdge = WORD_ALIGN_TOP | WORD_ALIGN_BOTTOM;
    for (const FormattedWord& word : words()) {
        if (!(word.flags & kAtEdge) || (word.flags & WORD_STRUT_CONFINED))
            continue;
        const Extent extent = extentOf(sourceOf(word));
        const int missing = std::max(extent.above + extent.below - _line.height, 0);
        _line.height += missing;
        if (word.flags & WORD_ALIGN_BOTTOM)
            _line.baseline += missing;
    }
    for (FormattedWord& word : words()) {
        if (!(word.flags & kAtEdge))
            continue;
        const Extent extent = extentOf(sourceOf(word));
        const int atTop = extent.above - _line.baseline;
        const int atBottom = _line.height - _line.baseline - extent.below;
        word.y = word.flags & WORD_ALIGN_TOP ? atTop : std::max(atBottom, atTop);
    }
}

// -- the line's edges -------------------------------------------------------------------------------------------------

void LineBuilder::fitEdges(uint32_t alignment, const FreeBand& band)
{
    // The word of a blank line has no characters, so there is no glyph to look at.
    if (_start == _end)
        return;
    keepInkOffObjects();
    const bool isJustified = alignment == LSRC_ALIGN_JUSTIFY;
    // A justified line touches both margins, a left or right aligned one only its own side, and a
    // centred one is left as it is. Objects have no glyphs that could hang.
    if ((isJustified || alignment == LSRC_ALIGN_LEFT) && !words().front().isObject())
        fitLeftEdge(words().front(), band.leftOverflow);
    if ((isJustified || alignment == LSRC_ALIGN_RIGHT) && !words().back().isObject())
        fitRightEdge(words().back(), band.rightOverflow);
}

// In monospaced or preformatted text hanging would upset the columns.
bool LineBuilder::mayHang(const TextSource& source) const
{
    return _formatter.surroundings.hangingPunctuation && !_paragraph.preformattedLineFeeds &&
           source.font->fontFamily() != GenericFontFamily::Monospace;
}

// How far the character would like to stand in the margin; below 0 when it is no punctuation that hangs.
int LineBuilder::hangOf(const TextSource& source, int position, bool atLineEnd, int bearing) const
{
    bool notPunctuation = false;
    const int percent = source.language->hangingPercentFor(atLineEnd, notPunctuation, _paragraph.text, position,
                                                           _paragraph.length - position - 1);
    // This differs from the 0 below: a caller ignores -1, but with 0 it still pulls in ink that
    // sticks out farther than the margin has room for.
    if (percent <= 0)
        return -1;
    // A full-width mark that is blank on the margin's side would only hang that blank.
    const int width = _paragraph.widthOf(position, position + 1);
    // In integers: wider than 0.9 of the font size and more than 0.4 of the width blank. At font
    // size 20, a mark 20 wide with a bearing of 9 qualifies.
    if (width * 10 > source.font->fontSize() * 9 && bearing * 10 > width * 4)
        return 0;
    // Small results round down to nothing, such as 5 percent of 12, so at least one pixel is
    // given.
    return std::max(percent * width / 100, 1);
}

// Moves the whole line by its x; no width changes.
void LineBuilder::fitLeftEdge(const FormattedWord& word, int overflow)
{
    const TextSource& source = sourceOf(word);
    const int first = startOf(word);
    if (source.flags & LSRC_FIT_GLYPHS) {
        _line.x -= source.font->leftBearing(_paragraph.text[first], true);
    } else if (mayHang(source) && !(_paragraph.flags[first] & LCHAR_FIXED_SPACE)) {
        const int bearing = source.font->leftBearing(_paragraph.text[first]);
        // The blank in front of the ink takes up no margin, so it is added to the room. With a
        // hang of 6, room for 3 and a bearing of 1, the line moves by 4 and its ink stands out by
        // 3.
        if (const int hang = hangOf(source, first, false, bearing); hang >= 0)
            _line.x -= std::min(hang, hangingRoom(overflow) + bearing);
    }
}

// What hangs out doesn't count for the line's width.
void LineBuilder::fitRightEdge(FormattedWord& word, int overflow)
{
    const TextSource& source = sourceOf(word);
    LVFont& font = *source.font;
    const int last = lastLetterOf(word);
    if (source.flags & LSRC_FIT_GLYPHS) {
        // With a hyphen the letter isn't the last thing drawn, so its bearing says nothing about
        // the line's edge.
        if (!(word.flags & WORD_HYPHEN))
            widen(word, -font.rightBearing(_paragraph.text[last], true));
    } else if (mayHang(source) && (word.flags & WORD_HYPHEN)) {
        const int hang = std::max(TextLanguageConfig::maxHangingPercent() * font.hyphenWidth() / 100, 1);
        widen(word, -std::min(hang, hangingRoom(overflow) + font.rightBearing(font.hyphenChar())));
    } else if (mayHang(source)) {
        const int bearing = font.rightBearing(_paragraph.text[last]);
        if (const int hang = hangOf(source, last, true, bearing); hang >= 0)
            widen(word, -std::min(hang, hangingRoom(overflow) + bearing));
    }
}

void LineBuilder::keepInkOffObjects()
{
    const std::span<FormattedWord> all = words();
    // The sum of all corrections so far, by which each later word moves. widen() won't do here, as
    // it leaves the words behind in place.
    int shift = 0;
    for (size_t i = 0; i < all.size(); ++i) {
        FormattedWord& word = all[i];
        const TextSource& source = sourceOf(word);
        const bool fitsGlyphs = (source.flags & LSRC_FIT_GLYPHS) && !word.isObject();
        // Ink that reaches 3 pixels to the left of its origin has a bearing of -3, so the word and
        // all that follows move 3 to the right. A blank on that side closes up instead.
        if (fitsGlyphs && i > 0 && all[i - 1].isObject())
            shift -= source.font->leftBearing(_paragraph.text[startOf(word)], true);
        word.x += shift;
        if (fitsGlyphs && i + 1 < all.size() && all[i + 1].isObject()) {
            const int overhang = -source.font->rightBearing(_paragraph.text[startOf(word) + word.length - 1], true);
            word.width += overhang;
            word.minWidth += overhang;
            // Added after the word's own x was set, so that only the words behind it make way.
            shift += overhang;
        }
    }
    _line.width += shift;
}

int LineBuilder::lastLetterOf(const FormattedWord& word) const
{
    const int first = startOf(word);
    int last = first + word.length - 1;
    // Stops at the first character, so a word of nothing but spaces returns its start.
    while (last > first && isSpace(last))
        --last;
    return last;
}

} // namespace

void FormatPass::addLine(const LineRange& range)
{
    const FreeBand band = currentBand();
    // The strut gives the line its starting height and baseline, which words that aren't confined
    // can then only enlarge. The first word's index must be taken before the builder appends any.
    FormattedLine line{.firstWord = int(_formatter.words.size()),
                       .x = band.left + range.indent,
                       .y = _y,
                       .height = _formatter.strutHeight,
                       .baseline = _formatter.strutBaseline,
                       .flags = _besideFloat ? LINE_AVOID_BREAK_BEFORE : uint8_t(0)};

    // An inline box is given its place for good, so its line must be exact even during block layout.
    const bool hasInlineBox = holdsInlineBox(_paragraph, range);
    const bool isExact = !_linesOnly || hasInlineBox;
    LineBuilder builder(_formatter, _paragraph, range, line);
    builder.build(isExact, _lastLinkSource);
    // Otherwise only the height is of use, so edges and alignment are skipped. When they are
    // needed, the edges come first because they change the x and width that the line is aligned
    // with.
    if (isExact) {
        const uint32_t alignment = alignmentOf(_paragraph, range);
        builder.fitEdges(alignment, band);
        alignLine(line, alignment, hasInlineBox);
    }

    // The builder works on the local line, so it is stored only when it is complete. Pending
    // floats come last, after the line's height has been passed on.
    _formatter.lines.push_back(line);
    advance(line.height);
    placePendingFloats();
}
