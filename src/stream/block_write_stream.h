// LVBlockWriteStream: a write-back cache in front of a stream that is written here and there in small pieces: every
// document cache file has one. LVWrapBlockWriteCache makes them.
// Bytes that are there already are not written again. Bytes that can't be written stay readable here, and from then on
// no flush reports success: what a device has lost it tells only once.
#pragma once

#include <list>
#include <memory>

#include "stream/stream.h"

class LVBlockWriteStream : public LVStream {
public:
    // Keeps at most one block less than the limit in memory.
    LVBlockWriteStream(LVStreamRef base, uint32_t blockSize, uint32_t blockLimit);
    ~LVBlockWriteStream() override; // flushes to the device

    const Char32* GetObjectName() const override { return _base->GetObjectName(); }
    StreamOpenMode GetOpenMode() const override { return _base->GetOpenMode(); }
    StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) override;
    StreamStatus WriteData(const void* bytes, uint32_t count, uint32_t* countWritten) override;
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override;
    uint32_t GetLength() override { return _size; }
    StreamStatus SetSize(uint32_t size) override;
    bool AtEnd() override { return _position >= _size; }

    StreamStatus FlushData(bool sync) override { return FlushDataWithin(sync, DeadlineTimer()); }
    // Without sync it stops when the time is over, but not before one block is written; the others wait for the next
    // flush.
    StreamStatus FlushDataWithin(bool sync, const DeadlineTimer& timer) override;
    void SetAutoFlushThreshold(uint32_t byteCount) override { _base->SetAutoFlushThreshold(byteCount); }

    void dumpBlocks(const char* tag) const; // into the log

private:
    // All offsets are positions in the stream.
    struct Block {
        bool isDirty() const { return dirtyStart < dirtyEnd; }
        void put(const uint8_t* source, uint32_t position, uint32_t count);

        uint32_t start;
        uint32_t dataEnd; // the zeros beyond it have never been written
        uint32_t dirtyStart = 0;
        uint32_t dirtyEnd = 0;
        std::unique_ptr<uint8_t[]> bytes;
    };

    Block* findBlock(uint32_t position);
    uint32_t nextBlockStart(uint32_t position, uint32_t end) const;
    Block* loadBlock(uint32_t position);
    bool readStored(uint8_t* bytes, uint32_t position, uint32_t count);
    void makeRoom();
    bool writeBack(Block& block);

    const LVStreamRef _base;
    const uint32_t _blockSize;
    const uint32_t _maxBlocks;
    uint32_t _position;
    uint32_t _size;
    uint32_t _storedSize;     // how much of it the base stream has
    std::list<Block> _blocks; // the most recently used first
    bool _failed = false;
};

LVStreamRef LVWrapBlockWriteCache(const LVStreamRef& stream, int blockSize, int blockCount); // not for reading only
