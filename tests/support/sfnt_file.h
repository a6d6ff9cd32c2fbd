// Builds the font file that a test needs, table by table. Numbers are big-endian.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

inline void putNumber(std::string& bytes, int size, int64_t value)
{
    for (int shift = (size - 1) * 8; shift >= 0; shift -= 8)
        bytes += char(value >> shift & 0xFF);
}

// The numbers one after the other, `size` bytes each.
inline std::string numberBytes(int size, const std::vector<int64_t>& values)
{
    std::string bytes;
    for (int64_t value : values)
        putNumber(bytes, size, value);
    return bytes;
}

// Tables by their tags, which come in the order of the alphabet.
inline std::string sfntFile(const std::vector<std::pair<std::string, std::string>>& tables)
{
    std::string file = numberBytes(4, {0x00010000}) + numberBytes(2, {int64_t(tables.size()), 0, 0, 0});
    const size_t dataStart = 12 + 16 * tables.size();
    std::string data;
    for (const auto& [tag, bytes] : tables) {
        file += tag + numberBytes(4, {0, int64_t(dataStart + data.size()), int64_t(bytes.size())});
        data += bytes;
        data.resize((data.size() + 3) / 4 * 4);
    }
    return file + data;
}
