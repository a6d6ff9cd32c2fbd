// Formulas from their markup to the page. The font has no math metrics, so ink and gaps place the parts: at size 20 a
// character is 10 wide and 16 high, in a script 7 wide and 11 high, and nothing reaches below the baseline.
#include <gtest/gtest.h>

#include "dom/tree/node.h"
#include "graphics/color_draw_buf.h"
#include "render/drawing/node_drawing.h"
#include "render/mathml/math_stretch.h"
#include "support/layout_cases.h"

namespace {

constexpr int kAscent = 16;
constexpr int kBlankAroundGlyph = 20 - kAscent; // which stretching leaves as it is
constexpr int kScriptAscent = 11;
constexpr int kGap = 2;
constexpr int kWideGap = 3;
// How far the bottom of a superscript's ink lies below the top of the base's ink.
constexpr int kSuperscriptDrop = 5;

// Lays out and draws one formula in its constructor and keeps the result: the texts with their
// positions, and the pixels for bars and strokes that aren't text. Nothing changes afterwards, so
// a test can ask in any order.
class DrawnFormula {
public:
    explicit DrawnFormula(const std::string& content)
        : _book("<p><math>" + content + "</math></p>", "", {.width = 400, .pageHeight = 200}), _page(400, 200, 32)
    {
        _book.layOut();
        FixedFont::takeDrawnTexts(); // those of measuring ink
        // Black on white, so that `isBlack` can tell a drawn line from the blank page.
        _page.clearTo(0xFFFFFF);
        _page.setForeground(0);
        drawDocumentNode(_book->rootElement(), _page, {.bandHeight = 200, .pageHeight = 200});
        _texts = FixedFont::takeDrawnTexts();
    }

    // Its x and y are the top left corner of its ink.
    DrawnText operator[](const std::string& text) const
    {
        // Finds the first text drawn with exactly this content, so a formula should use different
        // numbers for the parts it asks about. A missing text fails the test but yields an empty
        // result, and the remaining checks still run.
        const auto found = std::ranges::find(_texts, text, &DrawnText::text);
        EXPECT_NE(found, _texts.end()) << text << " was not drawn";
        return found != _texts.end() ? *found : DrawnText{};
    }
    Rect rectOf(std::string_view id) const { return _book.rectOf(id); }
    bool isBlack(int x, int y) const { return _page.pixelAt(x, y) == 0; }

private:
    StyledDocument _book;
    LVColorDrawBuf _page;
    std::vector<DrawnText> _texts;
};

// Display style keeps both halves at full size: 10 and 30 wide, each 16 high.
const std::string kFraction = "<mfrac id='fraction' displaystyle='true'><mn>1</mn><mn>222</mn></mfrac>";

} // namespace

TEST(MathLayout, CentresTheHalvesOfAFractionAroundItsBar)
{
    const DrawnFormula formula("<mn>0</mn>" + kFraction);
    const int bar = formula["0"].y + kAscent; // the axis of this font is its baseline
    // The numerator is 10 wide over a denominator of 30, so it is moved by (30 - 10) / 2 = 10.
    EXPECT_EQ(formula["1"].x, formula["222"].x + 10);
    EXPECT_EQ(formula["1"].y + kAscent, bar - kWideGap);
    // The bar is one pixel thick, hence the 1 before the gap.
    EXPECT_EQ(formula["222"].y, bar + 1 + kWideGap);
    EXPECT_TRUE(formula.isBlack(formula["222"].x, bar));
}

TEST(MathLayout, MakesTheBarAsThickAsAskedFor)
{
    // The distance runs from the ink of the numerator down to that of the denominator. Without a
    // bar it is a single gap of 3; with one it is the bar and a gap of 2 on either side, so `thin`
    // gives 5 and `5px` gives 9. The halves are in script size here.
    for (const auto& [thickness, pixels] :
         {std::pair{"0", kWideGap}, {"0%", kWideGap}, {"thin", 1 + 2 * kGap}, {"5px", 5 + 2 * kGap}}) {
        const DrawnFormula formula(std::string("<mfrac linethickness='") + thickness +
                                   "'><mn>1</mn><mn>2</mn></mfrac>");
        EXPECT_EQ(formula["2"].y - (formula["1"].y + kScriptAscent), pixels) << thickness;
    }
}

TEST(MathLayout, SetsScriptsBesideTheBaseWhichStaysOnTheLine)
{
    const DrawnFormula formula("<msubsup><mn>1</mn><mn>22</mn><mn>3</mn></msubsup><mn>4</mn>"
                               "<msup><mn>5</mn><mn>6</mn></msup><msub><mn>7</mn><mn>8</mn></msub>");
    const int top = formula["4"].y;
    for (const char* base : {"1", "5", "7"})
        EXPECT_EQ(formula[base].y, top) << base;
    for (const char* superscript : {"3", "6"})
        EXPECT_EQ(formula[superscript].y + kScriptAscent, top + kSuperscriptDrop) << superscript;
    for (const char* subscript : {"22", "8"})
        EXPECT_EQ(formula[subscript].y, top + kAscent) << subscript;

    // The two scripts of a base start in the same column and the wider one decides where the line
    // goes on: 10 + 2 * 7 = 24 for the 4. Then 6 follows at 24 + 10 + 10 = 44, and 8 at 44 + 7 +
    // 10 = 61.
    const std::pair<const char*, int> columns[] = {{"22", 10}, {"3", 10}, {"4", 24}, {"6", 44}, {"8", 61}};
    for (const auto& [text, x] : columns)
        EXPECT_EQ(formula[text].x, x) << text;
}

TEST(MathLayout, SetsPrimesAsInText)
{
    const DrawnFormula formula("<msup><mn>1</mn><mrow><mo>′</mo></mrow></msup>"
                               "<msubsup><mn>2</mn><mn>3</mn><mi>″</mi></msubsup><mn>4</mn>");
    // Primes already hang high in their glyph, so they keep the top of the line; an ordinary
    // superscript would start 5 - 11 = -6, that is 6 above it. An `mrow` around the prime makes no
    // difference.
    for (const char* text : {"1", "′", "2", "″"})
        EXPECT_EQ(formula[text].y, formula["4"].y) << text;
}

TEST(MathLayout, PairsPrescriptsLeftOfTheBase)
{
    // After `mprescripts` the parts come in pairs, lower one first. The 5 has no partner but still
    // takes a column of 7, which puts the base at 7 + 7 = 14 and its own scripts at 24.
    const DrawnFormula formula("<mmultiscripts><mn>0</mn><mn>1</mn><mn>2</mn>"
                               "<mprescripts/><mn>3</mn><mn>4</mn><mn>5</mn></mmultiscripts>");
    const std::pair<const char*, int> columns[] = {{"3", 0}, {"4", 0}, {"5", 7}, {"0", 14}, {"1", 24}, {"2", 24}};
    for (const auto& [text, x] : columns)
        EXPECT_EQ(formula[text].x, x) << text;
    EXPECT_EQ(formula["3"].y, formula["1"].y);
    EXPECT_EQ(formula["4"].y, formula["2"].y);
}

TEST(MathLayout, StacksLimitsInDisplayStyleOnly)
{
    // Starts with the end of the opening tag, so that each case can put its attributes in front.
    const std::string limits = "><mo>lim</mo><mn>1</mn><mn>2</mn></munderover><mn>3</mn>";
    {
        const DrawnFormula stacked("<munderover displaystyle='true'" + limits);
        EXPECT_EQ(stacked["lim"].y, stacked["3"].y);
        EXPECT_EQ(stacked["2"].y + kScriptAscent, stacked["lim"].y - kGap);
        EXPECT_EQ(stacked["1"].y, stacked["lim"].y + kAscent + kGap);
        // The operator is 30 wide and the limit 7, so centring moves it by 23 / 2, rounded down to
        // 11.
        EXPECT_EQ(stacked["1"].x, stacked["lim"].x + (30 - 7) / 2);
    }
    const DrawnFormula beside("<munderover" + limits);
    // Outside display style both limits stand where scripts would, right after the operator.
    EXPECT_EQ(beside["1"].x, beside["lim"].x + 30);
    EXPECT_EQ(beside["2"].x, beside["lim"].x + 30);
}

TEST(MathLayout, PutsTheIndexOfARootBeforeTheRadicand)
{
    const DrawnFormula formula("<mroot><mn>1</mn><mn>3</mn></mroot>");
    EXPECT_LT(formula["3"].x, formula["1"].x);
    // The sign is made of lines and not of text, so only the pixels can show it.
    EXPECT_TRUE(formula.isBlack(formula["1"].x - kGap - 1, formula["1"].y + kAscent)); // the stem
    EXPECT_TRUE(formula.isBlack(formula["1"].x + 9, formula["1"].y - kGap - 1));       // the bar
}

TEST(MathLayout, StretchesFencesOverTheirRowWithinTheirLimits)
{
    // Measures a fence next to the given content. `symmetric='false'` lets it cover just the
    // extent of the row; a symmetric one would have to reach equally far on both sides of the
    // axis.
    const auto heightOfFence = [](const std::string& attributes, const std::string& content) {
        const DrawnFormula formula("<mrow><mo symmetric='false' " + attributes + ">⟨</mo>" + content + "</mrow>");
        EXPECT_TRUE(formula["⟨"].options.flags & kTextFitted);
        // The fitted height is that of the ink; the 4 blank pixels of the glyph's line are added
        // to compare it with whole boxes.
        return formula["⟨"].options.fittedHeight + kBlankAroundGlyph;
    };
    const int fractionHeight = DrawnFormula(kFraction).rectOf("fraction").height();
    EXPECT_EQ(heightOfFence("", kFraction), fractionHeight);
    // `minsize` wins over the 20 of the content (3 * 20 = 60), and `maxsize` holds the fence at 20
    // beside a space that is 80 + 20 = 100 high.
    EXPECT_EQ(heightOfFence("minsize='3em'", "<mn>1</mn>"), 60);
    EXPECT_EQ(heightOfFence("maxsize='1em'", "<mspace height='80px' depth='20px'/>"), 20);
}

TEST(MathLayout, PutsTallBracketsTogetherFromPieces)
{
    // At 200 high the brackets are drawn from separate characters, so the tests look for these
    // pieces and their order from top to bottom.
    const DrawnFormula tall("<mrow><mo>{</mo><mspace width='1em' height='100px' depth='100px'/><mo>]</mo></mrow>");
    EXPECT_LT(tall["⎧"].y, tall["⎨"].y);
    EXPECT_LT(tall["⎨"].y, tall["⎩"].y);
    EXPECT_LT(tall["⎤"].y, tall["⎦"].y);
}

// With each level, the time or the height would double.
TEST(MathLayout, NestsBracketsThatFillTheLine)
{
    // The second kind leaves each `mfrac` open, so the following levels nest in its denominator.
    for (const std::string content : {"<mn>1</mn>", "<mfrac><mn>1</mn>"}) {
        constexpr int kLevels = 60;
        std::string formula;
        for (int i = 0; i < kLevels; ++i)
            formula += "<mrow><mo>(</mo>" + content;
        formula += "<mn>2</mn>";
        // The innermost level closes first, each with its fraction before the bracket, in the
        // reverse order of opening.
        for (int i = 0; i < kLevels; ++i)
            formula += (content.starts_with("<mfrac>") ? "</mfrac>" : "") + std::string("<mo>)</mo></mrow>");
        StyledDocument book("<p id='all'><math>" + formula + "</math></p>", "", {.width = 400, .pageHeight = 200});
        book.layOut();
        EXPECT_GT(book.rectOf("all").height(), kAscent);
        EXPECT_LT(book.rectOf("all").height(), 1000000);
    }
}

TEST(MathLayout, SetsTheBarsOfANormInANarrowColumn)
{
    // One character is 10 wide and the column 15, so no two bars fit side by side. Laying this out
    // has to end, and with some height.
    StyledDocument book("<p id='all'><math><mo>|</mo><mo>|</mo><mn>1</mn><mo>|</mo><mo>|</mo></math></p>", "",
                        {.width = 15, .pageHeight = 200});
    book.layOut();
    EXPECT_GT(book.rectOf("all").height(), kAscent);
}

TEST(MathLayout, TucksTheLowerLimitOfAnIntegralUnderItsSlant)
{
    // The upper limit keeps clear of the top of the sign while the lower one moves in to the left,
    // so they don't share a column as other scripts do.
    const DrawnFormula formula("<msubsup><mo>∫</mo><mn>1</mn><mn>2</mn></msubsup>");
    EXPECT_LT(formula["1"].x, formula["2"].x);
}

TEST(MathLayout, LeavesAFenceAsItIsOnALineWithoutHeight)
{
    StyledDocument book("<p><math><mo id='fence' symmetric='false' minsize='1px'>(</mo></math></p>");
    book.layOut();
    int baseline = 0;
    int height = 0;
    // The line offers no extent to stretch to. The last two arguments receive the result, which
    // must be the measures of the plain glyph and not the zeros they start with.
    mathmlStretchInLine(book.byId("fence")->parentNode(), 0, 0, 0, baseline, height);
    EXPECT_EQ(std::pair(baseline, height), std::pair(kAscent, 20));
}

TEST(MathLayout, StretchesAnOperatorToItsColumnOrCell)
{
    // The brace takes the width of the four digits below it, 4 * 10.
    EXPECT_EQ(DrawnFormula("<mover><mn>1234</mn><mo>⏞</mo></mover>")["⏞"].options.fittedWidth, 40);

    // The bar has a tall fraction beside it in its row, and the arrow has the same fraction above
    // it in its column. Each must therefore grow to a size that its own content doesn't ask for.
    const DrawnFormula table("<mtable><mtr><mtd id='cell'><mo>|</mo></mtd><mtd>" + kFraction +
                             "</mtd></mtr><mtr><mtd/><mtd id='below'><mo>→</mo></mtd></mtr></mtable>");
    constexpr int kPadding = 2 * 4;
    constexpr int kSidePadding = 2 * 6;
    // The room for stretching is the cell without its padding on both sides; rounding may cost up
    // to 2 pixels.
    EXPECT_NEAR(table["|"].options.fittedHeight + kBlankAroundGlyph, table.rectOf("cell").height() - kPadding, 2);
    EXPECT_NEAR(table["→"].options.fittedWidth, table.rectOf("below").width() - kSidePadding, 2);
}

TEST(MathLayout, GivesTheRoomOfBlanksToEquationsThatNeedIt)
{
    // The text of the first row needs 100 + 10 + 200 = 310 of the 400 pixels, and the two blanks
    // 80 more before any padding. The equation stays on one line if the blank columns give way.
    const std::string blankEnd = "<mspace width='2em'/></mtd><mtd/><mtd><mspace width='2em'/></mtd></mtr>";
    const DrawnFormula table("<mtable><mtr><mtd><mn>1234567890</mn><mo>=</mo></mtd><mtd><mn>12345678901234567890</mn>" +
                             blankEnd + "<mtr><mtd/><mtd><mn>2</mn>" + blankEnd + "</mtable>");
    EXPECT_EQ(table["="].y, table["1234567890"].y);
    EXPECT_EQ(table["12345678901234567890"].y, table["1234567890"].y);
    EXPECT_LT(table["2"].y, table["1234567890"].y + 2 * 20); // no space has gone to a line of its own
}

TEST(MathLayout, BreaksTheLongSideOfAnEquationAndNotTheShortOne)
{
    // Its 40 digits alone fill 400 pixels, so this side has to break somewhere. The short side
    // must still keep its sign on the line of its number.
    const std::string longSide =
        "<mtd><mn>1111111111111</mn><mo>+</mo><mn>2222222222222</mn><mo>+</mo><mn>33333333333333</mn></mtd>";
    const std::string laterRow = "<mtr><mtd/>" + longSide + "</mtr>";
    const DrawnFormula table("<mtable><mtr><mtd><mn>1234</mn><mo>=</mo></mtd>" + longSide + "</mtr>" + laterRow +
                             laterRow + laterRow + "</mtable>");
    EXPECT_EQ(table["="].y, table["1234"].y);
    EXPECT_EQ(table["2222222222222"].y, table["1234"].y);
    // The later rows repeat the same numbers; the lookup takes the first one drawn.
    EXPECT_GT(table["33333333333333"].y, table["1234"].y);
}

TEST(MathLayout, BreaksAFormulaHigherThanAPageBetweenTheRowsOfItsTable)
{
    const std::string matrix = "<mo>[</mo><mtable><mtr><mtd>1</mtd></mtr><mtr><mtd>2</mtd></mtr></mtable>";
    const std::string row = "<mtr><mtd>" + matrix + "</mtd></mtr>";
    const std::string formula = "<math><mrow><mn>1</mn><mtable>" + row + row + row + "</mtable></mrow></math>";
    const std::string before = "<p>x</p>";
    // The paragraph on top makes the formula begin below the start of the page. The expected
    // division is the same in both surroundings, so a table cell around the formula must not stop
    // it from breaking.
    expectPages({
        {"in a paragraph", before + "<p>" + formula + "</p>", "", "0-96 96-134"},
        {"in a cell", before + "<table><tr><td>" + formula + "</td><td>x</td></tr></table>", "", "0-96 96-134"},
    });
}

TEST(MathLayout, ShowsTheTokensOfConstructsWithTooFewOrTooManyParts)
{
    // Most of these take a fixed number of parts. Markup with the wrong number must not lose text,
    // so an empty element comes first and then one with one to four parts.
    for (const std::string name : {"mfrac", "mroot", "msqrt", "msub", "msubsup", "munder", "mover", "munderover",
                                   "mmultiscripts", "mfenced", "mtable", "mstack", "mlongdiv"}) {
        std::string parts;
        for (int count = 1; count <= 4; ++count) {
            SCOPED_TRACE(name + " of " + std::to_string(count));
            // The parts pile up over the rounds, and each round looks up the newest, the one that
            // would be dropped as surplus.
            parts += "<mn>" + std::to_string(count) + "</mn>";
            const DrawnFormula formula("<" + name + "/><" + name + ">" + parts + "</" + name + ">");
            EXPECT_GE(formula[std::to_string(count)].x, 0);
        }
    }
}
