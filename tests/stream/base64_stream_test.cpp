/*
 * Decodes base64 text through a stream and compares the bytes, first for short and damaged texts,
 * then for a long one that is read out of order. decoded() relies on the length that the stream
 * tells before anything is read. The long text is made from bytes whose value follows from their
 * place, so any position can be checked without a second copy.
 */
#include "stream/base64_stream.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string decoded(const char* text)
{
    const LVStreamRef stream = new LVBase64Stream(text);
    // The length sizes the buffer, and GetByte() must then give -1, so a length that is too small
    // fails as well as one too large.
    std::string bytes(stream->GetLength(), 0);
    EXPECT_EQ(stream->ReadFully(bytes.data(), uint32_t(bytes.size())), bytes.size());
    EXPECT_EQ(stream->GetByte(), -1);
    return bytes;
}

TEST(Base64Stream, DecodesWhatBooksHold)
{
    const struct {
        const char* text;
        std::string bytes;
    } cases[] = {
        {"TWFu", "Man"},
        {"TWE=", "Ma"},
        {"TQ==", "M"},
        {"TW", ""}, // a group that is neither full nor closed
        {" T\r\nW\x80\xFF-F*u\tTWE= ", "ManMa"},
        {"TQ==TWFu", "M"},
        {"+/+/", "\xFB\xFF\xBF"},
        {"", ""},
        {"=", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(decoded(c.text), c.bytes) << c.text;
}

TEST(Base64Stream, GoesToEveryPlace)
{
    // The bytes 0, 1, 2 ... of which each group of three makes four characters.
    constexpr const char* kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string text;
    constexpr uint32_t kSize = 30000;
    for (uint32_t i = 0; i < kSize; i += 3) {
        // Three bytes make 24 bits, cut into four numbers of 6 bits. Bytes 0, 1, 2 give 0x000102,
        // then 0, 0, 4, 2, then "AAEC".
        const uint32_t group = (i & 0xFF) << 16 | ((i + 1) & 0xFF) << 8 | ((i + 2) & 0xFF);
        for (const int shift : {18, 12, 6, 0})
            text += kAlphabet[group >> shift & 63];
        // A line ends after 57 bytes, which are 76 characters, so places in the text and in the
        // bytes don't keep a plain 4 to 3 ratio.
        text += i % 57 == 54 ? "\n" : "";
    }
    const LVStreamRef stream = new LVBase64Stream(text.c_str());
    ASSERT_EQ(stream->GetLength(), kSize);
    for (const uint32_t place : {20000u, 20u, 4095u, 4096u, 29999u, 0u, 12345u}) {
        ASSERT_EQ(stream->MoveTo(place), place);
        ASSERT_EQ(stream->GetByte(), int(place & 0xFF));
    }
    EXPECT_EQ(stream->MoveTo(kSize + 1), kInvalidStreamPosition);
    // Reading the byte at 12345 moved on by one, and the refused move left that place alone.
    EXPECT_EQ(stream->GetPosition(), 12346u);

    uint8_t bytes[10];
    uint32_t count = 0;
    stream->MoveTo(kSize - 4);
    EXPECT_EQ(stream->ReadData(bytes, 10, &count), StreamOk);
    EXPECT_EQ(count, 4u);
    EXPECT_TRUE(stream->AtEnd());
    EXPECT_EQ(stream->ReadData(bytes, 10, &count), StreamFailed);
}

} // namespace
