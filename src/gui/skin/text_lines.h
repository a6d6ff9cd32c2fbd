// Breaks the short texts of the interface into lines: at new lines, at spaces and, where nothing else helps, inside a
// word. A clause that ends before two thirds of the width gets its line to itself.
#pragma once

#include <vector>

#include "core/text/string_classes.h"

class LVFont;

// A line holds one character at least, however narrow the width.
std::vector<String32> breakTextIntoLines(const String32& text, LVFont& font, int width);
