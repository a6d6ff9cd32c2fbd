#include "stream/encoding/encoding_detector.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <string_view>
#include <vector>

#include "core/log.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/encoding/encoding_statistics.h"
#include "stream/encoding/text_decoder.h"

namespace {

using std::string_view;

constexpr size_t kMaxXmlEncodingName = 20;
constexpr size_t kMaxHtmlEncodingName = 31;

// -- Unicode ----------------------------------------------------------------------------------------------------------

struct ByteOrderMark {
    string_view bytes;
    const Char8* codePage;
};

// The mark of UTF-32LE begins with that of UTF-16LE.
constexpr ByteOrderMark kByteOrderMarks[] = {
    {"\xEF\xBB\xBF", "utf-8"}, {"\xFE\xFF", "utf-16be"},          {{"\xFF\xFE\0\0", 4}, "utf-32le"},
    {"\xFF\xFE", "utf-16le"},  {{"\0\0\xFE\xFF", 4}, "utf-32be"},
};

// UTF-16 without its mark, or null: such text would mostly pass for UTF-8 full of control characters. Its spaces and
// line ends show the order of the bytes; read the other way round they are characters that books hardly hold.
const Char8* findUnmarkedUtf16(const uint8_t* bytes, int length)
{
    if (length == 0 || !memchr(bytes, 0, size_t(length)))
        return nullptr;

    int blanksLE = 0;
    int blanksBE = 0;
    for (int i = 0; i + 1 < length; i += 2) {
        blanksLE += bytes[i + 1] == 0 && isWhitespace(bytes[i]);
        blanksBE += bytes[i] == 0 && isWhitespace(bytes[i + 1]);
    }
    // Even in Chinese a paragraph ends after a few hundred characters. One blank may as well be the end of a padded
    // text.
    const int minBlanks = std::max(2, length / 2 / 256);
    if (blanksLE >= minBlanks && blanksBE <= blanksLE / 16)
        return "utf-16le";
    if (blanksBE >= minBlanks && blanksLE <= blanksBE / 16)
        return "utf-16be";
    return nullptr;
}

// How many bytes of the form 10xxxxxx follow the first byte of a character, or -1 when none begins so.
constexpr int continuationBytes(uint8_t first)
{
    return first < 0x80 ? 0 : first < 0xC0 ? -1 : first < 0xE0 ? 1 : first < 0xF0 ? 2 : first < 0xF8 ? 3 : -1;
}

constexpr bool isOutsideAscii(uint8_t byte)
{
    return byte >= 0x80;
}

// Most text is ASCII for long stretches: those are passed eight bytes at a time.
const uint8_t* skipAscii(const uint8_t* bytes, const uint8_t* end)
{
    for (uint64_t eight; end - bytes >= ptrdiff_t(sizeof eight); bytes += sizeof eight) {
        std::memcpy(&eight, bytes, sizeof eight);
        if (eight & 0x8080808080808080)
            break;
    }
    return std::find_if(bytes, end, isOutsideAscii);
}

constexpr bool isContinuationByte(uint8_t byte)
{
    return (byte & 0xC0) == 0x80;
}

// -- scripts ----------------------------------------------------------------------------------------------------------

// What stands beside the bytes outside ASCII: mostly ASCII letters in a Latin text, mostly their own kind in any other.
class Neighbours {
public:
    void add(uint8_t first, uint8_t second, int count)
    {
        if (first >= 0x80 && second >= 0x80)
            _others += first != second ? count : 0; // a rule drawn with dashes tells nothing
        else if ((first >= 0x80 && isAsciiLetter(second)) || (second >= 0x80 && isAsciiLetter(first)))
            _asciiLetters += count;
    }

    // In Big5 nearly half of them are ASCII letters; "não são" has two of them for every one outside ASCII.
    bool areLatin() const { return _asciiLetters >= 2 * _others; }

private:
    int _asciiLetters = 0;
    int _others = 0;
};

bool isLatinText(const uint8_t* bytes, int length)
{
    Neighbours neighbours;
    for (int i = 1; i < length; ++i)
        neighbours.add(bytes[i - 1], bytes[i], 1);
    return neighbours.areLatin();
}

bool isLatinProfile(const EncodingProfile& profile)
{
    Neighbours neighbours;
    for (int i = 0; i < kPairStatsSize; ++i)
        neighbours.add(profile.pairStats[i].first, profile.pairStats[i].second, profile.pairStats[i].value);
    return neighbours.areLatin();
}

// -- statistics -------------------------------------------------------------------------------------------------------

// Of the profiles for the script of the text; -1 when none has anything in common with it. The words in ASCII tell
// nothing about an encoding: in a Chinese text with passages in English they would only be in the way.
int findClosestProfile(const uint8_t* bytes, int length, bool isLatin)
{
    const std::vector<uint8_t> words = wordsOutsideAscii(bytes, length);
    int16_t charStats[256];
    dbl_char_stat_t pairStats[kPairStatsSize];
    makeCharStats(words.data(), int(words.size()), charStats, false);
    makePairStats(words.data(), int(words.size()), pairStats, kPairStatsSize, false);

    int best = -1;
    double bestScore = 0;
    for (int i = 0; i < kEncodingProfileCount; ++i) {
        if (isLatinProfile(encodingProfiles[i]) != isLatin)
            continue;
        constexpr double kMinDistance = 0.00001;
        const StatsComparison chars = compareCharStats(encodingProfiles[i].charStats, charStats);
        const StatsComparison pairs = comparePairStats(encodingProfiles[i].pairStats, pairStats);
        const double score = (2 * chars.highMatch + 6 * pairs.highMatch) /
                             (std::max(chars.distance, kMinDistance) + std::max(pairs.distance, kMinDistance));
        if (score > bestScore) {
            best = i;
            bestScore = score;
        }
    }
    return best;
}

// -- English ----------------------------------------------------------------------------------------------------------

// Not one of the signs, marks and blanks of the Windows code pages, which texts in every language hold.
constexpr bool isForeignLetter(uint8_t byte)
{
    constexpr uint8_t kTimes = 0xD7;
    constexpr uint8_t kDividedBy = 0xF7;
    return isOutsideAscii(byte) && byte != 0x85 && !(byte >= 0x91 && byte <= 0x97) && !(byte >= 0xA0 && byte < 0xC0) &&
           byte != kTimes && byte != kDividedBy;
}

// "the" is every fifteenth to thirtieth word in English, and a word in no other language.
int countThe(string_view text)
{
    constexpr string_view kThe = " the ";
    int count = 0;
    for (size_t at = text.find(kThe); at != text.npos; at = text.find(kThe, at + kThe.size()))
        ++count;
    return count;
}

// Š, Ś, Ť, Ž and Ź, which Windows has where ISO 8859-2 has none; most others are the same in both.
constexpr bool isWindowsLetter(uint8_t byte)
{
    return byte == 0x8A || (0x8C <= byte && byte <= 0x8F) || byte == 0x9A || (0x9C <= byte && byte <= 0x9F);
}

// The profile that was the closest, or -1.
int detectByWords(const uint8_t* bytes, int length, DetectedEncoding& found)
{
    constexpr int kMaxBytesPerThe = 250; // about half of the text is in English
    const int theCount = countThe(string_view(reinterpret_cast<const char*>(bytes), size_t(length)));
    const bool isLatin = isLatinText(bytes, length);
    const auto letterCount = std::count_if(bytes, bytes + length, isForeignLetter);
    const bool hasOnlyStrayLetters = isLatin && (letterCount == 0 || theCount > 10 * letterCount);
    const int index = hasOnlyStrayLetters ? -1 : findClosestProfile(bytes, length, isLatin);

    found = {"cp1252", "en"};
    if (index >= 0)
        found = {encodingProfiles[index].codePage, encodingProfiles[index].language};
    if (found.codePage == "iso8859-2" && std::any_of(bytes, bytes + length, isWindowsLetter))
        found.codePage = "cp1250";
    if (theCount > length / kMaxBytesPerThe)
        found.language = "en";
    return index;
}

// -- drawings of DOS --------------------------------------------------------------------------------------------------

// What all code pages of DOS have in common: lines, corners and shades.
constexpr bool isDosDrawing(uint8_t byte)
{
    return (0xB0 <= byte && byte <= 0xB4) || (0xB9 <= byte && byte <= 0xBC) || (0xBF <= byte && byte <= 0xC5) ||
           (0xC8 <= byte && byte <= 0xCE) || (0xD9 <= byte && byte <= 0xDC) || byte == 0xDF;
}

// A frame or a bar repeats one of them, as no word does.
bool hasDosDrawings(const uint8_t* bytes, int length)
{
    int repeated = 0;
    for (int i = 2; i < length; ++i)
        repeated += isDosDrawing(bytes[i]) && bytes[i] == bytes[i - 1] && bytes[i] == bytes[i - 2];
    return repeated > 0 && repeated >= std::count_if(bytes, bytes + length, isOutsideAscii) / 4;
}

// Only the letters around the drawings tell the code page; without any it is the first of them all.
int detectDosPage(const uint8_t* bytes, int length, DetectedEncoding& found)
{
    constexpr string_view kDosPages[] = {"cp737", "cp775", "cp850", "cp852", "cp866"};
    std::vector<uint8_t> letters(bytes, bytes + length);
    std::replace_if(letters.begin(), letters.end(), isDosDrawing, uint8_t(' '));
    const int index = detectByWords(letters.data(), length, found);
    if (std::ranges::count(kDosPages, string_view(found.codePage.data())) == 0)
        found.codePage = "cp437";
    return index;
}

// -- declarations -----------------------------------------------------------------------------------------------------

size_t findLastIgnoringCase(string_view text, string_view lowerCase)
{
    const auto found = std::find_end(text.begin(), text.end(), lowerCase.begin(), lowerCase.end(), isSameIgnoringCase);
    return found == text.end() ? text.npos : size_t(found - text.begin());
}

// What stands behind `lowerCase` and "=", with or without quotes; empty when it is longer than a name can be.
string_view valueBehind(string_view tag, string_view lowerCase, size_t maxLength)
{
    constexpr string_view kBlanks = " \t\r\n";
    const size_t found = findIgnoringCase(tag, lowerCase);
    const size_t equals = found == tag.npos ? found : tag.find_first_not_of(kBlanks, found + lowerCase.size());
    if (equals == tag.npos || tag[equals] != '=')
        return {};
    const size_t start = std::min(tag.find_first_not_of(" \t\r\n\"'", equals + 1), tag.size());
    const size_t end = std::min(tag.find_first_of(" \t\r\n\"';/>", start), tag.size());
    return end - start > maxLength ? string_view() : tag.substr(start, end - start);
}

// From "<?xml" to "?>", or empty.
string_view findXmlDeclaration(string_view text)
{
    const size_t start = findIgnoringCase(text, "<?xml");
    const size_t end = start == text.npos ? text.npos : text.find("?>", start);
    return end == text.npos ? string_view() : text.substr(start, end - start);
}

// The element around http-equiv="Content-Type", or empty.
string_view findContentTypeElement(string_view text)
{
    const size_t attribute = std::min(findIgnoringCase(text, "http-equiv=\"content-type\""),
                                      findIgnoringCase(text, "http-equiv='content-type'"));
    if (attribute == text.npos)
        return {};
    const size_t start = findLastIgnoringCase(text.substr(0, attribute), "<meta");
    const size_t end = start == text.npos ? text.npos : text.find('>', start);
    return end == text.npos ? string_view() : text.substr(start, end - start);
}

} // namespace

bool autodetectCodePage(const uint8_t* bytes, int length, DetectedEncoding& found, bool isMarkup)
{
    if (detectByteOrderMark(bytes, length, found))
        return true;

    String8 declared;
    if (isMarkup && parseDeclaredEncoding(bytes, length, declared) &&
        isPlausibleDeclaration(String32(declared.data()).data(), Utf8Evidence::Against)) {
        found = {declared, ""};
        ZRLog::writeDebug("Encoding parsed from XML/HTML: %s", declared.data());
        return true;
    }
    const int index =
        hasDosDrawings(bytes, length) ? detectDosPage(bytes, length, found) : detectByWords(bytes, length, found);
    ZRLog::writeDebug("Detected codepage:%s lang:%s index:%d %s", found.codePage.data(), found.language.data(), index,
                      isMarkup ? "(skipHtml)" : "");
    return true;
}

bool detectByteOrderMark(const uint8_t* bytes, int length, DetectedEncoding& found)
{
    const string_view text(reinterpret_cast<const char*>(bytes), size_t(length));
    const auto* mark = std::find_if(std::begin(kByteOrderMarks), std::end(kByteOrderMarks),
                                    [=](const ByteOrderMark& m) { return text.starts_with(m.bytes); });
    const Char8* codePage = mark != std::end(kByteOrderMarks) ? mark->codePage : findUnmarkedUtf16(bytes, length);
    if (!codePage && isValidUtf8(bytes, length))
        codePage = "utf-8";
    if (codePage)
        found = {codePage, "en"};
    return codePage != nullptr;
}

// A character may be cut off by the end of the sample, so those that begin in its last bytes are not looked at. One
// damaged byte is no reason to read a book as something else: in other encodings most characters are faults here.
bool isValidUtf8(const uint8_t* bytes, int length)
{
    constexpr int kUncheckedEnd = 5;
    constexpr int kEnoughCharacters = 256; // without a fault: no other encoding looks like that
    int characters = 0;
    int faults = 0;
    const uint8_t* const end = bytes + std::max(length - kUncheckedEnd, 0);
    while (bytes < end) {
        const int following = continuationBytes(*bytes++);
        if (following == 0) {
            bytes = skipAscii(bytes, end);
        } else if (following > 0 && std::all_of(bytes, bytes + following, isContinuationByte)) {
            bytes += following;
            if (++characters == kEnoughCharacters && faults == 0)
                return true;
        } else {
            ++faults;
        }
    }
    return characters >= 2 * faults;
}

Utf8Evidence findUtf8Evidence(const uint8_t* bytes, int length)
{
    if (skipAscii(bytes, bytes + length) == bytes + length)
        return Utf8Evidence::None;
    return isValidUtf8(bytes, length) ? Utf8Evidence::For : Utf8Evidence::Against;
}

bool isPlausibleDeclaration(const Char32* name, Utf8Evidence evidence)
{
    TextDecoder declared;
    if (!declared.select(name) || declared.isWide())
        return false;
    const bool isUtf8 = declared.mode() == TextDecoderMode::Utf8;
    return evidence == Utf8Evidence::None || isUtf8 == (evidence == Utf8Evidence::For);
}

bool parseDeclaredEncoding(const uint8_t* bytes, int length, String8& codePage)
{
    const string_view text(reinterpret_cast<const char*>(bytes), size_t(length));
    const string_view xmlDeclaration = findXmlDeclaration(text);
    const bool isXml = !xmlDeclaration.empty();
    const string_view name = isXml ? valueBehind(xmlDeclaration, "encoding", kMaxXmlEncodingName)
                                   : valueBehind(findContentTypeElement(text), "charset", kMaxHtmlEncodingName);
    if (name.empty())
        return false;
    codePage = String8(name.data(), int(name.size()));
    if (isXml)
        ZRLog::writeDebug("XML header encoding detected: %s", codePage.data());
    else
        ZRLog::writeDebug("HTML header meta encoding detected: %s", codePage.data());
    return true;
}
