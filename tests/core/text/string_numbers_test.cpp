#include <string>

#include <gtest/gtest.h>

#include "core/text/string_classes.h"
#include "core/text/string_convert.h"

namespace {

template <class String>
class NumberText : public testing::Test {
};
using AllStrings = testing::Types<String8, String16, String32>;
TYPED_TEST_SUITE(NumberText, AllStrings);

template <class String>
std::string plain(const String& text)
{
    return std::string(text.begin(), text.end());
}

TYPED_TEST(NumberText, writesTheWholeRange)
{
    EXPECT_EQ(plain(TypeParam::fromInt(0)), "0");
    EXPECT_EQ(plain(TypeParam::fromInt(INT32_MIN)), "-2147483648");
    EXPECT_EQ(plain(TypeParam::fromUInt(UINT32_MAX)), "4294967295");
    EXPECT_EQ(plain(TypeParam::fromInt64(INT64_MIN)), "-9223372036854775808");
    EXPECT_EQ(plain(TypeParam::fromUInt64(UINT64_MAX)), "18446744073709551615");

    TypeParam text = TypeParam::fromInt(7);
    text.appendNumber(-12);
    text.appendHexNumber(0);
    text.appendHexNumber(0xFEDCBA9876543210);
    EXPECT_EQ(plain(text), "7-120fedcba9876543210");
}

template <class Number>
struct ParseCase {
    const Char8* text;
    bool isNumber;
    Number value;
};

TEST(ParseNumber, integers)
{
    const ParseCase<int32_t> cases[] = {
        {" \t42 ", true, 42},
        {"-17", true, -17},
        {"+5\t", true, 5},
        {"42abc", false, 42},
        {"-42abc", false, -42},
        {"", false, 0},
        {"abc", false, 0},
        {"- 5", false, 0},
        {"2147483647", true, INT32_MAX},
        {"-2147483648", true, INT32_MIN},
        {"2147483648", false, 214748364},
        {"-2147483649", false, 214748364},
        {"21474836470", false, INT32_MAX},
        {"0x1F", true, 31},
        {"0xZ1", true, 1},
        {"0xFFFFFFFF", true, -1}, // how flags are stored
        {"0x100000000", false, 0x10000000},
        {"0X1F", false, 0},
    };
    for (const ParseCase<int32_t>& c : cases) {
        SCOPED_TRACE(c.text);
        int32_t value = 99;
        EXPECT_EQ(String32(c.text).parseInt(value), c.isNumber);
        EXPECT_EQ(value, c.value);
        EXPECT_EQ(String32(c.text).toInt(), c.isNumber ? c.value : 0);

        value = 99;
        EXPECT_EQ(String16(c.text).parseInt(value), c.isNumber);
        EXPECT_EQ(value, c.value);
        EXPECT_EQ(String16(c.text).toInt(), c.value);
    }
}

TEST(ParseNumber, integersOf64Bits)
{
    const ParseCase<int64_t> cases[] = {
        {" 9223372036854775807", true, INT64_MAX},
        {"-9223372036854775808", true, INT64_MIN},
        {"9223372036854775808", false, 922337203685477580},
        {"0x10", false, 0},
    };
    for (const ParseCase<int64_t>& c : cases) {
        SCOPED_TRACE(c.text);
        int64_t value = 99;
        EXPECT_EQ(String32(c.text).parseInt64(value), c.isNumber);
        EXPECT_EQ(value, c.value);
    }
}

TEST(ParseNumber, string8ReadsTheNumberAtItsStart)
{
    EXPECT_EQ(String8("\t -12abc").toInt(), -12);
    EXPECT_EQ(String8("abc").toInt(), 0);
    EXPECT_EQ(String8("+").toInt(), 0);
    EXPECT_EQ(String8("5000000000 bytes").toInt64(), 5000000000);
}

TEST(ParseNumber, fractionsAndExponents)
{
    const ParseCase<double> cases[] = {
        {" 3.25 ", true, 3.25},
        {"-0.5", true, -0.5},
        {"12.", false, 12},
        {"12.x", false, 12},
        {".5", false, 0},
        {"-3.5mm", false, -3.5},
        {"1.5e2", true, 150},
        {"1E+1", true, 10},
        {"25e-1", true, 2.5},
        {"2e", false, 2},
        {"2.5e-", false, 2.5},
        {"0.12345678901234567890", true, 0.12345678901234567890},
        {"5000000000.5", true, 5000000000.5},
        {"1e999", false, 0},
        {"nan", false, 0},
        {"1,5", false, 1},
    };
    for (const ParseCase<double>& c : cases) {
        SCOPED_TRACE(c.text);
        double value = 99;
        EXPECT_EQ(String32(c.text).parseDouble(value), c.isNumber);
        EXPECT_EQ(value, c.value);
        EXPECT_EQ(String32(c.text).toDouble(), c.isNumber ? c.value : 0);
    }

    double value = 0;
    EXPECT_TRUE(String32("1,5").parseDouble(value, U','));
    EXPECT_EQ(value, 1.5);
}

TEST(ParseNumber, runsOfDigitsInsideAText)
{
    EXPECT_EQ(parseHexChars32(U"1fA9", 3), 0x1FA);
    EXPECT_EQ(parseHexChars32(U"1f", 3), -1);
    EXPECT_EQ(parseDecimalChars32(U"20240131", 4), 2024);
    EXPECT_EQ(parseDecimalChars32(U"20a4", 4), -1);
    EXPECT_EQ(parseDecimalChars32(U"4294967297", 10), -1); // not 1
}

} // namespace
