#include "worddoc/formatting/list_text.h"

#include <algorithm>

#include "worddoc/text/character_map.h"

namespace {

constexpr char16_t kBullet = 0x2022;
constexpr char16_t kLeftArrow = 0x2190;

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

char16_t shownCharacter(uint16_t code, uint8_t numberFormat)
{
    if (code >= ' ' && code <= '~')
        return code;
    if (!isBulletFormat(numberFormat))
        return '.';
    const auto known = std::ranges::find(kSymbolBullets, code, &SymbolBullet::code);
    if (known != std::end(kSymbolBullets))
        return known->character;
    const bool isControlOrPrivate = code < 0x80 || (code >= 0xE000 && code <= 0xF8FF);
    if (!isControlOrPrivate)
        return code;
    return numberFormat == kWordOldBulletFormat ? kBullet : kLeftArrow;
}

} // namespace

std::array<char, 4> wordListText(uint16_t listCharacter, uint8_t numberFormat)
{
    std::string encoded;
    wordUtf8Encode(shownCharacter(listCharacter, numberFormat), encoded);
    std::array<char, 4> text{};
    std::ranges::copy(encoded, text.begin());
    return text;
}
