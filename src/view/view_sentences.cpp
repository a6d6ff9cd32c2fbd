// Selecting without touching: sentence after sentence, and wider or narrower word by word.
#include "view/doc_view.h"

#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/page/shown_place.h"

namespace {

// Both bounds count as inside, so a position exactly at the start or the end is held.
bool holds(const ldomXRange& range, const ldomXPointerEx& position)
{
    return range.start().comparePosition(position) <= 0 && position.comparePosition(range.end()) <= 0;
}

// False at the ends of the book.
bool selectSentence(ldomXRange& range, DocViewCommand command)
{
    ldomXPointerEx& start = range.start();
    // A start in the middle of a sentence is only brought back to its beginning, whatever the
    // command. So "next" from there selects the sentence around the start, and the one after it
    // comes with the following call.
    if (!start.atSentenceStart()) {
        ZRLog::writeTrace("moving to selection start");
        start.seekSentenceStart();
    } else if (command == DCMD_SENTENCE_SELECT_NEXT && !start.stepToNextSentenceStart()) {
        ZRLog::writeTrace("nextSentenceStart() returned false");
        return false;
    } else if (command == DCMD_SENTENCE_SELECT_PREV && !start.stepToPrevSentenceStart()) {
        ZRLog::writeTrace("prevSentenceStart() returned false");
        return false;
    }
    // The old end is given up: a selection widened over several sentences shrinks to the one that
    // begins at the new start.
    range.end() = start;
    range.end().seekSentenceEnd();
    return true;
}

using WordStep = bool (ldomXPointerEx::*)(bool thisBlockOnly);

void stepByWords(ldomXPointerEx& bound, const char* side, int distance, WordStep forward, WordStep backward)
{
    // Widened before abs(), because the absolute value of the smallest int does not fit an int.
    const int64_t count = std::abs(int64_t(distance));
    ZRLog::writeDebug("Changing selection by words: bound=%s dir=%d distance=%d", side, distance > 0 ? 1 : -1,
                      int(count));
    // The steps are tried on a copy, and the bound takes over only a position that a successful
    // step has reached. With a distance of 3 and two words left, it moves by two and stays there.
    ldomXPointerEx next = bound;
    for (int64_t i = 0; i < count && (next.*(distance > 0 ? forward : backward))(false); ++i)
        bound = next;
}

// A bound that passes the other one leaves the word that it has reached.
void moveEnd(ldomXRange& range, int distance)
{
    stepByWords(range.end(), "right", distance, &ldomXPointerEx::stepToNextWordEnd, &ldomXPointerEx::stepToPrevWordEnd);
    if (!range.isSorted()) {
        // The start jumps to where the end has stopped and goes back to the beginning of that
        // word, so the range is in order again and covers one word.
        range.start() = range.end();
        range.start().stepToPrevWordStart();
    }
}

// The mirror of moveEnd(): here the start moves, and an end that it passes is set behind the word
// at the new start.
void moveStart(ldomXRange& range, int distance)
{
    stepByWords(range.start(), "left", distance, &ldomXPointerEx::stepToNextWordStart,
                &ldomXPointerEx::stepToPrevWordStart);
    if (!range.isSorted()) {
        range.end() = range.start();
        range.end().stepToNextWordEnd();
    }
}

} // namespace

// The selection, or else the start of the sentence at the top of the screen. Unset for a screen without text.
ldomXRange LVDocView::selectionToMove(bool onlyOnScreen, bool& isNew)
{
    const LVRef<ldomXRange> screen = rangeOfPage();
    if (!screen)
        return {};
    const ldomXRangeList& selections = _document->selections();
    const ldomXRange old = selections.isEmpty() ? ldomXRange() : *selections[0];
    // Without a selection there is nothing to go on from. With onlyOnScreen, one end on the shown
    // page is enough to keep the old selection.
    isNew = !old.isSorted() || (onlyOnScreen && !holds(*screen, old.start()) && !holds(*screen, old.end()));
    if (!isNew)
        return {old.start(), old.end(), ldomXRange::kPlainMark};
    ldomXPointerEx top = topPositionPointer();
    // Start and end are the same point here; the caller has to widen it, as selectSentence() does.
    return top.isSet() && top.seekSentenceStart() ? ldomXRange(top, top, ldomXRange::kPlainMark) : ldomXRange();
}

bool LVDocView::moveSelection(DocViewCommand command, int distance)
{
    bool isNew = false;
    ldomXRange range = selectionToMove(command == DCMD_SENTENCE_SELECT_FIRST, isNew);
    // Nothing can be selected, so old marks go too. A failed sentence step further down returns
    // before markRange() and leaves the marks as they were.
    if (!range.isSet()) {
        unmarkAll();
        return false;
    }
    // The word commands work on a new range as well: they then widen the empty one at the first
    // sentence of the screen.
    if (command == DCMD_SELECTION_END_BY_WORDS)
        moveEnd(range, distance);
    else if (command == DCMD_SELECTION_START_BY_WORDS)
        moveStart(range, distance);
    else if (!selectSentence(range, isNew ? DCMD_SENTENCE_SELECT_FIRST : command))
        return false;

    markRange(range);
    // The bound that the reader is moving is the one to keep visible.
    if (command == DCMD_SELECTION_END_BY_WORDS)
        keepEndInView(range);
    else
        keepStartInView(range);
    // Tested first because the arguments, and with them the text of the whole selection, would be
    // built before writeDebug() could decline them.
    if (ZRLog::isLevelOn(ZRLog::DEBUG))
        ZRLog::writeDebug("Sel: %s", string32ToUtf8(range.collectText()).data());
    return true;
}

// Goes on from the old selection even when it is off the screen, and does not scroll;
// moveSelection() does that.
bool LVDocView::selectNextSentence()
{
    bool isNew = false;
    ldomXRange range = selectionToMove(false, isNew);
    if (!range.isSet()) {
        unmarkAll();
        return false;
    }
    if (!selectSentence(range, isNew ? DCMD_SENTENCE_SELECT_FIRST : DCMD_SENTENCE_SELECT_NEXT))
        return false;
    markRange(range);
    return true;
}

// The height of the text that no toolbar covers.
int LVDocView::selectionRoom() const
{
    constexpr int kToolbarRoom = 150;
    return textHeight() - kToolbarRoom;
}

void LVDocView::keepStartInView(const ldomXRange& selection)
{
    const int startY = shownTopOf(selection.start());
    if (isPageMode())
        return showPageAt(startY, true);
    const int start = startY - getDocY();
    const int end = selection.end().screenPoint().y - getDocY();
    // With a font size of 20 and a room of 800, the start may stand from 40 to 600 and the end
    // down to 800. Anything else scrolls.
    if (start < 2 * _fontSize || start > selectionRoom() * 3 / 4 || end > selectionRoom())
        scrollTo(startY - _fontSize, lastScrollY(), true);
}

void LVDocView::keepEndInView(const ldomXRange& selection)
{
    // Measures the last selected character, since the end itself lies behind it and may already
    // belong to another line.
    const int endY = shownTopOf(lastCharBefore(selection.end()));
    if (isPageMode())
        return showPageAt(endY, false);
    const int end = endY - getDocY();
    const int lowest = selectionRoom() * 3 / 4;
    if (end < 0 || end > lowest - 2 * _fontSize)
        scrollTo(endY + _fontSize - lowest, lastScrollY(), false);
}
