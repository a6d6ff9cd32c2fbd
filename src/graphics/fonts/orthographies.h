// The characters that the writing of each language needs, as bitmaps shared between the languages.
// Read by getSupportedLangs().
#pragma once

#include <cstddef>
#include <cstdint>

struct Orthography {
    char tag[10]; // "zh_tw"
    uint16_t firstPage;
    uint16_t pageCount;
};

struct OrthographyPage {
    uint16_t number; // of its first character: U+0400 opens page 4
    uint16_t bitmap;
};

struct CharBitmap {
    uint32_t words[8]; // a bit for each of 256 characters, the lowest first
};

extern const Orthography kOrthographies[];
extern const size_t kOrthographyCount;
extern const OrthographyPage kOrthographyPages[];
extern const CharBitmap kOrthographyBitmaps[];
