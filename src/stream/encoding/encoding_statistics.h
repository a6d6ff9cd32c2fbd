// How often the letters of a text, and its pairs of letters, occur: every encoding and language leaves a mark of its
// own there. autodetectCodePage() compares a text with the profiles; tools/make_encoding_profiles.cpp makes these from
// sample texts.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

constexpr int kStatsTotal = 28672; // the values of one statistic are shares of this
constexpr int kPairStatsSize = 256;

struct dbl_char_stat_t {
    uint8_t first;
    uint8_t second;
    int16_t value;
};

struct EncodingProfile {
    const int16_t* charStats;         // 256 values
    const dbl_char_stat_t* pairStats; // kPairStatsSize entries
    const char* codePage;
    const char* language;
};

constexpr int kEncodingProfileCount = 78;
extern const EncodingProfile encodingProfiles[kEncodingProfileCount];

// Counts pairs of bytes. Only the rows of first bytes that occur take memory.
class CDoubleCharStat2 {
public:
    void add(uint8_t first, uint8_t second);
    // The most frequent pairs, in the order of their bytes; zeros fill what is left.
    void writeStats(dbl_char_stat_t* entries, int count) const;

private:
    static constexpr int kRowSize = 256;

    std::unique_ptr<uint16_t[]> _rows[256];
    uint32_t _total = 0;
    uint32_t _distinctCount = 0;
};

// The words that hold bytes outside ASCII, each between blanks. The profiles are made of such words.
std::vector<uint8_t> wordsOutsideAscii(const uint8_t* bytes, int length);

bool hasXmlTags(const uint8_t* bytes, int length); // the text looks like markup

// With skipHtml what stands between "<" and ">" doesn't count.
void makeCharStats(const uint8_t* bytes, int length, int16_t* values, bool skipHtml);
void makePairStats(const uint8_t* bytes, int length, dbl_char_stat_t* entries, int count, bool skipHtml);

struct StatsComparison {
    double distance;
    double highMatch; // what both have in common outside ASCII
};
StatsComparison compareCharStats(const int16_t* profile, const int16_t* text);
StatsComparison comparePairStats(const dbl_char_stat_t* profile, const dbl_char_stat_t* text);

// Writes the statistics of a sample text to `source` as C++, and its row of the table of profiles to `rows`. False, and
// nothing written, when the sample cannot be read.
bool makeEncodingProfile(const char* samplePath, std::string_view codePage, std::string_view language, int index,
                         FILE* source, std::string& rows);
