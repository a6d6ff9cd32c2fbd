// UTF-8, CESU-8 and UTF-16 on raw buffers: counters that size a conversion and decoders that fill it.
//
// No input is refused: malformed bytes come out as some character. A sequence that runs into the end of the text is
// not counted, so a decoder that is asked for exactly the characters counted never reads past the text.
//
// Nothing in the reader calls the functions for UTF-16.
#pragma once

#include "core/basic_types.h"

constexpr bool isHighSurrogate(Char32 c)
{
    return (c & ~0x3FFu) == 0xD800;
}

constexpr bool isLowSurrogate(Char32 c)
{
    return (c & ~0x3FFu) == 0xDC00;
}

constexpr Char32 joinSurrogates(Char32 high, Char32 low)
{
    return ((high & 0x3FF) << 10 | (low & 0x3FF)) + 0x10000;
}

// Code points in a text that ends at its first 0.
int utf8CharCount(const Char8* text);
int cesu8CharCount(const Char8* text);
int utf16CharCount(const Char16* text);

// The same within the first length units; a 0 before that ends the text too.
int utf8CharCountN(const Char8* bytes, int length);
int cesu8CharCountN(const Char8* bytes, int length);
int utf16CharCountN(const Char16* units, int length);

// Decode exactly count code points, as many as a counter found; return the position after the last unit read.
const Char8* decodeUtf8Units(const Char8* bytes, Char32* out, int count);
const Char16* decodeUtf16Units(const Char16* units, Char32* out, int count);

// CESU-8 writes a character above U+FFFF as two surrogates of three bytes each. Only with the end of the text at hand
// can a last surrogate be told from the first half of a pair.
const Char8* decodeCesu8Units(const Char8* bytes, Char32* out, int count, const Char8* end);

// Decode a piece of a longer text into a buffer of outCount characters. On return the counts tell the units consumed
// and the characters written; a sequence that the piece doesn't hold whole is left for the next call.
void decodeUtf8Chunk(const Char8* bytes, int& byteCount, Char32* out, int& outCount);
void decodeUtf16Chunk(const Char16* units, int& unitCount, Char32* out, int& outCount);

// Units that code points take when written; one above U+1FFFFF takes one, for the '?' in its place.
int utf8ByteCount32(const Char32* text); // up to the first 0
int utf8ByteCountN32(const Char32* text, int count);
int cesu8ByteCountN32(const Char32* text, int count);
int utf16UnitCountN32(const Char32* text, int count);
