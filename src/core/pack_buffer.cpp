/*
 * Writes and reads binary records through one cursor over a block of bytes that is either owned or
 * lent by the caller. The put and get methods ask ensureRoom() before they touch the bytes; it
 * grows the storage or sets the error flag, and once that is set it refuses everything. The cursor
 * also marks the end of what was written: copyTo(), append() and contentsCrc() take the bytes
 * before it, so it must stand at the end of the content when they are called. To read back what
 * was written, the cursor has to be moved to the start first.
 */
#include "core/pack_buffer.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "core/checksum.h"
#include "core/fatal_error.h"
#include "core/text/string_convert.h"

namespace {

constexpr int kFirstGrowth = 16384;
constexpr uint16_t kLongText = 0xFFFF; // in the place of a length that follows in 32 bits

} // namespace

PackBuffer::PackBuffer(int size, bool growable) : _data(nullptr), _ownsData(true), _growable(growable), _size(size)
{
    // A size of 0 leaves the pointer null until the first growth.
    if (size > 0) {
        _data = static_cast<uint8_t*>(reallocateOrFail(nullptr, size_t(size)));
        memset(_data, 0, size_t(size));
    }
}

PackBuffer::PackBuffer(void* bytes, int size)
    : _data(static_cast<uint8_t*>(bytes)), _ownsData(false), _growable(false), _size(size)
{
}

PackBuffer::~PackBuffer()
{
    if (_ownsData)
        free(_data);
}

void PackBuffer::reset()
{
    // The bytes and the storage stay, so the buffer can be read again or overwritten.
    _position = 0;
    _error = false;
}

void PackBuffer::adopt(uint8_t* mallocedBytes, int size)
{
    // Lent bytes belong to the caller and are not freed here.
    if (_ownsData)
        free(_data);
    _data = mallocedBytes;
    _size = size;
    _ownsData = true;
    _growable = true;
    reset();
}

void PackBuffer::swap(PackBuffer& other)
{
    std::swap(_data, other._data);
    // Ownership travels with the pointer, so each destructor frees just what its buffer then owns.
    std::swap(_ownsData, other._ownsData);
    std::swap(_error, other._error);
    std::swap(_growable, other._growable);
    std::swap(_size, other._size);
    std::swap(_position, other._position);
}

bool PackBuffer::copyTo(void* destination, int capacity) const
{
    if (_position > capacity)
        return false;
    if (_position > 0)
        memcpy(destination, _data, size_t(_position));
    return true;
}

void PackBuffer::append(const PackBuffer& other)
{
    const int count = other._position;
    if (count == 0 || !ensureRoom(count))
        return;
    // `other` may be this buffer: its pointer is read after the growth, and `count` was taken
    // before the cursor moves.
    memcpy(_data + _position, other._data, size_t(count));
    _position += count;
}

// Makes sure of `count` bytes behind the cursor; the first growth is a large one, so that a whole record costs few.
bool PackBuffer::ensureRoom(int count)
{
    if (_error)
        return false;
    if (_size - _position >= count)
        return true;
    // Counted in 64 bits, as doubling may pass the range of int. An empty buffer asked for 4 bytes
    // gets 16388, one of 20000 gets 40004.
    const int64_t grownSize = (_size <= kFirstGrowth ? kFirstGrowth : int64_t(_size) * 2) + count;
    if (!_growable || grownSize > INT32_MAX) {
        _error = true;
        return false;
    }
    _data = static_cast<uint8_t*>(reallocateOrFail(_data, size_t(grownSize)));
    _size = int(grownSize);
    // Clears from the cursor, not from the old end: with 2 bytes left, getUInt32() on a growable
    // buffer gives 0 and not half a value.
    memset(_data + _position, 0, size_t(_size - _position));
    return true;
}

// -- writing ----------------------------------------------------------------------------------------------------------

PackBuffer& PackBuffer::putUInt8(uint8_t value)
{
    if (ensureRoom(1))
        _data[_position++] = value;
    return *this;
}

PackBuffer& PackBuffer::putUInt16(uint16_t value)
{
    // Room for the whole value is made sure of first, so a failure never leaves half of it. The
    // low byte goes first: 0x1234 becomes 34 12.
    if (ensureRoom(2)) {
        _data[_position++] = uint8_t(value);
        _data[_position++] = uint8_t(value >> 8);
    }
    return *this;
}

PackBuffer& PackBuffer::putUInt32(uint32_t value)
{
    if (ensureRoom(4)) {
        for (int shift = 0; shift < 32; shift += 8)
            _data[_position++] = uint8_t(value >> shift);
    }
    return *this;
}

PackBuffer& PackBuffer::putText(std::string_view bytes)
{
    const int length = int(bytes.size());
    putUInt16(uint16_t(std::min<int>(length, kLongText)));
    // A length of exactly 65535 must take the long form too, as its 16 bits are the mark itself:
    // FF FF, then FF FF 00 00. 65534 still fits the short one.
    if (length >= kLongText)
        putInt32(length);
    // An empty text is its length alone; its data pointer, which may be null, is not handed to
    // memcpy.
    if (length && ensureRoom(length)) {
        memcpy(_data + _position, bytes.data(), size_t(length));
        _position += length;
    }
    return *this;
}

PackBuffer& PackBuffer::putString32(const String32& text)
{
    return putString8(string32ToUtf8(text));
}

PackBuffer& PackBuffer::putMagic(const char* tag)
{
    // Neither a length nor the closing zero is written, so checkMagic() must be given the same
    // tag.
    for (; *tag; ++tag)
        putChar8(*tag);
    return *this;
}

void PackBuffer::putCrc(int length)
{
    // A longer stretch would begin before the buffer. With a block from 100 and the cursor at 160,
    // putCrc(60) sums bytes 100 to 159 and stores the result at 160 to 163.
    if (length > _position)
        _error = true;
    if (!_error)
        putUInt32(updateCrc32(0, _data + _position - length, size_t(length)));
}

uint32_t PackBuffer::contentsCrc() const
{
    return _error ? 0 : updateCrc32(0, _data, size_t(_position));
}

// -- reading ----------------------------------------------------------------------------------------------------------

PackBuffer& PackBuffer::getUInt8(uint8_t& value)
{
    if (ensureRoom(1))
        value = _data[_position++];
    return *this;
}

PackBuffer& PackBuffer::getInt8(int8_t& value)
{
    if (ensureRoom(1))
        value = int8_t(_data[_position++]);
    return *this;
}

PackBuffer& PackBuffer::getBool(bool& value)
{
    if (ensureRoom(1))
        value = _data[_position++] != 0;
    return *this;
}

PackBuffer& PackBuffer::getUInt16(uint16_t& value)
{
    if (ensureRoom(2)) {
        value = uint16_t(_data[_position] | _data[_position + 1] << 8);
        _position += 2;
    }
    return *this;
}

PackBuffer& PackBuffer::getInt16(int16_t& value)
{
    // Starts from the old value, so that a failed read gives it back unchanged.
    auto bits = uint16_t(value);
    getUInt16(bits);
    value = int16_t(bits);
    return *this;
}

PackBuffer& PackBuffer::getUInt32(uint32_t& value)
{
    if (ensureRoom(4)) {
        // Cleared only once the bytes are there; a failed read must leave the value alone.
        value = 0;
        for (int shift = 0; shift < 32; shift += 8)
            value |= uint32_t(_data[_position++]) << shift;
    }
    return *this;
}

PackBuffer& PackBuffer::getInt32(int32_t& value)
{
    auto bits = uint32_t(value);
    getUInt32(bits);
    value = int32_t(bits);
    return *this;
}

std::string_view PackBuffer::getText()
{
    uint16_t shortLength = 0;
    getUInt16(shortLength);
    int32_t length = shortLength;
    if (shortLength == kLongText) {
        getInt32(length);
        if (length < 0 || length > _size - _position)
            setError(); // no buffer grows for a damaged length
    }
    // After an error this fails even for length 0, so the result is an empty view. The pointer is
    // formed below, after a growth that may move the storage.
    if (!ensureRoom(length))
        return {};
    const int start = std::exchange(_position, _position + length);
    return {reinterpret_cast<const char*>(_data) + start, size_t(length)};
}

PackBuffer& PackBuffer::getString8(String8& text)
{
    const std::string_view bytes = getText();
    // An empty view may also be a valid empty text, so the flag is asked. On failure the caller's
    // text stays as it was.
    if (_error)
        return *this;
    text.clear();
    text.append(bytes);
    return *this;
}

PackBuffer& PackBuffer::getString32(String32& text)
{
    String8 utf8;
    getString8(utf8);
    if (!_error)
        text = utf8String8ToString32(utf8);
    return *this;
}

bool PackBuffer::checkMagic(const char* tag)
{
    for (; *tag; ++tag) {
        // Zero can't match a unit of the tag, so a failed read ends as a mismatch.
        uint8_t byte = 0;
        getUInt8(byte);
        // Stops at the first difference with the cursor behind it. The error lasts: trying another
        // tag takes a reset(), which also goes back to position 0.
        if (byte != uint8_t(*tag))
            _error = true;
        if (_error)
            return false;
    }
    return !_error;
}

bool PackBuffer::checkCrc(int length)
{
    if (length > _position)
        _error = true;
    if (_error)
        return false;
    // Summed before the stored value is read, because that moves the cursor from which the stretch
    // is measured.
    const uint32_t computed = updateCrc32(0, _data + _position - length, size_t(length));
    uint32_t stored = 0;
    getUInt32(stored);
    if (stored != computed)
        _error = true;
    return !_error;
}
