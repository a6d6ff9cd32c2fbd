/*
 * Turns a decoder that only runs forward into a stream that can be read and sought anywhere. Reads
 * and seeks both go through decodeTo(), which brings a byte into the window by decoding on or by
 * restarting the decoder. Between calls the decoder has to stand at windowEnd(), because its next
 * bytes are appended there.
 */
#include "stream/decoded_stream.h"

#include <algorithm>
#include <cstring>

#include "stream/seek_target.h"

StreamStatus LVDecodedStream::ReadData(void* bytes, uint32_t count, uint32_t* countRead)
{
    const uint32_t start = _position;
    const uint32_t end = start + std::min(count, _size - start);
    while (_position < end && decodeTo(_position)) {
        const uint32_t piece = std::min(end, windowEnd()) - _position;
        memcpy(static_cast<uint8_t*>(bytes) + (_position - start), &_window[_position - _windowStart], piece);
        _position += piece;
    }
    reportValue(countRead, _position - start);
    return _position > start || count == 0 ? StreamOk : statusWithoutBytes();
}

StreamStatus LVDecodedStream::Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition)
{
    const bool isKnownOrigin = origin >= SeekFromStart && origin <= SeekFromEnd;
    const int64_t target = isKnownOrigin ? seekTarget(offset, origin, _position, _size) : 0;
    if (target < 0 || target > _size)
        return StreamFailed;
    // The byte before the target is decoded, not the one at it, so that the very end can be
    // reached: with a size of 100, target 100 needs byte 99.
    if (target != _position && target > 0 && !decodeTo(uint32_t(target - 1)))
        return StreamFailed;
    _position = uint32_t(target);
    reportValue(newPosition, _position);
    return StreamOk;
}

bool LVDecodedStream::measureDecodedSize()
{
    uint64_t size = 0;
    uint8_t piece[4096];
    while (const uint32_t count = decodeNext(piece, sizeof piece))
        size += count;
    // The window is not reset here, so this has to run before the first read.
    restartAt(0);
    if (size > INT32_MAX)
        return false;
    _size = uint32_t(size);
    return true;
}

// Brings the byte at the position into the window.
bool LVDecodedStream::decodeTo(uint32_t position)
{
    if (!_window)
        _window.reset(new uint8_t[_windowSize + kMinRoom]);

    const uint32_t start = startBefore(position);
    if (position < _windowStart || start > windowEnd()) {
        restartAt(start);
        _windowStart = start;
        _windowLength = 0;
    }
    while (position >= windowEnd()) {
        // The spare kMinRoom lets a window just short of full still offer the decoder its minimum.
        if (_windowLength >= _windowSize) {
            _windowStart = windowEnd();
            _windowLength = 0;
        }
        const uint32_t count = decodeNext(&_window[_windowLength], _windowSize + kMinRoom - _windowLength);
        if (count == 0)
            return false;
        _windowLength += count;
    }
    return true;
}
