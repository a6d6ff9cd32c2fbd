// Upper case, lower case, capitalised words and full-width forms, changed in place: one character stays one character.
// The string classes' members of the same purpose (String32::toUpperCase ...) stand on these.
#pragma once

#include "core/basic_types.h"

// The Latin, Greek, Cyrillic and Armenian alphabets; a letter without a single counterpart (ß) stays as it is.
Char32 lowerCaseChar(Char32 c);
void upperCaseChars32(Char32* text, int count);
void lowerCaseChars32(Char32* text, int count);

// ASCII letters only, so that UTF-8 text stays whole.
void upperCaseChars8(Char8* text, int count);
void lowerCaseChars8(Char8* text, int count);

// Upper-cases the first letter of every word, as isWordBreakChar() parts them; not that of the end of "don't".
void capitalizeWordsChars32(Char32* text, int count);

// Printable ASCII and the space become their full-width forms, which sit in a line of CJK text like its own characters.
void toFullWidthChars32(Char32* text, int count);
