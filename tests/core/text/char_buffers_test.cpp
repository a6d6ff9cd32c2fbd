/*
 * Checks comparing and copying of zero-terminated text in 8, 16 and 32-bit units, and a checksum
 * that is computed piece by piece.
 */
#include "core/text/char_buffers.h"

#include <gtest/gtest.h>

#include "core/checksum.h"

TEST(CharBuffers, ComparesAcrossWidths)
{
    EXPECT_EQ(0, cstrCompare32To8(U"same", "same"));
    EXPECT_EQ(-1, cstrCompare8To16("ab", u"abc"));
    EXPECT_EQ(1, cstrCompare16To32(u"é", U"e"));
    EXPECT_EQ(-1, cstrCompare8("\xE9", "a"));          // bytes are signed
    EXPECT_EQ(1, cstrCompare8To32("\xE9", U"a"));      // and large numbers once they are widened
    EXPECT_EQ(1, cstrCompare32(U"\U0001F600", U"中")); // code points, not UTF-16
    EXPECT_EQ(-1, cstrCompare16(nullptr, u""));
    EXPECT_EQ(0, cstrCompare16(nullptr, nullptr));
}

TEST(CharBuffers, CopiesEndWithAZero)
{
    // The nines reveal where writing stops: two characters and the zero fill the first three
    // places.
    Char32 copy[] = {9, 9, 9, 9, 9};
    EXPECT_EQ(2, cstrCopyN32(copy, U"abc", 2));
    EXPECT_EQ(0, cstrCompare32(copy, U"ab"));
    EXPECT_EQ(Char32(9), copy[3]);
    EXPECT_EQ(3, cstrCopyAsciiTo32(copy, "xyz"));
    EXPECT_EQ(0, cstrCompare32To8(copy, "xyz"));
}

TEST(Checksum, GoesOnOverAnEmptyPiece)
{
    // 0xCBF43926 is the well-known CRC-32 of "123456789", so neither the split nor the empty piece
    // may alter the sum.
    uint32_t crc = updateCrc32(0, "1234", 4);
    crc = updateCrc32(crc, nullptr, 0);
    EXPECT_EQ(0xCBF43926, updateCrc32(crc, "56789", 5));
}
