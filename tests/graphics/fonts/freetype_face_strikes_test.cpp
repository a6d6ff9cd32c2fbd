// Faces that are no outlines but pictures in a few fixed sizes, and character maps of symbol fonts.
#include <gtest/gtest.h>

#include "graphics/fonts/freetype_face.h"
#include "graphics/fonts/freetype_font_manager.h"
#include "support/fake_font_manager.h"
#include "support/sfnt_file.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

// Bits for each pixel, as written into the tables. The colour depth also chooses between the two
// pairs of tables below.
constexpr int kGrayDepth = 8;
constexpr int kColorDepth = 32;

// For the one character, which is glyph 1.
std::string charMapOf(Char32 code)
{
    // A map of format 12 with a single group from the code to itself, starting at glyph 1. Its
    // length is 4 + 6 * 4 = 28 bytes, which pictureFont() relies on to place the second map.
    return numberBytes(2, {12, 0}) + numberBytes(4, {28, 0, 1, int64_t(code), int64_t(code), 1});
}

// A font whose character is a solid square of half the line's height, once for each height. U+F041 is the same glyph,
// but only in the map for symbols.
FontBytesRef pictureFont(const std::vector<int>& heights, int bitDepth, Char32 character = 'A')
{
    // Two records for platform 3: encoding 0 for symbols, encoding 10 for full Unicode. The header
    // takes 4 + 2 * 8 = 20 bytes, so the first map is at 20 and the second at 48.
    const std::string charMap = numberBytes(2, {0, 2, 3, 0}) + numberBytes(4, {20}) + numberBytes(2, {3, 10}) +
                                numberBytes(4, {20 + 28}) + charMapOf(0xF041) + charMapOf(character);

    const bool isColor = bitDepth == kColorDepth;
    std::string strikes;
    std::string indexes;
    const std::string version = numberBytes(2, {isColor ? 3 : 2, 0});
    std::string pictures = version;
    // The indexes follow an 8-byte header and a record of 48 bytes for each size: with five sizes
    // they start at 8 + 240 = 248.
    const size_t indexesStart = 8 + 48 * heights.size();
    for (int height : heights) {
        // A height of 120 gives a descender of 30, a square of 60 and an advance of 120.
        const int descender = height / 4;
        const int side = height / 2;
        const int advance = height;
        std::string lineMetrics = numberBytes(1, {height - descender, -descender, advance});
        lineMetrics.resize(12);
        // One record for a size: the place of its index, the 24 bytes the index takes, line
        // metrics for both directions, glyph 1 as first and last, and the size in pixels.
        strikes += numberBytes(4, {int64_t(indexesStart + indexes.size()), 24, 1, 0}) + lineMetrics + lineMetrics +
                   numberBytes(2, {1, 1}) + numberBytes(1, {height, height, bitDepth, 1});

        // The top of the square is as high above the baseline as the square is tall, so it stands
        // on the baseline.
        std::string picture = numberBytes(1, {side, side, 0, side, advance});
        picture.append(size_t(side * side * bitDepth / 8), '\xFF');
        // Must come before the picture is appended, because the length so far is the place where
        // this picture will start.
        indexes += numberBytes(2, {1, 1}) + numberBytes(4, {8}) + numberBytes(2, {1, 1}) +
                   numberBytes(4, {int64_t(pictures.size()), 0, int64_t(picture.size())});
        pictures += picture;
    }

    SfntTables tables = basicTables();
    tables["cmap"] = charMap;
    tables["name"] = numberBytes(2, {0, 1, 18, 3, 1, 0x409, 1, 8, 0}) + numberBytes(2, {'T', 'i', 'n', 'y'});
    tables[isColor ? "CBDT" : "EBDT"] = pictures;
    tables[isColor ? "CBLC" : "EBLC"] = version + numberBytes(4, {int64_t(heights.size())}) + strikes + indexes;
    const std::string font = sfntFile(tables);
    return FontBytesRef(new std::vector<uint8_t>(font.begin(), font.end()));
}

} // namespace

TEST(FreeTypeFaceStrikes, TakesTheNearestOfFixedSizes)
{
    FakeFontManager manager;
    const FontBytesRef bytes = pictureFont({8, 10, 12, 14, 16}, kGrayDepth);
    struct Case {
        int size;
        int height;
    };
    // 11 is as near to 10 as to 12 and gets the smaller one. 40 is far above the largest size and
    // still gets 16, so gray pictures are not enlarged.
    for (Case c : {Case{7, 8}, {11, 10}, {12, 12}, {13, 12}, {40, 16}}) {
        auto font = manager.newFont();
        ASSERT_TRUE(font->loadFaceFromMemory(bytes, "pictures.ttf", {.size = c.size}));
        // The font reports the size that was asked for, but the height of the pictures it found.
        EXPECT_EQ(font->fontSize(), c.size);
        EXPECT_EQ(font->fontHeight(), c.height);
        const GlyphBitmap* glyph = font->renderGlyph('A', 0, 0);
        ASSERT_TRUE(glyph);
        EXPECT_EQ(glyph->rows, c.height / 2);
    }
    // With neither outlines nor pictures there is no size to choose, so loading fails.
    EXPECT_FALSE(manager.newFont()->loadFaceFromMemory(pictureFont({}, kGrayDepth), "pictures.ttf", {.size = 10}));
}

TEST(FreeTypeFaceStrikes, ShrinksColourPictures)
{
    FakeFontManager manager;
    auto font = manager.newFont();
    ASSERT_TRUE(font->loadFaceFromMemory(pictureFont({120}, kColorDepth), "pictures.ttf", {.size = 30}));
    EXPECT_EQ(font->fontHeight(), 30);
    // A quarter of everything: the line of 120 becomes 30, the square of 60 becomes 15, and the
    // baseline at 90 would be 22.5 and is cut to 22.
    EXPECT_EQ(font->fontBaseline(), 22);

    GlyphMetrics metrics;
    ASSERT_TRUE(font->glyphMetrics('A', metrics, 0, 0));
    EXPECT_EQ(metrics.width, 15);
    EXPECT_EQ(metrics.originY, 15);
    EXPECT_EQ(metrics.advance, 30);

    const GlyphBitmap* glyph = font->renderGlyph('A', 0, 0);
    ASSERT_TRUE(glyph);
    EXPECT_EQ(glyph->kind, GlyphBitmapKind::Bgra);
    EXPECT_EQ(glyph->width, 15);
    EXPECT_EQ(glyph->rows, 15);
    // Four bytes for each of the 15 pixels, without padding.
    EXPECT_EQ(glyph->pitch, 60);
    EXPECT_EQ(glyph->originY, 15);
    EXPECT_EQ(glyph->advance, 30);
    // The last byte is the opacity of the last pixel. It may lose 1 to rounding when the picture
    // is shrunk.
    EXPECT_GE(glyph->bytes()[glyph->byteCount - 1], 0xFE);
}

TEST(FreeTypeFaceStrikes, FindsSymbolsInTheirOwnCharacterMap)
{
    FakeFontManager manager;
    auto font = manager.newFont();
    ASSERT_TRUE(font->loadFaceFromMemory(pictureFont({16}, kGrayDepth), "pictures.ttf", {.size = 16}));
    EXPECT_TRUE(font->renderGlyph(0xF041, 0, 0));
    EXPECT_FALSE(font->renderGlyph(0xF042, 0, 0));
    EXPECT_TRUE(font->renderGlyph('A', 0, 0)); // the other map is in force again
}

TEST(FreeTypeFaceStrikes, PassesTheSlantOnToTheNextFallbackFace)
{
    const TemporaryDirectory folder;
    const FontBytesRef bytes = pictureFont({120}, kColorDepth, ' '); // a font without a blank is refused
    writeFile(folder.file("pictures.ttf"), std::string(bytes->begin(), bytes->end()));
    LVFreeTypeFontManager manager;
    ASSERT_TRUE(manager.addFontFileCached(folder.file("pictures.ttf").c_str()));
    ASSERT_TRUE(manager.addFontFileCached(systemFont("DejaVuSans.ttf")));
    ASSERT_TRUE(manager.setFallbackFaceList("Tiny;DejaVu Sans"));

    // Upright is asked for again after italic, so a slant left over from the round before would
    // show.
    for (const bool italic : {false, true, false}) {
        // "Tiny" is first in the list, so with no face passed over yet it is the one returned, and
        // its own fallback is the Sans. The Sans has to take on the slant that was asked of the
        // face before it.
        const FontRef pictures = manager.fallbackFontForStyle(0, 20, 400, italic);
        EXPECT_EQ(pictures->getFallbackFont(0)->fontItalic() != 0, italic);
    }
}
