// The fonts that the stylesheets of a book bring along with their @font-face rules.
#pragma once

#include "core/text/string_classes.h"

class DocumentFontList;

// `codeBase` is the stylesheet's folder, from the book's root.
void addFontFaces(const String8& styleSheet, const String32& codeBase, DocumentFontList& fonts);
