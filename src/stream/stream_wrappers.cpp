// The functions of stream_tools.h that put a cache in front of a stream or open a file as a mapping.
#include <algorithm>

#include "core/text/string_convert.h"
#include "stream/block_write_stream.h"
#include "stream/cached_stream.h"
#include "stream/mapped_file_stream.h"
#include "stream/stream_tools.h"

LVStreamRef LVWrapCachedStream(const LVStreamRef& stream, int bufferSize)
{
    constexpr int kMinBufferSize = 512;
    // Too small a size, negative ones included, means no cache: the caller gets the same stream
    // back and can use the result either way. A null handle stays null.
    if (!stream || bufferSize < kMinBufferSize)
        return stream;
    return new LVCachedStream(stream, uint32_t(bufferSize));
}

LVStreamRef LVWrapBlockWriteCache(const LVStreamRef& stream, int blockSize, int blockCount)
{
    // A stream opened for reading has no writes to gather, so it is returned as it is.
    if (!stream || stream->GetOpenMode() == OpenRead)
        return stream;
    // Limited before the conversion, which would turn -1 into 4294967295.
    return new LVBlockWriteStream(stream, uint32_t(std::max(blockSize, 0)), uint32_t(std::max(blockCount, 0)));
}

LVStreamRef LVOpenMappedFileStream(const String32& path, StreamOpenMode mode, uint32_t minimumSize)
{
    return LVFileMappedStream::openMapped(path, mode, minimumSize);
}

LVStreamRef LVOpenMappedFileStreamUtf8(const String8& path, StreamOpenMode mode, uint32_t minimumSize)
{
    return LVOpenMappedFileStream(utf8ToString32(path.data()), mode, minimumSize);
}
