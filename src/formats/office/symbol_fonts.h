// The characters of the typefaces of symbols: documents name them by their place in the typeface, which no device has.
#pragma once

#include <string_view>

#include "core/basic_types.h"

Char32 symbolCharacter(std::u32string_view typeface,
                       int code); // of 8 bits, or from U+F000 on; a box for an unknown one
