// Where a position leads the reader, also when the book's styles hide it: many a chapter begins with a hidden heading.
#pragma once

#include "core/basic_types.h"
#include "dom/place/position.h"

// The rectangle of the paragraph around it, which costs little: no text is laid out for it. False when it isn't shown.
bool computeBlockRect(const ldomXPointerBase& position, Rect& rect);

// Its y in the document; for a hidden one that of the next visible text, or else of the last. -1 when there is none.
int shownTopOf(const ldomXPointerBase& position);

// The first character or picture of the book from there on: no blank, and nothing that only the stylesheet adds.
// Unset when the paragraphs that begin above `bottom` have none: a book may go on with millions of blank lines.
ldomXPointerBase firstContentFrom(const ldomXPointerBase& position, int bottom);

// Where an anchor leads: to its text, or when it is empty to what follows it. That may begin the next page.
ldomXPointerBase targetOfAnchor(const ldomXPointerBase& anchor);

// The same for many anchors in the order of the book: thousands of them may have nothing between them.
class AnchorTargets {
public:
    ldomXPointerBase of(const ldomXPointerBase& anchor);

private:
    bool liesBeforeContent(const ldomXPointerEx& anchor) const;

    ldomXPointerBase _searchedFrom;
    int _searchedTo = 0;       // y
    ldomXPointerBase _content; // the first between them; unset when there is none
    int _contentTop = 0;
};
