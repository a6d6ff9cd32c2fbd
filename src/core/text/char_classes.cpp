#include "core/text/char_classes.h"

#include <algorithm>

namespace {

constexpr bool isGeneralPunctuation(Char32 c)
{
    return isCharBetween(c, 0x2000, 0x206F);
}

constexpr bool isCjkPunctuation(Char32 c)
{
    return isCharBetween(c, 0x3000, 0x303F);
}

constexpr bool isFullWidthForm(Char32 c)
{
    return isCharBetween(c, 0xFF01, 0xFFEE);
}

constexpr uint16_t kWordChar = kCharUpperCase | kCharLowerCase | kCharSoftHyphen;

} // namespace

uint16_t charPropFlagsAboveLowTable(Char32 c)
{
    if (isEastAsianChar(c))
        return kCharCjk;
    if (isCharBetween(c, kGreekExtendedStart, kGreekExtendedStart + kGreekExtendedCount - 1))
        return kGreekExtendedProps[c - kGreekExtendedStart];
    if (isCharBetween(c, 0x2012, 0x2015)) // figure dash to horizontal bar
        return kCharDash | kCharSign;
    if (c == 0x201C) // left double quotation mark
        return kCharOpening;
    if (c == 0x201D) // right double quotation mark
        return kCharClosing;
    if (isGeneralPunctuation(c) || isCjkPunctuation(c) || isFullWidthForm(c))
        return kCharPunctuation;
    if (isCharBetween(c, 0x0590, 0x08FF)) // Hebrew to Arabic Extended-A
        return kCharRightToLeft;
    return 0;
}

void charPropFlagsChars32(const Char32* text, int count, uint16_t* words)
{
    for (int i = 0; i < count; ++i)
        words[i] = charPropFlags(text[i]);
}

bool isAlphaChar(Char32 c)
{
    return isCharBetween(c | 0x20, 'a', 'z') || isCharBetween(c, 0x00C0, 0x1EF9);
}

bool isWordBreakChar(Char32 c)
{
    if (c < 0x00C0)
        return !isCharBetween(c | 0x20, 'a', 'z') && !isCharBetween(c, '0', '9') && c != kSoftHyphen;
    return c == 0x00D7 || c == 0x00F7 || isGeneralPunctuation(c) || isCjkPunctuation(c) || isFullWidthForm(c) ||
           c == 0xFEFF || c == 0x180E || c == 0x1680;
}

bool isStretchableSpaceChar(Char32 c)
{
    return c == 0x0020 || c == 0x00A0 || isCharBetween(c, 0x2000, 0x2005) || c == 0x202F || c == 0x3000;
}

bool isBlankChar(Char32 c)
{
    return c < ' ' || isCharBetween(c, 0x2000, kZeroWidthSpace) || isStretchableSpaceChar(c);
}

void locateWordSpan(const Char32* text, int length, int pos, int& start, int& end, bool& hasRtl)
{
    const auto isWordChar = [text](int index) { return (charPropFlags(text[index]) & kWordChar) != 0; };

    start = end = pos = std::min(pos, length);
    hasRtl = false;
    if (pos <= 0)
        return;

    int last = pos - 1;
    while (last > 0 && !isWordChar(last))
        --last;

    start = last;
    end = last + 1;
    if (!isWordChar(last))
        return;

    while (start > 0 && isWordChar(start - 1))
        --start;
    while (end < length && isWordChar(end))
        ++end;
    hasRtl = std::any_of(text + start, text + end, [](Char32 c) { return (charPropFlags(c) & kCharRightToLeft) != 0; });
}
