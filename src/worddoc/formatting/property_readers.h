// Reads the formatting of a document whose text is located into the lists of format_records.h. What cannot be read is
// left out: the book then opens with less of its formatting.
#pragma once

#include "worddoc/storage/word_source.h"
#include "worddoc/word_document.h"

void wordReadProperties(WordDocument& document, const WordSource& source);

// -- the steps of wordReadProperties ----------------------------------------------------------------------------------

void wordReadStyleSheet2(WordDocument& document, const WordSource& source);
void wordReadStyleSheet6(WordDocument& document, const WordSource& source); // and later

void wordReadSections(WordDocument& document, const WordSource& source);
void wordReadParagraphs(WordDocument& document, const WordSource& source);
void wordReadCharacters(WordDocument& document, const WordSource& source);

void wordReadSectionsDos(WordDocument& document, const WordSource& source);
void wordReadParagraphsDos(WordDocument& document, const WordSource& source);
void wordReadCharactersDos(WordDocument& document, const WordSource& source);
