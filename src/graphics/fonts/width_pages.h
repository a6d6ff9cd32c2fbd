// What measuring text needs of each character, in plain arrays: no call and no search on the way.
// A WidthPages holds one 16-bit value a code point: advances, bearings, glyph indexes. A KerningTable holds the kerning
// of the pairs of glyphs met last.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "core/basic_types.h"

class WidthPages {
public:
    static constexpr uint16_t kUnknown = 0xFFFF;

    uint16_t find(Char32 code) const
    {
        const uint32_t page = code / kPageSize;
        return page < kPageCount && _pages[page] ? _pages[page][code % kPageSize] : kUnknown;
    }
    void store(Char32 code, uint16_t value); // code points from 0x2D000 on are not kept
    void clear();

    // Bearings can be below 0.
    static constexpr uint16_t fromBearing(int bearing) { return uint16_t(bearing + 0x8000); }
    static constexpr int toBearing(uint16_t value) { return int(value) - 0x8000; }

private:
    static constexpr uint32_t kPageSize = 512;
    static constexpr uint32_t kPageCount = 360;

    std::array<std::unique_ptr<uint16_t[]>, kPageCount> _pages;
};

class KerningTable {
public:
    // False when the pair must be looked up in the face and stored.
    bool find(uint32_t left, uint32_t right, int& pixels) const
    {
        if (!_pairs)
            return false;
        const Pair& pair = _pairs[slotOf(left, right)];
        pixels = pair.pixels;
        return pair.left == left && pair.right == right;
    }
    void store(uint32_t left, uint32_t right, int pixels); // glyph indexes above 0 and below 65536
    void clear() { _pairs.reset(); }

private:
    struct Pair {
        uint16_t left = 0; // glyph 0 is never kerned, so an empty slot matches no pair
        uint16_t right = 0;
        int16_t pixels = 0;
    };
    static constexpr uint32_t kSlotCount = 4096;

    static uint32_t slotOf(uint32_t left, uint32_t right) { return (left * 61 + right) % kSlotCount; }

    std::unique_ptr<Pair[]> _pairs; // made when the first pair is stored
};
