// The characters of the bytes 0x80 to 0xFF in each one-byte code page, for findCharsetTable() and getCodePageTable().
#pragma once

#include "core/basic_types.h"

// Gives the forward direction of each code page as a plain array: the byte b stands at entry b -
// 0x80, so 0xC0 is entry 64. Bytes below 0x80 are not covered, and whoever looks one up has to
// take them as ASCII first. A byte without a character holds 0xFFFD, which the reverse table in
// code_pages.cpp skips. ISO 8859-1 and 8859-9 have no array, since their names lead to those of
// cp1252 and cp1254.
extern const Char32 kCp1250Table[128];
extern const Char32 kCp1251Table[128];
extern const Char32 kCp1252Table[128];
extern const Char32 kCp1253Table[128];
extern const Char32 kCp1254Table[128];
extern const Char32 kCp1255Table[128];
extern const Char32 kCp1256Table[128];
extern const Char32 kCp1257Table[128];
extern const Char32 kCp1258Table[128];
extern const Char32 kCp437Table[128];
extern const Char32 kCp737Table[128];
extern const Char32 kCp775Table[128];
extern const Char32 kCp850Table[128];
extern const Char32 kCp852Table[128];
extern const Char32 kCp866Table[128];
extern const Char32 kCp874Table[128];
extern const Char32 kKoi8rTable[128];
extern const Char32 kKoi8uTable[128];
extern const Char32 kMacRomanTable[128];
extern const Char32 kMacGreekTable[128];
extern const Char32 kMacTurkishTable[128];
extern const Char32 kMacCentralEuropeTable[128];
extern const Char32 kMacCyrillicTable[128];
extern const Char32 kMacArabicTable[128];
extern const Char32 kIso8859_2Table[128];
extern const Char32 kIso8859_3Table[128];
extern const Char32 kIso8859_4Table[128];
extern const Char32 kIso8859_5Table[128];
extern const Char32 kIso8859_6Table[128];
extern const Char32 kIso8859_7Table[128];
extern const Char32 kIso8859_8Table[128];
extern const Char32 kIso8859_10Table[128];
extern const Char32 kIso8859_13Table[128];
extern const Char32 kIso8859_14Table[128];
extern const Char32 kIso8859_15Table[128];
extern const Char32 kIso8859_16Table[128];
