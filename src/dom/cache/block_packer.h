// Deflates and inflates the blocks of a cache file. zlib's states are large, so they are made on first use and kept.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

struct z_stream_s;

struct FreeBytes {
    void operator()(uint8_t* bytes) const { std::free(bytes); }
};

// Bytes that can be handed to whoever grows them with realloc.
using MallocedBytes = std::unique_ptr<uint8_t[], FreeBytes>;

class BlockPacker {
public:
    // The packed bytes, good until the next call; empty on failure.
    std::span<const uint8_t> zlibPack(std::span<const uint8_t> data);
    // False unless the packed bytes give exactly as many as `data` has room for.
    [[nodiscard]] bool zlibUnpack(std::span<const uint8_t> packed, std::span<uint8_t> data);

    void releaseCompressor();

private:
    struct EndDeflate {
        void operator()(z_stream_s* state) const;
    };
    struct EndInflate {
        void operator()(z_stream_s* state) const;
    };

    bool prepareCompressor();
    bool prepareDecompressor();

    std::unique_ptr<z_stream_s, EndDeflate> _compressor;
    std::unique_ptr<z_stream_s, EndInflate> _decompressor;
    std::vector<uint8_t> _packed;
};
