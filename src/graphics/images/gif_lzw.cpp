/*
 * Writes LZW codes out as colour indexes, straight into the pixels given to the constructor.
 * decode() takes one block after another: unused bits, the code table and the state carry over
 * between calls. Table entries point to pixels already written, so the output serves as the
 * dictionary too.
 */
#include "graphics/images/gif_lzw.h"

#include <algorithm>

GifLzwDecoder::GifLzwDecoder(int minimumCodeSize, std::span<uint8_t> pixels)
    : _minimumCodeSize(std::clamp(minimumCodeSize, 0, kMaxMinimumCodeSize)), _clearCode(1u << _minimumCodeSize),
      _pixels(pixels)
{
    // The clamp keeps the shift in range; a size that it had to change makes decode() fail.
    if (_minimumCodeSize != minimumCodeSize)
        _state = State::Damaged;
    clearTable();
}

void GifLzwDecoder::clearTable()
{
    _codeCount = _clearCode + 2; // one for each colour, the clear code and the end code
    _codeSize = _minimumCodeSize + 1;
    _previous = {};
}

bool GifLzwDecoder::decode(std::span<const uint8_t> block)
{
    for (const uint8_t byte : block) {
        if (_state != State::Running)
            break;
        // At most 11 bits are left over here, so 8 more always fit.
        _bits |= uint32_t(byte) << _bitCount;
        _bitCount += 8;
        while (_bitCount >= _codeSize && _state == State::Running) {
            const uint32_t code = _bits & ((1u << _codeSize) - 1);
            _bits >>= _codeSize;
            _bitCount -= _codeSize;
            _state = decodeCode(code);
        }
    }
    return _state != State::Damaged;
}

GifLzwDecoder::State GifLzwDecoder::decodeCode(uint32_t code)
{
    const uint32_t endCode = _clearCode + 1;
    if (code == _clearCode) {
        clearTable();
        _wasCleared = true;
        return State::Running;
    }
    if (code == endCode)
        return State::Done;

    // Each code also defines a new one: the string before it and the first pixel of its own.
    if (_previous.length > 0)
        addCode({_previous.start, _previous.length + 1});
    else if (code > endCode)
        return _wasCleared ? State::Done : State::Damaged;
    // The entry just added counts too. After a single pixel at 0 it is {0, 2}, and write() fills
    // pixel 1 before reading it as the second source.
    return code < _codeCount ? write(code) : State::Damaged;
}

void GifLzwDecoder::addCode(PixelRun run)
{
    // A full table stays in use, with 12-bit codes, until a clear code.
    if (_codeCount == kMaxCodes)
        return;
    _runs[_codeCount++] = run;
    // With 4 colours codes have 3 bits and 6 is the first free one; adding 6 and 7 makes the count
    // 8, so the next code has 4 bits.
    if (_codeCount == 1u << _codeSize && _codeSize < kMaxCodeSize)
        ++_codeSize;
}

GifLzwDecoder::State GifLzwDecoder::write(uint32_t code)
{
    const bool isSinglePixel = code < _clearCode;
    const PixelRun run = isSinglePixel ? PixelRun{0, 1} : _runs[code];
    if (run.length > _pixels.size() - _pixelCount)
        return State::Damaged;

    uint8_t* target = &_pixels[_pixelCount];
    if (isSinglePixel) {
        *target = uint8_t(code);
    } else {
        // Forward and one by one: the newest string ends with the first pixel that is written here.
        const uint8_t* source = &_pixels[run.start];
        for (uint32_t i = 0; i < run.length; ++i)
            target[i] = source[i];
    }
    _previous = {uint32_t(_pixelCount), run.length};
    _pixelCount += run.length;
    return State::Running;
}
