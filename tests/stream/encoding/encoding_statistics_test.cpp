/*
 * Counts letters and pairs of neighbouring letters in small texts, then has such counts written
 * out as C++ tables. Shares are parts of kStatsTotal, so the expected values can be worked out by
 * hand. The second test has to close its output file before reading it back, or the end could
 * still sit in the buffer.
 */
#include "stream/encoding/encoding_statistics.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "support/temporary_directory.h"

namespace {

// The pairs as text, each with its share in percent.
std::string pairs(const char* text, bool skipHtml, int count = 8)
{
    std::vector<dbl_char_stat_t> entries(size_t(count), {1, 1, 1});
    makePairStats(reinterpret_cast<const uint8_t*>(text), int(strlen(text)), entries.data(), count, skipHtml);
    std::string list;
    for (const dbl_char_stat_t& entry : entries) {
        // Adding half the total rounds to the nearest percent: two pairs out of seven are 28.57
        // and show as 29.
        const int percent = (entry.value * 100 + kStatsTotal / 2) / kStatsTotal;
        if (percent != 0)
            list += std::string{char(entry.first), char(entry.second), ':'} + std::to_string(percent) + " ";
    }
    return list;
}

} // namespace

TEST(EncodingStatisticsTest, CountsLettersAndTheirPairsButNoMarkup)
{
    const char* text = "\n<b>ab</b>, 12 <i>a</i>";
    int16_t shares[256];
    makeCharStats(reinterpret_cast<const uint8_t*>(text), int(strlen(text)), shares, true);
    EXPECT_EQ(shares[int('a')], kStatsTotal * 2 / 3);
    EXPECT_EQ(shares[int('b')], kStatsTotal / 3);
    EXPECT_EQ(shares[int('i')], 0);

    // Markup, digits and punctuation shrink to one space between words. That leaves five pairs, of
    // which space and a occurs twice, hence 40.
    EXPECT_EQ(pairs(text, true), " a:40 a :20 ab:20 b :20 ");
    EXPECT_EQ(pairs("-abab ba", false, 2), "ab:29 ba:29 "); // the most frequent ones
    EXPECT_EQ(pairs("", true), "");
}

TEST(EncodingStatisticsTest, WritesAProfileAsSource)
{
    TemporaryDirectory folder;
    std::ofstream(folder.file("sample")) << " \xBA";
    FILE* source = fopen(folder.file("source").c_str(), "w");
    std::string rows;
    EXPECT_FALSE(makeEncodingProfile(folder.file("missing").c_str(), "cp1250", "ro", 1, source, rows));
    EXPECT_TRUE(makeEncodingProfile(folder.file("sample").c_str(), "iso8859-16", "ro", 49, source, rows));
    fclose(source);

    // The failed call has added no row. The hyphen stays in the name but becomes an underscore in
    // the identifiers.
    EXPECT_EQ(rows, "{ch_stat_iso8859_16_ro49,dbl_ch_stat_iso8859_16_ro49,\"iso8859-16\",\"ro\"}, \n");
    std::ifstream file(folder.file("source"));
    const std::string text(std::istreambuf_iterator<char>(file), {});
    EXPECT_TRUE(text.starts_with("\n\nstatic const short ch_stat_iso8859_16_ro49[256]={\n0x0000,"));
    // Byte 0xBA is 186, so five zeros follow it up to 191; as the only letter it takes the whole
    // total.
    EXPECT_NE(text.find("0x7000,0x0000,0x0000,0x0000,0x0000,0x0000,// 176..191\n"), text.npos);
    EXPECT_NE(text.find("};\n\nstatic const dbl_char_stat_t dbl_ch_stat_iso8859_16_ro49[256] = {\n"
                        "{0x20,0xba,0x7000}, {0x00,0x00,0x0000}, "),
              text.npos);
}
