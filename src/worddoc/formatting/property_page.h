// From Word 1 on, the formatting of paragraphs and of characters lies in pages of 512 bytes (FKP), listed by a bin
// table each. A page cuts a stretch of the stream into runs and gives each a block of properties, or none.
#pragma once

#include "worddoc/formatting/run_list.h"
#include "worddoc/storage/word_source.h"

// Up to a page that cannot be read.
WordRunList wordReadParagraphRuns(const WordSource& source);
WordRunList wordReadCharacterRuns(const WordSource& source);
