// Fonts of books come from anywhere: what a damaged one can ask of a small device.
#include <gtest/gtest.h>

#include <filesystem>

#include "graphics/fonts/freetype_face.h"
#include "support/fake_font_manager.h"
#include "support/sfnt_file.h"
#include "support/temporary_directory.h"

namespace {

// Encodings of a character map for platform 3: full Unicode, and symbol fonts.
constexpr int kUnicodeMap = 10;
constexpr int kSymbolMap = 0;

// A font of 1000 units an em whose only letter is a triangle with sides of this length.
FontBytesRef triangleFont(int side, int mapKind = kUnicodeMap, int letter = 'A')
{
    // The header and its one record take 12 bytes, which is the offset of the map. That map has
    // format 12, is 28 bytes long and holds one group, sending this letter to glyph 1.
    const std::string charMap = numberBytes(2, {0, 1, 3, mapKind}) + numberBytes(4, {12}) + numberBytes(2, {12, 0}) +
                                numberBytes(4, {28, 0, 1, letter, letter, 1});
    constexpr int kOnCurve = 1;
    // One contour with corners at (0, 0), (side, 0) and (side, side). Coordinates are stored as
    // steps from the point before, in two signed bytes each, so a side must stay below 32768.
    std::string triangle = numberBytes(2, {1, 0, 0, side, side, 2, 0}) +
                           numberBytes(1, {kOnCurve, kOnCurve, kOnCurve}) + numberBytes(2, {0, side, 0, 0, 0, side});
    // The outline takes 29 bytes. The short form of "loca" counts in units of two bytes, so the
    // length has to be even.
    triangle.resize(32);

    // The bytes filled with zeros include the format of "loca", where 0 stands for the short form
    // used below.
    std::string head = numberBytes(2, {1, 0, 1, 0, 0, 0, 0x5F0F, 0x3CF5, 0, 1000});
    head.resize(54);
    std::string horizontalHeader = numberBytes(2, {1, 0, 750, -250});
    horizontalHeader.resize(34);
    // The last field says that "hmtx" has one full entry. Glyph 1 shares the advance of 1000 and
    // adds just its own side bearing.
    horizontalHeader += numberBytes(2, {1});
    std::string profile = numberBytes(4, {0x00010000}) + numberBytes(2, {2, 3, 1, 0, 0, 1});
    profile.resize(32);

    const std::string font = sfntFile({{"cmap", charMap},
                                       {"glyf", triangle},
                                       {"head", head},
                                       {"hhea", horizontalHeader},
                                       {"hmtx", numberBytes(2, {1000, 0, 0})},
                                       {"loca", numberBytes(2, {0, 0, int64_t(triangle.size()) / 2})},
                                       {"maxp", profile}});
    return FontBytesRef(new std::vector<uint8_t>(font.begin(), font.end()));
}

} // namespace

TEST(SymbolFont, ShowsItsSignsForLetters)
{
    FakeFontManager manager;
    auto font = manager.newFont();
    // Symbol fonts keep their signs from 0xF000 on, so 'A', 0x41, has to be looked up at 0xF041 as
    // well. 'B' would be 0xF042, which the font lacks.
    ASSERT_TRUE(font->loadFaceFromMemory(triangleFont(1000, kSymbolMap, 0xF041), "a.ttf", {.size = 30}));
    EXPECT_TRUE(font->renderGlyph('A', 0, 0));
    EXPECT_TRUE(font->renderGlyph(0xF041, 0, 0));
    EXPECT_FALSE(font->renderGlyph('B', 0, 0));
}

// A letter that can't be drawn, and one that is empty since the file was cut.
TEST(DamagedFont, LeavesWhatItCannotDrawToTheFallbackFace)
{
    FakeFontManager manager({systemFont("DejaVuSans.ttf")});
    const std::string empty = fontWithCharacters({{' ', 'Z'}});
    // Opened at the same size to compare with: a width equal to its own shows that measuring goes
    // to the fallback face just as drawing does.
    const auto fallback = manager.openFont(systemFont("DejaVuSans.ttf"), 300);
    for (const FontBytesRef& bytes :
         {triangleFont(30000), FontBytesRef(new std::vector<uint8_t>(empty.begin(), empty.end()))}) {
        auto font = manager.newFont();
        ASSERT_TRUE(font->loadFaceFromMemory(bytes, "a.ttf", {.size = 300}));
        EXPECT_EQ(font->charWidth('A', 0), fallback->charWidth('A', 0));
        const GlyphBitmap* glyph = font->renderGlyph('A', 0, 0);
        ASSERT_TRUE(glyph);
        // Rules out an empty bitmap, which would pass the check for null.
        EXPECT_GT(glyph->rows, 100);
    }
}

TEST(DamagedFont, DrawsNoGiantGlyphs)
{
    // Without a fallback face, a refused glyph comes back as null and isn't covered up by another
    // font's letter.
    FakeFontManager manager;
    for (const bool isSlanted : {false, true}) {
        auto font = manager.newFont();
        ASSERT_TRUE(font->loadFaceFromMemory(triangleFont(1000), "a.ttf", {.size = 300, .slanted = isSlanted}));
        const GlyphBitmap* glyph = font->renderGlyph('A', 0, 0);
        ASSERT_TRUE(glyph);
        // A side of 1000 units is the whole em, so it is as high as the font size; slanting moves
        // points sideways and leaves the height alone.
        EXPECT_EQ(glyph->rows, 300);

        // 30 ems at size 300 are 9000 pixels a side. The same font object takes the second face in
        // place of the first.
        ASSERT_TRUE(font->loadFaceFromMemory(triangleFont(30000), "b.ttf", {.size = 300, .slanted = isSlanted}));
        EXPECT_FALSE(font->renderGlyph('A', 0, 0));
        EXPECT_FALSE(font->faceHandle()->glyph->bitmap.buffer); // not even for a moment: it takes 80 megabytes
    }
}

// Each glyph is put together of the next one, twice.
TEST(DamagedFont, LoadsNoGlyphOfABillionParts)
{
    // Glyphs 1 to 30 each name their successor twice and glyph 31 is empty, so 'A', which is glyph
    // 1, would load glyph 31 2^30 times. The file needs just 22 bytes for each of them.
    constexpr int kGlyphs = 32;
    std::string glyphs, places;
    for (int glyph = 0; glyph < kGlyphs; ++glyph) {
        constexpr int kOffsetsInBytes = 0x2, kMoreParts = 0x20;
        places += numberBytes(2, {int64_t(glyphs.size()) / 2});
        if (glyph > 0 && glyph < kGlyphs - 1)
            glyphs += numberBytes(
                2, {-1, 0, 0, 1000, 1000, kOffsetsInBytes | kMoreParts, glyph + 1, 0, kOffsetsInBytes, glyph + 1, 0});
    }
    places += numberBytes(2, {int64_t(glyphs.size()) / 2, int64_t(glyphs.size()) / 2});

    SfntTables tables = basicTables();
    tables["cmap"] = numberBytes(2, {0, 1, 3, kUnicodeMap}) + numberBytes(4, {12}) + numberBytes(2, {12, 0}) +
                     numberBytes(4, {28, 0, 1, 'A', 'A', 1});
    tables["glyf"] = glyphs;
    tables["loca"] = places;
    // The font declares up to 2 parts a glyph and 32 levels, so the chain of 30 levels keeps
    // within its own limits.
    tables["maxp"] = numberBytes(4, {0x00010000}) + numberBytes(2, {kGlyphs, 3, 1, 3, 1, 1, 0, 0, 0, 0, 0, 0, 2, 32});
    const std::string bytes = sfntFile(tables);
    FakeFontManager manager;
    auto font = manager.newFont();
    ASSERT_TRUE(font->loadFaceFromMemory(FontBytesRef(new std::vector<uint8_t>(bytes.begin(), bytes.end())), "a.ttf",
                                         {.size = 30}));
    EXPECT_FALSE(font->renderGlyph('A', 0, 0));
}

TEST(DamagedFont, LacksTheGlyphsOfACardThatIsPulledOut)
{
    // Declared first so that it is destroyed last, after the font that has the file open. The test
    // works on a copy because it cuts the file.
    const TemporaryDirectory folder;
    const std::string path = folder.file("a.ttf");
    std::filesystem::copy_file(systemFont("DejaVuSans.ttf").data(), path);
    FakeFontManager manager;
    auto font = manager.newFont();
    ASSERT_TRUE(font->loadFace(path.c_str(), {.size = 30}));
    EXPECT_TRUE(font->renderGlyph('A', 0, 0));
    std::filesystem::resize_file(path, 0);
    // Another letter than before, as 'A' may already be at hand without the file.
    EXPECT_FALSE(font->renderGlyph('B', 0, 0));
}
