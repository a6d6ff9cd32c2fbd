/*
 * Collects writes in blocks of fixed size and brings only the changed range of each to the base
 * stream, at a flush or when room is needed. A write finds or loads its block, and `put` compares
 * and copies; `writeBack` stores the dirty range later. Reads take cached blocks first and the
 * base stream for the gaps, where `_storedSize` tells how far its content counts. `_position` and
 * `_size` are kept here, so the base stream is moved to the right place before each transfer.
 */
#include "stream/block_write_stream.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "core/log.h"
#include "stream/recent_blocks.h"
#include "stream/seek_target.h"

namespace {

// Counted after one is taken off the limit: limits up to 3 give 2 blocks, 10 gives 9.
constexpr uint32_t kMinBlocks = 2;
constexpr uint32_t kMaxSize = INT32_MAX; // what Seek can reach
constexpr uint32_t kStride = 64;         // compared at once

// `count` when there is none.
uint32_t firstDifference(const uint8_t* a, const uint8_t* b, uint32_t count)
{
    uint32_t same = 0;
    while (count - same >= kStride && memcmp(a + same, b + same, kStride) == 0)
        same += kStride;
    while (same < count && a[same] == b[same])
        ++same;
    return same;
}

// 0 when there is none.
uint32_t endOfDifferences(const uint8_t* a, const uint8_t* b, uint32_t count)
{
    // Gives the offset behind the last difference: of 200 bytes that differ only at 70, two
    // strides are dropped (136, 72) and the byte loop stops at 71.
    while (count >= kStride && memcmp(a + count - kStride, b + count - kStride, kStride) == 0)
        count -= kStride;
    while (count > 0 && a[count - 1] == b[count - 1])
        --count;
    return count;
}

} // namespace

LVBlockWriteStream::LVBlockWriteStream(LVStreamRef base, uint32_t blockSize, uint32_t blockLimit)
    : _base(std::move(base)), _blockSize(blockSize), _maxBlocks(std::max(blockLimit, kMinBlocks + 1) - 1),
      _position(_base->GetPosition()), _size(_base->GetLength()), _storedSize(_size)
{
}

LVBlockWriteStream::~LVBlockWriteStream()
{
    // A failure can't be reported from here, so whoever needs to know has to flush before.
    FlushData(true);
}

// -- reading ----------------------------------------------------------------------------------------------------------

// Reading never creates blocks: what isn't cached goes straight to the caller, all up to the next cached block at once.
StreamStatus LVBlockWriteStream::ReadData(void* bytes, uint32_t count, uint32_t* countRead)
{
    reportValue(countRead, 0);
    // Seek and SetSize can leave the position beyond the end, where `_size - start` would wrap.
    // Exactly at the end a read succeeds with 0 bytes.
    if (_position > _size)
        return StreamFailed;

    const uint32_t start = _position;
    const uint32_t end = start + std::min(count, _size - start);
    while (_position < end) {
        uint8_t* target = static_cast<uint8_t*>(bytes) + (_position - start);
        uint32_t pieceEnd;
        if (const Block* block = findBlock(_position)) {
            pieceEnd = std::min(block->start + _blockSize, end);
            memcpy(target, block->bytes.get() + (_position - block->start), pieceEnd - _position);
        } else {
            pieceEnd = nextBlockStart(_position, end);
            if (!readStored(target, _position, pieceEnd - _position))
                return StreamFailed;
        }
        _position = pieceEnd;
        reportValue(countRead, _position - start);
    }
    return StreamOk;
}

LVBlockWriteStream::Block* LVBlockWriteStream::findBlock(uint32_t position)
{
    return findRecentBlock(_blocks, position, _blockSize);
}

uint32_t LVBlockWriteStream::nextBlockStart(uint32_t position, uint32_t end) const
{
    for (const Block& block : _blocks) {
        if (block.start > position)
            end = std::min(end, block.start);
    }
    return end;
}

// Only for ranges without a cached block: beyond the base stream's end they were skipped, not written, and read as
// zeros.
bool LVBlockWriteStream::readStored(uint8_t* bytes, uint32_t position, uint32_t count)
{
    // With 5000 bytes stored, 4096 bytes from position 4096 are 904 read and 3192 zeros. The inner
    // min keeps the difference from wrapping when the position is beyond what is stored.
    const uint32_t stored = std::min(count, _storedSize - std::min(position, _storedSize));
    memset(bytes + stored, 0, count - stored);
    return stored == 0 || (_base->MoveTo(position) == position && _base->ReadFully(bytes, stored) == stored);
}

// -- writing ----------------------------------------------------------------------------------------------------------

StreamStatus LVBlockWriteStream::WriteData(const void* bytes, uint32_t count, uint32_t* countWritten)
{
    reportValue(countWritten, 0);
    if (uint64_t(_position) + count > kMaxSize)
        return StreamFailed;

    const uint32_t start = _position;
    const uint32_t end = start + count;
    while (_position < end) {
        Block* block = findBlock(_position);
        // Even a block that will be overwritten as a whole is read first, since `put` compares
        // with it.
        if (!block)
            block = loadBlock(_position);
        if (!block)
            return StreamFailed;
        const uint32_t pieceEnd = std::min(block->start + _blockSize, end);
        block->put(static_cast<const uint8_t*>(bytes) + (_position - start), _position, pieceEnd - _position);
        _position = pieceEnd;
        // Advanced with each block, so that after a failure position, size and count cover just
        // the bytes taken.
        _size = std::max(_size, _position);
        reportValue(countWritten, _position - start);
    }
    return StreamOk;
}

LVBlockWriteStream::Block* LVBlockWriteStream::loadBlock(uint32_t position)
{
    if (_blockSize == 0) {
        ZRLog::writeError("Invalid block size");
        return nullptr;
    }
    // Goes first, as a write-back can raise `_storedSize`, on which `dataEnd` and the filling of
    // the block depend.
    makeRoom();

    Block block;
    block.start = position - position % _blockSize;
    // With 5000 bytes stored and blocks of 4096, the block at 4096 has its data end at 5000, and
    // the one at 8192 starts without data.
    block.dataEnd = std::clamp(_storedSize, block.start, block.start + _blockSize);
    block.bytes.reset(new (std::nothrow) uint8_t[_blockSize]);
    if (!block.bytes) {
        ZRLog::writeError("buffer allocation failed");
        return nullptr;
    }
    if (!readStored(block.bytes.get(), block.start, _blockSize)) {
        ZRLog::writeError("Error while reading block %x from file of size %x", unsigned(block.start),
                          unsigned(_storedSize));
        return nullptr;
    }
    _blocks.push_front(std::move(block));
    return &_blocks.front();
}

void LVBlockWriteStream::Block::put(const uint8_t* source, uint32_t position, uint32_t count)
{
    uint8_t* target = bytes.get() + (position - start);
    // Only bytes below `dataEnd` can be compared; those beyond it count as changed even if they
    // are zero. With data up to 100, a write of 50 bytes at 80 whose first 20 are equal changes
    // 100 to 130.
    const uint32_t present = std::min(count, dataEnd - std::min(position, dataEnd));
    const uint32_t changedStart = position + firstDifference(target, source, present);
    const uint32_t changedEnd = position + (count > present ? count : endOfDifferences(target, source, present));
    if (changedStart >= changedEnd)
        return;

    memcpy(target, source, count);
    // Zeros between the old end and the new bytes are written with them.
    const uint32_t writeStart = std::min(changedStart, dataEnd);
    // A block has a single dirty range, so changes at 10..20 and 300..310 make 10..310 dirty, and
    // what lies between is written again.
    dirtyStart = isDirty() ? std::min(dirtyStart, writeStart) : writeStart;
    dirtyEnd = std::max(dirtyEnd, changedEnd);
    dataEnd = std::max(dataEnd, changedEnd);
}

// A block that can't be written stays, even beyond the limit: its bytes exist nowhere else, and the book that is being
// read needs them again.
void LVBlockWriteStream::makeRoom()
{
    // Ends below `_maxBlocks` unless a write fails, which leaves a place for the block that
    // `loadBlock` adds.
    while (_blocks.size() >= _maxBlocks && writeBack(_blocks.back()))
        _blocks.pop_back();
}

bool LVBlockWriteStream::writeBack(Block& block)
{
    if (!block.isDirty())
        return true;
    const uint32_t count = block.dirtyEnd - block.dirtyStart;
    // Stretches the base stream up to the dirty range first; if that fails, the MoveTo below
    // decides whether the block can be written.
    if (_base->GetLength() < block.dirtyStart)
        (void)_base->SetSize(block.dirtyStart); // not every stream can move beyond its end
    if (_base->MoveTo(block.dirtyStart) != block.dirtyStart ||
        _base->WriteFully(block.bytes.get() + (block.dirtyStart - block.start), count) != count) {
        if (!_failed)
            ZRLog::writeError("Cannot write %u bytes at %x", unsigned(count), unsigned(block.dirtyStart));
        _failed = true;
        return false;
    }
    // Only after success: a failed block keeps its dirty range for another try.
    _storedSize = std::max(_storedSize, block.dirtyEnd);
    block.dirtyStart = block.dirtyEnd = 0;
    return true;
}

StreamStatus LVBlockWriteStream::FlushDataWithin(bool sync, const DeadlineTimer& timer)
{
    for (auto block = _blocks.begin(); block != _blocks.end();) {
        block = writeBack(*block) ? _blocks.erase(block) : std::next(block);
        // Returns before the base stream is flushed, even if the last block has just been written.
        // StreamOk then means that nothing has failed so far, not that all is stored.
        if (!sync && timer.isExpired())
            return _failed ? StreamFailed : StreamOk;
    }
    if (_base->FlushData(sync) != StreamOk) {
        ZRLog::writeError("Written data may not have reached the device");
        _failed = true;
    }
    return _failed ? StreamFailed : StreamOk;
}

// -- position and size ------------------------------------------------------------------------------------------------

StreamStatus LVBlockWriteStream::Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition)
{
    const int64_t target = seekTarget(offset, origin, _position, _size);
    // Only the base stream knows whether it can go beyond the end. Positions out of reach are negative as int32_t.
    if (target < 0 || target > _size) {
        const StreamStatus status = _base->Seek(int32_t(target), SeekFromStart, nullptr);
        if (status != StreamOk) {
            ZRLog::writeError("baseStream->Seek(%d,%x) failed: %d", int(SeekFromStart), unsigned(target), int(status));
            return status;
        }
    }
    _position = uint32_t(target);
    reportValue(newPosition, _position);
    return StreamOk;
}

StreamStatus LVBlockWriteStream::SetSize(uint32_t size)
{
    // Afterwards no block is left that would bring back what is cut off.
    StreamStatus status = FlushData(false);
    if (status == StreamOk)
        status = _base->SetSize(size);
    if (status != StreamOk)
        return status;
    _size = size;
    // Growing doesn't raise it: with 100 bytes stored and a new size of 500, positions 100 to 499
    // read as zeros without asking the base stream.
    _storedSize = std::min(_storedSize, size);
    return StreamOk;
}

void LVBlockWriteStream::dumpBlocks(const char* tag) const
{
    String8 starts;
    for (const Block& block : _blocks) {
        char text[12];
        snprintf(text, sizeof text, "%x ", unsigned(block.start));
        starts += text;
    }
    ZRLog::writeTrace("BLOCKS (%s): %s   count=%d", tag, starts.data(), int(_blocks.size()));
}

LVStreamRef LVWrapBlockWriteCache(const LVStreamRef& stream, int blockSize, int blockCount)
{
    if (!stream || stream->GetOpenMode() == OpenRead)
        return stream;
    // A negative block size becomes 0, which `loadBlock` refuses.
    return new LVBlockWriteStream(stream, uint32_t(std::max(blockSize, 0)), uint32_t(std::max(blockCount, 0)));
}
