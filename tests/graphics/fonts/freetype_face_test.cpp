/*
 * Checks one font face from loading to unloading: which glyph stands for a character, how it is
 * rendered and kept, how weight and slant are made, and which measures formulas get. A character
 * is looked for in the face itself, then in the fallback fonts that FakeFontManager was given,
 * then among look-alikes, and last comes the default character. To see where the search ended, the
 * tests mostly compare metrics or ink with another character or font instead of fixed numbers.
 * Rendered glyphs and the fallback font are kept in the face, so several tests depend on when
 * these are dropped.
 */
#include "graphics/fonts/freetype_face.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <memory>
#include <numeric>

#include "graphics/fonts/gamma.h"
#include "support/data_files.h"
#include "support/fake_font_manager.h"
#include "support/recording_log.h"
#include "support/sfnt_file.h"

namespace {

const String8 kSans = systemFont("DejaVuSans.ttf");
const String8 kSerif = systemFont("DejaVuSerif.ttf");
const String8 kMono = systemFont("DejaVuSansMono.ttf");

constexpr Char32 kHebrewAlef = 0x5D0;  // only Sans has it
constexpr Char32 kChineseOne = 0x4E00; // none has it

// All coverage of a gray glyph.
int inkOf(const GlyphBitmap* glyph)
{
    // The sum is an int, so it doesn't wrap at 256 as the bytes would. No glyph counts as no ink.
    return glyph ? std::accumulate(glyph->bytes(), glyph->bytes() + glyph->byteCount, 0) : 0;
}

// A missing glyph fails the test, but the test goes on with the metrics as they are.
GlyphMetrics metricsOf(LVFont& font, Char32 code, Char32 defaultChar = 0)
{
    GlyphMetrics metrics;
    EXPECT_TRUE(font.glyphMetrics(code, metrics, defaultChar)) << std::hex << unsigned(code);
    return metrics;
}

// The tests wrap this in EXPECT_TRUE, as the code of EXPECT_EQ would not find an operator in an
// unnamed namespace.
bool operator==(const GlyphMetrics& a, const GlyphMetrics& b)
{
    return a.width == b.width && a.height == b.height && a.originX == b.originX && a.originY == b.originY &&
           a.advance == b.advance && a.rightBearing == b.rightBearing;
}

} // namespace

TEST(FreeTypeFace, LoadsAFaceAtASize)
{
    FakeFontManager manager;
    auto font = manager.openFont(kSerif, {.size = 30, .slanted = true});
    EXPECT_STREQ(font->typefaceName().data(), "DejaVu Serif");
    EXPECT_EQ(font->fontSize(), 30);
    EXPECT_EQ(font->fontHeight(), 35);
    EXPECT_EQ(font->fontBaseline(), 27);
    EXPECT_EQ(font->fontWeight(), 400);
    // 2 tells a slant made from an upright file; the file itself is not italic.
    EXPECT_EQ(font->fontItalic(), 2);

    EXPECT_FALSE(manager.newFont()->loadFace("/nowhere.ttf", {.size = 30}));
    // A file that exists and can be read but is no font.
    EXPECT_FALSE(manager.newFont()->loadFace("/etc/passwd", {.size = 30}));
    auto empty = manager.newFont();
    // After a failed load the object remains usable and answers that it has no glyphs.
    EXPECT_FALSE(empty->loadFace("", {.size = 30}));
    GlyphMetrics metrics;
    EXPECT_FALSE(empty->glyphMetrics('a', metrics, '?', 0));
}

TEST(FreeTypeFace, ShowsMissingCharactersAsOthersThatLookAlike)
{
    FakeFontManager manager;
    auto font = manager.openFont(kMono, 20);
    struct Case {
        Char32 code;
        Char32 shownAs;
    };
    // The default character is offered in each case but used only in the last, so the look-alikes
    // must be tried before it.
    const Case cases[] = {{'\t', ' '},    {0x2028, ' '},    {0x2981, '*'},
                          {0x1F5F2, '+'}, {0x200B, 0xFEFF}, {kChineseOne, '?'}};
    for (const Case& c : cases)
        EXPECT_TRUE(metricsOf(*font, c.code, '?') == metricsOf(*font, c.shownAs)) << std::hex << unsigned(c.code);

    GlyphMetrics metrics;
    // A default of 0 means that there is none, so the character is reported as missing.
    EXPECT_FALSE(font->glyphMetrics(kChineseOne, metrics, 0, 0));
    EXPECT_FALSE(font->glyphMetrics(0x2060, metrics, '?', 0)); // invisible: better none than a default character
    EXPECT_FALSE(font->renderGlyph(0x2060, '?', 0));
    EXPECT_FALSE(font->renderGlyph(0xE0100, '?', 0));
    EXPECT_EQ(font->charWidth(0x2E3A, '?'), 2 * font->charWidth(0x2014, 0)); // a double dash
}

// The look-alikes above are a last resort, behind the fallback fonts. Hyphens are one sign under several names.
TEST(FreeTypeFace, DrawsAHyphenInItsOwnTypeface)
{
    FakeFontManager manager({kSans}); // has the hyphens as well
    const String8 folder((fontsFolder() + "/").c_str());
    const struct {
        const char* file;
        Char32 missingHyphen;
    } cases[] = {{"PTF55F.ttf", 0x2010}, {"LiberationSerif-Regular.ttf", 0x2011}};
    for (const auto& c : cases) {
        auto font = manager.openFont(folder + c.file, 20);
        // The fallback font has the missing hyphen, so this would fail if it were asked before the
        // face's own "-".
        EXPECT_TRUE(metricsOf(*font, c.missingHyphen) == metricsOf(*font, '-')) << c.file;
        // Shows that the comparison can fail: not every dash in these fonts has the metrics of a
        // hyphen.
        EXPECT_FALSE(metricsOf(*font, 0x2014) == metricsOf(*font, '-'));
    }
}

// Text faces have a few of the letters of formulas, and then all of a formula comes from the next face.
TEST(FreeTypeFace, ShowsLettersOfFormulasPlainWhereNoFontHasThem)
{
    const String8 formulas("/usr/share/texmf/fonts/opentype/public/tex-gyre-math/texgyretermes-math.otf");
    FakeFontManager without;
    FakeFontManager with({formulas});
    const auto serif = without.openFont(kSerif, 20);
    // The same face as above, but its manager has the formula font to fall back on, which must win
    // over the plain letter.
    const auto serifBeforeFormulas = with.openFont(kSerif, 20);
    const auto formulaFont = without.openFont(formulas, 20);
    // The italic h is out of line with the others because Unicode left its place in that alphabet
    // empty and uses the older sign for the Planck constant.
    const std::pair<Char32, Char32> cases[] = {{0x1D465, 'x'}, {0x1D400, 'A'},  {0x1D537, 'z'},
                                               {0x210E, 'h'},  {0x1D6FC, U'α'}, {0x1D7DA, '2'}};
    for (const auto& [letter, plain] : cases) {
        EXPECT_TRUE(metricsOf(*serif, letter, '?') == metricsOf(*serif, plain)) << std::hex << unsigned(letter);
        EXPECT_TRUE(metricsOf(*serifBeforeFormulas, letter, '?') == metricsOf(*formulaFont, letter));
    }
}

TEST(FreeTypeFace, LooksForAFallbackWithoutSerifsWhenItHasNone)
{
    FakeFontManager manager({kSerif, kSans});
    // The mask has one bit for the font's place in the list. The Mono passes over the Serif and
    // gets the second font; the bold Serif gets the first.
    EXPECT_EQ(manager.openFont(kMono, 20)->getFallbackFont(0)->fallbackPassMask(), 0b10u);
    EXPECT_EQ(manager.openFont(systemFont("DejaVuSerif-Bold.ttf"), 20)->getFallbackFont(0)->fallbackPassMask(), 0b01u);
}

TEST(FreeTypeFace, AsksTheFallbackFontsInTurn)
{
    FakeFontManager manager({kSerif, kMono, kSans});
    auto sans = manager.openFont(kSans, 20);
    const GlyphMetrics alef = metricsOf(*sans, kHebrewAlef);

    auto outside = manager.openFont(systemFont("DejaVuSerif-Bold.ttf"), 20);
    auto inside = manager.openFont(kMono, 20); // in the list's middle: asks the last, then the first
    // Tells the face that it is itself the second font of the list, so the search won't come back
    // to it.
    inside->applyFallbackPassMask(0b010);
    for (LVFont* font : {static_cast<LVFont*>(outside.get()), static_cast<LVFont*>(inside.get())}) {
        EXPECT_TRUE(metricsOf(*font, kHebrewAlef, '?') == alef);
        EXPECT_EQ(inkOf(font->renderGlyph(kHebrewAlef, '?')), inkOf(sans->renderGlyph(kHebrewAlef, 0, 0)));
        // Starts at 1 so that the 0 expected below must have been written by the call.
        int value = 1;
        EXPECT_TRUE(font->lookupGlyph(0, kHebrewAlef, value));
        EXPECT_EQ(value, 0);
        EXPECT_FALSE(font->lookupGlyph(1, kHebrewAlef, value));
        EXPECT_FALSE(font->lookupGlyph(0, kChineseOne, value));
    }
    EXPECT_TRUE(metricsOf(*outside, kChineseOne, '?') == metricsOf(*outside, '?'));

    // The fallback font was found above and is kept, so the same question must not reach the
    // manager again. Attaching an empty reference drops it, and the manager is asked once more.
    const int requests = manager.fallbackRequests;
    metricsOf(*outside, kHebrewAlef);
    EXPECT_EQ(manager.fallbackRequests, requests);
    outside->attachFallbackFont({});
    metricsOf(*outside, kHebrewAlef);
    EXPECT_GT(manager.fallbackRequests, requests);

    // The mask names the fonts already passed over. With the first, the third and the face itself
    // out, none is left.
    EXPECT_FALSE(inside->getFallbackFont(0b101));
    EXPECT_EQ(outside->getFallbackFont(0b001)->fallbackPassMask(), 0b010u);
    RecordingLog log;
    // A mask must not contain the face's own bit, 0b010 here, as the search would then have come
    // back to it. It gets no font and an error in the log.
    EXPECT_FALSE(inside->getFallbackFont(0b110));
    EXPECT_TRUE(log.has("ERROR getFallbackFont(): invalid fallback pass mask: fallbackPassMask=0x0006, "
                        "_fallback_mask=0x0002"));
}

TEST(FreeTypeFace, RendersEachGlyphOnce)
{
    FakeFontManager manager;
    auto font = manager.openFont(kSans, 20);
    const GlyphBitmap* glyph = font->renderGlyph('H', 0, 0);
    ASSERT_TRUE(glyph);
    EXPECT_EQ(glyph->kind, GlyphBitmapKind::Gray);
    EXPECT_EQ(glyph->originY, glyph->rows); // stands on the baseline
    EXPECT_EQ(glyph->advance, metricsOf(*font, 'H').advance);
    // The very same pointer: the second call must return the kept glyph, not render another.
    EXPECT_EQ(font->renderGlyph('H', 0, 0), glyph);

    const GlyphBitmap* space = font->renderGlyph(' ', 0, 0);
    // A blank has a glyph without bytes. It must not be null, as that would mean missing, and its
    // advance is still needed.
    ASSERT_TRUE(space);
    EXPECT_EQ(space->byteCount, 0u);
    EXPECT_GT(space->advance, 0);
}

TEST(FreeTypeFace, KeepsAllBytesOfTheGlyphInEveryMode)
{
    struct Case {
        AntialiasMode antialiasMode;
        GlyphBitmapKind kind;
        // With vertical subpixels one row of pixels takes three rows of the bitmap, so 15 rows
        // mean 45 times the pitch. In Mono several pixels share a byte, hence the 0 below, which
        // leaves the pitch unchecked.
        int bytesAPixelRow; // in bitmap rows
        int bytesAPixel;
    };
    const Case cases[] = {
        {AntialiasNone, GlyphBitmapKind::Mono, 1, 0},     {AntialiasAll, GlyphBitmapKind::Gray, 1, 1},
        {AntialiasLcdRgb, GlyphBitmapKind::Rgb, 1, 3},    {AntialiasLcdVerticalRgb, GlyphBitmapKind::RgbRows, 3, 1},
        {AntialiasMode(99), GlyphBitmapKind::Gray, 1, 1},
    };
    FakeFontManager manager;
    auto font = manager.openFont(kSans, 20);
    for (const Case& c : cases) {
        // Has to drop the glyphs rendered so far, or the "H" of the mode before would be returned.
        font->applyAntialiasMode(c.antialiasMode);
        const GlyphBitmap* glyph = font->renderGlyph('H', 0, 0);
        ASSERT_TRUE(glyph) << c.antialiasMode;
        EXPECT_EQ(glyph->kind, c.kind);
        EXPECT_EQ(glyph->byteCount, uint32_t(glyph->rows * c.bytesAPixelRow * glyph->pitch)) << c.antialiasMode;
        EXPECT_GE(glyph->pitch, glyph->width * c.bytesAPixel);
        EXPECT_NEAR(glyph->rows, 15, 2);
        EXPECT_NEAR(glyph->width, 12, 3);
    }

    // Wins over the antialiasing mode, which would give gray here.
    font->applyBitmapMode(true);
    EXPECT_EQ(font->renderGlyph('H', 0, 0)->kind, GlyphBitmapKind::Mono);
}

TEST(FreeTypeFace, GammaDarkensTheGrays)
{
    FakeFontManager manager;
    auto font = manager.openFont(kSans, 20);
    const int neutral = inkOf(font->renderGlyph('S', 0, 0));
    // Gamma is applied when a glyph is rendered, so without this the kept neutral glyph would come
    // back.
    font->clearCaches();
    setCurrentGammaIndex(31);
    const int dark = inkOf(font->renderGlyph('S', 0, 0));
    // The index is shared by the whole program and has to be put back for the other tests.
    setCurrentGammaIndex(kNeutralGammaIndex);
    EXPECT_GT(dark, neutral);
}

TEST(FreeTypeFace, MakesOtherWeightsAndASlant)
{
    FakeFontManager manager;
    auto font = manager.openFont(kSans, 30);
    const int regular = inkOf(font->renderGlyph('l', 0, 0));
    font->setSyntheticWeight(700);
    EXPECT_EQ(font->fontWeight(), 700);
    EXPECT_GT(inkOf(font->renderGlyph('l', 0, 0)), regular * 5 / 4);
    font->setSyntheticWeight(200);
    EXPECT_LT(inkOf(font->renderGlyph('l', 0, 0)), regular);
    font->setSyntheticWeight(400);
    EXPECT_EQ(font->fontWeight(), 400);
    // Exactly the ink of the start: a weight is made from the file's outline and not from the
    // result of the weight before.
    EXPECT_EQ(inkOf(font->renderGlyph('l', 0, 0)), regular);

    auto slanted = manager.openFont(kSans, {.size = 30, .slanted = true});
    const GlyphMetrics upright = metricsOf(*font, 'l');
    const GlyphMetrics leaning = metricsOf(*slanted, 'l');
    // A slant makes the picture wider but leaves the advance alone, so lines keep their length.
    EXPECT_EQ(leaning.advance, upright.advance);
    EXPECT_EQ(leaning.width, upright.width + 5);
    // Metrics and rendering must agree on the slanted width.
    EXPECT_EQ(slanted->renderGlyph('l', 0, 0)->width, leaning.width);
}

TEST(FreeTypeFace, KeepsTheBytesOfAFaceInMemory)
{
    std::ifstream file(kSans.data(), std::ios::binary);
    FontBytesRef bytes(new std::vector<uint8_t>(std::istreambuf_iterator<char>(file), {}));
    FakeFontManager manager;
    auto font = manager.newFont();
    ASSERT_TRUE(font->loadFaceFromMemory(bytes, "fonts/a.ttf", {.size = 20}));
    // Gives up the test's share of the bytes. FreeType reads them again for each new glyph, so the
    // font must hold a share of its own.
    bytes.clear();
    EXPECT_TRUE(font->renderGlyph('a', 0, 0));
    EXPECT_FALSE(manager.newFont()->loadFaceFromMemory({}, "fonts/b.ttf", {.size = 20}));
}

TEST(FreeTypeFace, OutlivesItsManagerOnceUnloaded)
{
    auto manager = std::make_unique<FakeFontManager>(std::vector{kSans});
    auto font = manager->openFont(kSerif, 20);
    // Makes the face keep a glyph and a fallback font, so that unload() has something to let go
    // of.
    EXPECT_TRUE(font->renderGlyph(kHebrewAlef, 0, 0));
    EXPECT_TRUE(font->renderGlyph('a', 0, 0));
    // Must come before the manager goes, while what the face got from it still exists.
    font->unload();
    manager.reset();

    EXPECT_TRUE(font->hasNoFace());
    GlyphMetrics metrics;
    EXPECT_FALSE(font->glyphMetrics('a', metrics, '?', 0));
    EXPECT_FALSE(font->renderGlyph('a', '?', 0));
    EXPECT_FALSE(font->getFallbackFont(0));
    EXPECT_FALSE(font->kerningActive());
    EXPECT_EQ(font->fontMetricByIndex(MathXHeight, false), 0);
    // These calls have no result to check. The test passes if they return although there is no
    // face.
    font->setSyntheticWeight(700);
    font->applyBitmapMode(true);
    font->attachFallbackFont({});
}

TEST(FreeTypeFace, TellsTheConstantsOfMathematics)
{
    FakeFontManager manager;
    manager.setModes(12, 1); // these glyphs are measured without the font's modes
    auto font = manager.openFont(kSerif, 36);
    // With true the measure is in whole pixels like the metrics, with false in 64ths of a pixel.
    EXPECT_EQ(font->fontMetricByIndex(MathXHeight, true), metricsOf(*font, 'x').originY);
    EXPECT_EQ(font->fontMetricByIndex(MathDigitWidth, true), metricsOf(*font, '0').advance);
    const int xHeight = font->fontMetricByIndex(MathXHeight, false);
    EXPECT_EQ(font->fontMetricByIndex(MathSubscriptTopMax, false), 4 * xHeight / 5);

    struct Case {
        int index;
        int value;
        int inWholePixels;
    };
    // Whole pixels are rounded to the nearest: 71 / 64 is 1.1 and gives 1, 50 / 64 is 0.8 and
    // gives 1, and 3248 / 64 is 50.75 and gives 51. Negative measures work alike, -1280 being -20.
    // The indexes -1, 4 and 53 have no measure and give 0.
    const Case cases[] = {{-1, 0, 0},    {4, 0, 0},        {21, 71, 1}, {22, 50, 1}, {23, 3248, 51},
                          {50, 640, 10}, {51, -1280, -20}, {52, 60, 1}, {53, 0, 0}};
    for (const Case& c : cases) {
        EXPECT_EQ(font->fontMetricByIndex(c.index, false), c.value) << c.index;
        EXPECT_EQ(font->fontMetricByIndex(c.index, true), c.inWholePixels) << c.index;
    }
}
