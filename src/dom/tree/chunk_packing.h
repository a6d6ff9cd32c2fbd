// Shrinks a chunk of records to about a third, many times faster than zlib could. Only for memory: nothing packed so is
// ever written to a file, so unpacking trusts its input.
//
// Records consist of 32-bit words, of which most are zero, or differ from a recent one in their lowest byte at most.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The size of a chunk is a multiple of 16.
std::vector<uint8_t> packChunk(std::span<const uint8_t> chunk);
void unpackChunk(std::span<const uint8_t> packed, std::span<uint8_t> chunk);
