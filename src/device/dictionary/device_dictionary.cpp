/*
 * Wraps the C library of the device's dictionaries: looks words up in several spellings, follows
 * Webster's cross-references and reads the entries around a given one. Look-ups and steps share
 * the library's single cursor, so reading neighbours begins by setting that cursor on the starting
 * entry again. What the library returns is copied into Result or DictionaryEntry before the next
 * call. A dictionary has to be opened first, and _openName is empty whenever none is open.
 */
#include "device/dictionary/device_dictionary.h"

#include <algorithm>
#include <set>

#include <dravik.h>

#include "app/dictionary/local_dictionary.h"
#include "core/log.h"
#include "core/text/string_convert.h"

namespace {

constexpr char kWebsterName[] = "Webster's 1913 Dictionary";
constexpr size_t kMostVisitedWords = 16;

using Result = DeviceDictionary::Result;
using LookupFunction = int(const char* word, char** found, char** article);
using StepFunction = int(char** found, char** article);

String32 lowerCase(String32 word)
{
    word.toLowerCase();
    return word;
}

std::optional<Result> ask(LookupFunction* lookup, const char* functionName, const String32& word)
{
    const String8 text = string32ToUtf8(word);
    char* found = nullptr;
    char* article = nullptr;
    const int answer = lookup(text.data(), &found, &article);
    ZRLog::writeTrace("%s(%s) returned %d", functionName, text.data(), answer);
    if (answer == LOOKUP_NONE || !found)
        return std::nullopt;
    return Result{word, {found, article}, answer == LOOKUP_NEAREST};
}

// As the page has it, and as a dictionary may: in lower case when it begins a sentence, with a plain apostrophe.
std::vector<String32> spellingsOf(const String32& word)
{
    std::vector<String32> spellings;
    // The order is the order of preference, and duplicates are dropped: "Don’t" gives "Don’t",
    // "don’t", "Don't" and "don't", while "cat" gives just itself.
    for (const String32& spelling : {word, withPlainApostrophes(word)}) {
        for (const String32& cased : {spelling, lowerCase(spelling)}) {
            if (std::ranges::find(spellings, cased) == spellings.end())
                spellings.push_back(cased);
        }
    }
    return spellings;
}

// The nearest entry to one spelling must not hide the word itself in another.
std::optional<Result> find(const String32& word)
{
    constexpr std::pair<LookupFunction*, const char*> kLookups[] = {{LookupWordExact, "LookupWordExact"},
                                                                    {LookupWord, "LookupWord"}};
    const std::vector<String32> spellings = spellingsOf(word);
    // The look-up is the outer loop, so every spelling is tried exactly before any is tried
    // loosely. For "Apple" the exact entry "apple" is found before LookupWord could answer "Apple"
    // with a mere neighbour.
    for (const auto& [lookup, name] : kLookups) {
        for (const String32& spelling : spellings) {
            if (std::optional<Result> result = ask(lookup, name, spelling)) {
                // The caller gets the word as it was asked for, not the spelling that matched.
                result->word = word;
                return result;
            }
        }
    }
    return std::nullopt;
}

std::optional<DictionaryEntry> step(StepFunction* function)
{
    char* found = nullptr;
    char* article = nullptr;
    if (function(&found, &article) == LOOKUP_NONE || !found)
        return std::nullopt;
    return DictionaryEntry{found, article};
}

// A word may have several entries, and a look-up goes to the first of them.
bool moveCursorTo(const DictionaryEntry& wanted)
{
    const String32 word = utf8String8ToString32(wanted.word);
    const std::optional<Result> first = ask(LookupWord, "LookupWord", word);
    if (!first)
        return false;
    // Steps through the entries that share the word until the article matches too, which leaves
    // the cursor on that very entry. For the second of two entries "bank" that is one step.
    for (std::optional entry = first->entry; entry && entry->word == wanted.word; entry = step(LookupNext)) {
        if (entry->article == wanted.article)
            return true;
    }
    // The search above has moved the cursor on, so without a match it is put back by a second
    // look-up, and the neighbours are then counted from there.
    return ask(LookupWord, "LookupWord", word).has_value();
}

std::vector<DictionaryEntry> neighbours(const DictionaryEntry& start, StepFunction* direction, int count)
{
    std::vector<DictionaryEntry> entries;
    if (!moveCursorTo(start))
        return entries;
    while (int(entries.size()) < count) {
        std::optional<DictionaryEntry> entry = step(direction);
        // The dictionary's end: the caller gets fewer entries than it asked for.
        if (!entry)
            break;
        entries.push_back(std::move(*entry));
    }
    return entries;
}

} // namespace

DeviceDictionary::DeviceDictionary()
{
    for (char** name = EnumDictionaries(); name && *name; ++name)
        _names.push_back(utf8ToString32(*name));
    ZRLog::writeTrace("_dictCount = %d", int(_names.size()));
}

DeviceDictionary::~DeviceDictionary()
{
    close();
}

bool DeviceDictionary::open(const String32& name)
{
    close();
    const String8 text = string32ToUtf8(name);
    // The name is kept only after success, because isOpen() judges by it alone.
    if (OpenDictionary(text.data()) == 0)
        ZRLog::writeError("OpenDictionary(%s) returned %d", text.data(), 0);
    else
        _openName = name;
    return isOpen();
}

void DeviceDictionary::close()
{
    // The library is called only if a dictionary is open, so open() and the destructor can call
    // this at any time.
    if (isOpen())
        CloseDictionary();
    _openName.clear();
}

std::optional<Result> DeviceDictionary::lookUp(const String32& word) const
{
    std::optional<Result> result = find(word);
    return result ? followReferences(std::move(*result)) : result;
}

// A reference that leads in a circle or nowhere is shown as it is.
Result DeviceDictionary::followReferences(Result result) const
{
    if (_openName != kWebsterName)
        return result;

    // The starting word counts as visited, so at most 15 references are followed. Lower case makes
    // "Color" and "color" the same word, and a target seen before ends the loop with the article
    // at hand.
    std::set<String32> visited{lowerCase(result.word)};
    while (visited.size() < kMostVisitedWords) {
        const String32 target = websterReference(result.entry.article);
        if (target.isEmpty() || !visited.insert(lowerCase(target)).second)
            break;
        std::optional<Result> referred = find(target);
        if (!referred)
            break;
        // find() has put the target into the result's word, so "Colour" with the article "(n.) See
        // Color." comes back as "Color" with its article.
        result = std::move(*referred);
    }
    return result;
}

// Const covers this object's members alone: the library's cursor is moved, here and in
// entriesBefore.
std::vector<DictionaryEntry> DeviceDictionary::entriesAfter(const DictionaryEntry& entry, int count) const
{
    return neighbours(entry, LookupNext, count);
}

std::vector<DictionaryEntry> DeviceDictionary::entriesBefore(const DictionaryEntry& entry, int count) const
{
    return neighbours(entry, LookupPrevious, count);
}
