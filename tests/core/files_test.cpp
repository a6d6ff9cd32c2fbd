/*
 * Tests the file helpers on a real temporary directory: telling files from directories, creating
 * directories, and saving a file so that readers see either the old or the new content. The
 * fixture reads and writes through standard streams, so the checks don't depend on the functions
 * under test. Counting the directory's entries reveals temporary files that a save left behind.
 * Some tests fork a child that saves at the same time or is killed while saving.
 */
#include "core/files.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "core/text/string_convert.h"
#include "stream/stream_tools.h"
#include "support/recording_log.h"
#include "support/temporary_directory.h"

namespace {

class Files : public testing::Test {
protected:
    // An empty name gives the temporary directory itself, which several tests use.
    String32 path(std::string_view name) const { return String32(directory.file(name).c_str()); }
    void write(std::string_view name, const std::string& content) const
    {
        std::ofstream(directory.file(name), std::ios::binary) << content;
    }
    std::string read(std::string_view name) const
    {
        std::ifstream file(directory.file(name), std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    }
    // Counts the direct entries, subdirectories included.
    int fileCount() const
    {
        const std::filesystem::directory_iterator files(directory.path());
        return int(std::distance(begin(files), end(files)));
    }
    bool save(std::string_view name, const std::string& content, bool keepBackup = false) const
    {
        return LVSaveFileAtomically(path(name), LVMemoryStreamFromArray(content.data(), uint32_t(content.size())),
                                    keepBackup);
    }

    const TemporaryDirectory directory;
};

// Delivers half of what it promises.
class FailingStream : public LVStream {
public:
    StreamStatus ReadData(void* bytes, uint32_t count, uint32_t* countRead) override
    {
        *countRead = 0;
        // Looks at the position before the read, not behind it. With reads of 4096 bytes, those at
        // 0 and 4096 succeed and the one at 8192 fails.
        if (_position >= 5000)
            return StreamFailed;
        memset(bytes, 'x', count);
        _position += count;
        *countRead = count;
        return StreamOk;
    }
    StreamStatus WriteData(const void*, uint32_t, uint32_t*) override { return StreamFailed; }
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* position) override
    {
        // The end is at 10000 whatever the offset, which is the size a caller learns. Seeking from
        // the current position stays there, enough to ask for it.
        _position = origin == SeekFromEnd ? 10000 : origin == SeekFromStart ? uint32_t(offset) : _position;
        if (position)
            *position = _position;
        return StreamOk;
    }
    StreamStatus SetSize(uint32_t) override { return StreamFailed; }
    bool AtEnd() override { return false; }

private:
    uint32_t _position = 0;
};

} // namespace

// The two questions aren't opposites: for a file whose state can't be found out, both answers are
// no. A caller may then neither read it nor treat it as new.
TEST_F(Files, WhatCannotBeReadIsNeitherThereNorMissing)
{
    write("file", "x");
    std::filesystem::create_symlink("loop", directory.file("loop")); // can't be opened, nor asked for its size
    const std::string endless(300, 'x');                             // no file system has such names
    const struct {
        std::string name;
        bool isExisting, isMissing;
    } cases[] = {{"file", true, false},  {"nothing", false, true}, {"file/x", false, true},
                 {endless, false, true}, {"", false, true},        {"loop", false, false}};
    for (const auto& c : cases) {
        EXPECT_EQ(LVIsExistingFile(path(c.name)), c.isExisting) << c.name;
        EXPECT_EQ(LVIsMissingFile(path(c.name)), c.isMissing) << c.name;
    }
    EXPECT_FALSE(save("loop", "new", true)); // its old content would be lost
    // The save has not put a plain file in the link's place.
    EXPECT_TRUE(std::filesystem::is_symlink(directory.file("loop")));
}

TEST_F(Files, AreToldFromDirectories)
{
    // The name isn't ASCII, so its conversion for the file system is tested too.
    write("книга.txt", "x");
    EXPECT_TRUE(LVIsExistingFile(path("книга.txt")));
    EXPECT_FALSE(LVIsExistingDirectory(path("книга.txt")));
    EXPECT_FALSE(LVIsExistingFile(path("")));
    EXPECT_TRUE(LVIsExistingDirectory(path("")));
    EXPECT_FALSE(LVIsDirectoryEmpty(path("")));
    EXPECT_TRUE(LVRenameFile(path("книга.txt"), path("b")));
    EXPECT_TRUE(LVUnlinkFile(path("b")));
    EXPECT_FALSE(LVUnlinkFile(path("b")));
    EXPECT_TRUE(LVIsDirectoryEmpty(path("")));
    EXPECT_TRUE(LVIsWritableDirectory(path("")));
    EXPECT_FALSE(LVIsWritableDirectory(path("none")));
    // Testing whether the directory is writable must leave no trial file behind either.
    EXPECT_EQ(0, fileCount());
}

TEST_F(Files, DirectoriesAreMadeWithTheirParents)
{
    EXPECT_TRUE(LVCreateDirectory(path("a/b/c/")));
    EXPECT_TRUE(LVIsExistingDirectory(path("a/b/c")));
    write("file", "x");
    RecordingLog log;
    EXPECT_FALSE(LVCreateDirectory(path("file")));
    EXPECT_TRUE(log.has("ERROR Cannot create directory " + directory.file("file")));
}

// The parent of "./" is "./" again.
TEST_F(Files, ARelativeDirectoryBelowAVanishedOneFails)
{
    // The working directory belongs to the whole process, so it is restored for the tests that
    // follow.
    const std::string before = std::filesystem::current_path();
    std::filesystem::create_directory(directory.file("gone"));
    std::filesystem::current_path(directory.file("gone"));
    std::filesystem::remove(directory.file("gone"));
    // Nothing can be created in a removed directory. Going up from parent to parent must come to
    // an end here instead of repeating "./" forever.
    EXPECT_FALSE(LVCreateDirectory(String32(U"sub")));
    std::filesystem::current_path(before);
}

TEST_F(Files, SavingReplacesTheWholeFile)
{
    // The directory "new" doesn't exist yet, so the save has to create it.
    EXPECT_TRUE(save("new/settings.ini", "one"));
    chmod(directory.file("new/settings.ini").c_str(), 0640);
    EXPECT_TRUE(save("new/settings.ini", "two", true));
    // Empty content is valid and replaces the file too. The backup holds the content just before
    // this save, "two", and no longer "one".
    EXPECT_TRUE(save("new/settings.ini", "", true));
    EXPECT_EQ("", read("new/settings.ini"));
    EXPECT_EQ("two", read("new/settings.ini.bak"));
    struct stat status;
    stat(directory.file("new/settings.ini").c_str(), &status);
    // The replaced file keeps the permissions set above; the mask removes the bits for the file
    // type.
    EXPECT_EQ(0640u, status.st_mode & 0777);
}

TEST_F(Files, AFailedSaveLeavesTheOldFile)
{
    write("settings.ini", "old");
    RecordingLog log(ZRLog::ERROR);
    EXPECT_FALSE(LVSaveFileAtomically(path("settings.ini"), new FailingStream, true));
    EXPECT_EQ("old", read("settings.ini"));
    // Neither a temporary file nor a backup may remain beside the old file.
    EXPECT_EQ(1, fileCount());
    EXPECT_TRUE(log.has("ERROR Cannot atomically save " + directory.file("settings.ini")));
}

TEST_F(Files, AKilledSaveLeavesTheOldOrTheNewFile)
{
    // Different letters and lengths make a cut or mixed file show up in the comparison.
    const std::string contents[] = {std::string(200000, 'a'), std::string(300000, 'b')};
    write("settings.ini", contents[0]);
    // The delays run from 0 to 3783 microseconds, so that the kill hits different moments of a
    // save.
    for (int delay = 0; delay < 40; ++delay) {
        const pid_t child = fork();
        if (child == 0) {
            // The child never leaves this loop, so it can't run on into the rest of the test. It
            // begins with the content that isn't in the file yet.
            for (int i = 1;; ++i)
                (void)save("settings.ini", contents[i % 2]);
        }
        usleep(useconds_t(delay * 97));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        const std::string content = read("settings.ini");
        ASSERT_TRUE(content == contents[0] || content == contents[1]) << content.size();
    }
    EXPECT_TRUE(save("settings.ini", "new"));
    EXPECT_EQ(1, fileCount()); // what was left of the killed ones has gone
}

TEST_F(Files, TwoProcessesSaveAFileAtOnce)
{
    write("count", "0");
    // Runs in both processes. settings.ini is saved without a lock by the caller, but counting up
    // reads and then writes, so both steps happen under one lock. Otherwise two processes could
    // read the same number and lose an increment.
    const auto countUp = [&] {
        int failures = 0;
        for (int i = 0; i < 50; ++i) {
            failures += !save("settings.ini", "new", true);
            const DirectoryLock lock(path("count"));
            failures += !save("count", std::to_string(std::stoi(read("count")) + 1));
        }
        return failures;
    };
    const pid_t child = fork();
    // _exit keeps the child from returning into the test framework and from running the fixture's
    // destructor, which the parent still needs to do itself.
    if (child == 0)
        _exit(std::min(countUp(), 255));
    EXPECT_EQ(countUp(), 0);
    int childStatus = -1;
    waitpid(child, &childStatus, 0);
    EXPECT_EQ(childStatus, 0);
    EXPECT_EQ(read("count"), "100");
    // These are count, settings.ini and its backup.
    EXPECT_EQ(fileCount(), 3);
}

TEST_F(Files, ASaveLeavesTheFilesOfOthersThatAreSaving)
{
    // Both look like the unfinished temporary files of saves, one for settings.ini and one for
    // another file.
    write("settings.ini.tmp.aaaaaa", "half");
    write("other.ini.tmp.aaaaaa", "half");
    const int saving = open(directory.file("settings.ini.tmp.aaaaaa").c_str(), O_RDONLY);
    // The lock marks the save as still running. flock belongs to the opened file, so it holds
    // against another open() even in the same process.
    ASSERT_EQ(flock(saving, LOCK_EX), 0);
    EXPECT_TRUE(save("settings.ini", "new"));
    EXPECT_EQ(3, fileCount());
    // Closing gives up the lock, and the file now counts as abandoned. The next save removes it
    // but keeps the one of other.ini, which leaves two files.
    close(saving);
    EXPECT_TRUE(save("settings.ini", "newer"));
    EXPECT_EQ(2, fileCount());
}
