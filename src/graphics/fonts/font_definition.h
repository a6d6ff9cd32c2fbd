// The description of a font: of a face that was registered, of a request for one, or of a live font.
#pragma once

#include <cstdint>
#include <vector>

#include "core/ref.h"
#include "core/text/string_classes.h"
#include "graphics/fonts/font_family.h"
#include "graphics/fonts/font_weight.h"

// A font file in memory, shared by all that was made from it. A face reads from it as long as it lives.
using FontBytesRef = LVRef<std::vector<uint8_t>>;

constexpr int kSlanted = 2; // in `italic`

struct FontDefinition {
    int size = -1; // in pixels; -1 any, as in size, weight, italic and features of every registered face and request
    int weight = kRegularWeight;
    int italic = 0; // 1 an italic face, kSlanted an upright one that is slanted
    int features = -1;
    GenericFontFamily family = GenericFontFamily::Any;
    String8 typeface;       // in a request a list of names, as in stylesheets
    String8 fileName;       // of a document's font the path inside its container
    int faceIndex = -1;     // in the file; -1 in a request
    int documentId = -1;    // the document that brought the font; -1 for the system's
    FontBytesRef fontData;  // empty unless the font came from a document's container
    int bias = 0;           // added to its score when the request asks for it
    bool realWeight = true; // false: the live font is emboldened or thinned to its weight
};

// Whether `added` offers nothing that `registered` doesn't: the same typeface in the same style, from whatever file.
bool fontDefinitionMatches(const FontDefinition& registered, const FontDefinition& added);
