/*
 * Reads a device through a cache of pages of 4096 bytes and checks both the bytes and how often
 * the device was asked. The content comes from numberedBytes(), and readAt() returns just as many
 * bytes as arrived, so short reads show in the comparison. FaultyDevice counts its reads and can
 * refuse a range, which shows what is kept and how far a failure reaches.
 */
#include "stream/cached_stream.h"

#include <gtest/gtest.h>

#include <random>

#include "stream/stream_tools.h"
#include "support/faulty_device.h"

namespace {

constexpr uint32_t kPage = 4096;

std::string numberedBytes(uint32_t count)
{
    std::string bytes(count, 0);
    // With i * 31 alone the bytes would repeat after 256 and all pages would be equal, so a wrong
    // page would go unseen. The second term makes them differ: byte 0 is 0, byte 4096 is 16.
    for (uint32_t i = 0; i < count; ++i)
        bytes[i] = char(i * 31 + i / 251);
    return bytes;
}

std::string readAt(LVStream& stream, uint32_t position, uint32_t count)
{
    std::string bytes(count, '?');
    uint32_t got = 0;
    stream.MoveTo(position);
    stream.ReadData(bytes.data(), count, &got);
    bytes.resize(got);
    return bytes;
}

TEST(CachedStream, ReadsWhatTheFileHolds)
{
    const std::string content = numberedBytes(20 * kPage + 77);
    const LVStreamRef device = new FaultyDevice(content);
    for (const uint32_t bufferSize : {512u, 5 * kPage, 100 * kPage}) {
        LVCachedStream stream(device, bufferSize);
        std::minstd_rand random;
        for (int i = 0; i < 500; ++i) {
            const uint32_t position = random() % content.size();
            // Every tenth read may be ten pages long, more than the two smaller buffers hold. Near
            // the end both the stream and substr() give fewer bytes.
            const uint32_t count = 1 + random() % (i % 10 ? 100 : 10 * kPage);
            ASSERT_EQ(readAt(stream, position, count), content.substr(position, count));
        }
        EXPECT_EQ(stream.ReadData(nullptr, 0, nullptr), StreamFailed);
        EXPECT_EQ(stream.Seek(1, SeekFromEnd, nullptr), StreamFailed);
    }
}

TEST(CachedStream, ReadsRunsOfPagesAtOnceAndKeepsThem)
{
    auto* device = new FaultyDevice(numberedBytes(10000));
    LVCachedStream stream(device, 512); // three pages, the least
    // 10000 bytes lie in three pages. Asking for the last byte brings in all of them with one
    // read, so the next call needs no device.
    readAt(stream, 9999, 1);
    EXPECT_EQ(device->reads, 1);
    readAt(stream, 0, 10000);
    EXPECT_EQ(device->reads, 1);
}

TEST(CachedStream, UnreadablePageFailsOnlyReadsOfItself)
{
    auto* device = new FaultyDevice(numberedBytes(8 * kPage));
    device->unreadableStart = 2 * kPage;
    device->unreadableEnd = 3 * kPage;
    LVCachedStream stream(device, 5 * kPage);
    EXPECT_EQ(readAt(stream, 3 * kPage, 10), device->bytes.substr(3 * kPage, 10));
    // The read stops before the bad page and keeps what came before it. The position is then at
    // that page, so the next single byte fails.
    EXPECT_EQ(readAt(stream, kPage, 3 * kPage).size(), kPage);

    char byte;
    testing::internal::CaptureStderr();
    EXPECT_EQ(stream.ReadData(&byte, 1, nullptr), StreamFailed);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "cannot fill fragment 0 .. 2\n");
}

TEST(CachedStream, WrapsOnlyForABufferWorthIt)
{
    const LVStreamRef stream = LVMemoryStreamFromArray(String8("x"));
    EXPECT_EQ(LVWrapCachedStream(stream, 511), stream);
    EXPECT_NE(LVWrapCachedStream(stream, 512), stream);
    EXPECT_TRUE(LVWrapCachedStream(nullptr, 512).isNull());
}

} // namespace
