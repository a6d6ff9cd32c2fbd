/*
 * Maps ranges of a stream to the stretches of the file that hold them, and reads tables through
 * that map. The extents are appended in stream order without gaps, so the end of the last one
 * tells how much of the claimed size has been found. Each request is checked against that before
 * anything is read.
 */
#include "worddoc/storage/word_stream.h"

#include <algorithm>

#include "worddoc/word_output.h"
#include "worddoc/word_reader.h"

WordStream WordStream::wholeFile(WordFile& file, uint32_t size)
{
    WordStream stream(file, size);
    stream.append(0, size);
    return stream;
}

void WordStream::append(uint32_t fileOffset, uint32_t length)
{
    const uint32_t streamOffset = locatedSize();
    // No extent reaches beyond the claimed size, so the subtraction can't wrap.
    length = std::min(length, _size - streamOffset);
    if (length == 0)
        return;
    if (!_extents.empty() && _extents.back().fileOffset + _extents.back().length == fileOffset)
        _extents.back().length += length;
    else
        _extents.push_back({fileOffset, streamOffset, length});
}

uint32_t WordStream::locatedSize() const
{
    return _extents.empty() ? 0 : _extents.back().streamOffset + _extents.back().length;
}

std::optional<std::vector<WordExtent>> WordStream::locate(uint64_t offset, uint64_t length) const
{
    const uint64_t end = offset + length;
    if (end > locatedSize()) {
        // The message is for bytes that the stream should have but has lost; a range beyond its
        // size fails without one.
        if (_damage && end <= _size)
            wordErrorMessage("%s", _damage);
        return std::nullopt;
    }

    std::vector<WordExtent> parts;
    // The first extent that ends behind the offset. With extents of 512 bytes, offset 500 and
    // length 20 give 12 bytes of the first and 8 of the second.
    auto extent = std::ranges::partition_point(
        _extents, [&](const WordExtent& candidate) { return candidate.streamOffset + candidate.length <= offset; });
    for (uint32_t next = uint32_t(offset); next < end; next += parts.back().length, ++extent) {
        const uint32_t skipped = next - extent->streamOffset;
        parts.push_back({extent->fileOffset + skipped, next, std::min(extent->length - skipped, uint32_t(end) - next)});
    }
    return parts;
}

std::optional<std::vector<uint8_t>> WordStream::readTable(uint64_t offset, uint64_t length) const
{
    const auto parts = locate(offset, length);
    if (!parts)
        return std::nullopt;

    // The range has been located by now, so a false length can't ask for more memory than the
    // stream has bytes.
    std::vector<uint8_t> table(static_cast<size_t>(length));
    for (const WordExtent& part : *parts) {
        const auto target = std::span(table).subspan(part.streamOffset - uint32_t(offset), part.length);
        if (!wordFileReadAt(target, part.fileOffset, *_file)) {
            wordErrorMessage("Read big block 0x%x not possible", part.fileOffset);
            return std::nullopt;
        }
    }
    return table;
}
