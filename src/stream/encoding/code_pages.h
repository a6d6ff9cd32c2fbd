// The one-byte code pages: 128 characters for the bytes 0x80 to 0xFF, found by name or by Windows number.
// Used by the text decoder, the ZIP reader (names of members) and the importers of 8-bit formats. The tables live as
// long as the program.
#pragma once

#include <string_view>

#include "core/basic_types.h"

// Null for an unknown name. The case of letters does not matter.
const Char32* findCharsetTable(const Char32* name);

// Unknown numbers give cp1252.
const Char32* getCodePageTable(int codePage);
const Char32* getCodePageName(int codePage);

// Of a font, by the number that Windows gives its character set; 0 for an unknown one.
int codePageOfCharacterSet(int characterSet);
constexpr int kSymbolCodePage = 42; // of fonts that hold signs; has no table

// The way back, for string32ToCodePage(): 256 pages by the high byte of the character, each of 256 bytes or null.
// Null unless the name means cp1251 or cp1252. Nothing in the reader calls either.
const uint8_t* const* findReverseCharsetTable(const Char32* name);

// Books write "UTF-8", "Utf-8" and "utf-8": the names of encodings are compared without the case of ASCII letters. A
// blank stands between those to compare with.
bool isEncodingNameAmong(const Char32* name, std::string_view lowerCaseNames);
