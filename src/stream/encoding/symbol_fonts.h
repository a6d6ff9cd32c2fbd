// The typefaces of symbols, which no device has. Their characters are named by places in the typeface: 8 bits, as if
// they were letters, or a private character from U+F000 on. Every importer shows them by the tables here.
#pragma once

#include <span>
#include <string_view>

#include "core/basic_types.h"

enum class SymbolFont : uint8_t {
    None, // another typeface
    Symbol,
    Wingdings,
    Other, // known to hold symbols, but not which
};

constexpr Char32 kUnknownSymbol = U'□';

SymbolFont symbolFontNamed(std::string_view typeface); // the case of its letters doesn't matter
Char32 symbolCharacter(SymbolFont font, Char32 place); // a box where no other typeface has it

// A text that is set in the typeface: each of its characters becomes the one that is meant. In other typefaces only the
// private ones are changed, and taken from Symbol, as Word does.
void showSymbols(SymbolFont font, std::span<Char32> text);
