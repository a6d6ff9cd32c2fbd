// Shrinks a chunk of records to about a third, many times faster than zlib could: for the chunks that a document keeps
// packed in memory or in its cache file.
//
// Records consist of 32-bit words, of which most are zero, or differ from a recent one in their lowest byte at most.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The size of a chunk is a multiple of 16.
std::vector<uint8_t> packChunk(std::span<const uint8_t> chunk);
// False unless the packed bytes give exactly a chunk of that size.
[[nodiscard]] bool unpackChunk(std::span<const uint8_t> packed, std::span<uint8_t> chunk);
// Whether so many packed bytes can give a chunk of that size: to be asked before there is room made for it.
bool canUnpackTo(size_t chunkSize, size_t packedSize);
