/*
 * Feeds texts in many encodings to the detector and compares the code page and language it names.
 * Most texts start as UTF-8, from shared files or from the source, and encode() turns them into
 * the bytes of an old encoding. detect() then joins the two answers into one string such as
 * "cp1251 ru", and a case may give only the beginning of it. Other tests cover Unicode marks,
 * damaged UTF-8 and the encoding that an XML or HTML header declares, which goes before the guess
 * from the letters if the bytes allow it.
 */
#include "stream/encoding/encoding_detector.h"

#include <gtest/gtest.h>
#include <iconv.h>

#include <cstring>
#include <fstream>
#include <iterator>
#include <string>

#include "stream/encoding/encoding_statistics.h"
#include "support/recording_log.h"
#include "support/shared_files.h"

namespace {

// The pointer belongs to the string and is good only as long as that lives unchanged.
const uint8_t* bytesOf(const std::string& text)
{
    return reinterpret_cast<const uint8_t*>(text.data());
}

std::string detect(const std::string& text)
{
    DetectedEncoding found;
    const int length = int(text.size());
    // The detector is told whether the text has tags, and that answer is taken from the same
    // bytes. If no language is found, the joined result ends in a space.
    EXPECT_TRUE(autodetectCodePage(bytesOf(text), length, found, hasXmlTags(bytesOf(text), length)));
    return std::string(found.codePage.data()) + " " + found.language.data();
}

std::string declared(const std::string& text)
{
    // The start value shows whether the function wrote a name: it must do so when it returns true
    // and leave the value alone when it returns false.
    String8 codePage = "none";
    const bool isFound = parseDeclaredEncoding(bytesOf(text), int(text.size()), codePage);
    EXPECT_EQ(isFound, !(codePage == "none"));
    return codePage.data();
}

std::string readSharedFile(const std::string& name)
{
    // Binary mode keeps the bytes as they are, which matters for UTF-16 and for the old encodings.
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
    // iconv() moves both pointers and both counts, so each call goes on where the last one
    // stopped. It returns -1 at a character that can't be converted, which is then skipped.
    while (iconv(converter, &in, &inLeft, &out, &outLeft) == size_t(-1) && inLeft > 0) {
        do {
            // Skips the first byte and then all that look like 10xxxxxx, so the next call begins
            // at a whole character. For '”', E2 80 9D, that is three bytes.
            ++in;
            --inLeft;
        } while (inLeft > 0 && (*in & 0xC0) == 0x80);
    }
    iconv_close(converter);
    // outLeft is the room that wasn't used, so this cuts the zeros at the end that would otherwise
    // count as text.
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
        // The name of a file, a name that iconv knows, and the detector's own names, which differ
        // from both: "KOI8-R" is "koi8r", and the languages of "lt", "lv" and "et" are "lit",
        // "lat" and "ee".
        const char* text;
        const char* encoding;
        const char* expected;
    } cases[] = {
        {"ru", "CP1251", "cp1251 ru"},
        {"ru", "CP866", "cp866 ru"},
        {"ru", "KOI8-R", "koi8r ru"},
        {"ru", "ISO-8859-5", "iso8859-5 ru"},
        {"bg", "CP1251", "cp1251 bg"},
        {"bg", "CP866", "cp866 bg"},
        {"bg", "KOI8-R", "koi8r bg"},
        {"cs", "CP1250", "cp1250 cs"},
        {"pl", "CP1250", "cp1250 pl"},
        {"cs", "ISO-8859-2", "iso8859-2 cs"},
        {"pl", "ISO-8859-2", "iso8859-2 pl"},
        {"cs", "CP852", "cp852 cs"},
        {"pl", "CP852", "cp852 pl"},
        {"hu", "CP852", "cp852 hu"},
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
        // The file itself is UTF-8. For Unicode the language isn't worked out, and "en" is
        // expected whatever the text is written in.
        EXPECT_EQ(detect(text), "utf-8 en");
        EXPECT_EQ(detect(encode(text, c.encoding)), c.expected);
        // A short text tells less: here the language may be another one that is written in the same encoding.
        const std::string start = detect(encode(text, c.encoding).substr(0, 2000));
        // Compares only up to the space: "cp1251 ru" becomes "cp1251". The cut at 2000 bytes may
        // fall inside a character of two bytes, which must not mislead the detector.
        EXPECT_EQ(start.substr(0, start.find(' ')), std::string(c.expected).substr(0, start.find(' ')));
    }
}

TEST(EncodingDetectorTest, RecognisesARussianBookInAllItsEncodings)
{
    SKIP_WITHOUT_SHARED_FILES();
    // These files are stored in their encodings, so here nothing depends on encode().
    EXPECT_EQ(detect(readSharedFile("books/txt/formatting-ru.cp1251.txt")), "cp1251 ru");
    EXPECT_EQ(detect(readSharedFile("books/txt/formatting-ru.cp866.txt")), "cp866 ru");
    EXPECT_EQ(detect(readSharedFile("books/txt/formatting-ru.koi8r.txt")), "koi8r ru");
    EXPECT_EQ(detect(readSharedFile("books/txt/formatting-ru.utf16le.txt")), "utf-16le en");
}

TEST(EncodingDetectorTest, RecognisesWesternLanguagesByAFewSentences)
{
    struct {
        const char* text;
        const char* encoding;
        const char* expected;
    } cases[] = {
        {"Det var en kold aften i november, og regnen slog mod ruderne. Den gamle mand sad ved vinduet og så ud over "
         "havnen, hvor bådene gyngede i mørket. Næste morgen var vejret blevet bedre, og de gik ned ad gaden for at "
         "købe brød og mælk.",
         "CP1252", "cp1252"},
        {"Det var en kald kveld i november, og regnet slo mot rutene. Den gamle mannen så ut over havnen, der båtene "
         "gynget i mørket. «Når kommer de hjem?» spurte jenta, men han svarte ikke. De gikk ned gata for å kjøpe brød.",
         "CP1252", "cp1252 nb"},
        {"Det var en kall kväll i november och regnet slog mot rutorna. Den gamle mannen såg ut över hamnen, där "
         "båtarna "
         "gungade i mörkret. ”När kommer de hem?” frågade flickan. De gick nedför gatan för att köpa bröd och mjölk.",
         "CP1252", "cp1252 sv"},
        {"Oli kylmä marraskuun ilta, ja sade hakkasi ikkunoita. Vanha mies istui ikkunan ääressä ja katseli satamaan, "
         "jossa veneet keinuivat pimeässä. Aamulla sää oli parempi, ja he lähtivät ostamaan leipää ja maitoa.",
         "CP1252", "cp1252 fi"},
        {"Era uma noite fria de novembro. O velho olhava para o porto, onde os barcos balançavam na escuridão. «Quando "
         "é "
         "que eles voltam?», perguntou a menina, mas ele não respondeu. Ninguém tinha notícias do navio, e no "
         "estaleiro "
         "só se falava da tempestade. Também não havia cartas; a estação estava fechada até às três.",
         "CP1252", "cp1252 pt"},
        {"Het was een koude avond in november. ‘Wanneer komen ze thuis?’ vroeg het meisje, maar hij gaf geen antwoord. "
         "Niemand had één bericht van het schip gekregen; de financiële zorgen van de reders waren geëindigd, zei men, "
         "maar van de tweeëntwintig zeelieden sprak niemand.",
         "CP1252", "cp1252 nl"},
        {"Það var kalt kvöld í nóvember og regnið barði rúðurnar. Gamli maðurinn sat við gluggann og horfði út yfir "
         "höfnina þar sem bátarnir rugguðu í myrkrinu.",
         "CP1252", "cp1252 is"},
        {"Ishte një natë e ftohtë nëntori dhe shiu binte mbi xhama. Plaku rrinte pranë dritares dhe shikonte portin, "
         "ku "
         "varkat lëkundeshin në errësirë.",
         "CP1252", "cp1252 sq"},
        {"Bol studený novembrový večer a dážď bil do okien. Starý muž sedel pri okne a díval sa na prístav, kde sa "
         "člny "
         "hojdali v tme. „Kedy prídu domov?“ spýtalo sa dievča, ale on neodpovedal. Ľudia stáli pred domom a čakali na "
         "veľkú správu, ktorá nikdy neprišla.",
         "CP1250", "cp1250 cs"},
        {"Bila je hladna večer i kiša je udarala o prozore. „Kada dolaze kući?“ upitala je djevojčica, ali on nije "
         "odgovorio. Sljedećeg jutra zajedno su krenuli niz ulicu kupiti kruh i mlijeko. U brodogradilištu se pričalo "
         "samo o oluji, što je već svima dojadilo.",
         "CP1250", "cp1250 sr"},
    };
    // Only the beginning is compared, as long as the expected text. The Danish case names just
    // "cp1252" and so accepts any language. Close relatives share an answer: the Slovak text
    // counts as "cs" and the Croatian one as "sr".
    for (const auto& c : cases)
        EXPECT_EQ(detect(encode(c.text, c.encoding)).substr(0, strlen(c.expected)), c.expected) << c.text;
}

TEST(EncodingDetectorTest, SeesTheDrawingsOfDosTexts)
{
    // Lines drawn with letters of the DOS encodings. Their bytes are letters in Windows encodings,
    // so a few of them could turn the guess the wrong way.
    const std::string frame = "┌────────────┐\n│ Name       │\n├────────────┤\n└────────────┘\n";
    const std::string german =
        "Der alte Mann saß am Fenster und sah über den Hafen, wo die Boote schaukelten. Später hörte "
        "er Schritte; die Tür öffnete sich, und das Mädchen grüßte. ";
    struct {
        std::string text;
        const char* encoding;
        const char* expected;
    } cases[] = {
        {"The harbour\n" + frame, "CP437", "cp437 en"},
        {"C:\n├───DOS\n└───DATA\n", "CP437", "cp437 en"},
        {german + frame + frame, "CP437", "cp850 de"},
        {kRussian + frame + frame, "CP866", "cp866"},
    };
    // The German text is written in CP437 but expected as cp850: its letters and the frame have
    // the same bytes in both, so either name reads it correctly.
    for (const auto& c : cases)
        EXPECT_EQ(detect(encode(c.text, c.encoding)).substr(0, strlen(c.expected)), c.expected) << c.text;
}

// Next to nothing tells a plain text in English from UTF-8.
TEST(EncodingDetectorTest, RecognisesEnglishByItsWords)
{
    const std::string english = "The old man sat by the window and looked out over the harbour, where the boats rocked "
                                "in the dark. Next morning the weather was better, and they walked down the street. ";
    // The sign stands between two copies of the English text and is all that isn't ASCII. "£5"
    // becomes A3 35, which can't be UTF-8, since A3 may only continue a character.
    for (std::string sign :
         {"£5", "3 × 4", "© 1999", "café", "“Yes,” he said, and didn’t move — not an inch…", "5 °C", "a b"})
        EXPECT_EQ(detect(encode(english + sign + ' ' + english, "CP1252")), "cp1252 en") << sign;
}

TEST(EncodingDetectorTest, FindsTheEncodingOfAForeignPassageInEnglish)
{
    SKIP_WITHOUT_SHARED_FILES();
    // A piece of 30000 bytes from the middle of the book. The file must have at least 20000 bytes,
    // or substr() throws.
    const std::string english = readSharedFile("books/txt/sherlock-holmes.txt").substr(20000, 30000);
    const auto passage = [](const char* language, size_t length) {
        // The length is in bytes of UTF-8, so the last character may be cut in half. encode() then
        // leaves that rest out.
        return readSharedFile(std::string("languages/declaration/") + language + ".txt").substr(0, length);
    };
    // A short passage decides the code page but not the language: 1000 bytes of Russian after
    // 30000 of English give "cp1251 en". With 5000 of English before 20000 of Russian the language
    // is "ru" as well.
    struct {
        std::string text;
        const char* encoding;
        const char* expected;
    } cases[] = {
        {english, "CP1252", "cp1252 en"},
        {english + passage("ru", 1000), "CP1251", "cp1251 en"},
        {english + passage("ru", 1000), "KOI8-R", "koi8r en"},
        {english + passage("el", 1000), "CP1253", "cp1253 en"},
        {english.substr(0, 10000) + passage("zh", 5000), "GBK", "gbk en"},
        {english + passage("pl", 10000), "CP1250", "cp1250"},
        {english.substr(0, 5000) + passage("ru", 20000), "CP1251", "cp1251 ru"},
        {english.substr(0, 5000) + passage("ru", 20000), "CP866", "cp866 ru"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(detect(encode(c.text, c.encoding)).substr(0, strlen(c.expected)), c.expected) << c.encoding;
}

TEST(EncodingDetectorTest, KnowsUnicodeByItsMarks)
{
    // Strings with NUL bytes need their length, or they would end at the first one. The literal
    // with "A" is split because the escape \xFE would take the A as another digit. FF FE opens
    // both UTF-16LE and UTF-32LE, and only the two zeros after it tell them apart. The texts made
    // by encode() have no mark and are known by their bytes alone, while NUL bytes that merely pad
    // the end don't make a text UTF-16.
    struct {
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

TEST(EncodingDetectorTest, ReadsUtf8InSpiteOfADamagedByte)
{
    SKIP_WITHOUT_SHARED_FILES();
    for (std::string language : {"fr", "ru", "el", "ja", "zh"}) {
        std::string text = readSharedFile("languages/declaration/" + language + ".txt");
        // FF never occurs in UTF-8. It goes in before a space, so no character is split and just
        // one byte is bad. The text needs a space after byte 1000, or insert() throws.
        text.insert(text.find(' ', 1000), "\xFF");
        EXPECT_EQ(detect(text), "utf-8 en") << language;
    }
}

TEST(EncodingDetectorTest, ChecksUtf8ExceptForItsCutOffEnd)
{
    // E2 82 begins a character of three bytes. Followed by a space it is an error, but at the very
    // end it is accepted, since a buffer may stop inside a character.
    struct {
        const char* text;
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
    // A name of 20 characters is taken and one of 21 isn't. In that case the <meta> after the XML
    // header isn't tried either, although it names gbk. In a <meta>, the two attributes may come
    // in either order, but the charset must stand inside the tag. NUL bytes before the header
    // don't hide it.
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
    // The body is in CP1251 whatever the header says, so each call but the last sets a false
    // declaration against the true bytes.
    const auto page = [](const std::string& charset) {
        return "<html><meta http-equiv=\"Content-Type\" content=\"text/html; charset=" + charset + "\"><p>" +
               encode(kRussian, "CP1251") + "</p></html>";
    };
    // Any bytes can be read as KOI8-R, so the declaration wins, in its own spelling and without a
    // language. The next three can't hold: the header was read one byte a character, which rules
    // out UTF-16, "klingon" is no encoding, and the body isn't valid UTF-8. The letters decide
    // then.
    EXPECT_EQ(detect(page("KOI8-R")), "KOI8-R ");
    EXPECT_EQ(detect(page("utf-16")), "cp1251 ru");
    EXPECT_EQ(detect(page("klingon")), "cp1251 ru");
    EXPECT_EQ(detect(page("utf-8")), "cp1251 ru");

    // Must exist before the call, whose messages it collects. The result itself doesn't matter
    // here.
    RecordingLog log;
    detect(page("windows-1251"));
    EXPECT_TRUE(log.has("DEBUG HTML header meta encoding detected: windows-1251"));
    EXPECT_TRUE(log.has("DEBUG Encoding parsed from XML/HTML: windows-1251"));
}

TEST(EncodingDetector, SignsWithoutForeignLettersAreWestern)
{
    // The literals are split after \xA3, or the digits that follow would become part of the
    // escape. Such a byte is a sign and no letter, so it tells of cp1252 but of no foreign
    // language. The second text is Dutch, yet with \x85 as its only byte outside ASCII it also
    // counts as "en".
    EXPECT_EQ(detect("Price: \xA3"
                     "825 for one year, or \xA3"
                     "2 a day."),
              "cp1252 en");
    EXPECT_EQ(detect("Dat wist ik al\x85 maar hij nog niet, zei zij."), "cp1252 en");
}
