// The few ASCII classes that markup is made of. Unlike core/text/char_classes.h they say nothing about language.
#pragma once

#include <algorithm>
#include <string_view>

#include "core/basic_types.h"

// Classifies and compares characters by plain ASCII ranges, whatever the locale, also at compile
// time. The comparisons and the search rest on asciiLower(), so bytes from 0x80 up match only
// themselves.
constexpr bool isLineEnd(Char32 c)
{
    return c == '\n' || c == '\r';
}

constexpr bool isWhitespace(Char32 c)
{
    return c == ' ' || c == '\t' || isLineEnd(c);
}

constexpr bool isAsciiLetter(Char32 c)
{
    // Char32 is unsigned, so what lies below 'a' wraps to a huge number and one comparison checks
    // both ends: '@' becomes 0x60, and less 0x61 that is 0xFFFFFFFF.
    return (c | 0x20) - 'a' < 26;
}

constexpr bool isAsciiDigit(Char32 c)
{
    return c - '0' < 10;
}

constexpr Char8 asciiLower(Char8 c)
{
    return c >= 'A' && c <= 'Z' ? Char8(c - 'A' + 'a') : c;
}

constexpr bool isSameIgnoringCase(Char8 a, Char8 b)
{
    return asciiLower(a) == asciiLower(b);
}

constexpr bool equalIgnoringCase(std::string_view a, std::string_view b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), isSameIgnoringCase);
}

constexpr bool startsWithIgnoringCase(std::string_view text, std::string_view start)
{
    return equalIgnoringCase(text.substr(0, start.size()), start);
}

constexpr size_t findIgnoringCase(std::string_view text, std::string_view word)
{
    const auto found = std::search(text.begin(), text.end(), word.begin(), word.end(), isSameIgnoringCase);
    return found == text.end() ? text.npos : size_t(found - text.begin());
}
