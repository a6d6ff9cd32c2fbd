// What a font file tells about one of its faces, in the words of the font manager.
#pragma once

#include <cstdint>

#include "core/text/string_classes.h"
#include "graphics/fonts/font_family.h"

struct FT_FaceRec_;

// The family's name, with the width when the style is a narrow one: "Arial Narrow", "Noto Sans SemiCondensed".
String8 typefaceNameFromFace(const FT_FaceRec_* face);

// 100 to 950, read from the words of the style's name; -1 without a face.
int weightFromFaceStyle(const FT_FaceRec_* face);

int italicFromFace(const FT_FaceRec_* face); // 0 or 1

GenericFontFamily serifsOfFace(FT_FaceRec_* face); // Serif or SansSerif; Any when the face doesn't tell

// Monospace or SansSerif: most files tell no more.
GenericFontFamily familyFromFace(const FT_FaceRec_* face);

// Whether the current character map has the space, without which no text can be set.
bool hasMandatoryChars(FT_FaceRec_* face);

// A glyph can be put together of others, and these again: in a font of a few kilobytes to billions of parts, for which
// loading it takes hours and gigabytes.
bool hasLoadableParts(FT_FaceRec_* face, uint32_t glyph);
