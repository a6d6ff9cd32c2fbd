// Where the document's pictures lie in the file, and the cursor that reads them across the gaps.
// A data position counts the bytes of the stream that holds the pictures.
#pragma once

#include <cstdint>
#include <vector>

#include "worddoc/storage/file_window.h"

struct WordDocument;

struct WordDataBlock {
    uint32_t fileOffset;
    uint32_t dataPosition;
    uint32_t length;
};

struct WordData {
    struct Cursor {
        size_t block = 0;
        uint32_t offset = 0; // always inside the block
        WordFileWindow window;
    };

    std::vector<WordDataBlock> blocks;
    Cursor cursor;
    uint64_t unreadBytes = 16 << 20; // more with each block, so that pictures inside pictures have an end
};

[[nodiscard]] bool wordAddDataBlock(WordData& data, const WordDataBlock& block);
uint32_t wordDataOffsetToFile(const WordData& data, uint32_t dataPosition); // kWordNoOffset when no block holds it

[[nodiscard]] bool wordReadBlockAt(WordData& data, uint32_t fileOffset); // moves the cursor there
int wordNextTextByte(WordDocument& document);                            // -1 at the end and after a failed read
uint32_t wordSkipData(WordData& data, uint32_t count);                   // gives how many bytes there were
