// What the reader has written into a book's file of notes, told from what somebody else has: that stays there.
// The file is taken in pieces, each with the empty lines that end it. The first one names the book.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_set>

class ExportedNotes {
public:
    void learn(std::string_view text); // as the reader writes it, or has written it
    void clear() { _written.clear(); }

    bool isOfThisBook(std::string_view file) const;
    // The file with the notes as they are now; these begin with the book's piece, too, or are empty.
    std::string updated(std::string_view file, std::string_view notes) const;

private:
    std::unordered_set<uint64_t> _written;
};
