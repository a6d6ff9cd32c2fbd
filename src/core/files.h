// Tests and changes of files and directories. Paths go to the file system as UTF-8; a path beginning with "@" names an
// asset, not a file. Failures are told by the result, those of creating and saving also in the log.
#pragma once

#include <cstdint>

#include "core/ref.h"
#include "core/text/string_classes.h"

class LVStream;

bool LVIsExistingFile(const String32& path);
bool LVIsExistingFileUtf8(const String8& path);
// No file has that name. One that is there and can't be read just now is neither existing nor missing.
bool LVIsMissingFile(const String32& path);
bool LVIsExistingDirectory(const String32& path);
bool LVIsExistingDirectoryUtf8(const String8& path);
bool LVIsDirectoryEmpty(const String32& path); // false when it can't be read
bool LVIsDirectoryEmptyUtf8(const String8& path);
bool LVIsWritableDirectory(const String32& path); // tries it with a file that is deleted again

bool LVUnlinkFile(const String32& path);
bool LVUnlinkFileUtf8(const String8& path);
bool LVRenameFile(const String32& from, const String32& to);
bool LVRenameFileUtf8(const String8& from, const String8& to);

// With the parents that are missing; true when the directory is there at the end.
bool LVCreateDirectory(const String32& path);

// What changes whenever a file is saved anew. Equal stamps: it still holds what it held.
struct FileStamp {
    static FileStamp of(const String32& path); // of a missing file: all zeros
    bool operator==(const FileStamp&) const = default;

    uint64_t node = 0;
    int64_t size = 0; // -1 when nothing can be told about the file
    int64_t seconds = 0;
    int64_t nanoseconds = 0;
};

// Writes the whole stream to the path so that at every moment the file holds either its old or its new content,
// whatever interrupts it. `keepBackup` first saves the old content, the same way, as path + ".bak".
[[nodiscard]] bool LVSaveFileAtomically(const String32& path, const LVCountedRef<LVStream>& stream, bool keepBackup);

// To be held while a file is read, changed and saved, so that no other process that does the same loses the change. It
// locks the file's directory: that leaves nothing on the disk, works on a full one, and ends with the process. Where
// there are no locks, or another process hangs with this one, the work goes on without: better that than no save.
class DirectoryLock {
public:
    explicit DirectoryLock(const String32& file);
    ~DirectoryLock();
    DirectoryLock(const DirectoryLock&) = delete;
    DirectoryLock& operator=(const DirectoryLock&) = delete;

private:
    int _descriptor;
};
