// The few ASCII classes that markup is made of. Unlike core/text/char_classes.h they say nothing about language.
#pragma once

#include "core/basic_types.h"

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
    return (c | 0x20) - 'a' < 26;
}

constexpr bool isAsciiDigit(Char32 c)
{
    return c - '0' < 10;
}
