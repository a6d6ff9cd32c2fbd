// Books that other programs wrote, opened as the reader opens them. Of the real ones, the sound are compared with the
// text that an independent converter reads in them, the refused and the damaged are tested for how they end.
#include <algorithm>
#include <bit>
#include <filesystem>
#include <map>
#include <set>
#include <sstream>

#include "opened_book.h"
#include "stream/encoding/ascii_chars.h"
#include "support/shared_files.h"

namespace {

using namespace std::string_literals;
using Words = std::vector<std::u32string>;

// Converters differ in notes, list numbers and captions.
constexpr double kDifferingShare = 0.04;
constexpr size_t kDifferingWords = 2; // of the shortest books

// "folder/name" of every file in the folders; one empty name where there are none, for a case that is skipped.
std::vector<std::string> booksIn(std::initializer_list<const char*> folders)
{
    std::set<std::string> books;
    std::error_code missing;
    for (const std::string folder : folders) {
        for (const auto& file : std::filesystem::directory_iterator(sharedFile("books/" + folder), missing))
            books.insert(folder + "/" + file.path().filename().string());
    }
    if (books.empty())
        books.insert("");
    return {books.begin(), books.end()};
}

std::string caseName(const testing::TestParamInfo<std::string>& book)
{
    std::string name = book.param.empty() ? "none" : book.param;
    std::ranges::replace_if(
        name, [](unsigned char c) { return !std::isalnum(c); }, '_');
    return name;
}

// The converter numbers the items of inner lists "3.1." where a Word binary document has "1.".
std::string withSimpleListNumbers(const std::string& text)
{
    std::istringstream lines(text);
    std::string result;
    for (std::string line; std::getline(lines, line);) {
        const size_t start = std::min(line.find_first_not_of(' '), line.size());
        const std::string_view label = std::string_view(line).substr(start, line.find(' ', start) - start);
        if (start > 0 && label.size() > 2 && label.ends_with('.') &&
            label.find_first_not_of("0123456789.") == label.npos)
            line.erase(start, label.rfind('.', label.size() - 2) + 1);
        result += line + '\n';
    }
    return result;
}

// Empty for a book that has none.
std::string expectedText(const std::string& book)
{
    const std::string name = std::filesystem::path(book).filename();
    if (name.starts_with("sherlock-holmes"))
        return readFile(sharedFile("books/expected/sherlock-holmes.txt"));
    const std::string text = readFile(sharedFile("books/expected/" + name + ".txt"));
    if (book.starts_with("doc/"))
        return withSimpleListNumbers(text);
    if (!book.starts_with("fb2/"))
        return text;
    // Before a FictionBook the converter puts its annotation, if any, and a table of contents.
    const auto behindFirstSection = [](const std::string& rest) {
        const size_t stars = rest.find("* * *");
        return stars == rest.npos ? rest : rest.substr(stars + 1);
    };
    return behindFirstSection(text.starts_with("Annotation") ? behindFirstSection(text) : text);
}

// In lower case, without punctuation. A number counts as one, and so does each character of Chinese and Japanese.
Words wordsOf(const std::string& utf8Text)
{
    constexpr std::u32string_view kInvisible = U"\u00AD\u200B\u200C\u200D\u2060\uFEFF";
    String32 text = text32(utf8Text);
    text.toLowerCase();
    Words words(1);
    for (const Char32 c : text) {
        const bool isIdeograph = c >= 0x3040 && c < 0xA000;
        const bool isLetter = c < 0x80 ? std::isalnum(int(c)) != 0 : c >= 0xC0 && c < 0x2000;
        if (kInvisible.find(c) != kInvisible.npos)
            continue;
        if (!words.back().empty() && (!isLetter || isAsciiDigit(c) != isAsciiDigit(words.back().back())))
            words.emplace_back();
        if (isLetter || isIdeograph)
            words.back() += c;
        if (isIdeograph)
            words.emplace_back();
    }
    if (words.back().empty())
        words.pop_back();
    return words;
}

// The length of the longest sequence that both have, a machine word of the table at a time (Allison and Dix).
size_t countCommonWords(const Words& a, const Words& b)
{
    std::map<std::u32string_view, std::vector<size_t>> placesInA;
    for (size_t i = 0; i < a.size(); ++i)
        placesInA[a[i]].push_back(i);

    std::vector<uint64_t> unmatched(a.size() / 64 + 1, ~uint64_t(0));
    std::vector<uint64_t> matches(unmatched.size());
    for (const std::u32string& word : b) {
        const auto places = placesInA.find(word);
        if (places == placesInA.end())
            continue;
        uint64_t* match = matches.data();
        for (const size_t place : places->second)
            match[place / 64] |= uint64_t(1) << (place % 64);
        bool carry = false;
        for (uint64_t *row = unmatched.data(), *end = row + unmatched.size(); row != end; ++row, ++match) {
            if (*match == 0 && !carry)
                continue;
            const uint64_t sum = *row + (*row & *match) + carry;
            carry = sum < *row || (carry && sum == *row);
            *row = sum | (*row & ~*match);
            *match = 0;
        }
    }
    size_t count = 0;
    for (const uint64_t bits : unmatched)
        count += size_t(std::popcount(~bits));
    return count;
}

size_t allowanceFor(const Words& words)
{
    return std::max(kDifferingWords, size_t(double(words.size()) * kDifferingShare));
}

// A page of our own, and what LibreOffice, pandoc (EPUB, with a title page) and Free Pascal's chmcmd have made of it.
TEST(SmallBook, HasTheSameContentInEveryFormat)
{
    const std::string text = "The Lamp\n"
                             "It burned all night, and nobody asked who paid for the oil. Ещё горит.\n"
                             "•\toil\n•\ta wick\nMonday\nlit\nThe Morning\nThen it was light.\n";
    for (const char* format : {"chm", "doc", "docx", "epub", "html", "odt", "rtf"}) {
        OpenedBook book(readFile(BOOKS_FOLDER "/sample."s + format));
        const std::string shown = book.visibleText();
        EXPECT_TRUE(shown.ends_with(text)) << format << ": " << shown;
        EXPECT_EQ(book.pictureWidths(), std::vector<int>{8}) << format;
    }
}

class RealBook : public testing::TestWithParam<std::string> {
protected:
    void SetUp() override { SKIP_WITHOUT_SHARED_FILES(); }
    bool open() { return viewer.open(sharedFile("books/" + GetParam())); }

    BookViewer viewer;
};

using SoundBook = RealBook;
using RefusedBook = RealBook;
using DamagedBook = RealBook;

TEST_P(SoundBook, HasTheExpectedWordsInOrder)
{
    ASSERT_TRUE(open()) << utf8(viewer.failure);
    const Words shown = wordsOf(viewer.visibleText());
    const Words expected = wordsOf(expectedText(GetParam()));
    if (expected.empty())
        return;
    const size_t common = countCommonWords(expected, shown);
    EXPECT_GT(common, 0u);
    EXPECT_LE(expected.size() - common, allowanceFor(expected)) << "words are missing, of " << expected.size();
    if (GetParam() == "epub/linear-algebra.epub") // the converter has left out all its formulas
        return;
    // List numbers and notes, which the converter leaves out, may be half of a short sample.
    constexpr size_t kAddedWords = 40;
    EXPECT_LE(shown.size() - common, allowanceFor(expected) + kAddedWords) << "words are added to " << expected.size();
}

TEST_P(RefusedBook, SaysWhy)
{
    EXPECT_FALSE(open());
    const bool isVariant = GetParam().find("kf8") != std::string::npos;
    const std::string reason = isVariant
                                   ? "This kind of file can't be opened. Try the book in another format, such as EPUB."
                                   : "This book has copy protection and can't be opened.";
    EXPECT_EQ(utf8(viewer.failure), reason);
    EXPECT_NE(viewer.visibleText().find(reason), std::string::npos);
}

TEST_P(DamagedBook, EndsInTextOrInAMessage)
{
    const bool isOpen = open();
    const std::string text = viewer.visibleText();
    EXPECT_EQ(viewer.failure.isEmpty(), isOpen);
    const bool hasNoText = GetParam() == "damaged/empty.txt" || GetParam() == "damaged/odd-4947285593948160.doc";
    EXPECT_EQ(text.empty(), hasNoText);
    if (!isOpen && viewer.view.document()) {
        EXPECT_NE(text.find(utf8(viewer.failure)), std::string::npos);
    }
}

INSTANTIATE_TEST_SUITE_P(Real, SoundBook,
                         testing::ValuesIn(booksIn({"epub", "fb2", "fb3", "html", "txt", "rtf", "doc", "docx", "odt",
                                                    "chm", "palm", "tcr"})),
                         caseName);
INSTANTIATE_TEST_SUITE_P(Real, RefusedBook, testing::ValuesIn(booksIn({"refused"})), caseName);
INSTANTIATE_TEST_SUITE_P(Real, DamagedBook, testing::ValuesIn(booksIn({"damaged"})), caseName);

} // namespace
