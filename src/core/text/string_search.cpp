/*
 * Compares, hashes and searches strings of all three unit widths. Searches for units of the
 * string's own width run on std::basic_string_view, and viewPosition turns "not found" into -1.
 * Wide strings are matched against byte literals by beginsWithAscii, on which equality, prefix,
 * suffix and search with such literals rest. A null prefix or suffix counts as present, but a null
 * needle is not found. The searches that take a start treat a negative one as 0.
 */
#include <algorithm>

#include "core/hash.h"
#include "core/text/char_buffers.h"
#include "core/text/string_classes.h"

namespace {

// Bytes are extended with their sign, so 0xE9 enters the hash as 0xFFFFFFE9, while the wide unit
// 0xE9 stays as it is. Pure ASCII text therefore hashes alike in all three widths; other text need
// not.
template <class Unit>
uint32_t widened(Unit unit)
{
    if constexpr (sizeof(Unit) == sizeof(Char8))
        return uint32_t(signedByte(unit));
    else
        return unit;
}

// Whether the text at `units` begins with the whole of `prefix`, bytes widened as signed numbers.
template <class Unit>
bool beginsWithAscii(const Unit* units, const Char8* prefix)
{
    // The terminating 0 of the string differs from the prefix unit tested against it, which isn't
    // 0 here. So the loop stops there, and a prefix longer than the string is never compared past
    // its end.
    while (*prefix && *units == static_cast<Unit>(signedByte(*prefix))) {
        ++units;
        ++prefix;
    }
    return *prefix == 0;
}

template <class Unit>
int viewPosition(size_t position)
{
    return position == std::basic_string_view<Unit>::npos ? -1 : int(position);
}

} // namespace

// -- comparing --------------------------------------------------------------------------------------------------------

template <class Unit>
int BasicString<Unit>::compare(const BasicString& other) const
{
    if constexpr (sizeof(Unit) == sizeof(Char8))
        return cstrCompare8(data(), other.data());
    else if constexpr (sizeof(Unit) == sizeof(Char16))
        return cstrCompare16(data(), other.data());
    else
        return cstrCompare32(data(), other.data());
}

// The hash of an empty string is 0.
template <class Unit>
uint32_t BasicString<Unit>::hashCode() const
{
    uint32_t hash = 0;
    for (Unit unit : view())
        hash = mixHash(hash, widened(unit));
    return hash;
}

// The prefix test alone would let "ab" equal the string "abc"; the lengths, 2 and 3, tell them
// apart.
template <class Unit>
bool BasicString<Unit>::operator==(const Char8* ascii) const requires IsWideChar<Unit>
{
    return startsWithAscii(ascii) && cstrLength8(ascii) == length();
}

template <class Unit>
bool BasicString<Unit>::startsWithChars(const Unit* prefix) const
{
    return !prefix || view().starts_with(prefix);
}

template <class Unit>
bool BasicString<Unit>::startsWithAscii(const Char8* prefix) const requires IsWideChar<Unit>
{
    return !prefix || beginsWithAscii(data(), prefix);
}

template <class Unit>
bool BasicString<Unit>::endsWithChars(const Unit* suffix) const
{
    return !suffix || view().ends_with(suffix);
}

template <class Unit>
bool BasicString<Unit>::endsWithAscii(const Char8* suffix) const requires IsWideChar<Unit>
{
    // For "abc" and the suffix "bc" this is 3 - 2 = 1. From there exactly the suffix's length is
    // left, so a match of the prefix kind reaches the end. A suffix longer than the string makes
    // it negative, which must be refused before the pointer is formed.
    const int start = suffix ? length() - cstrLength8(suffix) : 0;
    return !suffix || (start >= 0 && beginsWithAscii(data() + start, suffix));
}

// -- searching --------------------------------------------------------------------------------------------------------

template <class Unit>
int BasicString<Unit>::findCharFrom(Unit unit, int start) const
{
    // A negative start cast to size_t would be a huge position, and nothing would be found. A
    // start past the end gives -1.
    return viewPosition<Unit>(view().find(unit, size_t(std::max(start, 0))));
}

// An empty needle is found at the start position if that isn't past the end, whereas findCharsFrom
// gives -1 for one.
template <class Unit>
int BasicString<Unit>::findFrom(const BasicString& needle, int start) const
{
    return viewPosition<Unit>(view().find(needle.view(), size_t(std::max(start, 0))));
}

// An empty needle gives -1 in a String8 but 0 in the wide strings.
template <class Unit>
int BasicString<Unit>::findChars(const Unit* needle) const
{
    if (!needle || (IsChar8<Unit> && !*needle))
        return -1;
    return viewPosition<Unit>(view().find(needle));
}

template <class Unit>
int BasicString<Unit>::findCharsFrom(const Unit* needle, int start) const
{
    if (!needle || !*needle)
        return -1;
    return viewPosition<Unit>(view().find(needle, size_t(std::max(start, 0))));
}

// An empty needle is found at the very end, so the result is then length(); findLastChars gives -1
// instead.
template <class Unit>
int BasicString<Unit>::findLast(const BasicString& needle) const
{
    return viewPosition<Unit>(view().rfind(needle.view()));
}

template <class Unit>
int BasicString<Unit>::findLastChars(const Unit* needle) const
{
    if (!needle || !*needle)
        return -1;
    return viewPosition<Unit>(view().rfind(needle));
}

template <class Unit>
int BasicString<Unit>::findAscii(const Char8* needle) const requires IsWideChar<Unit>
{
    return findAsciiFrom(needle, 0);
}

template <class Unit>
int BasicString<Unit>::findAsciiFrom(const Char8* needle, int start) const requires IsWideChar<Unit>
{
    if (!needle)
        return -1;
    // The last position where the needle still fits: 3 for 5 units and a needle of 2. It is
    // negative for a needle longer than the string, and the loop doesn't run. An empty needle
    // matches at once, at the start position.
    const int last = length() - cstrLength8(needle);
    for (int pos = std::max(start, 0); pos <= last; ++pos) {
        if (beginsWithAscii(data() + pos, needle))
            return pos;
    }
    return -1;
}

// The bodies are in this .cpp, so a member that other files call must be listed here for each
// width.
#define INSTANTIATE_FOR_ALL(String, Unit)                                                                              \
    template int String::compare(const String&) const;                                                                 \
    template uint32_t String::hashCode() const;                                                                        \
    template bool String::startsWithChars(const Unit*) const;                                                          \
    template bool String::endsWithChars(const Unit*) const;                                                            \
    template int String::findCharFrom(Unit, int) const;                                                                \
    template int String::findFrom(const String&, int) const;                                                           \
    template int String::findChars(const Unit*) const;                                                                 \
    template int String::findCharsFrom(const Unit*, int) const;                                                        \
    template int String::findLast(const String&) const;                                                                \
    template int String::findLastChars(const Unit*) const;
INSTANTIATE_FOR_ALL(String8, Char8)
INSTANTIATE_FOR_ALL(String16, Char16)
INSTANTIATE_FOR_ALL(String32, Char32)

#define INSTANTIATE_FOR_WIDE(String)                                                                                   \
    template bool String::operator==(const Char8*) const;                                                              \
    template bool String::startsWithAscii(const Char8*) const;                                                         \
    template bool String::endsWithAscii(const Char8*) const;                                                           \
    template int String::findAscii(const Char8*) const;                                                                \
    template int String::findAsciiFrom(const Char8*, int) const;
INSTANTIATE_FOR_WIDE(String16)
INSTANTIATE_FOR_WIDE(String32)
