/*
 * Tests the buffer that packs values into bytes and reads them back. The put and get calls can be
 * chained and move one shared position, so reading needs a rewind() first and the same order as
 * writing. An error sticks and turns the calls after it into no-ops, so a chain can be checked
 * once at its end.
 */
#include "core/pack_buffer.h"

#include <gtest/gtest.h>

#include "core/text/string_convert.h"

namespace {

// Takes the bytes up to the position, as the buffer itself may be larger.
std::string bytesOf(const PackBuffer& buffer)
{
    return std::string(reinterpret_cast<const char*>(buffer.data()), size_t(buffer.position()));
}

} // namespace

TEST(PackBuffer, StoresLittleEndianValues)
{
    PackBuffer buffer(0, true);
    buffer.putUInt16(0x1234).putInt32(-2).putBool(true).putString8(String8()).putString32(String32(U"é"));
    // A text is stored as a two-byte length and its UTF-8 bytes: the empty one is 00 00, and "é"
    // is 02 00 C3 A9. The 13 is given because the literal contains zeros.
    EXPECT_EQ(std::string("\x34\x12\xFE\xFF\xFF\xFF\x01\x00\x00\x02\x00\xC3\xA9", 13), bytesOf(buffer));

    uint16_t small = 0;
    int32_t number = 0;
    bool flag = false;
    String8 empty("x");
    String32 text;
    buffer.rewind();
    buffer.getUInt16(small).getInt32(number).getBool(flag).getString8(empty).getString32(text);
    EXPECT_EQ(0x1234, small);
    EXPECT_EQ(-2, number);
    EXPECT_TRUE(flag);
    EXPECT_TRUE(empty.isEmpty());
    EXPECT_TRUE(text == U"é");
}

TEST(PackBuffer, KeepsTextsOfAnyLength)
{
    for (const int length : {0xFFFE, 0xFFFF, 0x10000, 200000}) {
        String8 text;
        text.appendRepeated('x', length);
        PackBuffer buffer(0, true);
        buffer.putString8(text).putUInt8(7);
        // Up to 0xFFFE the length takes two bytes. From 0xFFFF on, that value is a marker with a
        // four-byte length behind it, so six bytes. The extra one is the 7 put last.
        EXPECT_EQ(length + (length < 0xFFFF ? 3 : 7), buffer.position());

        String8 back;
        uint8_t behind = 0;
        buffer.rewind();
        buffer.getString8(back).getUInt8(behind);
        EXPECT_TRUE(back == text) << length;
        // The byte behind the text shows that reading stopped at exactly the right place.
        EXPECT_EQ(7, behind);
    }
}

TEST(PackBuffer, DoesNotGrowForADamagedLength)
{
    // Of the 14 bytes the marker and length take six, which leaves eight. So 9 is the smallest
    // length that is too large, and INT32_MAX would overflow if added to the position.
    for (const int32_t length : {-1, 9, INT32_MAX}) {
        PackBuffer buffer(14, true);
        buffer.putUInt16(0xFFFF).putInt32(length);
        buffer.rewind();
        String8 text("old");
        buffer.getString8(text);
        EXPECT_TRUE(buffer.hasError()) << length;
        EXPECT_TRUE(text == "old");
        EXPECT_EQ(14, buffer.size());
    }
}

TEST(PackBuffer, GrowsInLargeSteps)
{
    PackBuffer buffer(0, true);
    buffer.putUInt32(1);
    // The four bytes needed and 16384 more.
    EXPECT_EQ(16388, buffer.size());
    while (buffer.position() < 16388)
        buffer.putUInt32(0);
    buffer.putUInt8(1);
    // The full buffer needs 16389 bytes and gets another 16388 on top.
    EXPECT_EQ(2 * 16388 + 1, buffer.size());
    EXPECT_FALSE(buffer.hasError());
}

TEST(PackBuffer, AnErrorStopsEverythingAfterIt)
{
    uint8_t bytes[3] = {7, 7, 7};
    PackBuffer buffer(bytes, 3);
    // Four bytes don't fit into three. The single byte after them would, but the error already
    // stops it, and the array stays untouched.
    buffer.putUInt32(0).putUInt8(0);
    EXPECT_TRUE(buffer.hasError());
    EXPECT_EQ(0, buffer.position());
    uint8_t value = 1;
    buffer.getUInt8(value);
    EXPECT_EQ(1, value);
    EXPECT_EQ(7, bytes[0]);

    PackBuffer other(0, true);
    // Asks for a checksum over one byte when nothing has been written.
    other.putCrc(1);
    EXPECT_TRUE(other.hasError());
}

TEST(PackBuffer, BlocksNestAndAreChecked)
{
    PackBuffer buffer(0, true);
    buffer.putMagic("OUTR");
    const int inner = buffer.position();
    buffer.putMagic("INNR").putUInt32(42);
    buffer.putCrc(buffer.position() - inner);
    // The outer checksum covers everything so far, the inner block's checksum included.
    buffer.putCrc(buffer.position());

    const auto read = [](PackBuffer& from) {
        uint32_t value = 0;
        if (!from.checkMagic("OUTR"))
            return false;
        const int start = from.position();
        from.checkMagic("INNR");
        from.getUInt32(value);
        // The order matters: the first check moves the position past the inner checksum, and the
        // second takes its length from there.
        return from.checkCrc(from.position() - start) && from.checkCrc(from.position()) && value == 42;
    };
    buffer.rewind();
    EXPECT_TRUE(read(buffer));

    buffer.reset();
    // Changes one bit inside the inner block, which both checksums cover.
    buffer.data()[9] ^= 1;
    EXPECT_FALSE(read(buffer));
    EXPECT_TRUE(buffer.hasError());
}
