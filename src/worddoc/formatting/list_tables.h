// The list definitions of Word 97, which a paragraph names by override and level, and the running numbers of the lists
// of every generation.
#pragma once

#include <string>

#include "worddoc/formatting/format_records.h"

struct WordSource;

// What the items of a list have before them.
enum class WordListKind : uint8_t { Bullets, Numbers, Labels };

struct WordListMark {
    WordListKind kind;
    uint16_t number;       // 0 when unknown
    std::u16string text{}; // as the document shows it: "3.", "(c)", "2.1"; empty for an item without a mark
};

struct WordListLevel {
    uint16_t startAt = 1;
    uint16_t character = '.'; // the bullet, or what follows the number
    int16_t leftIndent = 0;
    uint8_t numberFormat = 0;
    bool noRestart = false;
    bool isLegal = false;  // all numbers are written in digits
    std::u16string text{}; // with the index of a level in the place of its number
};

// Overrides of one list count together, except for those that change it.
struct WordListCounter {
    uint32_t listId;
    uint16_t changingOverride; // or 0
    uint8_t level;

    auto operator<=>(const WordListCounter&) const = default;
};

struct WordLists {
    std::vector<uint32_t> overrides;                                     // ids of lists
    std::map<std::pair<uint32_t, uint8_t>, WordListLevel> levels;        // by id and level
    std::map<std::pair<uint16_t, uint8_t>, WordListLevel> changedLevels; // by override and level
    std::map<WordListCounter, uint16_t> counters;
    int lastOrdinal = 0; // these two before Word 97
    uint16_t lastNumber = 0;
};

void wordReadLists8(WordLists& lists, const WordSource& source);

// A list without that level gives its first. Null when there is no such list.
const WordListLevel* wordFindListLevel(const WordLists& lists, uint16_t overrideIndex, uint8_t levelNumber);

// To be asked once for each list paragraph; `listOrdinal` counts the lists of the text from 1.
WordListMark wordNextListNumber(WordLists& lists, int listOrdinal, WordVersion version,
                                const WordParagraphInfo& paragraph);
