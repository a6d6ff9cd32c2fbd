// A bounded view of a header, a table, a page or a group of modifiers. Values are little-endian, and what lies outside
// reads as 0, so that no offset from a file can lead out of its buffer.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

class WordBytes {
public:
    WordBytes() = default;
    WordBytes(std::span<const uint8_t> bytes) : _bytes(bytes) {}
    WordBytes(const std::vector<uint8_t>& bytes) : _bytes(bytes) {}
    WordBytes(std::vector<uint8_t>&&) = delete;

    uint32_t size() const { return uint32_t(_bytes.size()); }
    bool holds(uint64_t offset, uint64_t length) const { return offset + length <= size(); }
    std::vector<uint8_t> copy() const { return {_bytes.begin(), _bytes.end()}; }

    uint8_t u8(uint64_t offset) const { return offset < size() ? _bytes[size_t(offset)] : 0; }
    uint16_t u16(uint64_t offset) const { return uint16_t(u8(offset) | u8(offset + 1) << 8); }
    uint32_t u32(uint64_t offset) const { return u16(offset) | uint32_t(u16(offset + 2)) << 16; }
    int16_t s16(uint64_t offset) const { return int16_t(u16(offset)); }
    uint32_t u32BigEndian(uint64_t offset) const { return __builtin_bswap32(u32(offset)); }

    // Cut at this view's end; empty for a negative length.
    WordBytes part(uint64_t offset, int64_t length) const
    {
        if (offset >= size() || length <= 0)
            return {};
        return _bytes.subspan(size_t(offset), size_t(std::min<uint64_t>(length, size() - offset)));
    }
    WordBytes from(uint64_t offset) const { return part(offset, size()); }

private:
    std::span<const uint8_t> _bytes;
};

// In place of a file offset or a stream offset, as the format itself writes it.
constexpr uint32_t kWordNoOffset = 0xFFFFFFFF;
