// LVDecodedStream: base of the read-only streams that decode while they are read: ZIP members, TCR books, Base64 text.
// A window of decoded bytes stays in memory. Reading on costs decoding once, going back within the window nothing;
// further back the decoding starts over.
#pragma once

#include <memory>

#include "stream/stream.h"

class LVDecodedStream : public LVNamedStream {
public:
    StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) override;
    StreamStatus WriteData(const void*, uint32_t, uint32_t*) override { return StreamNotImplemented; }
    // Fails beyond the end, and where damage keeps the decoder from getting there; the position is then the old one.
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override;
    uint32_t GetPosition() override { return _position; }
    uint32_t GetLength() override { return _size; }
    StreamStatus SetSize(uint32_t) override { return StreamNotImplemented; }
    bool AtEnd() override { return _position >= _size; }

protected:
    static constexpr uint32_t kMinRoom = 256;

    explicit LVDecodedStream(uint32_t windowSize) : _windowSize(windowSize) {}
    void setDecodedSize(uint32_t size) { _size = size; }
    // For decoders that learn their size only by decoding everything; fails for more than a stream can hold.
    bool measureDecodedSize();

    // Decodes on into `bytes`, with room for at least kMinRoom. 0 at the end of the data or of what can be decoded.
    virtual uint32_t decodeNext(uint8_t* bytes, uint32_t room) = 0;
    // The last place not after `position` where decoding can begin.
    virtual uint32_t startBefore(uint32_t /*position*/) const { return 0; }
    virtual void restartAt(uint32_t start) = 0;
    // What a read answers that gets no byte.
    virtual StreamStatus statusWithoutBytes() = 0;

private:
    bool decodeTo(uint32_t position);
    uint32_t windowEnd() const { return _windowStart + _windowLength; }

    std::unique_ptr<uint8_t[]> _window; // made when the first byte is needed: many streams are only opened
    const uint32_t _windowSize;
    uint32_t _windowStart = 0;
    uint32_t _windowLength = 0;
    uint32_t _position = 0;
    uint32_t _size = 0;
};
