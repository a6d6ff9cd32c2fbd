// The few hundred bytes of the file around the place where text or picture data is being read, byte by byte.
#pragma once

#include <algorithm>
#include <array>

#include "worddoc/word_output.h"

class WordFileWindow {
public:
    // -1 after a failed read. Nothing is read beyond the `available` bytes that begin at the offset.
    int byteAt(WordFile& file, uint32_t offset, uint32_t available)
    {
        if (offset - _start >= _length) {
            _start = offset;
            _length = std::min<uint32_t>(available, _bytes.size());
            if (!wordFileReadAt(std::span(_bytes).first(_length), offset, file))
                _length = 0;
        }
        return _length == 0 ? -1 : _bytes[offset - _start];
    }

private:
    std::array<uint8_t, 512> _bytes{};
    uint32_t _start = 0;
    uint32_t _length = 0;
};
