// In the fixed font a character is 10 x 20 pixels; the page is 200 x 100.
#include <gtest/gtest.h>

#include "render/block/block_layout.h"
#include "render/pages/page_split_context.h"
#include "style/block_rendering_flags.h"
#include "support/layout_cases.h"

namespace {

// Lays out small documents on the 200 x 100 page and compares boxes, lines and page ranges with
// numbers worked out by hand. Most tests are tables: a row holds a name, the document, its style
// and the expected result, and a last value replaces these flags. A row that clears a single flag
// shows what the flag does, usually beside a row with the same style and all flags. Boxes are
// written as left, top and size, pages as the stretch of the document they show.
constexpr uint32_t kAll = BRF_FULL_FEATURED;

} // namespace

TEST(BlockLayout, VerticalMargins)
{
    const char* two = "<p id='a'>x</p><p id='b'>x</p>";
    // b is the first and last child of a, so its margins can meet those of a on both sides.
    const char* nested = "<p>x</p><div id='a'><p id='b'>x</p></div><p id='c'>x</p>";
    // Touching margins become the largest positive plus the most negative one: 20 and 30 give 30,
    // 20 and -5 give 15, -10 and -5 give -10. One margin is never more than a page, so 500 counts
    // as 100. Padding keeps margins apart: a starts at 20 + 10 = 30, b at 30 + 2 + 30 = 62, and a
    // ends at 82 + 30 + 2 = 114. An empty block has no height to part its own margins, so 15, 15
    // and 10 give 15.
    expectBoxes({
        {"the larger wins", two, "#a{margin-bottom:20px} #b{margin-top:30px}", "a 0,0 200x20; b 0,50 200x20"},
        {"no collapsing", two, "#a{margin-bottom:20px} #b{margin-top:30px}", "a 0,0 200x20; b 0,70 200x20",
         kAll & ~BRF_MARGIN_COLLAPSING},
        {"mixed signs", two, "#a{margin-bottom:20px} #b{margin-top:-5px}", "a 0,0 200x20; b 0,35 200x20"},
        {"both negative", two, "#a{margin-bottom:-10px} #b{margin-top:-5px}", "a 0,0 200x20; b 0,10 200x20"},
        {"may not move up", two, "#b{margin-top:-5px}", "a 0,0 200x20; b 0,20 200x20",
         kAll & ~BRF_MOVE_UP_IN_MAIN_FLOW},
        {"at most a page", two, "#b{margin-top:500px}", "a 0,0 200x20; b 0,120 200x20"},
        {"through the parent", nested, "#a{margin:10px 0} #b{margin:30px 0}",
         "a 0,50 200x20; b 0,50 200x20; c 0,100 200x20"},
        {"not through padding", nested, "#a{margin:10px 0; padding:2px 0} #b{margin:30px 0}",
         "a 0,30 200x84; b 0,62 200x20; c 0,124 200x20"},
        {"through an empty block", "<p>x</p><div style='margin:15px 0'></div><p id='a'>x</p>", "#a{margin-top:10px}",
         "a 0,35 200x20"},
        {"above nothing but padding", "<p>x</p><div id='a'><div></div></div>",
         "#a{margin-top:10px; padding-bottom:5px}", "a 0,30 200x5"},
    });
}

TEST(BlockLayout, WidthsAndPlacement)
{
    const char* p = "<p id='a'>x</p>";
    // Percentages are of the 200 pixels around the box: 200 - 20 - 30 = 150. A content width gets
    // padding and border on top, 100 + 10 + 2 = 112. A box that does not fit beside its margins
    // keeps its width and loses margin: 150 wide, it starts at 50 instead of 190. Padding of 300
    // in 200 pixels is dropped, so the five characters stay on one line. Widths end at 32767, the
    // largest signed 16-bit number.
    expectBoxes({
        {"margins", p, "#a{margin:0 10% 0 30px}", "a 30,0 150x20"},
        {"centred", p, "#a{width:50%; margin:0 auto}", "a 50,0 100x20"},
        {"to the right", p, "#a{width:50%; margin:0 10px 0 auto}", "a 90,0 100x20"},
        {"auto margins off", p, "#a{width:50%; margin:0 auto}", "a 0,0 100x20", kAll & ~BRF_AUTO_MARGIN_PLACEMENT},
        {"widths off", p, "#a{width:50%; margin:0 auto}", "a 0,0 200x20", kAll & ~BRF_CSS_WIDTHS},
        {"content box", p, "#a{width:100px; padding:5px; border:1px solid}", "a 0,0 112x32"},
        {"border box", p, "#a{width:100px; padding:5px}", "a 0,0 100x30", kAll & ~BRF_CONTENT_BOX_SIZES},
        {"max-width", p, "#a{max-width:60px; margin:0 auto}", "a 70,0 60x20"},
        {"min-width wins", p, "#a{max-width:60px; min-width:80px}", "a 0,0 80x20"},
        {"right to left", "<p id='a' dir='RTL'>x</p>", "#a{width:50px; margin-right:20px}", "a 150,0 50x20"},
        {"too wide beside its margins", p, "#a{min-width:150px; margin:0 40px 0 190px}", "a 50,0 150x20"},
        {"too wide", p, "#a{width:300px; margin-left:20px}", "a 0,0 300x20"},
        {"sticks out", p, "#a{margin-left:-20px}", "a -20,0 220x20"},
        {"kept in the pass", p, "#a{margin-left:-20px}", "a 0,0 200x20", kAll & ~BRF_BEYOND_PASS_EDGES},
        {"kept in the container", p, "#a{width:300px; margin-left:20px}", "a 0,0 200x20",
         kAll & ~BRF_WIDER_THAN_CONTAINER},
        {"absurd width", p, "#a{width:8000000px}", "a 0,0 32767x20"},
        {"rule", "<hr id='a'/>", "#a{width:50%; height:3px; margin:0 auto}", "a 50,0 100x3", BRF_ENHANCED_LAYOUT},
        {"no room for padding", "<p id='a'>xx xx</p>", "#a{padding:0 150px}", "a 0,0 200x20"},
    });
}

TEST(BlockLayout, PicturesAsBlocks)
{
    const std::string source = "src='data:image/gif;base64,R0lGODlhAwACAIAAAAAAAP///ywAAAAAAwACAAACAoRfADs='"; // 3 x 2
    const std::string picture = "<img id='a' " + source + "/><p id='b'>x</p>";
    // The size given in the attributes counts for the proportions, here 10 to 1, in place of the 3
    // to 2 of the file.
    const std::string sized = "<img id='a' width='600' height='60' " + source + "/><p id='b'>x</p>";
    const std::string block = "img{display:block}";
    // The width comes first and the height follows from it: 30% of 200 is 60, and 60 x 2 / 3 is
    // 40. The line the picture stands in adds 4, hence 44. 600 x 60 shrinks to 200 x 20 and
    // becomes 24 high in the same way. A picture that can't be loaded ignores its attributes and
    // takes a small fixed place.
    expectBoxes({
        {"percent", picture, block + "#a{width:30%}", "a 0,0 60x44; b 0,44 200x20"},
        {"centred", picture, block + "#a{width:30%; margin:0 auto}", "a 70,0 60x44; b 0,44 200x20"},
        {"limited", picture, block + "#a{width:300px; max-width:30%; margin-left:auto}",
         "a 140,0 60x44; b 0,44 200x20"},
        {"beside margins", picture, block + "#a{width:30%; margin:0 20%}", "a 40,0 60x44; b 0,44 200x20"},
        {"wider than the page", sized, block, "a 0,0 200x24; b 0,24 200x20"},
        {"missing", "<img id='a' width='150' height='60' src='x'/><p id='b'>x</p>", block,
         "a 0,0 16x20; b 0,20 200x20"},
    });
}

TEST(BlockLayout, Heights)
{
    const char* p = "<p id='a'>x</p><p id='b'>x</p>";
    const char* div = "<div id='a'><p>x</p></div><p id='b'>x</p>";
    // Padding comes on top of a height, 50 + 10 = 60. A maximum cuts a height down, 90 to 40, but
    // the content is never cut: a height of 5 leaves the line its 20.
    expectBoxes({
        {"paragraph", p, "#a{height:50px; padding:5px 0}", "a 0,0 200x60; b 0,60 200x20"},
        {"container", div, "#a{height:50px; padding:5px 0}", "a 0,0 200x60; b 0,60 200x20"},
        {"never below the content", div, "#a{height:5px}", "a 0,0 200x20; b 0,20 200x20"},
        {"limits", div, "#a{height:90px; max-height:40px}", "a 0,0 200x40; b 0,40 200x20"},
        {"min-height alone", p, "#a{min-height:30px}", "a 0,0 200x30; b 0,30 200x20"},
        {"heights off", p, "#a{height:50px}", "a 0,0 200x20; b 0,20 200x20", kAll & ~BRF_CSS_HEIGHTS},
        {"empty line", "<empty-line id='a'></empty-line>", "#a{display:block; line-height:150%}", "a 0,0 200x30"},
    });
}

TEST(BlockLayout, ListMarkers)
{
    const char* css = "li{display:list-item; list-style-type:decimal; list-style-position:outside}";
    const LaidOut outside("<ol><li id='a'>x</li><li id='b'><p id='c'>x</p></li></ol>", css);
    // The width of a marker is not fixed here, so it is read from the result and only has to be
    // above 0. The other rectangles are compared with it.
    const int room = outside.rectOf("a").left;
    EXPECT_GT(room, 0);
    // An item that holds only text begins behind its marker. One that holds blocks begins at 0,
    // and its child is moved instead.
    EXPECT_EQ(outside.rectOf("a"), (Rect{room, 0, 200, 20}));
    EXPECT_EQ(outside.rectOf("b"), (Rect{0, 20, 200, 40}));
    EXPECT_EQ(outside.rectOf("c"), (Rect{room, 20, 200, 40}));

    const LaidOut centred("<ol style='text-align:center'><li id='b'> <p id='c'>x</p></li></ol>", css);
    EXPECT_EQ(centred.rectOf("c").left, 0);
    // In centred text the marker is part of the first line and no room is kept for it. The
    // paragraph therefore remembers the item whose marker it has to draw.
    EXPECT_EQ(ldomRenderBoxAccess(centred.byId("c")).getListItemNode(), centred.byId("b")->nodeIndex());

    // An item without content is still one line high, for its marker.
    EXPECT_EQ(LaidOut("<ol><li id='a'><div></div></li></ol>", css).rectOf("a").height(), 20);
}

TEST(BlockLayout, ANegativeIndentHangsIntoThePadding)
{
    const LaidOut page("<p id='a'>xxxxxxxxxxxxxxxxxxx xxx</p>", "#a{padding-left:30px; text-indent:-30px}");
    // The first line begins at 30 - 30 = 0 and so has all 200 pixels, enough for the word of 190.
    // Without the hanging indent it would have only 170. The second line begins at the padding.
    EXPECT_EQ(page.linesOf("a"), "0+190 30+30");
}

TEST(BlockLayout, SpaceThatLeavesNoRoomForWordsGivesWay)
{
    // The word is 60 wide. A left margin of 150 leaves 50 and is dropped altogether, while 120
    // leaves 80 and stays. Of two margins of 90 the right one goes, as 110 are then enough.
    // Padding shrinks only as far as it must: 400 to 140, and 300 on both sides to 70 each. A
    // width of 20 grows to 60.
    const struct {
        const char* css;
        Rect paragraph; // in a page of 200 pixels
    } cases[] = {
        {"#a{margin-left:150px}", {0, 0, 200, 20}},   {"#a{margin:0 90px}", {90, 0, 200, 20}},
        {"#a{margin-left:120px}", {120, 0, 200, 20}}, {"#a{padding-left:400px}", {140, 0, 200, 20}},
        {"#a{padding:0 300px}", {70, 0, 130, 20}},    {"#a{width:20px}", {0, 0, 60, 20}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(LaidOut("<div id='a'><p id='p'>xxxxxx</p></div>", c.css).rectOf("p"), c.paragraph) << c.css;
}

TEST(BlockLayout, AnEmptyLineIsOnePieceForThePages)
{
    const LaidOut page("<div id='a'><empty-line></empty-line><empty-line></empty-line></div>",
                       "empty-line{display:block; line-height:150%}", kAll);
    PageSplitContext context(nullptr, 100);
    // The page has been laid out already. This second pass is made only to get at the lines handed
    // to the page splitter, of which there must be one for each empty line, though each is 30
    // high.
    layoutBlockElement(context, page.byId("a"), {.width = 200});
    EXPECT_EQ(context.lines().size(), 2u);
}

TEST(BlockLayout, PageBreaks)
{
    // The second paragraph begins at 80, so just one of its lines fits on the first page.
    const char* fiveLines = "<p>1<br/>2<br/>3<br/>4</p><p id='a'>1<br/>2<br/>3<br/>4<br/>5</p>";
    const char* twoBlocks = "<p id='a'>x</p><p id='b'>x</p>";
    const char* heading = "<p>1<br/>2<br/>3</p><p id='a'>x</p><p id='b'>1<br/>2</p>";
    // The box spans 60 to 120, across the page end at 100, yet is low enough to fit on one page.
    const char* group = "<p>1<br/>2<br/>3</p><div id='a'><p>x</p><p>1<br/>2</p></div><p>1<br/>2<br/>3</p>";
    // Two orphans are not to be had between 80 and 100, so the page ends at 80. Six lines with two
    // widows also break at 80, since a break at 100 would leave one line. A margin next to a break
    // belongs to no page, hence 80 and then 110, but one behind a forced break is kept: 20-50 is
    // 10 of margin and 20 of text. Two forced breaks at one place make one, and a page that would
    // show only a blank line is left out unless it has a background picture.
    expectPages({
        {"anywhere", fiveLines, "#a{orphans:1; widows:1}", "0-100 100-180"},
        {"orphans", fiveLines, "#a{orphans:2; widows:1}", "0-80 80-180"},
        {"widows", "<p id='a'>1<br/>2<br/>3<br/>4<br/>5<br/>6</p>", "#a{orphans:1; widows:2}", "0-80 80-120"},
        {"a paragraph kept whole", fiveLines, "#a{page-break-inside:avoid}", "0-80 80-180"},
        {"a container kept whole", group, "#a{page-break-inside:avoid}", "0-60 60-160 160-180"},
        {"heading and text", heading, "#a{page-break-after:avoid; margin:5px 0 15px}", "0-65 65-140"},
        {"a margin at a break is dropped", fiveLines, "#a{margin-top:30px}", "0-80 110-210"},
        {"behind a rule", "<p>1<br/>2<br/>3<br/>4</p><hr id='a'/><p>x</p>", "#a{display:block; border-top:1px solid}",
         "0-81 81-101"},
        {"forced before", twoBlocks, "#a{margin-bottom:30px} #b{page-break-before:always; margin-top:10px}",
         "0-20 20-50"},
        {"forced after", twoBlocks, "#a{page-break-after:always; margin-bottom:30px}", "0-20 20-40"},
        {"forced twice", twoBlocks, "#a{page-break-after:always} #b{page-break-before:always}", "0-20 20-40"},
        {"forced behind avoid", twoBlocks,
         "#a{page-break-inside:avoid; padding-bottom:1px} #b{page-break-before:always}", "0-21 21-41"},
        {"forced behind avoid, right to left", "<div dir='rtl'><div id='a'><p>x</p></div><p id='b'>x</p></div>",
         "#a{page-break-inside:avoid} #b{page-break-before:always}", "0-20 20-40"},
        {"forced at the start", twoBlocks, "#a{page-break-before:always}", "0-40", kAll & ~BRF_BREAK_WITHOUT_CONTENT},
        {"forced behind a table", "<table><tr><td>x</td></tr></table><p id='b'>x</p>", "#b{page-break-before:always}",
         "0-20 20-40", kAll & ~BRF_BREAK_WITHOUT_CONTENT},
        {"in a line higher than a page between the lines of its box",
         "<p>x</p><p><span id='a'>1<br/>2<br/>3<br/>4<br/>5<br/>6</span></p>",
         "#a{display:inline-block; padding-top:10px}", "0-90 90-150"},
        {"what a height adds ends with the page", twoBlocks, "#a{height:110px}", "0-100 110-130"},
        {"around a blank line", "<p>x</p><p id='a'>&#160;</p><p id='b'>x</p>",
         "#a{page-break-before:always} #b{page-break-before:always}", "0-20 40-60"},
        {"around a blank line on a picture", "<p>x</p><p id='a'>&#160;</p><p id='b'>x</p>",
         "#a{page-break-before:always; background-image:url(a.png)} #b{page-break-before:always}", "0-20 20-40 40-60"},
        {"around a block within a line", "<p>x</p><p id='a'><i><b id='c'>x</b></i></p><p id='b'>x</p>",
         "#a{page-break-before:always} #b{page-break-before:always} #c{display:block}", "0-20 20-40 40-60"},
        {"forced by an empty block behind each chapter", "<p>x</p><p id='a'/><p id='b'>x</p><p id='a'/>",
         "#a{page-break-after:always} #b{page-break-before:always}", "0-20 20-40"},
    });
}

TEST(BlockLayout, FootnotesStandBelowTheLineThatCitesThem)
{
    const char* css = "#n{-zr-hint:footnote-inpage; page-break-before:always} #f{float:left}";
    // The brackets hold the part of the document shown at the foot of that page. The note also
    // keeps its own place in the text, where the forced break gives it a page. A link without #
    // leads elsewhere and brings no note along.
    expectPages({
        {"paragraph", "<p>1<br/>2<a href='#n'><b>*</b></a><br/>3<br/>4</p><p id='n'>note</p>", css,
         "0-60[80-100] 60-80 80-100"},
        {"container", "<p><a href='#n'>*</a></p><div id='n'><p>1</p><p>2</p></div>", css, "0-20[20-60] 20-60"},
        {"from a float", "<p>x<span id='f'><a href='#n'>*</a></span></p><p id='n'>note</p>", css, "0-20[20-40] 20-40"},
        {"a link out of the book", "<p><a href='n'>*</a></p><p id='n'>note</p>", css, "0-20 20-40"},
    });
}
