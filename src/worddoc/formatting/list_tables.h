// The list definitions of Word 97, which a paragraph names by override and level, and the running numbers of the lists
// of every generation.
#pragma once

#include "worddoc/formatting/format_records.h"

struct WordSource;

struct WordListLevel {
    uint16_t startAt = 1;
    uint16_t character = '.'; // the bullet, or what follows the number
    int16_t leftIndent = 0;
    uint8_t numberFormat = 0;
    bool noRestart = false;
};

void wordReadLists8(const WordSource& source);
void wordFreeLists();

// A list without that level gives its first. Null when there is no such list.
const WordListLevel* wordFindListLevel(uint16_t overrideIndex, uint8_t levelNumber);

// To be asked once for each list paragraph; `listOrdinal` counts the lists of the text from 1. 0 when unknown.
uint16_t wordNextListNumber(int listOrdinal, WordVersion version, const WordParagraphInfo& paragraph);
