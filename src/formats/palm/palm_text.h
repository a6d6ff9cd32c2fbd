// Unpacks the text of a Palm book, which lies in the records from 1 on, each packed by itself.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "core/book_budget.h"

class PalmDatabase;

enum class PalmCompression : uint32_t { None = 1, PalmDoc = 2, Zlib = 10, Huffman = 17480 };

struct PalmTextLayout {
    PalmCompression compression = PalmCompression::None;
    uint32_t recordCount = 0;
    uint32_t trailerFlags = 0;  // which entries stand behind the text in each record
    uint32_t huffmanRecord = 0; // the code tables; the phrases follow
    uint32_t huffmanRecordCount = 0;
};

// It is in memory twice while it becomes HTML, so it gets no more than this of the book's budget.
inline size_t maxPalmText(const BookBudget& budget)
{
    return size_t(budget.left() * 3 / 8);
}

// A damaged record gives what comes before the damage, and the text ends with the record that reaches the limit. None
// when the compression is unknown.
std::optional<std::string> unpackPalmText(const PalmDatabase& database, const PalmTextLayout& layout, size_t limit);
