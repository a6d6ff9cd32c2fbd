/*
 * Checks the styles that elements of a formula end up with, from the stylesheet for formulas,
 * attributes of the markup and inheritance together. Most cases mark one element with the id `it`
 * and compare a single property of it. The helper sets the font size to 100, so the expected sizes
 * can be read as percentages.
 */
#include "render/mathml/math_style.h"

#include <gtest/gtest.h>

#include "dom/tree/node.h"
#include "render/mathml/math_stylesheet.h"
#include "support/styled_document.h"

namespace {

StyledDocument formula(const std::string& content)
{
    return StyledDocument("<p><math>" + content + "</math></p>", "", {.fontSize = 100});
}

} // namespace

TEST(MathStyle, BooksWithoutFormulasGetNoStylesheetForThem)
{
    // Formulas use `inline-block` too, for their spaces, so an ordinary one must not be taken for
    // a formula.
    StyledDocument book("<p>a <i style='display: inline-block'>b</i></p>");
    book.layOut();
    EXPECT_FALSE(book->mathStyleSheet());
}

TEST(MathStyle, EachBookResolvesTheNamesOfTheStylesheetItself)
{
    // The second round brings in two unknown attribute names before `denomalign`. Names resolved
    // for the first book could then stand for something else, so the rule would miss its attribute
    // if they were shared between books.
    for (const std::string before : {"", "<mi one='' two=''/>"}) {
        const StyledDocument book = formula(before + "<mfrac denomalign='right'><mn>1</mn><mn id='it'>2</mn></mfrac>");
        EXPECT_EQ(book.styleOf("it").textAlign, TextAlign::Right);
    }
}

TEST(MathStyle, ChoosesMathFacesUnlessTheFormulaNamesAFamily)
{
    const StyledDocument book("<p><math id='plain'></math><math id='own' style='font-family: monospace'></math></p>");
    // An empty `math` element is enough to get the math faces, and its own `style` attribute
    // outranks them.
    EXPECT_EQ(book.styleOf("plain").fontName.view(), kMathFaceList);
    EXPECT_EQ(book.styleOf("own").fontFamily, GenericFontFamily::Monospace);
}

TEST(MathStyle, SizesFonts)
{
    // Each script level multiplies by 0.71: 71, then 50. The index of a root goes down two levels
    // at once. An accent isn't made smaller, a large operator is doubled, and an unknown
    // `mathsize` changes nothing.
    const std::pair<std::string, int> cases[] = {
        {"<msub><mi/><mi id='it'/></msub>", 71},         {"<msub><mi/><msub><mi/><mi id='it'/></msub></msub>", 50},
        {"<mroot><mi/><mi id='it'/></mroot>", 50},       {"<mover><mi>a</mi><mo id='it'>^</mo></mover>", 100},
        {"<mo id='it' displaystyle='true'>∫</mo>", 200}, {"<mi id='it' mathsize='big'/>", 150},
        {"<mi id='it' mathsize='120%'/>", 120},          {"<mi id='it' mathsize='huge'/>", 100},
    };
    for (const auto& [content, size] : cases)
        EXPECT_EQ(formula(content).byId("it")->font()->fontSize(), size) << content;
}

TEST(MathStyle, ACellIsAlignedAsItSaysElseAsItsRowElseAsItsTable)
{
    // The nearest `columnalign` wins, even if it repeats the default, which is centred.
    const std::pair<std::string, TextAlign> cases[] = {
        {"<mtable><mtr><mtd id='it'/></mtr></mtable>", TextAlign::Center},
        {"<mtable columnalign='left'><mtr><mtd id='it'/></mtr></mtable>", TextAlign::Left},
        {"<mtable columnalign='left'><mtr columnalign='right'><mtd id='it'/></mtr></mtable>", TextAlign::Right},
        {"<mtable columnalign='left'><mtr columnalign='right'><mtd id='it' columnalign='center'/></mtr></mtable>",
         TextAlign::Center},
        {"<mtable><mtr columnalign='right'><mtd id='it' columnalign='left'/></mtr></mtable>", TextAlign::Left},
    };
    for (const auto& [content, align] : cases)
        EXPECT_EQ(formula(content).styleOf("it").textAlign, align) << content;
}

TEST(MathStyle, HandsColoursDown)
{
    // A colour that can't be read is ignored, so the one from `mstyle` still reaches the token.
    const StyledDocument book = formula("<mstyle mathcolor='#123456'><mi id='it' mathcolor='no colour'/></mstyle>");
    EXPECT_EQ(book.styleOf("it").color, StyleLength::rgb(0x123456));
}

TEST(MathStyle, GivesSpacesTheirSizeAndBaseline)
{
    const StyledDocument book = formula("<mspace id='it' width='1em' height='0.5em' depth='3px' mathsize='50%'/>");
    EXPECT_EQ(book.styleOf("it").display, Display::InlineBlock);
    // `mathsize` halves the font to 50 before the em lengths are worked out: a height of 25 and a
    // depth of 3 make a box of 28.
    EXPECT_EQ(book.styleOf("it").height, StyleLength::pixels(28));
    int baseline = 0;
    applyMspaceBaseline(book.byId("it")->parentNode(), baseline);
    // The baseline lies at the height without the depth.
    EXPECT_EQ(baseline, 25);
}
