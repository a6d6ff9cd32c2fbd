/*
 * Checks a stream that works on a file mapped to memory. The fixture writes ten digits before each
 * test and reads the file back from disk, so what was changed through the mapping is looked for in
 * the file itself. Reading, writing and seeking stay within the mapped size. Windows into the
 * mapping live on when the stream is resized or closed, but give null while they lie outside.
 */
#include "stream/mapped_file_stream.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "support/recording_log.h"
#include "support/temporary_directory.h"

namespace {

class MappedFileStream : public testing::Test {
protected:
    MappedFileStream() { std::ofstream(path) << "0123456789"; }
    LVStreamRef open(StreamOpenMode mode, uint32_t minimumSize = 0)
    {
        return LVOpenMappedFileStreamUtf8(String8(path.c_str()), mode, minimumSize);
    }
    std::string content() const
    {
        // The '?' filling shows up wherever fewer bytes are read than the file size promises.
        std::string bytes(std::filesystem::file_size(path), '?');
        std::ifstream(path).read(bytes.data(), std::streamsize(bytes.size()));
        return bytes;
    }

    // Must stay above `path`, which is built from it: members are initialised in the order of
    // their declaration.
    TemporaryDirectory folder;
    const std::string path = folder.file("книга");
};

TEST_F(MappedFileStream, ReadsAndWritesWithinTheFile)
{
    const LVStreamRef stream = open(OpenAppend);
    char bytes[100];
    uint32_t count = 0;
    EXPECT_EQ(stream->MoveTo(6), 6u);
    EXPECT_EQ(stream->WriteData("abcdefgh", 8, &count), StreamOk);
    // From 6 there is room for four of the eight bytes, and a partial write succeeds. With no room
    // at all the call fails, as does a read at the end.
    EXPECT_EQ(count, 4u);
    EXPECT_EQ(stream->WriteData("x", 1, nullptr), StreamFailed);
    EXPECT_EQ(stream->MoveTo(4), 4u);
    EXPECT_EQ(stream->ReadData(bytes, sizeof bytes, &count), StreamOk);
    EXPECT_EQ(std::string(bytes, count), "45abcd");
    EXPECT_EQ(stream->ReadData(bytes, 1, &count), StreamFailed);
    EXPECT_EQ(stream->Seek(1, SeekFromEnd, nullptr), StreamFailed);
    EXPECT_EQ(content(), "012345abcd");
    EXPECT_EQ(open(OpenRead)->WriteData("x", 1, nullptr), StreamFailed);
}

TEST_F(MappedFileStream, ResizingKeepsEveryByte)
{
    const LVStreamRef stream = open(OpenAppend, 1000);
    EXPECT_EQ(content(), "0123456789" + std::string(990, '\0'));
    const LVStreamBufferRef window = stream->AcquireWriteBuffer(500, 4);
    memcpy(window->GetWritableData(), "abcd", 4);

    // The window covers 500 to 503, so a size of 502 cuts it in two and 504 makes it whole again.
    // The file itself keeps its 1000 bytes, which is why "abcd" is still there.
    EXPECT_EQ(stream->SetSize(502), StreamOk);
    EXPECT_EQ(window->GetReadableData(), nullptr); // no longer inside
    EXPECT_EQ(stream->SetSize(504), StreamOk);
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(window->GetReadableData()), 4), "abcd");
    EXPECT_EQ(content().size(), 1000u);

    EXPECT_EQ(stream->SetSize(0), StreamFailed); // nothing to map: closed for good
    EXPECT_EQ(stream->GetOpenMode(), OpenNone);
    EXPECT_EQ(window->GetReadableData(), nullptr);
}

TEST_F(MappedFileStream, GivesWindowsOnlyWithinTheFile)
{
    // In 32 bits 5 + 0xFFFFFFFF wraps round to 4, which looks like an end inside the file, so a
    // check of the plain sum would let that window through.
    const struct {
        uint32_t position;
        uint32_t length;
        bool given;
    } cases[] = {{0, 10, true}, {9, 1, true}, {0, 0, false}, {0, 11, false}, {5, 0xFFFFFFFF, false}};
    const LVStreamRef stream = open(OpenRead);
    for (const auto& c : cases) {
        EXPECT_EQ(!stream->AcquireReadBuffer(c.position, c.length).isNull(), c.given) << c.position << ' ' << c.length;
        EXPECT_TRUE(stream->AcquireWriteBuffer(c.position, c.length).isNull());
    }
}

TEST_F(MappedFileStream, OpensOnlyWhatItCanMap)
{
    EXPECT_TRUE(open(OpenReadWrite).isNull());
    EXPECT_EQ(open(OpenAppend, LVFileMappedStream::kMustExist)->GetLength(), 10u);
    // A mapping cannot have length zero, so an empty file does not open even for reading.
    std::filesystem::resize_file(path, 0);
    const RecordingLog log;
    EXPECT_TRUE(open(OpenRead).isNull());
    EXPECT_TRUE(log.has("ERROR Cannot map file " + path + " to memory"));
    std::filesystem::remove(path);
    // kMustExist takes the place of the minimum size and keeps OpenAppend from creating the file.
    EXPECT_TRUE(open(OpenAppend, LVFileMappedStream::kMustExist).isNull());
    EXPECT_FALSE(std::filesystem::exists(path));
}

} // namespace
