// The language of a book, by which its words are hyphenated, its quotation marks chosen and its words looked up.
#pragma once

#include "core/doc_format.h"

class ldomDocument;

// The one that the book names, or else the one that its text shows. To be called when the text and what the book says
// of itself are there: the language goes into the document's properties, and onto its top elements for the layout.
void settleLanguage(ldomDocument& document, DocFormat format);
