// LVFileStream: a file of the file system as a stream. LVOpenPathStream makes them.
// The file is open as long as the stream lives.
#pragma once

#include "stream/stream.h"

class LVFileStream : public LVNamedStream {
public:
    // Null, with the reason in the log, when the file can't be opened. All modes but OpenRead create a missing file.
    static LVStreamRef openFile(const String32& path, StreamOpenMode mode);
    ~LVFileStream() override;

    StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) override;
    StreamStatus WriteData(const void* bytes, uint32_t count, uint32_t* countWritten) override;
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override; // also beyond the end
    uint32_t GetLength() override;                // a position beyond the end counts as written up to there
    StreamStatus SetSize(uint32_t size) override; // leaves the file alone: it grows when it's written
    StreamStatus FlushData(bool sync) override;
    bool AtEnd() override { return _position >= _size; }
    uint32_t failedReadCount() const { return _failedReadCount; }

private:
    LVFileStream(int descriptor, StreamOpenMode mode) : _descriptor(descriptor) { _mode = mode; }

    const int _descriptor;
    uint32_t _size = 0;
    uint32_t _position = 0;
    uint32_t _failedReadCount = 0;
};

// How many reads of a file the device has refused so far: what was read meanwhile may lack a part. 0 for other streams.
uint32_t LVFailedReadCount(const LVStreamRef& stream);
