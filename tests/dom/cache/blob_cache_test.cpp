/*
 * Stores named blobs in memory and then in a cache file, and reads them back both from the same
 * cache and from a second one opened on the device's bytes. The device can be made to refuse
 * writes, which shows that a blob outlives a failed save. An empty blob reads the same as one that
 * was never added.
 */
#include "dom/cache/blob_cache.h"

#include <gtest/gtest.h>

#include "dom/cache/cache_file.h"
#include "support/faulty_device.h"

namespace {

class BlobCacheTest : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(file.create(device)); }

    void add(const Char32* name, std::string_view bytes)
    {
        blobs.addBlob(reinterpret_cast<const uint8_t*>(bytes.data()), int(bytes.size()), name);
    }
    static std::string read(const ldomBlobCache& cache, const Char32* name)
    {
        const LVStreamRef stream = cache.getBlob(name);
        char bytes[64];
        return stream ? std::string(bytes, stream->ReadFully(bytes, sizeof bytes)) : "(none)";
    }
    // As a later reading of the book finds it.
    std::string readSaved(const Char32* name)
    {
        CacheFile reopened(1, CacheCompression::Zlib);
        ldomBlobCache loaded;
        // The flush has to come first, since the reopened file sees only what has reached the
        // device.
        EXPECT_TRUE(file.flush(true) && reopened.open(new FaultyDevice(device->bytes)) &&
                    loaded.setCacheFile(&reopened));
        return read(loaded, name);
    }

    LVCountedRef<FaultyDevice> device = new FaultyDevice;
    CacheFile file{1, CacheCompression::Zlib};
    ldomBlobCache blobs;
};

} // namespace

TEST_F(BlobCacheTest, FindsBlobsInMemoryInTheFileAndAfterReopening)
{
    add(U"early", "one");
    add(U"empty", "");
    // The first blob of a name wins, so this one changes nothing.
    add(U"early", "same name");
    EXPECT_EQ(read(blobs, U"early"), "one");
    EXPECT_EQ(read(blobs, U"empty"), "(none)");

    ASSERT_TRUE(blobs.setCacheFile(&file));
    add(U"late", "two");
    EXPECT_EQ(read(blobs, U"early"), "one");
    EXPECT_EQ(read(blobs, U"late"), "two");

    ASSERT_EQ(blobs.saveToCache(DeadlineTimer()), SaveResult::Done);
    EXPECT_EQ(readSaved(U"early"), "one");
    EXPECT_EQ(readSaved(U"late"), "two");
    EXPECT_EQ(readSaved(U"empty"), "(none)");
    EXPECT_EQ(readSaved(U"Late"), "(none)");
}

TEST_F(BlobCacheTest, KeepsWhatAFullDiskRefusesAndSavesItLaterInSlices)
{
    ASSERT_TRUE(blobs.setCacheFile(&file));
    device->room = 0;
    add(U"a", "one");
    add(U"b", "two");
    EXPECT_EQ(blobs.saveToCache(DeadlineTimer()), SaveResult::Failed);
    EXPECT_EQ(read(blobs, U"b"), "two");

    device->room = UINT32_MAX;
    // With no time left each call still gets a little done, so the two blobs take two calls that
    // time out and a third that finishes.
    EXPECT_EQ(blobs.saveToCache(DeadlineTimer(0)), SaveResult::TimedOut);
    EXPECT_EQ(blobs.saveToCache(DeadlineTimer(0)), SaveResult::TimedOut);
    EXPECT_EQ(blobs.saveToCache(DeadlineTimer(0)), SaveResult::Done);
    EXPECT_EQ(readSaved(U"a"), "one");
    EXPECT_EQ(readSaved(U"b"), "two");
}

TEST_F(BlobCacheTest, RefusesAnIndexThatCountsMoreThanItHolds)
{
    // The bytes are a mark and a count of 0x7FFFFFFF, with no entry behind it.
    ASSERT_TRUE(file.write(CacheBlockType::BlobIndex, 0, "BLOBINDX\xFF\xFF\xFF\x7F", 12, false));
    EXPECT_FALSE(blobs.setCacheFile(&file));
}
