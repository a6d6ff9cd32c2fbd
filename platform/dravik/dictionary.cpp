// Dictionaries are the files DRAVIK_ROOT/dictionaries/NAME.tsv. Each line holds a word, a tab and the article, in which
// "\n" ends a paragraph, "\i" begins italics, "\b" bold type and "\p" plain type. Case counts in a word.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <vector>

#include "environment.h"

using namespace dravik;

namespace {

constexpr char kFolder[] = "dictionaries/";
constexpr char kExtension[] = ".tsv";
constexpr std::pair<char, char> kEscapes[] = {{'n', '\n'}, {'p', '\1'}, {'i', '\2'}, {'b', '\3'}};

struct Headword {
    std::string word;
    std::string article;
};

std::vector<std::string> names;
// Points into the strings of names and ends with null, so it is rebuilt whenever names is
// replaced.
std::vector<char*> namePointers;
std::vector<Headword> entries; // in the order of their words
size_t current = 0;
Headword lastResult; // overwritten by every look-up, as the device's is

// An escape takes two characters and yields one. An unknown letter after the backslash stands for
// itself, so two backslashes give one, and a lone backslash at the end of the text stays.
std::string unescaped(std::string_view text)
{
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) {
            plain += text[i];
            continue;
        }
        const auto escape = std::ranges::find(kEscapes, text[++i], &std::pair<char, char>::first);
        plain += escape == std::end(kEscapes) ? text[i] : escape->second;
    }
    return plain;
}

// The shared end of the look-ups. A failure leaves current, lastResult and the caller's pointers
// as they were.
int give(size_t index, int result, char** found, char** article)
{
    if (index >= entries.size())
        return LOOKUP_NONE;
    current = index;
    // The caller gets pointers into this copy, so an answer outlives the clearing of entries in
    // CloseDictionary.
    lastResult = entries[index];
    *found = lastResult.word.data();
    *article = lastResult.article.data();
    return result;
}

// The entries are sorted, so all that begin with the word lie together and lower_bound lands on
// the first. With "car", "catalog" and "cats", LookupWord for "cat" gives "catalog" as
// LOOKUP_NEAREST, while LookupWordExact finds nothing.
int lookUp(const std::string& word, bool takesLongerWord, char** found, char** article)
{
    const auto entry = std::ranges::lower_bound(entries, word, {}, &Headword::word);
    if (entry == entries.end() || !(takesLongerWord ? entry->word.starts_with(word) : entry->word == word))
        return LOOKUP_NONE;
    return give(size_t(entry - entries.begin()), entry->word == word ? LOOKUP_ARTICLE : LOOKUP_NEAREST, found, article);
}

std::vector<std::string> installedNames()
{
    std::vector<std::string> found;
    // With an error code a missing folder gives an empty list instead of an exception.
    std::error_code noFolder;
    for (const auto& file : std::filesystem::directory_iterator(pathInRoot(kFolder), noFolder))
        if (file.path().extension() == kExtension)
            found.push_back(file.path().stem());
    // Directories come in no particular order, and EnumDictionaries compares this list with its
    // previous one.
    std::ranges::sort(found);
    return found;
}

} // namespace

// An earlier answer stays valid as long as the folder holds the same dictionaries.
char** EnumDictionaries()
{
    // The test for empty pointers makes the first call add the closing null even when no
    // dictionary is installed.
    if (std::vector<std::string> installed = installedNames(); installed != names || namePointers.empty()) {
        names = std::move(installed);
        namePointers.clear();
        for (std::string& name : names)
            namePointers.push_back(name.data());
        namePointers.push_back(nullptr);
    }
    return namePointers.data();
}

int OpenDictionary(const char* name)
{
    CloseDictionary();
    if (std::ranges::count(installedNames(), name) == 0)
        return 0;
    std::ifstream file(pathInRoot(std::string(kFolder) + name + kExtension));
    // Lines without a tab are skipped; further tabs belong to the article.
    for (std::string line; std::getline(file, line);)
        if (const size_t tab = line.find('\t'); tab != std::string::npos)
            entries.push_back({line.substr(0, tab), unescaped(std::string_view(line).substr(tab + 1))});
    // Equal words keep the order of the file: a look-up finds the first and LookupNext leads on to
    // the others.
    std::ranges::stable_sort(entries, {}, &Headword::word);
    return file.is_open();
}

void CloseDictionary()
{
    entries.clear();
    current = 0;
}

int LookupWordExact(const char* word, char** found, char** article)
{
    return lookUp(word, false, found, article);
}

int LookupWord(const char* word, char** found, char** article)
{
    return lookUp(word, true, found, article);
}

int LookupNext(char** found, char** article)
{
    return give(current + 1, LOOKUP_ARTICLE, found, article);
}

int LookupPrevious(char** found, char** article)
{
    return current == 0 ? LOOKUP_NONE : give(current - 1, LOOKUP_ARTICLE, found, article);
}
