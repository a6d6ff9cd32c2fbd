/*
 * Measures, copies, compares and hashes zero-ended texts through one set of templates, for which
 * the public functions merely choose the widths. Byte lengths and moves of a fixed count go to the
 * C library instead. Copies from bytes to wider units and comparisons across widths both use
 * widened(), so a byte text and its widened 32-bit copy compare as equal.
 */
#include "core/text/char_buffers.h"

#include <algorithm>
#include <cstring>

namespace {

// Bytes from 0x80 up are negative and wrap around: 0xE9 is -23 and becomes 0xFFFFFFE9.
constexpr uint32_t widened(Char8 unit)
{
    return static_cast<uint32_t>(signedByte(unit));
}

constexpr uint32_t widened(Char16 unit)
{
    return unit;
}

constexpr uint32_t widened(Char32 unit)
{
    return unit;
}

template <class Unit>
int lengthOf(const Unit* text)
{
    const Unit* end = text;
    while (*end)
        ++end;
    return int(end - text);
}

// The limit is tested first, so the unit at `limit` isn't read and the text needs no ending 0
// within it. A negative limit gives 0.
template <class Unit>
int lengthOfAtMost(const Unit* text, int limit)
{
    int length = 0;
    while (length < limit && text[length])
        ++length;
    return length;
}

template <class To, class From>
int copyText(To* to, const From* from)
{
    int length = 0;
    for (; from[length]; ++length)
        to[length] = static_cast<To>(widened(from[length]));
    to[length] = 0;
    return length;
}

// "abcdef" with a count of 3 leaves "abc" and a 0, and returns 3. The 0 is written even when count
// is 0 or less.
template <class Unit>
int copyTextAtMost(Unit* to, const Unit* from, int count)
{
    const int length = lengthOfAtMost(from, count);
    std::copy_n(from, length, to);
    to[length] = 0;
    return length;
}

// Two texts of the width of bytes compare as signed numbers; as soon as one is wider, the widened units are unsigned.
template <class A, class B>
int compareTexts(const A* a, const B* b)
{
    // Also settles the case of two nulls, so that below at most one of them can be null.
    if (static_cast<const void*>(a) == static_cast<const void*>(b))
        return 0;
    if (!a || !b)
        return a ? 1 : -1;
    // Testing `a` for its end is enough: if `b` ends first, its 0 differs from the unit of `a` and
    // the loop stops.
    while (*a && widened(*a) == widened(*b)) {
        ++a;
        ++b;
    }
    if (widened(*a) == widened(*b))
        return 0;
    // The byte 0xE9 sorts before the byte 'a', as -23 is less than 97, but after a 16-bit 'a', as
    // 0xFFFFFFE9 is more than 0x61.
    if constexpr (sizeof(A) == 1 && sizeof(B) == 1)
        return signedByte(*a) < signedByte(*b) ? -1 : 1;
    else
        return widened(*a) < widened(*b) ? -1 : 1;
}

// Each unit goes in whole, not byte by byte, so the result differs from a hash over the text's
// bytes. An empty text gives the starting value.
template <class Unit>
uint32_t fnvHash(const Unit* text)
{
    uint32_t hash = 0x811C9DC5;
    for (; *text; ++text)
        hash = (hash * 16777619u) ^ *text;
    return hash;
}

} // namespace

int cstrLength8(const Char8* text)
{
    return int(strlen(text));
}

int cstrLength16(const Char16* text)
{
    return lengthOf(text);
}

int cstrLength32(const Char32* text)
{
    return lengthOf(text);
}

// The test comes before the cast, which would turn -1 into a huge limit.
int cstrLengthN8(const Char8* text, int limit)
{
    return limit > 0 ? int(strnlen(text, size_t(limit))) : 0;
}

int cstrLengthN16(const Char16* text, int limit)
{
    return lengthOfAtMost(text, limit);
}

int cstrLengthN32(const Char32* text, int limit)
{
    return lengthOfAtMost(text, limit);
}

int cstrCopy8(Char8* to, const Char8* from)
{
    return copyText(to, from);
}

int cstrCopy16(Char16* to, const Char16* from)
{
    return copyText(to, from);
}

int cstrCopy32(Char32* to, const Char32* from)
{
    return copyText(to, from);
}

int cstrCopyAsciiTo16(Char16* to, const Char8* from)
{
    return copyText(to, from);
}

// Bytes above 0x7F end up beyond the last Unicode character, so just ASCII comes through as text.
int cstrCopyAsciiTo32(Char32* to, const Char8* from)
{
    return copyText(to, from);
}

int cstrCopyN8(Char8* to, const Char8* from, int count)
{
    return copyTextAtMost(to, from, count);
}

int cstrCopyN16(Char16* to, const Char16* from, int count)
{
    return copyTextAtMost(to, from, count);
}

int cstrCopyN32(Char32* to, const Char32* from, int count)
{
    return copyTextAtMost(to, from, count);
}

void copyChars8(Char8* to, const Char8* from, int count)
{
    if (count > 0)
        memmove(to, from, size_t(count) * sizeof(Char8));
}

void copyChars16(Char16* to, const Char16* from, int count)
{
    if (count > 0)
        memmove(to, from, size_t(count) * sizeof(Char16));
}

void copyChars32(Char32* to, const Char32* from, int count)
{
    if (count > 0)
        memmove(to, from, size_t(count) * sizeof(Char32));
}

void fillChars8(Char8* to, int count, Char8 value)
{
    std::fill_n(to, std::max(count, 0), value);
}

void fillChars16(Char16* to, int count, Char16 value)
{
    std::fill_n(to, std::max(count, 0), value);
}

void fillChars32(Char32* to, int count, Char32 value)
{
    std::fill_n(to, std::max(count, 0), value);
}

int cstrCompare8(const Char8* a, const Char8* b)
{
    return compareTexts(a, b);
}

int cstrCompare16(const Char16* a, const Char16* b)
{
    return compareTexts(a, b);
}

int cstrCompare32(const Char32* a, const Char32* b)
{
    return compareTexts(a, b);
}

int cstrCompare8To16(const Char8* a, const Char16* b)
{
    return compareTexts(a, b);
}

int cstrCompare8To32(const Char8* a, const Char32* b)
{
    return compareTexts(a, b);
}

int cstrCompare16To8(const Char16* a, const Char8* b)
{
    return compareTexts(a, b);
}

int cstrCompare16To32(const Char16* a, const Char32* b)
{
    return compareTexts(a, b);
}

int cstrCompare32To8(const Char32* a, const Char8* b)
{
    return compareTexts(a, b);
}

int cstrCompare32To16(const Char32* a, const Char16* b)
{
    return compareTexts(a, b);
}

uint32_t fnvHashChars16(const Char16* text)
{
    return fnvHash(text);
}

uint32_t fnvHashChars32(const Char32* text)
{
    return fnvHash(text);
}
