/*
 * Both readers fetch the fixed part of a record in one piece and pick fields by their offset in
 * it, skipping those that nobody uses. The name and whatever else of variable length follows are
 * left to the caller. On failure the fields keep their earlier values.
 */
#include "stream/zip/zip_headers.h"

#include "core/pack_buffer.h"

bool ZipLocalHeader::read(LVStream& archive, uint32_t offset)
{
    uint8_t bytes[kSize];
    if (archive.MoveTo(offset) != offset || archive.ReadFully(bytes, kSize) != kSize)
        return false;
    PackBuffer fields(bytes, kSize);
    fields.getUInt32(signature);
    fields.moveTo(6);
    fields.getUInt16(flags).getUInt16(method);
    // Skips the time and date at 10 to 13.
    fields.moveTo(14);
    fields.getUInt32(crc).getUInt32(packedSize).getUInt32(size).getUInt16(nameLength).getUInt16(extraLength);
    return true;
}

bool ZipDirectoryHeader::read(LVStream& archive, uint32_t offset)
{
    uint8_t bytes[kSize];
    if (archive.MoveTo(offset) != offset || archive.ReadFully(bytes, kSize) != kSize)
        return false;
    PackBuffer fields(bytes, kSize);
    fields.moveTo(5);
    fields.getUInt8(hostSystem);
    fields.moveTo(8);
    fields.getUInt16(flags).getUInt16(method);
    fields.moveTo(20);
    fields.getUInt32(packedSize).getUInt32(size);
    fields.getUInt16(nameLength).getUInt16(extraLength).getUInt16(commentLength);
    // The fields before end at 34; the two read here fill 38 to 45, the end of the record.
    fields.moveTo(38);
    fields.getUInt32(attributes).getUInt32(localHeaderOffset);
    return true;
}
