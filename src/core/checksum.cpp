#include "core/checksum.h"

#include <zlib.h>

uint32_t updateCrc32(uint32_t crc, const void* bytes, size_t length)
{
    return uint32_t(crc32_z(crc, static_cast<const Bytef*>(bytes), length));
}
