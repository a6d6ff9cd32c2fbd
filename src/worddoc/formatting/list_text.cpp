#include "worddoc/formatting/list_text.h"

#include <algorithm>
#include <utility>

namespace {

constexpr char16_t kBullet = 0x2022;
constexpr int kMaxRepeatedLetters = 10; // behind "z" comes "aa", then "bb"

struct SymbolBullet {
    uint16_t code; // in the fonts Symbol and Wingdings
    char16_t character;
};

constexpr SymbolBullet kSymbolBullets[] = {
    {0x0000, kBullet}, {0x00B7, kBullet}, {0x00FE, kBullet}, {0xF021, kBullet}, {0xF043, kBullet}, {0xF06C, kBullet},
    {0xF093, kBullet}, {0xF0B7, kBullet}, {0x0096, 0x2013},  {0xF02D, 0x2013},  {0x00A8, 0x2666},  {0x00DE, 0x21D2},
    {0x00E0, 0x25CA},  {0xF074, 0x25CA},  {0x00E1, 0x2329},  {0xF020, 0x0020},  {0xF041, 0x270C},  {0xF066, 0x03D5},
    {0xF06E, 0x25A0},  {0xF06F, 0x25A1},  {0xF070, 0x25A1},  {0xF0A8, 0x25A1},  {0xF071, 0x2751},  {0xF075, 0x25C6},
    {0xF077, 0x25C6},  {0xF076, 0x2756},  {0xF0A7, 0x25AA},  {0xF0D8, 0x27A2},  {0xF0E5, 0x2199},  {0xF0F0, 0x21E8},
    {0xF0FC, 0x2713},
};

std::string letterNumeral(int number)
{
    return std::string(size_t((number - 1) / 26 % kMaxRepeatedLetters + 1), char('a' + (number - 1) % 26));
}

std::string ordinal(int number)
{
    constexpr const char* kEndings[] = {"th", "st", "nd", "rd"};
    const int last = number % 10;
    const bool isTeen = number / 10 % 10 == 1;
    return std::to_string(number) + kEndings[!isTeen && last <= 3 ? last : 0];
}

std::string inCapitals(std::string text)
{
    for (char& c : text)
        c = char(c - 'a' + 'A');
    return text;
}

} // namespace

char16_t wordListText(uint16_t listCharacter)
{
    const auto known = std::ranges::find(kSymbolBullets, listCharacter, &SymbolBullet::code);
    if (known != std::end(kSymbolBullets))
        return known->character;
    const bool isControlOrPrivate = listCharacter < ' ' || (listCharacter >= 0xE000 && listCharacter <= 0xF8FF);
    return isControlOrPrivate ? kBullet : char16_t(listCharacter);
}

std::string wordRomanNumeral(int number)
{
    constexpr std::pair<int, const char*> kDigits[] = {{1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"},
                                                       {90, "xc"},  {50, "l"},   {40, "xl"}, {10, "x"},   {9, "ix"},
                                                       {5, "v"},    {4, "iv"},   {1, "i"}};
    std::string numeral;
    number %= 4000;
    for (const auto& [value, digits] : kDigits)
        for (; number >= value; number -= value)
            numeral += digits;
    return numeral;
}

std::string wordNumberText(uint8_t numberFormat, int number)
{
    enum : uint8_t { UpperRoman = 1, LowerRoman, UpperLetter, LowerLetter, Ordinal, TwoDigits = 22 };
    if (isBulletFormat(numberFormat))
        return {};
    if (number > 0) {
        switch (numberFormat) {
        case UpperRoman:
            return inCapitals(wordRomanNumeral(number));
        case LowerRoman:
            return wordRomanNumeral(number);
        case UpperLetter:
            return inCapitals(letterNumeral(number));
        case LowerLetter:
            return letterNumeral(number);
        case Ordinal:
            return ordinal(number);
        case TwoDigits:
            return (number < 10 ? "0" : "") + std::to_string(number);
        default:
            break;
        }
    }
    return std::to_string(number);
}
