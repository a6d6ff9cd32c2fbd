// Which installed typeface stands for the "serif" or "sans-serif" of a stylesheet that names no other.
#pragma once

#include "core/text/string_classes.h"
#include "graphics/fonts/font_family.h"

class LVFont;

// The one most like the reader's by name: "PT Sans" for "PT Serif". Empty when the reader's serves itself, or none
// does.
String8 genericTypefaceLike(const LVFont& readersFont, GenericFontFamily family);
