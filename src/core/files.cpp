/*
 * Tests and changes files and directories by path. Paths come as String32 and are turned into the
 * local encoding just before a system call. Asset paths have no place in the file system, so the
 * tests for existence open them through the stream layer instead. Failures come back as false, and
 * only the creation of directories logs them.
 */
#include "core/files.h"

#include <cerrno>
#include <cstdio>

#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "stream/open_path.h"

namespace {

constexpr const Char8* kWriteTestName = ".zrq_directory_write_test";

bool isDirectory(const String8& path)
{
    // Opening it also asks for the right to read: a directory that can't be listed counts as none.
    DIR* directory = path.isEmpty() ? nullptr : opendir(path.data());
    if (directory)
        closedir(directory);
    return directory != nullptr;
}

bool isReadableFile(const String8& path)
{
    struct stat status;
    // access() alone would accept a directory too; the file type settles that.
    return access(path.data(), R_OK) == 0 && stat(path.data(), &status) == 0 && S_ISREG(status.st_mode);
}

} // namespace

// -- tests ------------------------------------------------------------------------------------------------------------

bool LVIsExistingFile(const String32& path)
{
    if (LVIsAssetPath(path))
        return !LVOpenPathStream(path, OpenRead).isNull();
    return isReadableFile(string32ToLocalEncoding(path));
}

bool LVIsExistingFileUtf8(const String8& path)
{
    return LVIsExistingFile(utf8String8ToString32(path));
}

// Not the opposite of LVIsExistingFile(): a file that is there but unreadable is neither existing
// nor missing. Other errors of stat(), such as a refused permission, also give false, so a caller
// never takes doubt for absence. Anything but a regular file, a directory for one, counts as
// missing.
bool LVIsMissingFile(const String32& path)
{
    if (LVIsAssetPath(path))
        return !LVIsExistingFile(path);
    struct stat status;
    if (stat(string32ToLocalEncoding(path).data(), &status) != 0)
        return errno == ENOENT || errno == ENOTDIR || errno == ENAMETOOLONG;
    return !S_ISREG(status.st_mode);
}

FileStamp FileStamp::of(const String32& path)
{
    struct stat status;
    if (stat(string32ToLocalEncoding(path).data(), &status) == 0)
        return {status.st_ino, status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
    // Size 0 stands for a missing file, -1 for one whose state couldn't be read, so the two stamps
    // differ.
    return {.size = LVIsMissingFile(path) ? 0 : -1};
}

bool LVIsExistingDirectory(const String32& path)
{
    if (LVIsAssetPath(path))
        return !LVOpenDirectoryAt(path).isNull();
    return isDirectory(string32ToLocalEncoding(path));
}

bool LVIsExistingDirectoryUtf8(const String8& path)
{
    return LVIsExistingDirectory(utf8String8ToString32(path));
}

bool LVIsDirectoryEmpty(const String32& path)
{
    const LVContainerRef directory = LVOpenDirectoryAt(path);
    // False also when the directory can't be opened.
    return directory && directory->GetItemCount() == 0;
}

bool LVIsDirectoryEmptyUtf8(const String8& path)
{
    return LVIsDirectoryEmpty(utf8String8ToString32(path));
}

bool LVIsWritableDirectory(const String32& path)
{
    String32 testFile(path);
    LVPathAddTrailingDelimiter(testFile);
    testFile.appendAscii(kWriteTestName);
    uint32_t written = 0;
    {
        // The block drops the stream before the test file is deleted.
        const LVStreamRef stream = LVOpenPathStream(testFile, OpenWrite);
        if (!stream || stream->WriteData("TEST", 4, &written) != StreamOk)
            written = 0;
    }
    LVUnlinkFile(testFile);
    return written == 4;
}

// -- changes ----------------------------------------------------------------------------------------------------------

bool LVUnlinkFile(const String32& path)
{
    // The function called here hands its bytes to the system unchanged, so the local encoding is
    // right for it.
    return LVUnlinkFileUtf8(string32ToLocalEncoding(path));
}

bool LVUnlinkFileUtf8(const String8& path)
{
    return unlink(path.data()) == 0;
}

bool LVRenameFile(const String32& from, const String32& to)
{
    return LVRenameFileUtf8(string32ToLocalEncoding(from), string32ToLocalEncoding(to));
}

bool LVRenameFileUtf8(const String8& from, const String8& to)
{
    return rename(from.data(), to.data()) == 0;
}

bool LVCreateDirectory(const String32& path)
{
    const String8 utf8Path = string32ToUtf8(path);
    ZRLog::writeTrace("LVCreateDirectory(%s)", utf8Path.data());
    // Refused before the disk is looked at; this also ends the recursion below.
    if (path.length() < 2 || path[0] == '@')
        return false;
    if (isDirectory(utf8Path)) {
        ZRLog::writeTrace("Directory %s exists", utf8Path.data());
        return true;
    }
    ZRLog::writeTrace("Directory %s not found", utf8Path.data());

    String32 directory(path);
    LVPathRemoveTrailingDelimiterKeepRoot(directory);
    // Missing parents are made first, by recursion: for "/a/b/c" where only "/a" exists, the calls
    // climb to "/a", then "b" and "c" are made on the way back.
    const String32 base = LVPathDirectoryPart(directory, true);
    const String8 utf8Base = string32ToUtf8(base);
    ZRLog::writeTrace("Checking base directory %s", utf8Base.data());
    // The base of "./" is "./" again.
    if (base == path || !LVCreateDirectory(base)) {
        ZRLog::writeError("Failed to create directory %s", utf8Base.data());
        return false;
    }
    ZRLog::writeTrace("Creating directory %s", utf8Path.data());
    // The umask of the process may take rights away from 0775.
    if (mkdir(string32ToLocalEncoding(directory).data(), 0775) != 0) {
        ZRLog::writeError("Cannot create directory %s", utf8Path.data());
        return false;
    }
    return true;
}
