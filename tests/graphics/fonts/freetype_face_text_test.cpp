/*
 * Checks how a FreeType face measures and draws text, often by comparing two ways to the same
 * result, so that no stored pictures are needed. The measuring helpers go through measureChars,
 * while Page draws at a fixed point and then reads its own pixels back as a box of ink or as the
 * rows of a line. Drawing returns how far the pen moved, which has to agree with the measured
 * width. Each test makes its manager before its fonts, so the fonts are released first.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "graphics/ink_measurement_draw_buf.h"
#include "support/fake_font_manager.h"
#include "support/gray_pictures.h"

namespace {

using FaceRef = FakeFontManager::FaceRef;

const String8 kSans = systemFont("DejaVuSans.ttf");
const String8 kSerif = systemFont("DejaVuSerif.ttf");
const String8 kMono = systemFont("DejaVuSansMono.ttf");
const String8 kPtSerif = "/usr/share/fonts/truetype/paratype/PTF55F.ttf";

constexpr Char32 kHebrewAlef = 0x5D0;  // only Sans has it
constexpr Char32 kChineseOne = 0x4E00; // none has it

struct Measured {
    int fitCount;
    std::vector<uint16_t> ends;
    std::vector<uint8_t> flags;
};

// Both arrays start with filler values, 0xABCD and 0xAB, so an element that measureChars leaves
// unwritten shows up in a comparison instead of passing as 0.
Measured measure(LVFont& font, std::u32string_view text, int maxWidth = 32767, const TextMeasuring& options = {})
{
    Measured result{0, std::vector<uint16_t>(text.size(), 0xABCD), std::vector<uint8_t>(text.size(), 0xAB)};
    result.fitCount = font.measureChars(text.data(), int(text.size()), result.ends.data(), result.flags.data(),
                                        maxWidth, '?', options);
    return result;
}

// The last end is the width of the whole text, provided that all of it fits in 32767 pixels. The
// text must not be empty, as back() on an empty vector is undefined.
int widthOf(LVFont& font, std::u32string_view text, const TextMeasuring& options = {})
{
    return measure(font, text, 32767, options).ends.back();
}

// Has all glyphs rendered, and measures those.
class InkOfRendered : public LVInkMeasurementDrawBuf {
public:
    InkOfRendered() : LVInkMeasurementDrawBuf(false, false) {}
    bool onlyMeasures() const override { return false; }
};

// A white page with the text at 20, 10.
class Page : public LVGrayDrawBuf {
public:
    Page() : LVGrayDrawBuf(400, 60, 8)
    {
        clearTo(whiteColor());
        setBackground(whiteColor());
        setForeground(blackColor());
    }

    int draw(LVFont& font, std::u32string_view text, const TextDrawing& options = {})
    {
        return font.drawText(*this, 20, 10, text.data(), int(text.size()), '?', options);
    }

    // What isn't white.
    Rect ink() const
    {
        // Starts inside out, so the first dark pixel sets all four sides. Right and bottom lie one
        // past the ink: a single dark pixel at 20, 10 gives 20, 10, 21, 11. A blank page keeps
        // left at 400 and right at 0.
        Rect box{bufferWidth(), bufferHeight(), 0, 0};
        for (int y = 0; y < bufferHeight(); ++y) {
            for (int x = 0; x < bufferWidth(); ++x) {
                if (pixelAt(x, y) != 0xFF)
                    box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + 1), y + 1};
            }
        }
        return box;
    }

    // The rows that are black from x to the pen.
    std::vector<int> linesBetween(int left, int right) const
    {
        std::vector<int> rows;
        for (int y = 0; y < bufferHeight(); ++y) {
            int x = left;
            while (x < right && pixelAt(x, y) == 0)
                ++x;
            // The black run must have exactly this length: the pixels just before left and at
            // right may not be black, so a line that is too long is rejected too. As the pixel at
            // right is read, right must lie inside the page.
            if (x == right && (left == 0 || pixelAt(left - 1, y) != 0) && pixelAt(right, y) != 0)
                rows.push_back(y);
        }
        return rows;
    }
};

std::string pictureOfText(LVFont& font, std::u32string_view text, const TextDrawing& options = {})
{
    Page page;
    page.draw(font, text, options);
    return pictureOf(page);
}

// A second font on the face's file, which counts how often it is asked for metrics.
class CountingFace : public LVFreeTypeFace {
public:
    using LVFreeTypeFace::LVFreeTypeFace;
    bool glyphMetrics(Char32 code, GlyphMetrics& metrics, Char32 defaultChar, uint32_t passMask) override
    {
        ++requests;
        return LVFreeTypeFace::glyphMetrics(code, metrics, defaultChar, passMask);
    }
    int requests = 0;
};

} // namespace

// -- small capitals ---------------------------------------------------------------------------------------------------

TEST(FreeTypeFaceText, DrawsSmallCapitals)
{
    // Small capitals are capitals at four fifths of the font's size, 16 pixels for a font of 20,
    // so a plain font at 16 gives the expected widths.
    FakeFontManager manager;
    const FaceRef plain = manager.openFont(kSerif, 20);
    const FaceRef smaller = manager.openFont(kSerif, 16);
    const FaceRef small = manager.openFont(kSerif, 20);
    small->applyExtraOption(kFeatureSmallCaps);
    const FaceRef allSmall = manager.openFont(kSerif, 20);
    allSmall->applyExtraOption(kFeatureAllSmallCaps);

    EXPECT_EQ(widthOf(*small, U"he"), widthOf(*smaller, U"HE"));
    EXPECT_EQ(widthOf(*small, U"ß\uFB01"), widthOf(*small, U"ssfi"));
    EXPECT_EQ(widthOf(*small, U"HE 1."), widthOf(*plain, U"HE 1."));
    EXPECT_EQ(widthOf(*allSmall, U"He"), widthOf(*smaller, U"HE"));

    const auto inkOf = [](LVFont& font, std::u32string_view text) {
        Page page;
        page.draw(font, text);
        return page.ink();
    };
    const Rect capital = inkOf(*plain, U"H");
    const Rect smallCapital = inkOf(*small, U"h");
    // Small and large capitals share a baseline, so the bottoms agree and only the top is lower.
    EXPECT_EQ(smallCapital.bottom, capital.bottom);
    EXPECT_EQ(smallCapital.bottom - smallCapital.top, inkOf(*smaller, U"H").bottom - inkOf(*smaller, U"H").top);
    EXPECT_EQ(inkOf(*small, U"H").top, capital.top);
}

TEST(FreeTypeFaceText, DrawsTheSmallCapitalsOfTheFallbackFace)
{
    // Sans is the only fallback here. The ω has to come out as wide as the Ω of Sans at 16, so
    // both the change to a capital and the smaller size must reach the fallback face.
    FakeFontManager manager({systemFont("DejaVuSans.ttf")});
    const FaceRef small = manager.openFont(kPtSerif, 20);
    small->applyExtraOption(kFeatureSmallCaps);
    const FaceRef smaller = manager.openFont(systemFont("DejaVuSans.ttf"), 16);
    EXPECT_EQ(widthOf(*small, U"ω"), widthOf(*smaller, U"Ω"));
}

// -- marks on letters -------------------------------------------------------------------------------------------------

TEST(FreeTypeFaceText, SetsMarksByTheirLetter)
{
    FakeFontManager manager;
    const FaceRef font = manager.openFont(kPtSerif, 34);
    const auto inkOf = [&](std::u32string_view text) {
        Page page;
        page.draw(*font, text);
        return page.ink();
    };
    // Left plus right is twice the middle of the ink, so a difference of 6 lets the accent shift
    // it by 3 pixels. The accent has to add 5 to 13 rows at the top, which catches one that lies
    // on the letter as well as one that floats too high.
    for (const Char32 letter : {U'О', U'И', U'l', U'ю', U'a'}) {
        const Rect alone = inkOf({&letter, 1});
        const Rect accented = inkOf(std::u32string{letter, 0x301});
        EXPECT_EQ(accented.bottom, alone.bottom);
        EXPECT_GT(alone.top - accented.top, 4) << unsigned(letter);
        EXPECT_LT(alone.top - accented.top, 14) << unsigned(letter);
        EXPECT_NEAR(accented.left + accented.right, alone.left + alone.right, 6);
    }
    EXPECT_EQ(inkOf(U"i\u0301").top, inkOf(U"ı\u0301").top); // without its dot
}

// -- measuring --------------------------------------------------------------------------------------------------------

TEST(FreeTypeFaceText, TellsWhereLinesMayEnd)
{
    FakeFontManager manager;
    const FaceRef font = manager.openFont(kSans, 20);
    struct Case {
        std::u32string_view text;
        int flags;
    };
    // Every character of a text is checked against the same flags. A no-break space is a space but
    // no place to wrap, a zero width space is a place to wrap but not flagged as a space, and the
    // soft hyphen gets no flag at all.
    const Case cases[] = {
        {U"\n\r ", CHARFLAG_SPACE | CHARFLAG_WRAP_AFTER},
        {U"\u00A0", CHARFLAG_SPACE},
        {U"\u2000\u2009", CHARFLAG_WRAP_AFTER},
        {U"-/\u058A\u2010\u2012\u2013\u2014", CHARFLAG_DASH_WRAP_AFTER},
        {U"a\t0.\u2007\u2011\u2015\u00AD", 0},
        {U"\u200B", CHARFLAG_WRAP_AFTER | CHARFLAG_ZERO_WIDTH},
        {U"\u0301", CHARFLAG_ZERO_WIDTH},
    };
    for (const Case& c : cases) {
        const Measured measured = measure(*font, c.text);
        for (size_t i = 0; i < c.text.size(); ++i)
            EXPECT_EQ(measured.flags[i], c.flags) << std::hex << unsigned(c.text[i]);
    }
}

TEST(FreeTypeFaceText, StopsAtTheCharacterThatDoesNotFit)
{
    FakeFontManager manager;
    const FaceRef font = manager.openFont(kMono, 20); // 12 pixels a character
    const std::u32string_view text = U"ab c d";
    // At 36 three characters fit exactly, and at 47 the fourth lacks one pixel. The end of the
    // character that doesn't fit is still stored, 48, and repeated for the rest, whereas the flags
    // are filled in for the whole text.
    for (const int maxWidth : {36, 47}) {
        const Measured measured = measure(*font, text, maxWidth);
        EXPECT_EQ(measured.fitCount, 3);
        EXPECT_EQ(measured.ends, (std::vector<uint16_t>{12, 24, 36, 48, 48, 48}));
        EXPECT_EQ(measured.flags, (std::vector<uint8_t>{0, 0, 3, 0, 3, 0}));
    }
    EXPECT_EQ(measure(*font, text, 11).fitCount, 0);

    // Positions are 16 bits wide, and wide enough for all that fits.
    const std::u32string longText(6000, U'a');
    const Measured measured = measure(*font, longText, 0xFFFF);
    // 6000 characters would need 72000 pixels, more than 16 bits hold. 65534 / 12 gives 5461
    // characters, the last ending at 65532. If later positions wrapped around, the ends would not
    // be sorted.
    EXPECT_EQ(measured.fitCount, 65534 / 12);
    EXPECT_TRUE(std::is_sorted(measured.ends.begin(), measured.ends.end()));
}

TEST(FreeTypeFaceText, GivesNoRoomToWhatIsNotDrawn)
{
    FakeFontManager manager;
    const FaceRef font = manager.openFont(kMono, 20);
    EXPECT_EQ(measure(*font, U"a\u00ADb").ends, (std::vector<uint16_t>{12, 12, 24}));
    EXPECT_EQ(measure(*font, U"\u00AD", 0).fitCount, 1);
    EXPECT_EQ(measure(*font, U"a\u2060b").ends, (std::vector<uint16_t>{12, 12, 24})); // has no glyph and no default

    // Asked without a default character there is no glyph, but later the question mark is drawn.
    EXPECT_EQ(font->charWidth(kChineseOne, 0), 0);
    // Must follow the call without a default: the answer kept from there may not be used again
    // here.
    EXPECT_EQ(widthOf(*font, {&kChineseOne, 1}), 12);

    const FaceRef empty = manager.newFont();
    EXPECT_EQ(measure(*empty, U"a").fitCount, 0);
    EXPECT_EQ(Page().draw(*empty, U"a"), 0);
}

TEST(FreeTypeFaceText, SpacesLettersButNotTheirMarks)
{
    FakeFontManager manager;
    const FaceRef font = manager.openFont(kSans, 20);
    const std::u32string_view text = U"a\u0301b";
    struct Case {
        int letterSpacing;
        int added;
    };
    // The spacing is held between 0 and 1024. It is added once for each of the two letters and not
    // for the accent, so 3 adds 6 pixels and 5000 adds 2048.
    for (const Case& c : {Case{3, 3}, Case{-5, 0}, Case{5000, 1024}})
        EXPECT_EQ(widthOf(*font, text, {.letterSpacing = c.letterSpacing}), widthOf(*font, text) + 2 * c.added);

    for (const std::u32string_view marked :
         {U"a\u0301", U"o\u0338"}) { // the stroke through a letter stands as designed
        Page plain;
        Page spaced;
        plain.draw(*font, marked);
        spaced.draw(*font, marked, {.letterSpacing = 9});
        EXPECT_EQ(spaced.ink(), plain.ink());
    }
}

// A line laid out at one width and drawn at another would be misplaced, so the text collects what
// the two paths could treat differently: kerned pairs, a tab, an accent, characters without width,
// an alef from the fallback face and a character that none has.
TEST(FreeTypeFaceText, MovesThePenAsFarAsItMeasured)
{
    FakeFontManager manager({kSans});
    const FaceRef plain = manager.openFont(kSerif, 24);
    const FaceRef bold = manager.openFont(kSerif, 24);
    bold->setSyntheticWeight(700);
    const FaceRef slanted = manager.openFont(kSerif, {.size = 24, .monochrome = true, .slanted = true});
    const std::u32string text = U"AVATAR\tTo. \u201CWAY\u201D e\u0301\u00ADa\u2060V \u05D0A\u4E00V";
    for (const FaceRef& font : {plain, bold, slanted}) {
        for (const KerningMode kerningMode : {KerningOff, KerningOn}) {
            font->applyKerningMode(kerningMode);
            EXPECT_EQ(Page().draw(*font, text, {.letterSpacing = 2}), widthOf(*font, text, {.letterSpacing = 2}));
        }
        // The loop above ends with KerningOn, so this width is kerned. With the modes in the other
        // order, the check below would compare a width with itself.
        const int kerned = widthOf(*font, U"AVAVA");
        font->applyKerningMode(KerningOff);
        EXPECT_LT(kerned, widthOf(*font, U"AVAVA"));
    }
    EXPECT_GT(widthOf(*bold, U"AVAVA"), widthOf(*plain, U"AVAVA"));
}

TEST(FreeTypeFaceText, AsksFreeTypeForEachCharacterOnce)
{
    FakeFontManager manager;
    const FaceRef opened = manager.openFont(kSerif, 24);
    const LVGuardedRef<CountingFace> font =
        new CountingFace(opened->faceHandle()->glyph->library, manager, manager.glyphCache);
    ASSERT_TRUE(font->loadFace(kSerif, {.size = 24}));
    const std::u32string text = U"It is a truth universally acknowledged \u2060\u2060";
    // Each different character may be asked for once, the space included. U+2060 has to be
    // remembered as well: asked at both of its places in all three rounds, it would count six
    // times.
    const std::set<Char32> characters(text.begin(), text.end());
    for (int i = 0; i < 3; ++i)
        widthOf(*font, text);
    EXPECT_EQ(font->requests, int(characters.size()));
}

TEST(FreeTypeFaceText, KeepsBearings)
{
    FakeFontManager manager;
    const FaceRef font = manager.openFont(kSerif, {.size = 40, .slanted = true});
    for (int i = 0; i < 2; ++i) { // computed, then kept
        // A negative bearing means that ink reaches past the glyph's own space, as the slanted f
        // does on the right. With the second argument true, the positive bearing of the l becomes
        // 0, while the negative one of the f stays negative.
        EXPECT_LT(font->rightBearing('f', false, false), 0);
        EXPECT_LT(font->rightBearing('f', true, true), 0);
        EXPECT_GT(font->leftBearing('l', false, false), 0);
        EXPECT_EQ(font->leftBearing('l', true, false), 0);
    }
    EXPECT_EQ(manager.openFont(kSerif, 40)->rightBearing('f', false, true), 0);
}

// -- drawing ----------------------------------------------------------------------------------------------------------

TEST(FreeTypeFaceText, DrawsOneHyphenWhereTheWordIsBroken)
{
    FakeFontManager manager;
    const FaceRef font = manager.openFont(kMono, 20);
    // This picture is the standard for the next checks: asking for a hyphen must give the same
    // one, and a soft hyphen together with that request must still give a single hyphen.
    const std::string broken = pictureOfText(*font, U"ab\u00AD");
    EXPECT_EQ(pictureOfText(*font, U"ab", {.addHyphen = true}), broken);
    EXPECT_EQ(pictureOfText(*font, U"ab\u00AD", {.addHyphen = true}), broken);
    EXPECT_NE(pictureOfText(*font, U"ab"), broken);
    EXPECT_EQ(pictureOfText(*font, U"a\u00ADb"), pictureOfText(*font, U"ab"));
    EXPECT_EQ(pictureOfText(*font, U"a\tb"), pictureOfText(*font, U"a b"));
}

// Spaces leave no ink, so each black row belongs to a line. Lines are one row thick at size 30 and
// two at 31, and have to run from the start of the text exactly to the pen.
TEST(FreeTypeFaceText, DrawsLines)
{
    FakeFontManager manager;
    struct Case {
        int size;
        uint32_t flags;
        std::vector<int> rows; // of the page; the text's top is 10
    };
    const Case cases[] = {
        {30, kTextUnderline, {38}},
        {31, kTextUnderline, {40, 41}},
        {30, kTextOverline, {11}},
        {31, kTextOverline, {12, 13}},
        {30, kTextLineThrough, {29}},
        {31, kTextLineThrough, {30, 31}},
        {30, 0, {}},
        {30, kTextUnderline | kTextOverline, {11, 38}},
    };
    for (const Case& c : cases) {
        const FaceRef font = manager.openFont(kMono, c.size);
        Page page;
        const int width = page.draw(*font, U"   ", {.flags = c.flags});
        EXPECT_EQ(page.linesBetween(20, 20 + width), c.rows) << c.size << " " << std::hex << c.flags;
    }

    const FaceRef font = manager.openFont(kMono, 20);
    Page page;
    // The line runs from 20 - 5 = 15 to 20 + 10 = 30. The three spaces move the pen by 36, to 56,
    // so the given width replaces the measured one.
    page.draw(*font, U"   ", {.flags = kTextUnderline, .decorationWidth = 10, .decorationBack = 5});
    EXPECT_EQ(page.linesBetween(15, 30).size(), 1u);
}

// The text begins at row 10, so a clip that ends at 10 leaves the pen in place, and one that ends
// at 11 gives the full 12 pixels. At the lower side there is one row of slack: a clip from 10 +
// height still moves the pen, one from 11 + height doesn't.
TEST(FreeTypeFaceText, LeavesOutWhatLiesAboveOrBelowTheClip)
{
    FakeFontManager manager;
    const FaceRef font = manager.openFont(kMono, 20);
    const int height = font->fontHeight();
    struct Case {
        Rect clip;
        int moved;
    };
    const Case cases[] = {
        {{0, 0, 400, 10}, 0}, {{0, 0, 400, 11}, 12}, {{0, 10 + height, 400, 60}, 12}, {{0, 11 + height, 400, 60}, 0}};
    for (const Case& c : cases) {
        Page page;
        page.setClipRectangle(c.clip);
        EXPECT_EQ(page.draw(*font, U"x"), c.moved) << c.clip.top << " " << c.clip.bottom;
    }
}

TEST(FreeTypeFaceText, LoadsNoGlyphForTheSecondDrawing)
{
    FakeFontManager manager({kSans});
    const FaceRef font = manager.openFont(kSerif, 24);
    const std::u32string text = U"The second drawing \u05D0";
    // FreeType takes a plain function pointer for alloc, so the replacement can capture nothing,
    // and the counter and the old function have to be static. The old function is put back before
    // returning, because the memory object outlives this call.
    const auto countLoads = [&] { // FreeType takes memory for every bitmap that it renders
        static int allocations;
        static void* (*allocate)(FT_Memory, long);
        const FT_Memory memory = font->faceHandle()->memory;
        allocations = 0;
        allocate = memory->alloc;
        memory->alloc = [](FT_Memory owner, long size) {
            ++allocations;
            return allocate(owner, size);
        };
        pictureOfText(*font, text);
        memory->alloc = allocate;
        return allocations;
    };
    // The text has 13 different letters and the alef, which makes 14; e, n and d come twice but
    // need only one rendering.
    EXPECT_GE(countLoads(), 14); // as many as there are glyphs with ink
    EXPECT_EQ(countLoads(), 0);
}

// Bit n of the mask stands for place n in the fallback list. When the font's own bit is already
// set in the mask passed in, the font hands the text to the next fallback, here from place 0 to
// Mono, which takes 3 * 12 = 36 pixels.
TEST(FreeTypeFaceText, HandsTheTextOnWhenItWasAskedBefore)
{
    FakeFontManager manager({kSerif, kMono});
    const FaceRef font = manager.openFont(kSans, 20);
    const int ownWidth = widthOf(*font, U"abc");
    EXPECT_EQ(widthOf(*font, U"abc", {.fallbackPassMask = 0b10}), ownWidth); // a font outside the list keeps its text
    font->applyFallbackPassMask(0b01);
    EXPECT_EQ(widthOf(*font, U"abc", {.fallbackPassMask = 0b01}), 36); // of Mono
    EXPECT_EQ(Page().draw(*font, U"abc", {.fallbackPassMask = 0b01}), 36);
}

TEST(FreeTypeFaceText, StretchesGlyphsIntoTheirBox)
{
    FakeFontManager manager({kSans});
    const FaceRef serif = manager.openFont(kSerif, 16);
    const std::string before = pictureOfText(*serif, U"Hxg");
    for (const Char32 code : {U'(', U'|', U'\u2192', kHebrewAlef}) {
        Page page;
        const TextDrawing fitted{.flags = kTextFitted, .fittedWidth = 30, .fittedHeight = 44};
        EXPECT_EQ(page.draw(*serif, {&code, 1}, fitted), 30);
        const Rect ink = page.ink();
        // The box spans 20 to 50 across and 10 to 54 down, and the ink may pass its right and
        // lower edges by 2 pixels. The least height and width below show that the glyph was really
        // enlarged from size 16.
        EXPECT_GE(ink.left, 20);
        EXPECT_LE(ink.right, 52);
        EXPECT_GE(ink.top, 10);
        EXPECT_LE(ink.bottom, 56);
        EXPECT_GE(ink.height(), 38) << std::hex << unsigned(code);
        EXPECT_GE(ink.width(), 15) << std::hex << unsigned(code);

        const auto inkIn = [&](LVInkMeasurementDrawBuf&& buffer) {
            serif->drawText(buffer, 20, 10, &code, 1, '?', fitted);
            Rect box;
            EXPECT_TRUE(buffer.getInkArea(box));
            return box;
        };
        EXPECT_EQ(inkIn(LVInkMeasurementDrawBuf(false, false)), inkIn(InkOfRendered())) << std::hex << unsigned(code);
    }

    // A bar that is thinner than a pixel, and a box that no memory holds.
    const FaceRef tiny = manager.openFont(kSans, 4);
    const TextDrawing narrow{.flags = kTextFitted, .fittedWidth = 4, .fittedHeight = 40};
    Page page;
    EXPECT_EQ(page.draw(*tiny, U"|", narrow), 4);
    EXPECT_GE(page.ink().height(), 30);
    // Nothing is checked for these 900 million pixels; the call has to return and leave the font
    // usable for the pictures below.
    Page().draw(*serif, U"(", {.flags = kTextFitted, .fittedWidth = 30000, .fittedHeight = 30000});

    EXPECT_EQ(pictureOfText(*serif, U"Hxg"), before); // the font is back at its size
    // The picture above may come from glyphs kept since the start. Clearing the caches has them
    // rendered anew, which would show if stretching had left the face at another size.
    serif->clearCaches();
    EXPECT_EQ(pictureOfText(*serif, U"Hxg"), before);
}
