// Where the references to footnotes and to endnotes stand. In the text both are the same character.
#pragma once

#include <cstdint>
#include <set>

struct WordDocument;
struct WordSource;

enum class WordNoteKind { Footnote, Endnote, Neither };

struct WordNotes {
    std::set<uint32_t> footnotes; // file offsets
    std::set<uint32_t> endnotes;
};

void wordReadNotes(WordDocument& document, const WordSource& source);
WordNoteKind wordGetNoteKind(const WordNotes& notes, uint32_t fileOffset);
