// Saving a file so that no interruption, not even a lost battery, leaves half of it: the new content is written beside
// the old file, brought to the disk and then moved over it in one step. And the lock that keeps others from saving it
// meanwhile.

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <string>
#include <string_view>
#include <thread>

#include <fcntl.h>
#include <stdlib.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/files.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "stream/open_path.h"

namespace {

constexpr uint32_t kChunkSize = 4096;

constexpr std::string_view kTemporaryEnding = ".tmp.XXXXXX";

// Far longer than a save takes, and not too long for somebody who closes a book.
constexpr auto kLongestWait = std::chrono::seconds(3);
constexpr auto kWaitBetweenTries = std::chrono::milliseconds(5);

// The file under its temporary name; deleted unless it took the place of the target. It is locked for as long: one that
// isn't was left by a reader that was killed.
class TemporaryFile {
public:
    explicit TemporaryFile(const String8& target)
    {
        do {
            if (_descriptor >= 0)
                ::close(_descriptor);
            _path = target + kTemporaryEnding.data();
            _descriptor = mkostemp(_path.mutableData(), O_CLOEXEC);
        } while (_descriptor >= 0 && isTakenForLeft());
        if (_descriptor < 0)
            _path.clear(); // whatever has that name isn't ours
    }
    ~TemporaryFile()
    {
        if (_descriptor >= 0)
            ::close(_descriptor);
        if (!_path.isEmpty())
            unlink(_path.data());
    }
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    bool isOpen() const { return _descriptor >= 0; }

    // File systems without permissions refuse this, and nothing is lost.
    void takePermissionsOf(const String8& target)
    {
        struct stat status;
        if (stat(target.data(), &status) == 0)
            (void)!fchmod(_descriptor, status.st_mode & 0777);
    }

    bool writeAll(const uint8_t* bytes, size_t count)
    {
        while (count > 0) {
            const ssize_t written = ::write(_descriptor, bytes, count);
            if (written < 0 && errno == EINTR)
                continue;
            if (written <= 0)
                return false;
            bytes += written;
            count -= size_t(written);
        }
        return true;
    }

    bool copyFrom(LVStream& stream)
    {
        uint8_t chunk[kChunkSize];
        for (uint32_t remaining = stream.GetLength(); remaining > 0;) {
            const uint32_t wanted = std::min(remaining, kChunkSize);
            if (stream.ReadFully(chunk, wanted) != wanted || !writeAll(chunk, wanted))
                return false;
            remaining -= wanted;
        }
        return true;
    }

    bool sync() { return fsync(_descriptor) == 0; }

    bool moveTo(const String8& target)
    {
        if (rename(_path.data(), target.data()) != 0)
            return false;
        _path.clear();
        return true;
    }

private:
    // Another reader may have come between its making and its locking.
    bool isTakenForLeft() const
    {
        struct stat status;
        if (flock(_descriptor, LOCK_EX | LOCK_NB) != 0)
            return errno == EWOULDBLOCK;
        return fstat(_descriptor, &status) == 0 && status.st_nlink == 0;
    }

    String8 _path;
    int _descriptor = -1;
};

void removeIfLeft(const char* path)
{
    const int descriptor = open(path, O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    if (flock(descriptor, LOCK_EX | LOCK_NB) == 0)
        unlink(path);
    close(descriptor);
}

void removeLeftFilesOf(const String8& target)
{
    const std::filesystem::path path(target.data());
    const std::string start = path.filename().native() + ".tmp.";
    std::error_code failure; // ends the loop
    for (std::filesystem::directory_iterator file(path.parent_path(), failure), end; !failure && file != end;
         file.increment(failure)) {
        const std::string name = file->path().filename();
        if (name.starts_with(start) && name.size() == path.filename().native().size() + kTemporaryEnding.size())
            removeIfLeft(file->path().c_str());
    }
}

// Brings the names in a directory to the disk; some file systems can't and say so.
bool syncDirectory(const String8& directory)
{
    const int descriptor = open(directory.data(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    const bool isSynced = fsync(descriptor) == 0 || errno == EINVAL || errno == EOPNOTSUPP;
    return close(descriptor) == 0 && isSynced;
}

bool saveBackup(const String32& path)
{
    const LVStreamRef oldContent = LVOpenPathStream(path, OpenRead);
    return oldContent && LVSaveFileAtomically(path + U".bak", oldContent, false);
}

bool replaceFile(TemporaryFile& file, const String32& path, LVStream& stream, bool keepBackup)
{
    const String8 localPath = string32ToLocalEncoding(path);
    file.takePermissionsOf(localPath);
    return file.copyFrom(stream) && file.sync() && (!keepBackup || LVIsMissingFile(path) || saveBackup(path)) &&
           file.moveTo(localPath) && syncDirectory(string32ToLocalEncoding(LVPathDirectoryPart(path, true)));
}

} // namespace

bool LVSaveFileAtomically(const String32& path, const LVStreamRef& stream, bool keepBackup)
{
    if (path.isEmpty() || !stream || stream->MoveTo(0) != 0)
        return false;
    const String32 directory = LVPathDirectoryPart(path, true);
    if (!LVIsExistingDirectory(directory) && !LVCreateDirectory(directory))
        return false;
    const String8 localPath = string32ToLocalEncoding(path);
    removeLeftFilesOf(localPath);
    TemporaryFile file(localPath);
    if (!file.isOpen())
        return false;
    if (!replaceFile(file, path, *stream, keepBackup)) {
        ZRLog::writeError("Cannot atomically save %s", string32ToUtf8(path).data());
        return false;
    }
    return true;
}

DirectoryLock::DirectoryLock(const String32& file)
    : _descriptor(
          open(string32ToLocalEncoding(LVPathDirectoryPart(file, true)).data(), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
{
    using Clock = std::chrono::steady_clock;
    static bool isOtherHanging = false; // waited for once: closing a book takes several saves
    const auto isTaken = [this] {
        return _descriptor >= 0 && flock(_descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    };
    const Clock::time_point end = Clock::now() + kLongestWait;
    bool taken = isTaken();
    while (taken && !isOtherHanging && Clock::now() < end) {
        std::this_thread::sleep_for(kWaitBetweenTries);
        taken = isTaken();
    }
    isOtherHanging = taken;
}

DirectoryLock::~DirectoryLock()
{
    if (_descriptor >= 0)
        close(_descriptor);
}
