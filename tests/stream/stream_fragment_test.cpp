/*
 * Checks that a fragment shows a range of another stream as a stream of its own, with positions
 * counted from the start of the range. One test reads two fragments of one base in turn, the other
 * runs a table of seeks from a fixed position and looks at the result, the status and the place
 * afterwards.
 */
#include "stream/stream_fragment.h"

#include <gtest/gtest.h>

#include "stream/stream_tools.h"

namespace {

// Shrinks the string to what ReadFully delivered, so a read cut short by the end shows as a
// shorter string and never as question marks.
std::string read(LVStream& stream, uint32_t count)
{
    std::string bytes(count, '?');
    bytes.resize(stream.ReadFully(bytes.data(), count));
    return bytes;
}

TEST(StreamFragment, ShowsOnlyItsRange)
{
    const LVStreamRef base = LVMemoryStreamFromArray("0123456789", 10);
    LVStreamFragment first(base, 0, 4);
    LVStreamFragment second(base, 4, 100); // reaches beyond the base stream
    // The reads alternate on purpose: both fragments share one base, so each must find its own
    // place again. The first goes on with "23" although the second has read "456" in between.
    EXPECT_EQ(read(first, 2), "01");
    EXPECT_EQ(read(second, 3), "456");
    EXPECT_EQ(read(first, 10), "23");
    EXPECT_TRUE(first.AtEnd());
    EXPECT_EQ(read(first, 1), "");
    EXPECT_EQ(read(second, 10), "789");
    EXPECT_EQ(first.GetLength(), 4u);
    EXPECT_EQ(first.WriteData("x", 1, nullptr), StreamNotImplemented);
}

TEST(StreamFragment, SeeksWithinItsRange)
{
    constexpr uint32_t kFails = kInvalidStreamPosition;
    const struct {
        uint32_t start;
        uint32_t size;
        int32_t offset;
        SeekOrigin origin;
        uint32_t reached; // from position 10
    } cases[] = {
        {50, 100, -1, SeekFromStart, kFails},
        {50, 100, 100, SeekFromStart, 100},
        {50, 100, 101, SeekFromStart, kFails},
        {50, 100, 90, SeekFromCurrent, 100},
        {50, 100, 91, SeekFromCurrent, kFails},
        {50, 100, -10, SeekFromCurrent, 0},
        {50, 100, -11, SeekFromCurrent, kFails},
        {50, 100, 0, SeekFromEnd, 100},
        {50, 100, 1, SeekFromEnd, kFails},
        {50, 100, -100, SeekFromEnd, 0},
        {50, 100, INT32_MIN, SeekFromEnd, kFails},
        {50, 100, 0, SeekOrigin(3), kFails},
        {0xFFFFFF00, 0x200, 0x100, SeekFromStart, kFails}, // no position of the base stream
    };
    // The base holds a single byte, yet seeks up to 100 succeed: the limit is the size given to
    // the fragment. In the last case 0xFFFFFF00 + 0x100 is 2^32, which 32 bits can't hold.
    const LVStreamRef base = LVMemoryStreamFromArray(String8("x"));
    for (const auto& c : cases) {
        LVStreamFragment fragment(base, c.start, c.size);
        fragment.MoveTo(10);
        uint32_t reached = kFails;
        const StreamStatus status = fragment.Seek(c.offset, c.origin, &reached);
        EXPECT_EQ(reached, c.reached) << c.offset << " from " << c.origin;
        EXPECT_EQ(status == StreamOk, c.reached != kFails);
        // A failed seek must leave the fragment at 10, where MoveTo put it.
        EXPECT_EQ(fragment.GetPosition(), c.reached == kFails ? 10 : c.reached);
    }
}

} // namespace
