// Where the sections that a book is built of begin: those of a FictionBook, or the files that it was merged from.
// Found after each layout and kept in the cache file, since finding them brings nearly all boxes into memory, and the
// status line of the very first page shows them.
#pragma once

#include <cstdint>
#include <vector>

class PackBuffer;
class ldomDocument;

struct BookSection {
    int32_t top = 0;
    int32_t depth = 0; // 0 for the outermost
};

struct SectionList {
    static SectionList of(const ldomDocument& laidOut);

    // A 32-bit count, then the top and the depth of each. Reading wants a buffer that doesn't grow.
    [[nodiscard]] bool serialize(PackBuffer& buffer) const;
    [[nodiscard]] bool deserialize(PackBuffer& buffer);

    std::vector<BookSection> items; // in document order
};
