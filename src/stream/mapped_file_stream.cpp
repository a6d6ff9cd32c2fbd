/*
 * Serves a file's bytes from one shared mapping of the whole file, so reads and writes are plain
 * copies and windows point straight into it. Opening grows the file if asked and then maps it;
 * SetSize unmaps, grows and maps again, and closes the stream when a step fails. While _mapping is
 * set, _size is its length, and reads, writes and windows check against _size before they touch
 * it.
 */
#include "stream/mapped_file_stream.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/files.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "stream/seek_target.h"

namespace {

constexpr uint32_t kMaxFileSize = INT32_MAX; // what Seek can reach

// A window that is the mapping itself. It looks its bytes up anew each time, since SetSize may move or close the
// mapping.
class LVBuffer : public LVStreamBuffer {
public:
    LVBuffer(LVFileMappedStream* stream, uint32_t position, uint32_t length, bool readOnly)
        : _stream(stream), _position(position), _length(length), _readOnly(readOnly)
    {
    }

    // Null once the range no longer fits: after SetSize goes from 8192 to 4096, a window of 100
    // bytes at 6000 has none.
    const uint8_t* GetReadableData() const override { return _stream->mappedRange(_position, _length); }
    uint8_t* GetWritableData() override { return _readOnly ? nullptr : _stream->mappedRange(_position, _length); }
    uint32_t GetBufferLength() const override { return _length; }
    bool Commit() override { return true; }

private:
    const LVCountedRef<LVFileMappedStream> _stream;
    const uint32_t _position;
    const uint32_t _length;
    const bool _readOnly;
};

} // namespace

// -- opening and resizing ---------------------------------------------------------------------------------------------

LVStreamRef LVFileMappedStream::openMapped(const String32& path, StreamOpenMode mode, uint32_t minimumSize)
{
    mode = openModeOf(mode);
    if (mode != OpenRead && mode != OpenAppend)
        return nullptr;
    if (minimumSize == kMustExist) {
        if (!LVIsExistingFile(path))
            return nullptr;
        // The marker must not reach open as a size, where append mode would try to grow the file
        // to 4294967295 bytes and fail.
        minimumSize = 0;
    }
    auto* file = new LVFileMappedStream;
    const LVStreamRef stream = file;
    return file->open(path, mode, minimumSize) ? stream : nullptr;
}

bool LVFileMappedStream::open(const String32& path, StreamOpenMode mode, uint32_t minimumSize)
{
    _mode = mode;
    SetObjectName(path.data());
    const String8 name = string32ToUtf8(path);
    _descriptor = ::open(name.data(), (mode == OpenRead ? O_RDONLY : O_RDWR | O_CREAT) | O_CLOEXEC, 0666);
    if (_descriptor < 0) {
        ZRLog::writeError("Error opening file %s for %s, errno=%d, msg=%s", name.data(),
                          mode == OpenRead ? "reading" : "read/write", errno, strerror(errno));
        return false;
    }
    struct stat status;
    if (fstat(_descriptor, &status) != 0) {
        ZRLog::writeError("Cannot get file size for %s", name.data());
        return false;
    }
    // Grown before it is mapped, since touching a page of a mapping that lies wholly beyond the
    // file's end raises SIGBUS.
    if (mode == OpenAppend && status.st_size < int64_t(minimumSize)) {
        if (!growFile(minimumSize)) {
            ZRLog::writeError("Cannot set file size for %s", name.data());
            return false;
        }
        status.st_size = off_t(minimumSize);
    }
    // Without the cap a file of 5368709120 bytes would come out as 1073741824 and pass the check
    // below; capped at 4294967295 it is refused.
    _size = uint32_t(std::min<int64_t>(status.st_size, UINT32_MAX));
    if (_size > kMaxFileSize || !Map()) {
        ZRLog::writeError("Cannot map file %s to memory", name.data());
        return false;
    }
    return true;
}

StreamStatus LVFileMappedStream::SetSize(uint32_t size)
{
    if (_mode != OpenAppend)
        return StreamFailed;
    if (size == _size)
        return StreamOk;
    // The order matters: UnMap needs the old _size as the length of the mapping, and Map the new
    // one. For a smaller size growFile finds the file long enough and changes nothing, so only the
    // mapped part shrinks.
    if (UnMap() && growFile(size)) {
        _size = size;
        _position = std::min(_position, _size);
        if (Map())
            return StreamOk;
        ZRLog::writeError("LVFileMappedStream::Map() -- Cannot map file to memory");
    }
    // Whichever step failed, _mapping is null by now, so closeFile won't unmap a second time.
    closeFile();
    return StreamFailed;
}

// Bytes that are there stay as they are, also when the file is longer already.
bool LVFileMappedStream::growFile(uint32_t size)
{
    const int64_t fileSize = lseek(_descriptor, 0, SEEK_END);
    if (fileSize >= int64_t(size))
        return true;
    if (fileSize < 0 || size > kMaxFileSize || lseek(_descriptor, off_t(size) - 1, SEEK_SET) < 0) {
        ZRLog::writeError("LVFileMappedStream::SetSize() -- Seek error");
        return false;
    }
    // One byte at the last place is enough: from 100 to 4096 it goes to offset 4095, and the gap
    // before it reads as zeros.
    if (write(_descriptor, "", 1) != 1) {
        ZRLog::writeError("LVFileMappedStream::SetSize() -- File resize error");
        return false;
    }
    return true;
}

bool LVFileMappedStream::Map()
{
    const int access = _mode == OpenRead ? PROT_READ : PROT_READ | PROT_WRITE;
    // MAP_SHARED carries what is written here into the file. mmap refuses a length of 0, so an
    // empty file or SetSize(0) fails here.
    void* mapping = mmap(nullptr, _size, access, MAP_SHARED, _descriptor, 0);
    if (mapping == MAP_FAILED)
        return false;
    _mapping = static_cast<uint8_t*>(mapping);
    return true;
}

bool LVFileMappedStream::UnMap()
{
    uint8_t* mapping = std::exchange(_mapping, nullptr);
    if (!mapping || munmap(mapping, _size) == 0)
        return true;
    ZRLog::writeError("LVFileMappedStream::UnMap() -- Error while unmapping file");
    return false;
}

void LVFileMappedStream::closeFile()
{
    if (_descriptor >= 0) {
        ZRLog::writeTrace("Closing mapped file %s", string32ToUtf8(String32(GetObjectName())).data());
        UnMap();
        close(_descriptor);
    }
    _descriptor = -1;
    // A size of 0 makes later reads, writes and windows fail, and OpenNone does so for SetSize.
    // UnMap needed the old size, so this comes after it.
    _size = _position = 0;
    _mode = OpenNone;
}

// -- reading and writing ----------------------------------------------------------------------------------------------

StreamStatus LVFileMappedStream::ReadData(void* bytes, uint32_t count, uint32_t* countRead)
{
    reportValue(countRead, 0);
    if (_position >= _size)
        return StreamFailed;
    count = std::min(count, _size - _position);
    memcpy(bytes, _mapping + _position, count);
    _position += count;
    reportValue(countRead, count);
    return StreamOk;
}

StreamStatus LVFileMappedStream::WriteData(const void* bytes, uint32_t count, uint32_t* countWritten)
{
    reportValue(countWritten, 0);
    if (_mode != OpenAppend || _position >= _size)
        return StreamFailed;
    // A write that reaches past the end is cut: 20 bytes at 90 of 100 write 10 and still give
    // StreamOk, so callers must look at countWritten.
    count = std::min(count, _size - _position);
    memcpy(_mapping + _position, bytes, count);
    _position += count;
    reportValue(countWritten, count);
    return StreamOk;
}

StreamStatus LVFileMappedStream::Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition)
{
    return seekWithin(_size, seekTarget(offset, origin, _position, _size), _position, newPosition);
}

StreamStatus LVFileMappedStream::FlushData(bool sync)
{
    return !sync || !_mapping || msync(_mapping, _size, MS_SYNC) == 0 ? StreamOk : StreamFailed;
}

uint8_t* LVFileMappedStream::mappedRange(uint32_t position, uint32_t length) const
{
    // Added in 64 bits: in 32 bits, position 4294967290 and length 10 would wrap to 4 and seem to
    // fit.
    const bool isMapped = _mapping && length > 0 && uint64_t(position) + length <= _size;
    return isMapped ? _mapping + position : nullptr;
}

LVStreamBufferRef LVFileMappedStream::AcquireReadBuffer(uint32_t position, uint32_t length)
{
    return mappedRange(position, length) ? new LVBuffer(this, position, length, true) : nullptr;
}

LVStreamBufferRef LVFileMappedStream::AcquireWriteBuffer(uint32_t position, uint32_t length)
{
    // In OpenRead the pages are mapped without PROT_WRITE, and writing to them would raise a
    // signal.
    const bool allowed = _mode == OpenAppend && mappedRange(position, length);
    return allowed ? new LVBuffer(this, position, length, false) : nullptr;
}

LVStreamRef LVOpenMappedFileStream(const String32& path, StreamOpenMode mode, uint32_t minimumSize)
{
    return LVFileMappedStream::openMapped(path, mode, minimumSize);
}

LVStreamRef LVOpenMappedFileStreamUtf8(const String8& path, StreamOpenMode mode, uint32_t minimumSize)
{
    return LVOpenMappedFileStream(utf8ToString32(path.data()), mode, minimumSize);
}
