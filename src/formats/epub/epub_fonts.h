// The fonts that the stylesheets of an EPUB book bring along with their @font-face rules.
#pragma once

#include "core/text/string_classes.h"

class DocumentFontList;

// `path` is the stylesheet's, from the book's root.
void addFontFaces(const String8& styleSheet, const String32& path, DocumentFontList& fonts);
