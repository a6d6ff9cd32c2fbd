// The document's styles, each complete with what it inherits. Every paragraph and every run starts from one of them.
#pragma once

#include <map>

#include "worddoc/formatting/format_records.h"

struct WordStyle {
    WordParagraphInfo paragraph; // its styleIndex names the style
    WordCharacterInfo character;
};

// What a run changes that names this style, beside the style of its paragraph. It may be built on another.
struct WordCharacterStyle {
    uint16_t baseIndex;
    std::vector<uint8_t> modifiers;
};

struct WordStyleSheet {
    std::map<uint16_t, WordStyle> styles; // these two by index
    std::map<uint16_t, WordCharacterStyle> characterStyles;
};

// A second style of the same index is ignored, and so is one whose index means "none".
void wordAddStyle(WordStyleSheet& sheet, const WordStyle& style);
const WordStyle* wordFindStyle(const WordStyleSheet& sheet, uint16_t styleIndex);
const WordCharacterStyle* wordFindCharacterStyle(const WordStyleSheet& sheet, uint16_t styleIndex);

// The defaults for a style that is not there.
WordParagraphInfo wordGetStyleParagraph(const WordStyleSheet& sheet, uint16_t styleIndex);
WordCharacterInfo wordGetStyleCharacter(const WordStyleSheet& sheet, uint16_t styleIndex);

// As a style's base, these say that it has none.
constexpr bool wordMeansNoStyle(uint16_t styleIndex)
{
    return styleIndex == kWordNoStyle || styleIndex == 0xFFE || styleIndex == 0xFFF;
}

// Word 1 and 2 number their styles otherwise: the headings count down from 254.
uint16_t wordStyleOfCode2(uint8_t code);
