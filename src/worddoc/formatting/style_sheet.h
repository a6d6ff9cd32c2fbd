// The document's styles, each complete with what it inherits. Every paragraph and every run starts from one of them.
#pragma once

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

// A second style of the same index is ignored, and so is one whose index means "none".
void wordAddStyle(const WordStyle& style);
const WordStyle* wordFindStyle(uint16_t styleIndex);
void wordAddCharacterStyle(uint16_t styleIndex, const WordCharacterStyle& style);
const WordCharacterStyle* wordFindCharacterStyle(uint16_t styleIndex);
void wordFreeStyleSheet();

// The defaults for a style that is not there.
WordParagraphInfo wordGetStyleParagraph(uint16_t styleIndex);
WordCharacterInfo wordGetStyleCharacter(uint16_t styleIndex);

// As a style's base, these say that it has none.
constexpr bool wordMeansNoStyle(uint16_t styleIndex)
{
    return styleIndex == kWordNoStyle || styleIndex == 0xFFE || styleIndex == 0xFFF;
}

// Word 1 and 2 number their styles otherwise: the headings count down from 254.
uint16_t wordStyleOfCode2(uint8_t code);
