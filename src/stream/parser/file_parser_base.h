// The byte side of every parser: a stream, a buffer over it, progress for the document view, a stop flag.
// LVTextFileBase puts decoded text on top; parsers of 8-bit formats (RTF) derive from this class directly.
#pragma once

#include <cstdint>
#include <vector>

#include "core/ref.h"
#include "core/text/string_classes.h"
#include "stream/parser/format_parser.h"
#include "stream/stream.h"

class LVFileParserBase : public LVFileFormatParser {
public:
    explicit LVFileParserBase(LVStreamRef stream);

    void requestStop() override { _stopRequested = true; }
    void rewind() override;
    bool atEnd() const override { return position() >= _streamSize; }

    LVDocViewCallback* getProgressListener() const override { return _progressListener; }
    void setProgressListener(LVDocViewCallback* listener) override { _progressListener = listener; }
    int progressPercent() const override;

    // Called once for every line or element; tells the listener at most once a second.
    void reportProgress();

    String32 streamFileName() const; // without its path; empty when the stream has no name

protected:
    // Reads up to `count` more bytes behind those held. False when there was more to read and nothing came.
    bool refillBuffer(uint32_t count);
    // Makes the buffer hold `count` bytes from a position of the stream on, or as many as the stream has, and puts
    // _bytePos there.
    bool fillBufferAt(uint32_t position, uint32_t count);

    uint32_t position() const { return _bufferStart + _bytePos; }
    uint32_t bytesUnread() const { return _byteCount - _bytePos; }

    static constexpr int kNoCountdown = -1;

    LVStreamRef _stream;
    uint32_t _streamSize = 0;
    std::vector<uint8_t> _bytes; // held bytes are [0, _byteCount), unread ones [_bytePos, _byteCount)
    uint32_t _byteCount = 0;
    uint32_t _bytePos = 0;
    uint32_t _bufferStart = 0; // where in the stream _bytes[0] stands
    bool _stopRequested = false;
    int _firstPagesCountdown = kNoCountdown; // calls of reportProgress() until the first pages count as read

private:
    void reportFirstPages();

    LVDocViewCallback* _progressListener = nullptr;
    int64_t _lastReportTime = 0; // seconds; 0 before the first call
    int _lastReportPercent = 0;
    unsigned _progressCalls = 0;
};
