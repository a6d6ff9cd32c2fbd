// The reader of Word binary documents, from Word for DOS to Word 97 and later, as the import sees it. It turns a
// document into calls of the hooks in word_output.h. No document, however damaged, ends the process.
#pragma once

#include <cstdint>

#include "worddoc/word_bytes.h"

struct WordDiagram;
struct WordFile;

enum WordVersion : int {
    WordNone = -1,
    WordDos = 0,
    Word1 = 1,
    Word2 = 2,
    WordMac4 = 4,
    WordMac5 = 5,
    Word6 = 6,
    Word7 = 7,
    Word97 = 8, // and later
};

struct WordReaderOptions {
    int32_t lineWidth = 76; // in columns; 0: no limit
    bool hideHiddenText = true;
    bool dropDeletedText = true;
    int32_t pageHeight = INT32_MAX; // in points; pictures are made to fit
    int32_t pageWidth = INT32_MAX;
    bool readPictures = true;
};

// These read only the first bytes. The guess names a family: WordDos, Word2, WordMac5, or Word6 for any compound file.
WordVersion wordGuessVersion(WordFile& file, uint32_t size);
bool wordIsRtfFile(WordFile& file);
bool wordIsWordPerfectFile(WordFile& file);

enum class WordResult { Converted, Damaged, Encrypted, UnsupportedVariant };

// Where the document cannot be set up, no hook is called. Also "damaged" is one for which memory ran out.
[[nodiscard]] WordResult wordConvertDocument(WordFile& file, uint32_t size, WordDiagram& diagram,
                                             const WordReaderOptions& options = {});

// What the header says about the program that wrote the document.
struct WordOrigin {
    WordVersion version = WordNone;
    bool isMacFile = false;
    const char32_t* windowsTable = nullptr; // for the bytes from 0x80 on, by the language of its Windows
};
WordOrigin wordVersionFromHeader(WordBytes header);

// One line on standard error.
void wordErrorMessage(const char* format, ...) __attribute__((format(printf, 1, 2)));
