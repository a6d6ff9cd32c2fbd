#include "core/text/char_case.h"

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

constexpr Char32 upperCaseChar(Char32 c)
{
    if (c < 0x80)
        return isCharBetween(c, 'a', 'z') ? c - 0x20 : c;
    // The Latin-1 range is taken whole: ÷ turns into × and ÿ, whose capital is out of reach, into ß.
    if (isCharBetween(c, 0x00E0, 0x00FF) || isCharBetween(c, 0x0430, 0x044F) || isCharBetween(c, 0x03B1, 0x03C1) ||
        isCharBetween(c, 0x03C3, 0x03CB))
        return c - 0x20;
    return hasGreekExtendedPair(c) ? c | 8 : c;
}

constexpr Char32 lowerCaseChar(Char32 c)
{
    if (c < 0x80)
        return isCharBetween(c, 'A', 'Z') ? c + 0x20 : c;
    if (isCharBetween(c, 0x00C0, 0x00DE) || isCharBetween(c, 0x0410, 0x042F) || isCharBetween(c, 0x0391, 0x03A1) ||
        isCharBetween(c, 0x03A3, 0x03AB))
        return c + 0x20;
    return hasGreekExtendedPair(c) ? c & ~Char32(8) : c;
}

} // namespace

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
        if (isWordStart)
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
