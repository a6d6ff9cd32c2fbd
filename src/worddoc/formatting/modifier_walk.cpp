/*
 * Turns the code at the head of a modifier group into a meaning common to the versions and into
 * the number of bytes to go on. The walk keeps the rest of the group and the length of the current
 * modifier; next() first drops that length and then reads the code that follows. So the step can
 * still be replaced between two calls, and code(), meaning() and operand() describe a modifier
 * only after next() has returned true. A fixed length comes from a table for the version, a
 * varying one from the operand itself.
 */
#include "worddoc/formatting/modifier_walk.h"

#include <array>

namespace {

using enum WordModifier;

// One meaning with its code in each generation. meaningOf() searches a single column, so the same
// number may differ between them: 12 is a number format in Word 2 and a list definition in Word 6.
struct ModifierCodes {
    WordModifier meaning;
    uint16_t word2; // 0: that generation has no such modifier
    uint16_t word6;
    uint16_t word97;
};

constexpr ModifierCodes kModifiers[] = {
    {Alignment, 5, 5, 0x2403},
    {NumberFormat, 12, 0, 0},
    {ListDefinition, 0, 12, 0xC63E},
    {NumberingLevel, 13, 13, 0},
    {ListLevel, 0, 0, 0x260A},
    {ListOverride, 0, 0, 0x460B},
    {TabChanges, 15, 15, 0xC60D},
    {TabChanges, 23, 23, 0xC615},
    {RightIndent, 16, 16, 0x840E},
    {LeftIndent, 17, 17, 0x840F},
    {Nest, 18, 18, 0x4610},
    {FirstLineIndent, 19, 19, 0x8411},
    {SpaceBefore, 21, 21, 0xA413},
    {SpaceAfter, 22, 22, 0xA414},
    {DropCap, 0, 46, 0x442C},
    {StoredElsewhere, 0, 0, 0x6645},
    {StoredElsewhere, 0, 0, 0x6646},
    {InTable, 24, 24, 0x2416},
    {InTable, 0, 0, 0x244B},
    {RowEnd, 25, 25, 0x2417},
    {BorderTop, 38, 38, 0x6424},
    {BorderLeft, 39, 39, 0x6425},
    {BorderBottom, 40, 40, 0x6426},
    {BorderRight, 41, 41, 0x6427},
    {BorderTop, 30, 0, 0},
    {BorderLeft, 31, 0, 0},
    {BorderBottom, 32, 0, 0},
    {BorderRight, 33, 0, 0},
    {TableDefinition, 154, 190, 0xD608},
    {TableDefinition, 152, 0, 0},
    {CharacterStyle, 0, 80, 0x4A30},
    {Symbol, 0, 103, 0x6A09},
    {Deleted, 0, 65, 0x0800},
    {DefaultCharacter, 0, 82, 0x2A32},
    {PlainCharacter, 0, 83, 0x2A33},
    {Bold, 0, 85, 0x0835},
    {Italic, 0, 86, 0x0836},
    {Strike, 0, 87, 0x0837},
    {SmallCapitals, 0, 90, 0x083A},
    {Capitals, 0, 91, 0x083B},
    {Hidden, 0, 92, 0x083C},
    {Font, 0, 93, 0x4A4F},
    {EastAsianFont, 0, 0, 0x4A50},
    {OtherFont, 0, 0, 0x4A51},
    {Underline, 0, 94, 0x2A3E},
    {SizeAndPosition, 0, 95, 0xEA3F},
    {Colour, 0, 98, 0x2A42},
    {Size, 0, 99, 0x4A43},
    {Script, 0, 104, 0x2A48},
    {SizeIncrease, 0, 106, 0xCA4A},
    {PictureLocation, 0, 68, 0x6A03},
    {EmbeddedObject, 0, 75, 0x080A},
    {SectionBreak, 117, 142, 0x3009},
    {HeadersAndFooters, 128, 153, 0x3014},
    {HeadingNumbers, 0, 133, 0xD202},
};

// 0 is free for this because a real length counts the code too.
constexpr uint8_t kVaries = 0;           // the operand begins with its length
constexpr uint8_t kUnstatedLength = 255; // of tab changes that are too many for a byte
constexpr uint16_t kLongTabChanges = 23;
constexpr uint16_t kLongTabChanges97 = 0xC615;

struct LengthOfCodes {
    uint8_t first;
    uint8_t last;
    uint8_t length; // with the code; 2 for the codes that are not listed
};

constexpr std::array<uint8_t, 256> lengthsByCode(std::initializer_list<LengthOfCodes> ranges)
{
    std::array<uint8_t, 256> lengths{};
    lengths.fill(2);
    for (const LengthOfCodes& range : ranges)
        for (size_t code = range.first; code <= range.last; ++code)
            lengths[code] = range.length;
    return lengths;
}

constexpr auto kLengths2 = lengthsByCode({
    {3, 3, kVaries},     {15, 15, kVaries}, {16, 19, 3},   {21, 22, 3},   {23, 23, kVaries},   {26, 28, 3},
    {30, 36, 3},         {38, 43, 3},       {45, 49, 3},   {68, 68, 3},   {70, 70, 4},         {71, 72, 3},
    {78, 78, kVaries},   {82, 83, 3},       {95, 95, 14},  {96, 99, 3},   {115, 116, 3},       {119, 120, 3},
    {123, 124, 3},       {129, 132, 3},     {135, 136, 3}, {139, 148, 3}, {152, 152, kVaries}, {153, 153, 3},
    {154, 155, kVaries}, {157, 157, 6},     {158, 158, 5}, {159, 159, 3}, {160, 160, 5},       {161, 162, 3},
    {163, 163, 6},       {164, 164, 5},
});

constexpr auto kLengths6 = lengthsByCode({
    {2, 2, 3},     {3, 3, kVaries},     {12, 12, kVaries}, {15, 15, kVaries},   {16, 19, 3},    {20, 20, 5},
    {21, 22, 3},   {23, 23, kVaries},   {26, 28, 3},       {30, 36, 3},         {38, 43, 3},    {45, 49, 3},
    {68, 68, 6},   {69, 69, 3},         {70, 70, 5},       {72, 72, 3},         {73, 73, 4},    {74, 74, 5},
    {80, 80, 3},   {81, 81, kVaries},   {93, 93, 3},       {95, 95, 4},         {96, 97, 3},    {99, 99, 3},
    {101, 101, 3}, {103, 103, kVaries}, {105, 107, 3},     {108, 108, kVaries}, {109, 110, 3},  {120, 120, 13},
    {121, 124, 3}, {133, 133, kVaries}, {136, 137, 4},     {140, 141, 3},       {144, 145, 3},  {148, 149, 3},
    {154, 157, 3}, {160, 161, 3},       {164, 171, 3},     {182, 184, 3},       {187, 187, 13}, {188, 188, kVaries},
    {189, 189, 3}, {190, 191, kVaries}, {192, 192, 5},     {193, 193, 6},       {194, 194, 5},  {195, 195, 3},
    {196, 196, 5}, {197, 198, 3},       {199, 199, 6},     {200, 200, 5},
});

// 0x840E has 4 in its top three bits, hence 4 bytes: two of code and two of operand.
constexpr uint8_t kLengths97[] = {3, 3, 4, 6, 4, 4, kVaries, 5}; // by the top three bits of the code

WordModifier meaningOf(WordVersion version, uint16_t code)
{
    const auto column = version == Word97  ? &ModifierCodes::word97
                        : version >= Word6 ? &ModifierCodes::word6
                                           : &ModifierCodes::word2;
    const auto found = std::ranges::find(kModifiers, code, column);
    // 0 fills the gaps in the table, so a code of 0 would match the first row with a gap and has
    // to be refused.
    return code == 0 || found == std::end(kModifiers) ? Other : found->meaning;
}

uint32_t variableOperandLength(WordModifier meaning, uint16_t code, WordBytes operand)
{
    // The 16-bit length of a table definition is one more than the bytes after it: 6 means 2 + 5,
    // an operand of 7 bytes.
    if (meaning == TableDefinition)
        return 1 + operand.u16(0);
    if ((code != kLongTabChanges && code != kLongTabChanges97) || operand.u8(0) != kUnstatedLength)
        return 1 + operand.u8(0);
    // In this form a removed tab takes 4 bytes and an added one 3, with a count byte before either
    // group. 2 removed and 5 added tabs make 3 + 8 + 15 = 26.
    const uint32_t removedBytes = 4 * operand.u8(1);
    const uint32_t addedBytes = 3 * operand.u8(2 + removedBytes);
    return 3 + removedBytes + addedBytes;
}

uint8_t fixedLength(WordVersion version, uint16_t code)
{
    if (version == Word97)
        return kLengths97[code >> 13];
    // The index stays within 256 entries because code() reads a single byte in these versions.
    return version >= Word6 ? kLengths6[code] : kLengths2[code];
}

} // namespace

bool WordModifierWalk::next()
{
    _rest = _rest.from(_step);
    // A code without a byte of operand behind it ends the walk too.
    if (_rest.size() <= codeSize())
        return false;
    _meaning = meaningOf(_version, code());
    _step = fixedLength(_version, code());
    // The operand's length leaves out the code, which the fixed lengths include, so the code is
    // added here.
    if (_step == kVaries)
        _step = codeSize() + variableOperandLength(_meaning, code(), operand());
    return true;
}
