/*
 * Draws small documents into a buffer and compares the pixels, as text, with pictures written out
 * in the tests. TinyPage lays a book out and prepares a white buffer; its draw() hands the rows of
 * the clip to drawDocumentNode as the band, so a test sets the clip first and then names the
 * document row to start from. Some tests look instead at the texts that FixedFont recorded, to
 * learn what was drawn and where. The last one asks measureNodeInk how far the ink stays from the
 * edges of a box.
 */
#include "render/drawing/node_drawing.h"

#include "dom/page/highlight.h"
#include "dom/tree/node.h"
#include "graphics/color_draw_buf.h"
#include "render/block/stacked_children.h"
#include "support/gray_pictures.h"
#include "support/styled_document.h"

namespace {

// Two by two gray pixels, the top left one black.
const std::string kTile =
    "background-image: url(data:image/png;base64,"
    "iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAAAAABX3VL4AAAADklEQVR4nGNg6GDo6AAAA74BmYJAwJQAAAAASUVORK5CYII=);";

constexpr int kPageHeight = 10000;

std::string rows(int count, const std::string& row)
{
    std::string picture;
    while (count-- > 0)
        picture += row + '\n';
    return picture;
}

// A page of a book whose characters are 4 pixels wide and 6 high, on lines of 8.
class TinyPage {
public:
    TinyPage(const std::string& markup, const std::string& css, int width, int height, int pageHeight = kPageHeight)
        : book(markup, css, {.width = width, .pageHeight = pageHeight, .fontSize = 8}), buffer(width, height, 32)
    {
        book.layOut();
        buffer.clearTo(0xFFFFFF);
        buffer.setBackground(0xFFFFFF);
        buffer.setForeground(0);
    }

    // Draws the document from `start` on into the rows of the clip.
    std::string draw(int start = 0, const ldomHighlightSpanList* marks = nullptr)
    {
        // Document row `start` lands on the top row of the clip: with start 8 and a clip from row
        // 1 the origin is -7. The buffer is not wiped here, so a second drawing goes over the
        // first.
        const Rect band = buffer.clipRect();
        drawDocumentNode(book->rootElement(), buffer,
                         {.bandTop = band.top,
                          .bandHeight = band.height(),
                          .origin = {0, band.top - start},
                          .pageHeight = kPageHeight,
                          .marks = marks});
        return pictureOf(buffer);
    }

    StyledDocument book;
    LVColorDrawBuf buffer;
};

std::string backgroundOf(const std::string& css)
{
    return TinyPage("<div></div>", "div { height: 3px; " + kTile + css + "}", 5, 3).draw();
}

} // namespace

TEST(NodeDrawing, PaintsBackgroundThenBorderThenText)
{
    TinyPage page("<p>a</p>", "p { background-color: #888; border: 1px solid #555; padding: 1px }", 9, 12);
    // Border, padding, a line of 8, padding and border make 12 rows; the glyph fills the first 6
    // of its line.
    EXPECT_EQ(page.draw(), rows(1, "+++++++++") + rows(1, "+:::::::+") + rows(6, "+:####::+") + rows(3, "+:::::::+") +
                               rows(1, "+++++++++"));
    EXPECT_EQ(page.buffer.backgroundColor(), 0xFFFFFFu);
}

TEST(NodeDrawing, FormatsOnlyWhatReachesIntoTheBand)
{
    TinyPage page("<p>a</p><p>bb</p><p>ccc</p>", "", 12, 10);
    page.buffer.setClipRectangle({0, 1, 12, 9});
    EXPECT_EQ(page.draw(8), rows(1, "            ") + rows(6, "########    ") + rows(3, "            "));
    EXPECT_EQ(FixedFont::takeDrawnTexts().size(), 1u);
}

TEST(NodeDrawing, FindsAmongManyBlocksAllThatReachIntoTheBand)
{
    const auto many = [](const std::string& odd) {
        std::string markup;
        for (int i = 0; i < 40; ++i)
            markup += i == 20 ? odd : "<p>" + std::string(size_t(1 + i % 3), 'a') + "</p>";
        return markup;
    };
    // Each of these disturbs the plain sequence of tops and bottoms that a search could lean on:
    // no height, no display, a place far above its neighbours, or content or a float that hangs
    // out below.
    const char* const oddOnes[] = {
        "<p style='height: 0'></p>",
        "<p style='display: none'>a</p>",
        "<p style='margin-top: -30px; margin-bottom: 30px; text-align: right'>a</p>",
        "<div style='height: 8px; text-align: right'><p>a</p><p>a</p><p>a</p></div>",
        "<div style='float: right; width: 4px; height: 40px; background-color: #888'></div>",
    };
    constexpr int kWidth = 20;
    constexpr int kBand = 11;
    for (const char* odd : oddOnes) {
        // One drawing of the whole document is the measure for 300 bands of 11 rows. A row is
        // kWidth + 1 characters long because of the line break, so the band from `start` begins at
        // character start * 21.
        const std::string whole = TinyPage(many(odd), "", kWidth, 320).draw();
        TinyPage page(many(odd), "", kWidth, kBand);
        page.buffer.setSkipClippedGlyphs(false); // these bands are no pages
        for (size_t start = 0; start < 300; ++start) {
            page.buffer.clearTo(0xFFFFFF);
            ASSERT_EQ(page.draw(int(start)), whole.substr(start * (kWidth + 1), kBand * (kWidth + 1))) << odd << start;
        }
    }
    TinyPage plain(many("<p>a</p>"), "", kWidth, kBand);
    // Blocks are 8 rows high: row 80 opens block 10, and row 97 lies in block 12, which spans 96
    // to 104, so the range ends before 13.
    const ChildRange range = childrenReaching(*plain.book->positionFromString(U"/html/body").node(), 80, 97);
    EXPECT_EQ(std::pair(range.first, range.end), std::pair(10, 13));
}

TEST(NodeDrawing, ShowsOfABoxHigherThanThePageOnlyThatPage)
{
    TinyPage page("<p><span>aaa<br>b<br>ccc</span></p>", "span { display: inline-block }", 12, 24, 8);
    page.buffer.setClipRectangle({0, 8, 12, 16});
    EXPECT_EQ(page.draw(8), rows(8, "            ") + rows(6, "####        ") + rows(10, "            "));
}

TEST(NodeDrawing, ShowsALineThatAPageEndCutsWholeOnOneOfTheTwo)
{
    // The rows left free above and below the clip show glyphs that cross its edges.
    const auto page = [](int start, int end) {
        TinyPage page("<p>a<br>b</p>", "", 4, 24);
        page.buffer.setClipRectangle({0, 8, 4, 8 + end - start});
        return page.draw(start);
    };
    const auto blank = [](int count) { return rows(count, "    "); };
    const std::string letter = rows(6, "####");
    // The second line takes rows 8 to 15. A page that ends at 13 has most of it and draws it
    // whole, past the clip, and the page from 13 on leaves it out. With the end at 9 it is the
    // other way round, and the letter starts one row above the clip.
    EXPECT_EQ(page(0, 13), blank(8) + letter + blank(2) + letter + blank(2));
    EXPECT_EQ(page(13, 16), blank(24));
    EXPECT_EQ(page(0, 9), blank(8) + letter + blank(10));
    EXPECT_EQ(page(9, 16), blank(7) + letter + blank(11));
}

TEST(NodeDrawing, ClosesACollapsedBorderWhereThePageEndsBetweenRows)
{
    const char* table = "<table><tbody><tr><td></td><td></td></tr></tbody><tr><td></td><td></td></tr></table>";
    const char* css = "table { border-collapse: collapse } td { border: 1px solid; padding: 2px }";
    const std::string line = rows(1, "###########");
    const std::string inside = "#    #    #";
    // Five rows end right between the two table rows, so a closing line is drawn in the last of
    // them, and the next page opens with a line too. Four rows end inside a table row, and nothing
    // is closed.
    EXPECT_EQ(TinyPage(table, css, 11, 5).draw(), line + rows(3, inside) + line);
    EXPECT_EQ(TinyPage(table, css, 11, 5).draw(5), line + rows(4, inside));
    EXPECT_EQ(TinyPage(table, css, 11, 4).draw(), line + rows(3, inside));
}

TEST(NodeDrawing, LeavesOutAHiddenBlockButNotItsVisibleContent)
{
    TinyPage page("<p>a<b>b</b></p>",
                  "p { visibility: hidden; background-color: #888; border-left: 1px solid } b { visibility: visible }",
                  10, 6);
    // The hidden paragraph keeps its room: 1 for the border and 4 for the letter a stand before b.
    EXPECT_EQ(page.draw(), rows(6, "     #### "));
}

TEST(NodeDrawing, KeepsOverflowingContentAboveTheNextBackground)
{
    TinyPage page("<div><div class='float'>a<br>b</div><p></p></div><div class='next'></div>",
                  "p { height: 8px } .float { float: right } .next { height: 8px; background-color: #888 }", 10, 14);
    // The float is 16 rows high in a block of 8 and must still lie on top of the background that
    // starts at row 8.
    EXPECT_EQ(page.draw(), rows(6, "      ####") + rows(2, "          ") + rows(6, "::::::####"));
}

TEST(NodeDrawing, SetsMarkersBeforeTheTextOfItems)
{
    const std::string css = "ol { list-style-type: decimal; list-style-position: outside } li { display: list-item }";
    TinyPage page("<ol><li>a</li><li><p>b</p></li><li style='visibility: hidden'>c</li></ol>", css, 80, 24);
    page.draw();

    const std::vector<DrawnText> texts = FixedFont::takeDrawnTexts();
    ASSERT_EQ(texts.size(), 4u);
    // Texts come in pairs, marker then text; the hidden third item gives neither, hence four.
    for (const int item : {0, 1}) {
        const DrawnText& marker = texts[size_t(2 * item)];
        const DrawnText& text = texts[size_t(2 * item + 1)];
        EXPECT_TRUE(marker.text.starts_with(std::to_string(item + 1) + "."));
        EXPECT_EQ(Point(marker.x, marker.y), Point(0, 8 * item));
        EXPECT_EQ(Point(text.x, text.y), Point(texts[1].x, marker.y));
        EXPECT_GT(text.x, 8);
    }
}

TEST(NodeDrawing, SetsAMarkerBesideAFirstParagraphThatHasAMargin)
{
    const std::string css =
        "li { display: list-item; list-style: disc outside; margin-top: 2px } p { margin-top: 6px }";
    TinyPage page("<p>a</p><ul><li><p>b</p></li></ul>", css, 80, 40);
    page.draw();

    const std::vector<DrawnText> texts = FixedFont::takeDrawnTexts();
    ASSERT_EQ(texts.size(), 3u);
    // The paragraph's margin of 6 is larger than the item's 2 and moves the text down; the marker
    // has to move with it.
    EXPECT_EQ(texts[1].y, texts[2].y);
}

TEST(NodeDrawing, SetsAMarkerOnTheBaselineOfTheFirstLine)
{
    const std::string css = "li { display: list-item; list-style: disc outside } span { line-height: 20px }";
    TinyPage page("<ul><li><span>a</span></li><li><p><span>b</span></p></li></ul>", css, 80, 60);
    page.draw();

    const std::vector<DrawnText> texts = FixedFont::takeDrawnTexts();
    ASSERT_EQ(texts.size(), 4u);
    EXPECT_GT(texts[1].y, 0);
    EXPECT_EQ(texts[0].y, texts[1].y);
    EXPECT_EQ(texts[2].y, texts[3].y);
}

TEST(NodeDrawing, InvertsMarksGivenInDocumentCoordinates)
{
    TinyPage page("<p>a</p><p>bc</p>", "p { padding-left: 1px }", 10, 8);
    ldomHighlightSpanList marks;
    // The letter c stands 1 + 4 = 5 pixels in. Inverted, its 6 black rows turn white and the 2
    // empty rows of the line turn black.
    marks.add({{5, 8}, {9, 8}, 1});
    EXPECT_EQ(page.draw(8, &marks), rows(6, " ####     ") + rows(2, "     #### "));
}

TEST(NodeBackground, IsRepeatedPlacedAndSized)
{
    // The box is 5 x 3 and the tile 2 x 2. Placed right and bottom, a tile starts at column 3 and
    // row 1, and repeating fills the rest from there. Sized to cover, the tile becomes 5 x 5 and
    // its black pixel 3 wide.
    const std::pair<std::string, std::string> cases[] = {
        {"", "#:#:#\n:::::\n#:#:#\n"},
        {"background-position: right bottom", ":::::\n:#:#:\n:::::\n"},
        {"background-repeat: repeat-x", "#:#:#\n:::::\n     \n"},
        {"background-repeat: repeat-y; background-position: center top", " #:  \n ::  \n #:  \n"},
        {"background-repeat: no-repeat; background-position: right bottom", "     \n   #:\n   ::\n"},
        {"background-repeat: no-repeat; background-size: 4px auto", "##:: \n##:: \n:::: \n"},
        {"background-size: 8000000px auto", "#####\n#####\n#####\n"},
        {"background-image: url(data:image/gif;base64,R0lGODlhAAAAAAAAACwAAAAAAAAAAAACADs=)",
         rows(3, "     ")}, // 0 x 0
        {"background-image: url(data:image/webp;base64,UklGRgAAAABXRUJQ)", rows(3, "     ")},
        {"background-size: cover", "###::\n###::\n###::\n"},
    };
    for (const auto& [css, picture] : cases)
        EXPECT_EQ(backgroundOf(css), picture) << css;
}

TEST(NodeBackground, ATileOfGigapixelsIsLeftOut)
{
    // A tile of 30000 x 30000 has 900 million pixels. A box 40000 wide needs it more than once and
    // stays empty; a box of 5 x 3 lies within one tile and shows its black corner.
    const std::string size = "background-size: 30000px 30000px; width: ";
    TinyPage repeated("<div></div>", "div { height: 3px; " + kTile + size + "40000px }", 5, 3);
    EXPECT_EQ(repeated.draw(), rows(3, "     "));
    TinyPage single("<div></div>", "div { height: 3px; " + kTile + size + "5px }", 5, 3);
    EXPECT_EQ(single.draw(), rows(3, "#####"));
}

TEST(NodeBackground, KeepsItsPhaseFarDownATallBox)
{
    TinyPage page("<div></div>", "div { height: 5000px; " + kTile + "}", 3, 4);
    page.buffer.setClipRectangle({0, 1, 3, 3});
    // Row 4001 is odd and therefore gray throughout; 4002 brings the black pixels again.
    EXPECT_EQ(page.draw(4001), "   \n:::\n#:#\n   \n");
}

TEST(NodeBackground, OfTheBodyCoversThePageButNotForAFootnote)
{
    TinyPage page("<div></div>", "div { height: 9px } body { " + kTile + "}", 2, 3);
    page.buffer.setClipRectangle({0, 1, 2, 2});
    // An excerpt paints the body's background only inside the clip of one row, whereas the page
    // drawn after it fills the buffer and then puts the clip back.
    drawDocumentNode(page.book->rootElement(), page.buffer,
                     {.bandTop = 1, .bandHeight = 1, .origin = {0, -3}, .pageHeight = kPageHeight, .isExcerpt = true});
    EXPECT_EQ(pictureOf(page.buffer), "  \n::\n  \n");
    EXPECT_EQ(page.draw(), "#:\n::\n#:\n");
    EXPECT_EQ(page.buffer.clipRect(), (Rect{0, 1, 2, 2}));
}

TEST(NodeInk, IsMeasuredFromTheEdgesOfTheBox)
{
    StyledDocument book("<p id='framed'>ab</p><p id='hidden'>a</p>",
                        "#framed { padding: 3px; border-top: 1px solid } #hidden { visibility: hidden }");
    book.layOut(100, 100);

    Rect insets;
    EXPECT_TRUE(measureNodeInk(book.byId("framed"), insets, false));
    // The border at the top spans the box, so only the bottom has room: 3 of padding and 4 under
    // the glyphs.
    EXPECT_EQ(insets, (Rect{0, 0, 0, 7}));
    EXPECT_TRUE(measureNodeInk(book.byId("framed"), insets, false, false, true));
    // With the last flag set the border does not count. The text begins 3 pixels in and takes 20,
    // which leaves 100 - 23 = 77 at the right.
    EXPECT_EQ(insets, (Rect{3, 4, 77, 7}));
    // A call that finds no ink leaves the insets as they were.
    EXPECT_FALSE(measureNodeInk(book.byId("hidden"), insets, false));
    EXPECT_EQ(insets, (Rect{3, 4, 77, 7}));
    EXPECT_TRUE(measureNodeInk(book.byId("hidden"), insets, true));
    EXPECT_EQ(insets, (Rect{0, 0, 90, 4}));
}
