// How gray pixels lie in the bytes of a row: 8 or 4 to a byte at depths 1 and 2, the leftmost in the highest bits, else
// one a byte. Fills, copies and turns work on whole bytes; a mask tells which bits of the outer ones are theirs.
#pragma once

#include <cstdint>

// The bits that a pixel takes: 1, 2 or 8.
constexpr int storedBits(int bitsPerPixel)
{
    return bitsPerPixel <= 2 ? bitsPerPixel : 8;
}

constexpr void replaceBits(uint8_t& byte, uint8_t value, uint8_t mask)
{
    byte = uint8_t((byte & ~mask) | (value & mask));
}

// How far a pixel is shifted up in its byte, for a constant number of stored bits.
template <unsigned StoredBits>
constexpr unsigned pixelShift(unsigned x)
{
    constexpr unsigned kPixelsPerByte = 8 / StoredBits;
    return (kPixelsPerByte - 1 - x % kPixelsPerByte) * StoredBits;
}

template <unsigned StoredBits>
constexpr uint8_t readPixel(const uint8_t* row, unsigned x)
{
    return (row[x / (8 / StoredBits)] >> pixelShift<StoredBits>(x)) & (0xFF >> (8 - StoredBits));
}

template <unsigned StoredBits>
constexpr void writePixel(uint8_t* row, unsigned x, uint8_t value)
{
    const unsigned shift = pixelShift<StoredBits>(x);
    replaceBits(row[x / (8 / StoredBits)], uint8_t(value << shift), uint8_t((0xFF >> (8 - StoredBits)) << shift));
}

// The bytes of a row that hold the pixels from `first` to just before `end`, at least one.
struct PixelSpan {
    constexpr PixelSpan(int first, int end, int storedBits)
        : firstByte(first * storedBits / 8), lastByte((end * storedBits - 1) / 8),
          firstMask(uint8_t(0xFF >> first * storedBits % 8)), lastMask(uint8_t(0xFF << (-end * storedBits & 7)))
    {
        if (firstByte == lastByte)
            firstMask = lastMask = firstMask & lastMask;
    }

    constexpr uint8_t maskOf(int byte) const
    {
        return byte == firstByte ? firstMask : byte == lastByte ? lastMask : 0xFF;
    }

    int firstByte;
    int lastByte;
    uint8_t firstMask;
    uint8_t lastMask;
};

// Eight bits of a row from one of its bits on, or from up to 7 before the first; those outside its bytes are 0.
constexpr uint8_t eightBitsFrom(const uint8_t* row, int rowBytes, int bit)
{
    const int byte = bit >> 3;
    const uint32_t left = byte >= 0 ? row[byte] : 0;
    const uint32_t right = byte + 1 < rowBytes ? row[byte + 1] : 0;
    return uint8_t((left << 8 | right) >> (8 - (bit & 7)));
}
