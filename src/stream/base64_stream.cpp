/*
 * Hands the decoder the text from where it last stopped; a restart begins at the first character
 * with a fresh decoder, whatever start is asked for.
 */
#include "stream/base64_stream.h"

namespace {

constexpr uint32_t kWindowSize = 4096;

} // namespace

LVBase64Stream::LVBase64Stream(const String8& encoded)
    : LVDecodedStream(kWindowSize), _text(encoded), _next(_text.begin())
{
    measureDecodedSize();
}

uint32_t LVBase64Stream::decodeNext(uint8_t* bytes, uint32_t room)
{
    return _decoder.decode(_next, _text.end(), bytes, room);
}

void LVBase64Stream::restartAt(uint32_t /*start*/)
{
    _next = _text.begin();
    _decoder = Base64Decoder();
}
