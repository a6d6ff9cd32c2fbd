/*
 * Gives out unpacked byte ranges of a gzip file that was deflated in chunks. open() turns the
 * header's list of packed sizes into file offsets, then inflates the last chunk to learn the whole
 * size. read() maps a range onto chunks and has loadChunk() inflate them one at a time. One
 * unpacked chunk is kept, so a read that stays within it needs no inflating.
 */
#include "app/dictionary/dictzip_reader.h"

#include <cstring>

#include "core/log.h"
#include "stream/stream_tools.h"
#include "stream/zip/inflater.h"

namespace {

constexpr uint16_t kGzipMagic = 0x8B1F;
constexpr uint8_t kDeflate = 8;
constexpr uint32_t kExtraLengthOffset = 10;
constexpr uint32_t kExtraOffset = 12;
constexpr uint32_t kChunkLengthOffset = 18;

enum GzipFlag : uint8_t { kHasHeaderCrc = 2, kHasExtra = 4, kHasName = 8, kHasComment = 16 };

bool moveTo(LVStream& file, uint32_t position)
{
    return file.MoveTo(position) == position;
}

bool skipText(LVStream& file)
{
    int byte = 0;
    while ((byte = file.GetByte()) > 0) {
    }
    return byte == 0;
}

// The low half of the CRC-32 of all that stands before it.
bool checkHeaderCrc(LVStream& file)
{
    // The stream must stand just behind the bytes that the sum covers. Reading them again from the
    // start leads back to the same place, where the stored value is, and reading that leaves the
    // stream at what follows.
    const uint32_t length = file.GetPosition();
    uLong crc = 0;
    file.MoveTo(0);
    uint8_t byte = 0;
    for (uint32_t i = 0; i < length && file.ReadU8(byte); ++i)
        crc = crc32(crc, &byte, 1);
    uint16_t stored = 0;
    return file.ReadU16(stored) && stored == uint16_t(crc);
}

bool skipRestOfHeader(LVStream& file, uint8_t flags)
{
    uint16_t extraLength = 0;
    return moveTo(file, kExtraLengthOffset) && file.ReadU16(extraLength) && moveTo(file, kExtraOffset + extraLength) &&
           (!(flags & kHasName) || skipText(file)) && (!(flags & kHasComment) || skipText(file)) &&
           (!(flags & kHasHeaderCrc) || checkHeaderCrc(file));
}

} // namespace

bool DictZipReader::isGzip(LVStream& file)
{
    uint16_t magic = 0;
    return moveTo(file, 0) && file.ReadU16(magic) && magic == kGzipMagic;
}

std::unique_ptr<DictZipReader> DictZipReader::open(const LVStreamRef& file)
{
    std::unique_ptr<DictZipReader> reader(new DictZipReader(file));
    // Only the last chunk tells how long it is.
    if (!reader->readHeader() || !reader->loadChunk(reader->chunkCount() - 1))
        return nullptr;
    reader->_size = uint32_t((reader->chunkCount() - 1) * reader->_chunkLength + reader->_chunk.size());
    return reader;
}

bool DictZipReader::readHeader()
{
    LVStream& file = *_file;
    uint8_t method = 0;
    uint8_t flags = 0;
    // isGzip() leaves the stream behind the two magic bytes, so the method and the flags are the
    // next two.
    if (!isGzip(file) || !file.ReadU8(method) || method != kDeflate || !file.ReadU8(flags) || !(flags & kHasExtra) ||
        !skipRestOfHeader(file, flags))
        return false;

    uint64_t offset = file.GetPosition();
    uint16_t count = 0;
    if (!moveTo(file, kChunkLengthOffset) || !file.ReadU16(_chunkLength) || !file.ReadU16(count))
        return false;
    _chunkOffsets = {uint32_t(offset)};
    // With packed data from 100 and sizes of 40 and 30, the offsets become 100, 140 and 170. The
    // sum has 64 bits, so that it cannot wrap before it is compared with the file's length.
    for (uint16_t packedSize = 0; chunkCount() < count && file.ReadU16(packedSize);)
        _chunkOffsets.push_back(uint32_t(offset += packedSize));
    return _chunkLength > 0 && count > 0 && chunkCount() == count && offset <= file.GetLength();
}

bool DictZipReader::loadChunk(size_t index)
{
    if (index == _loadedIndex)
        return true;
    // Forgotten first, or a failure below would leave the index of a chunk whose bytes are already
    // overwritten.
    _loadedIndex = kNoChunk;

    std::vector<uint8_t> packed(_chunkOffsets[index + 1] - _chunkOffsets[index]);
    const uint32_t packedSize = uint32_t(packed.size());
    if (packed.empty() || !moveTo(*_file, _chunkOffsets[index]) ||
        _file->ReadFully(packed.data(), packedSize) != packedSize) {
        ZRLog::writeError("%s: error reading packed data", _file->nameForLog().data());
        return false;
    }

    Inflater inflater(LVMemoryStreamFor(packed.data(), packedSize, false, OpenRead));
    _chunk.resize(_chunkLength + 1u); // room to see that it is too long
    _chunk.resize(inflater.inflate(_chunk.data(), uint32_t(_chunk.size())));
    const bool isLast = index + 1 == chunkCount();
    // read() finds a chunk by division, so those before the last must have the full length.
    if (inflater.packedBytesUsed() != packedSize ||
        (isLast ? _chunk.size() > _chunkLength : _chunk.size() != _chunkLength)) {
        ZRLog::writeError("%s: chunk %d is damaged", _file->nameForLog().data(), int(index));
        return false;
    }
    _loadedIndex = index;
    return true;
}

bool DictZipReader::read(char* bytes, uint32_t offset, uint32_t length)
{
    if (uint64_t(offset) + length > _size)
        return false;
    // With chunks of 1000 bytes, 300 bytes from 1900 are 100 from chunk 1 and 200 from chunk 2.
    // After a failure the bytes copied so far stay in the caller's buffer.
    while (length > 0) {
        const uint32_t skip = offset % _chunkLength;
        if (!loadChunk(offset / _chunkLength) || skip >= _chunk.size())
            return false;
        const uint32_t count = std::min(length, uint32_t(_chunk.size()) - skip);
        memcpy(bytes, _chunk.data() + skip, count);
        bytes += count;
        offset += count;
        length -= count;
    }
    return true;
}
