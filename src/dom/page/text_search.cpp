// Finding a pattern in the visible text. A hit runs through the text nodes of its paragraph, as markup and comments
// part them, and may have soft hyphens inside.
#include <array>
#include <vector>

#include "core/log.h"
#include "core/text/char_case.h"
#include "core/text/unicode_units.h"
#include "dom/document.h"
#include "dom/page/hit_test.h"
#include "dom/page/range_text.h"
#include "style/boxes/ruby_boxes.h"
#include "style/render_method.h"
#include "style/style_codes.h"

namespace {

constexpr int kNoY = -1;

// What a keyboard has in place of the signs that books are set with.
Char32 typedForm(Char32 c)
{
    switch (c) {
    case U'‘':
    case U'’':
        return U'\'';
    case U'“':
    case U'”':
    case U'„':
        return U'"';
    case U'\u2010': // hyphens
    case U'\u2011':
        return U'-';
    case U'\u00A0': // blanks that don't break, and a thin one
    case U'\u202F':
    case U'\u2009':
    case U'\n': // in preformatted text
    case U'\t':
        return U' ';
    default:
        return c;
    }
}

// By way of the capitals, so that both small sigmas become one letter.
Char32 foldCaseAndSigns(Char32 c)
{
    upperCaseChars32(&c, 1);
    return typedForm(lowerCaseChar(c));
}

// What a search compares: the characters as they are, or without regard to case and signs. It asks for every character
// of the book, so the forms of the common ones are at hand.
class ComparedForms {
public:
    explicit ComparedForms(bool caseInsensitive) : _isFolding(caseInsensitive)
    {
        for (Char32 c = 0; c < _common.size(); ++c)
            _common[c] = uint16_t(caseInsensitive ? foldCaseAndSigns(c) : c);
    }

    Char32 of(Char32 c) const { return c < _common.size() ? _common[c] : _isFolding ? foldCaseAndSigns(c) : c; }

private:
    std::array<uint16_t, 0x2040> _common; // up to the quotation marks and dashes
    bool _isFolding;
};

// -- from text to text ------------------------------------------------------------------------------------------------

// What isn't shown, or stands beside or above the line: the text goes on behind it.
bool isReadOver(const ldomNode& element)
{
    return element.renderMethod() == RenderMethod::invisible || element.nameId() == ElementId::floatBox ||
           isRubyAnnotation(&element);
}

// A drop cap belongs to the text, a box beside it doesn't.
bool isFloatOfLetters(const ldomNode& element)
{
    if (element.nameId() != ElementId::floatBox)
        return false;
    const ElementDefaultProps* defaults = element.childAt(0)->elementDefaults();
    return !defaults || defaults->display == Display::Inline;
}

// The text of each child goes on in that of the next.
bool joinsTexts(const ldomNode& element)
{
    const RenderMethod method = element.renderMethod();
    return method == RenderMethod::final || (method == RenderMethod::inlined && !element.isInlineBoxAroundBlock()) ||
           element.nameId() == ElementId::rubyBox || isFloatOfLetters(element);
}

bool stepPastNodeInParagraph(ldomXPointerEx& position)
{
    while (position.level() > 1 && joinsTexts(*position.node()->parentNode())) {
        if (position.stepToNextSibling())
            return true;
        if (!position.stepToParent() || isRubyAnnotation(position.node()))
            return false;
    }
    return false;
}

// False when the paragraph, the table cell or the annotation ends. `isNewLine` tells whether a line break was passed.
bool stepToNextTextInParagraph(ldomXPointerEx& position, bool& isNewLine)
{
    isNewLine = false;
    bool isEntered = false;
    while ((isEntered && position.stepToFirstChild()) || stepPastNodeInParagraph(position)) {
        if (position.atTextNode())
            return true;
        isEntered = !isReadOver(*position.node());
        if (isEntered && !joinsTexts(*position.node()))
            return false;
        isNewLine |= position.node()->nameId() == ElementId::br;
    }
    return false;
}

bool stepToPrevVisibleTextEnd(ldomXPointerEx& position)
{
    if (!position.stepToPrevVisibleText())
        return false;
    position.setOffset(position.nodeText().length());
    return true;
}

// A book in which a word is rare is mostly text without hits: only where there is one does it matter what is shown.
bool stepToPrevTextEnd(ldomXPointerEx& position)
{
    if (!position.stepToPrevText())
        return false;
    position.setOffset(int(position.node()->textView().size())); // no character takes less than a byte
    return true;
}

// One search through a range. It ends with the text node in which it has enough hits, or when the text has gone on for
// more than `maxHeight` pixels from the first hit that counts.
struct PatternScan {
    void scanForward(ldomXRange& range, bool measureFromStart)
    {
        ldomXPointerEx& position = range.start();
        if (!position.atTextNode())
            position.stepToNextVisibleText();
        if (measureFromStart)
            firstY = position.screenPoint().y;
        const int allowedHeight = measureFromStart ? maxHeight - 1 : maxHeight;

        while (range.isSorted() && position.atTextNode()) {
            if (isMeasuring() && position.screenPoint().y - firstY > allowedHeight)
                return;
            readText(position, text);
            for (int start = std::max(position.offset(), 0); start < int(text.size()); ++start) {
                if (!isHitAt(position, start))
                    continue;
                if (!position.isVisible())
                    break;
                if (!measureFromStart)
                    startMeasuringAt(hit[0], std::greater_equal());
                else if (awaitsFirstY() && topOf(hit[0]) >= allowedHeight)
                    return;
                addHit();
            }
            if (!position.stepToNextText() || hitCount >= maxCount)
                return;
        }
    }

    void scanBackward(ldomXRange& range)
    {
        ldomXPointerEx& position = range.end();
        if (!position.atTextNode())
            stepToPrevVisibleTextEnd(position);

        while (range.isSorted() && position.atTextNode()) {
            if (const int y = isMeasuring() ? position.screenPoint().y : kNoY; y != kNoY && firstY - y > maxHeight)
                return;
            readText(position, text);
            for (int start = std::min(position.offset(), int(text.size()) - 1); start >= 0; --start) {
                if (!isHitAt(position, start))
                    continue;
                if (!position.isVisible())
                    break;
                startMeasuringAt(hit[0], std::less_equal());
                addHit();
            }
            if (!stepToPrevTextEnd(position) || hitCount >= maxCount)
                return;
        }
    }

    static void readText(const ldomXPointerBase& position, std::u32string& text)
    {
        const std::string_view bytes = position.node()->textView();
        text.resize(size_t(utf8CharCountN(bytes.data(), int(bytes.size()))));
        decodeUtf8Units(bytes.data(), text.data(), int(text.size()));
    }

    // Whether a hit begins at `start` of the text at `position`. Then `hit` has its words, one for each node.
    bool isHitAt(const ldomXPointerEx& position, int start)
    {
        return forms.of(text[size_t(start)]) == pattern[0] && matchPattern(position, start);
    }

    bool matchPattern(const ldomXPointerEx& position, int start)
    {
        if (pattern[0] == ' ' && start > 0 && isBlank(text[size_t(start) - 1]))
            return false; // in a run of white space
        int end = start + 1;
        int matched = 1;
        if (!matchText(text, end, matched))
            return false;
        hit.assign(1, {position.node(), start, end});
        return matched == pattern.length() || matchFurtherTexts(position, matched);
    }

    // Moves both on, until the pattern or the text ends. False when they differ.
    bool matchText(std::u32string_view where, int& offset, int& matched) const
    {
        for (; matched < pattern.length(); ++matched, ++offset) {
            while (offset < int(where.size()) && isPassedOver(where[size_t(offset)], matched))
                ++offset;
            if (offset == int(where.size()))
                return true;
            if (forms.of(where[size_t(offset)]) != pattern[matched])
                return false;
        }
        return true;
    }

    // Soft hyphens, and what follows the first blank of a run: white space is shown as one, also where markup parts it.
    bool isPassedOver(Char32 c, int matched) const
    {
        return forms.of(c) != pattern[matched] && (c == kSoftHyphen || (pattern[matched - 1] == ' ' && isBlank(c)));
    }

    bool isBlank(Char32 c) const { return forms.of(c) == ' '; }

    bool matchFurtherTexts(ldomXPointerEx position, int matched)
    {
        std::u32string further;
        while (matched < pattern.length()) {
            bool isNewLine = false;
            if (!stepToNextTextInParagraph(position, isNewLine))
                return false;
            if (isNewLine && pattern[matched - 1] != ' ' && pattern[matched++] != ' ')
                return false;
            readText(position, further);
            int end = 0;
            if (!matchText(further, end, matched))
                return false;
            if (end > 0)
                hit.push_back({position.node(), 0, end, true});
        }
        return true;
    }

    void addHit()
    {
        ++hitCount;
        for (const ldomWordRef& word : hit)
            hits.add(word);
    }

    static int topOf(const ldomWordRef& hit) { return ldomXPointerBase(hit.node, hit.start).screenPoint().y; }
    bool isMeasuring() const { return maxHeight > 0 && firstY != kNoY; }
    bool awaitsFirstY() const { return maxHeight > 0 && firstY == kNoY; }

    template <class Comparison>
    void startMeasuringAt(const ldomWordRef& hit, Comparison hasReached)
    {
        if (!awaitsFirstY())
            return;
        const int y = topOf(hit);
        if (measureOnlyFromY == kNoY || hasReached(y, measureOnlyFromY))
            firstY = y;
    }

    String32 pattern; // as `forms` has it
    ComparedForms forms;
    ldomWordRefList& hits;
    int maxCount;
    int maxHeight;
    int measureOnlyFromY;
    int firstY = kNoY;
    int hitCount = 0;
    std::u32string text{}; // of the node that is being searched
    std::vector<ldomWordRef> hit{};
};

// The first position found on the way from one y to another, both included.
ldomXPointerBase firstPositionBetween(ldomDocument& document, int x, int fromY, int toY, PointDirection direction)
{
    const int step = fromY <= toY ? 1 : -1;
    for (int y = fromY; y != toY + step; y += step) {
        if (const ldomXPointerBase position = document.positionAtPoint({x, y}, direction); position.isSet())
            return position;
    }
    return {};
}

// The text between two rows of the laid-out document; where a row has none, the range grows until it meets some.
ldomXRange rangeOfRows(ldomDocument& document, int minY, int maxY, bool reverse)
{
    constexpr int kBeyondAnyLine = 10000;
    const PointDirection toLineStart = reverse ? kPointBackwardToLineStart : kPointForwardToLineStart;
    const PointDirection toLineEnd = reverse ? kPointBackwardToLineEnd : kPointForwardToLineEnd;
    const int height = document.totalRenderedHeight();

    ldomXPointerBase start = firstPositionBetween(document, 0, minY, 0, toLineStart);
    if (!start.isSet())
        start = firstPositionBetween(document, 0, 0, height, toLineStart);
    ldomXPointerBase end = firstPositionBetween(document, kBeyondAnyLine, maxY, height, toLineEnd);
    if (!end.isSet())
        end = firstPositionBetween(document, kBeyondAnyLine, height, 0, toLineEnd);
    return {start, end};
}

void moveEndsToVisibleText(ldomXRange& range)
{
    const auto logRange = [&range] {
        ZRLog::writeDebug("ldomDocument::findText() updated range %d..%d", range.start().screenPoint().y,
                          range.end().screenPoint().y);
    };
    if (range.start().screenPoint().y == kNoY) {
        range.start().stepToNextVisibleText();
        logRange();
    }
    if (range.end().screenPoint().y == kNoY) {
        stepToPrevVisibleTextEnd(range.end());
        logRange();
    }
}

} // namespace

bool ldomXRange::scanForPattern(const TextSearch& search, ldomWordRefList& words, bool checkMaxFromStart)
{
    words.clear();
    if (search.pattern.isEmpty() || !isSet())
        return false;
    PatternScan scan{search.pattern,
                     ComparedForms(search.caseInsensitive),
                     words,
                     search.maxCount,
                     search.maxHeight,
                     search.maxHeightCheckStartY};
    std::ranges::transform(search.pattern, scan.pattern.mutableData(), [&](Char32 c) { return scan.forms.of(c); });
    if (search.reverse)
        scan.scanBackward(*this);
    else
        scan.scanForward(*this, checkMaxFromStart);
    return !words.isEmpty();
}

bool ldomDocument::findText(const TextSearch& search, int minY, int maxY, ldomWordRefList& words)
{
    const int height = totalRenderedHeight();
    minY = std::max(minY, 0);
    if (maxY <= 0 || maxY > height)
        maxY = height;

    ldomXRange range = rangeOfRows(*this, minY, maxY, search.reverse);
    if (!range.isSet())
        return false;
    ZRLog::writeDebug("ldomDocument::findText() for Y %d..%d, range %d..%d", minY, maxY, range.start().screenPoint().y,
                      range.end().screenPoint().y);
    moveEndsToVisibleText(range);
    if (!range.isSorted()) {
        ZRLog::writeDebug("No text found: Range is empty");
        return false;
    }
    return range.scanForPattern(search, words);
}
