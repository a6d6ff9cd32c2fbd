// The colours that CSS knows by name.
#pragma once

#include <optional>

#include "core/basic_types.h"

// Passes a colour's name, whatever its case.
std::optional<Color32> matchColorName(const Char8*& cursor);
