/*
 * Packs short texts and one long random one into ZIP archives in memory and checks what the stream
 * of the unpacked member gives. openMember() goes through the archive's container to reach the
 * member "a". To damage an archive, a test overwrites bytes at fixed offsets before opening it;
 * these count from the start of the member's local header, so they hold only while that header
 * comes first in the archive.
 */
#include "stream/zip/zip_member_stream.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "core/checksum.h"
#include "stream/stream_tools.h"
#include "stream/zip/zip_archive.h"
#include "support/recording_log.h"
#include "support/zip_writer.h"

namespace {

// A text longer than what the stream keeps for going back, and hard to pack.
const std::string& longText()
{
    static const std::string text = [] {
        std::mt19937 random(1);
        std::string letters(400000, 0);
        // Sixteen letters carry 4 bits each, so 400000 of them need close to 200000 packed bytes.
        for (char& letter : letters)
            letter = char('a' + random() % 16);
        return letters;
    }();
    return text;
}

LVStreamRef openMember(const std::string& zip)
{
    const LVContainerRef archive = LVOpenArchiveFromStream(LVMemoryStreamFromArray(zip.data(), uint32_t(zip.size())));
    return archive->OpenItemStream(U"a", OpenRead);
}

TEST(ZipMember, ReadsTheSameWhereverItGoes)
{
    const std::string& text = longText();
    const LVStreamRef member = openMember(makeZip({{.name = "a", .content = text}}));
    ASSERT_EQ(member->GetLength(), text.size());

    std::mt19937 random(2);
    for (int i = 0; i < 300; ++i) {
        // The added 1 lets the place be the very end, where the read must still succeed and give
        // no bytes.
        const auto place = uint32_t(random() % (text.size() + 1));
        const auto wanted = uint32_t(random() % 30000);
        ASSERT_EQ(member->MoveTo(place), place);
        std::string piece(wanted, 0);
        uint32_t count = 0;
        ASSERT_EQ(member->ReadData(piece.data(), wanted, &count), StreamOk);
        piece.resize(count);
        ASSERT_EQ(piece, text.substr(place, wanted));
        ASSERT_EQ(member->GetPosition(), place + count);
        ASSERT_EQ(member->AtEnd(), place + count == text.size());
    }
    EXPECT_EQ(member->Seek(1, SeekFromEnd, nullptr), StreamFailed);
    EXPECT_EQ(member->Seek(-1, SeekFromStart, nullptr), StreamFailed);
}

TEST(ZipMember, DamagedEndsWhereNothingMoreCanBeUnpacked)
{
    const std::string& text = longText();
    std::string zip = makeZip({{.name = "a", .content = text}});
    // Offset 18 holds the packed size, low byte first: 00 00 02 00 is 131072 bytes, or about
    // 262144 letters, which lies between the two bounds below. The explicit length is needed
    // because the literal begins with a zero.
    zip.replace(18, 4, std::string("\0\0\2\0", 4)); // 128 KiB of packed data; half a byte makes a letter
    const LVStreamRef member = openMember(zip);

    std::string content(text.size(), 0);
    const uint32_t sound = member->ReadFully(content.data(), uint32_t(content.size()));
    ASSERT_GT(sound, 200000u);
    ASSERT_LT(sound, text.size());
    EXPECT_EQ(content.substr(0, sound), text.substr(0, sound));

    // Going back after the damage was met must work, and the failed seeks must leave the position
    // at 100.
    EXPECT_EQ(member->MoveTo(100), 100u);
    EXPECT_EQ(member->Seek(int32_t(sound + 1), SeekFromStart, nullptr), StreamFailed);
    EXPECT_EQ(member->Seek(0, SeekFromEnd, nullptr), StreamFailed);
    EXPECT_EQ(member->GetByte(), text[100]);
}

TEST(ZipMember, KnowsItsCheckSum)
{
    // A wrong check sum in the header shows that nothing is computed.
    std::string zip = makeZip({{.name = "a", .content = "abc"}});
    zip.replace(14, 4, "\1\2\3\4");
    uint32_t crc = 0;
    EXPECT_EQ(openMember(zip)->ComputeCrc32(&crc), StreamOk);
    EXPECT_EQ(crc, 0x04030201u);

    const LVStreamRef streamed = openMember(makeZip({{.name = "a", .content = "abc", .isStreamed = true}}));
    // The sum must cover the whole member although the position is 1, and the position must
    // survive it: the next byte is still 'b'.
    streamed->MoveTo(1);
    EXPECT_EQ(streamed->ComputeCrc32(&crc), StreamOk);
    EXPECT_EQ(crc, updateCrc32(0, "abc", 3));
    EXPECT_EQ(streamed->GetByte(), 'b');
}

TEST(ZipMember, PromisesNoMoreThanItsDataCanHold)
{
    std::string zip = makeZip({{.name = "a", .content = "abc"}});
    zip.replace(22, 4, "\xFF\xFF\xFF\x7F");
    EXPECT_LT(openMember(zip)->GetLength(), 10000u);
    // This is 0x80010101, too large for a signed 32-bit size. A zero byte would cut the literal
    // short.
    zip.replace(22, 4, "\1\1\1\x80");
    EXPECT_FALSE(openMember(zip));
}

} // namespace

TEST(ZipMember, DamagedDataAreLoggedOnceWithTheMembersName)
{
    std::string zip = makeZip({{.name = "a", .content = longText()}});
    // The packed data begin at 31, after a header of 30 bytes and the one-letter name. Their first
    // bits now ask for a block type that deflate doesn't have.
    zip.replace(31, 100, 100, '\xFF');
    const LVStreamRef member = openMember(zip);
    const RecordingLog log(ZRLog::WARN);
    std::string bytes(member->GetLength(), 0);
    for (int i = 0; i < 2; ++i)
        EXPECT_LT(member->ReadFully(bytes.data(), uint32_t(bytes.size())), bytes.size());
    EXPECT_EQ(log.lines(), std::vector<std::string>{"ERROR ZIP member a is cut short: invalid block type"});
}
