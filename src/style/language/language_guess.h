// The language of a text that doesn't say it, known by its most frequent small words.
#pragma once

#include <string_view>

#include "core/text/string_classes.h"

String32 guessLanguage(std::u32string_view text); // "de", "sr-Latn"; empty when no language stands out
