// A place told by how much text lies before it. It holds where paths don't: when the same text becomes another tree.
#pragma once

class ldomDocument;
class ldomXPointerBase;

// In characters of the book's text nodes, without blanks.
int lettersBefore(const ldomXPointerBase& position);
ldomXPointerBase positionAfterLetters(const ldomDocument& document, int count); // unset behind the last
