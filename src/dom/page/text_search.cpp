// Finding a pattern in the visible text. A hit lies within one text node and may have soft hyphens inside.
#include <array>
#include <optional>

#include "core/log.h"
#include "core/text/char_case.h"
#include "core/text/unicode_units.h"
#include "dom/document.h"
#include "dom/page/hit_test.h"
#include "dom/page/range_text.h"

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
            readText(position);
            for (int start = std::max(position.offset(), 0); start < int(text.size()); ++start) {
                const std::optional<int> end = matchEnd(start);
                if (!end)
                    continue;
                if (!position.isVisible())
                    break;
                const ldomWordRef hit{position.node(), start, *end};
                if (!measureFromStart)
                    startMeasuringAt(hit, std::greater_equal());
                else if (awaitsFirstY() && topOf(hit) >= allowedHeight)
                    return;
                hits.add(hit);
            }
            if (!position.stepToNextText() || hits.count() >= maxCount)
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
            readText(position);
            for (int start = std::min(position.offset(), int(text.size()) - pattern.length()); start >= 0; --start) {
                if (const std::optional<int> end = matchEnd(start)) {
                    if (!position.isVisible())
                        break;
                    const ldomWordRef hit{position.node(), start, *end};
                    startMeasuringAt(hit, std::less_equal());
                    hits.add(hit);
                }
            }
            if (!stepToPrevTextEnd(position) || hits.count() >= maxCount)
                return;
        }
    }

    void readText(const ldomXPointerBase& position)
    {
        const std::string_view bytes = position.node()->textView();
        text.resize(size_t(utf8CharCountN(bytes.data(), int(bytes.size()))));
        decodeUtf8Units(bytes.data(), text.data(), int(text.size()));
    }

    // Where the hit that begins at `start` ends; nothing when there is none.
    std::optional<int> matchEnd(int start) const
    {
        if (forms.of(text[size_t(start)]) != pattern[0])
            return std::nullopt;
        auto end = size_t(start);
        for (const Char32 wanted : pattern) {
            while (end < text.size() && text[end] == kSoftHyphen && wanted != kSoftHyphen)
                ++end;
            if (end == text.size() || forms.of(text[end++]) != wanted)
                return std::nullopt;
        }
        return int(end);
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
    std::u32string text{}; // of the node that is being searched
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
