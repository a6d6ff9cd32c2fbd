/*
 * Writes numbered blocks to a cache file, mostly on a device in memory, then opens the resulting
 * bytes anew, whole, cut or damaged, and checks that a block comes back right or not at all. Many
 * tests start from one small file with a plain and a packed block. A save needs the flush: from
 * the first change until it has succeeded the file is dirty and another opening refuses it. The
 * device records its writes and can run out of room or lose data.
 */
#include "dom/cache/cache_file.h"

#include <gtest/gtest.h>

#include <map>
#include <optional>
#include <random>

#include "core/fatal_error.h"
#include "core/pack_buffer.h"
#include "support/faulty_device.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

constexpr uint32_t kVersion = 20200824;
constexpr CacheBlockType kType = CacheBlockType::TextStorage;

// A cache file on a device in memory.
struct TestFile {
    explicit TestFile(std::string bytes = "", CacheCompression compression = CacheCompression::Zlib,
                      uint32_t version = kVersion)
        : device(new FaultyDevice(std::move(bytes))), file(version, compression)
    {
    }

    bool create() { return file.create(device); }
    bool open() { return file.open(device); }
    bool write(uint16_t index, const std::string& content, bool compress = false)
    {
        return file.write(kType, index, content.data(), int(content.size()), compress);
    }
    // No value means that the read failed, which an empty block must not be mistaken for.
    std::optional<std::string> read(uint16_t index)
    {
        PackBuffer buffer(0, true);
        if (!file.read(kType, index, buffer))
            return std::nullopt;
        return std::string(buffer.data(), buffer.data() + buffer.size());
    }
    uint32_t positionOf(uint16_t index) const { return file.findBlock(kType, index)->position; }

    LVCountedRef<FaultyDevice> device;
    CacheFile file;
};

const std::string kPlainBlock = "a block that is stored as it is";
const std::string kPackedBlock(3000, 'p');

std::string smallFile()
{
    TestFile made;
    EXPECT_TRUE(made.create() && made.write(0, kPlainBlock) && made.write(1, kPackedBlock, true) &&
                made.file.flush(true));
    return made.device->bytes;
}

bool holdsSmallFile(TestFile& opened)
{
    return opened.read(0) == kPlainBlock && opened.read(1) == kPackedBlock;
}

uint32_t numberAt(const std::string& bytes, size_t offset)
{
    uint32_t number;
    memcpy(&number, &bytes[offset], sizeof number);
    return number;
}

} // namespace

TEST(CacheFileTest, HasTheDocumentedLayout)
{
    const std::string bytes = smallFile();
    EXPECT_EQ(bytes.substr(0, 40), std::string("Lorivanter 3 Cache File v3.12.85: c0m1\n\0", 40));
    EXPECT_EQ(numberAt(bytes, 40), 0u);
    EXPECT_EQ(numberAt(bytes, 44), kVersion);
    EXPECT_EQ(numberAt(bytes, 48), bytes.size());
    EXPECT_EQ(numberAt(bytes, 56), 0xC007B00Cu);
    EXPECT_EQ(numberAt(bytes, 60), 1u);      // the index: type 1, number 0
    EXPECT_EQ(numberAt(bytes, 68), 3072u);   // behind two blocks of one unit
    EXPECT_EQ(numberAt(bytes, 76), 3u * 48); // it lists itself
    EXPECT_EQ(bytes.substr(1024, kPlainBlock.size()), kPlainBlock);
    // The second entry gives the size before packing, 3000, although the block takes up just one
    // unit of 1024 bytes.
    EXPECT_EQ(numberAt(bytes, 3072 + 48 + 40), kPackedBlock.size());
    EXPECT_EQ(bytes.back(), '\xFF');
}

// The number of blocks grows from session to session, so that the index has to move again and again.
TEST(CacheFileTest, KeepsRandomWritesOverManySessions)
{
    for (unsigned seed = 0; seed < 8; ++seed) {
        std::mt19937 random(seed);
        std::map<uint16_t, std::string> expected;
        std::string bytes;
        for (unsigned session = 1; session <= 12; ++session) {
            TestFile opened(bytes);
            ASSERT_TRUE(session == 1 ? opened.create() : opened.open()) << "seed " << seed << ", session " << session;
            for (unsigned i = 0; i < session * 15; ++i) {
                // Numbers repeat within and between sessions, so blocks are replaced by longer and
                // shorter ones as well as added. The twelfth session makes 180 writes among 720
                // numbers.
                const auto index = uint16_t(random() % (session * 60));
                std::string& content = expected[index];
                // About one in eight is empty. The others start as a run of one byte and get
                // random bytes at gaps of up to 16, so that packing has something to gain but not
                // everywhere.
                content.assign(random() % 8 ? random() % 3000 : 0, char(random()));
                for (size_t at = 0; at < content.size(); at += 1 + random() % 16)
                    content[at] = char(random());
                ASSERT_TRUE(opened.write(index, content, random() % 2));
            }
            for (const auto& [index, content] : expected)
                ASSERT_EQ(opened.read(index), content) << "seed " << seed << ", session " << session;
            ASSERT_TRUE(opened.file.flush(true));
            bytes = opened.device->bytes;
        }
    }
}

TEST(CacheFileTest, IsRefusedWhenCutAnywhereButInItsPadding)
{
    const std::string bytes = smallFile();
    for (size_t length = 0; length <= bytes.size(); ++length) {
        TestFile opened(bytes.substr(0, length));
        const bool opens = opened.open();
        // A file that lacks up to 4095 bytes still opens and must give both blocks; from 4096 on
        // it is refused.
        ASSERT_EQ(opens, bytes.size() - length <= 4095) << length;
        ASSERT_TRUE(!opens || holdsSmallFile(opened)) << length;
    }
}

TEST(CacheFileTest, NeverGivesWrongBytesWhicheverByteIsChanged)
{
    const std::string bytes = smallFile();
    testing::internal::CaptureStdout();
    // The range takes in the header, both blocks and the three entries of the index, with the
    // space of a fourth after them.
    for (size_t at = 0; at < 3072 + 4 * 48; ++at) {
        for (const char change : {'\x01', '\x04', '\x80'}) {
            std::string damaged = bytes;
            damaged[at] ^= change;
            TestFile opened(damaged);
            if (!opened.open())
                continue;
            // A change in the first 48 bytes or in the plain block's content must stop the
            // opening. Elsewhere the file may still open, but then its blocks have to be right.
            EXPECT_FALSE(at < 48 || (at >= 1024 && at < 1024 + kPlainBlock.size())) << at;

            // What was changed is never used, not even by the next save.
            EXPECT_TRUE(opened.write(2, "one more") && opened.file.flush(true)) << at;
            TestFile reopened(opened.device->bytes);
            EXPECT_TRUE(reopened.open() && holdsSmallFile(reopened) && reopened.read(2) == "one more") << at;
        }
    }
    testing::internal::GetCapturedStdout();
}

TEST(CacheFileTest, WithoutChecksOnOpeningADamagedBlockFailsWhenItIsRead)
{
    std::string bytes = smallFile();
    // The two blocks start one and two units into the file, so this damages the first byte of
    // each.
    bytes[1024] ^= 1;
    bytes[2048] ^= 1;
    TestFile opened(bytes);
    setCacheFileChecksEnabled(false);
    const bool opens = opened.open();
    // Switched on again before the assertion, which could leave the test at once and carry the
    // setting into the next ones.
    setCacheFileChecksEnabled(true);

    ASSERT_TRUE(opens);
    EXPECT_EQ(opened.read(0), std::nullopt);
    EXPECT_EQ(opened.read(1), std::nullopt);
}

TEST(CacheFileTest, IsRefusedForAnotherVersionOrCompression)
{
    EXPECT_FALSE(TestFile(smallFile(), CacheCompression::Zlib, kVersion - 1).open());
    EXPECT_FALSE(TestFile(smallFile(), CacheCompression::None).open());

    TestFile unpacked("", CacheCompression::None);
    // Packing is asked for, but the file is set to none, so the 3000 bytes appear in it as they
    // are.
    ASSERT_TRUE(unpacked.create() && unpacked.write(0, kPackedBlock, true) && unpacked.file.flush(true));
    EXPECT_NE(unpacked.device->bytes.find(kPackedBlock), std::string::npos);
    EXPECT_TRUE(TestFile(unpacked.device->bytes, CacheCompression::None).open());
}

TEST(CacheFileTest, IsDirtyFromTheFirstChangeToTheEndOfTheSave)
{
    TestFile opened(smallFile());
    ASSERT_TRUE(opened.open());
    // Equal content causes no write at all, not even of the flag, so the first write recorded
    // later belongs to the real change.
    ASSERT_TRUE(opened.write(1, kPackedBlock, true) && opened.file.flush(true));
    EXPECT_TRUE(opened.device->writes.empty()) << "the block holds these bytes already";

    ASSERT_TRUE(opened.write(0, "changed"));
    EXPECT_EQ(opened.device->writes.front().position, 0u) << "the flag goes first";
    EXPECT_FALSE(TestFile(opened.device->bytes).open());

    ASSERT_TRUE(opened.file.flush(true));
    EXPECT_TRUE(TestFile(opened.device->bytes).open());
}

TEST(CacheFileTest, StaysDirtyWhenTheDeviceLosesData)
{
    TestFile made;
    ASSERT_TRUE(made.create() && made.write(0, kPlainBlock));
    made.device->losesData = true;

    // The failed flush leaves the file dirty, so it is refused rather than read with gaps.
    EXPECT_FALSE(made.file.flush(true));
    EXPECT_FALSE(TestFile(made.device->bytes).open());
}

TEST(CacheFileTest, WritesABlockAgainAfterAFailure)
{
    TestFile made;
    ASSERT_TRUE(made.create() && made.write(0, "first"));
    made.device->room = 0;
    EXPECT_FALSE(made.write(0, "other"));
    // After a failed write the block gives neither its old nor its new content. Writing the same
    // bytes again must really write them and not count as unchanged.
    EXPECT_EQ(made.read(0), std::nullopt);

    made.device->room = UINT32_MAX;
    EXPECT_TRUE(made.write(0, "other"));
    EXPECT_EQ(made.read(0), "other");
}

TEST(CacheFileTest, PutsABlockIntoTheSmallestFreePlaceThatFits)
{
    TestFile made;
    ASSERT_TRUE(made.create() && made.write(0, std::string(3000, 'a')) && made.write(1, std::string(2000, 'b')));
    const uint32_t large = made.positionOf(0), small = made.positionOf(1);
    // Both blocks outgrow their places, which leaves three units free at the first and two at the
    // second.
    ASSERT_TRUE(made.write(0, std::string(5000, 'a')) && made.write(1, std::string(5000, 'b')));
    const uint32_t size = made.file.fileSize();

    ASSERT_TRUE(made.write(2, std::string(1500, 'c')) && made.write(3, "d"));
    // 1500 bytes need two units and fill the smaller place, so the single byte goes to the larger
    // one and the file does not grow.
    EXPECT_EQ(made.positionOf(2), small);
    EXPECT_EQ(made.positionOf(3), large);
    EXPECT_EQ(made.file.fileSize(), size);
}

TEST(CacheFileTest, AddsNoBlockInsideTheLastOneOfAShortenedFile)
{
    const std::string bytes = smallFile();
    TestFile opened(bytes.substr(0, bytes.size() - 4000));
    ASSERT_TRUE(opened.open() && opened.write(2, "new"));
    // The last block still claims its full length, so the new one goes behind that and not at the
    // end of the shortened file.
    EXPECT_EQ(opened.positionOf(2), bytes.size());
}

TEST(CacheFileTest, OpensByPathAndShowsABlockAsAStream)
{
    const TemporaryDirectory directory;
    const String32 path = text32(directory.file("book.zrq"));
    {
        CacheFile made(kVersion, CacheCompression::Zlib);
        ASSERT_TRUE(made.createFile(path) && made.write(kType, 7, "picture", 7, false) &&
                    made.write(kType, 8, "", 0, false) && made.flush(true));
    }
    CacheFile opened(kVersion, CacheCompression::Zlib);
    ASSERT_TRUE(opened.openFile(path));
    setFatalCleanupFile(nullptr);

    char bytes[16];
    EXPECT_EQ(std::string(bytes, opened.openBlockStream(kType, 7)->ReadFully(bytes, sizeof bytes)), "picture");
    // An empty block and one that was never written both give no stream.
    EXPECT_FALSE(opened.openBlockStream(kType, 8));
    EXPECT_FALSE(opened.openBlockStream(kType, 9));
}
