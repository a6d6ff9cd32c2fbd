// From a stream to the blocks of text and picture data. Word 97, and Word 6 after a fast save, keep the text in pieces,
// which the complex part of the document lists, each with a value that stands for some modifiers.
#pragma once

#include <map>

#include "worddoc/storage/word_source.h"

struct WordData;
struct WordDocument;

// Each is true when all the bytes are there.
[[nodiscard]] bool wordAddTextChain(WordDocument& document, const WordStream& stream, uint32_t streamOffset,
                                    uint64_t characters, bool twoByte, uint16_t modifier);
[[nodiscard]] bool wordAddDataChain(WordData& data, const WordStream& stream, uint32_t dataPosition, uint32_t length);
[[nodiscard]] bool wordReadPieceTable6(WordDocument& document, const WordSource& source, bool twoByte);
[[nodiscard]] bool wordReadPieceTable8(WordDocument& document, const WordSource& source);
[[nodiscard]] bool wordAddFastSavedData(WordData& data, const WordSource& source);

// What a fast save has changed in the look of a whole piece.
struct WordPieceChange {
    WordVersion version; // in whose codes the modifiers are written
    std::vector<uint8_t> modifiers;
    bool endsRow = false;
};
using WordPieceChanges = std::map<uint16_t, WordPieceChange>; // by the value that pieces name

const WordPieceChange* wordGetModifierList(const WordDocument& document, uint16_t value); // null for an unchanged piece
