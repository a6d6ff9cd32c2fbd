// Where a Seek leads, for the streams that keep a position and a size of their own.
#pragma once

#include "stream/stream.h"

// In 64 bits, so that the caller can compare it with what the stream allows; negative for an unknown origin.
inline int64_t seekTarget(int32_t offset, SeekOrigin origin, uint32_t position, uint32_t size)
{
    switch (origin) {
    case SeekFromStart:
        return offset;
    case SeekFromCurrent:
        return int64_t(position) + offset;
    case SeekFromEnd:
        return int64_t(size) + offset;
    }
    return -1;
}

// For the streams that are never positioned beyond their end.
inline StreamStatus seekWithin(uint32_t size, int64_t target, uint32_t& position, uint32_t* newPosition)
{
    if (target < 0 || target > size)
        return StreamFailed;
    position = uint32_t(target);
    reportValue(newPosition, position);
    return StreamOk;
}
