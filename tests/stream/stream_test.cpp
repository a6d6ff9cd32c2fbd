/*
 * Tests what the stream base classes build on top of a few virtual methods: name splitting,
 * length, whole numbers, check sums, automatic flushing and buffer windows. PieceStream supplies
 * those methods over a string and counts its reads, writes and syncs, so a test can see from
 * outside whether the base class touched the data again. Its small pieces force the base class to
 * repeat reads and writes until a request is complete.
 */
#include "stream/stream.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "core/checksum.h"
#include "core/text/string_convert.h"
#include "support/texts.h"

namespace {

// Plain bytes in any open mode. Moves at most `pieceSize` bytes at a time and can lose its last ones.
class PieceStream : public LVNamedStream {
public:
    // The mode is only stored for the base class; ReadData and WriteData here don't look at it.
    // The window and check sum tests depend on it.
    PieceStream(std::string bytes, StreamOpenMode mode, uint32_t pieceSize = 1000) : bytes(bytes), pieceSize(pieceSize)
    {
        _mode = mode;
    }

    StreamStatus ReadData(void* target, uint32_t count, uint32_t* countRead) override
    {
        ++reads;
        const uint32_t available = uint32_t(bytes.size()) - missing;
        // The inner min keeps the unsigned subtraction from wrapping when the position lies behind
        // the readable part: with 40000 bytes, 1 missing and position 40000 it gives 39999 - 39999
        // = 0. At the end the call thus reports 0 bytes and still StreamOk.
        count = std::min({count, pieceSize, available - std::min(position, available)});
        memcpy(target, bytes.data() + position, count);
        position += count;
        reportValue(countRead, count);
        return StreamOk;
    }
    StreamStatus WriteData(const void* source, uint32_t count, uint32_t* countWritten) override
    {
        count = std::min(count, pieceSize);
        // std::string::replace removes no more than is there, so this overwrites inside the string
        // and appends at its end. The position must not exceed the size, which Seek ensures.
        bytes.replace(position, count, static_cast<const char*>(source), count);
        position += count;
        ++writes;
        reportValue(countWritten, count);
        // The base class counts the written bytes here and may flush; its status becomes that of
        // the write, which is how a failed flush reaches the writer.
        return NoteBytesWritten(count);
    }
    StreamStatus Seek(int32_t offset, SeekOrigin origin, uint32_t* newPosition) override
    {
        // Indexed by the origin, so the values for start, current and end must be 0, 1 and 2.
        const uint32_t bases[] = {0, position, uint32_t(bytes.size())};
        // A negative offset works through unsigned wrap-around: -3 from the end of 10 bytes gives
        // 7, while -1 from the start gives 0xFFFFFFFF and fails. The position right behind the
        // last byte is allowed.
        if (bases[origin] + uint32_t(offset) > bytes.size())
            return StreamFailed;
        position = bases[origin] + uint32_t(offset);
        reportValue(newPosition, position);
        return StreamOk;
    }
    StreamStatus SetSize(uint32_t) override { return StreamNotImplemented; }
    bool AtEnd() override { return position >= bytes.size(); }
    StreamStatus FlushData(bool sync) override
    {
        // Adds one only for a flush that asks for sync; other flushes leave the count alone.
        syncs += sync;
        return flushStatus;
    }

    std::string bytes;
    uint32_t pieceSize;
    // Bytes at the end that still count for the size and for Seek but that ReadData doesn't
    // deliver. Must not exceed the size.
    uint32_t missing = 0;
    uint32_t position = 0;
    int reads = 0;
    int writes = 0;
    int syncs = 0;
    StreamStatus flushStatus = StreamOk;
};

using PieceStreamRef = LVCountedRef<PieceStream>;

TEST(NamedStream, SplitsItsNameAtTheLastDelimiter)
{
    const struct {
        const Char32* name;
        const char* path;
        const char* fileName;
    } cases[] = {
        {U"/mnt/books/war.fb2", "/mnt/books/", "war.fb2"},
        {U"C:\\books\\war.fb2", "C:\\books\\", "war.fb2"},
        {U"war.fb2", "", "war.fb2"},
        {U"a/b/", "a/", "b/"}, // the last character never splits
        {U"/", "", "/"},
        {U"", "", ""},
        {nullptr, "", ""},
    };
    for (const auto& c : cases) {
        const PieceStreamRef stream = new PieceStream("", OpenRead);
        // Sets a name with a path first, so that parts left over from it would show up in the
        // cases with an empty or null name.
        stream->SetObjectName(U"old/name");
        stream->SetObjectName(c.name);
        EXPECT_EQ(utf8(stream->path()), c.path);
        EXPECT_EQ(utf8(stream->fileName()), c.fileName);
        EXPECT_EQ(stream->GetObjectName() == nullptr, !c.name || !*c.name);
    }
}

TEST(Stream, TellsItsLengthWithoutMoving)
{
    const PieceStreamRef stream = new PieceStream("0123456789", OpenRead);
    stream->MoveTo(4);
    EXPECT_EQ(stream->GetLength(), 10u);
    EXPECT_EQ(stream->GetPosition(), 4u);
    // Position 10, right behind the last byte, can be reached; 11 can't.
    EXPECT_EQ(stream->MoveTo(11), kInvalidStreamPosition);
}

TEST(Stream, ReadsLittleEndianNumbersOnlyWhole)
{
    // With pieces of one byte each number has to be gathered from several reads. The lowest byte
    // comes first: 80 04 05 06 gives 0x06050480, and the 80 must not spread its sign into the
    // higher bytes.
    const PieceStreamRef stream = new PieceStream("\x01\x02\x80\x04\x05\x06\x07\xFF", OpenRead, 1);
    uint16_t two = 0;
    uint32_t four = 0;
    EXPECT_TRUE(stream->ReadU16(two));
    EXPECT_EQ(two, 0x0201);
    EXPECT_TRUE(stream->ReadU32(four));
    EXPECT_EQ(four, 0x06050480u);
    // One byte is left here, which is too few for a 16-bit number.
    stream->MoveTo(7);
    EXPECT_FALSE(stream->ReadU16(two));
    // Moves back because the failed read may have used up the last byte. FF must then come out as
    // 255 and not be mistaken for the -1 that marks the end.
    stream->MoveTo(7);
    EXPECT_EQ(stream->GetByte(), 0xFF);
    EXPECT_EQ(stream->GetByte(), -1);
}

TEST(Stream, ComputesItsCheckSumOnceAndStaysWhereItWas)
{
    // 40000 bytes in pieces of 1000 need many reads, and the sum must cover the text from its
    // first byte although the stream stands at 7.
    const std::string text(40000, 'x');
    const PieceStreamRef stream = new PieceStream(text, OpenRead);
    stream->MoveTo(7);
    uint32_t crc = 0;
    EXPECT_EQ(stream->ComputeCrc32(&crc), StreamOk);
    EXPECT_EQ(crc, updateCrc32(0, text.data(), text.size()));
    EXPECT_EQ(stream->GetPosition(), 7u);

    // An unchanged count shows that the second call answers from memory.
    const int reads = stream->reads;
    EXPECT_EQ(stream->ComputeCrc32(&crc), StreamOk);
    EXPECT_EQ(stream->reads, reads);
}

TEST(Stream, GivesNoCheckSumOfWhatItCannotRead)
{
    const PieceStreamRef cutOff = new PieceStream(std::string(40000, 'x'), OpenRead);
    // The stream says 40000 bytes but delivers 39999, so the sum can't be completed. The other
    // stream could be read whole and is refused for its open mode.
    cutOff->missing = 1;
    const PieceStreamRef written = new PieceStream("abc", OpenReadWrite);
    for (const PieceStreamRef& stream : {cutOff, written}) {
        // Starts at 1 so that the 0 set on failure can be seen.
        uint32_t crc = 1;
        EXPECT_EQ(stream->ComputeCrc32(&crc), StreamFailed);
        EXPECT_EQ(crc, 0u);
        cutOff->missing = 0; // a failure is remembered
        EXPECT_EQ(stream->ComputeCrc32(&crc), StreamFailed);
    }
}

TEST(Stream, FlushesByItselfAboveItsThreshold)
{
    const PieceStreamRef stream = new PieceStream("", OpenReadWrite);
    const std::string bytes(60, 'x');
    // The threshold itself doesn't flush yet: 60 + 40 = 100 stays, one more byte makes 101 and
    // syncs. The count then starts anew, so the next 60 bytes don't sync, and the 60 after them
    // make 120 and do.
    stream->SetAutoFlushThreshold(100);
    stream->WriteData(bytes.data(), 60, nullptr);
    stream->WriteData(bytes.data(), 40, nullptr);
    EXPECT_EQ(stream->syncs, 0);
    stream->WriteData(bytes.data(), 1, nullptr);
    EXPECT_EQ(stream->syncs, 1);
    stream->WriteData(bytes.data(), 60, nullptr);
    EXPECT_EQ(stream->syncs, 1);

    stream->flushStatus = StreamFailed; // what did not reach the device is told to the writer
    EXPECT_EQ(stream->WriteData(bytes.data(), 60, nullptr), StreamFailed);
}

TEST(StreamWindow, IsGivenByModeAndSize)
{
    const struct {
        StreamOpenMode mode;
        bool readable;
        bool writable;
    } cases[] = {
        {OpenNone, false, false}, {OpenClosed, false, false}, {OpenRead, true, false},
        {OpenWrite, false, true}, {OpenAppend, false, true},  {OpenReadWrite, false, true},
    };
    for (const auto& c : cases) {
        const PieceStreamRef stream = new PieceStream("0123456789", c.mode);
        // The windows begin at 2 and 3 and are 8 long: 2 + 8 = 10 just fits the ten bytes, 3 + 8 =
        // 11 does not.
        EXPECT_EQ(!stream->AcquireReadBuffer(2, 8).isNull(), c.readable) << c.mode;
        EXPECT_EQ(!stream->AcquireWriteBuffer(2, 8).isNull(), c.writable) << c.mode;
        EXPECT_TRUE(stream->AcquireReadBuffer(3, 8).isNull());
        EXPECT_TRUE(stream->AcquireWriteBuffer(3, 8).isNull());
        // 8 + 0xFFFFFFFA would wrap to 2 in 32 bits and look like a window inside the stream.
        EXPECT_TRUE(stream->AcquireReadBuffer(8, 0xFFFFFFFA).isNull()); // the sum passes 32 bits
    }
}

TEST(StreamWindow, WritesItsBytesBackOnce)
{
    // Pieces of 3 bytes make the window of 5 take more than one read to fill and more than one
    // write to store.
    const PieceStreamRef stream = new PieceStream("0123456789", OpenAppend, 3);
    LVStreamBufferRef window = stream->AcquireWriteBuffer(2, 5);
    ASSERT_FALSE(window.isNull());
    // A window for writing is filled with the present bytes first, so those left unchanged are
    // written back as they were.
    EXPECT_EQ(memcmp(window->GetReadableData(), "23456", 5), 0);
    memcpy(window->GetWritableData(), "abcde", 5);
    EXPECT_TRUE(window->Commit());
    EXPECT_EQ(stream->bytes, "01abcde789");

    // After a commit the window is used up: a second one succeeds without writing, and the length
    // is 0.
    const int writes = stream->writes;
    EXPECT_TRUE(window->Commit());
    EXPECT_EQ(stream->writes, writes);
    EXPECT_EQ(window->GetBufferLength(), 0u);

    window = stream->AcquireWriteBuffer(0, 1);
    window->GetWritableData()[0] = '#';
    window.clear(); // the end of the window commits too
    EXPECT_EQ(stream->bytes, "#1abcde789");
}

} // namespace
