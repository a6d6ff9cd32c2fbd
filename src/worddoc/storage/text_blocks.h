// Where the text of the document lies in the file, kind by kind, and the cursor that reads it.
// Word's tables name text by stream offset or by character position; the conversion knows it by file offset.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "worddoc/word_bytes.h"

struct WordFile;

// In the order in which a document stores them.
enum class WordTextKind : uint8_t {
    None,
    Main,
    Footnotes,
    Headers,
    Macros,
    Annotations,
    Endnotes,
    TextBoxes,
    HeaderTextBoxes,
};

constexpr size_t kWordTextKindCount = 8;
using WordTextLengths = std::array<uint32_t, kWordTextKindCount>; // in characters, from Main on

struct WordTextBlock {
    uint32_t fileOffset = 0;
    uint32_t streamOffset = 0;
    uint32_t length = 0; // in bytes
    bool twoByte = false;
    uint16_t modifier = 0; // of its piece
};

struct WordTextChar {
    uint16_t code;
    uint16_t modifier;
    uint32_t fileOffset;
    uint32_t streamOffset;
};

struct WordTextPlace {
    uint32_t fileOffset = kWordNoOffset;
    WordTextKind kind = WordTextKind::None;
};

// All text is main text until it is split. `roundUp` lets a block that is followed by another include its padding.
[[nodiscard]] bool wordAddTextBlock(const WordTextBlock& block);
void wordSplitTextKinds(WordFile& file, const WordTextLengths& lengths, bool roundUp);
void wordFreeTextBlocks();

// Nothing at the end and after a failed read; the next call then begins the kind that it asks for.
std::optional<WordTextChar> wordNextChar(WordFile& file, WordTextKind kind);
bool wordHasTextBoxText();
bool wordHasHeaderTextBoxText();

// kWordNoOffset for what lies outside the text.
WordTextPlace wordStreamToFileAndKind(uint32_t streamOffset);
uint32_t wordMainTextIndex(uint32_t fileOffset); // the bytes of main text before it
uint32_t wordMainCharacterToFile(uint32_t characterPosition);
uint32_t wordFirstStreamOffset(); // of the main text
