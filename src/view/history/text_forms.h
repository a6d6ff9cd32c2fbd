// A plain text is one tree when its paragraphs are found, and another when its lines stay as they are. So the path of a
// mark that was set in the one form leads nowhere in the other.
#pragma once

class ldomDocument;
struct ZRHistoryEntry;

bool hasMarksOfOtherForm(const ZRHistoryEntry& book, const ldomDocument& document);
// `other` is the same text in the form that `document` doesn't have.
void moveMarksOfOtherForm(ZRHistoryEntry& book, const ldomDocument& other, const ldomDocument& document);
