/*
 * Runs encoding detection over texts in many languages, byte order marks, broken UTF-8 and
 * declarations in XML and HTML. Most texts are kept in UTF-8, converted by iconv to the encoding
 * under test and then detected, and the result is compared as one string of code page and
 * language. In these tests a Unicode result carries the language en, whatever the text is written
 * in. A declared encoding is tested twice, first as parsed and then as weighed against the bytes.
 */
#include "stream/encoding_detector.h"

#include <gtest/gtest.h>
#include <iconv.h>

#include <cstring>
#include <fstream>
#include <iterator>
#include <string>

#include "support/recording_log.h"
#include "support/shared_files.h"

namespace {

const uint8_t* bytesOf(const std::string& text)
{
    // Points into the string, so the result is good only while that string lives unchanged.
    return reinterpret_cast<const uint8_t*>(text.data());
}

std::string detect(const std::string& text)
{
    DetectedEncoding found;
    const int length = int(text.size());
    EXPECT_TRUE(autodetectCodePage(bytesOf(text), length, found, hasXmlTags(bytesOf(text), length)));
    return std::string(found.codePage.data()) + " " + found.language.data();
}

std::string declared(const std::string& text)
{
    String8 codePage = "none";
    const bool isFound = parseDeclaredEncoding(bytesOf(text), int(text.size()), codePage);
    // Flag and output must agree: a failure leaves the value that was passed in, here "none".
    EXPECT_EQ(isFound, !(codePage == "none"));
    return codePage.data();
}

std::string readSharedFile(const std::string& name)
{
    // Binary mode keeps the bytes as they are, which the UTF-16 book needs. A file that does not
    // open reads as an empty text.
    std::ifstream file(sharedFile(name), std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

// Leaves out the characters that the encoding lacks.
std::string encode(std::string utf8, const char* encoding)
{
    const iconv_t converter = iconv_open(encoding, "UTF-8");
    std::string encoded(utf8.size(), '\0');
    char* in = utf8.data();
    char* out = encoded.data();
    size_t inLeft = utf8.size();
    size_t outLeft = encoded.size();
    // iconv stops with `in` at the character it could not convert. The inner loop steps over its
    // first byte and the continuation bytes of the form 10xxxxxx, so that conversion resumes at a
    // whole character: for a euro sign, E2 82 AC, that is three bytes on.
    while (iconv(converter, &in, &inLeft, &out, &outLeft) == size_t(-1) && inLeft > 0) {
        do {
            ++in;
            --inLeft;
        } while (inLeft > 0 && (*in & 0xC0) == 0x80);
    }
    iconv_close(converter);
    // outLeft is the part never written, so this cuts off the zeros that filled the buffer.
    encoded.resize(encoded.size() - outLeft);
    return encoded;
}

const char* const kRussian = "Мы были уже далеко, когда они это увидели. Всю ночь шёл дождь, и к утру дороги стали "
                             "непроходимыми; лошади едва тащили повозку, а возница молчал и думал о чём-то своём.";

} // namespace

TEST(EncodingDetectorTest, RecognisesEveryLanguageInItsEncodings)
{
    SKIP_WITHOUT_SHARED_FILES();
    // Romanian in cp1250 has the same bytes as in ISO 8859-16, which gives the better letters.
    struct {
        const char* text;
        const char* encoding;
        const char* expected;
    } cases[] = {
        {"ru", "CP1251", "cp1251 ru"},
        {"ru", "CP866", "cp866 ru"},
        {"ru", "KOI8-R", "koi8r ru"},
        {"bg", "CP1251", "cp1251 bg"},
        {"bg", "CP866", "cp866 bg"},
        {"bg", "KOI8-R", "koi8r bg"},
        {"cs", "CP1250", "cp1250 cs"},
        {"pl", "CP1250", "cp1250 pl"},
        {"hu", "CP1250", "cp1250 hu"},
        {"sr", "CP1250", "cp1250 sr"},
        {"ro", "ISO-8859-16", "iso8859-16 ro"},
        {"tr", "CP1254", "cp1254 tr"},
        {"fr", "CP1252", "cp1252 fr"},
        {"de", "CP1252", "cp1252 de"},
        {"es", "CP1252", "cp1252 es"},
        {"fr", "CP850", "cp850 fr"},
        {"de", "CP850", "cp850 de"},
        {"es", "CP850", "cp850 es"},
        {"it", "CP1252", "cp1252 it"},
        {"lt", "CP1257", "cp1257 lit"},
        {"lv", "CP1257", "cp1257 lat"},
        {"et", "CP775", "cp775 ee"},
        {"el", "CP1253", "cp1253 el"},
        {"el", "CP737", "cp737 el"},
        {"ja", "SHIFT_JIS", "shift_jis ja"},
        {"ja", "EUC-JP", "eucjp ja"},
        {"ko", "EUC-KR", "euc_kr ko"},
        {"zh", "GBK", "gbk zh"},
        {"zh-tw", "BIG5", "big5 zh"},
    };
    for (const auto& c : cases) {
        const std::string text = readSharedFile(std::string("languages/declaration/") + c.text + ".txt");
        EXPECT_EQ(detect(text), "utf-8 en");
        EXPECT_EQ(detect(encode(text, c.encoding)), c.expected);
        // A short text tells less: here the language may be another one that is written in the same encoding.
        const std::string start = detect(encode(text, c.encoding).substr(0, 2000));
        // Compares the code page alone, which in "cp1251 ru" is the six characters before the
        // space.
        EXPECT_EQ(start.substr(0, start.find(' ')), std::string(c.expected).substr(0, start.find(' ')));
    }
}

TEST(EncodingDetectorTest, RecognisesARussianBookInAllItsEncodings)
{
    SKIP_WITHOUT_SHARED_FILES();
    EXPECT_EQ(detect(readSharedFile("books/txt/formatting-ru.cp1251.txt")), "cp1251 ru");
    EXPECT_EQ(detect(readSharedFile("books/txt/formatting-ru.cp866.txt")), "cp866 ru");
    EXPECT_EQ(detect(readSharedFile("books/txt/formatting-ru.koi8r.txt")), "koi8r ru");
    EXPECT_EQ(detect(readSharedFile("books/txt/formatting-ru.utf16le.txt")), "utf-16le en");
}

// Nothing but its quotation marks tells a plain text in English from UTF-8.
TEST(EncodingDetectorTest, ReadsTypographicMarksInEnglish)
{
    SKIP_WITHOUT_SHARED_FILES();
    // A cut may fall inside a character; encode then drops the stray bytes, as iconv cannot
    // convert them either. The text must be longer than 20000 bytes, or substr throws.
    const std::string text = encode(readSharedFile("books/txt/sherlock-holmes.txt").substr(20000, 100000), "CP1252");
    EXPECT_EQ(detect(text).substr(0, 6), "cp1252");
}

TEST(EncodingDetectorTest, KnowsUnicodeByItsMarks)
{
    struct {
        // Cases with zero bytes state their length, since a plain literal would end at the first
        // one. FF FE has a literal to itself, because the A behind it would be taken for another
        // hex digit. The mark of UTF-32LE begins with that of UTF-16LE, so the longer one has to
        // win.
        std::string bytes;
        const char* expected;
    } cases[] = {
        {"\xEF\xBB\xBFtext", "utf-8 en"},
        {"\xEF\xBB", "utf-8 en"}, // too short for a mark, and for any doubt
        {{"\xFE\xFF\0A", 4}, "utf-16be en"},
        {{"\xFF\xFE"
          "A\0",
          4},
         "utf-16le en"},
        {{"\xFF\xFE\0\0A\0\0\0", 8}, "utf-32le en"},
        {{"\0\0\xFE\xFF\0\0\0A", 8}, "utf-32be en"},
        {"Plain ASCII text.", "utf-8 en"},
        {"\xD0\x9D\xD0\xB5 \xD0\xB2\xD1\x81\xD0\xB5", "utf-8 en"},
        {"", "utf-8 en"},
        {encode(kRussian, "UTF-16LE"), "utf-16le en"},
        {encode(kRussian, "UTF-16BE"), "utf-16be en"},
        {std::string("Padded with NUL bytes. \0\0\0\0\0", 28), "utf-8 en"},
        {encode(kRussian, "CP1251"), "cp1251 ru"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(detect(c.bytes), c.expected) << testing::PrintToString(c.bytes);
}

TEST(EncodingDetectorTest, ChecksUtf8ExceptForItsCutOffEnd)
{
    struct {
        const char* text;
        // False when another character breaks off a sequence, for a stray continuation byte, and
        // for F8, which would begin five bytes where UTF-8 allows four. A sequence broken off by
        // the end of the text passes.
        bool isValid;
    } cases[] = {
        {"\xF0\x9F\x98\x80 and more", true}, {"\xC3( and more", false},
        {"\xE2\x82 and more", false},        {"\x80 and more", false},
        {"\xF8\x88\x80\x80\x80...", false},  {"cut off \xE2\x82", true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(isValidUtf8(bytesOf(c.text), int(strlen(c.text))), c.isValid) << testing::PrintToString(c.text);
}

TEST(EncodingDetectorTest, FindsDeclaredEncodings)
{
    // In an XML declaration a name of 20 characters is taken and one of 21 is not, and then the
    // meta tag behind it does not count either. A name is returned as the text spells it. An
    // encoding outside the XML declaration, a charset outside a meta tag and a name without its
    // closing quote are ignored.
    struct {
        std::string text;
        const char* expected;
    } cases[] = {
        {"<?xml version=\"1.0\" encoding=\"Windows-1251\"?><FictionBook>", "Windows-1251"},
        {"<?XML ENCODING=\"koi8-r\"?>", "koi8-r"},
        {"<?xml encoding=\"12345678901234567890\"?>", "12345678901234567890"},
        {"<?xml encoding=\"123456789012345678901\"?><meta http-equiv=\"Content-Type\" content=\"charset=gbk\">",
         "none"},
        {"<?xml version=\"1.0\"?><a encoding=\"gbk\">", "none"},
        {"<?xml encoding=\"gbk", "none"},
        {"<html><meta name=\"a\"><META HTTP-EQUIV=\"Content-Type\" CONTENT=\"text/html; CHARSET=Shift_JIS\">",
         "Shift_JIS"},
        {"<meta content=\"text/html; charset=big5\" http-equiv=\"content-type\">", "big5"},
        {"<meta http-equiv=\"Content-Type\" content=\"charset=" + std::string(32, 'x') + "\">", "none"},
        {"<meta http-equiv=\"Content-Type\" content=\"text/html\"> charset=gbk\"", "none"},
        {"http-equiv=\"Content-Type\" charset=gbk\"", "none"},
        {std::string("\0\0<?xml encoding=\"gbk\"?>", 25), "gbk"},
        {"", "none"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(declared(c.text), c.expected) << c.text;
}

TEST(EncodingDetectorTest, BelievesADeclarationThatCanBeTrue)
{
    // The text is in cp1251 whatever the page declares, so a declaration can be set against bytes
    // that contradict it.
    const auto page = [](const std::string& charset) {
        return "<html><meta http-equiv=\"Content-Type\" content=\"text/html; charset=" + charset + "\"><p>" +
               encode(kRussian, "CP1251") + "</p></html>";
    };
    // KOI8-R is a single-byte encoding that can read these bytes, so it is believed and keeps the
    // spelling of the page. UTF-16 cannot fit a page of single bytes, and klingon is no known
    // name, so both give way to what the bytes show.
    EXPECT_EQ(detect(page("KOI8-R")), "KOI8-R ru");
    EXPECT_EQ(detect(page("utf-16")), "cp1251 ru");
    EXPECT_EQ(detect(page("klingon")), "cp1251 ru");

    // Has to exist before detect runs, or the lines would be missed.
    RecordingLog log;
    detect(page("windows-1251"));
    EXPECT_TRUE(log.has("DEBUG HTML header meta encoding detected: windows-1251"));
    EXPECT_TRUE(log.has("DEBUG Encoding parsed from XML/HTML: windows-1251"));
}
