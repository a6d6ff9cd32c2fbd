/*
 * Packs and unpacks single blocks with zlib and keeps one state per direction between calls.
 * zlibPack() and zlibUnpack() first have a prepare method make or reset their state, then run the
 * whole block through in one call with Z_FINISH. Packed bytes land in a buffer of the object,
 * which the next packing overwrites. After a failure the state is dropped, so the next call starts
 * with a new one.
 */
#include "dom/cache/block_packer.h"

#include <zlib.h>

#include "core/log.h"

void BlockPacker::EndDeflate::operator()(z_stream* state) const
{
    deflateEnd(state);
    delete state;
}

void BlockPacker::EndInflate::operator()(z_stream* state) const
{
    inflateEnd(state);
    delete state;
}

bool BlockPacker::prepareCompressor()
{
    if (!_compressor) {
        _compressor.reset(new z_stream{});
        // On failure the state stays in _compressor until zlibPack() drops it; otherwise the next
        // call would reset a state that was never set up.
        if (deflateInit(_compressor.get(), Z_BEST_SPEED) == Z_OK)
            return true;
        ZRLog::writeError("zlibtag: zlibPack() failed to allocate resources");
        return false;
    }
    const int result = deflateReset(_compressor.get());
    if (result != Z_OK)
        ZRLog::writeError("zlibtag: deflateReset() error: %d", result);
    return result == Z_OK;
}

bool BlockPacker::prepareDecompressor()
{
    if (!_decompressor) {
        _decompressor.reset(new z_stream{});
        if (inflateInit(_decompressor.get()) == Z_OK)
            return true;
        ZRLog::writeError("zlibtag: zlibUnpack() failed to allocate resources");
        return false;
    }
    const int result = inflateReset(_decompressor.get());
    if (result != Z_OK)
        ZRLog::writeError("zlibtag: inflateReset() error: %d", result);
    return result == Z_OK;
}

std::span<const uint8_t> BlockPacker::zlibPack(std::span<const uint8_t> data)
{
    if (prepareCompressor()) {
        z_stream& state = *_compressor;
        // The most that this much data can take when packed, so a single deflate() call can
        // finish.
        const size_t room = deflateBound(&state, uLong(data.size()));
        if (_packed.size() < room)
            _packed.resize(room);
        state.next_in = data.data();
        state.avail_in = uInt(data.size());
        state.next_out = _packed.data();
        state.avail_out = uInt(room);
        if (deflate(&state, Z_FINISH) == Z_STREAM_END)
            return {_packed.data(), size_t(state.total_out)};
    }
    releaseCompressor();
    return {};
}

bool BlockPacker::zlibUnpack(std::span<const uint8_t> packed, std::span<uint8_t> data)
{
    if (prepareDecompressor()) {
        z_stream& state = *_decompressor;
        state.next_in = packed.data();
        state.avail_in = uInt(packed.size());
        state.next_out = data.data();
        state.avail_out = uInt(data.size());
        // The end of the stream isn't enough: with room for 100 bytes, a stream of 90 ends with
        // avail_out at 10 and counts as a failure.
        if (inflate(&state, Z_FINISH) == Z_STREAM_END && state.avail_out == 0)
            return true;
    }
    _decompressor.reset();
    return false;
}

void BlockPacker::releaseCompressor()
{
    _compressor.reset();
    _packed = std::vector<uint8_t>();
}
