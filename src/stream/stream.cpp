/*
 * Builds the shared conveniences of streams on the few operations that each concrete stream
 * supplies: complete reads and writes, little-endian numbers, check sums and windows. They all
 * work through the stream's single position; measuring the length and computing the check sum put
 * it back afterwards, while opening or committing a window leaves it moved. Named streams add a
 * remembered check sum and a count of unflushed bytes. The default window copies a range out of
 * the stream and, if writable, copies it back once.
 */
#include "stream/stream.h"

#include <algorithm>
#include <new>

#include "core/checksum.h"
#include "core/paths.h"
#include "core/text/string_convert.h"

// -- LVStream ---------------------------------------------------------------------------------------------------------

String8 LVStorageObject::nameForLog() const
{
    return GetObjectName() ? string32ToUtf8(GetObjectName()) : String8("(unnamed)");
}

uint32_t LVStream::ReadFully(void* bytes, uint32_t count)
{
    auto* next = static_cast<uint8_t*>(bytes);
    uint32_t total = 0;
    while (total < count) {
        uint32_t got = 0;
        const StreamStatus status = ReadData(next + total, count - total, &got);
        // Bytes that came together with an error still count. The limit keeps the total within the
        // buffer even if a stream reports more than it was asked for.
        total += std::min(got, count - total);
        if (status != StreamOk || got == 0)
            break;
    }
    return total;
}

uint32_t LVStream::WriteFully(const void* bytes, uint32_t count)
{
    const auto* next = static_cast<const uint8_t*>(bytes);
    uint32_t total = 0;
    while (total < count) {
        uint32_t written = 0;
        const StreamStatus status = WriteData(next + total, count - total, &written);
        // Stricter than reading: a count that comes with an error, or one larger than the request,
        // is not added.
        if (status != StreamOk || written == 0 || written > count - total)
            break;
        total += written;
    }
    return total;
}

uint32_t LVStream::MoveTo(uint32_t position)
{
    uint32_t reached = 0;
    // Gives the place the stream reports, so callers compare it with the one they asked for.
    return Seek(int32_t(position), SeekFromStart, &reached) == StreamOk ? reached : kInvalidStreamPosition;
}

uint32_t LVStream::GetPosition()
{
    uint32_t position = 0;
    return Seek(0, SeekFromCurrent, &position) == StreamOk ? position : kInvalidStreamPosition;
}

StreamStatus LVStream::QuerySize(uint32_t* size)
{
    if (!size)
        return StreamFailed;
    *size = GetLength();
    return StreamOk;
}

uint32_t LVStream::GetLength()
{
    // Measures by going to the end and back. If the end can't be reached the result is 0, the same
    // as for an empty stream.
    const uint32_t position = GetPosition();
    uint32_t size = 0;
    Seek(0, SeekFromEnd, &size);
    MoveTo(position);
    return size;
}

bool LVStream::ReadU8(uint8_t& value)
{
    return ReadFully(&value, 1) == 1;
}

bool LVStream::ReadU16(uint16_t& value)
{
    uint8_t bytes[2];
    if (ReadFully(bytes, 2) != 2)
        return false;
    // The low byte comes first: 0x34, 0x12 gives 0x1234.
    value = uint16_t(bytes[0] | bytes[1] << 8);
    return true;
}

bool LVStream::ReadU32(uint32_t& value)
{
    uint8_t bytes[4];
    if (ReadFully(bytes, 4) != 4)
        return false;
    // Each byte is widened before the shift, because a high byte of 0x80 or more shifted by 24
    // would not fit a signed int.
    value = uint32_t(bytes[0]) | uint32_t(bytes[1]) << 8 | uint32_t(bytes[2]) << 16 | uint32_t(bytes[3]) << 24;
    return true;
}

int LVStream::GetByte()
{
    uint8_t value = 0;
    return ReadU8(value) ? value : -1;
}

StreamStatus LVStream::ComputeCrc32(uint32_t* crc)
{
    *crc = 0;
    const StreamOpenMode mode = GetOpenMode();
    if (mode != OpenRead && mode != OpenAppend)
        return StreamNotImplemented;

    const uint32_t position = GetPosition();
    uint32_t remaining = GetLength();
    if (MoveTo(0) != 0)
        return StreamFailed;

    uint8_t chunk[16384];
    while (remaining > 0) {
        const uint32_t count = std::min(remaining, uint32_t(sizeof chunk));
        // A short read leaves `remaining` above 0, which becomes the failure below, after the
        // position has been put back.
        if (ReadFully(chunk, count) != count)
            break;
        *crc = updateCrc32(*crc, chunk, count);
        remaining -= count;
    }
    MoveTo(position);
    return remaining == 0 ? StreamOk : StreamFailed;
}

LVStreamBufferRef LVStream::AcquireReadBuffer(uint32_t position, uint32_t length)
{
    return LVDefStreamBuffer::create(this, position, length, true);
}

LVStreamBufferRef LVStream::AcquireWriteBuffer(uint32_t position, uint32_t length)
{
    return LVDefStreamBuffer::create(this, position, length, false);
}

// -- NameParts --------------------------------------------------------------------------------------------------------

void NameParts::set(const Char32* name)
{
    _name = String32(name);
    // Starting at the last character but one keeps a closing delimiter in the file name: "a/b/"
    // splits into "a/" and "b/". Without a delimiter `split` ends at -1, the path is empty and the
    // file name is the whole name.
    int split = _name.length() - 2;
    while (split >= 0 && !isPathDelimiter(_name[split]))
        --split;
    _path = String32(_name.data(), split + 1);
    _fileName = String32(_name.data() + split + 1);
}

// -- LVNamedStream ----------------------------------------------------------------------------------------------------

const Char32* LVNamedStream::GetObjectName() const
{
    return _name.name().isEmpty() ? nullptr : _name.name().data();
}

StreamStatus LVNamedStream::ComputeCrc32(uint32_t* crc)
{
    // A failure is remembered and not tried again. A sum that really is 0 looks unknown and is
    // computed anew at each call.
    if (_crc == 0 && !_crcFailed && LVStream::ComputeCrc32(&_crc) != StreamOk) {
        // The failed run may have left the sum of the first chunks here.
        _crc = 0;
        _crcFailed = true;
    }
    *crc = _crc;
    return _crcFailed ? StreamFailed : StreamOk;
}

StreamStatus LVNamedStream::NoteBytesWritten(uint32_t count)
{
    _bytesSinceFlush += count;
    // Flushes only when the threshold is exceeded: with 100, writes of 60 and 40 bytes wait, and
    // the next byte flushes. The count starts again even if that flush fails.
    if (_autoFlushThreshold == 0 || _bytesSinceFlush <= _autoFlushThreshold)
        return StreamOk;
    _bytesSinceFlush = 0;
    return FlushData(true);
}

// -- LVDefStreamBuffer ------------------------------------------------------------------------------------------------

LVStreamBufferRef LVDefStreamBuffer::create(LVStream* stream, uint32_t position, uint32_t length, bool forReading)
{
    const StreamOpenMode mode = stream->GetOpenMode();
    // A reading window needs a stream opened just for reading, a writing window any other open
    // mode. A stream opened for appending therefore gives no reading window, but its writing
    // window can be read as well.
    if (mode == OpenNone || mode == OpenClosed || forReading != (mode == OpenRead))
        return nullptr;
    uint32_t size = 0;
    // Added in 64 bits: 0xFFFFFFF0 + 0x20 would wrap to 0x10 and pass as a small range.
    if (stream->QuerySize(&size) != StreamOk || uint64_t(position) + length > size)
        return nullptr;

    std::unique_ptr<uint8_t[]> bytes(new (std::nothrow) uint8_t[length]);
    // Writing windows are filled too, because Commit writes the whole range back, including bytes
    // the caller never touched.
    if (!bytes || stream->MoveTo(position) != position || stream->ReadFully(bytes.get(), length) != length)
        return nullptr;

    auto* buffer = new LVDefStreamBuffer;
    // This handle keeps the stream alive until the window is committed.
    buffer->_stream = stream;
    buffer->_bytes = std::move(bytes);
    buffer->_position = position;
    buffer->_length = length;
    buffer->_readOnly = forReading;
    buffer->_writeOnly = mode == OpenWrite;
    return buffer;
}

bool LVDefStreamBuffer::Commit()
{
    const bool committed =
        !_bytes || _readOnly ||
        (_stream->MoveTo(_position) == _position && _stream->WriteFully(_bytes.get(), _length) == _length);
    // Let go even when writing failed, so a window writes at most once. A second Commit, such as
    // the destructor's, finds no bytes and reports success; pointers obtained from the window are
    // no longer valid after the first.
    _bytes.reset();
    _stream.clear();
    _position = _length = 0;
    return committed;
}
