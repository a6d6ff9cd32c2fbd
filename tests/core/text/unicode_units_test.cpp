#include "core/text/unicode_units.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>
#include <string>
#include <vector>

namespace {

std::u32string decodedUtf8(const std::string& text)
{
    std::u32string out(size_t(utf8CharCount(text.c_str())), 0);
    decodeUtf8Units(text.c_str(), out.data(), int(out.size()));
    return out;
}

std::u32string decodedCesu8(const std::string& text)
{
    std::u32string out(size_t(cesu8CharCount(text.c_str())), 0);
    decodeCesu8Units(text.c_str(), out.data(), int(out.size()), text.c_str() + text.size());
    return out;
}

std::u32string decodedUtf16(const std::u16string& text)
{
    std::u32string out(size_t(utf16CharCount(text.c_str())), 0);
    decodeUtf16Units(text.c_str(), out.data(), int(out.size()));
    return out;
}

// Feeds the text in pieces of pieceSize new bytes, each after what the last call left.
std::u32string decodedInChunks(const std::string& text, int pieceSize, int room)
{
    std::u32string out;
    std::string pending;
    size_t fed = 0;
    while (fed < text.size()) {
        const size_t piece = std::min(size_t(pieceSize), text.size() - fed);
        pending.append(text, fed, piece);
        fed += piece;
        for (int consumed = 1; consumed > 0;) {
            std::vector<Char32> buffer(size_t(room), 0);
            int written = room;
            consumed = int(pending.size());
            decodeUtf8Chunk(pending.data(), consumed, buffer.data(), written);
            out.append(buffer.data(), size_t(written));
            pending.erase(0, size_t(consumed));
        }
    }
    return out;
}

std::u32string decodedChunk(const std::string& text, int& consumed)
{
    std::u32string out(text.size(), 0);
    int written = int(out.size());
    consumed = int(text.size());
    decodeUtf8Chunk(text.data(), consumed, out.data(), written);
    out.resize(size_t(written));
    return out;
}

// The sequence rule as plainly as it can be said: one sequence at a time, nothing past the end.
struct PlainText {
    std::u32string chars;
    int length = 0; // bytes they took
};

PlainText plainUtf8(const std::vector<uint8_t>& bytes, bool joinsSurrogates)
{
    const auto sequence = [&bytes](size_t pos, Char32& c) -> size_t {
        const uint8_t lead = bytes[pos];
        const size_t length = lead >= 0xF8 || lead < 0xC0 ? 1 : lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
        if (pos + length > bytes.size())
            return 0;
        c = length == 1 ? lead & 0x7F : lead & (0x7F >> length);
        for (size_t i = 1; i < length; ++i)
            c = c << 6 | (bytes[pos + i] & 0x3F);
        return length;
    };
    PlainText text;
    size_t pos = 0;
    while (pos < bytes.size() && bytes[pos] != 0) {
        Char32 c = 0;
        size_t length = sequence(pos, c);
        if (length == 0)
            break;
        Char32 low = 0;
        if (joinsSurrogates && length == 3 && c >= 0xD800 && c < 0xDC00 && pos + 3 < bytes.size() &&
            sequence(pos + 3, low) == 3 && low >= 0xDC00 && low < 0xE000) {
            c = 0x10000 + ((c - 0xD800) << 10) + (low - 0xDC00);
            length = 6;
        }
        text.chars += c;
        pos += length;
    }
    text.length = int(pos);
    return text;
}

// Exactly as large as the text, so that the address sanitizer sees every byte read behind it.
template <class Unit>
std::unique_ptr<Unit[]> exactCopy(const std::vector<uint8_t>& values)
{
    auto copy = std::make_unique<Unit[]>(values.size());
    std::transform(values.begin(), values.end(), copy.get(), [](uint8_t value) { return Unit(value); });
    return copy;
}

} // namespace

TEST(UnicodeUnits, Utf8)
{
    const struct {
        std::string text;
        std::u32string expected;
    } cases[] = {
        {"", U""},
        {"plain ASCII, longer than a word", U"plain ASCII, longer than a word"},
        {"Ünïcödé — 中文 😀", U"Ünïcödé — 中文 😀"},
        {"a\xC3", U"a"},            // cut off
        {"\xC3(", U"\u00E8"},       // the second byte is taken as it comes
        {"\x80\xFF", {0x00, 0x7F}}, // no lead bytes
        {"\xC1\x81", U"A"},         // overlong
        {"\xED\xA0\x80", {0xD800}},
    };
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(decodedUtf8(text), expected) << text;
        EXPECT_EQ(utf8CharCountN(text.data(), int(text.size())), int(expected.size())) << text;
    }
    EXPECT_EQ(utf8CharCountN("aé", 2), 1);
    EXPECT_EQ(utf8CharCountN("abc\0defghijkl", 13), 3);
}

TEST(UnicodeUnits, Cesu8JoinsSurrogates)
{
    EXPECT_EQ(decodedCesu8("a\xED\xA0\xBD\xED\xB8\x80z"), U"a😀z");
    EXPECT_EQ(decodedCesu8("\xED\xA0\xBDz"), (std::u32string{0xD83D, U'z'}));
    // The second half lies behind the given end: it is not for us to read.
    const std::string pair = "\xED\xA0\xBD\xED\xB8\x80";
    Char32 c = 0;
    EXPECT_EQ(cesu8CharCountN(pair.data(), 3), 1);
    EXPECT_EQ(decodeCesu8Units(pair.data(), &c, 1, pair.data() + 3), pair.data() + 3);
    EXPECT_EQ(c, Char32(0xD83D));
}

TEST(UnicodeUnits, Utf16)
{
    EXPECT_EQ(decodedUtf16(u"aé中😀z"), U"aé中😀z");
    EXPECT_EQ(decodedUtf16({0xDC41, u'b'}), U"Ab");       // a second half alone gives its low 7 bits
    EXPECT_EQ(decodedUtf16({0xD841, u'b', u'c'}), U"Ac"); // a first half takes the next unit along
    EXPECT_EQ(decodedUtf16({u'a', 0xD83D}), U"a");
    EXPECT_EQ(utf16CharCountN(u"a😀", 2), 1);
}

TEST(UnicodeUnits, Utf8ChunksTellWhatTheyLeft)
{
    const struct {
        std::string text;
        std::u32string expected;
        int consumed;
    } cases[] = {
        {"\xC3(", U"?(", 2},
        {"abcdefgh\xE2\x82", U"abcdefgh", 8},
        {"\x80", {0}, 1},
        {"\xED\xA0\xBD\xED\xB8\x80", U"😀", 6},
        {"\xED\xA0\xBD\xED\xB8(", {0xD83D, '?', '8', '('}, 6},
        {"\xF0\x9F(\x80z", {'?', 0x1F, '(', 0, 'z'}, 5},
    };
    for (const auto& [text, expected, expectedConsumed] : cases) {
        int consumed = 0;
        EXPECT_EQ(decodedChunk(text, consumed), expected) << text;
        EXPECT_EQ(consumed, expectedConsumed) << text;
    }
}

TEST(UnicodeUnits, Utf8ChunksOfAnySizeGiveTheWholeText)
{
    const std::string text = "Ein ASCII-Stück, dann кириллица, 中文 und 😀😀 — Ende.";
    for (int pieceSize : {1, 2, 3, 5, 8, 13, 100}) {
        for (int room : {1, 4, 9, 100})
            EXPECT_EQ(decodedInChunks(text, pieceSize, room), decodedUtf8(text)) << pieceSize << ", " << room;
    }
}

TEST(UnicodeUnits, Utf16Chunks)
{
    const std::u16string text = {u'a', 0xD83D, 0xDE00, 0xD83D, u'b', 0xDC41, 0xD83D};
    Char32 out[10] = {};
    int units = int(text.size());
    int chars = 10;
    decodeUtf16Chunk(text.data(), units, out, chars);
    EXPECT_EQ(std::u32string(out, size_t(chars)), U"a😀?bA");
    EXPECT_EQ(units, 6); // the last one waits for its second half

    units = int(text.size());
    chars = 2;
    decodeUtf16Chunk(text.data(), units, out, chars);
    EXPECT_EQ(units, 3);
    EXPECT_EQ(chars, 2);
}

TEST(UnicodeUnits, SizesOfWrittenText)
{
    const struct {
        Char32 c;
        int utf8;
        int cesu8;
        int utf16;
    } cases[] = {{0x7F, 1, 1, 1},   {0x80, 2, 2, 1},    {0x7FF, 2, 2, 1},    {0x800, 3, 3, 1},
                 {0xFFFF, 3, 3, 1}, {0x10000, 4, 6, 2}, {0x1FFFFF, 4, 6, 2}, {0x200000, 1, 1, 1}};
    for (const auto& [c, utf8, cesu8, utf16] : cases) {
        const Char32 text[] = {c, U'a', 0};
        EXPECT_EQ(utf8ByteCount32(text), utf8 + 1) << std::hex << uint32_t(c);
        EXPECT_EQ(utf8ByteCountN32(text, 1), utf8) << std::hex << uint32_t(c);
        EXPECT_EQ(cesu8ByteCountN32(text, 1), cesu8) << std::hex << uint32_t(c);
        EXPECT_EQ(utf16UnitCountN32(text, 1), utf16) << std::hex << uint32_t(c);
    }
}

TEST(UnicodeUnits, AnyBytesDecodeWithinTheirBuffer)
{
    const uint8_t alphabet[] = {0, 'a', 'b', 'c', ' ', 0x80, 0xA0, 0xB8, 0xC3, 0xE2, 0xED, 0xED, 0xF0, 0xFF};
    std::mt19937 random(1);
    for (int round = 0; round < 20000; ++round) {
        std::vector<uint8_t> bytes(random() % 24);
        const unsigned kinds = round % 3 == 0 ? 5 : std::size(alphabet); // a third of them ASCII
        for (uint8_t& byte : bytes)
            byte = round % 5 == 0 ? uint8_t(random()) : alphabet[random() % kinds];
        const int size = int(bytes.size());
        const auto text = exactCopy<Char8>(bytes);

        const PlainText utf8 = plainUtf8(bytes, false);
        ASSERT_EQ(utf8CharCountN(text.get(), size), int(utf8.chars.size()));
        auto out = std::make_unique<Char32[]>(utf8.chars.size());
        ASSERT_EQ(decodeUtf8Units(text.get(), out.get(), int(utf8.chars.size())), text.get() + utf8.length);
        ASSERT_EQ(std::u32string(out.get(), utf8.chars.size()), utf8.chars);

        const PlainText cesu8 = plainUtf8(bytes, true);
        ASSERT_EQ(cesu8CharCountN(text.get(), size), int(cesu8.chars.size()));
        out = std::make_unique<Char32[]>(cesu8.chars.size());
        decodeCesu8Units(text.get(), out.get(), int(cesu8.chars.size()), text.get() + size);
        ASSERT_EQ(std::u32string(out.get(), cesu8.chars.size()), cesu8.chars);

        int consumed = size;
        int written = int(random() % 24);
        out = std::make_unique<Char32[]>(size_t(written));
        const int room = written;
        decodeUtf8Chunk(text.get(), consumed, out.get(), written);
        ASSERT_TRUE(written == room || size - consumed < 4); // at most the start of one sequence is left

        // The same values as halves of surrogate pairs.
        auto units = exactCopy<Char16>(bytes);
        for (int i = 0; i < size; ++i)
            units[i] = bytes[i] >= 0xE0 ? Char16(0xD800 + bytes[i]) : bytes[i] >= 0x80 ? Char16(0xDC00) : units[i];
        const int chars = utf16CharCountN(units.get(), size);
        out = std::make_unique<Char32[]>(size_t(chars));
        ASSERT_LE(decodeUtf16Units(units.get(), out.get(), chars), units.get() + size);
    }
}
