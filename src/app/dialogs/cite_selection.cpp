#include "app/dialogs/cite_selection.h"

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

// Both give a position in the nearest paragraph that has text, unset when there is none.
ldomXPointerEx previousParagraph(const ldomXPointerEx& from)
{
    ldomXPointerEx position = from.isSet() ? startOfParagraph(from) : from;
    return position.isSet() && position.stepToPrevVisibleText() ? position : ldomXPointerEx();
}

ldomXPointerEx nextParagraph(const ldomXPointerEx& from)
{
    ldomXPointerEx position = from.isSet() ? endOfParagraph(from) : from;
    return position.isSet() && position.stepToNextVisibleText() ? position : ldomXPointerEx();
}

bool isBefore(const ldomXPointerEx& a, const ldomXPointerEx& b)
{
    return a.comparePosition(b) < 0;
}

} // namespace

CiteSelection::CiteSelection(LVDocView& view) : _view(view)
{
    ldomXPointerEx middle = view.midScreenBlockPointer();
    if (!middle.isSet())
        return;
    ldomXPointerEx text = middle;
    if (!text.stepToPrevVisibleText() || !isOnScreen(endOfText(text))) {
        text = middle;
        if (!text.atTextNode() && !text.stepToNextVisibleText())
            return;
    }
    _start = startOfText(text);
    _end = endOfText(text);
    _view.markRange(range());
}

// -- paragraphs -------------------------------------------------------------------------------------------------------

void CiteSelection::selectPreviousParagraph()
{
    if (const ldomXPointerEx paragraph = previousParagraph(_start); paragraph.isSet()) {
        _end = endOfParagraph(paragraph);
        moveStartTo(startOfParagraph(paragraph));
    }
}

void CiteSelection::selectNextParagraph()
{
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
    if (ldomXPointerEx sentence = _start; sentence.isSet() && sentence.stepToNextSentenceStart())
        moveStartTo(sentence);
}

// The first selection may end within a sentence, where the style of the text changes: that one is completed first.
void CiteSelection::growEndByPhrase()
{
    if (!_end.isSet())
        return;
    ldomXPointerEx sentence = _end;
    sentence.seekSentenceEnd();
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
    if (!isOnScreen(bound))
        _view.jumpToPointer(bound);
    _view.markRange(range());
}

bool CiteSelection::isOnScreen(const ldomXPointerEx& position) const
{
    const Rect screen = _view.getVisibleDocRect();
    const int y = position.screenPoint().y;
    return y >= screen.top && y < screen.bottom;
}
