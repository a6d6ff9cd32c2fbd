// The fonts of a document, by the numbers that its runs name. They matter for what the characters mean: a font brings a
// character set, and fonts of symbols have pictures in the place of letters.
#pragma once

#include <string>
#include <vector>

#include "worddoc/word_reader.h"

struct WordSource;

struct WordFont {
    std::string typeface;
    bool hasSymbols = false;
    const char32_t* codePage = nullptr; // for the bytes from 0x80 on; null for that of the document
};

std::vector<WordFont> wordReadFonts(const WordSource& source); // none before Word 6
