// From the characters as a document stores them to Unicode, or to one of the codes that the conversion acts on.
#pragma once

#include <string>

#include "worddoc/word_reader.h"

struct WordDocument;

enum WordCode : char32_t {
    WordNothing = 0,
    WordPicture = 1,
    WordNoteMark = 2,
    WordCellEnd = 7,
    WordTab = 9,
    WordLineBreak = 11,
    WordPageBreak = 12, // also ends a section
    WordParagraphEnd = 13,
    WordColumnBreak = 14,
    WordFootnoteReference = 0x10000, // no character is that high: surrogates pass one by one
    WordEndnoteReference = 0x10001,
    WordOtherNoteReference = 0x10002,
    WordEquation = 0x10003, // the end of a field that has no other result
};

char32_t wordTranslateChar(const WordDocument& document, uint16_t character, uint32_t fileOffset, uint16_t fontNumber);
// A character that the document keeps by its place in a font of symbols; others stay as they are.
char16_t wordSymbolToUnicode(const WordDocument& document, uint16_t fontNumber, uint16_t code);
char16_t wordToUpper(char16_t character);
void wordUtf8Encode(char16_t character, std::string& text); // appends
