// In the fixed font a character is 10 x 20 pixels; the page is 200 x 100.
#include <gtest/gtest.h>

#include "render/block/float_intrusion.h"
#include "style/block_rendering_flags.h"
#include "support/layout_cases.h"

namespace {

// Lays out small pages with floats and compares boxes, text lines, stored float entries and page
// ranges with values worked out by hand. The float classes here are 80 wide and 30 high: a left
// and a right one leave 40 pixels between them, too few for a third, and the second line of a text
// still begins beside them. LaidOut does the layout, and the tests ask it for rectangles and lines
// or pass tables of cases to expectBoxes and expectPages.
constexpr const char* kFloats = ".l{float:left} .r{float:right} .l,.r{width:80px; height:30px} ";
// Without this one flag a block grows until it holds its floats.
constexpr uint32_t kContained = BRF_FULL_FEATURED & ~BRF_FLOATS_OUTLIVE_BLOCK;
// Seven words of 50 pixels. A free line takes three, 50 + 10 + 50 + 10 + 50 = 170, and the 120
// pixels beside a float take two, 110.
constexpr const char* kText = "<p id='p'>xxxxx xxxxx xxxxx xxxxx xxxxx xxxxx xxxxx</p>";

// Loads what the layout stored for the node, in the node's own inner width. The entries are copied
// because the FloatIntrusion ends with the function.
std::vector<FloatIntrusionEntry> intrusionOf(const LaidOut& page, const char* id)
{
    FloatIntrusion intrusion;
    intrusion.loadFromNode(page.byId(id), ldomRenderBoxAccess(page.byId(id)).getInnerBoxWidth());
    return {intrusion.entries().begin(), intrusion.entries().end()};
}

} // namespace

TEST(BlockFloats, FindTheirPlace)
{
    const std::string css = kFloats;
    const std::string three =
        "<div id='a' class='l'></div><div id='b' class='r'></div><div id='c' class='l'></div><p/>";
    // The float is 30 high and the text of its block 20, so 10 pixels reach below the block unless
    // it has to hold them.
    const std::string inner = "<div id='d'><div class='l'></div><p>x</p></div><p id='p'>x</p>";
    // With a 50 high, c finds b gone at 30 but a still there, and stands at 80,30. With b cleared
    // to 30, c may not stand above it. A float as wide as its text gets 60 + 2 x 10 of padding =
    // 80 and ends 3 before the edge, at 117. Clearance and margin do not add up: 20 + 15 = 35 is
    // already below the float's end at 30, so p stands at 35 and not at 45.
    expectBoxes({
        {"side by side, then below", three, css, "a 0,0 80x30; b 120,0 80x30; c 0,30 80x30"},
        {"beside the longer one", three, css + "#a{height:50px}", "c 80,30 80x30"},
        {"cleared", three, css + "#b{clear:left}", "b 120,30 80x30; c 0,30 80x30"},
        {"as wide as its text", "<div id='a'>xx xxx</div><p/>", "#a{float:right; padding:0 5%; margin:0 3px}",
         "a 117,0 80x20"},
        {"never wider than the page", "<div id='a'>xxxxxxxxxxx xxxxxxxxxxx</div><p/>", "#a{float:right}",
         "a 0,0 200x40"},
        {"as wide as the floats in it", "<div id='a'><div class='l'></div><div class='l'></div></div><p/>",
         css + "#a{float:left}", "a 0,0 160x30"},
        {"and its text", "<div id='a'><span class='l'></span>xxxx xxxx</div><p/>", css + "#a{float:left}",
         "a 0,0 170x30"},
        {"half of the container", "<div id='a'>x</div><p/>", "#a{float:right; width:50%}", "a 100,0 100x20"},
        {"below the pending margin",
         "<p>x</p><div style='margin-top:10px'><div id='a' class='l'></div><p id='p'>x</p></div>", css,
         "a 0,30 80x30; p 0,30 200x20"},
        {"outlives its block", inner, css, "d 0,0 200x20; p 0,20 200x20"},
        {"held by its block", inner, css, "d 0,0 200x30; p 0,30 200x20", kContained},
        {"clearance takes the margin in", inner, css + "#p{clear:left; margin-top:15px}", "p 0,35 200x20"},
        {"clearing the other side", inner, css + "#p{clear:right}", "p 0,20 200x20"},
        {"a table goes below", "<div class='r'></div><table id='t'><tr><td>x</td></tr></table>", css, "t 0,30 10x20"},
        {"a rule goes between", "<div class='l'></div><hr id='h'/>", css + "#h{height:2px}", "h 80,0 120x2"},
    });
}

TEST(BlockFloats, TextFlowsAroundThemAlsoWhenItIsFormattedAgain)
{
    // Lines must come out the same whether or not the exact floats are kept for the paragraph.
    for (const uint32_t flags : {BRF_FULL_FEATURED, BRF_FULL_FEATURED & ~BRF_EXACT_FLOATS}) {
        const LaidOut left(std::string("<div class='l'></div>") + kText, kFloats, flags);
        // The lines at 0 and 20 begin above the float's end at 30, the one at 40 is free: 2 + 2 +
        // 3 words.
        EXPECT_EQ(left.linesOf("p"), "80+110 80+110 0+170");
        EXPECT_EQ(left.rectOf("p").height(), 60);

        const LaidOut centred(std::string("<div class='r'></div>") + kText,
                              std::string(kFloats) + "#p{width:120px; margin:0 auto}", flags);
        // The paragraph spans 40 to 160 and the float begins at 120, which leaves 80 pixels, room
        // for one word. Below it 120 pixels take two: 1 + 1 + 2 + 2 + 1 words in five lines.
        EXPECT_EQ(centred.linesOf("p"), "0+50 0+50 0+110 0+110 0+50");
        EXPECT_EQ(centred.rectOf("p").height(), 100);
    }
}

TEST(BlockFloats, AFloatInAParagraphReachesIntoTheNext)
{
    const std::string html = std::string("<p id='a' style='margin-top:7px'><span class='l'></span>x</p>") + kText;
    const LaidOut page(html, kFloats);
    EXPECT_EQ(page.rectOf("a"), (Rect{0, 7, 200, 27}));
    // The float spans 7 to 37 and the paragraph ends at 27, so 10 pixels stick out and push the
    // first line of the next paragraph aside.
    EXPECT_EQ(ldomRenderBoxAccess(page.byId("a")).getOverflowBottom(), 10);
    EXPECT_EQ(page.linesOf("p"), "80+110 0+170 0+110");

    EXPECT_EQ(LaidOut(html, kFloats, kContained).rectOf("a").height(), 30);
}

TEST(BlockFloats, MoreThanFiveBecomeAFootprint)
{
    const std::string css = ".l{float:left; width:10px; height:30px} .r{float:right; width:20px; height:50px}";
    std::string floats = "<div class='r'></div>";
    for (int i = 0; i < 4; ++i)
        floats += "<div class='l'></div>";

    const LaidOut five(floats + kText, css);
    EXPECT_EQ(intrusionOf(five, "p").size(), 5u);
    FloatIntrusion intrusion;
    intrusion.loadFromNode(five.byId("p"), 200);
    // Four left floats of 10 pixels reach to 40. The reach from the right edge is counted as
    // negative.
    EXPECT_EQ(intrusion.topFloatsReach(200, false), 40);
    EXPECT_EQ(intrusion.topFloatsReach(200, true), -20);

    // A sixth float replaces the single entries by one rectangle for each side: 5 x 10 = 50 wide
    // on the left, and 20 wide from 180 on the right.
    EXPECT_EQ(intrusionOf(LaidOut(floats + "<div class='l'></div>" + kText, css), "p"),
              (std::vector<FloatIntrusionEntry>{{0, 0, 50, 30, false, 0}, {180, 0, 20, 50, true, 0}}));
}

TEST(BlockFloats, ThousandsBeginANewRowNowAndThen)
{
    std::string words;
    // Ten fit in a row, so 2049 fill 204 rows and nine places of the row at 2040.
    for (int i = 0; i < 2049; ++i)
        words += "<b class='w'></b>";
    const LaidOut page(words + "<b class='w' id='a'></b><b class='w' id='b'></b><p/>",
                       ".w{float:left; width:20px; height:10px}");
    // The place at 180,2040 is still free, yet this float opens a row at 2050 and the next one
    // follows it there.
    EXPECT_EQ(page.rectOf("a"), (Rect{0, 2050, 20, 2060}));
    EXPECT_EQ(page.rectOf("b"), (Rect{20, 2050, 40, 2060}));
}

TEST(BlockFloats, AWordThatIsNotHyphenatedGoesBelowWhenItDoesNotFitBesideOne)
{
    const std::string css = std::string(kFloats) + "#p{hyphens:none}";
    // The word needs 150 pixels and has 120 beside the float. Two empty lines pass until the float
    // has ended, then 150 + 10 + 10 = 170 fit.
    EXPECT_EQ(LaidOut("<div class='l'></div><p id='p'>acknowledgement a</p>", css).linesOf("p"), "0+0 0+0 0+170");
    // With the float in the same paragraph the word is broken instead, after twelve characters.
    EXPECT_EQ(LaidOut("<p id='p'><span class='l'></span>acknowledgement</p>", css).linesOf("p"), "80+120 80+30");
}

TEST(BlockFloats, NoPageEndsBesideOne)
{
    // In the first case a line would fit from 80 to 100, but the float beside it ends at 110, so
    // the page ends above both. In the second the forced break waits for the float: the page ends
    // at 30 instead of 20.
    expectPages({
        {"lines", "<p>1<br/>2<br/>3<br/>4</p><div class='l'></div><p>1<br/>2</p>", kFloats, "0-80 80-120"},
        {"forced break", "<div class='l'></div><p>x</p><p style='page-break-before:always'>x</p>", kFloats,
         "0-30 30-50"},
    });
}

TEST(BlockFloats, ALabelOnABoxBeginsItsPage)
{
    const std::string css = ".n{margin-top:20px; page-break-inside:avoid} .l{float:left; margin-top:-10px} ";
    const std::string before = "<p>1<br/>2<br/>3</p><div class='n'>";
    const std::string border = css + ".n{border-top:1px solid}";
    // The box begins at 60 + 20 = 80 and is too high for the rest of the page. Its label stands 10
    // higher, so the new page starts at 70, or at 71 below a border. With a margin of 5 the label
    // would reach up to 55, into the text before it, and the page starts at the box, at 65.
    expectPages({
        {"among blocks", before + "<div class='l'>N</div><p>1<br/>2</p></div>", css, "0-70 70-120"},
        {"below a border", before + "<div class='l'>N</div><p>1<br/>2</p></div>", border, "0-71 71-121"},
        {"in a text", before + "<b class='l'>N</b>1<br/>2</div>", border, "0-71 71-121"},
        {"no room above", before + "<div class='l'>N</div><p>1<br/>2</p></div>", css + ".n{margin-top:5px}",
         "0-65 65-105"},
    });
}
