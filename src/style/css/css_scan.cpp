/*
 * Scans CSS text through a cursor that the caller owns, so that a caller can try one form after
 * another at the same place. The matchers work on a copy and write it back on success, and the
 * keyword matchers share matchFolded. The cursor carries no length: the final 0 of the text stops
 * the loops and the C string functions. Words and values come back as views into the text, so they
 * live no longer than it does.
 */
#include "style/css/css_scan.h"

#include <cstring>

#include "core/text/string_convert.h"

namespace {

constexpr size_t kMaxAttributeValueLength = 64;

template <class Fold>
bool matchFolded(std::string_view keyword, const Char8*& cursor, Fold fold)
{
    const Char8* text = cursor;
    // A text that ends early fails here, since its 0 differs from the expected character, so
    // nothing beyond the 0 is read.
    for (const Char8 expected : keyword) {
        if (fold(*text++) != expected)
            return false;
    }
    // An empty keyword has to be ruled out before back() is called. "left" fails on "lefty", while
    // "url(" matches whatever follows it, as "(" is no identifier character.
    if (keyword.empty() || (isIdentifierStart(keyword.back()) && isIdentifierChar(*text)))
        return false;
    cursor = text;
    return true;
}

bool parseQuotedValue(const Char8*& cursor, std::string_view& value, bool* ignoreCase)
{
    const Char8* end = std::strchr(cursor + 1, *cursor);
    if (!end)
        return false;
    value = {cursor + 1, end};
    cursor = end + 1;
    skipSpacesAndComments(cursor);
    if (ignoreCase && asciiLower(*cursor) == 'i') {
        *ignoreCase = true;
        skipSpacesAndComments(++cursor);
    }
    return true;
}

bool parseUnquotedValue(const Char8*& cursor, std::string_view& value, bool* ignoreCase, Char8 terminator)
{
    const Char8* start = cursor;
    // Of a word of 65 bytes this takes 64, and the terminator that parseAttributeValue then
    // expects is missing, which rejects the word.
    while (*cursor && *cursor != ' ' && *cursor != '\t' && *cursor != terminator &&
           size_t(cursor - start) < kMaxAttributeValueLength)
        ++cursor;
    value = {start, cursor};
    if (ignoreCase && cursor[0] == ' ' && asciiLower(cursor[1]) == 'i') {
        *ignoreCase = true;
        cursor += 2;
    }
    return !ignoreCase || !value.empty();
}

} // namespace

bool skipComment(const Char8*& cursor)
{
    if (cursor[0] != '/' || cursor[1] != '*')
        return false;
    const Char8* end = std::strstr(cursor + 2, "*/");
    cursor = end ? end + 2 : cursor + std::strlen(cursor) - 1;
    return true;
}

bool skipSpacesAndComments(const Char8*& cursor)
{
    do {
        while (isWhitespace(uint8_t(*cursor)))
            ++cursor;
    } while (skipComment(cursor));
    return *cursor != 0;
}

void skipUpTo(std::string_view ends, const Char8*& cursor)
{
    while (*cursor && ends.find(*cursor) == ends.npos) {
        if (!skipComment(cursor))
            ++cursor;
    }
}

void skipParentheses(const Char8*& cursor)
{
    int depth = 0;
    // strchr also finds the closing 0 of "{}", so the end of the text stops the loop like a brace.
    // In "(a(b))" the depth goes 1, 2, 1, 0, and the cursor ends behind the last parenthesis.
    do
        depth += (*cursor == '(') - (*cursor == ')');
    while (!std::strchr("{}", *++cursor) && depth > 0);
}

bool matchChars(std::string_view expected, const Char8*& cursor)
{
    if (std::strncmp(cursor, expected.data(), expected.size()) != 0)
        return false;
    cursor += expected.size();
    return true;
}

std::string_view parseIdentifier(const Char8*& cursor)
{
    const Char8* start = cursor;
    if (isIdentifierStart(*cursor)) {
        while (isIdentifierChar(*cursor))
            ++cursor;
    }
    return {start, cursor};
}

bool matchKeyword(std::string_view keyword, const Char8*& cursor)
{
    return matchFolded(keyword, cursor, [](Char8 c) { return c; });
}

bool matchKeywordIgnoreCase(std::string_view lowerCaseKeyword, const Char8*& cursor)
{
    return matchFolded(lowerCaseKeyword, cursor, asciiLower);
}

std::optional<int> matchKeywordOf(KeywordList keywords, const Char8*& cursor)
{
    for (size_t i = 0; i < keywords.size(); ++i) {
        if (matchKeywordIgnoreCase(keywords[i], cursor))
            return int(i);
    }
    return std::nullopt;
}

std::optional<int32_t> parseDigits(const Char8*& cursor)
{
    if (!isAsciiDigit(uint8_t(*cursor)))
        return std::nullopt;
    int64_t number = 0;
    // The limit is applied after each digit, so the 64-bit number can't overflow however many
    // follow; all of them are passed.
    for (; isAsciiDigit(uint8_t(*cursor)); ++cursor)
        number = std::min<int64_t>(number * 10 + (*cursor - '0'), INT32_MAX);
    return int32_t(number);
}

bool parseImportantFlag(const Char8* text)
{
    skipSpacesAndComments(text);
    return matchChar('!', text) && skipSpacesAndComments(text) && matchKeywordIgnoreCase("important", text);
}

bool parseAttributeValue(const Char8*& cursor, std::string_view& value, bool* ignoreCase, Char8 terminator)
{
    const Char8* text = cursor;
    skipSpacesAndComments(text);
    const bool parsed = *text == '"' || *text == '\'' ? parseQuotedValue(text, value, ignoreCase)
                                                      : parseUnquotedValue(text, value, ignoreCase, terminator);
    if (!parsed || value.size() > kMaxAttributeValueLength || !matchChar(terminator, text))
        return false;
    cursor = text;
    return true;
}

std::string_view trimmed(std::string_view text)
{
    while (!text.empty() && isWhitespace(uint8_t(text.front())))
        text.remove_prefix(1);
    while (!text.empty() && isWhitespace(uint8_t(text.back())))
        text.remove_suffix(1);
    return text;
}

String32 decodeUtf8(std::string_view text)
{
    return utf8ToString32N(text.data(), int(text.size()));
}
