#include "core/checksum.h"

#include <zlib.h>

uint32_t updateCrc32(uint32_t crc, const void* bytes, size_t length)
{
    if (length == 0)
        return crc; // zlib starts anew at a null pointer, which is what an empty piece may have
    return uint32_t(crc32_z(crc, static_cast<const Bytef*>(bytes), length));
}
