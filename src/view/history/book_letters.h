// The text of a book as its letters alone, in which a passage is found again after the book's file has changed.
// Editions differ in quotation marks, accents and ligatures, and reforms of spelling have changed mostly vowels. So
// signs and accents are left out, and vowels are all alike.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "dom/place/letter_count.h"

constexpr int kTellingLetters = 48; // a shorter text may stand in many places of a book

std::string lettersOf(const String32& text); // a byte for each
std::string lettersFrom(const ldomXPointerBase& position, int count);

// What stands before the first letter of a passage, as its opening quotation mark, and behind the last.
int signsBeforeLetters(const String32& text);
int signsBehindLetters(const String32& text);

class BookLetters {
public:
    explicit BookLetters(const ldomDocument& document) : _document(document) {}

    int count() { return int(letters().size()); }
    int before(const ldomXPointerBase& position);

    // How many letters lie before the passage, where it stands nearest to `near` and within `reach` of it. Half of a
    // long one is enough, in a row: the rest may have been corrected.
    std::optional<int> find(std::string_view passage, int near, int reach);

    // The place of a letter, moved over the signs that belong to it.
    ldomXPointerBase startAt(int letter, int signs);
    ldomXPointerBase endBehind(int letter, int signs);

private:
    const std::string& letters(); // reads the whole text when it is asked for first
    std::optional<int> findPiece(std::string_view piece, int near, int reach);
    ldomXPointerBase placeOf(int letter);

    const ldomDocument& _document;
    std::vector<CountedText> _texts;
    std::string _letters;
};
