// How wide the reader takes its text to be when it fills lines: as if set in one font of fixed pitch, in which an East
// Asian character takes two columns and a combining mark none.
#pragma once

#include <cstdint>
#include <string_view>

using WordWidth = int64_t; // in millipoints

constexpr WordWidth kWordColumnWidth = 6400;
constexpr int kWordMillipointsPerTwip = 50;

WordWidth wordCharacterWidth(char16_t character);
WordWidth wordTextWidth(std::string_view text); // as wordUtf8Encode wrote it
