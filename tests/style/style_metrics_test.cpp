/*
 * Checks how styles turn into what the layout works with: pixels, fonts, text flags and border
 * widths. A test styles one paragraph in a small document, or fills a StyleRecord by hand, and
 * calls the conversion functions on it. The resolution and the base font weight are global, so the
 * fixture puts them back after each test. Many expected numbers rest on the document's root font
 * size of 20 pixels, of which "font-size: 150%" makes 30.
 */
#include "style/style_metrics.h"

#include <gtest/gtest.h>

#include "render/text/formatted_text.h"
#include "style/node_style.h"
#include "support/styled_document.h"

namespace {

class StyleMetricsTest : public testing::Test {
protected:
    ~StyleMetricsTest() override
    {
        renderDpi = kCssDpi;
        setBaseFontWeight(400);
    }
};

TEST_F(StyleMetricsTest, LengthsBecomePixels)
{
    struct Case {
        const char* length;
        int pixels;
        int dpi = kCssDpi;
    };
    // Fractions are cut: 50% of the 333 passed below is 166, and 2.54cm gives 95 because the
    // stored number falls just short. Yet 0.1px becomes 1, unless the resolution is 0. The em goes
    // by the paragraph's 30 pixels, the rem by the root's 20, the viewport units by the page of
    // 600 by 800. Resolution scales px and in (300 / 96 makes 3 of 1px) but not em.
    const Case cases[] = {
        {"10px", 10},
        {"-10px", -10},
        {"1.5px", 1},
        {"0.1px", 1},
        {"0px", 0},
        {"1in", 96},
        {"2.54cm", 95},
        {"10mm", 37},
        {"12pt", 16},
        {"2pc", 32},
        {"1.5em", 45},
        {"1ex", 15},
        {"3ch", 45},
        {"2rem", 40},
        {"50%", 166},
        {"1vw", 6},
        {"10vh", 80},
        {"1vmin", 6},
        {"1vmax", 8},
        {"auto", 0},
        {"1.5", 0},
        {"inherit", 0},
        {"1px", 3, 300},
        {"1in", 300, 300},
        {"1em", 30, 300},
        {"1in", 0, 0},
        {"0.1px", 0, 0},
        {"10px", 10, 0},
        {"8000000in", kMaxLengthPixels},
        {"8000000em", kMaxLengthPixels},
        {"-8000000em", -kMaxLengthPixels},
    };
    const StyledDocument book("<p id='x'>a", "p { font-size: 150% }", {.width = 600, .pageHeight = 800});
    for (const Case& c : cases) {
        const Char8* cursor = c.length;
        StyleLength length;
        ASSERT_TRUE(parseStyleLength(cursor, length, {.allowPercent = true, .allowNegative = true, .allowAuto = true}));
        // Set only after the document is built, so the font stays 30 pixels high in every case.
        renderDpi = c.dpi;
        EXPECT_EQ(lengthToPixels(book.byId("x"), length, 333), c.pixels) << c.length << " at " << c.dpi;
    }
    renderDpi = 300;
    // A length made by pixels() is not scaled, unlike the parsed "1px", which became 3 at this
    // same resolution.
    EXPECT_EQ(lengthToPixels(book.byId("x"), StyleLength::pixels(7), 0), 7);
    // Here 384 counts as 1.5 times the 10 passed as base, which makes 15.
    EXPECT_EQ(lengthToPixels(book.byId("x"), StyleLengthUnit::unspecified, 384, 0, 10, true), 15);
}

TEST_F(StyleMetricsTest, FontsFollowTheStyleWithinLimits)
{
    struct Case {
        std::string declarations;
        int baseWeight;
        std::tuple<int, int, int> sizeWeightItalic;
    };
    // Sizes are kept within 8 and 340: 5% of 20 would be 1, and 50em would be 1000. The weight
    // moves by the distance of the base from 400 and stays within 1 and 999: 900 + 200 is cut to
    // 999, and 100 - 405 is raised to 1. Oblique doesn't count as italic.
    const Case cases[] = {
        {"font-size: 80%; font-weight: 900; font-style: italic", 400, {16, 900, 1}},
        {"font-size: 5%; font-weight: 900; font-style: oblique", 600, {8, 999, 0}},
        {"font-size: 50em; font-weight: 100", -5, {340, 1, 0}},
    };
    for (const Case& c : cases) {
        // Must come before the document, whose fonts are made with this weight.
        setBaseFontWeight(c.baseWeight);
        const StyledDocument book("<p id='x'>a", "p {" + c.declarations + "}");
        const LVFont& font = *book.byId("x")->font();
        EXPECT_EQ(std::tuple(font.fontSize(), font.fontWeight(), font.fontItalic()), c.sizeWeightItalic);
    }
}

TEST_F(StyleMetricsTest, AFaceThatDoesNotLoadLeavesNoTextWithoutAFont)
{
    struct FailingFonts : FixedFontManager {
        FontRef findOrCreateFont(int size, int, bool, GenericFontFamily, const String8& typefaces, int, int,
                                 bool) override
        {
            // A request that names a typeface fails; one without names succeeds as long as there
            // are other faces.
            return hasOtherFaces && typefaces.isEmpty() ? new FixedFont(size) : nullptr;
        }
        bool hasOtherFaces = true;
    };
    const StyledDocument book("<p id='x'>a", "p { font-family: Broken; font-size: 150% }");
    // Comes after the document, whose default font therefore exists before this manager does.
    FailingFonts fonts;
    FontRef font;

    // The named face fails, so the font must come from a second request without names, still at
    // 150% of 20.
    getFont(font, book.byId("x"), book.styleOf("x"), 1);
    ASSERT_TRUE(font);
    EXPECT_EQ(font->fontSize(), 30);

    fonts.hasOtherFaces = false;
    getFont(font, book.byId("x"), book.styleOf("x"), 1);
    EXPECT_EQ(font, book->defaultFont());
}

TEST_F(StyleMetricsTest, AlignmentAndWhiteSpaceBecomeFlags)
{
    StyleRecord style;
    style.textAlign = TextAlign::Start;
    style.textAlignLast = TextAlign::JustifyIfNotFirst;
    style.whiteSpace = WhiteSpace::NoWrap;
    // Alignment flags that are passed in give way to those of the style, and LSRC_PREFORMATTED
    // goes because the style now says NoWrap.
    EXPECT_EQ(getTextAlignFlags(true, &style, 0xFF | LSRC_PREFORMATTED, LineDirection::Rtl),
              0x2 | 0x8 | 0x40 | 0x80 | LSRC_NOWRAP);

    style.textAlignLast = TextAlign::End;
    style.whiteSpace = WhiteSpace::PreWrap;
    style.zrHint.value = kHintFitGlyphs;
    EXPECT_EQ(getTextAlignFlags(true, &style, 0, {}), 0x1 | 0x20 | LSRC_PREFORMATTED | LSRC_FIT_GLYPHS);
    // With false as the first argument the alignment bits 0x3 are left as they came, while the
    // white space flags are still renewed.
    EXPECT_EQ(getTextAlignFlags(false, &style, 0x3 | LSRC_NOWRAP, {}), 0x3 | LSRC_PREFORMATTED | LSRC_FIT_GLYPHS);
}

TEST_F(StyleMetricsTest, BordersNeedAStyleAndTheWiderOneWins)
{
    const StyledDocument book("<p id='x'>a", "p { border-top: 5px none; border-right-style: solid;"
                                             "border-bottom: 0 solid; border-left: 0.2em dotted red }");
    ldomNode* node = book.byId("x");
    std::vector<int> widths;
    for (int side = 0; side <= 4; ++side)
        widths.push_back(getBorderWidth(node, side));
    // In the order top, right, bottom, left: a width without a style counts as 0, a style without
    // a width gives 2, and 0.2em of 20 comes out just below 4 and is cut to 3. Side 4 doesn't
    // exist and gives 0.
    EXPECT_EQ(widths, (std::vector{0, 2, 0, 3, 0}));

    StyleRecord target;
    int width = 3;
    // The last argument decides between equal widths. The left border's 3 loses to the present 3
    // with false and wins with true; the right border's 2 is narrower and loses even with true.
    collapseBorderSide(target, width, kBorderLeft, node, false);
    collapseBorderSide(target, width, kBorderRight, node, true);
    EXPECT_TRUE(target.equals(StyleRecord()));
    collapseBorderSide(target, width, kBorderLeft, node, true);
    EXPECT_EQ(target.borderStyleLeft, BorderStyle::Dotted);
    EXPECT_EQ(target.borderColor[kBorderLeft], StyleLength::rgb(0xFF0000));
    width = 1;
    // Now 2 meets 1, so the wider border wins even with false, and its width is handed back.
    collapseBorderSide(target, width, kBorderRight, node, false);
    EXPECT_EQ(width, 2);
}

} // namespace
