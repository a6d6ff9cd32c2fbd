/*
 * Ties positions in the picture data to places in the file and moves a cursor along the list of
 * blocks. Blocks must be added before wordReadBlockAt can place the cursor; wordNextTextByte and
 * wordSkipData then move it on, across gaps in the file. A cursor whose block number equals the
 * number of blocks is at the end.
 */
#include "worddoc/storage/data_blocks.h"

#include "worddoc/word_document.h"

bool wordAddDataBlock(WordData& data, const WordDataBlock& block)
{
    if (block.fileOffset == kWordNoOffset || block.dataPosition == kWordNoOffset || block.length == 0) {
        wordErrorMessage("Software (datablock) error");
        return false;
    }
    constexpr uint64_t kMaxReuse = 4;
    std::vector<WordDataBlock>& blocks = data.blocks;
    data.unreadBytes += kMaxReuse * block.length;
    WordDataBlock* last = blocks.empty() ? nullptr : &blocks.back();
    // Blocks that adjoin both in the file and in the data become one: 512 bytes at 1024 and 512
    // more at 1536 make 1024 bytes.
    if (last && block.fileOffset == last->fileOffset + last->length &&
        block.dataPosition == last->dataPosition + last->length)
        last->length += block.length;
    else
        blocks.push_back(block);
    return true;
}

uint32_t wordDataOffsetToFile(const WordData& data, uint32_t dataPosition)
{
    // A position before the block wraps round to a huge unsigned number, so the one comparison
    // checks both ends.
    for (const WordDataBlock& block : data.blocks)
        if (const uint32_t inside = dataPosition - block.dataPosition; inside < block.length)
            return block.fileOffset + inside;
    return kWordNoOffset;
}

bool wordReadBlockAt(WordData& data, uint32_t fileOffset)
{
    const std::vector<WordDataBlock>& blocks = data.blocks;
    WordData::Cursor& cursor = data.cursor;
    for (cursor.block = 0; cursor.block < blocks.size(); ++cursor.block) {
        cursor.offset = fileOffset - blocks[cursor.block].fileOffset;
        if (cursor.offset < blocks[cursor.block].length)
            return true;
    }
    return false;
}

int wordNextTextByte(WordDocument& document)
{
    WordData& data = document.data;
    WordData::Cursor& cursor = data.cursor;
    if (cursor.block >= data.blocks.size() || data.unreadBytes == 0)
        return -1;
    --data.unreadBytes;
    const WordDataBlock& block = data.blocks[cursor.block];
    // The window gets only what is left of this block, so it does not take in bytes beyond a gap.
    const int byte =
        cursor.window.byteAt(document.file, block.fileOffset + cursor.offset, block.length - cursor.offset);
    wordSkipData(data, 1);
    return byte;
}

uint32_t wordSkipData(WordData& data, uint32_t count)
{
    const std::vector<WordDataBlock>& blocks = data.blocks;
    WordData::Cursor& cursor = data.cursor;
    uint32_t skipped = 0;
    while (skipped < count && cursor.block < blocks.size()) {
        const uint32_t step = std::min(count - skipped, blocks[cursor.block].length - cursor.offset);
        skipped += step;
        cursor.offset += step;
        // Moving on at once keeps the offset inside a block for the next read.
        if (cursor.offset == blocks[cursor.block].length) {
            ++cursor.block;
            cursor.offset = 0;
        }
    }
    return skipped;
}
