// The passage that is about to become a citation. It moves, grows and shrinks by paragraphs and sentences; the view
// marks it, and turns to the end that has moved. A step that leads nowhere, or past the other end, is not taken.
#pragma once

#include "dom/place/range.h"

class LVDocView;

class CiteSelection {
public:
    explicit CiteSelection(LVDocView& view); // a paragraph near the middle of the screen; empty when there is none

    ldomXRange range() const { return {_start, _end, ldomXRange::kPlainMark}; }

    void selectPreviousParagraph();
    void selectNextParagraph();

    void growStartByParagraph();
    void shrinkStartByParagraph();
    void growEndByParagraph();
    void shrinkEndByParagraph();

    void growStartByPhrase();
    void shrinkStartByPhrase();
    void growEndByPhrase();
    void shrinkEndByPhrase();

private:
    ldomXPointerEx textNear(const ldomXPointerEx& middle) const;
    bool isOnScreen(const ldomXPointerEx& position) const;
    void moveStartTo(const ldomXPointerEx& position);
    void moveEndTo(const ldomXPointerEx& position);
    void show(const ldomXPointerEx& bound);

    LVDocView& _view;
    ldomXPointerEx _start; // both in text nodes, unless the selection is empty
    ldomXPointerEx _end;
};
