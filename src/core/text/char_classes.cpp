/*
 * Sorts characters into kinds by range tests and small tables: property flags, word breaks,
 * blanks, invisible characters, the side of a combining mark, the letters within a ligature.
 * locateWordSpan() uses the flags to find the word at a position. It has its own idea of a word,
 * kWordChar, separate from that of isWordBreakChar(), so a change to one doesn't carry over to the
 * other.
 */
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

struct CharRange {
    Char32 first;
    Char32 last;
};

// The lowest range has to stay first: isInvisibleChar() takes its start as the bound below which
// the table isn't searched.
constexpr CharRange kInvisibleChars[] = {
    {0x034F, 0x034F}, {0x061C, 0x061C}, {0x17B4, 0x17B5}, {0x180B, 0x180F}, {0x200B, 0x200F},
    {0x202A, 0x202E}, {0x2060, 0x206F}, {0xFE00, 0xFE0F}, {0xFEFF, 0xFEFF}, {0xE0000, 0xE0FFF},
};

// markSideOf() looks at codes from the start of this first range to 0x20FF, so a range outside
// those bounds, here or in kMarksBelow, would have no effect.
constexpr CharRange kMarksAbove[] = {
    {0x0300, 0x0314}, {0x033D, 0x0344}, {0x0346, 0x0346}, {0x034A, 0x034C}, {0x0350, 0x0352}, {0x0357, 0x0357},
    {0x035B, 0x035B}, {0x0363, 0x036F}, {0x0483, 0x0487}, {0x20D0, 0x20D1}, {0x20D6, 0x20D7}, {0x20DB, 0x20DC},
};

constexpr CharRange kMarksBelow[] = {
    {0x0316, 0x0319}, {0x031C, 0x0320}, {0x0323, 0x0326}, {0x0329, 0x0333},
    {0x0339, 0x033C}, {0x0347, 0x0349}, {0x034D, 0x034E}, {0x0353, 0x0356},
};

template <size_t Count>
bool isInRanges(const CharRange (&ranges)[Count], Char32 c)
{
    return std::ranges::any_of(ranges,
                               [c](const CharRange& range) { return isCharBetween(c, range.first, range.last); });
}

struct CharPieces {
    Char32 code;
    std::u32string_view pieces;
};

// Sorted by code, as the binary search in piecesOfChar() requires.
constexpr CharPieces kCharPieces[] = {
    {U'ß', U"ss"},   {U'ŉ', U"’n"},    {U'Ǆ', U"DŽ"},    {U'ǅ', U"Dž"},    {U'ǆ', U"dž"},   {U'Ǉ', U"LJ"},
    {U'ǈ', U"Lj"},   {U'ǉ', U"lj"},    {U'Ǌ', U"NJ"},    {U'ǋ', U"Nj"},    {U'ǌ', U"nj"},   {U'Ǳ', U"DZ"},
    {U'ǲ', U"Dz"},   {U'ǳ', U"dz"},    {0x2E3A, U"——"},  {0x2E3B, U"———"}, {0xFB00, U"ff"}, {0xFB01, U"fi"},
    {0xFB02, U"fl"}, {0xFB03, U"ffi"}, {0xFB04, U"ffl"}, {0xFB05, U"st"},  {0xFB06, U"st"},
};

constexpr uint16_t kWordChar = kCharUpperCase | kCharLowerCase | kCharSoftHyphen;

} // namespace

// The order counts: the dashes and double quotation marks lie within general punctuation, and
// 0x2014 would get the plain kCharPunctuation if that test came first.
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
    // Setting bit 0x20 turns an ASCII capital into its small letter, 0x41 into 0x61, so one range
    // serves both cases.
    return isCharBetween(c | 0x20, 'a', 'z') || isCharBetween(c, 0x00C0, 0x1EF9);
}

// Below 0x00C0 everything breaks a word except what is listed, the apostrophe included; from there
// on nothing does except what is listed. 0x00D7 and 0x00F7 are the signs × and ÷ amid the Latin
// letters.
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

// Wider than isStretchableSpaceChar(): the thin space 0x2009 is blank but doesn't stretch. Tabs,
// line ends and 0 count too.
bool isBlankChar(Char32 c)
{
    return c < ' ' || isCharBetween(c, 0x2000, kZeroWidthSpace) || isStretchableSpaceChar(c);
}

bool isInvisibleChar(Char32 c)
{
    return c >= kInvisibleChars[0].first && isInRanges(kInvisibleChars, c);
}

std::u32string_view piecesOfChar(Char32 c)
{
    const CharPieces* found = std::ranges::lower_bound(kCharPieces, c, {}, &CharPieces::code);
    // The search gives the first entry not below `c`, or the end, so the code still has to match:
    // for 'a' it finds ß.
    return found != std::end(kCharPieces) && found->code == c ? found->pieces : std::u32string_view();
}

MarkSide markSideOf(Char32 c)
{
    if (!isCharBetween(c, kMarksAbove[0].first, 0x20FF))
        return MarkSide::None;
    return isInRanges(kMarksAbove, c) ? MarkSide::Above : isInRanges(kMarksBelow, c) ? MarkSide::Below : MarkSide::None;
}

void locateWordSpan(const Char32* text, int length, int pos, int& start, int& end, bool& hasRtl)
{
    const auto isWordChar = [text](int index) { return (charPropFlags(text[index]) & kWordChar) != 0; };

    // All results are set before the first return, so position 0 or an empty text yields an empty
    // span.
    start = end = pos = std::min(pos, length);
    hasRtl = false;
    if (pos <= 0)
        return;

    // Starts at the character before `pos` and goes back over anything that isn't part of a word.
    // In "ab, cd" position 4 skips the space and the comma and gives 0 to 2, "ab"; `end` is
    // exclusive.
    int last = pos - 1;
    while (last > 0 && !isWordChar(last))
        --last;

    start = last;
    end = last + 1;
    // No word was found on the way back, so the span stays at the text's first character alone.
    if (!isWordChar(last))
        return;

    while (start > 0 && isWordChar(start - 1))
        --start;
    while (end < length && isWordChar(end))
        ++end;
    hasRtl = std::any_of(text + start, text + end, [](Char32 c) { return (charPropFlags(c) & kCharRightToLeft) != 0; });
}
