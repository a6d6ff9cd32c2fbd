/*
 * Checks that a formula gets the same layout among many similar ones as in a document of its own.
 * Each paragraph is first laid out alone and its boxes are written down as text by layoutOf();
 * then the paragraphs are joined three times over into one book, and the text of each is compared
 * with that of its lone twin. Both kinds of book are 400 wide, because another width could change
 * the boxes.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "support/styled_document.h"

namespace {

const std::string kCss = ".big { font-size: 2em } .share { padding-left: 10% } .narrow { width: 45px }"
                         ".middling { width: 130px } .float { float: left }";

// All that layout leaves in the elements below, but for the language node.
std::string layoutOf(ldomNode* paragraph)
{
    std::ostringstream text;
    // Starts at the math element, because the place of the paragraph itself depends on what stands
    // before it. The hash of the style is written too, so that equal boxes with different styles
    // still differ.
    paragraph->childAt(0)->visitElements([&text](ldomNode* element) {
        ldomRenderBox box;
        element->readRenderBox(box);
        text << element->nameId() << ": " << box.x << ' ' << box.y << ' ' << box.width << ' ' << box.height << ' '
             << box.innerX << ' ' << box.innerY << ' ' << box.innerWidth << ' ' << box.baselineOffset << ' '
             << box.overflowTop << ' ' << box.overflowBottom << ' ' << box.flags << ' ' << int(element->renderMethod())
             << ' ' << element->style()->computeHash() << '\n';
    });
    return text.str();
}

} // namespace

TEST(FormulaTwins, AFormulaIsSetAmongItsLikesAsItIsAlone)
{
    // Many of these differ in little, such as one digit, a class, a line thickness or a minsize,
    // so a result taken over from a look-alike would show.
    const std::string formulas[] = {
        "<msub><mi>x</mi><mn>1</mn></msub>",
        "<msub><mi>x</mi><mn>12</mn></msub>",
        "<msup><mi>x</mi><mn>1</mn></msup>",
        "<msub><mi class='big'>x</mi><mn>1</mn></msub>",
        "<mfrac><mn>1</mn><mn>22</mn></mfrac>",
        "<mfrac linethickness='5px'><mn>1</mn><mn>22</mn></mfrac>",
        "<mfrac><mn>22</mn><mn>1</mn></mfrac>",
        "<munder><mn>22</mn><mn>1</mn></munder>",
        "<msub><mn>22</mn><mn>1</mn></msub>",
        "<mo>(</mo><mn>1</mn><mo>)</mo>",
        "<mo>(</mo><mfrac><mn>1</mn><mn>22</mn></mfrac><mo>)</mo>",
        "<mrow><mo minsize='50px'>(</mo><mn>1</mn></mrow>",
        "<mrow><mo minsize='70px'>(</mo><mn>1</mn></mrow>",
        "<msqrt><mo minsize='50px' form='prefix'>(</mo></msqrt>",
        "<mroot><mo minsize='50px' form='prefix'>(</mo><mn>3</mn></mroot>",
        "<mrow><mn>111</mn><mo>+</mo><mn>222</mn></mrow>",
        "<mrow class='share'><mn>1</mn></mrow>",
        "<mrow><mrow></mrow><mn class='float'>1</mn></mrow>",
        "<mtable><mtr><mtd><mn>0</mn></mtd></mtr><mtr><mtd><mn>11</mn></mtd></mtr></mtable>",
        "<mtable><mtr><mtd><mn>0</mn></mtd></mtr><mtr><mtd><mn>1111</mn></mtd></mtr></mtable>",
    };
    std::vector<std::string> paragraphs;
    // No rule in kCss bears the name wide, so those paragraphs keep the full 400 pixels, beside 45
    // and 130 for the others.
    for (const std::string room : {"wide", "narrow", "middling"}) {
        for (const std::string& formula : formulas)
            paragraphs.push_back("<p class='" + room + "'><math>" + formula + "</math></p>");
    }

    std::vector<std::string> alone;
    std::string all;
    for (const std::string& paragraph : paragraphs) {
        StyledDocument book(paragraph, kCss, {.width = 400});
        book.layOut();
        alone.push_back(layoutOf(book.body()->childAt(0)));
        all += paragraph;
    }

    StyledDocument book(all + all + all, kCss, {.width = 400});
    book.layOut();
    // 20 formulas in 3 rooms make 60 paragraphs; number 75 of the joined book, for example, is
    // compared with number 15 alone.
    for (size_t i = 0; i < 3 * paragraphs.size(); ++i)
        EXPECT_EQ(layoutOf(book.body()->childAt(int(i))), alone[i % alone.size()]) << paragraphs[i % alone.size()];
}
