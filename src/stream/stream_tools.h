// Memory streams, and copying between streams.
// A null handle or a zero count tells of failure.
#pragma once

#include "stream/stream.h"

// -- memory -----------------------------------------------------------------------------------------------------------

// Without a buffer: an empty stream to write into. With `copy`: a stream on a copy of the bytes. Otherwise it reads the
// caller's bytes, which must outlive it.
LVStreamRef LVMemoryStreamFor(const void* bytes, uint32_t size, bool copy, StreamOpenMode mode);
LVStreamRef LVMemoryStreamFromArray(const String8& bytes);
LVStreamRef LVMemoryStreamFromArray(const void* bytes, uint32_t size);
LVStreamRef LVMemoryStreamFromText(const String32& text); // its UTF-8 form

// The whole stream, or file, in memory; from 1 byte to 2 MiB.
LVStreamRef LVMemoryCopyOfStream(const LVStreamRef& stream);
LVStreamRef LVReadFileIntoMemory(const String32& path);

// -- copying ----------------------------------------------------------------------------------------------------------

// Copies the whole source; complete when the number of bytes written equals the source's length.
uint32_t LVCopyStreamData(LVStream* destination, LVStream* source);
inline uint32_t LVCopyStreamData(const LVStreamRef& destination, const LVStreamRef& source)
{
    return LVCopyStreamData(destination.get(), source.get());
}
