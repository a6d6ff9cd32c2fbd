/*
 * Feeds bytes, mostly written as hex digits, to the decoder and compares the characters that come
 * out. The samples go through a helper that plays the reading loop: it keeps what a call left
 * unread and offers it again with the next bytes. So one table serves both for whole texts and for
 * texts cut into pieces. Further tests cover malformed and incomplete input, Vietnamese tones, the
 * yen sign, and how an encoding is chosen or refused.
 */
#include "stream/encoding/text_decoder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <charconv>
#include <string>
#include <vector>

namespace {

std::vector<uint8_t> hexBytes(std::string_view digits)
{
    // Two digits make a byte; the division drops an odd last digit.
    std::vector<uint8_t> bytes(digits.size() / 2);
    for (size_t i = 0; i < bytes.size(); ++i)
        std::from_chars(digits.data() + 2 * i, digits.data() + 2 * i + 2, bytes[i], 16);
    return bytes;
}

TextDecoder decoderFor(const Char32* encoding)
{
    TextDecoder decoder;
    EXPECT_TRUE(decoder.select(encoding));
    return decoder;
}

// As a parser reads a file: `step` bytes more at a time behind those left unread, room for a few characters.
std::u32string decodeInSteps(const TextDecoder& decoder, const std::vector<uint8_t>& bytes, int step, int room)
{
    std::u32string text;
    std::vector<Char32> out(room);
    int pos = 0;
    // `held` counts the bytes that have arrived, `pos` those already decoded. The step must be
    // above zero, or `held` would never reach the end.
    for (int held = 0; held < int(bytes.size());) {
        held = std::min(held + step, int(bytes.size()));
        // The room may fill up before the bytes run out: five characters with room for two need at
        // least three calls. A call that writes nothing ends the loop, and what it left unread
        // waits for the next step.
        for (;;) {
            const std::vector<uint8_t> piece(bytes.begin() + pos, bytes.begin() + held);
            const TextDecoder::Decoded decoded = decoder.decode(piece.data(), int(piece.size()), out.data(), room);
            text.append(out.data(), size_t(decoded.charsWritten));
            pos += decoded.bytesRead;
            if (decoded.charsWritten == 0)
                break;
        }
    }
    return text;
}

std::u32string decodeWhole(const Char32* encoding, const std::vector<uint8_t>& bytes)
{
    // A code cut off at the end stays unread and is simply missing from the result.
    return decodeInSteps(decoderFor(encoding), bytes, int(bytes.size()), 100);
}

struct Sample {
    const Char32* encoding;
    const char* bytes;
    const Char32* text;
};

// Words, and the codes at the corners of each table.
const Sample kSamples[] = {
    {U"utf-8", "61D0B6E282ACF09D849E", U"aж€𝄞"},
    {U"utf-8", "61EDA0B4EDB49E62", U"a𝄞b"}, // the surrogates written one by one
    {U"utf-16le", "3604ac2034d81edd6200", U"ж€𝄞b"},
    {U"utf-16be", "043620acd834dd1e0062", U"ж€𝄞b"},
    {U"utf-32le", "360400001ed1010062000000", U"ж𝄞b"},
    {U"utf-32be", "000004360001d11e00000062", U"ж𝄞b"},
    {U"cp1251", "CFF0E8E2E5F2203132", U"Привет 12"},
    {U"gbk", "A1B0C4E3BAC3A1B1A3ACE087FB90BEFD61", U"“你好”，鄧麗君a"},
    {U"gbk", "8140A1A4A1AAA2A1FE4F80FF", U"\x4E02·—ⅰ\xFA29\x80\xFF"},
    {U"big5", "A175BB4FC657A176F9D5A3E161", U"「臺灣」龘€a"},
    {U"big5", "8140A0FEA140C6A1C8FEF9FEFA40FEFE", U"\xEEB8\xEEB7\x3000\xF6B1\xF848\x2593\xE000\xE310"},
    {U"big5", "A3C0A3DFA3E0", U"\x2400\x241F\x2421"},
    {U"euc-kr", "C7D1B1B9BEEE20C3A520A8E7C8FE", U"한국어 책 ①힝"},
    {U"euc-kr", "A1A1A4D4FDFE", U"\x3000\x3164\x8A70"},
    {U"euc-kr", "8C63B9E6B0A2C7CF", U"똠방각하"},
    {U"shift_jis", "FBFC8BB48E52FAB15C7E87408140FC4B", U"髙橋山﨑\\~①\x3000黑"},
    {U"euc-jp", "FCE2B6B68EB18FB0A18FEDE3", U"髙橋ｱ丂\x9FA5"},
    {U"shift_jis-2004", "B18ABF8E9A814182F5F040EDB5FCF461", U"ｱ漢字、か゚𠂉纊𪚲a"},
    {U"shift_jis-2004", "8140EFFC5C7E815F", U"\x3000\x7E6B¥‾＼"},
    {U"euc-jis-2004", "8EB1B4C1BBFAA1A2A4F78FA1A1FAB78FFEF661", U"ｱ漢字、か゚𠂉纊𪚲a"},
    {U"euc-jis-2004", "FEFE8FA8A18FEEA15C7E", U"\x7E6B\x5B96\x6B9B\\~"},
};

TEST(TextDecoder, DecodesWordsAndTheCornersOfEveryTable)
{
    for (const Sample& sample : kSamples)
        EXPECT_EQ(decodeWhole(sample.encoding, hexBytes(sample.bytes)), sample.text) << sample.bytes;
}

TEST(TextDecoder, ATextCutAnywhereReadsAsWhole)
{
    for (const Sample& sample : kSamples) {
        const TextDecoder decoder = decoderFor(sample.encoding);
        const std::vector<uint8_t> bytes = hexBytes(sample.bytes);
        // With a step of one, the first sample offers F0, F0 9D and F0 9D 84 without result before
        // the fourth byte completes the sign. The full length is left to the test above.
        for (int step = 1; step < int(bytes.size()); ++step) {
            // The room starts at two because one code can give two characters: 82F5 in
            // shift_jis-2004 is か and a separate mark.
            for (int room : {2, 3, 100})
                EXPECT_EQ(decodeInSteps(decoder, bytes, step, room), sample.text) << sample.bytes << " by " << step;
        }
    }
}

TEST(TextDecoder, MalformedBytesBecomeQuestionMarks)
{
    // How much one question mark replaces differs: in UTF-8, C3 28 loses just the C3 and keeps the
    // bracket, while in GBK 81 30 goes as a pair. A lone zero byte in GBK, Big5 and Shift_JIS
    // gives a mark too.
    const Sample samples[] = {
        {U"utf-8", "61C32862", U"a?(b"},
        {U"utf-16le", "1edd620034d86200", U"\xDD1E\x62\xD834\x62"}, // halves of pairs stay as they are
        {U"gbk", "8130618100620063", U"?a?b?c"},
        {U"big5", "803081306100", U"?0?a?"},
        {U"euc-kr", "8140A13062C8FF", U"??b?"},
        {U"shift_jis", "80A0FD81306100FCF5", U"????a??"},
        {U"euc-jp", "80A161628E61628F61628FA161628FA1A162", U"??b?b?b?b?b"},
    };
    for (const Sample& sample : samples)
        EXPECT_EQ(decodeWhole(sample.encoding, hexBytes(sample.bytes)), sample.text) << sample.bytes;
}

TEST(TextDecoder, LeavesTheCutOffEndOfATextUnread)
{
    // The caller has to offer these bytes again with the rest, so none may count as read. In the
    // second sample the first surrogate is complete, but it waits as well because its partner is
    // cut.
    const Sample samples[] = {
        {U"utf-8", "E282", U""},    {U"utf-8", "EDA0B4EDB4", U""}, {U"utf-16le", "34d81e", U""},
        {U"utf-32be", "0000", U""}, {U"gbk", "C4", U""},           {U"euc-jp", "8FA1", U""},
    };
    for (const Sample& sample : samples) {
        const std::vector<uint8_t> bytes = hexBytes(sample.bytes);
        Char32 out[2];
        const TextDecoder::Decoded decoded =
            decoderFor(sample.encoding).decode(bytes.data(), int(bytes.size()), out, 2);
        EXPECT_EQ(decoded.bytesRead, 0) << sample.bytes;
        EXPECT_EQ(decoded.charsWritten, 0) << sample.bytes;
    }
}

TEST(TextDecoder, JoinsVietnameseVowelsWithTheirTones)
{
    const std::vector<uint8_t> bytes = hexBytes("5469EAEC6FD2F5F22E"); // a tone stands behind its vowel
    const TextDecoder decoder = decoderFor(U"windows-1258");
    // Nine bytes give six characters. They go in as one piece, because decodeInSteps does not ask
    // the decoder to hold back a last vowel, and a cut there would part it from its tone.
    EXPECT_EQ(decodeInSteps(decoder, bytes, int(bytes.size()), 100), U"Tiếỏợ.");

    Char32 out[10];
    // With true as the last argument the ê is held back, since a tone may follow; by default the
    // third byte is read too.
    const TextDecoder::Decoded decoded = decoder.decode(bytes.data(), 3, out, 10, true); // ends before a tone
    EXPECT_EQ(decoded.bytesRead, 2);
    EXPECT_EQ(decoder.decode(bytes.data(), 3, out, 10).bytesRead, 3);
}

TEST(TextDecoder, TellsJapanesePricesFromPaths)
{
    // What follows the backslash decides: \1 in \1,200 is a price, but \1 before a space stays as
    // it is.
    const std::pair<const char*, const Char32*> cases[] = {
        {"\\1,200 (\\98)", U"¥1,200 (¥98)"},
        {"\x83\x41\\500 \x92\x6C:\\5\x96\x9C", U"ア¥500 値:¥5万"},
        {"C:\\1999\\12 '\\33' \\1 \\n \\012", U"C:\\1999\\12 '\\33' \\1 \\n \\012"},
    };
    for (const auto& [text, expected] : cases) {
        const std::string_view bytes = text;
        EXPECT_EQ(decodeWhole(U"shift_jis", {bytes.begin(), bytes.end()}), expected) << text;
    }
}

TEST(TextDecoder, FindsEncodingsAsBooksSpellThem)
{
    // UTF-8 and utf8 lead to the same mode, a bare UTF-16 means little-endian, and GB2312 is read
    // in the GBK mode.
    const struct {
        const Char32* name;
        TextDecoderMode mode;
    } cases[] = {
        {U"UTF-8", TextDecoderMode::Utf8},         {U"utf8", TextDecoderMode::Utf8},
        {U"UTF-16", TextDecoderMode::Utf16LE},     {U"utf-16be", TextDecoderMode::Utf16BE},
        {U"Shift_JIS", TextDecoderMode::ShiftJis}, {U"EUC-KR", TextDecoderMode::EucKr},
        {U"GB2312", TextDecoderMode::Gbk},         {U"eucjp", TextDecoderMode::EucJp},
        {U"Big5", TextDecoderMode::Big5},          {U"Windows-1251", TextDecoderMode::ByteTable},
    };
    for (const auto& [name, mode] : cases)
        EXPECT_EQ(decoderFor(name).mode(), mode) << int(mode);
    EXPECT_TRUE(decoderFor(U"UTF-16").isWide());
    EXPECT_FALSE(decoderFor(U"UTF-8").isWide());
}

TEST(TextDecoder, AnUnknownNameChangesNothing)
{
    TextDecoder decoder = decoderFor(U"koi8-r");
    EXPECT_FALSE(decoder.select(U"x-unheard-of"));
    // Still Russian letters, so the refused name has disturbed neither the mode nor the table of
    // koi8-r.
    EXPECT_EQ(decodeInSteps(decoder, hexBytes("F7CFCA"), 3, 10), U"Вой");

    decoder = decoderFor(U"gbk");
    EXPECT_FALSE(decoder.select(U""));
    EXPECT_EQ(decoder.mode(), TextDecoderMode::Gbk);
}

TEST(TextDecoder, WithoutAByteTableATextIsUtf8)
{
    TextDecoder decoder;
    EXPECT_EQ(decodeInSteps(decoder, hexBytes("D0B6"), 2, 10), U"ж");

    Char32 table[128] = {};
    // The table serves the bytes from 0x80 up, so index 0x50 stands for byte 0xD0, while 0x61 is
    // read as ASCII without it.
    table[0x50] = U'Ж';
    decoder.setByteTable(table);
    EXPECT_EQ(decodeInSteps(decoder, hexBytes("61D0"), 2, 10), U"aЖ");
    decoder.setByteTable(nullptr);
    EXPECT_EQ(decodeInSteps(decoder, hexBytes("D0B6"), 2, 10), U"ж");
}

} // namespace
