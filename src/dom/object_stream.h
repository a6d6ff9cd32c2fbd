// LVBase64NodeStream: the bytes that the Base64 text of an element stands for: the pictures of a FictionBook.
// It decodes while it is read, one text node at a time, and must not outlive the document.
#pragma once

#include <string_view>
#include <vector>

#include "stream/base64_decoder.h"
#include "stream/decoded_stream.h"

class ldomNode;

// The names of blobs begin with this: "@blob#cover".
constexpr const Char32* kBlobNamePrefix = U"@blob#";

// The picture that a "data:" URL holds in Base64; empty for any other, and where characters are written as "%2B".
std::vector<uint8_t> pictureBytesOfUrl(std::u32string_view url);

class LVBase64NodeStream : public LVDecodedStream {
public:
    explicit LVBase64NodeStream(ldomNode* element);

protected:
    uint32_t decodeNext(uint8_t* bytes, uint32_t room) override;
    void restartAt(uint32_t start) override;
    StreamStatus statusWithoutBytes() override { return StreamFailed; }

private:
    std::vector<ldomNode*> _textNodes;
    size_t _nodeNumber = 0; // where decoding goes on: in which of them, and at which byte
    size_t _offset = 0;
    Base64Decoder _decoder;
};
