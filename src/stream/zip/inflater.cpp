/*
 * Feeds raw deflate data from a stream to zlib through a fixed input buffer and gives the unpacked
 * bytes to the caller. _result keeps zlib's last answer and steers the rest: once it is anything
 * but Z_OK, inflate() gives nothing more until restart() has put both zlib and the stream back to
 * the start.
 */
#include "stream/zip/inflater.h"

Inflater::Inflater(LVStreamRef packed) : _packed(std::move(packed))
{
    inflateInit2(&_state, -MAX_WBITS);
    restart(); // tells whether that worked
}

void Inflater::restart()
{
    // Drops input buffered before the rewind, which would otherwise be taken for the first bytes.
    _state.avail_in = 0;
    _result = inflateReset(&_state);
    _hasReadError = _packed->MoveTo(0) != 0;
}

uint32_t Inflater::inflate(uint8_t* bytes, uint32_t room)
{
    _state.next_out = bytes;
    _state.avail_out = room;
    while (_result == Z_OK && _state.avail_out > 0) {
        if (_state.avail_in == 0)
            readPacked();
        // Without input it may still have bytes to give; when it has none it doesn't say Z_OK.
        _result = ::inflate(&_state, Z_NO_FLUSH);
    }
    return room - _state.avail_out;
}

const char* Inflater::whyEnded() const
{
    if (_hasReadError)
        return "the archive can't be read";
    if (_result == Z_STREAM_END || _result == Z_BUF_ERROR)
        return "the packed data end early";
    return _state.msg ? _state.msg : zError(_result);
}

void Inflater::readPacked()
{
    uint32_t count = 0;
    if (_packed->ReadData(_input.data(), uint32_t(_input.size()), &count) != StreamOk)
        _hasReadError = true;
    _state.next_in = _input.data();
    _state.avail_in = count;
}
