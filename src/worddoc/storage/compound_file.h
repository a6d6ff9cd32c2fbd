// The container of Word 6 and later: a small file system (OLE2 structured storage) with the document's streams in it.
// It lives only as long as the set-up; afterwards text and pictures are known by their file offsets.
#pragma once

#include "worddoc/storage/word_stream.h"

constexpr uint32_t kWordBigBlockSize = 512;
constexpr uint32_t kWordMinCompoundFileSize = 3 * kWordBigBlockSize; // header, depot, directory

// A stream that is not there is empty.
struct WordCompoundFile {
    WordStream document;
    WordStream data;
    WordStream table0;
    WordStream table1;
    bool isProtectedPackage = false; // a later Word's document, encrypted as a whole; it has none of these streams
};

// Nothing, after a message, when the container is damaged or holds no Word document.
std::optional<WordCompoundFile> wordOpenCompoundFile(WordFile& file, uint32_t size);
