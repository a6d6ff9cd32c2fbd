// LVFileMappedStream: a file as a stream over a memory mapping of all of it; its buffer windows copy nothing.
// LVOpenMappedFileStream makes them. A failure to resize or map closes the stream for good.
// Nothing in the reader opens one.
#pragma once

#include "stream/stream.h"

class LVFileMappedStream : public LVNamedStream {
public:
    static constexpr uint32_t kMustExist = 0xFFFFFFFF; // as minimum size: the file is neither created nor grown

    // OpenRead or OpenAppend, which makes the file at least `minimumSize` long. Null, with the reason in the log, when
    // that fails; an empty file can't be mapped.
    static LVStreamRef openMapped(const String32& path, StreamOpenMode mode, uint32_t minimumSize);
    ~LVFileMappedStream() override { closeFile(); }

    StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) override;           // fails at the end
    StreamStatus WriteData(const void* bytes, uint32_t count, uint32_t* countWritten) override; // never beyond the end
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override;       // nor here
    uint32_t GetLength() override { return _size; }
    StreamStatus SetSize(uint32_t size) override; // a smaller size is the stream's only: the file keeps its length
    StreamStatus FlushData(bool sync) override;
    bool AtEnd() override { return _position >= _size; }

    LVStreamBufferRef AcquireReadBuffer(uint32_t position, uint32_t length) override;
    LVStreamBufferRef AcquireWriteBuffer(uint32_t position, uint32_t length) override;

    // The bytes themselves, until the next SetSize; null when the range is empty or not mapped.
    uint8_t* mappedRange(uint32_t position, uint32_t length) const;

private:
    LVFileMappedStream() = default;
    bool open(const String32& path, StreamOpenMode mode, uint32_t minimumSize);
    bool growFile(uint32_t size);
    bool Map();
    bool UnMap();
    void closeFile();

    int _descriptor = -1;
    uint8_t* _mapping = nullptr;
    uint32_t _size = 0;
    uint32_t _position = 0;
};

LVStreamRef LVOpenMappedFileStream(const String32& path, StreamOpenMode mode, uint32_t minimumSize);
LVStreamRef LVOpenMappedFileStreamUtf8(const String8& path, StreamOpenMode mode, uint32_t minimumSize);
