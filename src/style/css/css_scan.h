// The small scanners that all of CSS is read with. Each works on a cursor into UTF-8 text that ends with a 0, and moves
// it only when it has found what it looks for.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "core/text/string_classes.h"
#include "stream/encoding/ascii_chars.h"

using KeywordList = std::span<const std::string_view>;

// The bytes of all characters beyond ASCII belong to identifiers.
constexpr bool isIdentifierStart(Char8 c)
{
    return isAsciiLetter(uint8_t(c)) || c == '_' || c == '-' || uint8_t(c) >= 0x80;
}

constexpr bool isIdentifierChar(Char8 c)
{
    return isIdentifierStart(c) || isAsciiDigit(uint8_t(c));
}

// A comment that is never closed is passed up to its last character.
bool skipComment(const Char8*& cursor);
bool skipSpacesAndComments(const Char8*& cursor); // false when the text ends there

// Passes everything before the first of these characters that stands outside a comment.
void skipUpTo(std::string_view ends, const Char8*& cursor);

// Passes the argument whose "(" the cursor stands on. One without an end goes up to the next brace.
void skipParentheses(const Char8*& cursor);

// Passes the character if it is the expected one.
inline bool matchChar(Char8 expected, const Char8*& cursor)
{
    if (*cursor != expected)
        return false;
    ++cursor;
    return true;
}

// Passes the characters, whatever follows them.
bool matchChars(std::string_view expected, const Char8*& cursor);

// Without escapes. The name is a piece of the text; empty when there is none.
std::string_view parseIdentifier(const Char8*& cursor);

// A keyword that ends in a letter does not match the beginning of a longer word.
bool matchKeyword(std::string_view keyword, const Char8*& cursor);
bool matchKeywordIgnoreCase(std::string_view lowerCaseKeyword, const Char8*& cursor);
// The position in the list of the first keyword that matches, whatever its case.
std::optional<int> matchKeywordOf(KeywordList keywords, const Char8*& cursor);

// Decimal digits; a number beyond 32 bits stays at the limit.
std::optional<int32_t> parseDigits(const Char8*& cursor);

// Whether "!important" follows.
bool parseImportantFlag(const Char8* text);

// The value in an attribute selector or the argument of a pseudo-class, with the terminator behind it: a word, or a
// text in quotes, of at most 64 bytes. With `ignoreCase` an "i" may follow the value, and the word may not be empty.
bool parseAttributeValue(const Char8*& cursor, std::string_view& value, bool* ignoreCase, Char8 terminator);

// For the pieces of text that the scanners give.
std::string_view trimmed(std::string_view text);
String32 decodeUtf8(std::string_view text);
