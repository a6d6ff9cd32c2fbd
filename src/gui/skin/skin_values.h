// The values of a skin's attributes that aren't sizes. Each parser gives nothing for a text that it doesn't know.
#pragma once

#include <optional>

#include "graphics/images/image_factory.h"

std::optional<String32> parseSkinString(const String32& text); // anything but the empty text
std::optional<bool> parseSkinBool(const String32& text);
std::optional<uint32_t> parseSkinHAlign(const String32& text);
std::optional<uint32_t> parseSkinVAlign(const String32& text);
std::optional<ImageStretch> parseSkinTransform(const String32& text); // in any case
std::optional<Color32> parseSkinColor(const String32& text);          // as in stylesheets
