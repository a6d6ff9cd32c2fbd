/*
 * Tests the helpers that make memory streams from texts, arrays, files and other streams, and the
 * one that copies from stream to stream. Most checks read a result back as a string through
 * contentOf. For copying, a SmallDevice takes the place of the target, so that short writes and a
 * full target can be produced at will.
 */
#include "stream/stream_tools.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <string>

#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

// Reads from the first byte wherever the stream stands, and leaves it behind the last byte read.
std::string contentOf(const LVStreamRef& stream)
{
    stream->MoveTo(0);
    std::string bytes(stream->GetLength(), '?');
    bytes.resize(stream->ReadFully(bytes.data(), uint32_t(bytes.size())));
    return bytes;
}

// A device with room for so many bytes, of which it takes seven at a time.
class SmallDevice : public LVStream {
public:
    explicit SmallDevice(uint32_t room) : _room(room) {}

    StreamStatus WriteData(const void* bytes, uint32_t count, uint32_t* countWritten) override
    {
        // Takes the least of what is offered, seven bytes and the room left. Once full it reports
        // 0 bytes with StreamOk, so the copier must notice the end by the count and not by the
        // status.
        count = std::min({count, 7u, _room - uint32_t(written.size())});
        written.append(static_cast<const char*>(bytes), count);
        reportValue(countWritten, count);
        return StreamOk;
    }
    StreamStatus ReadData(void*, uint32_t, uint32_t*) override { return StreamFailed; }
    StreamStatus Seek(int32_t, SeekOrigin, uint32_t*) override { return StreamFailed; }
    StreamStatus SetSize(uint32_t) override { return StreamFailed; }
    bool AtEnd() override { return false; }

    std::string written;

private:
    const uint32_t _room;
};

TEST(MemoryStreams, HoldTextsAsUtf8AndBytesAsTheyAre)
{
    EXPECT_EQ(contentOf(LVMemoryStreamFromText(U"Война")), "Война");
    EXPECT_EQ(contentOf(LVMemoryStreamFromArray(String8("abc"))), "abc");
    EXPECT_EQ(contentOf(LVMemoryStreamFromArray(String8())), "");
    // The length is given because a plain literal would end at its zero byte.
    EXPECT_EQ(contentOf(streamOf(std::string("a\0b", 3))), std::string("a\0b", 3));
    // Asked for OpenRead, the stream still reports OpenReadWrite.
    EXPECT_EQ(LVMemoryStreamFor(nullptr, 0, false, OpenRead)->GetOpenMode(), OpenReadWrite);
}

TEST(MemoryCopy, HoldsTheWholeStreamWhereverItStands)
{
    const LVStreamRef source = streamOf("0123456789");
    source->MoveTo(6);
    EXPECT_EQ(contentOf(LVMemoryCopyOfStream(source)), "0123456789");
}

TEST(MemoryCopy, TakesFromOneByteToTwoMebibytes)
{
    // The limit itself is still copied; an empty stream and one byte more than the limit give
    // null.
    constexpr size_t kLimit = 2 * 1024 * 1024;
    const struct {
        size_t size;
        bool copied;
    } cases[] = {{0, false}, {1, true}, {kLimit, true}, {kLimit + 1, false}};
    for (const auto& c : cases)
        EXPECT_EQ(!LVMemoryCopyOfStream(streamOf(std::string(c.size, 'x'))).isNull(), c.copied) << c.size;
    EXPECT_TRUE(LVMemoryCopyOfStream(nullptr).isNull());
}

TEST(MemoryCopy, OfAFileOutlivesTheFile)
{
    // Declared outside the block so that it is read only after the folder object is gone.
    LVStreamRef copy;
    {
        const TemporaryDirectory folder;
        // The temporary stream is destroyed at the end of this statement, which writes the content
        // out before the next line reads the file.
        std::ofstream(folder.file("x")) << "content";
        copy = LVReadFileIntoMemory(String32(folder.file("x").c_str()));
        EXPECT_TRUE(LVReadFileIntoMemory(String32(folder.file("missing").c_str())).isNull());
    }
    EXPECT_EQ(contentOf(copy), "content");
}

TEST(CopyStreamData, CopiesAllOrTellsHowFarItCame)
{
    // Built from ever larger numbers, so that a piece copied twice, left out or misplaced changes
    // the text.
    std::string text;
    while (text.size() < 50000)
        text += std::to_string(text.size());

    for (const size_t room : {size_t(0), size_t(20000), text.size()}) {
        const LVStreamRef source = streamOf(text);
        // The copy has to start at the first byte all the same, as the comparison with substr(0,
        // room) shows.
        source->MoveTo(100);
        const LVCountedRef<SmallDevice> device = new SmallDevice(uint32_t(room));
        // The result is the number of bytes the device took, here 0, 20000 or the whole text.
        EXPECT_EQ(LVCopyStreamData(device, source), room);
        EXPECT_EQ(device->written, text.substr(0, room));
    }
    EXPECT_EQ(LVCopyStreamData(LVStreamRef(), streamOf(text)), 0u);
    EXPECT_EQ(LVCopyStreamData(streamOf(text), LVStreamRef()), 0u);
}

} // namespace
