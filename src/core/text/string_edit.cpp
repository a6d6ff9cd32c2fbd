/*
 * Implements the string members that compare without case, split in two, replace, fill in
 * parameters and tidy spaces. The split methods find their separator in different ways and share
 * splitAt, which decides whether the split counts. Parameter substitution builds a placeholder and
 * goes through replaceFirst to replaceRange, which puts together a new string and swaps it in.
 * Splitting leaves the string itself alone unless it is passed as an output, while the replacing
 * and tidying methods change it in place.
 */
#include <algorithm>

#include "core/text/char_buffers.h"
#include "core/text/char_case.h"
#include "core/text/string_classes.h"
#include "core/text/string_literals.h"
#include "core/text/text_tools.h"

namespace {

// The parts before and after the separator at `pos`; false unless both hold something.
bool splitAt(const String32& text, int pos, int separatorLength, String32& before, String32& after)
{
    const int rest = pos + separatorLength;
    // A separator that wasn't found arrives as a negative pos and fails here too. With "=" as the
    // separator, "a=b" has pos 1 and rest 2 and passes, while "a=" has rest 2 at length 2 and
    // fails. The outputs are untouched on failure.
    if (pos <= 0 || rest >= text.length())
        return false;
    const String32 whole(text); // an output may be the text itself
    before = whole.substr(0, pos);
    after = whole.substr(rest);
    return true;
}

} // namespace

template <class Unit>
bool BasicString<Unit>::startsWithIgnoreCase(const BasicString& prefix) const requires IsChar32<Unit>
{
    // toUpperCase changes the string it is called on, so both sides are copied first.
    BasicString text(*this);
    BasicString start(prefix);
    text.toUpperCase();
    start.toUpperCase();
    return text.startsWith(start);
}

// -- splitting --------------------------------------------------------------------------------------------------------

template <class Unit>
bool BasicString<Unit>::splitPair(const BasicString& separator, BasicString& before,
                                  BasicString& after) const requires IsChar32<Unit>
{
    return splitAt(*this, find(separator), separator.length(), before, after);
}

template <class Unit>
bool BasicString<Unit>::splitPairChars(const Unit* separator, BasicString& before,
                                       BasicString& after) const requires IsChar32<Unit>
{
    // The null check comes first, since both the search and the length read the separator.
    return separator && splitAt(*this, findChars(separator), cstrLength32(separator), before, after);
}

template <class Unit>
bool BasicString<Unit>::splitPairAscii(const Char8* separator, BasicString& before,
                                       BasicString& after) const requires IsChar32<Unit>
{
    // In ASCII a byte is a character, so the byte length is also the separator's length in this
    // text.
    return separator && splitAt(*this, findAscii(separator), cstrLength8(separator), before, after);
}

template <class Unit>
bool BasicString<Unit>::splitIntPair(const BasicString& separator, int& first,
                                     int& second) const requires IsChar32<Unit>
{
    // The parts and numbers go to locals first, so `first` and `second` keep their values unless
    // the split and both parses succeed. "10-20" split at "-" gives 10 and 20.
    BasicString before;
    BasicString after;
    int parsedFirst = 0;
    int parsedSecond = 0;
    if (!splitPair(separator, before, after) || !before.parseInt(parsedFirst) || !after.parseInt(parsedSecond))
        return false;
    first = parsedFirst;
    second = parsedSecond;
    return true;
}

// -- replacing and substituting ---------------------------------------------------------------------------------------

template <class Unit>
void BasicString<Unit>::replaceRange(int pos, int count, const BasicString& value)
{
    // Positions past the end are cut back to the length, so such a pos appends the value. Neither
    // is cut at zero: pos and count have to be zero or more.
    const int start = std::min(pos, length());
    // The sum is made in 64 bits, so a huge count that means "to the end" can't overflow.
    const int rest = int(std::min<int64_t>(int64_t(pos) + count, length()));
    // Building a separate string lets `value` be this very string. Replacing 3 characters at 2 in
    // "abcdef" with "X" joins "ab", "X" and "f", the 4 characters reserved below.
    BasicString result;
    result.reserve(start + value.length() + length() - rest);
    result.appendRange(*this, 0, start);
    result.append(value);
    result.appendRange(*this, rest, length());
    swap(result);
}

template <class Unit>
bool BasicString<Unit>::replaceFirst(const BasicString& pattern, const BasicString& replacement)
{
    const int pos = find(pattern);
    if (pos < 0)
        return false;
    replaceRange(pos, pattern.length(), replacement);
    return true;
}

template <class Unit>
void BasicString<Unit>::replaceChar(Unit from, Unit to)
{
    // The search comes first so that mutableData is asked for only when there is something to
    // change.
    if (findChar(from) >= 0)
        std::replace(mutableData(), mutableData() + length(), from, to);
}

template <class Unit>
bool BasicString<Unit>::substituteParam(int n, const BasicString& value) requires IsChar32<Unit>
{
    // For n = 1 this is "$1". Only its first occurrence is replaced, so a parameter used twice
    // needs two calls; false means that none was left.
    BasicString placeholder(constString32(U"$"));
    placeholder.appendNumber(n);
    return replaceFirst(placeholder, value);
}

template <class Unit>
bool BasicString<Unit>::substituteIntParam(int n, int64_t number) requires IsChar32<Unit>
{
    return substituteParam(n, fromInt64(number));
}

template <class Unit>
void BasicString<Unit>::shortenWithEllipsis(int length) requires IsChar32<Unit>
{
    // The parameter hides the method of the same name, hence this->length() for the text's own
    // length.
    if (this->length() < length)
        return;
    int cut = this->length();
    while (cut > 0 && _block->units[cut - 1] != ' ')
        --cut;
    // Drops the spaces before the cut, so that the dots follow the word directly.
    while (cut > 0 && _block->units[cut - 1] == ' ')
        --cut;
    // Without a space to cut at, the text is cut inside the word: "abcdefgh" with length 5 becomes
    // "abcde...". The dots come on top of the length.
    truncate(cut > 0 ? cut : length);
    appendAscii("...");
}

template <class Unit>
void BasicString<Unit>::compactSpaces(bool keepLeading, bool keepTrailing, bool joinHyphen) requires IsChar32<Unit>
{
    // The helper works in place and returns how many characters remain; setLength then drops the
    // leftover tail.
    if (!isEmpty())
        setLength(compactSpacesChars32(mutableData(), length(), keepLeading, keepTrailing, joinHyphen));
}

// These three work for all widths, while the members that require IsChar32 are instantiated below
// for String32 alone.
#define INSTANTIATE_FOR_ALL(String, Unit)                                                                              \
    template void String::replaceRange(int, int, const String&);                                                       \
    template bool String::replaceFirst(const String&, const String&);                                                  \
    template void String::replaceChar(Unit, Unit);
INSTANTIATE_FOR_ALL(String8, Char8)
INSTANTIATE_FOR_ALL(String16, Char16)
INSTANTIATE_FOR_ALL(String32, Char32)

template bool String32::startsWithIgnoreCase(const String32&) const;
template bool String32::splitPair(const String32&, String32&, String32&) const;
template bool String32::splitPairChars(const Char32*, String32&, String32&) const;
template bool String32::splitPairAscii(const Char8*, String32&, String32&) const;
template bool String32::splitIntPair(const String32&, int&, int&) const;
template bool String32::substituteParam(int, const String32&);
template bool String32::substituteIntParam(int, int64_t);
template void String32::shortenWithEllipsis(int);
template void String32::compactSpaces(bool, bool, bool);
