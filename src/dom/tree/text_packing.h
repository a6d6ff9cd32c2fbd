// Shrinks a chunk of texts to about half, several times faster than zlib could: for the chunks that leave
// memory while a book is opened and laid out.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

std::vector<uint8_t> packTexts(std::span<const uint8_t> chunk);
// False unless the packed bytes give exactly a chunk of that size.
[[nodiscard]] bool unpackTexts(std::span<const uint8_t> packed, std::span<uint8_t> chunk);
// Whether so many packed bytes can give a chunk of that size: to be asked before there is room made for it.
bool canUnpackTextsTo(size_t chunkSize, size_t packedSize);
