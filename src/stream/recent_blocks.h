// The blocks of a stream that are kept in memory, the most recently used first.
#pragma once

#include <cstdint>
#include <list>

// The block that holds the position, now the most recently used one; null when none does. A Block has a `start`.
template <class Block>
Block* findRecentBlock(std::list<Block>& blocks, uint32_t position, uint32_t blockSize)
{
    for (auto block = blocks.begin(); block != blocks.end(); ++block) {
        if (position >= block->start && position - block->start < blockSize) {
            blocks.splice(blocks.begin(), blocks, block);
            return &*block;
        }
    }
    return nullptr;
}
