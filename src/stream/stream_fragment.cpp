/*
 * Presents a range of a base stream as a stream with its own position, which is added to the
 * range's start and sought in the base before each read.
 */
#include "stream/stream_fragment.h"

#include <algorithm>

#include "stream/seek_target.h"

LVStreamFragment::LVStreamFragment(LVStreamRef base, uint32_t start, uint32_t size)
    : _base(std::move(base)), _start(start), _size(size)
{
    _mode = OpenRead;
}

StreamStatus LVStreamFragment::ReadData(void* bytes, uint32_t count, uint32_t* countRead)
{
    reportValue(countRead, 0);
    // Seek keeps the position within the size, so the difference can't wrap. At the end this gives
    // StreamOk with no bytes.
    count = std::min(count, _size - _position);
    if (count == 0)
        return StreamOk;

    // Others read the base stream too: its position may be anywhere.
    StreamStatus status = _base->Seek(int32_t(_start + _position), SeekFromStart, nullptr);
    if (status != StreamOk)
        return status;
    uint32_t got = 0;
    status = _base->ReadData(bytes, count, &got);
    _position += got;
    reportValue(countRead, got);
    return status;
}

StreamStatus LVStreamFragment::Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition)
{
    // Keeps start plus position within 32 bits: from a start of 0xFFFFFF00 at most 255 bytes on
    // can be reached.
    const uint32_t reachable = std::min(_size, UINT32_MAX - _start);
    return seekWithin(reachable, seekTarget(offset, origin, _position, _size), _position, newPosition);
}
