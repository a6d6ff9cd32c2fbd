// What comes before the conversion: the header of the document is checked, its text and pictures are located, and its
// formatting is read into the reader's lists.
#pragma once

#include "worddoc/word_reader.h"

// WordNone for a document that cannot be read. Either way wordFreeDocument() has to follow.
WordVersion wordInitDocument(WordFile& file, uint32_t size);
void wordFreeDocument();
