// The characters of the two-byte codes of East Asian texts, for the text decoder. A code without a character holds '?'.
#pragma once

#include <cstdint>

extern const uint16_t kGbkTable[126 * 190];   // leads 0x81 to 0xFE, trails 0x40 to 0x7E and 0x80 to 0xFE
extern const uint16_t kBig5Table[89 * 157];   // leads 0xA1 to 0xF9, trails 0x40 to 0x7E and 0xA1 to 0xFE
extern const uint16_t kCp949Table[126 * 190]; // leads 0x81 to 0xFE, trails 0x41 to 0xFE

// The 94 rows of JIS X 0208 with the additions of Windows, in the order of their Shift_JIS codes, then the 26 rows that
// only Shift_JIS has.
extern const uint16_t kCp932Table[120 * 94];
extern const uint16_t kJisx0212Table[94 * 94]; // the codes of three bytes in EUC-JP

// JIS X 0213 in the order of its Shift_JIS codes: the 94 rows of the first plane, then the 26 that the second one uses.
// A value from kJisSupplementaryMark on stands for the character 0x20000 + kJisx0213Supplementary[value - mark]; one
// from kJisPairMark on for a letter with a combining mark, at kJisx0213Pairs[2 * (value - mark)].
constexpr int kJisPlane1Rows = 94;
constexpr int kJisPlane2Rows = 26;
constexpr uint16_t kJisSupplementaryMark = 0xD800;
constexpr uint16_t kJisPairMark = 0xDC00;
constexpr uint16_t kJisMarksEnd = 0xE000;

extern const uint16_t kJisx0213Table[(kJisPlane1Rows + kJisPlane2Rows) * 94];
extern const uint16_t kJisx0213Supplementary[303];
extern const uint16_t kJisx0213Pairs[25 * 2];
