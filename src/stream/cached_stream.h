// LVCachedStream: keeps pages of another stream in memory, for readers that jump about in small steps.
// LVWrapCachedStream makes them. The content of the other stream must not change meanwhile.
#pragma once

#include <array>
#include <list>

#include "stream/stream.h"

class LVCachedStream : public LVNamedStream {
public:
    LVCachedStream(LVStreamRef base, uint32_t bufferSize);

    StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) override; // fails at the end
    StreamStatus WriteData(const void*, uint32_t, uint32_t*) override { return StreamNotImplemented; }
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override; // never beyond the end
    uint32_t GetLength() override { return _size; }
    StreamStatus SetSize(uint32_t) override { return StreamNotImplemented; }
    bool AtEnd() override { return _position >= _size; }
    StreamStatus ComputeCrc32(uint32_t* crc) override { return _base->ComputeCrc32(crc); }

private:
    static constexpr uint32_t kPageSize = 4096;
    struct Page {
        uint32_t start;
        std::array<uint8_t, kPageSize> bytes;
    };

    Page* findPage(uint32_t position);
    Page* loadPage(uint32_t position, uint32_t end);
    bool loadRun(uint32_t first, uint32_t last);
    void storePage(uint32_t start, const uint8_t* bytes, uint32_t count);

    const LVStreamRef _base;
    const uint32_t _size;
    const uint32_t _pageLimit;
    uint32_t _position = 0;
    std::list<Page> _pages; // the most recently used first
};

LVStreamRef LVWrapCachedStream(const LVStreamRef& stream, int bufferSize); // the stream itself below 512 bytes
