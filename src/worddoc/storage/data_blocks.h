// Where the document's pictures lie in the file, and the cursor that reads them across the gaps.
// A data position counts the bytes of the stream that holds the pictures.
#pragma once

#include <cstdint>

struct WordFile;

struct WordDataBlock {
    uint32_t fileOffset;
    uint32_t dataPosition;
    uint32_t length;
};

[[nodiscard]] bool wordAddDataBlock(const WordDataBlock& block);
void wordFreeDataBlocks();
uint32_t wordDataOffsetToFile(uint32_t dataPosition); // kWordNoOffset when no block holds it

[[nodiscard]] bool wordReadBlockAt(uint32_t fileOffset); // moves the cursor there
int wordNextTextByte(WordFile& file);                    // -1 at the end and after a failed read
uint32_t wordSkipData(uint32_t count);                   // gives how many bytes there were
