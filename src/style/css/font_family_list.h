// The font-family lists of stylesheets: "Times New Roman", 'Foo', serif.
#pragma once

#include <string_view>

#include "core/text/string_list.h"

// Appends the names. Returns where the list ends: at a ";" or "}" outside quotes, or at the end of the text.
int splitFontFamilyList(const Char8* text, String8List& names);

// The form kept in styles, every name in double quotes; splitting it gives the names again.
String8 joinFontFamilyList(const String8List& names);
std::string_view firstOfJoinedList(std::string_view list); // the name alone
