// Where the references to footnotes and to endnotes stand. In the text both are the same character.
#pragma once

#include <cstdint>

struct WordSource;

enum class WordNoteKind { Footnote, Endnote, Neither };

void wordReadNotes(const WordSource& source);
WordNoteKind wordGetNoteKind(uint32_t fileOffset);
void wordFreeNotes();
