/*
 * Measures a text as two statistics, the shares of its bytes and of its pairs of bytes, and
 * compares these with the profile of an encoding. Words are told from separators by isWordByte()
 * throughout, and shares are scaled by shareOf(), so that a long sample and a short text can be
 * compared. The pair statistics are written in ascending order of their bytes, and
 * comparePairStats() depends on that order. makeEncodingProfile() runs the same counting over a
 * sample text and prints the result as C++ tables.
 */
#include "stream/encoding/encoding_statistics.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "stream/encoding/ascii_chars.h"

namespace {

// Everything else only separates words.
constexpr bool isWordByte(uint8_t byte)
{
    // In an unknown encoding a byte from 0x80 on may be a letter, so it is taken for one. The
    // apostrophe keeps "don't" in one piece, while digits and hyphens split words.
    return byte >= 0x80 || isAsciiLetter(byte) || byte == '\'';
}

// Sorts by the first byte, then by the second: 0x41 and 0x62 give 0x4162. writeStats() and
// comparePairStats() must use the same order.
constexpr int pairCode(const dbl_char_stat_t& pair)
{
    return pair.first << 8 | pair.second;
}

// Rounds down, so 1 of 3 gives 9557, and the shares of a text may add up to a little less than
// kStatsTotal. The product needs 64 bits from a count of 149797 on; the result is at most 28672
// and fits 16 bits. The total must not be zero.
constexpr int16_t shareOf(uint32_t count, uint32_t total)
{
    return int16_t(uint64_t(count) * kStatsTotal / total);
}

// Gives 1 when both texts consist of one and the same byte, and 0 when they share nothing.
constexpr double asShare(int32_t sumOfProducts)
{
    return double(sumOfProducts) / kStatsTotal / kStatsTotal;
}

// Two statistics without anything in common differ by at most twice kStatsTotal, so the result
// lies between 0 and 1/128.
constexpr double asDistance(int32_t sumOfDifferences)
{
    return double(sumOfDifferences) / kStatsTotal / 256;
}

} // namespace

void CDoubleCharStat2::add(uint8_t first, uint8_t second)
{
    std::unique_ptr<uint16_t[]>& row = _rows[first];
    if (!row)
        row = std::make_unique<uint16_t[]>(kRowSize);
    if (row[second]++ == 0)
        ++_distinctCount;
    ++_total;
}

// The loops visit the pairs in ascending order of their bytes, so sorting is needed only after a
// selection. No pairs means no division by the total, and the entries are all zeros.
void CDoubleCharStat2::writeStats(dbl_char_stat_t* entries, int count) const
{
    std::vector<dbl_char_stat_t> pairs;
    pairs.reserve(_distinctCount);
    for (int first = 0; first < 256; ++first) {
        for (int second = 0; _rows[first] && second < kRowSize; ++second) {
            if (uint32_t pairCount = _rows[first][second])
                pairs.push_back({uint8_t(first), uint8_t(second), shareOf(pairCount, _total)});
        }
    }

    if (int(pairs.size()) > count) {
        const auto isMoreFrequent = [](const dbl_char_stat_t& a, const dbl_char_stat_t& b) {
            // Equal shares are decided by the bytes, so the same text gives the same selection
            // each time.
            return a.value != b.value ? a.value > b.value : pairCode(a) < pairCode(b);
        };
        // Brings the most frequent pairs to the front in no particular order, hence the sort by
        // bytes after the rest is cut off.
        std::nth_element(pairs.begin(), pairs.begin() + count, pairs.end(), isMoreFrequent);
        pairs.resize(size_t(count));
        std::sort(pairs.begin(), pairs.end(),
                  [](const dbl_char_stat_t& a, const dbl_char_stat_t& b) { return pairCode(a) < pairCode(b); });
    }
    std::fill(std::copy(pairs.begin(), pairs.end(), entries), entries + count, dbl_char_stat_t{});
}

// The blank at the front takes the place of the byte that makePairStats() passes over, so the
// first letter still counts as the beginning of a word. "a café b" gives " café " in whatever
// bytes stand for the é; without such words a single blank is left.
std::vector<uint8_t> wordsOutsideAscii(const uint8_t* bytes, int length)
{
    std::vector<uint8_t> words = {' '};
    const uint8_t* const end = bytes + length;
    for (const uint8_t* word = std::find_if(bytes, end, isWordByte); word != end;) {
        const uint8_t* const wordEnd = std::find_if_not(word, end, isWordByte);
        if (std::any_of(word, wordEnd, [](uint8_t byte) { return byte >= 0x80; })) {
            words.insert(words.end(), word, wordEnd);
            words.push_back(' ');
        }
        word = std::find_if(wordEnd, end, isWordByte);
    }
    return words;
}

bool hasXmlTags(const uint8_t* bytes, int length)
{
    const auto opening = std::count(bytes, bytes + length, '<');
    const auto closing = std::count(bytes, bytes + length, '>');
    // A difference of one is allowed because the piece may be cut off within a tag: five "<" and
    // four ">" pass, five and three don't.
    return opening > 2 && closing > 2 && std::abs(opening - closing) < 2;
}

// ASCII letters are part of the total, so the shares outside ASCII also tell how frequent such
// letters are. A text without word bytes gets zeros.
void makeCharStats(const uint8_t* bytes, int length, int16_t* values, bool skipHtml)
{
    uint32_t counts[256] = {};
    uint32_t total = 0;
    bool isInTag = false;
    for (const uint8_t* p = bytes; p < bytes + length; ++p) {
        if (skipHtml && (*p == '<' || *p == '>'))
            isInTag = *p == '<';
        else if (!isInTag && isWordByte(*p)) {
            ++counts[*p];
            ++total;
        }
    }
    for (int byte = 0; byte < 256; ++byte)
        values[byte] = total != 0 ? shareOf(counts[byte], total) : int16_t(0);
}

// Separators in a row count as one blank, so " ab, c" gives the pairs " a", "ab", "b " and " c".
// Beginnings and ends of words are thereby part of the statistic.
void makePairStats(const uint8_t* bytes, int length, dbl_char_stat_t* entries, int count, bool skipHtml)
{
    CDoubleCharStat2 pairs;
    uint8_t previous = ' ';
    bool isInTag = false;
    for (int i = 1; i < length; ++i) { // a pair ends with its byte, so the first one has none
        if (skipHtml && (bytes[i] == '<' || bytes[i] == '>'))
            isInTag = bytes[i] == '<';
        // The closing ">" gets past this test and counts as a blank: in "a<b>c" the letters a and
        // c don't become a pair.
        if (isInTag)
            continue;
        const uint8_t byte = isWordByte(bytes[i]) ? bytes[i] : uint8_t(' ');
        if (byte == ' ' && previous == ' ')
            continue;
        pairs.add(previous, byte);
        previous = byte;
    }
    pairs.writeStats(entries, count);
}

// The sums of products stay below kStatsTotal squared, which 32 bits hold: the device is slow with wider numbers.
StatsComparison compareCharStats(const int16_t* profile, const int16_t* text)
{
    // At most twice kStatsTotal, when the two have no byte in common.
    int32_t difference = 0;
    int32_t highMatch = 0;
    for (int byte = 0; byte < 256; ++byte)
        difference += std::abs(profile[byte] - text[byte]);
    for (int byte = 0x80; byte < 256; ++byte)
        highMatch += profile[byte] * text[byte];
    return {asDistance(difference), asShare(highMatch)};
}

// Walks through both lists at once, as in a merge, so both must be in the order of pairCode(). A
// pair that one list lacks counts with its whole share. The walk stops where either list ends; the
// zeros that fill up a short list have the lowest code and add nothing.
StatsComparison comparePairStats(const dbl_char_stat_t* profile, const dbl_char_stat_t* text)
{
    int32_t difference = 0;
    int32_t highMatch = 0;
    const dbl_char_stat_t* const profileEnd = profile + kPairStatsSize;
    const dbl_char_stat_t* const textEnd = text + kPairStatsSize;
    while (profile < profileEnd && text < textEnd) {
        const int order = pairCode(*profile) - pairCode(*text);
        if (order < 0) {
            difference += (profile++)->value;
        } else if (order > 0) {
            difference += (text++)->value;
        } else {
            difference += std::abs(profile->value - text->value);
            // One byte outside ASCII is enough, so an accented letter beside a plain one counts
            // too.
            if (profile->first >= 0x80 || profile->second >= 0x80)
                highMatch += profile->value * text->value;
            ++profile;
            ++text;
        }
    }
    return {asDistance(difference), asShare(highMatch)};
}

// -- making profiles --------------------------------------------------------------------------------------------------

namespace {

bool readSample(const char* path, std::vector<uint8_t>& bytes)
{
    std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(path, "rb"), fclose);
    if (!file)
        return false;
    uint8_t block[4096];
    while (size_t got = fread(block, 1, sizeof block, file.get()))
        bytes.insert(bytes.end(), block, block + got);
    // fread() returns 0 at the end as well as on an error; this tells them apart.
    return !ferror(file.get());
}

// Sixteen values a line, each line closed by the numbers of its first and last value.
template <class Value, class WriteValue>
void writeValues(FILE* source, const Value* values, int count, WriteValue writeValue)
{
    for (int i = 0; i < count; ++i) {
        writeValue(values[i]);
        if (i % 16 == 15)
            fprintf(source, "// %d..%d\n", i - 15, i);
    }
    // Closes the array whose opening line the caller has written.
    fputs("};\n\n", source);
}

} // namespace

bool makeEncodingProfile(const char* samplePath, std::string_view codePage, std::string_view language, int index,
                         FILE* source, std::string& rows)
{
    std::vector<uint8_t> sample;
    if (!readSample(samplePath, sample))
        return false;

    const int length = int(sample.size());
    // Tags would add their ASCII letters to the language of the sample.
    const bool skipHtml = hasXmlTags(sample.data(), length);
    int16_t charStats[256];
    dbl_char_stat_t pairStats[kPairStatsSize];
    makeCharStats(sample.data(), length, charStats, skipHtml);
    makePairStats(sample.data(), length, pairStats, kPairStatsSize, skipHtml);

    // "iso8859-16", "ro" and 3 become "iso8859_16_ro3". The row below keeps the hyphen, as the
    // code page is a string there.
    std::string name = std::string(codePage).append("_").append(language) + std::to_string(index);
    std::replace(name.begin(), name.end(), '-', '_'); // "iso8859-16" is no name in C++
    fprintf(source, "\n\nstatic const short ch_stat_%s[256]={\n", name.c_str());
    writeValues(source, charStats, 256, [=](int16_t value) { fprintf(source, "0x%04x,", unsigned(value)); });
    fprintf(source, "static const dbl_char_stat_t dbl_ch_stat_%s[%d] = {\n", name.c_str(), kPairStatsSize);
    writeValues(source, pairStats, kPairStatsSize, [=](const dbl_char_stat_t& pair) {
        fprintf(source, "{0x%02x,0x%02x,0x%04x}, ", pair.first, pair.second, unsigned(pair.value));
    });
    // The order is that of the fields of EncodingProfile.
    rows.append("{ch_stat_" + name + ",dbl_ch_stat_" + name + ",\"");
    rows.append(codePage).append("\",\"").append(language).append("\"}, \n");
    return true;
}
