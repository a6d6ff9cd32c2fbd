// What marks the paragraphs of a list: a bullet, or a number in the style of its list.
#pragma once

#include <cstdint>
#include <string>

// By these codes Word's documents know how to write a number; its newer ones have names for them.
enum WordNumberFormat : uint8_t {
    WordDigits = 0,
    WordUpperRoman = 1,
    WordLowerRoman = 2,
    WordUpperLetter = 3,
    WordLowerLetter = 4,
    WordOrdinal = 5,
    WordCircledDigits = 18,
    WordTwoDigits = 22,
    WordBullet = 23,
    WordIdeographs = 39,
    WordLowerRussian = 58,
    WordUpperRussian = 59,
    WordNoNumber = 255, // before Word 97 a bullet
};

constexpr bool isBulletFormat(uint8_t numberFormat)
{
    return numberFormat == WordBullet || numberFormat == 25 || numberFormat == WordNoNumber;
}

// In a label that has all its numbers in digits. Two digits stay such: "Section 1.01" stands below "Article I".
constexpr uint8_t inDigits(uint8_t numberFormat)
{
    return numberFormat == WordTwoDigits || isBulletFormat(numberFormat) ? numberFormat : uint8_t(WordDigits);
}

char16_t wordListText(uint16_t listCharacter); // the bullet that a list names
// In digits where the format has no numeral for the number.
std::u16string wordNumberText(uint8_t numberFormat, int number);
std::string wordRomanNumeral(int number); // in small letters; nothing for 0
