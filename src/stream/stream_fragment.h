// LVStreamFragment: a range of another stream as a read-only stream of its own: stored members of archives, records of
// Palm databases, blocks of cache files. Several fragments may read one stream in turn.
#pragma once

#include "stream/stream.h"

class LVStreamFragment : public LVNamedStream {
public:
    LVStreamFragment(LVStreamRef base, uint32_t start, uint32_t size);

    StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) override;
    StreamStatus WriteData(const void*, uint32_t, uint32_t*) override { return StreamNotImplemented; }
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override; // never beyond the end
    uint32_t GetLength() override { return _size; }
    StreamStatus SetSize(uint32_t) override { return StreamNotImplemented; }
    bool AtEnd() override { return _position >= _size; }

private:
    const LVStreamRef _base;
    const uint32_t _start;
    const uint32_t _size;
    uint32_t _position = 0;
};
