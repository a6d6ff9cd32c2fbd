#include "worddoc/formatting/list_text.h"

#include <algorithm>
#include <utility>

namespace {

constexpr char16_t kBullet = 0x2022;
constexpr int kMaxRepeatedLetters = 10;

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

struct Letters {
    uint8_t format;
    bool areRepeated; // behind "z" comes "aa", then "bb"
    std::u16string_view letters;
};

constexpr Letters kLetters[] = {
    {WordUpperLetter, true, u"ABCDEFGHIJKLMNOPQRSTUVWXYZ"},
    {WordLowerLetter, true, u"abcdefghijklmnopqrstuvwxyz"},
    {WordCircledDigits, false, u"①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳"},
    {WordLowerRussian, true, u"абвгдежзиклмнопрстуфхцчшщыэюя"},
    {WordUpperRussian, true, u"АБВГДЕЖЗИКЛМНОПРСТУФХЦЧШЩЫЭЮЯ"},
};

// Formats that differ only in the width of their letters, or in the names of great numbers.
constexpr std::pair<uint8_t, WordNumberFormat> kVariants[] = {
    {10, WordIdeographs}, {11, WordIdeographs},    {33, WordIdeographs},    {35, WordIdeographs},
    {37, WordIdeographs}, {28, WordCircledDigits}, {29, WordCircledDigits},
};

// Empty when they have no numeral for it.
std::u16string letterNumeral(const Letters& alphabet, int number)
{
    const int count = int(alphabet.letters.size());
    if (number > count && !alphabet.areRepeated)
        return {};
    return std::u16string(size_t((number - 1) / count % kMaxRepeatedLetters + 1),
                          alphabet.letters[size_t((number - 1) % count)]);
}

// 21 is "two ten one", 105 "one hundred and five", but 10 only "ten".
std::u16string ideographNumeral(int number)
{
    constexpr std::u16string_view kDigits = u"零一二三四五六七八九";
    constexpr std::pair<int, std::u16string_view> kUnits[] = {{1000, u"千"}, {100, u"百"}, {10, u"十"}, {1, u""}};
    std::u16string numeral;
    bool afterGap = false;
    for (const auto& [value, name] : kUnits) {
        const int digit = number / value % 10;
        if (digit != 0 && afterGap)
            numeral += kDigits[0];
        if (digit != 0 && !(number < 20 && value == 10))
            numeral += kDigits[size_t(digit)];
        if (digit != 0)
            numeral += name;
        afterGap = digit == 0 && !numeral.empty();
    }
    return numeral;
}

std::string ordinal(int number)
{
    constexpr const char* kEndings[] = {"th", "st", "nd", "rd"};
    const int last = number % 10;
    const bool isTeen = number / 10 % 10 == 1;
    return std::to_string(number) + kEndings[!isTeen && last <= 3 ? last : 0];
}

std::u16string widened(std::string_view ascii)
{
    return {ascii.begin(), ascii.end()};
}

// Empty for a number that the format can't write.
std::u16string numeralOf(uint8_t numberFormat, int number)
{
    const auto* variant = std::ranges::find(kVariants, numberFormat, &std::pair<uint8_t, WordNumberFormat>::first);
    if (variant != std::end(kVariants))
        numberFormat = variant->second;
    switch (numberFormat) {
    case WordUpperRoman: {
        std::string roman = wordRomanNumeral(number);
        std::ranges::transform(roman, roman.begin(), [](char c) { return char(c - 'a' + 'A'); });
        return widened(roman);
    }
    case WordLowerRoman:
        return widened(wordRomanNumeral(number));
    case WordOrdinal:
        return widened(ordinal(number));
    case WordTwoDigits:
        return widened((number < 10 ? "0" : "") + std::to_string(number));
    case WordIdeographs:
        return number < 10'000 ? ideographNumeral(number) : std::u16string();
    default: {
        const auto* alphabet = std::ranges::find(kLetters, numberFormat, &Letters::format);
        return alphabet == std::end(kLetters) ? std::u16string() : letterNumeral(*alphabet, number);
    }
    }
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

std::u16string wordNumberText(uint8_t numberFormat, int number)
{
    if (isBulletFormat(numberFormat))
        return {};
    const std::u16string numeral = number > 0 ? numeralOf(numberFormat, number) : std::u16string();
    return numeral.empty() ? widened(std::to_string(number)) : numeral;
}
