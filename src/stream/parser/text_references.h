// The last touch to text before a receiver gets it: character references, white space, line ends and tabs, as the text
// flags ask. escapeMarkup() is the way back, for everything that writes markup.
#pragma once

#include "core/text/string_classes.h"

// flags: TextFlags of stream/parser/parser_callback.h. byteTable: the characters of the bytes 0x80 to 0xFF when
// references of 128 to 255 mean those, else null.
void normalizeParsedText(String32& text, uint32_t flags, const Char32* byteTable);
// The same in place and without the tabs; gives the new length, never more than the old one.
int decodeTextRunInPlace(Char32* text, int length, uint32_t flags, const Char32* byteTable);

const Char32* skipWhitespaceRun(const Char32* text, const Char32* end); // quick over the indentation of markup

// What HTML means by the numeric references 0x80 to 0x9F; every other value stays.
Char32 remapCp1252Reference(Char32 value);

// Tab stops stand every 8 columns.
void appendExpandingTabs(String32& target, const Char32* text, int length);
void expandTabsInPlace(String32& text);

String32 escapeMarkup(const String32& text); // "&", "<" and ">" as references
