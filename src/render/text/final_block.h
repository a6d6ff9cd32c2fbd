// What counts as white space between elements: tab, line feed, carriage return and space. The document's services for
// final blocks (createFormattedText, formatFinalBlock, sumVerticalFrameSpace) are declared with their classes and
// defined beside this test.
#pragma once

#include "core/basic_types.h"

// True also for no characters at all.
bool isAllWhitespace32(const Char32* chars, int count);
