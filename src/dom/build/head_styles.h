// The styles in the head of an HTML file, which the writers carry into the tree as one "stylesheet" element.
#pragma once

#include "core/text/string_list.h"

// The "rel" and the "type" of a link element, in any case. Without a type it is CSS.
bool isStylesheetRelation(String32 rel);
bool isCssType(String32 type);

// An @import line for each linked file, then the text of the style elements.
String32 stylesheetWithImports(const String32List& files, const String32& styleText);
