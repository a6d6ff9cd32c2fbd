/*
 * Opens real files, most of them in a temporary folder, and checks what the stream does with them
 * against the bytes on disk and the lines in the log. The first tests cover modes, reading,
 * writing and seeking. The later ones turn to what the system may present: a full device, pipes
 * and folders, late dates, a file that shrinks while it is open. Where the log is compared line by
 * line, its recorder starts just before the calls under test.
 */
#include "stream/file_stream.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include <fcntl.h>
#include <sys/stat.h>

#include "support/recording_log.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

LVStreamRef openFile(const std::string& path, int mode)
{
    // The mode arrives as a plain number, so that a case such as OpenAppend | 16 can be passed.
    return LVFileStream::openFile(String32(path.c_str()), StreamOpenMode(mode));
}

TEST(FileStream, ModesDecideWhatBecomesOfTheFile)
{
    const TemporaryDirectory folder;
    const struct {
        int mode;
        const char* before; // null: no such file
        bool opens;
        const char* after; // "+" written at the start
    } cases[] = {
        {OpenRead, "old", true, "old"},        {OpenRead, nullptr, false, ""},   {OpenWrite, "old", true, "+"},
        {OpenWrite, nullptr, true, "+"},       {OpenAppend, "old", true, "+ld"}, {OpenAppend, nullptr, true, "+"},
        {OpenAppend | 16, "old", true, "+ld"}, // higher bits are no part of the mode
    };
    for (const auto& c : cases) {
        const std::string path = folder.file("Книга.txt");
        // Each case starts from its own state, not from the file that the one before left behind.
        std::filesystem::remove(path);
        if (c.before)
            writeFile(path, c.before);
        const LVStreamRef stream = openFile(path, c.mode);
        ASSERT_EQ(!stream.isNull(), c.opens);
        if (stream) {
            EXPECT_EQ(stream->GetOpenMode(), c.mode & 7);
            EXPECT_EQ(stream->WriteData("+", 1, nullptr), c.mode == OpenRead ? StreamFailed : StreamOk);
        }
        // The stream is still open here, so a write has to reach the file without a flush.
        // OpenWrite empties the file first; OpenAppend keeps it but starts at 0, which turns "old"
        // into "+ld".
        EXPECT_EQ(readFile(path), c.after);
    }
}

TEST(FileStream, SaysInTheLogWhyAFileDoesNotOpen)
{
    const TemporaryDirectory folder;
    const std::string missing = folder.file("missing/x");
    const std::string huge = folder.file("huge");
    writeFile(huge, "");
    // 5 << 30 is 5368709120, more than the 4294967295 that 32 bits can count.
    std::filesystem::resize_file(huge, 5LL << 30); // a hole, which takes no room

    const RecordingLog log;
    EXPECT_TRUE(openFile(missing, OpenRead).isNull());
    EXPECT_TRUE(openFile(missing, OpenAppend).isNull());
    EXPECT_TRUE(openFile(huge, OpenRead).isNull());
    const std::vector<std::string> expected = {
        "ERROR Error opening file " + missing + " for reading",
        "ERROR Error opening file " + missing + " for read/write",
        "ERROR File " + huge + " is too large: 5368709120 bytes",
    };
    EXPECT_EQ(log.lines(), expected);
}

TEST(FileStream, ReadsAndWritesWhereItStands)
{
    const TemporaryDirectory folder;
    const std::string path = folder.file("x");
    writeFile(path, "0123456789");
    const LVStreamRef stream = openFile(path, OpenAppend);

    char bytes[20] = {};
    uint32_t count = 0;
    // From 10 back to 6: four bytes are left of the 20 asked for. A short read is a success, and
    // so is the read of nothing at the end.
    EXPECT_EQ(stream->Seek(-4, SeekFromEnd, nullptr), StreamOk);
    EXPECT_EQ(stream->ReadData(bytes, 20, &count), StreamOk);
    EXPECT_EQ(std::string(bytes, count), "6789");
    EXPECT_TRUE(stream->AtEnd());
    EXPECT_EQ(stream->ReadData(bytes, 20, &count), StreamOk);
    EXPECT_EQ(count, 0u);

    // Back to 8, so two of the four bytes replace the last digits and two lengthen the file to 12.
    EXPECT_EQ(stream->Seek(-2, SeekFromCurrent, nullptr), StreamOk);
    EXPECT_EQ(stream->WriteData("abcd", 4, &count), StreamOk);
    EXPECT_EQ(count, 4u);
    EXPECT_EQ(stream->GetLength(), 12u);
    EXPECT_EQ(stream->FlushData(true), StreamOk);
    EXPECT_EQ(readFile(path), "01234567abcd");
}

TEST(FileStream, SeeksBeyondTheEndButNotBeforeTheStart)
{
    const TemporaryDirectory folder;
    writeFile(folder.file("x"), "0123456789");
    const LVStreamRef stream = openFile(folder.file("x"), OpenRead);
    EXPECT_EQ(stream->MoveTo(20), 20u);
    // The length follows the position: the file has ten bytes, but the stream now counts 20.
    EXPECT_EQ(stream->GetLength(), 20u);

    const RecordingLog log;
    // 20 - 21 would be -1, so the position stays at 20. The number in brackets in the log is the
    // origin.
    EXPECT_EQ(stream->Seek(-21, SeekFromCurrent, nullptr), StreamFailed);
    EXPECT_EQ(stream->Seek(0, SeekOrigin(7), nullptr), StreamFailed);
    EXPECT_EQ(stream->GetPosition(), 20u);
    const std::vector<std::string> expected = {
        "ERROR error setting file position to -21 (1)",
        "ERROR error setting file position to 0 (7)",
    };
    EXPECT_EQ(log.lines(), expected);
}

TEST(FileStream, TellsWhenTheDeviceIsFull)
{
    const LVStreamRef full = openFile("/dev/full", OpenAppend);
    if (full.isNull())
        GTEST_SKIP() << "no /dev/full";
    // Starts at 1, so that the 0 below proves that a failed write sets the count.
    uint32_t count = 1;
    EXPECT_EQ(full->WriteData("x", 1, &count), StreamFailed);
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(full->FlushData(true), StreamFailed); // a device that cannot promise to keep anything
}

TEST(FileStream, OpensNothingButFilesAndNeverWaits)
{
    const TemporaryDirectory folder;
    ASSERT_EQ(mkfifo(folder.file("pipe").c_str(), 0600), 0);
    for (const std::string& path : {folder.file("pipe"), std::string("/dev/zero"), folder.path()}) {
        // Opening a pipe for reading normally waits for a writer. None comes here, so an open that
        // waits would hang the test.
        for (const StreamOpenMode mode : {OpenRead, OpenAppend})
            EXPECT_TRUE(openFile(path, mode).isNull()) << path;
    }
}

TEST(FileStream, OpensAFileDatedBeyond2038)
{
    const TemporaryDirectory folder;
    writeFile(folder.file("book"), "x");
    // In seconds since 1970, beyond 2147483647, where a signed 32-bit time ends.
    constexpr timespec kYear2100{4'102'444'800, 0};
    const timespec dates[] = {kYear2100, kYear2100};
    ASSERT_EQ(utimensat(AT_FDCWD, folder.file("book").c_str(), dates, 0), 0);
    EXPECT_FALSE(openFile(folder.file("book"), OpenRead).isNull());
}

TEST(FileStream, CountsTheReadsThatTheDeviceRefused)
{
    const TemporaryDirectory folder;
    writeFile(folder.file("book"), std::string(100, 'x'));
    const LVStreamRef stream = openFile(folder.file("book"), OpenRead);
    char bytes[200];
    EXPECT_EQ(stream->ReadFully(bytes, 200), 100u);
    EXPECT_EQ(LVFailedReadCount(stream), 0u); // that was its end
    stream->MoveTo(0);
    // Shrinks the file under the open stream, which still expects 100 bytes. Getting 50 counts as
    // a refused read, unlike the short read at the real end above.
    std::filesystem::resize_file(folder.file("book"), 50);
    EXPECT_EQ(stream->ReadFully(bytes, 100), 50u);
    EXPECT_EQ(LVFailedReadCount(stream), 1u);
}

} // namespace
