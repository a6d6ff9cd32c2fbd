// From Word 1 on, the formatting of paragraphs and of characters lies in pages of 512 bytes (FKP), listed by a bin
// table each. A page cuts a stretch of the text into runs and gives each a block of properties, or none.
#pragma once

#include <functional>

#include "worddoc/storage/word_source.h"

struct WordPropertyRun {
    uint32_t start; // stream offsets
    uint32_t end;
    WordBytes block; // up to the end of its page; empty for a run with the default properties
};

using WordRunVisitor = std::function<void(const WordPropertyRun&)>;

// In the order of the stream. A page that cannot be read ends the walk.
void wordForEachParagraphRun(const WordSource& source, const WordRunVisitor& visit);
void wordForEachCharacterRun(const WordSource& source, const WordRunVisitor& visit);
