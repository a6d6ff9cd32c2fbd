// The alignment word of skins: where a text, a picture or a part stands in the room that it has.
#pragma once

#include <cstdint>

constexpr uint32_t kSkinVAlignCenter = 0;
constexpr uint32_t kSkinVAlignTop = 1;
constexpr uint32_t kSkinVAlignBottom = 2;
constexpr uint32_t kSkinVAlignMask = 0x03;

constexpr uint32_t kSkinHAlignLeft = 0x00;
constexpr uint32_t kSkinHAlignCenter = 0x10;
constexpr uint32_t kSkinHAlignRight = 0x20;
constexpr uint32_t kSkinHAlignMask = 0x30;

// Of texts only.
constexpr uint32_t kSkinExtendTab = 0x40; // what follows the first tab stands at the right edge
constexpr uint32_t kSkinWordWrap = 0x80;
constexpr uint32_t kSkinEllipsis = 0x100; // a line that is too long ends in "…", not in mid-letter

constexpr uint32_t replaceAlignBits(uint32_t word, uint32_t mask, uint32_t bits)
{
    return (word & ~mask) | (bits & mask);
}

// How much of the free room comes before the aligned thing.
constexpr int horizontalAlignOffset(uint32_t word, int freeWidth)
{
    const uint32_t align = word & kSkinHAlignMask;
    return align == kSkinHAlignRight ? freeWidth : align == kSkinHAlignCenter ? freeWidth / 2 : 0;
}

constexpr int verticalAlignOffset(uint32_t word, int freeHeight)
{
    const uint32_t align = word & kSkinVAlignMask;
    return align == kSkinVAlignBottom ? freeHeight : align == kSkinVAlignCenter ? freeHeight / 2 : 0;
}
