/*
 * Keeps the two ends of a passage to cite and marks it in the view. The constructor picks a first
 * passage near the middle of the screen; after that each command works out a new place for one
 * end, by paragraph or by sentence. The new place goes through moveStartTo or moveEndTo, which
 * accept it only while the start stays before the end, and then through show, which scrolls if
 * need be and marks the range again.
 */
#include "app/dialogs/cite_selection.h"

#include <algorithm>

#include "core/text/char_classes.h"
#include "view/doc_view.h"

namespace {

ldomXPointerEx startOfText(ldomXPointerEx position)
{
    position.setOffset(0);
    return position;
}

ldomXPointerEx endOfText(ldomXPointerEx position)
{
    position.setOffset(position.nodeText().length());
    return position;
}

ldomXPointerEx startOfParagraph(ldomXPointerEx position)
{
    // A paragraph can consist of several texts, for instance where the style changes. The argument
    // true keeps the steps inside it, and the loop relies on a failed step leaving the position at
    // the last text reached.
    while (position.stepToPrevVisibleText(true)) {
    }
    return startOfText(position);
}

ldomXPointerEx endOfParagraph(ldomXPointerEx position)
{
    while (position.stepToNextVisibleText(true)) {
    }
    return endOfText(position);
}

bool holdsWords(const ldomXPointerEx& position)
{
    // Asks for the text only at a text node. An empty text counts as blank.
    return position.atTextNode() && !std::ranges::all_of(position.nodeText(), isBlankChar);
}

bool stepToWords(ldomXPointerEx& position, bool (ldomXPointerEx::*step)(bool thisBlockOnly))
{
    // The argument false lets the steps leave the paragraph; texts of blanks alone are passed
    // over.
    while ((position.*step)(false)) {
        if (holdsWords(position))
            return true;
    }
    return false;
}

// Both give a position in the nearest paragraph that has text, unset when there is none.
ldomXPointerEx previousParagraph(const ldomXPointerEx& from)
{
    // Going to the paragraph's own start first makes sure that the next step back leaves it.
    ldomXPointerEx position = from.isSet() ? startOfParagraph(from) : from;
    return position.isSet() && stepToWords(position, &ldomXPointerEx::stepToPrevVisibleText) ? position
                                                                                             : ldomXPointerEx();
}

ldomXPointerEx nextParagraph(const ldomXPointerEx& from)
{
    ldomXPointerEx position = from.isSet() ? endOfParagraph(from) : from;
    return position.isSet() && stepToWords(position, &ldomXPointerEx::stepToNextVisibleText) ? position
                                                                                             : ldomXPointerEx();
}

bool isBefore(const ldomXPointerEx& a, const ldomXPointerEx& b)
{
    return a.comparePosition(b) < 0;
}

} // namespace

// On a page that only has a picture nothing is selected yet, and the steps begin there.
CiteSelection::CiteSelection(LVDocView& view) : _view(view)
{
    // Both ends are set before any return below, so that later steps have a place to begin even if
    // nothing gets marked.
    _start = _end = view.midScreenBlockPointer();
    ldomXPointerEx text = textNear(_start);
    if (!text.isSet())
        return;
    const ldomXPointerEx start = startOfParagraph(text);
    const ldomXPointerEx end = endOfParagraph(text);
    const Rect screen = _view.getVisibleDocRect();
    const int top = start.screenPoint().y;
    const int bottom = end.screenPoint().y;
    if (top >= screen.bottom || bottom < screen.top)
        return;
    // On a screen 800 high, a paragraph from 100 to 700 is selected whole. One from 100 to 2000 is
    // not: then a single text is taken, the first on the page if that has words.
    const bool isOnePassage = bottom - top <= screen.height(); // a whole chapter can be a paragraph of many texts
    if (const LVRef<ldomXRange> page = _view.rangeOfPage(); !isOnePassage && page && holdsWords(page->start()))
        text = page->start();
    _start = isOnePassage ? start : startOfText(text);
    _end = isOnePassage ? end : endOfText(text);
    _view.markRange(range());
}

// In the paragraph before the middle of the screen, or else in the one behind it. Unset when there is none.
ldomXPointerEx CiteSelection::textNear(const ldomXPointerEx& middle) const
{
    if (!middle.isSet())
        return {};
    ldomXPointerEx text = middle;
    if (stepToWords(text, &ldomXPointerEx::stepToPrevVisibleText) && isOnScreen(endOfText(text)))
        return text;
    // The search backwards has moved the position, so the one forwards begins at the middle again.
    text = middle;
    return holdsWords(text) || stepToWords(text, &ldomXPointerEx::stepToNextVisibleText) ? text : ldomXPointerEx();
}

// -- paragraphs -------------------------------------------------------------------------------------------------------

void CiteSelection::selectPreviousParagraph()
{
    if (const ldomXPointerEx paragraph = previousParagraph(_start); paragraph.isSet()) {
        // Set directly and before the call, which marks the range at once: the old end would leave
        // the former passage selected as well.
        _end = endOfParagraph(paragraph);
        moveStartTo(startOfParagraph(paragraph));
    }
}

void CiteSelection::selectNextParagraph()
{
    // Counted from the start, not the end: with paragraphs 1 to 3 selected, this selects 2 alone.
    if (const ldomXPointerEx paragraph = nextParagraph(_start); paragraph.isSet()) {
        _start = startOfParagraph(paragraph);
        moveEndTo(endOfParagraph(paragraph));
    }
}

void CiteSelection::growStartByParagraph()
{
    if (const ldomXPointerEx paragraph = previousParagraph(_start); paragraph.isSet())
        moveStartTo(startOfParagraph(paragraph));
}

void CiteSelection::shrinkStartByParagraph()
{
    // When the next paragraph lies beyond the end, the start goes to the beginning of its own text
    // instead, which can take back earlier steps by sentence.
    if (const ldomXPointerEx paragraph = nextParagraph(_start); paragraph.isSet())
        moveStartTo(startOfText(isBefore(paragraph, _end) ? paragraph : _start));
}

void CiteSelection::growEndByParagraph()
{
    if (const ldomXPointerEx paragraph = nextParagraph(_end); paragraph.isSet())
        moveEndTo(endOfParagraph(paragraph));
}

void CiteSelection::shrinkEndByParagraph()
{
    if (const ldomXPointerEx paragraph = previousParagraph(_end); paragraph.isSet())
        moveEndTo(endOfText(isBefore(_start, endOfText(paragraph)) ? paragraph : _end));
}

// -- sentences --------------------------------------------------------------------------------------------------------

void CiteSelection::growStartByPhrase()
{
    if (ldomXPointerEx sentence = _start; sentence.isSet() && sentence.stepToPrevSentenceStart())
        moveStartTo(sentence);
}

void CiteSelection::shrinkStartByPhrase()
{
    // With one sentence left, the next start isn't before the end, and moveStartTo refuses it.
    if (ldomXPointerEx sentence = _start; sentence.isSet() && sentence.stepToNextSentenceStart())
        moveStartTo(sentence);
}

// The selection may end within a sentence, where the style of a long text changes: that one is completed first.
void CiteSelection::growEndByPhrase()
{
    if (!_end.isSet())
        return;
    ldomXPointerEx sentence = _end;
    sentence.seekSentenceEnd();
    // The order matters: a step to the next sentence is tried only if completing the current one
    // got no further than the old end.
    if (isBefore(_end, sentence) || sentence.stepToNextSentenceEnd())
        moveEndTo(sentence);
}

void CiteSelection::shrinkEndByPhrase()
{
    if (ldomXPointerEx sentence = _end; sentence.isSet() && sentence.stepToPrevSentenceEnd())
        moveEndTo(sentence);
}

// -- in the view ------------------------------------------------------------------------------------------------------

void CiteSelection::moveStartTo(const ldomXPointerEx& position)
{
    // Strictly before, so the range never becomes empty here. A refused position leaves the old
    // start, which is still brought into view.
    if (isBefore(position, _end))
        _start = position;
    show(_start);
}

void CiteSelection::moveEndTo(const ldomXPointerEx& position)
{
    if (isBefore(_start, position))
        _end = position;
    show(_end);
}

void CiteSelection::show(const ldomXPointerEx& bound)
{
    // The view jumps only for an end that is off the screen, so small changes don't move the page
    // under the reader.
    if (!isOnScreen(bound))
        _view.jumpToPointer(bound);
    _view.markRange(range());
}

bool CiteSelection::isOnScreen(const ldomXPointerEx& position) const
{
    const Rect screen = _view.getVisibleDocRect();
    const int y = position.screenPoint().y;
    // The bottom is exclusive: with a screen from 800 to 1600, a position at 1600 is already off
    // it.
    return y >= screen.top && y < screen.bottom;
}
