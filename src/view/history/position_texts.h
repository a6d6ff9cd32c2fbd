// A place in a book in words, for the lists of bookmarks and of recent books.
#pragma once

#include "dom/place/position.h"

// The titles of the sections around the position, the outermost first.
String32 positionHeaderText(const ldomXPointerBase& position);

// The text from the position on; for a position in a title, the text below that title. excerptStart tells where it
// begins.
ldomXPointerBase excerptStart(const ldomXPointerBase& position);
String32 positionExcerpt(const ldomXPointerBase& position);

// The text at the position, by which another edition of the book is known. It is shorter only at the book's end.
constexpr int kPlaceTextLength = 240; // a single sentence may stand in other texts, too
String32 textAtPlace(const ldomXPointerBase& position);

// "12.34%"
String8 formatBookPercent(int percent, Char8 decimalMark);
