/*
 * Checks how an element's style comes out of its parent's style, the stylesheet, the style
 * attribute and the document's settings. The tests build small styled books and read back finished
 * properties, many through childStyle, which puts one set of declarations on a parent and another
 * on its child. Lengths are expected in fixed point, 256 to the unit, so 2em is 512. Some tests
 * style a book a second time, to see that nothing stale or doubled is left.
 */
#include "style/node_style.h"

#include <gtest/gtest.h>

#include "support/styled_document.h"
#include "support/texts.h"

namespace {

using Unit = StyleLengthUnit;

constexpr StyleLength kRed = StyleLength::rgb(0xFF0000);

// The style of a child with these declarations inside a parent with those.
StyleProperties childStyle(const std::string& parent, const std::string& child)
{
    const StyledDocument book("<div><p id='x'>a</p></div>", "div {" + parent + "} p {" + child + "}");
    return book.styleOf("x");
}

TEST(NodeStyleTest, TextPropertiesAreInheritedAndBoxPropertiesAreNot)
{
    const StyleProperties style =
        childStyle("white-space: pre; text-align: right; text-indent: 2em; font-style: italic; color: red; widows: 3;"
                   "letter-spacing: 1px; font-variant: small-caps; -zr-hint: fit-glyphs noteref; margin: 1em;"
                   "background-color: red; page-break-before: always; direction: rtl; vertical-align: top",
                   "font-variant: oldstyle-nums");
    EXPECT_EQ(style.whiteSpace, WhiteSpace::Pre);
    EXPECT_EQ(style.textAlign, TextAlign::Right);
    // The mark is or'ed into the value of the indent and travels with it by inheritance.
    EXPECT_EQ(style.textIndent, (StyleLength{Unit::em, 512 | kDefaultIndentMark}));
    EXPECT_EQ(style.fontStyle, FontStyle::Italic);
    EXPECT_EQ(style.color, kRed);
    EXPECT_EQ(int(style.widows), 3);
    EXPECT_EQ(style.letterSpacing, (StyleLength{Unit::px, 256}));
    // Two bits are set: the child's font-variant adds to the inherited one instead of replacing
    // it.
    EXPECT_EQ(style.fontFeatures.value, 0x20100);
    EXPECT_EQ(style.zrHint.value, kHintFitGlyphs);
    EXPECT_EQ(style.fontName, "Fixed");

    EXPECT_EQ(style.margin[kSideTop], StyleLength::pixels(0));
    EXPECT_FALSE(style.backgroundColor.isColor());
    EXPECT_EQ(style.pageBreakBefore, PageBreak::Auto);
    EXPECT_EQ(style.direction, Direction::Inherit);
    EXPECT_EQ(style.verticalAlignKeyword(), VerticalAlign::Baseline);
}

TEST(NodeStyleTest, AnInheritedIndentKeepsItsWidth)
{
    const std::string parent = "font-size: 20px; text-indent: ";
    // The parent's indent is 2 * 20 = 40px. At 80px that is half an em, 128; at 10px it is 4em,
    // 1024. A percentage does not depend on the font size and passes unchanged.
    EXPECT_EQ(childStyle(parent + "2em", "font-size: 80px").textIndent,
              (StyleLength{Unit::em, 128 | kDefaultIndentMark}));
    EXPECT_EQ(childStyle(parent + "2em hanging", "font-size: 50%").textIndent,
              (StyleLength{Unit::em, 1024 | kIndentMarks}));
    EXPECT_EQ(childStyle(parent + "10%", "font-size: 80px").textIndent,
              (StyleLength{Unit::percent, 2560 | kDefaultIndentMark}));
}

TEST(NodeStyleTest, CentredTextIsNotIndentedUnlessTheBookAsksForIt)
{
    const std::string indented = "text-indent: 2em";
    // Centring clears an indent that carries the default mark, whether the centring or the indent
    // is the inherited part. A negative indent has no mark and stays.
    EXPECT_EQ(childStyle("text-align: center", indented).textIndent, StyleLength::pixels(0));
    EXPECT_EQ(childStyle(indented, "text-align: center").textIndent, StyleLength::pixels(0));
    EXPECT_EQ(childStyle("text-align: center", "text-indent: -2em").textIndent, (StyleLength{Unit::em, -512}));
    EXPECT_EQ(childStyle("text-align: center", "text-align: left;" + indented).textIndent,
              (StyleLength{Unit::em, 512 | kDefaultIndentMark}));

    // Indents from a style attribute carry no mark, so they survive the centring, both on the
    // element itself and when inherited: 2em is 512, 1em is 256.
    const StyledDocument book("<div style='text-indent: 1em'><p id='own' style='text-indent: 2em'>a</p>"
                              "<div id='inherited'>a</div></div>",
                              "p { text-indent: 3em } div, p { text-align: center }");
    EXPECT_EQ(book.styleOf("own").textIndent, (StyleLength{Unit::em, 512}));
    EXPECT_EQ(book.styleOf("inherited").textIndent, (StyleLength{Unit::em, 256}));
}

TEST(NodeStyleTest, KeywordsAskForTheParentsValueOrRefuseIt)
{
    EXPECT_EQ(childStyle("vertical-align: top", "vertical-align: inherit").verticalAlignKeyword(), VerticalAlign::Top);
    EXPECT_EQ(childStyle("page-break-after: avoid", "page-break-after: inherit").pageBreakAfter, PageBreak::Avoid);
    EXPECT_TRUE(childStyle("letter-spacing: 1px", "letter-spacing: normal").letterSpacing.is(LengthKeyword::normal));
    EXPECT_FALSE(childStyle("-zr-hint: fit-glyphs", "-zr-hint: none").hasHint(kHintFitGlyphs));
    EXPECT_EQ(childStyle("font-variant: small-caps", "font-variant: normal").fontFeatures.value, 0);

    EXPECT_TRUE(childStyle("color: red", "color: transparent").color.is(LengthKeyword::transparent));
    // For the text colour, currentcolor means the parent's colour; for the background it is the
    // element's own. The border colour is not declared at all and follows the text.
    const StyleProperties current = childStyle("color: red", "color: currentcolor; background-color: currentcolor");
    EXPECT_EQ(current.color, kRed);
    EXPECT_EQ(current.borderColor[kBorderLeft], kRed);
    EXPECT_EQ(current.backgroundColor, kRed);
}

TEST(NodeStyleTest, LightTextNeedsAGroundThatWeCanRead)
{
    const StyleLength white = StyleLength::rgb(0xFFFFFF);
    EXPECT_EQ(childStyle("", "color: white").color, white); // meant to be unseen
    // White stays on a plain red ground of its own, and red text stays even on the gradient. On
    // the gradient, or with rgb(0, 0, 0) in the shorthand, white is dropped and no colour is left.
    EXPECT_EQ(childStyle("background: gradient(navy)", "color: white; background: red").color, white);
    EXPECT_EQ(childStyle("background: gradient(navy)", "color: red").color, kRed);
    EXPECT_FALSE(childStyle("background: gradient(navy)", "color: white").color.isColor());
    EXPECT_FALSE(childStyle("", "color: white; background: rgb(0, 0, 0)").color.isColor());
}

TEST(NodeStyleTest, WeightsBecomeNumbers)
{
    using enum FontWeight;
    // Relative weights step from the parent's number: bolder leads from 300 to 400, from 500 to
    // 700 and from 600 to 900.
    const std::tuple<std::string, std::string, FontWeight> cases[] = {
        {"bold", "inherit", W700}, {"bold", "normal", W400}, {"300", "bolder", W400},  {"500", "bolder", W700},
        {"600", "bolder", W900},   {"300", "lighter", W100}, {"400", "lighter", W300}, {"700", "lighter", W400},
        {"800", "lighter", W700},  {"bold", "200", W200},
    };
    for (const auto& [parent, child, weight] : cases)
        EXPECT_EQ(childStyle("font-weight:" + parent, "font-weight:" + child).fontWeight, weight) << parent << child;
}

TEST(NodeStyleTest, FontSizesBecomeAbsolute)
{
    // The base size is 20px, so 150% is 30, and 1ex, half of that, is 15. Numbers without a unit
    // leave the parent's size: "large" is 1.2rem, and 1.2 * 256 cut down is 307. The last row
    // would overflow and is held at INT32_MAX; its parent, 8000000 * 256 = 2048000000, still fits.
    const std::tuple<std::string, std::string, StyleLength> cases[] = {
        {"inherit", "150%", StyleLength::pixels(30)},
        {"150%", "1ex", StyleLength::pixels(15)},
        {"12px", "2em", {Unit::px, 24 * 256}},
        {"200%", "9pt", {Unit::pt, 9 * 256}},
        {"large", "7", {Unit::rem, 307}},
        {"150%", "0", StyleLength::pixels(30)},
        {"8000000px", "8000000em", {Unit::px, INT32_MAX}},
    };
    for (const auto& [parent, child, size] : cases)
        EXPECT_EQ(childStyle("font-size:" + parent, "font-size:" + child).fontSize, size) << parent << child;
}

TEST(NodeStyleTest, ARelativeLineHeightIsInheritedAsPixelsAndAFactorAsItIs)
{
    StyledDocument book("<p><b id='x'>a</b></p><div><b id='y'>a</b></div>",
                        "p { line-height: 1.5em } div { line-height: 1.5 } b { font-size: 2em }");
    // The em is resolved on the paragraph, 1.5 * 20, and the child takes those 30px although its
    // own font is larger. The factor stays a factor, 1.5 * 256 = 384.
    EXPECT_EQ(book.styleOf("x").lineHeight, StyleLength::pixels(30));
    EXPECT_EQ(book.styleOf("y").lineHeight, (StyleLength{Unit::unspecified, 384}));

    // The styles are already computed, so the subtree is styled again after the change. 1280 acts
    // as 1280 / 1024 = 1.25, and 30 * 1.25 = 37.5 is cut down to 37.
    book->setInterlineScale(1280);
    book.body()->restyleSubtree(nullptr);
    EXPECT_EQ(book.styleOf("x").lineHeight, StyleLength::pixels(37));
}

TEST(NodeStyleTest, DisplayFollowsElementFlagsAndDomVersion)
{
    struct Case {
        std::string tag;
        std::string declarations;
        Display display;
        uint32_t flags = BRF_FULL_FEATURED;
        uint32_t domVersion = kCurrentDomVersion;
    };
    // Rows that set the version have to spell out the flags before it, since the members are
    // filled in order.
    constexpr uint32_t kAll = BRF_FULL_FEATURED;
    // Several tags and rules return under other flags or versions, to show what the setting
    // changes: details is a block now and inline at 20200823. Some elements resist their rule: br
    // accepts none but not block, and stylesheet stays hidden despite block.
    const Case cases[] = {
        {"img", "display: table", Display::Block},
        {"img", "display: table-cell", Display::Inline},
        {"br", "display: block", Display::Inline},
        {"br", "display: none", Display::None},
        {"stylesheet", "display: block", Display::None},
        {"img", "float: left", Display::Block},
        {"img", "float: left", Display::Inline, BRF_ENHANCED_LAYOUT},
        {"span", "display: inline-block", Display::Inline, BRF_ENHANCED_LAYOUT},
        {"div", "display: inline-block", Display::Block, BRF_ENHANCED_LAYOUT},
        {"span", "display: inline-table", Display::Inline, BRF_ENHANCED_LAYOUT},
        {"span", "display: inline-table", Display::Block, BRF_LEGACY},
        {"unknown", "", Display::Inline},
        {"details", "", Display::Block},
        {"details", "", Display::Inline, kAll, 20200823},
        {"ruby", "", Display::Inline, kAll, 20200222},
        {"article", "", Display::Inline, kAll, 20180527},
        {"form", "", Display::None, kAll, 20180527},
        {"cite", "", Display::Block, kAll, 20180523},
        {"li", "", Display::ListItemFinal, kAll, 20180523},
        {"unknown", "", Display::Block, kAll, 20180523},
    };
    for (const Case& c : cases) {
        // Parsed as XML so that the short form closes a div or a span, which it does not in HTML.
        const StyledDocument book("<body><" + c.tag + " id='x'/></body>", c.tag + "{" + c.declarations + "}",
                                  {.blockRenderingFlags = c.flags, .domVersion = c.domVersion, .isXml = true});
        EXPECT_EQ(book.styleOf("x").display, c.display) << c.tag << " " << c.declarations << " " << c.domVersion;
    }
}

TEST(NodeStyleTest, TheStyleAttributeBeatsRulesButNotTheReadersImportantOnes)
{
    const char* markup = "<p id='x' style='color: red; text-align: right !important'>a<p id='y' style='widows: 2'>b";
    const char* css = "#x { color: blue; text-align: center !important }";
    const StyledDocument book(markup, css);
    EXPECT_EQ(book.styleOf("x").color, kRed);
    // Both declarations are important, and the stylesheet's wins over the attribute's.
    EXPECT_EQ(book.styleOf("x").textAlign, TextAlign::Center);

    // With no document flags the attribute does not set the colour, and the blue of the rule
    // remains.
    const StyledDocument plain(markup, css, {.docFlags = 0});
    EXPECT_EQ(plain.styleOf("x").color, StyleLength::rgb(0x0000FF));
}

TEST(NodeStyleTest, TablesAlignAsTheBodyAndPassBackgroundsToTheirCells)
{
    const StyledDocument book("<body><div><table><tbody><tr><td id='x'>a</table></div>",
                              "body { text-align: justify } div { text-align: center } tbody { background: red }");
    // The centring of the div in between is skipped; the cell takes the body's alignment.
    EXPECT_EQ(book.styleOf("x").textAlign, TextAlign::Justify);
    EXPECT_EQ(book.styleOf("x").backgroundColor, kRed);
}

TEST(NodeStyleTest, ASwitchShowsItsMathMlCaseOrElseItsDefault)
{
    // The first case asks for MathML and is shown instead of its default; the second names no
    // namespace, so its default is shown.
    const StyledDocument book("<body><switch><case id='a' required-namespace='http://www.w3.org/1998/Math/MathML'/>"
                              "<default id='b'/></switch><switch><case id='c'/><default id='d'/></switch></body>",
                              "", {.isXml = true});
    std::string shown;
    for (const char* id : {"a", "b", "c", "d"})
        shown += book.styleOf(id).display != Display::None ? id : "";
    EXPECT_EQ(shown, "ad");
}

TEST(NodeStyleTest, PseudoElementsAreAddedOnceAndOnlyWithContent)
{
    StyledDocument book("<p id='p'><q>a<q>b</q></q><q>c</q><i>d</i></p>",
                        "q::before { content: open-quote } q::after { content: close-quote }"
                        "i::before { content: none } i::after { content: 'x'; display: none }");
    const auto text = [&] {
        std::string all;
        book.byId("p")->visitNodes([&](ldomNode* node) {
            all += utf8(node->isText() ? node->textContent() : node->getContentPropertyText());
        });
        return all;
    };
    // The quotes change with the depth and return to the outer pair for the second q at the top.
    // Restyling must give the same string, so pseudo-elements that exist may not be added again.
    const std::string expected = "“\u2060a‘\u2060b\u2060’\u2060”“\u2060c\u2060”d";
    EXPECT_EQ(text(), expected);
    book.restyle();
    EXPECT_EQ(text(), expected);
    // Only the text is there: neither "content: none" nor "display: none" leaves a pseudo-element
    // behind.
    EXPECT_EQ(book.byId("p")->lastChildNode()->childCount(), 1);
}

TEST(NodeStyleTest, ATableOfGeneratedTextIsABlockInTheMiddle)
{
    const StyledDocument book("<p id='p'>a</p>", "p::before { content: ' '; display: table }"
                                                 "p::after { content: 'x'; display: table; margin: 0 auto }");
    EXPECT_EQ(book.byId("p")->childAt(0)->style()->display, Display::Table); // it only ends floats
    const StyleRecord& style = *book.byId("p")->lastChildNode()->style();
    EXPECT_EQ(style.display, Display::Block);
    EXPECT_EQ(style.textAlign, TextAlign::Center);
}

// Far more combinations than are remembered at a time.
TEST(NodeStyleTest, RememberedStylesAreNeverGivenToOtherElements)
{
    constexpr int kCount = 60;
    // Children come in pairs of equal width, one set by style attribute and one by class, and the
    // same children stand under 60 parents that differ in their inherited letter-spacing. A style
    // remembered without regard to the parent would show up below as a wrong number.
    std::string css;
    std::string markup;
    for (int parent = 0; parent < kCount; ++parent) {
        const std::string number = std::to_string(parent);
        css += ".c" + number + " { letter-spacing: " + number + "px } .c" + number + "c { width: " + number + "px }";
        markup += "<div class='c" + number + "'>";
        for (int child = 0; child < 2 * kCount; ++child)
            markup += child % 2 ? "<p class='c" + std::to_string(child / 2) + "c'></p>"
                                : "<p style='width: " + std::to_string(child / 2) + "px'></p>";
        markup += "</div>";
    }
    const StyledDocument book(markup, css);
    for (int parent = 0; parent < kCount; ++parent) {
        for (int child = 0; child < 2 * kCount; ++child) {
            const StyleRecord& style = *book.body()->childAt(parent)->childAt(child)->style();
            ASSERT_EQ(style.letterSpacing, (StyleLength{Unit::px, parent * 256}));
            // The integer division comes first: child 5 is expected at 5 / 2 = 2 pixels, which is
            // 512.
            ASSERT_EQ(style.width, (StyleLength{Unit::px, child / 2 * 256}));
        }
    }
}

} // namespace
