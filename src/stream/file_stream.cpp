/*
 * Reads and writes a regular file through its descriptor, at a position that the stream keeps
 * itself. openFile hands the descriptor to the object and then checks the file. From then on reads
 * and writes pass _position to pread and pwrite and move it by the bytes that went through, so the
 * descriptor's own offset plays no part. Seek may set _position beyond _size, which catches up in
 * WriteData and GetLength.
 */
#include "stream/file_stream.h"

#include <algorithm>
#include <cerrno>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "stream/seek_target.h"

namespace {

constexpr int64_t kMaxFileSize = INT32_MAX; // what Seek can reach

// A signal that arrives meanwhile is no failure.
template <class Call>
auto repeatInterrupted(Call call)
{
    decltype(call()) result;
    do
        result = call();
    while (result < 0 && errno == EINTR);
    return result;
}

// O_NONBLOCK: opening a pipe would wait for its other end.
int openFlags(StreamOpenMode mode)
{
    constexpr int kAlways = O_CLOEXEC | O_NONBLOCK | O_NOCTTY;
    switch (mode) {
    case OpenRead:
        return O_RDONLY | kAlways;
    case OpenWrite:
        return O_RDWR | O_CREAT | O_TRUNC | kAlways;
    default:
        // Keeps what the file holds. O_APPEND is left out because on Linux pwrite would then write
        // at the end, whatever offset it gets.
        return O_RDWR | O_CREAT | kAlways;
    }
}

} // namespace

LVStreamRef LVFileStream::openFile(const String32& path, StreamOpenMode mode)
{
    mode = openModeOf(mode);
    const String8 name = string32ToUtf8(path);
    const int descriptor = repeatInterrupted([&] { return open(name.data(), openFlags(mode), 0666); });
    if (descriptor < 0) {
        ZRLog::writeError("Error opening file %s for %s", name.data(), mode == OpenRead ? "reading" : "read/write");
        return nullptr;
    }

    LVFileStream* file = new LVFileStream(descriptor, mode);
    // Owns the object from here on, so each early return below destroys it and closes the
    // descriptor.
    const LVStreamRef stream = file;
    struct stat status;
    if (fstat(descriptor, &status) != 0) {
        ZRLog::writeError("Cannot get file size for %s", name.data());
        return nullptr;
    }
    if (!S_ISREG(status.st_mode)) {
        ZRLog::writeError("%s is no file", name.data());
        return nullptr;
    }
    const int64_t size = status.st_size;
    if (size > kMaxFileSize) {
        ZRLog::writeError("File %s is too large: %lld bytes", name.data(), static_cast<long long>(size));
        return nullptr;
    }
    file->_size = uint32_t(size);
    file->SetObjectName(path.data());
    return stream;
}

LVFileStream::~LVFileStream()
{
    // Not repeated on EINTR: Linux has released the number by then, and a second close could hit a
    // file opened meanwhile.
    close(_descriptor);
}

StreamStatus LVFileStream::ReadData(void* bytes, uint32_t count, uint32_t* countRead)
{
    // _position never passes kMaxFileSize, as Seek and WriteData see to it, so the difference
    // can't wrap.
    count = std::min(count, uint32_t(kMaxFileSize) - _position);
    const ssize_t got = repeatInterrupted([&] { return pread(_descriptor, bytes, count, off_t(_position)); });
    reportValue(countRead, uint32_t(std::max<ssize_t>(got, 0)));
    // Nothing came although _size promised more, as when the file was shortened meanwhile. The
    // read counts as failed, yet the caller gets StreamOk with 0 bytes.
    const bool isCutOff = got == 0 && count > 0 && _position < _size;
    _failedReadCount += got < 0 || isCutOff;
    if (got < 0)
        return StreamFailed;
    _position += uint32_t(got);
    return StreamOk;
}

StreamStatus LVFileStream::WriteData(const void* bytes, uint32_t count, uint32_t* countWritten)
{
    reportValue(countWritten, 0);
    // Summed in 64 bits and refused whole: at 2147483000, 1000 more bytes would pass 2147483647,
    // so none are written.
    if (int64_t(_position) + count > kMaxFileSize)
        return StreamFailed;
    const ssize_t written = repeatInterrupted([&] { return pwrite(_descriptor, bytes, count, off_t(_position)); });
    if (written < 0)
        return StreamFailed;
    reportValue(countWritten, uint32_t(written));
    _position += uint32_t(written);
    _size = std::max(_size, _position);
    return NoteBytesWritten(uint32_t(written));
}

StreamStatus LVFileStream::Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition)
{
    // Others may have written to the file.
    const uint32_t size = origin == SeekFromEnd ? uint32_t(lseek(_descriptor, 0, SEEK_END)) : 0;
    const int64_t target = seekTarget(offset, origin, _position, size);
    if (target < 0 || target > kMaxFileSize) {
        ZRLog::writeError("error setting file position to %d (%d)", int(offset), int(origin));
        return StreamFailed;
    }
    _position = uint32_t(target);
    reportValue(newPosition, _position);
    return StreamOk;
}

uint32_t LVFileStream::GetLength()
{
    // After a Seek to 1000 in a file of 600 bytes this gives 1000, and still does once the
    // position moves back.
    _size = std::max(_size, _position);
    return _size;
}

StreamStatus LVFileStream::SetSize(uint32_t size)
{
    return size <= kMaxFileSize ? StreamOk : StreamFailed;
}

StreamStatus LVFileStream::FlushData(bool sync)
{
    // Writes go straight to pwrite with no buffer in between, so without sync nothing is left to
    // do.
    if (sync && repeatInterrupted([&] { return fsync(_descriptor); }) != 0)
        return StreamFailed;
    return StreamOk;
}

uint32_t LVFailedReadCount(const LVStreamRef& stream)
{
    const auto* file = dynamic_cast<const LVFileStream*>(stream.get());
    return file ? file->failedReadCount() : 0;
}
