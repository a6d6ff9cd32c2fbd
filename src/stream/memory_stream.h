// LVMemoryStream: bytes in memory as a stream: a copy of something, the caller's own bytes, or what is being written.
// The functions of stream_tools.h make them.
#pragma once

#include <cstdlib>
#include <memory>

#include "stream/stream.h"

class LVMemoryStream : public LVNamedStream {
public:
    static constexpr uint32_t kMaxCopiedStream = 2 * 1024 * 1024;

    // All give null when they fail: no memory, nothing to read.
    static LVStreamRef createEmpty();                    // grows as it's written
    static LVStreamRef copyFromStream(LVStream& source); // from its position, as many bytes as it has in all
    static LVStreamRef copyFromBuffer(const void* bytes, uint32_t length, StreamOpenMode mode);
    static LVStreamRef attachBuffer(const void* bytes, uint32_t length); // read-only; the bytes must outlive the stream

    // In the modes OpenWrite and OpenAppend there's no reading, in OpenRead no writing.
    StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) override;
    StreamStatus WriteData(const void* bytes, uint32_t count, uint32_t* countWritten) override;
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override; // never beyond the end
    uint32_t GetLength() override { return _size; }
    StreamStatus SetSize(uint32_t size) override;
    StreamStatus SetOpenMode(StreamOpenMode mode) override; // what was written with OpenWrite can be read afterwards
    bool AtEnd() override { return _position >= _size; }

private:
    struct FreeBlock {
        void operator()(uint8_t* block) const { std::free(block); }
    };
    using Block = std::unique_ptr<uint8_t[], FreeBlock>;

    static Block allocate(uint32_t size);
    LVMemoryStream(Block block, uint32_t size, uint32_t capacity, StreamOpenMode mode);
    bool reserve(uint64_t size);

    Block _owned;          // null for the caller's bytes
    const uint8_t* _bytes; // what is read, whoever owns it
    uint32_t _size;
    uint32_t _capacity;
    uint32_t _position = 0;
};
