// Finding a pattern in the visible text. A hit lies within one text node and may have soft hyphens inside.
#include <optional>

#include "core/log.h"
#include "dom/document.h"
#include "dom/page/range_text.h"

namespace {

constexpr int kNoY = -1;

// Where the hit that begins at `start` ends; nothing when there is none.
std::optional<int> matchEnd(const String32& text, int start, const String32& pattern)
{
    if (text[start] != pattern[0])
        return std::nullopt;
    int end = start;
    for (const Char32 wanted : pattern) {
        while (end < text.length() && text[end] == kSoftHyphen && wanted != kSoftHyphen)
            ++end;
        if (end == text.length() || text[end++] != wanted)
            return std::nullopt;
    }
    return end;
}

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
void foldCaseAndSigns(String32& text)
{
    text.toUpperCase();
    text.toLowerCase();
    std::ranges::transform(text, text.mutableData(), typedForm);
}

bool stepToPrevVisibleTextEnd(ldomXPointerEx& position)
{
    if (!position.stepToPrevVisibleText())
        return false;
    position.setOffset(position.nodeText().length());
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
            const String32 text = textAt(position);
            for (int start = std::max(position.offset(), 0); start < text.length(); ++start) {
                const std::optional<int> end = matchEnd(text, start, pattern);
                if (!end)
                    continue;
                const ldomWordRef hit{position.node(), start, *end};
                if (!measureFromStart)
                    startMeasuringAt(hit, std::greater_equal());
                else if (awaitsFirstY() && topOf(hit) >= allowedHeight)
                    return;
                hits.add(hit);
            }
            if (!position.stepToNextVisibleText() || hits.count() >= maxCount)
                return;
        }
    }

    void scanBackward(ldomXRange& range)
    {
        ldomXPointerEx& position = range.end();
        if (!position.atTextNode())
            stepToPrevVisibleTextEnd(position);

        while (range.isSorted() && position.atTextNode()) {
            if (isMeasuring() && firstY - position.screenPoint().y > maxHeight)
                return;
            const String32 text = textAt(position);
            for (int start = std::min(position.offset(), text.length() - pattern.length()); start >= 0; --start) {
                if (const std::optional<int> end = matchEnd(text, start, pattern)) {
                    const ldomWordRef hit{position.node(), start, *end};
                    startMeasuringAt(hit, std::less_equal());
                    hits.add(hit);
                }
            }
            if (!stepToPrevVisibleTextEnd(position) || hits.count() >= maxCount)
                return;
        }
    }

    String32 textAt(const ldomXPointerBase& position) const
    {
        String32 text = position.node()->textContent();
        if (caseInsensitive)
            foldCaseAndSigns(text);
        return text;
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

    String32 pattern;
    bool caseInsensitive;
    ldomWordRefList& hits;
    int maxCount;
    int maxHeight;
    int measureOnlyFromY;
    int firstY = kNoY;
};

// The first position found on the way from one y to another, both included.
ldomXPointerBase firstPositionBetween(ldomDocument& document, int x, int fromY, int toY, int direction)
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
    constexpr int kLineStart = 2;
    constexpr int kLineEnd = 3;
    constexpr int kBeyondAnyLine = 10000;
    const int sign = reverse ? -1 : 1;
    const int height = document.totalRenderedHeight();

    ldomXPointerBase start = firstPositionBetween(document, 0, minY, 0, sign * kLineStart);
    if (!start.isSet())
        start = firstPositionBetween(document, 0, 0, height, sign * kLineStart);
    ldomXPointerBase end = firstPositionBetween(document, kBeyondAnyLine, maxY, height, sign * kLineEnd);
    if (!end.isSet())
        end = firstPositionBetween(document, kBeyondAnyLine, height, 0, sign * kLineEnd);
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

bool ldomXRange::scanForPattern(const String32& pattern, bool caseInsensitive, bool reverse, ldomWordRefList& words,
                                int maxCount, int maxHeight, int maxHeightCheckStartY, bool checkMaxFromStart)
{
    words.clear();
    if (pattern.isEmpty() || !isSet())
        return false;
    PatternScan scan{pattern, caseInsensitive, words, maxCount, maxHeight, maxHeightCheckStartY};
    if (caseInsensitive)
        foldCaseAndSigns(scan.pattern);
    if (reverse)
        scan.scanBackward(*this);
    else
        scan.scanForward(*this, checkMaxFromStart);
    return !words.isEmpty();
}

bool ldomDocument::findText(const String32& pattern, bool caseInsensitive, bool reverse, int minY, int maxY,
                            ldomWordRefList& words, int maxCount, int maxHeight, int maxHeightCheckStartY)
{
    const int height = totalRenderedHeight();
    minY = std::max(minY, 0);
    if (maxY <= 0 || maxY > height)
        maxY = height;

    ldomXRange range = rangeOfRows(*this, minY, maxY, reverse);
    if (!range.isSet())
        return false;
    ZRLog::writeDebug("ldomDocument::findText() for Y %d..%d, range %d..%d", minY, maxY, range.start().screenPoint().y,
                      range.end().screenPoint().y);
    moveEndsToVisibleText(range);
    if (!range.isSorted()) {
        ZRLog::writeDebug("No text found: Range is empty");
        return false;
    }
    return range.scanForPattern(pattern, caseInsensitive, reverse, words, maxCount, maxHeight, maxHeightCheckStartY);
}
