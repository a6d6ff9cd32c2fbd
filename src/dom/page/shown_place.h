// Where a position leads the reader, also when the book's styles hide it: many a chapter begins with a hidden heading.
#pragma once

class ldomXPointerBase;

// Its y in the document; for a hidden one that of the next visible text, or else of the last. -1 when there is none.
int shownTopOf(const ldomXPointerBase& position);
