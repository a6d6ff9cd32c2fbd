// Builds the font file that a test needs, table by table. Numbers are big-endian.
#pragma once

#include <cstdint>
#include <map>
#include <string>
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

using SfntTables = std::map<std::string, std::string>; // by their tags

// What every face needs, for one of two glyphs and 1000 units an em. The caller adds a character map and the glyphs.
inline SfntTables basicTables()
{
    std::string head = numberBytes(2, {1, 0, 1, 0, 0, 0, 0x5F0F, 0x3CF5, 0, 1000});
    head.resize(54);
    std::string horizontalHeader = numberBytes(2, {1, 0, 750, -250});
    horizontalHeader.resize(34);
    horizontalHeader += numberBytes(2, {1}); // advance widths: both glyphs have the same
    std::string profile = numberBytes(4, {0x00010000}) + numberBytes(2, {2});
    profile.resize(32);
    return {{"head", head}, {"hhea", horizontalHeader}, {"hmtx", numberBytes(2, {1000, 0, 0})}, {"maxp", profile}};
}

// Makes the glyphs outlines, both of them empty.
inline void addEmptyOutlines(SfntTables& tables)
{
    tables["glyf"] = std::string(4, '\0');
    tables["loca"] = std::string(6, '\0');
}

inline std::string sfntFile(const SfntTables& tables)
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

struct CharRange {
    char32_t first;
    char32_t last;
};

// A TrueType file with one empty glyph for all the characters of the ranges.
inline std::string fontWithCharacters(const std::vector<CharRange>& ranges)
{
    const int64_t rangeCount = int64_t(ranges.size());
    std::string charMap = numberBytes(2, {0, 1, 3, 10}) + numberBytes(4, {12}) + // one map, for Unicode
                          numberBytes(2, {13, 0}) + // ranges of characters that share a glyph
                          numberBytes(4, {16 + 12 * rangeCount, 0, rangeCount});
    for (const CharRange& range : ranges)
        charMap += numberBytes(4, {range.first, range.last, 1});

    SfntTables tables = basicTables();
    tables["cmap"] = charMap;
    addEmptyOutlines(tables);
    return sfntFile(tables);
}
