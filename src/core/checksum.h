// CRC-32 as in ZIP and PNG files. Start from 0 and pass the result on to the next piece.
#pragma once

#include <cstddef>
#include <cstdint>

uint32_t updateCrc32(uint32_t crc, const void* bytes, size_t length);
