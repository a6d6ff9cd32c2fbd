/*
 * Holds a window of the stream in memory and tells a listener how far reading has come.
 * refillBuffer() lengthens the window at its end, fillBufferAt() moves it elsewhere; the progress
 * is computed from where the window starts and how far it is used up. refillBuffer() reads without
 * seeking, so the stream must stand right behind the held bytes: whoever moves it has to put it
 * back.
 */
#include "stream/parser/file_parser_base.h"

#include <algorithm>
#include <ctime>

#include "core/docview_callback.h"
#include "core/log.h"
#include "core/paths.h"

namespace {

constexpr uint32_t kBufferStep = 4096;
constexpr unsigned kCallsPerReport = 64;
constexpr int kFirstPagesMaxPercent = 29; // beyond that the whole book is there soon enough

// With a length of 0, which a null stream gets too, both functions that fill the buffer return
// before they touch the stream.
uint32_t lengthOf(const LVStreamRef& stream)
{
    if (stream.isNull())
        return 0;
    uint32_t length = stream->GetLength();
    return length == kInvalidStreamPosition ? 0 : length;
}

} // namespace

LVFileParserBase::LVFileParserBase(LVStreamRef stream) : _stream(std::move(stream)), _streamSize(lengthOf(_stream)) {}

void LVFileParserBase::rewind()
{
    if (!_stream.isNull())
        _stream->MoveTo(0);
    _streamSize = lengthOf(_stream);
    _byteCount = _bytePos = _bufferStart = 0;
}

bool LVFileParserBase::refillBuffer(uint32_t count)
{
    uint32_t wanted = std::min(count, _streamSize - (_bufferStart + _byteCount));
    if (wanted == 0)
        return true;

    // _bufferStart grows by what _bytePos loses, so position() stays the same: with 3000 of 4096
    // bytes read, 1096 move to the front and a window that began at 0 begins at 3000.
    if (_bytes.size() - _byteCount < wanted) {
        std::copy(_bytes.begin() + _bytePos, _bytes.begin() + _byteCount, _bytes.begin());
        _bufferStart += _bytePos;
        _byteCount -= _bytePos;
        _bytePos = 0;
    }
    if (_bytes.size() - _byteCount < wanted)
        _bytes.resize(_byteCount + wanted + kBufferStep);

    uint32_t got = _stream->ReadFully(_bytes.data() + _byteCount, wanted);
    _byteCount += got;
    return got > 0;
}

bool LVFileParserBase::fillBufferAt(uint32_t position, uint32_t count)
{
    if (position >= _streamSize)
        return false;
    uint32_t remaining = _streamSize - position;
    count = std::min(count, remaining);
    if (position >= _bufferStart && uint64_t(position) + count <= uint64_t(_bufferStart) + _byteCount) {
        _bytePos = position - _bufferStart;
        return true;
    }

    // Reads ahead, so that small requests close by are met from memory: 4 bytes asked of a new
    // buffer load 4096 if the stream has them.
    uint32_t wanted = std::min(std::max({count, uint32_t(_bytes.size()), kBufferStep}), remaining);
    if (_bytes.size() < wanted)
        _bytes.resize(wanted);
    _byteCount = _bytePos = 0;
    _bufferStart = position;
    if (_stream->MoveTo(position) != position) {
        ZRLog::writeError("cannot set stream position to %d", int(position));
        return false;
    }
    _byteCount = _stream->ReadFully(_bytes.data(), wanted);
    if (_byteCount == 0)
        ZRLog::writeError("error while reading %d bytes from stream", int(wanted));
    return _byteCount > 0;
}

int LVFileParserBase::progressPercent() const
{
    // In 32 bits the product would overflow from about 43 MB on.
    return _streamSize == 0 ? 0 : int(uint64_t(position()) * 100 / _streamSize);
}

void LVFileParserBase::reportFirstPages()
{
    // A negative countdown is off; one of 3 fires at the third call and is then switched off.
    if (_firstPagesCountdown < 0 || --_firstPagesCountdown > 0)
        return;
    _firstPagesCountdown = kNoCountdown;
    if (progressPercent() <= kFirstPagesMaxPercent)
        _progressListener->OnLoadFileFirstPagesReady();
}

void LVFileParserBase::reportProgress()
{
    if (!_progressListener)
        return;
    reportFirstPages();

    if (++_progressCalls % kCallsPerReport != 0)
        return;
    int64_t now = time(nullptr);
    // The first look at the clock only starts it. An unchanged percentage further down leaves the
    // time alone, so the next look may report at once.
    if (_lastReportTime == 0)
        _lastReportTime = now;
    if (now == _lastReportTime)
        return;
    int percent = progressPercent();
    if (percent == _lastReportPercent)
        return;
    _progressListener->OnLoadFileProgress(percent);
    _lastReportPercent = percent;
    _lastReportTime = now;
}

String32 LVFileParserBase::streamFileName() const
{
    const Char32* name = _stream.isNull() ? nullptr : _stream->GetObjectName();
    return LVPathFileName(String32(name));
}
