// Where the text of the document lies in the file, kind by kind, and the cursor that reads it.
// Word's tables name text by stream offset or by character position; the conversion knows it by file offset.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "worddoc/storage/file_window.h"
#include "worddoc/word_bytes.h"

struct WordDocument;

// In the order in which a document stores them.
enum class WordTextKind : uint8_t {
    Main = 1,
    Footnotes,
    Headers,
    Macros,
    Annotations,
    Endnotes,
    TextBoxes,
    HeaderTextBoxes,
};

constexpr size_t kWordTextKindCount = 8;
constexpr WordTextKind kWordShownTextKinds[] = {WordTextKind::Main, WordTextKind::Endnotes, WordTextKind::TextBoxes,
                                                WordTextKind::HeaderTextBoxes}; // in the order of the book
using WordTextLengths = std::array<uint32_t, kWordTextKindCount>;               // in characters, from Main on

struct WordTextBlock {
    uint32_t fileOffset = 0;
    uint32_t streamOffset = 0;
    uint32_t length = 0; // in bytes
    bool twoByte = false;
    uint16_t modifier = 0; // of its piece

    uint32_t characterSize() const { return twoByte ? 2 : 1; }
    uint32_t characters() const { return length / characterSize(); }
};

struct WordTextChar {
    uint16_t code;
    uint16_t modifier;
    uint32_t fileOffset;
    uint32_t fileEnd;
    uint32_t streamOffset;
};

using WordTextBlockList = std::vector<WordTextBlock>;

struct WordText {
    struct Cursor {
        size_t block = 0;
        uint32_t offset = 0;
        WordFileWindow window;
    };

    std::array<WordTextBlockList, kWordTextKindCount> lists;
    std::vector<uint32_t> firstCharacters; // of the blocks of main text; made when they are first asked for
    Cursor cursor;
};

// All text is main text until it is split.
[[nodiscard]] bool wordAddTextBlock(WordDocument& document, const WordTextBlock& block);
void wordSplitTextKinds(WordDocument& document, const WordTextLengths& lengths);

// Nothing at the end and after a failed read; the next call then begins the kind that it asks for.
std::optional<WordTextChar> wordNextChar(WordDocument& document, WordTextKind kind);
bool wordHasTextBoxText(const WordDocument& document);
bool wordHasHeaderTextBoxText(const WordDocument& document);

std::span<const WordTextBlock> wordTextBlocks(const WordDocument& document, WordTextKind kind);
// kWordNoOffset for what lies outside the main text.
uint32_t wordMainCharacterToFile(WordDocument& document, uint32_t characterPosition);
