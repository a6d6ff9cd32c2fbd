// Conversions between the widths of text. Malformed input never fails one: it decodes to some character, and what a
// target can't hold becomes "?". File names and settings are UTF-8.
#pragma once

#include "core/text/string_classes.h"

String32 utf8ToString32(const Char8* text);
String32 utf8ToString32N(const Char8* bytes, int count);
String32 utf8String8ToString32(const String8& text);
String32 localEncodingToString32(const String8& text);
String32 cesu8ToString32(const Char8* text);
String32 cesu8ToString32N(const Char8* bytes, int count);
String32 cesu8String8ToString32(const String8& text);

String8 chars32ToUtf8(const Char32* units, int count);
Char8* encodeUtf8Units(const Char32* units, int count, Char8* out); // room: utf8ByteCountN32; gives the end
String8 string32ToUtf8(const String32& text);
String8 string32ToLocalEncoding(const String32& text);
String8 chars32ToCesu8(const Char32* units, int count);
String8 string32ToCesu8(const String32& text);

// Nothing in the reader calls these.
String16 chars32ToUtf16(const Char32* units, int count);
String16 string32ToString16(const String32& text);
String32 utf16ToString32(const Char16* units);
String32 utf16ToString32N(const Char16* units, int count);
String32 utf16String16ToString32(const String16& text);

// `table` gives the code points of the bytes 0x80 to 0xFF; without one a byte is its own code point.
String32 codePageToString32(const String8& text, const Char32* table);
// `pages` has 256 pages by the high byte of a code point, null or 256 bytes by its low one.
String8 string32ToCodePage(const String32& text, const uint8_t* const* pages);

// Cyrillic and accented Latin letters in plain ASCII.
String8 transliterateToLatin(const String32& text);

// The value of a hexadecimal digit, -1 for every other unit.
constexpr int hexDigitValue(uint32_t unit)
{
    if (unit >= '0' && unit <= '9')
        return int(unit - '0');
    if (unit >= 'a' && unit <= 'f')
        return int(unit - 'a') + 10;
    if (unit >= 'A' && unit <= 'F')
        return int(unit - 'A') + 10;
    return -1;
}

constexpr Char8 hexDigitChar(unsigned value)
{
    return "0123456789abcdef"[value & 0xF];
}

// The value of exactly `count` digits; -1 when another unit comes among them.
int parseHexChars32(const Char32* units, int count);
int parseDecimalChars32(const Char32* units, int count);
