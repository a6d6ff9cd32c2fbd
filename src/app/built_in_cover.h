// The picture behind the title of a book whose own cover can't be shown, unless the reader has supplied one.
#pragma once

#include <cstdint>
#include <span>

// A PNG file of 600 x 800 pixels: white inside a thin double frame. Made by tools/make_built_in_cover.py.
extern const std::span<const uint8_t> builtInCoverPng;
