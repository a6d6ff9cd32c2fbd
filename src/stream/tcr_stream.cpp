/*
 * Decodes TCR text, in which each byte is the number of one of 256 phrases. Opening checks the
 * magic, reads the phrase table and then goes through the packed text block by block, noting where
 * the decoded text of each block begins. This order is fixed: the text starts where the table
 * ends, and its decoded size depends on the phrase lengths. With the noted starts, decoding can
 * resume at a nearby block instead of the beginning of the book.
 */
#include "stream/tcr_stream.h"

#include <algorithm>
#include <string_view>

#include "core/book_budget.h"
#include "core/log.h"
#include "stream/seek_target.h"

namespace {

constexpr std::string_view kMagic = "!!8-Bit!!";
constexpr uint32_t kMinPackedSize = 10;
constexpr uint32_t kMaxPackedSize = 128 * 1024 * 1024;
constexpr uint32_t kMaxPhraseLength = 255;
constexpr uint32_t kWindowSize = 16 * 1024;

} // namespace

LVStreamRef LVWrapTcrStream(const LVStreamRef& stream)
{
    return LVTCRStream::openDecoder(stream, OpenRead);
}

LVTCRStream::LVTCRStream(const LVStreamRef& file) : LVDecodedStream(kWindowSize), _file(file)
{
    _mode = OpenRead;
}

LVStreamRef LVTCRStream::openDecoder(const LVStreamRef& file, StreamOpenMode mode)
{
    if (!file || openModeOf(mode) != OpenRead || file->MoveTo(0) != 0)
        return nullptr;
    char magic[kMagic.size()];
    if (file->ReadFully(magic, sizeof magic) != sizeof magic || std::string_view(magic, sizeof magic) != kMagic)
        return nullptr;

    auto* decoder = new LVTCRStream(file);
    // The handle owns the decoder from here on, so it is freed when one of the steps below fails.
    const LVStreamRef stream = decoder;
    if (decoder->readPhrases() && decoder->indexText())
        return stream;
    ZRLog::writeError("TCR book %s: its phrases or its text are damaged", file->nameForLog().data());
    return nullptr;
}

bool LVTCRStream::readPhrases()
{
    for (unsigned number = 0; number < 256; ++number) {
        uint8_t length = 0;
        // Only phrase 0 may be empty.
        if (!_file->ReadU8(length) || (length == 0 && number > 0))
            return false;
        const uint32_t start = _phraseStarts[number];
        // The phrases lie end to end, each one's end being the next one's start: lengths 3 and 2
        // give the starts 0, 3 and 5.
        _phraseStarts[number + 1] = start + length;
        _phrases.resize(start + length);
        if (_file->ReadFully(_phrases.data() + start, length) != length)
            return false;
    }
    return true;
}

// Goes through the whole text once, for its decoded size and for the way back to any place of it.
bool LVTCRStream::indexText()
{
    _textStart = _file->GetPosition();
    const uint32_t fileSize = _file->GetLength();
    // The first comparison keeps the subtractions from wrapping, also when GetPosition failed and
    // gave kInvalidStreamPosition.
    if (_textStart > fileSize || fileSize - _textStart < kMinPackedSize || fileSize - _textStart > kMaxPackedSize)
        return false;
    _packedSize = fileSize - _textStart;

    uint64_t decodedSize = 0;
    for (uint32_t packed = 0; packed < _packedSize; packed += _blockLength) {
        // Noted before the block is decoded: if the first block yields 20000 bytes, the second
        // entry is 20000.
        _blockStarts.push_back(uint32_t(decodedSize));
        if (readBlock() == 0)
            return false;
        for (uint32_t i = 0; i < _blockLength; ++i)
            decodedSize += phraseLength(_block[i]);
        // Cuts the text behind this block. The smaller size ends the loop and later makes
        // readBlock stop at the same place.
        if (decodedSize > BookBudget::kBytes) // no book holds more
            _packedSize = packed + _blockLength;
    }
    setDecodedSize(uint32_t(decodedSize));
    // The pass above has used up the blocks; decoding has to begin again with the first.
    restartAt(0);
    return true;
}

// The length of the next block; 0 behind the last one, or when it can't be read as a whole.
uint32_t LVTCRStream::readBlock()
{
    const uint32_t offset = _blockNumber * kBlockSize;
    const uint32_t length = offset < _packedSize ? std::min(kBlockSize, _packedSize - offset) : 0;
    const uint32_t place = _textStart + offset;
    const bool isRead =
        length > 0 && _file->MoveTo(place) == place && _file->ReadFully(_block.data(), length) == length;
    _blockPosition = 0;
    _blockLength = isRead ? length : 0;
    // Moves on only after a complete read, so a block that failed is tried again at the next call.
    _blockNumber += isRead;
    return _blockLength;
}

uint32_t LVTCRStream::decodeNext(uint8_t* bytes, uint32_t room)
{
    static_assert(kMinRoom > kMaxPhraseLength);
    uint32_t written = 0;
    // Stops while the longest phrase would still fit, so no phrase is ever split: with room for
    // 600 bytes, the loop ends once more than 345 are written. Less room than 255 would yield
    // nothing, hence the assertion above.
    while (room - written >= kMaxPhraseLength) {
        if (_blockPosition == _blockLength && readBlock() == 0)
            break;
        const uint8_t number = _block[_blockPosition++];
        const uint32_t length = phraseLength(number);
        std::copy_n(_phrases.data() + _phraseStarts[number], length, bytes + written);
        written += length;
    }
    return written;
}

uint32_t LVTCRStream::startBefore(uint32_t position) const
{
    // The last start that is not beyond the position: with 0, 20000 and 41000, position 25000
    // gives 20000. The first entry is 0, so there is always one before the upper bound.
    return *std::prev(std::upper_bound(_blockStarts.begin(), _blockStarts.end(), position));
}

void LVTCRStream::restartAt(uint32_t start)
{
    // Expects a value that startBefore gave. Blocks made up of an empty phrase 0 share their start
    // with the next block; the first of them is taken, which adds no bytes.
    _blockNumber = uint32_t(std::lower_bound(_blockStarts.begin(), _blockStarts.end(), start) - _blockStarts.begin());
    _blockPosition = _blockLength = 0;
}

StreamStatus LVTCRStream::statusWithoutBytes()
{
    // decodeNext gives 0 both at the end and for an unreadable block; the position tells which it
    // was.
    return AtEnd() ? StreamAtEnd : StreamFailed;
}

StreamStatus LVTCRStream::Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition)
{
    // The end itself is refused: in 100 decoded bytes the last place to go is 99. A negative
    // target passes this test and is left to the base class.
    if (seekTarget(offset, origin, GetPosition(), GetLength()) >= GetLength())
        return StreamFailed;
    return LVDecodedStream::Seek(offset, origin, newPosition);
}
