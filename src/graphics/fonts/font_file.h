// Opens font files for FreeType through streams. FreeType itself would map them into memory, and a card that is pulled
// out would end the process; now a glyph that can't be read is missing.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

FT_Error openFontFile(FT_Library library, const char* utf8Path, FT_Long faceIndex, FT_Face* face);
FT_Error attachFontFile(FT_Face face, const char* utf8Path);
