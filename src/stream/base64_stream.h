// LVBase64Stream: the bytes that a Base64 text stands for. It shares the text and decodes it as it is read; the size is
// known from the start.
#pragma once

#include "stream/base64_decoder.h"
#include "stream/decoded_stream.h"

class LVBase64Stream : public LVDecodedStream {
public:
    explicit LVBase64Stream(const String8& encoded);

protected:
    uint32_t decodeNext(uint8_t* bytes, uint32_t room) override;
    void restartAt(uint32_t start) override;
    StreamStatus statusWithoutBytes() override { return StreamFailed; }

private:
    const String8 _text;
    const Char8* _next; // in the text
    Base64Decoder _decoder;
};
