/*
 * Turns the items and the header of a cache file into bytes through a PackBuffer and back, field
 * by field in one fixed order. Writing and reading must name the same fields in the same order,
 * since nothing in the bytes tells them apart. Reading fills a record with whatever comes;
 * validate, called afterwards, decides whether it may be used.
 */
#include "dom/cache/cache_format.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include <xxhash.h>

#include "core/log.h"
#include "core/pack_buffer.h"

namespace {

using Magic = std::array<char, 40>;

// By the number of the compression.
constexpr Magic kMagics[] = {
    {"Lorivanter 3 Cache File v3.12.85: c0m0\n"},
    {"Lorivanter 3 Cache File v3.12.85: c0m1\n"},
    {"Lorivanter 3 Cache File v3.12.85: c0mS\n"},
};

// The low half goes first: 0x0000000100000002 is stored as 2, then 1.
void putUInt64(PackBuffer& buffer, uint64_t value)
{
    buffer.putUInt32(uint32_t(value)).putUInt32(uint32_t(value >> 32));
}

uint64_t getUInt64(PackBuffer& buffer)
{
    uint32_t low = 0, high = 0;
    buffer.getUInt32(low).getUInt32(high);
    return uint64_t(high) << 32 | low;
}

} // namespace

uint64_t hashCacheBytes(std::span<const uint8_t> bytes)
{
    return XXH32(bytes.data(), bytes.size(), 0);
}

// 4 + 2 + 2 + 4 bytes, three numbers of 4, two hashes of 8 and two more numbers of 4 make the 48
// of kStoredSize.
void CacheFileItem::serialize(PackBuffer& buffer) const
{
    buffer.putUInt32(magic).putUInt16(uint16_t(type)).putUInt16(index).putUInt32(sequence);
    buffer.putUInt32(position).putUInt32(blockSize).putUInt32(dataSize);
    putUInt64(buffer, dataHash);
    putUInt64(buffer, packedHash);
    buffer.putUInt32(unpackedSize).putUInt32(0);
}

void CacheFileItem::deserialize(PackBuffer& buffer)
{
    uint16_t typeNumber = 0;
    uint32_t padding = 0;
    buffer.getUInt32(magic).getUInt16(typeNumber).getUInt16(index).getUInt32(sequence);
    type = CacheBlockType(typeNumber);
    buffer.getUInt32(position).getUInt32(blockSize).getUInt32(dataSize);
    dataHash = getUInt64(buffer);
    packedHash = getUInt64(buffer);
    buffer.getUInt32(unpackedSize).getUInt32(padding);
}

bool CacheFileItem::validate(uint32_t fileLength) const
{
    if (magic != kMagic) {
        ZRLog::writeError("CacheFileItem::validate: block magic doesn't match");
        return false;
    }
    // The sum is made in 64 bits: position 0xFFFFFC00 with 0x800 bytes would wrap to 0x400 in 32
    // bits and pass. Just the stored bytes are measured against the file here, as the padding of
    // the last block may be missing.
    if (dataSize > blockSize || position < kCacheBlockUnit || uint64_t(position) + dataSize > fileLength) {
        ZRLog::writeError("CacheFileItem::validate: invalid block size or position");
        return false;
    }
    return true;
}

void CacheFileHeader::serialize(PackBuffer& buffer) const
{
    for (const char unit : kMagics[size_t(compression)])
        buffer.putChar8(unit);
    buffer.putUInt32(dirty).putUInt32(domVersion).putUInt32(fileSize).putUInt32(0);
    indexItem.serialize(buffer);
}

void CacheFileHeader::deserialize(PackBuffer& buffer)
{
    Magic magic{};
    for (char& unit : magic)
        buffer.getUInt8(reinterpret_cast<uint8_t&>(unit));
    // The place of the text in kMagics is the number of the compression. An unknown text gives
    // None as well, so hasKnownMagic must be asked first.
    const Magic* known = std::find(std::begin(kMagics), std::end(kMagics), magic);
    hasKnownMagic = known != std::end(kMagics);
    compression = hasKnownMagic ? CacheCompression(known - kMagics) : CacheCompression::None;

    uint32_t padding = 0;
    buffer.getUInt32(dirty).getUInt32(domVersion).getUInt32(fileSize).getUInt32(padding);
    indexItem.deserialize(buffer);
}

bool CacheFileHeader::validate(uint32_t expectedDomVersion) const
{
    if (!hasKnownMagic) {
        ZRLog::writeError("CacheFileHeader::validate: magic doesn't match");
        return false;
    }
    if (dirty) {
        ZRLog::writeError("CacheFileHeader::validate: dirty flag is set");
        puts("ZRE: ignoring cache file (marked as dirty)");
        return false;
    }
    if (domVersion != expectedDomVersion) {
        ZRLog::writeError("CacheFileHeader::validate: DOM version mismatch");
        puts("ZRE: ignoring cache file (dom version mismatch)");
        return false;
    }
    return true;
}
