// Reads the formatting of a document whose text is located into the lists of format_records.h. What cannot be read is
// left out: the book then opens with less of its formatting.
#pragma once

#include "worddoc/formatting/modifiers.h"
#include "worddoc/storage/word_source.h"

void wordReadProperties(const WordSource& source);

// By the modifier value of a piece: a fast save may end a table row that way.
WordRowKind wordRowKindOfModifier(uint16_t modifier, WordVersion version);

// -- the steps of wordReadProperties ----------------------------------------------------------------------------------

void wordReadStyleSheet2(const WordSource& source);
void wordReadStyleSheet6(const WordSource& source); // and later

void wordReadSections(const WordSource& source);
void wordReadParagraphs(const WordSource& source);
void wordReadCharacters(const WordSource& source);

void wordReadSectionsDos(const WordSource& source);
void wordReadParagraphsDos(const WordSource& source);
void wordReadCharactersDos(const WordSource& source);

// Where the conversion will meet that stream offset. kWordNoOffset in text that it never reads: it would wait for such
// a record for ever, and miss all that follow.
uint32_t wordRecordPosition(uint32_t streamOffset);

// A run of characters is stored again at each paragraph that begins inside it, because there the conversion falls back
// on the paragraph's style. To be asked for the runs in their order, after the paragraphs are read.
class WordRunStarts {
public:
    std::vector<uint32_t> positionsOf(uint32_t streamStart, uint32_t streamEnd);

private:
    const WordParagraphInfo* _paragraph = wordNextParagraph(nullptr);
};
