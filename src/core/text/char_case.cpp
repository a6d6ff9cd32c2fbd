#include "core/text/char_case.h"

#include <array>

#include "core/text/char_classes.h"
#include "core/text/string_classes.h"

namespace {

// In Greek Extended a small letter and its capital are 8 apart, but many places have no such pair: there is no capital
// upsilon with smooth breathing, and the circumflex letters face free-standing accents. A row a sixteenth of the block,
// a bit a small letter that has its capital.
constexpr uint8_t kGreekExtendedPairs[16] = {0xFF, 0x3F, 0xFF, 0xFF, 0x3F, 0xAA, 0xFF, 0x00,
                                             0xFF, 0xFF, 0xFF, 0x03, 0x00, 0x03, 0x03, 0x00};

constexpr bool hasGreekExtendedPair(Char32 c)
{
    return isCharBetween(c, 0x1F00, 0x1FFF) && (kGreekExtendedPairs[c >> 4 & 0xF] >> (c & 7) & 1) != 0;
}

// In Latin Extended Additional, which has most of Vietnamese, each capital is followed by its small letter.
constexpr bool hasLatinAdditionalPair(Char32 c)
{
    return isCharBetween(c, 0x1E00, 0x1E95) || isCharBetween(c, 0x1EA0, 0x1EFF);
}

// Every `step`th character from `first` to `last` is a capital; their small letters run alike from `firstSmall` on.
struct CapitalRange {
    Char32 first;
    Char32 last;
    uint32_t step;
    Char32 firstSmall;
};

constexpr CapitalRange kCapitals[] = {
    {U'A', U'Z', 1, U'a'},  {U'À', U'Ö', 1, U'à'}, {U'Ø', U'Þ', 1, U'ø'}, {U'Ā', U'Į', 2, U'ā'}, {U'Ĳ', U'Ķ', 2, U'ĳ'},
    {U'Ĺ', U'Ň', 2, U'ĺ'},  {U'Ŋ', U'Ŷ', 2, U'ŋ'}, {U'Ÿ', U'Ÿ', 1, U'ÿ'}, {U'Ź', U'Ž', 2, U'ź'}, {U'Ə', U'Ə', 1, U'ə'},
    {U'Ơ', U'Ơ', 1, U'ơ'},  {U'Ư', U'Ư', 1, U'ư'}, {U'Ǎ', U'Ǜ', 2, U'ǎ'}, {U'Ș', U'Ț', 2, U'ș'}, {U'Ά', U'Ά', 1, U'ά'},
    {U'Έ', U'Ί', 1, U'έ'},  {U'Ό', U'Ό', 1, U'ό'}, {U'Ύ', U'Ώ', 1, U'ύ'}, {U'Α', U'Ρ', 1, U'α'}, {U'Σ', U'Ϋ', 1, U'σ'},
    {U'Ѐ', U'Џ', 1, U'ѐ'},  {U'А', U'Я', 1, U'а'}, {U'Ѡ', U'Ҁ', 2, U'ѡ'}, {U'Ҋ', U'Ҿ', 2, U'ҋ'}, {U'Ӂ', U'Ӎ', 2, U'ӂ'},
    {U'Ӑ', U'Ԯ', 2, U'ӑ'}, {U'Ա', U'Ֆ', 1, U'ա'},
};

// A search goes through every character of a book, so these ranges are spread out for looking up.
struct CaseTables {
    static constexpr Char32 kSize = 0x590;

    std::array<uint16_t, kSize> upper{};
    std::array<uint16_t, kSize> lower{};
};

constexpr CaseTables makeCaseTables()
{
    CaseTables tables;
    for (uint16_t c = 0; c < CaseTables::kSize; ++c)
        tables.upper[c] = tables.lower[c] = c;
    for (const CapitalRange& range : kCapitals) {
        for (Char32 capital = range.first; capital <= range.last; capital += range.step) {
            const Char32 small = range.firstSmall + (capital - range.first);
            tables.lower[capital] = uint16_t(small);
            tables.upper[small] = uint16_t(capital);
        }
    }
    // These have no way back.
    tables.lower[U'İ'] = u'i';
    tables.upper[U'ı'] = u'I';
    tables.upper[U'ς'] = u'Σ';
    return tables;
}

constexpr CaseTables kCaseTables = makeCaseTables();

Char32 upperCaseChar(Char32 c)
{
    if (c < CaseTables::kSize)
        return kCaseTables.upper[c];
    if (hasLatinAdditionalPair(c))
        return c & ~Char32(1);
    return hasGreekExtendedPair(c) ? c | 8 : c;
}

// The "t" of "don't", the "ll" of "we'll"; but not the name in "d'Artagnan".
bool endsContraction(const Char32* text, int start, int count)
{
    constexpr int kLongestEnd = 2;
    if (start < 2 || (text[start - 1] != U'\'' && text[start - 1] != U'’') || isWordBreakChar(text[start - 2]))
        return false;
    int end = start;
    while (end < count && end - start <= kLongestEnd && !isWordBreakChar(text[end]))
        ++end;
    return end - start <= kLongestEnd;
}

} // namespace

Char32 lowerCaseChar(Char32 c)
{
    if (c < CaseTables::kSize)
        return kCaseTables.lower[c];
    if (hasLatinAdditionalPair(c))
        return c | 1;
    return hasGreekExtendedPair(c) ? c & ~Char32(8) : c;
}

void upperCaseChars32(Char32* text, int count)
{
    for (int i = 0; i < count; ++i)
        text[i] = upperCaseChar(text[i]);
}

void lowerCaseChars32(Char32* text, int count)
{
    for (int i = 0; i < count; ++i)
        text[i] = lowerCaseChar(text[i]);
}

void upperCaseChars8(Char8* text, int count)
{
    for (int i = 0; i < count; ++i) {
        if (text[i] >= 'a' && text[i] <= 'z')
            text[i] -= 0x20;
    }
}

void lowerCaseChars8(Char8* text, int count)
{
    for (int i = 0; i < count; ++i) {
        if (text[i] >= 'A' && text[i] <= 'Z')
            text[i] += 0x20;
    }
}

void capitalizeWordsChars32(Char32* text, int count)
{
    bool isWordStart = true;
    for (int i = 0; i < count; ++i) {
        if (isWordStart && !endsContraction(text, i, count))
            text[i] = upperCaseChar(text[i]);
        isWordStart = isWordBreakChar(text[i]);
    }
}

void toFullWidthChars32(Char32* text, int count)
{
    for (int i = 0; i < count; ++i) {
        if (text[i] == ' ')
            text[i] = 0x3000;
        else if (isCharBetween(text[i], '!', '~'))
            text[i] += 0xFEE0;
    }
}

// -- the string classes' members --------------------------------------------------------------------------------------

template <class Unit>
void BasicString<Unit>::toUpperCase() requires(!std::same_as<Unit, Char16>)
{
    if constexpr (IsChar8<Unit>)
        upperCaseChars8(mutableData(), length());
    else
        upperCaseChars32(mutableData(), length());
}

template <class Unit>
void BasicString<Unit>::toLowerCase() requires(!std::same_as<Unit, Char16>)
{
    if constexpr (IsChar8<Unit>)
        lowerCaseChars8(mutableData(), length());
    else
        lowerCaseChars32(mutableData(), length());
}

template <class Unit>
void BasicString<Unit>::capitalizeWords() requires IsChar32<Unit>
{
    capitalizeWordsChars32(mutableData(), length());
}

template <class Unit>
void BasicString<Unit>::toFullWidth() requires IsChar32<Unit>
{
    toFullWidthChars32(mutableData(), length());
}

template void String8::toUpperCase();
template void String8::toLowerCase();
template void String32::toUpperCase();
template void String32::toLowerCase();
template void String32::capitalizeWords();
template void String32::toFullWidth();
