/*
 * Checks what is derived from the names FreeType reports for a face: a typeface name that includes
 * the width, and a weight. Both tests run a table of style names through faces that are made up in
 * memory, so no font file is needed.
 */
#include "graphics/fonts/face_description.h"

#include <gtest/gtest.h>

#include <ft2build.h>
#include FT_FREETYPE_H

#include <string>

namespace {

// The base is zeroed first, and its name pointers then point into strings that the object owns. A
// copy would still point into the original, so the faces are used where they are built.
struct NamedFace : FT_FaceRec_ {
    NamedFace(std::string family, std::string style, FT_Long styleFlags = 0)
        : FT_FaceRec_(), _family(std::move(family)), _style(std::move(style))
    {
        family_name = _family.data();
        // An empty style becomes null, so the tables also cover a face without a style name.
        style_name = _style.empty() ? nullptr : _style.data();
        style_flags = styleFlags;
    }

private:
    std::string _family;
    std::string _style;
};

} // namespace

TEST(FaceDescription, TypefaceNameTellsTheWidth)
{
    struct Case {
        const char* family;
        const char* style;
        const char* name;
    };
    // Width words count with their exact case, and the longer ones must win: "SemiCondensed" also
    // contains "Condensed". "Narrow" isn't taken over when "Bold" follows it.
    const Case cases[] = {
        {"Arial", "", "Arial"},
        {"Arial", "Narrow", "Arial Narrow"},
        {"Arial", "Narrow Bold", "Arial"},
        {"Noto Sans", "ExtraCondensed Light", "Noto Sans ExtraCondensed"},
        {"Noto Sans", "SemiCondensed", "Noto Sans SemiCondensed"},
        {"Noto Sans", "SemiBold Condensed", "Noto Sans Condensed"},
        {"Noto Sans", "condensed", "Noto Sans"},
    };
    for (const Case& c : cases) {
        const NamedFace face(c.family, c.style);
        EXPECT_STREQ(typefaceNameFromFace(&face).data(), c.name);
    }
}

TEST(FaceDescription, WeightComesFromTheStyleAndTheBoldFlag)
{
    struct Case {
        const char* style;
        int weight;
        int weightWithBoldFlag;
    };
    // Compound words must be recognised before their parts, or "ExtraBold" would count as "Bold"
    // and "ExtraLight" as "Light". The bold flag lifts the weights up to 400 to 700 and leaves 500
    // and more alone, so "Medium Italic" stays at 500.
    const Case cases[] = {
        {"Ultra Black", 950, 950},
        {"ExtraBold", 800, 800},
        {"SemiBold Condensed", 600, 600},
        {"ExtraLight", 200, 700},
        {"Demi Light", 300, 700},
        {"Light", 300, 700},
        {"Book", 400, 700},
        {"Thin", 100, 700},
        {"Medium Italic", 500, 500},
        {"Bold", 700, 700},
        {"Heavy", 900, 900},
        {"Oblique", 400, 700},
        {"", 400, 700},
    };
    for (const Case& c : cases) {
        const NamedFace face("Noto Sans", c.style);
        const NamedFace boldFace("Noto Sans", c.style, FT_STYLE_FLAG_BOLD);
        EXPECT_EQ(weightFromFaceStyle(&face), c.weight) << c.style;
        EXPECT_EQ(weightFromFaceStyle(&boldFace), c.weightWithBoldFlag) << c.style;
    }
    // A missing face gives -1, which can't be confused with a weight.
    EXPECT_EQ(weightFromFaceStyle(nullptr), -1);
}
