/*
 * Writes through a cache of blocks and compares what reaches the device under it. One test runs
 * random writes beside a plain string, and others look at the list of writes that FaultyDevice
 * keeps, each a position and a length. Data waits in the cache until a block has to make room, a
 * flush comes or the stream ends. So the tests look at the device before and after a flush, and
 * reads through the stream must show the waiting data at any time.
 */
#include "stream/block_write_stream.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <sstream>

#include "stream/file_stream.h"
#include "stream/stream_tools.h"
#include "support/faulty_device.h"
#include "support/temporary_directory.h"

namespace {

constexpr uint32_t kBlock = 100;
using Writes = std::vector<FaultyDevice::Write>;

// True only if the move reached the place and all bytes were taken, so a partial write counts as
// failed.
bool writeAt(LVStream& stream, uint32_t position, const std::string& text)
{
    return stream.MoveTo(position) == position &&
           stream.WriteFully(text.data(), uint32_t(text.size())) == uint32_t(text.size());
}

std::string readAt(LVStream& stream, uint32_t position, uint32_t count)
{
    std::string bytes(count, '?');
    stream.MoveTo(position);
    // Cut to what was really read: a read at the end comes back shorter, and a failed one empty.
    bytes.resize(stream.ReadFully(bytes.data(), count));
    return bytes;
}

// What a plain file would hold after the same writes, in a string beside it.
TEST(BlockWriteStream, FileHoldsInTheEndWhatWasWritten)
{
    const TemporaryDirectory folder;
    const std::string path = folder.file("cache");
    std::string expected(350, 'a');
    std::ofstream(path) << expected;

    std::minstd_rand random;
    for (int session = 0; session < 20; ++session) {
        const LVStreamRef file = LVFileStream::openFile(String32(path.c_str()), OpenAppend);
        // The cache size goes from 2 to 9 blocks. Both streams end with each session, so the next
        // one opens a file that must already hold everything, including what no flush has written.
        const LVStreamRef stream = LVWrapBlockWriteCache(file, kBlock, 2 + session % 8);
        for (int i = 0; i < 300; ++i) {
            // Usually at most the end itself, which appends. Every fiftieth write may start up to
            // 299 bytes after the end and leaves a gap.
            const uint32_t position = random() % (expected.size() + (i % 50 ? 1 : 300)); // sometimes beyond the end
            const std::string text(random() % (i % 10 ? 30 : 400), "ab\0"[random() % 3]);
            ASSERT_TRUE(writeAt(*stream, position, text));
            // An empty write doesn't lengthen the file, even beyond the end. Otherwise resize()
            // fills the gap with zeros, as the file must.
            if (!text.empty())
                expected.resize(std::max(expected.size(), position + text.size()));
            // An empty write beyond the end leaves the string shorter than the position, and
            // replace() would throw without the limit.
            expected.replace(std::min<size_t>(position, expected.size()), text.size(), text);

            const uint32_t from = random() % expected.size();
            ASSERT_EQ(readAt(*stream, from, 300), expected.substr(from, 300));
            ASSERT_EQ(stream->GetLength(), expected.size());
            if (i % 40 == 0) {
                // With no time left, a flush may leave blocks unwritten, so the session goes on
                // with some saved and some waiting.
                ASSERT_EQ(stream->FlushDataWithin(false, DeadlineTimer(0)), StreamOk);
            }
        }
    }
    std::stringstream content;
    content << std::ifstream(path).rdbuf();
    EXPECT_EQ(content.str(), expected);
}

TEST(BlockWriteStream, WritesOnlyWhatChanged)
{
    const std::string old(250, 'a');
    // "bbbb" at 98 changes the bytes 98 and 99 of the first block and 100 and 101 of the second,
    // and the later block is written first. A block is compared with its old content, so equal
    // bytes around a change aren't written.
    const struct {
        const char* what;
        uint32_t position;
        std::string text;
        Writes writes;
    } cases[] = {
        {"the same bytes", 0, old, {}},
        {"one byte amid equal ones", 0, std::string(70, 'a') + "b" + std::string(29, 'a'), {{70, 1}}},
        {"across two blocks", 98, "bbbb", {{100, 2}, {98, 2}}},
        {"one byte more", 250, "b", {{250, 1}}},
        {"a zero byte more", 250, std::string(1, '\0'), {{250, 1}}},
        {"some bytes after the end", 260, "b", {{250, 11}}}, // with the zeros between
    };
    for (const auto& c : cases) {
        auto* device = new FaultyDevice(old);
        LVBlockWriteStream stream(device, kBlock, 25);
        EXPECT_TRUE(writeAt(stream, c.position, c.text));
        EXPECT_EQ(device->writes, Writes()) << c.what;
        EXPECT_EQ(stream.FlushData(true), StreamOk);
        EXPECT_EQ(device->writes, c.writes) << c.what;
    }
}

TEST(BlockWriteStream, KeepsAFewBlocksAndWritesTheLeastUsedOne)
{
    auto* device = new FaultyDevice(std::string(10 * kBlock, 'a'));
    LVBlockWriteStream stream(device, kBlock, 4); // three blocks are kept
    // Nothing has been written yet, so each text is "b0", two bytes long. The second visit to
    // block 0 leaves block 1 as the one used longest ago, and that one must go when block 3 comes.
    for (const uint32_t block : {0, 1, 2, 0})
        writeAt(stream, block * kBlock, "b" + std::to_string(device->writes.size()));
    EXPECT_EQ(device->writes, Writes());
    writeAt(stream, 3 * kBlock, "b");
    EXPECT_EQ(device->writes, (Writes{{kBlock, 2}}));

    // A flush without time writes one block and leaves the others for the next.
    device->writes.clear();
    EXPECT_EQ(stream.FlushDataWithin(false, DeadlineTimer(0)), StreamOk);
    EXPECT_EQ(device->writes, (Writes{{3 * kBlock, 1}}));
    EXPECT_EQ(stream.FlushDataWithin(true, DeadlineTimer(0)), StreamOk);
    // The list was cleared before the first flush, so these are its one write and the two of the
    // blocks that remained, 0 and 2. Here the first argument is true, and both go out although the
    // time is over.
    EXPECT_EQ(device->writes.size(), 3u);
}

TEST(BlockWriteStream, NeverReportsLostDataAsSaved)
{
    const struct {
        const char* what;
        void (*breakDevice)(FaultyDevice&);
    } cases[] = {
        {"a full device", [](FaultyDevice& device) { device.room = 0; }},
        {"a device that can't be moved", [](FaultyDevice& device) { device.stuck = true; }},
        {"data lost on the way", [](FaultyDevice& device) { device.losesData = true; }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        std::string expected(10 * kBlock, 'a');
        auto* device = new FaultyDevice(expected);
        // Keeps the device alive after the stream in the inner scope has ended, since its bytes
        // are compared below.
        const LVStreamRef holder = device;
        {
            LVBlockWriteStream stream(device, kBlock, 3);
            for (uint32_t block = 1; block < 6; ++block) { // more than it keeps
                if (block == 3)
                    c.breakDevice(*device);
                // Only writes that were reported as done count as expected, so the stream may
                // refuse a write but must not lose one it accepted.
                if (writeAt(stream, block * kBlock, "new"))
                    expected.replace(block * kBlock, 3, "new");
            }
            EXPECT_EQ(stream.FlushData(true), StreamFailed);

            device->room = UINT32_MAX;
            device->stuck = device->losesData = false;
            // The device works again, and the accepted data must be readable, whether it lies in
            // the cache or on the device.
            EXPECT_EQ(readAt(stream, 0, 10 * kBlock), expected);
            // A failure isn't forgotten when the device recovers: later flushes report it too,
            // though they write what they can.
            EXPECT_EQ(stream.FlushDataWithin(false, DeadlineTimer(0)), StreamFailed);
            EXPECT_EQ(stream.FlushData(true), StreamFailed);
        }
        // Makes sure that a write accepted before the break is among those checked, or the next
        // comparison would prove little.
        EXPECT_EQ(expected.substr(2 * kBlock, 3), "new");
        EXPECT_EQ(device->bytes, expected); // nothing landed elsewhere, and what could be written later was
    }
}

TEST(BlockWriteStream, ReportsABlockThatCannotBeRead)
{
    auto* device = new FaultyDevice(std::string(3 * kBlock, 'a'));
    device->unreadableStart = kBlock;
    device->unreadableEnd = kBlock + 1;
    LVBlockWriteStream stream(device, kBlock, 25);
    // Only byte 100 is unreadable, but changing byte 150 needs the rest of its block, which can't
    // be had. The refused write leaves nothing behind, so the flush below succeeds with the other
    // block alone.
    EXPECT_FALSE(writeAt(stream, kBlock + 50, "b"));
    EXPECT_EQ(readAt(stream, kBlock, 1), "");
    EXPECT_TRUE(writeAt(stream, 2 * kBlock, "b"));
    EXPECT_EQ(stream.FlushData(true), StreamOk);
    EXPECT_EQ(device->writes, (Writes{{2 * kBlock, 1}}));
}

TEST(BlockWriteStream, SeeksAndResizesWithItsBaseStream)
{
    const LVStreamRef memory = LVMemoryStreamFor(nullptr, 0, false, OpenReadWrite);
    LVBlockWriteStream stream(memory, kBlock, 25);
    EXPECT_TRUE(writeAt(stream, 0, std::string(3 * kBlock, 'a')));
    EXPECT_EQ(stream.MoveTo(2 * kBlock), 2 * kBlock); // not in the memory stream yet
    EXPECT_EQ(stream.Seek(-1, SeekFromStart, nullptr), StreamFailed);
    EXPECT_EQ(stream.Seek(1, SeekFromEnd, nullptr), StreamFailed);
    // The two refused seeks, before the start and after the end, have left the position where
    // MoveTo() put it.
    EXPECT_EQ(stream.GetPosition(), 2 * kBlock);

    EXPECT_EQ(stream.SetSize(kBlock), StreamOk);
    EXPECT_EQ(stream.FlushData(true), StreamOk);
    // The blocks beyond 100 were still waiting when the size was cut. The flush must not write
    // them and make the stream grow again.
    EXPECT_EQ(memory->GetLength(), kBlock);
}

TEST(BlockWriteStream, WrapsOnlyWhatCanBeWritten)
{
    const LVStreamRef readOnly = LVMemoryStreamFromArray(String8("x"));
    EXPECT_EQ(LVWrapBlockWriteCache(readOnly, 16384, 25), readOnly);
    EXPECT_TRUE(LVWrapBlockWriteCache(nullptr, 16384, 25).isNull());
}

} // namespace
