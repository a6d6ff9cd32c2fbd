// A mark knows the text at which it was set. Where its path leads to another one, since the edition was corrected or a
// later version of the reader builds another tree from the book, the mark is found again by its text.
// It is searched for once: then it remembers what stands at its place instead.
#pragma once

class BookLetters;
class ldomDocument;
struct ZRHistoryEntry;

void findMovedMarks(ZRHistoryEntry& book, const ldomDocument& document, BookLetters& letters);
