// Unpacks deflated data (without a zlib header) from a stream, piece by piece: members of ZIP archives.
#pragma once

#include <array>

#include <zlib.h>

#include "stream/stream.h"

constexpr uint64_t kMaxDeflateRatio = 1032; // no deflated data unpack to more than this many times their size

class Inflater {
public:
    explicit Inflater(LVStreamRef packed);
    ~Inflater() { inflateEnd(&_state); }
    Inflater(const Inflater&) = delete;
    Inflater& operator=(const Inflater&) = delete;

    // Less than `room` only where the data end or can't be unpacked further, 0 from then on.
    uint32_t inflate(uint8_t* bytes, uint32_t room);
    void restart();

    bool isComplete() const { return _result == Z_STREAM_END; } // the data had an end, and it was reached
    // Other than damaged data: the stream can't be read, or there's no memory.
    bool hasFailed() const { return _hasReadError || _result == Z_STREAM_ERROR || _result == Z_MEM_ERROR; }
    const char* whyEnded() const; // in words, once inflate() gives no more
    uint32_t packedBytesUsed() const { return uint32_t(_state.total_in); }

private:
    void readPacked();

    const LVStreamRef _packed;
    z_stream _state = {};
    int _result = Z_OK; // what zlib said last
    bool _hasReadError = false;
    std::array<uint8_t, 8192> _input;
};
