// LVTCRStream: the text of a TCR book, a compressed format of old hand-held readers. LVWrapTcrStream makes it.
//
// The file: the magic "!!8-Bit!!"; 256 phrases, each a length byte and as many bytes; then the text, every byte of it
// the number of a phrase. Only phrase 0 may be empty.
#pragma once

#include <array>
#include <vector>

#include "stream/decoded_stream.h"

class LVTCRStream : public LVDecodedStream {
public:
    static LVStreamRef openDecoder(const LVStreamRef& file, StreamOpenMode mode); // null unless it's a sound TCR file

    // The end itself is no place to go to.
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override;
    StreamStatus WriteData(const void*, uint32_t, uint32_t*) override { return StreamFailed; }
    StreamStatus SetSize(uint32_t) override { return StreamFailed; }

protected:
    uint32_t decodeNext(uint8_t* bytes, uint32_t room) override;
    uint32_t startBefore(uint32_t position) const override;
    void restartAt(uint32_t start) override;
    StreamStatus statusWithoutBytes() override;

private:
    static constexpr uint32_t kBlockSize = 4096; // of packed text

    explicit LVTCRStream(const LVStreamRef& file);
    bool readPhrases();
    bool indexText();
    uint32_t readBlock();
    uint32_t phraseLength(uint8_t number) const { return _phraseStarts[number + 1u] - _phraseStarts[number]; }

    const LVStreamRef _file;
    std::vector<uint8_t> _phrases; // one after the other
    std::array<uint32_t, 257> _phraseStarts = {};
    uint32_t _textStart = 0;
    uint32_t _packedSize = 0;
    std::vector<uint32_t> _blockStarts; // where each block of packed text begins in the decoded text

    std::array<uint8_t, kBlockSize> _block;
    uint32_t _blockNumber = 0; // the block to read next
    uint32_t _blockLength = 0;
    uint32_t _blockPosition = 0;
};

LVStreamRef LVWrapTcrStream(const LVStreamRef& stream); // null when it is no TCR file
