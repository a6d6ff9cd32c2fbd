/*
 * Makes memory streams out of bytes, text, other streams or files, and copies one stream into
 * another. Text and files are first brought into the form that another function here accepts.
 * Operations on a whole source begin by moving it to 0 and don't restore its former position.
 */
#include "stream/stream_tools.h"

#include <algorithm>

#include "core/text/string_convert.h"
#include "stream/memory_stream.h"
#include "stream/open_path.h"

LVStreamRef LVMemoryStreamFor(const void* bytes, uint32_t size, bool copy, StreamOpenMode mode)
{
    // A missing buffer decides first; size, copy and mode then play no part.
    if (!bytes)
        return LVMemoryStream::createEmpty();
    return copy ? LVMemoryStream::copyFromBuffer(bytes, size, mode) : LVMemoryStream::attachBuffer(bytes, size);
}

LVStreamRef LVMemoryStreamFromArray(const String8& bytes)
{
    return LVMemoryStreamFromArray(bytes.data(), uint32_t(bytes.length()));
}

LVStreamRef LVMemoryStreamFromArray(const void* bytes, uint32_t size)
{
    return LVMemoryStream::copyFromBuffer(bytes, size, OpenRead);
}

LVStreamRef LVMemoryStreamFromText(const String32& text)
{
    return LVMemoryStreamFromArray(string32ToUtf8(text));
}

LVStreamRef LVMemoryCopyOfStream(const LVStreamRef& stream)
{
    if (!stream || stream->MoveTo(0) != 0)
        return nullptr;
    return LVMemoryStream::copyFromStream(*stream);
}

LVStreamRef LVReadFileIntoMemory(const String32& path)
{
    // A null handle from opening passes through as null.
    return LVMemoryCopyOfStream(LVOpenPathStream(path, OpenRead));
}

uint32_t LVCopyStreamData(LVStream* destination, LVStream* source)
{
    if (!destination || !source || source->MoveTo(0) != 0)
        return 0;
    uint8_t piece[16384];
    uint32_t remaining = source->GetLength();
    uint32_t total = 0;
    while (remaining > 0) {
        // 40000 bytes go in pieces of 16384, 16384 and 7232. A source that ends before its stated
        // length gives a count of 0, which ends the loop.
        const uint32_t count = source->ReadFully(piece, std::min(remaining, uint32_t(sizeof piece)));
        const uint32_t written = destination->WriteFully(piece, count);
        // A piece written only in part still counts, so a failed copy can return more than 0.
        total += written;
        remaining -= count;
        if (count == 0 || written < count)
            break;
    }
    return total;
}
