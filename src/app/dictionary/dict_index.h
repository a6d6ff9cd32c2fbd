// The index of a dictd dictionary: lines of a word, the offset of its article and the article's size, parted by tabs.
// The numbers are in base 64. The first line that is no entry ends the index.
// The lines are sorted either by the bytes of their words, or as in a printed dictionary: by letters, digits and blanks
// alone, whatever their case. No line says which; where the second holds, words are also compared so.
// Only every 16th entry is kept in memory; a search reads on in the file from the nearest.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "stream/stream.h"

struct TinyDictEntry {
    std::string word;
    int articleOffset = 0;
    int articleSize = 0;
};

int decodeBase64Number(std::string_view digits); // -1 for other text, and for a number above INT32_MAX

class TinyDictIndexFile {
public:
    explicit TinyDictIndexFile(const LVStreamRef& file);

    int count() const { return _count; }
    // The entries of that very word, or of all that begin with it; the first thousands of them.
    std::vector<TinyDictEntry> find(std::string_view word, bool exact) const;

private:
    struct Sample {
        std::string key;
        uint32_t linePosition;
    };

    std::string keyOf(std::string_view word) const; // what the lines are sorted by

    LVStreamRef _file;
    bool _isPrintedOrder = true;
    std::vector<Sample> _samples;
    int _count = 0;
};
