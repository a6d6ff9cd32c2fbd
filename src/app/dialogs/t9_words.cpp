/*
 * Gives each longer word on the screen a code of digits, and finds the words whose codes begin
 * with the digits typed. The index must be built before digits can be accepted. Every change of
 * the digits goes through setDigits, which finds the candidates, selects the first and updates the
 * marks. Candidates are pointers into the entries, so the entries may change only while there are
 * no candidates.
 */
#include "app/dialogs/t9_words.h"

#include "dom/document.h"
#include "view/doc_view.h"

TEncoding::TEncoding()
{
    for (const Char32* letters : {U"", U"abcde", U"fghij", U"klmno", U"pqrst", U"uvwxyz"})
        _groups.add(letters);
}

String8 TEncoding::encode(const String32& lowerCaseWord) const
{
    String8 code;
    for (const Char32 letter : lowerCaseWord) {
        const String32* group =
            std::ranges::find_if(_groups, [=](const String32& g) { return g.findChar(letter) >= 0; });
        // With the default groups "cat" becomes "114": c and a are in group 1, t is in group 4.
        code += Char8('0' + (group == _groups.end() ? 0 : group - _groups.begin()));
    }
    return code;
}

void selector::buildIndex(const TEncoding& encoding)
{
    // Must come before the entries go, as the candidates point into them. It also takes the old
    // marks off the view.
    clear();
    _entries.clear();
    ldomWordRefList places;
    for (const ldomXRange& page : _view.rangesOnScreen())
        page.collectWords(places);
    for (const ldomWordRef& place : places)
        addOccurrence(place, encoding);
}

void selector::addOccurrence(const ldomWordRef& place, const TEncoding& encoding)
{
    constexpr int kShortestWord = 3;
    const String32 word = place.text();
    if (word.length() < kShortestWord)
        return;
    String32 lowerCase = word;
    lowerCase.toLowerCase();
    // Words that differ only in case share an entry, so "The" and "the" are marked together and
    // count as one candidate.
    if (const auto known = std::ranges::find(_entries, lowerCase, &T9WordEntry::lowerCase); known != _entries.end())
        known->occurrences.push_back(place);
    else
        _entries.push_back({word, lowerCase, encoding.encode(lowerCase), {place}});
}

std::vector<const T9WordEntry*> selector::match(const String8& digits) const
{
    std::vector<const T9WordEntry*> matches;
    for (const T9WordEntry& entry : _entries) {
        // Every code begins with an empty string, so no digits must be ruled out here; otherwise
        // clearing would select the first word instead of removing the marks.
        if (!digits.isEmpty() && entry.code.startsWith(digits))
            matches.push_back(&entry);
    }
    return matches;
}

void selector::push(int digit)
{
    // The longer string is tried before it is stored, so a refused digit changes neither the
    // candidates nor the selection.
    if (const String8 longer = _digits + String8::fromInt(digit); !match(longer).empty())
        setDigits(longer);
}

bool selector::pop()
{
    if (_digits.isEmpty())
        return true;
    setDigits(_digits.substr(0, _digits.length() - 1));
    return false;
}

void selector::setDigits(const String8& digits)
{
    _digits = digits;
    _candidates = match(digits);
    _selected = 0;
    highlight();
}

void selector::step(int direction)
{
    if (const int count = int(_candidates.size())) {
        // Adding the count keeps the sum from going below 0: with 5 candidates a step back from 0
        // gives (0 - 1 + 5) % 5 = 4.
        _selected = (_selected + direction + count) % count;
        highlight();
    }
}

void selector::highlight()
{
    if (_candidates.empty())
        _view.unmarkAll();
    else
        _view.markWordList(_candidates[size_t(_selected)]->occurrences);
}

String32 selector::selectedWord() const
{
    return _candidates.empty() ? String32() : _candidates[size_t(_selected)]->word;
}
