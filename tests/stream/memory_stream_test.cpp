/*
 * Puts a stream held in memory through writing, reading, seeking, resizing and changes of its open
 * mode. The tests build their streams from nothing, from a copy of some bytes or from bytes that
 * stay with the caller, and share none of them. What a stream holds is mostly checked through one
 * helper, which moves to the start before it reads and so leaves the position behind the bytes it
 * read.
 */
#include "stream/memory_stream.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string readAll(LVStream& stream)
{
    stream.MoveTo(0);
    // The string is made long enough first and then cut to the count really read, so a short read
    // shows as a shorter text and not as question marks.
    std::string bytes(stream.GetLength(), '?');
    bytes.resize(stream.ReadFully(bytes.data(), uint32_t(bytes.size())));
    return bytes;
}

TEST(MemoryStream, KeepsEverythingWritten)
{
    const LVStreamRef stream = LVMemoryStream::createEmpty();
    std::string expected;
    for (int i = 0; i < 5000; ++i) {
        const std::string piece = std::to_string(i);
        expected += piece;
        // Numbers of one to four digits make 10 + 180 + 2700 + 16000 = 18890 bytes, so the stream
        // has to grow far beyond any single piece.
        ASSERT_EQ(stream->WriteData(piece.data(), uint32_t(piece.size()), nullptr), StreamOk);
    }
    // Starts at 1 so that the 0 below must come from the call: reading at the end succeeds and
    // gives nothing.
    uint32_t count = 1;
    char byte = 0;
    EXPECT_EQ(stream->ReadData(&byte, 1, &count), StreamOk);
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(readAll(*stream), expected);
}

TEST(MemoryStream, ModeDecidesWhatIsAllowed)
{
    // Appending starts behind the three bytes, the other modes at 0.
    const struct {
        StreamOpenMode mode;
        uint32_t position;
        StreamStatus read;
        StreamStatus write;
        StreamStatus resize;
    } cases[] = {
        {OpenRead, 0, StreamOk, StreamFailed, StreamFailed},
        {OpenWrite, 0, StreamFailed, StreamOk, StreamOk},
        {OpenAppend, 3, StreamFailed, StreamOk, StreamOk},
        {OpenReadWrite, 0, StreamOk, StreamOk, StreamOk},
    };
    for (const auto& c : cases) {
        const LVStreamRef stream = LVMemoryStream::copyFromBuffer("abc", 3, c.mode);
        char byte = 0;
        EXPECT_EQ(stream->GetOpenMode(), c.mode);
        EXPECT_EQ(stream->GetPosition(), c.position);
        EXPECT_EQ(stream->ReadData(&byte, 1, nullptr), c.read) << c.mode;
        EXPECT_EQ(stream->WriteData("x", 1, nullptr), c.write) << c.mode;
        EXPECT_EQ(stream->SetSize(10), c.resize) << c.mode;
    }
}

TEST(MemoryStream, CanBeReadAfterWritingInOneStep)
{
    const LVStreamRef written = LVMemoryStream::copyFromBuffer("abc", 3, OpenWrite);
    written->MoveTo(3);
    // The position was 3, yet the next byte is 'a': the change to reading also goes back to the
    // start. It works in this direction only, and not for a stream that createEmpty made.
    EXPECT_EQ(written->SetOpenMode(OpenRead), StreamOk);
    EXPECT_EQ(written->GetByte(), 'a');
    EXPECT_EQ(written->SetOpenMode(OpenWrite), StreamFailed);
    EXPECT_EQ(LVMemoryStream::createEmpty()->SetOpenMode(OpenRead), StreamFailed);
}

TEST(MemoryStream, SeeksOnlyInsideItsBytes)
{
    // Every seek starts from 5 in ten bytes. Position 10, just behind the last byte, is allowed
    // and 11 is not; a refused seek leaves 5. INT32_MIN has no positive counterpart, so code that
    // negates it would overflow. An origin of 7 is answered with success and position 0.
    const struct {
        int32_t offset;
        int origin;
        StreamStatus status;
        uint32_t position;
    } cases[] = {
        {10, SeekFromStart, StreamOk, 10},         {11, SeekFromStart, StreamFailed, 5},
        {-1, SeekFromStart, StreamFailed, 5},      {-5, SeekFromCurrent, StreamOk, 0},
        {-6, SeekFromCurrent, StreamFailed, 5},    {-1, SeekFromEnd, StreamOk, 9},
        {INT32_MIN, SeekFromEnd, StreamFailed, 5}, {3, 7, StreamOk, 0},
    };
    for (const auto& c : cases) {
        const LVStreamRef stream = LVMemoryStream::copyFromBuffer("0123456789", 10, OpenRead);
        stream->MoveTo(5);
        EXPECT_EQ(stream->Seek(c.offset, SeekOrigin(c.origin), nullptr), c.status);
        EXPECT_EQ(stream->GetPosition(), c.position);
    }
}

TEST(MemoryStream, GrowsWithZerosAndShrinksWithItsPosition)
{
    const LVStreamRef stream = LVMemoryStream::copyFromBuffer("abcdef", 6, OpenReadWrite);
    stream->MoveTo(6);
    // The position 6 would lie outside the two bytes left, so it comes back to 2.
    EXPECT_EQ(stream->SetSize(2), StreamOk);
    EXPECT_EQ(stream->GetPosition(), 2u);
    EXPECT_EQ(stream->SetSize(4), StreamOk);
    // The explicit length keeps the zeros in the expected string. The old 'c' and 'd' must not
    // come back.
    EXPECT_EQ(readAll(*stream), std::string("ab\0\0", 4));
    EXPECT_EQ(stream->SetSize(0xFFFFFFFF), StreamFailed);
    EXPECT_EQ(stream->GetLength(), 4u);
}

TEST(MemoryStream, ReadsTheCallersOwnBytes)
{
    char bytes[] = "abc";
    const LVStreamRef stream = LVMemoryStream::attachBuffer(bytes, 3);
    // The change shows in the stream because attachBuffer makes no copy, so the array has to
    // outlive the stream.
    bytes[0] = 'X';
    EXPECT_EQ(readAll(*stream), "Xbc");
    EXPECT_EQ(stream->WriteData("x", 1, nullptr), StreamFailed);
}

} // namespace
