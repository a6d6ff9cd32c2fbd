// What marks the paragraphs of a list: a bullet, or the sign behind a number.
#pragma once

#include <array>
#include <cstdint>

constexpr uint8_t kWordOldBulletFormat = 255; // the number format of bullets before Word 97

constexpr bool isBulletFormat(uint8_t numberFormat)
{
    return numberFormat == 23 || numberFormat == 25 || numberFormat == kWordOldBulletFormat;
}

// UTF-8, ended by a 0.
std::array<char, 4> wordListText(uint16_t listCharacter, uint8_t numberFormat);
