/*
 * Exercises per-font glyph caches that share the budget of one global cache. Putting or finding a
 * glyph makes it recent, and a put that exceeds the budget drops the oldest glyphs, whichever font
 * they belong to.
 */
#include "graphics/fonts/glyph_cache.h"

#include <gtest/gtest.h>

namespace {

GlyphBitmap* glyphOfCost(Char32 code, uint32_t cost)
{
    // The cost must be at least kRecordCost, or the unsigned subtraction wraps to a huge size.
    return GlyphBitmap::create(code, cost - GlyphBitmap::kRecordCost);
}

} // namespace

TEST(GlyphCache, DropsTheGlyphsOfAllFontsThatWereNotUsedForTheLongestTime)
{
    GlobalGlyphCache global(1000);
    FaceGlyphCache serif(global);
    FaceGlyphCache mono(global);
    serif.put(glyphOfCost('a', 400));
    mono.put(glyphOfCost('a', 400));
    EXPECT_TRUE(serif.find('a'));

    // The total would be 1200 of 1000. The find above made serif's 'a' newer than mono's, so mono
    // loses its glyph and 800 remain.
    serif.put(glyphOfCost('b', 400));
    EXPECT_FALSE(mono.find('a'));
    EXPECT_TRUE(serif.find('a'));
    EXPECT_TRUE(serif.find('b'));
    EXPECT_EQ(global.size(), 800u);

    // One that is larger than the whole budget is kept alone.
    mono.put(glyphOfCost('c', 1200));
    EXPECT_TRUE(mono.find('c'));
    EXPECT_FALSE(serif.find('b'));
    EXPECT_EQ(global.size(), 1200u);
}

TEST(GlyphCache, ReplacesAGlyphWithTheSameCode)
{
    GlobalGlyphCache global(1000);
    FaceGlyphCache glyphs(global);
    glyphs.put(glyphOfCost('a', 100));
    glyphs.put(glyphOfCost('a', 300));
    EXPECT_EQ(global.size(), 300u);
    EXPECT_EQ(glyphs.find('a')->cost(), 300u);
}

TEST(GlyphCache, EmptiesOneFontOrAll)
{
    GlobalGlyphCache global(1 << 20);
    FaceGlyphCache serif(global);
    FaceGlyphCache mono(global);
    // Both fonts together cost 100,000, far below the budget, so only clear() can remove a glyph
    // here.
    for (Char32 code = 0; code < 1000; ++code) {
        serif.put(glyphOfCost(code, 50));
        mono.put(glyphOfCost(code, 50));
    }
    mono.clear();
    EXPECT_EQ(global.size(), 50'000u);
    EXPECT_FALSE(mono.find(7));
    for (Char32 code = 0; code < 1000; ++code)
        ASSERT_TRUE(serif.find(code)) << unsigned(code);

    global.clear();
    EXPECT_EQ(global.size(), 0u);
    EXPECT_FALSE(serif.find(7));
}
