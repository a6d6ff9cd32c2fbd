// What comes before the conversion: the header of the document is checked, its text and pictures are located, and its
// formatting is read.
#pragma once

#include "worddoc/word_reader.h"

struct WordDocument;

// Anything but "converted" says why the document cannot be read.
WordResult wordInitDocument(WordDocument& document, uint32_t size);
