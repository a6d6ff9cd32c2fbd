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
