// Writes src/stream/encoding/generated/encoding_profiles.cpp: the statistics by which the encoding of a text is
// recognised, made from a folder of sample texts in UTF-8, ru.txt, fr.txt ...
#include <iconv.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <sstream>
#include <string>
#include <string_view>

#include "stream/encoding/encoding_statistics.h"

namespace {

struct Encoding {
    std::string_view codePage; // as the text decoder knows it
    const char* iconvName;
};

struct Row {
    Encoding encoding;
    std::string_view language; // as the detector reports it
    std::string_view sample;
};

constexpr Encoding kCp1250 = {"cp1250", "CP1250"};
constexpr Encoding kCp1251 = {"cp1251", "CP1251"};
constexpr Encoding kCp1252 = {"cp1252", "CP1252"};
constexpr Encoding kCp850 = {"cp850", "CP850"};
constexpr Encoding kCp852 = {"cp852", "CP852"};
constexpr Encoding kCp866 = {"cp866", "CP866"};
constexpr Encoding kIso8859_2 = {"iso8859-2", "ISO-8859-2"};
constexpr Encoding kIso8859_5 = {"iso8859-5", "ISO-8859-5"};
constexpr Encoding kKoi8r = {"koi8r", "KOI8-R"};
constexpr Encoding kUtf8 = {"utf8", "UTF-8"};
constexpr Encoding kGbk = {"gbk", "GBK"};
constexpr Encoding kShiftJis = {"shift_jis", "SHIFT_JIS"};
constexpr Encoding kEucJp = {"eucjp", "EUC-JP"};
constexpr Encoding kBig5 = {"big5", "BIG5-HKSCS"}; // has kana

// The order counts: of two profiles that fit equally well the first one wins.
constexpr Row kRows[] = {
    {kCp1251, "ru", "ru"},
    {kCp1251, "ru", "ru"},
    {kCp1251, "ru", "ru"},
    {kCp866, "ru", "ru"},
    {kKoi8r, "ru", "ru"},
    {kKoi8r, "ru", "ru"},
    {kUtf8, "ru", "ru"},
    {kCp1251, "ru", "ru"},
    {kCp866, "ru", "ru"},
    {kKoi8r, "ru", "ru"},
    {kCp1251, "ru", "ru"},
    {kCp1251, "bg", "bg"},
    {kCp866, "bg", "bg"},
    {kKoi8r, "bg", "bg"},
    {kCp1250, "cs", "cs"},
    {kCp1250, "pl", "pl"},
    {kCp1250, "pl", "pl"},
    {kCp1252, "fr", "fr"},
    {kCp1252, "fr", "fr"},
    {kCp850, "fr", "fr"},
    {kCp850, "fr", "fr"},
    {kCp1252, "de", "de"},
    {kCp1252, "de", "de"},
    {kCp850, "de", "de"},
    {kCp850, "de", "de"},
    {kCp1252, "es", "es"},
    {kCp1252, "es", "es"},
    {kCp850, "es", "es"},
    {kCp850, "es", "es"},
    {kUtf8, "ee", "et"},
    {{"cp775", "CP775"}, "ee", "et"},
    {{"cp1253", "CP1253"}, "el", "el"},
    {{"cp737", "CP737"}, "el", "el"},
    {{"cp1257", "CP1257"}, "lit", "lt"},
    {{"cp1257", "CP1257"}, "lat", "lv"},
    {kCp1250, "sr", "sr"},
    {kCp1252, "it", "it"},
    {{"cp1254", "CP1254"}, "tr", "tr"},
    {kGbk, "zh", "zh"},
    {kGbk, "zh", "zh"},
    {kShiftJis, "ja", "ja"},
    {kShiftJis, "ja", "ja"},
    {kEucJp, "ja", "ja"},
    {kEucJp, "ja", "ja"},
    {kBig5, "ja", "ja"},
    {kBig5, "zh", "zh-tw"},
    {{"euc_kr", "EUC-KR"}, "ko", "ko"},
    {kCp1252, "de", "de"},
    {kUtf8, "de", "de"},
    {{"iso8859-16", "ISO-8859-16"}, "ro", "ro"},
    {kCp1250, "ro", "ro"},
    {kUtf8, "ro", "ro"},
    {kCp1250, "cz", "cs"},
    {kCp1250, "hu", "hu"},
    {kCp1250, "hu", "hu"},
    {kCp1252, "da", "da"},
    {kCp1252, "nb", "nb"},
    {kCp1252, "sv", "sv"},
    {kCp1252, "fi", "fi"},
    {kCp1252, "pt", "pt"},
    {kCp1252, "nl", "nl"},
    {kCp1252, "is", "is"},
    {kCp1252, "sq", "sq"},
    {kCp850, "da", "da"},
    {kCp850, "nb", "nb"},
    {kCp850, "pt", "pt"},
    {kCp850, "nl", "nl"},
    {kIso8859_2, "cs", "cs"},
    {kIso8859_2, "pl", "pl"},
    {kIso8859_2, "sr", "sr"},
    {kCp852, "cs", "cs"},
    {kCp852, "pl", "pl"},
    {kCp852, "hu", "hu"},
    {kCp852, "sr", "sr"},
    {kCp852, "ro", "ro"},
    {kIso8859_5, "ru", "ru"},
    {kIso8859_5, "bg", "bg"},
    {{"koi8u", "KOI8-U"}, "uk", "uk"},
};
static_assert(std::size(kRows) == kEncodingProfileCount);

constexpr size_t kMaxPassageSize = 20000; // in UTF-8

bool isCharacterStart(char byte)
{
    return (byte & 0xC0) != 0x80;
}

struct Marks {
    const char* before;
    const char* behind;
};

// What books print around their words and the samples lack. A text in English has nothing outside ASCII but these:
// without them it would pass for a language that has letters in their places.
constexpr Marks kMarks[] = {
    {"“", "”"}, {"", "’s"}, {"— ", ""}, {"„", "“"}, {"l’", ""}, {"", "…"},
    {"«", "»"}, {"", "’t"}, {"– ", ""}, {"‘", "’"}, {"“", "”"}, {"", "—la"},
};

// The words with letters outside ASCII, since the others tell nothing about the encoding, and marks around every second
// one. A profile of whole sentences in Spanish or Italian, where such letters are few, would match a Spanish text less
// than one of Greek or Bulgarian does, in which they are all there is.
std::string tellingWords(const std::string& text)
{
    std::istringstream words(text);
    std::string telling;
    int count = 0;
    for (std::string word; words >> word;) {
        if (std::all_of(word.begin(), word.end(), [](char c) { return uint8_t(c) < 0x80; }))
            continue;
        const Marks marks = count % 2 == 0 ? kMarks[count / 2 % std::size(kMarks)] : Marks{"", ""};
        telling += marks.before + word + marks.behind + ' ';
        ++count;
    }
    return telling;
}

bool areOfOneKind(const Row& a, const Row& b)
{
    return a.encoding.codePage == b.encoding.codePage && a.sample == b.sample;
}

// Rows that repeat an encoding and language get different passages.
std::string passageFor(const Row& row, const std::string& text)
{
    const auto isLikeRow = [&](const Row& other) { return areOfOneKind(row, other); };
    const size_t rowsBefore = size_t(std::count_if(std::begin(kRows), &row, isLikeRow));
    const size_t rows = size_t(std::count_if(std::begin(kRows), std::end(kRows), isLikeRow));
    const size_t size = std::min(text.size() / rows, kMaxPassageSize);
    return text.substr(rowsBefore * size, size);
}

// The same letters of Romanian with a comma and, in the older encodings, with a cedilla.
constexpr std::string_view kLetterForms[][2] = {{"ș", "ş"}, {"ț", "ţ"}, {"Ș", "Ş"}, {"Ț", "Ţ"}};

std::string_view otherForm(std::string_view letter)
{
    for (const auto& [comma, cedilla] : kLetterForms) {
        if (letter == comma || letter == cedilla)
            return letter == comma ? cedilla : comma;
    }
    return {};
}

class Encoder {
public:
    explicit Encoder(const char* iconvName) : _converter(iconv_open(iconvName, "UTF-8")) {}
    ~Encoder() { iconv_close(_converter); }

    // Leaves out the characters that the encoding lacks, and those cut in two at the ends.
    std::string encode(std::string_view utf8)
    {
        std::string encoded;
        while (!utf8.empty()) {
            const auto end = std::find_if(utf8.begin() + 1, utf8.end(), isCharacterStart);
            const std::string_view character = utf8.substr(0, size_t(end - utf8.begin()));
            if (!append(encoded, character))
                append(encoded, otherForm(character));
            utf8.remove_prefix(character.size());
        }
        return encoded;
    }

private:
    bool append(std::string& encoded, std::string_view character)
    {
        char bytes[8];
        char* in = const_cast<char*>(character.data());
        char* out = bytes;
        size_t inLeft = character.size();
        size_t outLeft = sizeof bytes;
        if (iconv(_converter, &in, &inLeft, &out, &outLeft) == size_t(-1))
            return false;
        encoded.append(bytes, out);
        return true;
    }

    iconv_t _converter;
};

std::string readText(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

} // namespace

int main(int argumentCount, char** arguments)
{
    if (argumentCount != 2) {
        std::cerr << "usage: make_encoding_profiles FOLDER_OF_SAMPLES\n";
        return 1;
    }
    const std::filesystem::path samples = arguments[1];
    const std::filesystem::path encodedPath = std::filesystem::temp_directory_path() / "encoding-profile-sample.txt";

    puts("// Generated by tools/make_encoding_profiles.cpp: change that, not this.\n"
         "#include \"stream/encoding/encoding_statistics.h\"\n\n"
         "// clang-format off");
    std::string tableRows;
    for (int i = 0; i < kEncodingProfileCount; ++i) {
        const Row& row = kRows[i];
        const std::string text = tellingWords(readText(samples / (std::string(row.sample) + ".txt")));
        if (text.empty()) {
            std::cerr << "no sample " << row.sample << ".txt\n";
            return 1;
        }
        std::ofstream(encodedPath, std::ios::binary) << Encoder(row.encoding.iconvName).encode(passageFor(row, text));
        if (!makeEncodingProfile(encodedPath.c_str(), row.encoding.codePage, row.language, i, stdout, tableRows)) {
            std::cerr << "cannot read " << encodedPath << "\n";
            return 1;
        }
    }
    std::filesystem::remove(encodedPath);
    printf("const EncodingProfile encodingProfiles[kEncodingProfileCount] = {\n%s};\n", tableRows.c_str());
    return 0;
}
