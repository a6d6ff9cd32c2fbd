/*
 * Turns the names, flags and tables that FreeType gives for a face into the font manager's terms.
 * Weight and width come from searching the style's name for known words, serifs from the PANOSE
 * bytes of the OS/2 table. A separate check walks the parts of composite glyphs under a fixed
 * budget, without assembling their outlines.
 */
#include "graphics/fonts/face_description.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <string_view>
#include <vector>

#include "core/log.h"
#include "graphics/fonts/font_weight.h"

namespace {

// The words are found anywhere in the name, so a longer one has to stand before the word it
// contains: with "bold" first, "semibold" would give 700 instead of 600.
struct WeightRule {
    std::string_view word; // in the style's name, in lower case
    int weight;
    bool yieldsToBold = false; // the face's bold flag says more than the word
};

// The first that matches holds.
constexpr WeightRule kWeightRules[] = {
    {"extrablack", 950},
    {"ultrablack", 950},
    {"extra black", 950},
    {"ultra black", 950},
    {"extrabold", 800},
    {"ultrabold", 800},
    {"extra bold", 800},
    {"ultra bold", 800},
    {"demibold", 600},
    {"semibold", 600},
    {"demi bold", 600},
    {"semi bold", 600},
    {"extralight", 200, true},
    {"ultralight", 200, true},
    {"extra light", 200, true},
    {"ultra light", 200, true},
    {"light", 300, true},
    {"regular", 400, true},
    {"normal", 400, true},
    {"book", 400, true},
    {"text", 400, true},
    {"thin", 100, true},
    {"medium", 500},
    {"bold", 700},
    {"black", 900},
    {"heavy", 900},
};

std::string_view widthWord(std::string_view family, std::string_view style)
{
    if (family == "Arial" && style == "Narrow")
        return "Narrow";
    // "Condensed" comes last because the other two contain it. The views point to literals and
    // stay good after the call.
    for (std::string_view word : {"ExtraCondensed", "SemiCondensed", "Condensed"}) {
        if (style.find(word) != style.npos)
            return word;
    }
    return {};
}

// Counts the glyph and, through recursion, its parts, each time they are used. The budget is
// shared by the whole walk, so even a glyph that contains itself comes to an end. A letter of a
// base and an accent takes 3: 1000 goes down to 997.
bool takeParts(FT_Face face, FT_UInt glyph, int& partsLeft)
{
    if (--partsLeft < 0)
        return false;
    // NO_RECURSE makes FreeType list the parts instead of loading them. A plain outline, or a
    // glyph that fails to load, has no parts to follow and passes.
    if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_RECURSE) != 0 || face->glyph->format != FT_GLYPH_FORMAT_COMPOSITE)
        return true;
    // Refuses a list longer than the budget before memory is taken for it.
    if (face->glyph->num_subglyphs > FT_UInt(partsLeft))
        return false;
    std::vector<FT_UInt> parts; // the next one takes the place of this glyph
    for (FT_UInt i = 0; i < face->glyph->num_subglyphs; ++i) {
        FT_Int part = 0, x = 0, y = 0;
        FT_UInt flags = 0;
        FT_Matrix matrix;
        if (FT_Get_SubGlyph_Info(face->glyph, i, &part, &flags, &x, &y, &matrix) == 0)
            parts.push_back(FT_UInt(part));
    }
    return std::ranges::all_of(parts, [&](FT_UInt part) { return takeParts(face, part, partsLeft); });
}

} // namespace

// The width becomes part of the name, so that the narrow faces of a family can be told from its
// normal ones.
String8 typefaceNameFromFace(const FT_FaceRec_* face)
{
    String8 name(face->family_name);
    const String8 style(face->style_name);
    const std::string_view width = widthWord(name.view(), style.view());
    if (!width.empty()) {
        name.append(' ');
        name.appendCharsN(width.data(), int(width.size()));
    }
    return name;
}

int weightFromFaceStyle(const FT_FaceRec_* face)
{
    if (!face)
        return -1;
    const bool bold = face->style_flags & FT_STYLE_FLAG_BOLD;
    String8 style(face->style_name);
    style.toLowerCase();
    for (const WeightRule& rule : kWeightRules) {
        // With the bold flag set, "Light" gives kBoldWeight, but "Medium" stays 500.
        if (style.view().find(rule.word) != std::string_view::npos)
            return bold && rule.yieldsToBold ? kBoldWeight : rule.weight;
    }
    return bold ? kBoldWeight : kRegularWeight;
}

int italicFromFace(const FT_FaceRec_* face)
{
    return face->style_flags & FT_STYLE_FLAG_ITALIC ? 1 : 0;
}

// The second PANOSE byte decides: 2 to 10 is Serif, 11 and above SansSerif. The table belongs to
// the face and isn't freed here; it is null for a font without one.
GenericFontFamily serifsOfFace(FT_FaceRec_* face)
{
    constexpr int kLatinText = 2; // of the classes of PANOSE
    constexpr int kCoveSerif = 2; // the first of them; those below tell nothing
    constexpr int kNormalSans = 11;
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    if (!os2 || os2->panose[0] != kLatinText || os2->panose[1] < kCoveSerif)
        return GenericFontFamily::Any;
    return os2->panose[1] < kNormalSans ? GenericFontFamily::Serif : GenericFontFamily::SansSerif;
}

GenericFontFamily familyFromFace(const FT_FaceRec_* face)
{
    return FT_IS_FIXED_WIDTH(face) ? GenericFontFamily::Monospace : GenericFontFamily::SansSerif;
}

bool hasMandatoryChars(FT_FaceRec_* face)
{
    if (!face)
        return false;
    // FreeType answers 0, the missing glyph, for a character that the map doesn't have.
    if (FT_Get_Char_Index(face, ' ') != 0)
        return true;
    ZRLog::writeDebug("Required char not found in font: %04x", unsigned(' '));
    return false;
}

// Each call begins with a full budget. The walk loads into the face's glyph slot, so a glyph
// loaded there before is lost.
bool hasLoadableParts(FT_FaceRec_* face, uint32_t glyph)
{
    int partsLeft = 1000; // letters with accents have three or four
    return takeParts(face, glyph, partsLeft);
}
