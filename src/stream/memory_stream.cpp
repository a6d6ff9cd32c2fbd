/*
 * Keeps a stream's bytes in memory, either in a block of its own that can grow or in a caller's
 * buffer. Reading goes through _bytes in both cases, writing through _owned, which is null for an
 * attached buffer; such a stream is OpenRead, and WriteData and SetSize refuse that mode before
 * they touch _owned. Both call reserve before they write, since it may move the block and sets
 * _bytes anew.
 */
#include "stream/memory_stream.h"

#include <algorithm>
#include <cstring>

#include "core/fatal_error.h"
#include "stream/seek_target.h"

namespace {

constexpr uint32_t kFirstCapacity = 4096;
constexpr uint32_t kGrowthSlack = 2048;
constexpr uint64_t kMaxSize = INT32_MAX; // what Seek can reach

} // namespace

LVMemoryStream::LVMemoryStream(Block block, uint32_t size, uint32_t capacity, StreamOpenMode mode)
    : _owned(std::move(block)), _bytes(_owned.get()), _size(size), _capacity(capacity)
{
    _mode = openModeOf(mode);
}

LVMemoryStream::Block LVMemoryStream::allocate(uint32_t size)
{
    // malloc(0) may return null, which callers would take for a failure; asking for at least one
    // byte avoids that.
    return Block(static_cast<uint8_t*>(std::malloc(std::max(size, 1u))));
}

LVStreamRef LVMemoryStream::createEmpty()
{
    Block block = allocate(kFirstCapacity);
    return block ? new LVMemoryStream(std::move(block), 0, kFirstCapacity, OpenReadWrite) : nullptr;
}

LVStreamRef LVMemoryStream::copyFromStream(LVStream& source)
{
    const uint32_t length = source.GetLength();
    if (length == 0 || length > kMaxCopiedStream)
        return nullptr;
    Block block = allocate(length);
    if (!block || source.ReadFully(block.get(), length) != length)
        return nullptr;
    return new LVMemoryStream(std::move(block), length, length, OpenRead);
}

LVStreamRef LVMemoryStream::copyFromBuffer(const void* bytes, uint32_t length, StreamOpenMode mode)
{
    Block block = length <= kMaxSize ? allocate(length) : nullptr;
    if (!block)
        return nullptr;
    if (length > 0)
        std::memcpy(block.get(), bytes, length);
    auto* stream = new LVMemoryStream(std::move(block), length, length, mode);
    if (stream->GetOpenMode() == OpenAppend)
        stream->_position = length;
    return stream;
}

LVStreamRef LVMemoryStream::attachBuffer(const void* bytes, uint32_t length)
{
    if (!bytes || length > kMaxSize)
        return nullptr;
    auto* stream = new LVMemoryStream(nullptr, length, length, OpenRead);
    // Only the pointer is kept: the caller's buffer must outlive the stream, which doesn't free
    // it.
    stream->_bytes = static_cast<const uint8_t*>(bytes);
    return stream;
}

StreamStatus LVMemoryStream::ReadData(void* bytes, uint32_t count, uint32_t* countRead)
{
    reportValue(countRead, 0);
    if (_mode == OpenWrite || _mode == OpenAppend)
        return StreamFailed;
    // Relies on _position never passing _size, or the difference would wrap; SetSize pulls it back
    // for that. At the end the read succeeds with 0 bytes.
    count = std::min(count, _size - _position);
    if (count > 0)
        std::memcpy(bytes, _bytes + _position, count);
    _position += count;
    reportValue(countRead, count);
    return StreamOk;
}

StreamStatus LVMemoryStream::WriteData(const void* bytes, uint32_t count, uint32_t* countWritten)
{
    reportValue(countWritten, 0);
    if (!bytes || _mode == OpenRead || !reserve(uint64_t(_position) + count))
        return StreamFailed;
    std::memcpy(_owned.get() + _position, bytes, count);
    _position += count;
    _size = std::max(_size, _position);
    reportValue(countWritten, count);
    return StreamOk;
}

StreamStatus LVMemoryStream::Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition)
{
    const bool isKnownOrigin = origin >= SeekFromStart && origin <= SeekFromEnd;
    const int64_t target = isKnownOrigin ? seekTarget(offset, origin, _position, _size) : 0;
    return seekWithin(_size, target, _position, newPosition);
}

StreamStatus LVMemoryStream::SetSize(uint32_t size)
{
    if (_mode == OpenRead || !reserve(size))
        return StreamFailed;
    // Bytes past the old size may be leftovers: after shrinking from 100 to 40 and growing to 100
    // again, 40 to 99 must read as zeros.
    if (size > _size)
        std::memset(_owned.get() + _size, 0, size - _size);
    _size = size;
    _position = std::min(_position, _size);
    return StreamOk;
}

StreamStatus LVMemoryStream::SetOpenMode(StreamOpenMode mode)
{
    if (mode == _mode)
        return StreamOk;
    // The one change allowed is from writing to reading, and it starts again at the first byte.
    if (_mode != OpenWrite || mode != OpenRead)
        return StreamFailed;
    _mode = OpenRead;
    _position = 0;
    return StreamOk;
}

// Grows to twice what is needed, so that writing piece by piece copies little.
bool LVMemoryStream::reserve(uint64_t size)
{
    if (size <= _capacity)
        return true;
    if (size > kMaxSize)
        return false;
    // For 5000 bytes over a capacity of 4096 this gives (5000 + 2048) * 2 = 14096; near the limit
    // it stays at 2147483647.
    const uint64_t capacity = std::min((size + kGrowthSlack) * 2, kMaxSize);
    // release comes first so that reset doesn't free a block the reallocation has already taken
    // over.
    _owned.reset(static_cast<uint8_t*>(reallocateOrFail(_owned.release(), size_t(capacity))));
    _bytes = _owned.get();
    _capacity = _bytes ? uint32_t(capacity) : 0;
    return _bytes;
}
