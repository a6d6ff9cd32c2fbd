// Any range of bytes out of a dictzip file, for the price of unpacking the chunks that hold it.
//
// It is a gzip file whose text was deflated in chunks of one length, each of which can be inflated alone. The header's
// extra field lists them; its numbers are 16-bit and little-endian:
//   "RA", the length of the rest, version, length of a chunk, count of chunks, the packed size of each.
#pragma once

#include <memory>
#include <vector>

#include "stream/stream.h"

class DictZipReader {
public:
    static bool isGzip(LVStream& file);
    static std::unique_ptr<DictZipReader> open(const LVStreamRef& file); // null for a plain or a damaged gzip file

    uint32_t size() const { return _size; } // unpacked
    [[nodiscard]] bool read(char* bytes, uint32_t offset, uint32_t length);

private:
    static constexpr size_t kNoChunk = SIZE_MAX;

    explicit DictZipReader(const LVStreamRef& file) : _file(file) {}

    bool readHeader();
    size_t chunkCount() const { return _chunkOffsets.size() - 1; }
    bool loadChunk(size_t index);

    LVStreamRef _file;
    uint16_t _chunkLength = 0;
    std::vector<uint32_t> _chunkOffsets; // and the end of the last
    uint32_t _size = 0;

    size_t _loadedIndex = kNoChunk;
    std::vector<uint8_t> _chunk;
};
