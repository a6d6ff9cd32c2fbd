#include "worddoc/storage/data_blocks.h"

#include "worddoc/storage/file_window.h"
#include "worddoc/word_reader.h"

namespace {

struct DataCursor {
    size_t block = 0;
    uint32_t offset = 0; // always inside the block
    WordFileWindow window;
};

std::vector<WordDataBlock> blocks;
DataCursor cursor;

} // namespace

bool wordAddDataBlock(const WordDataBlock& block)
{
    if (block.fileOffset == kWordNoOffset || block.dataPosition == kWordNoOffset || block.length == 0) {
        wordErrorMessage("Software (datablock) error");
        return false;
    }
    WordDataBlock* last = blocks.empty() ? nullptr : &blocks.back();
    if (last && block.fileOffset == last->fileOffset + last->length &&
        block.dataPosition == last->dataPosition + last->length)
        last->length += block.length;
    else
        blocks.push_back(block);
    return true;
}

void wordFreeDataBlocks()
{
    blocks = std::vector<WordDataBlock>();
    cursor = {};
}

uint32_t wordDataOffsetToFile(uint32_t dataPosition)
{
    for (const WordDataBlock& block : blocks)
        if (const uint32_t inside = dataPosition - block.dataPosition; inside < block.length)
            return block.fileOffset + inside;
    return kWordNoOffset;
}

bool wordReadBlockAt(uint32_t fileOffset)
{
    for (cursor.block = 0; cursor.block < blocks.size(); ++cursor.block) {
        cursor.offset = fileOffset - blocks[cursor.block].fileOffset;
        if (cursor.offset < blocks[cursor.block].length)
            return true;
    }
    return false;
}

int wordNextTextByte(WordFile& file)
{
    if (cursor.block >= blocks.size())
        return -1;
    const WordDataBlock& block = blocks[cursor.block];
    const int byte = cursor.window.byteAt(file, block.fileOffset + cursor.offset, block.length - cursor.offset);
    wordSkipData(1);
    return byte;
}

uint32_t wordSkipData(uint32_t count)
{
    uint32_t skipped = 0;
    while (skipped < count && cursor.block < blocks.size()) {
        const uint32_t step = std::min(count - skipped, blocks[cursor.block].length - cursor.offset);
        skipped += step;
        cursor.offset += step;
        if (cursor.offset == blocks[cursor.block].length) {
            ++cursor.block;
            cursor.offset = 0;
        }
    }
    return skipped;
}
