// What kind of character a code point is: letter, space, punctuation, opening or closing mark. The engine's own answer,
// the same under every locale; hyphenation, line breaking, text selection and the parsers ask it for every character.
#pragma once

#include <string_view>

#include "core/basic_types.h"

// The bits of a character's property word; several may be set.
enum CharProp : uint16_t {
    kCharUpperCase = 0x0001,
    kCharLowerCase = 0x0002,
    kCharDigit = 0x0004,
    kCharPunctuation = 0x0008,
    kCharSpace = 0x0010,
    kCharSoftHyphen = 0x0020,
    kCharVowel = 0x0040,
    kCharConsonant = 0x0080,
    kCharSign = 0x0100,
    kCharLetterSign = 0x0200, // the Cyrillic hard and soft signs
    kCharDash = 0x0400,
    kCharCjk = 0x0800,
    kCharRightToLeft = 0x1000,
    kCharOpening = 0x2000, // no line ends after it
    kCharClosing = 0x4000, // no line starts with it
};

// Data of char_class_table.cpp: Latin, Greek and Cyrillic up to U+04A3, and Greek Extended from U+1F00.
constexpr Char32 kLowCharCount = 0x04A4;
constexpr Char32 kGreekExtendedStart = 0x1F00;
constexpr Char32 kGreekExtendedCount = 0x0100;
extern const uint16_t kLowCharProps[kLowCharCount];
extern const uint16_t kGreekExtendedProps[kGreekExtendedCount];

uint16_t charPropFlagsAboveLowTable(Char32 c);

// The property word of a code point.
inline uint16_t charPropFlags(Char32 c)
{
    return c < kLowCharCount ? kLowCharProps[c] : charPropFlagsAboveLowTable(c);
}

// first <= c <= last, in one comparison.
constexpr bool isCharBetween(Char32 c, Char32 first, Char32 last)
{
    return c - first <= last - first;
}

constexpr Char32 kNoBreakSpace = 0x00A0;
constexpr Char32 kSoftHyphen = 0x00AD;
constexpr Char32 kZeroWidthSpace = 0x200B;
constexpr Char32 kWordJoiner = 0x2060;
constexpr Char32 kLastCodePoint = 0x10FFFF;
constexpr std::string_view kUtf8ByteOrderMark = "\xEF\xBB\xBF";

// Each is a word of its own. Ligatures, Arabic and full-width forms and the letters of formulas lie among them.
constexpr bool isEastAsianChar(Char32 c)
{
    return isCharBetween(c, 0x3041, 0x2CEAF) && !isCharBetween(c, 0xFB00, 0xFDFF) &&
           !isCharBetween(c, 0xFE70, 0xFEFF) && !isCharBetween(c, 0xFF02, 0xFFED) &&
           !isCharBetween(c, 0x1D400, 0x1EEFF);
}

// The property word of each of count characters.
void charPropFlagsChars32(const Char32* text, int count, uint16_t* words);

// A letter or a decimal digit of the Latin, Greek and Cyrillic tables; false for every other script.
inline bool isLetterChar(Char32 c)
{
    return charPropFlags(c) & (kCharUpperCase | kCharLowerCase | kCharDigit);
}

// Roughly "a letter of an alphabet": ASCII letters and everything from U+00C0 to U+1EF9.
bool isAlphaChar(Char32 c);

// Separates words in selections, word lists and capitalisation. Apostrophes and hyphens do, soft hyphens don't.
bool isWordBreakChar(Char32 c);

// A space that a justified line may widen.
bool isStretchableSpaceChar(Char32 c);

// Leaves no ink: a space or a control character.
bool isBlankChar(Char32 c);

// Steers the characters around it and is never seen: marks of direction, joiners, selectors of a variant.
bool isInvisibleChar(Char32 c);

// The letters that a character can be drawn as where it has no glyph: "fi" for the ligature, two dashes for a double
// one. Empty for most.
std::u32string_view piecesOfChar(Char32 c);

// Where a combining mark stands, seen from its letter. None for those that touch it, and for all other characters.
enum class MarkSide : uint8_t { None, Above, Below };
MarkSide markSideOf(Char32 c);

// Finds the word around pos, or else the nearest one before it, as [start, end). Without any word there, the span is
// the text's first character; for a pos of 0 or less it is empty. A caller walking backwards goes on from start.
void locateWordSpan(const Char32* text, int length, int pos, int& start, int& end, bool& hasRtl);
