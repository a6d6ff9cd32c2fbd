// String objects made once from literals that are compared or looked up again and again: names of elements, keys of
// properties. A table holds about a thousand literals and then ends the process, and the key is the literal's address:
// only real literals may be given, and never the texts of menus or log lines.
#pragma once

#include "core/text/string_classes.h"

// The reference stays good until the process ends.
const String8& constString8(const Char8* literal);
const String32& constString32(const Char32* literal);
const String32& constString32FromUtf8(const Char8* literal);
