// The C library's string functions for texts of 8-, 16- and 32-bit units that end with a 0 unit.
// The number in a name is the width of the units; bytes count as signed, wider units as unsigned.
// The reader calls only the lengths, the comparisons and the hash, each within 8 or 32 bits.
#pragma once

#include "core/basic_types.h"

int cstrLength8(const Char8* text);
int cstrLength16(const Char16* text);
int cstrLength32(const Char32* text);

// At most `limit` units are looked at.
int cstrLengthN8(const Char8* text, int limit);
int cstrLengthN16(const Char16* text, int limit);
int cstrLengthN32(const Char32* text, int limit);

// Copy a text with its ending 0; the number of units before the 0 is returned.
int cstrCopy8(Char8* to, const Char8* from);
int cstrCopy16(Char16* to, const Char16* from);
int cstrCopy32(Char32* to, const Char32* from);

// The same, widening each byte as a signed number.
int cstrCopyAsciiTo16(Char16* to, const Char8* from);
int cstrCopyAsciiTo32(Char32* to, const Char8* from);

// Copy at most `count` units and end the copy with a 0: the target has room for count + 1 units.
int cstrCopyN8(Char8* to, const Char8* from, int count);
int cstrCopyN16(Char16* to, const Char16* from, int count);
int cstrCopyN32(Char32* to, const Char32* from, int count);

// Exactly `count` units; a 0 means nothing special. The ranges may overlap.
void copyChars8(Char8* to, const Char8* from, int count);
void copyChars16(Char16* to, const Char16* from, int count);
void copyChars32(Char32* to, const Char32* from, int count);

void fillChars8(Char8* to, int count, Char8 value);
void fillChars16(Char16* to, int count, Char16 value);
void fillChars32(Char32* to, int count, Char32 value);

// -1, 0 or 1; null sorts before every text. Across widths a byte is widened as a signed number.
int cstrCompare8(const Char8* a, const Char8* b);
int cstrCompare16(const Char16* a, const Char16* b);
int cstrCompare32(const Char32* a, const Char32* b);
int cstrCompare8To16(const Char8* a, const Char16* b);
int cstrCompare8To32(const Char8* a, const Char32* b);
int cstrCompare16To8(const Char16* a, const Char8* b);
int cstrCompare16To32(const Char16* a, const Char32* b);
int cstrCompare32To8(const Char32* a, const Char8* b);
int cstrCompare32To16(const Char32* a, const Char16* b);

// 32-bit FNV-1.
uint32_t fnvHashChars16(const Char16* text);
uint32_t fnvHashChars32(const Char32* text);
