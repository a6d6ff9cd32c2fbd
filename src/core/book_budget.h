// What one book may take, in memory and on the card together, and how long its styles may be searched for. A small file
// can grow without end: where this is used up, the book ends. The whole Bible with four notes on each word, six million
// nodes, takes two thirds of it. Most books take as much as their file has bytes. Tables of digits pack best: one of
// 100,000 cells, a Word document of 100 KB, takes 40 MB while it is read.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/translation/translator.h"

// What its last paragraph then says, translated.
inline constexpr const char* kBookIsTooLarge = N_("This book is too large. The rest of it is not shown.");

class BookBudget {
public:
    static constexpr uint32_t kBytes = 256 * 1024 * 1024;

    explicit BookBudget(uint64_t fileSize = kBytes) // as it lies on the card
        : _left(std::min<uint64_t>(kBytes, kBytes / 4 + fileSize * 128))
    {
    }

    // False when so much is no longer there. Nothing is left from then on.
    bool take(uint64_t bytes)
    {
        _left = bytes < _left ? _left - bytes : 0;
        return !isSpent();
    }
    void giveBack(uint64_t bytes) { _left += isSpent() ? 0 : bytes; } // that were taken
    uint64_t left() const { return _left; }
    bool isSpent() const { return _left == 0; }

private:
    uint64_t _left;
};
