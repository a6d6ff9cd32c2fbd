// The bytes of one picture, taken in their order from the cursor of data_blocks.h. Beyond the picture's end they are 0,
// and the reader has failed.
#pragma once

#include <algorithm>

#include "worddoc/word_document.h"

// Failure is lasting: after it take() refuses every request, so a caller can read several fields
// and ask failed() once.
class WordPictureBytes {
public:
    explicit WordPictureBytes(WordDocument& document) : _document(document) {}

    void setLength(uint32_t length) { _length = length; }
    uint32_t position() const { return _position; }
    bool failed() const { return _failed; }

    uint8_t u8()
    {
        const int byte = take(1) ? wordNextTextByte(_document) : -1;
        _failed = byte < 0;
        return uint8_t(std::max(byte, 0));
    }
    uint16_t u16()
    {
        const uint8_t low = u8();
        // The low byte needs its own statement, because the operands of | may be evaluated in
        // either order.
        return uint16_t(low | u8() << 8);
    }
    uint32_t u32()
    {
        const uint16_t low = u16();
        return low | uint32_t(u16()) << 16;
    }
    uint16_t u16BigEndian() { return __builtin_bswap16(u16()); }
    uint32_t u32BigEndian() { return __builtin_bswap32(u32()); }

    // Fewer bytes in the blocks than asked for count as a failure, too.
    void skip(int64_t count) { _failed = !take(count) || wordSkipData(_document.data, uint32_t(count)) != count; }
    void skipTo(int64_t position) { skip(position - _position); }

private:
    bool take(int64_t count)
    {
        // Refusing a negative count makes a skipTo that would go back fail. The sum has 64 bits
        // and cannot wrap.
        if (_failed || count < 0 || _position + count > _length)
            return false;
        _position += uint32_t(count);
        return true;
    }

    WordDocument& _document;
    uint32_t _length = UINT32_MAX;
    uint32_t _position = 0;
    bool _failed = false;
};
