// What marks the paragraphs of a list: a bullet, or a number in the style of its list.
#pragma once

#include <cstdint>
#include <string>

constexpr uint8_t kWordOldBulletFormat = 255; // the number format of bullets before Word 97; then it means no number

constexpr bool isBulletFormat(uint8_t numberFormat)
{
    return numberFormat == 23 || numberFormat == 25 || numberFormat == kWordOldBulletFormat;
}

char16_t wordListText(uint16_t listCharacter); // the bullet that a list names
std::string wordNumberText(uint8_t numberFormat, int number);
std::string wordRomanNumeral(int number); // in small letters; nothing for 0
