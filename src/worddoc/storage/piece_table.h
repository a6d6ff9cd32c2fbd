// From a stream to the blocks of text and picture data. Word 97, and Word 6 after a fast save, keep the text in pieces,
// which the complex part of the document lists, each with a value that stands for some modifiers.
#pragma once

#include "worddoc/storage/word_source.h"

// Each is true when all the bytes are there.
[[nodiscard]] bool wordAddTextChain(const WordStream& stream, uint32_t streamOffset, uint64_t characters, bool twoByte,
                                    uint16_t modifier);
[[nodiscard]] bool wordAddDataChain(const WordStream& stream, uint32_t dataPosition, uint32_t length);
[[nodiscard]] bool wordReadPieceTable6(const WordSource& source, bool twoByte);
[[nodiscard]] bool wordReadPieceTable8(const WordSource& source);
[[nodiscard]] bool wordAddFastSavedData(const WordSource& source);

// The modifiers behind a piece's value, if any; valid until the next call.
WordBytes wordGetModifierList(uint16_t value);
void wordFreeModifierLists();
