// From positions to places on the page, and back.
#include <gtest/gtest.h>

#include "dom/page/highlight.h"
#include "dom/page/hit_test.h"
#include "dom/place/range.h"
#include "support/styled_document.h"

namespace {

using Rects = std::vector<Rect>;

// Two lines from 10, 5: "aaa bbb ccc" and "ddd eee"; 30 pixels lower a second paragraph.
const char* const kTwoParagraphs = "<p id='a'>aaa <b id='b'>bbb</b> ccc ddd eee</p><p id='c'>fff<i id='i'>x</i></p>";
// The page is 200 wide, and 70 of padding leaves 130, room for 13 letters. "aaa bbb ccc" takes 110
// and a further " ddd" would need 150, so ddd opens the second line. The lines end at 45, and the
// margin of 30 puts the second paragraph at 75.
const char* const kStyles = "#a { padding: 5px 60px 0 10px; margin-bottom: 30px } i { display: none }";

// Each TEST_P runs once per set of block rendering flags, and the expected numbers are the same
// for both, so a change to one layout that shifts a pixel shows up here.
class Geometry : public testing::TestWithParam<uint32_t> {
protected:
    Geometry() { book.layOut(); }

    // The child index counts text nodes too: in "a", 0 is "aaa ", 1 is the b element and 2 is "
    // ccc ddd eee", where ddd starts at offset 5 and the text ends at 12.
    ldomXPointerEx at(const char* id, int child, int offset) const { return {book.byId(id)->childAt(child), offset}; }

    static Rect rectOf(const ldomXPointerBase& position, bool extended = true)
    {
        Rect rect;
        EXPECT_TRUE(position.computeRect(rect, extended));
        return rect;
    }
    static Rects lineRectsOf(const ldomXRange& range)
    {
        LVValueArray<Rect> rects;
        range.collectLineRects(rects);
        return {rects.begin(), rects.end()};
    }

    StyledDocument book{kTwoParagraphs, kStyles, {.pageHeight = 500, .blockRenderingFlags = GetParam()}};
};

INSTANTIATE_TEST_SUITE_P(BothLayouts, Geometry, testing::Values(BRF_FULL_FEATURED, BRF_LEGACY));

TEST_P(Geometry, APositionHasTheRectangleOfItsCharacter)
{
    EXPECT_EQ(rectOf(at("a", 0, 1)), (Rect{20, 5, 30, 25}));
    // Without the extension the rectangle is a caret one pixel wide at the left edge of the
    // letter, 20 to 21, instead of the letter's own 20 to 30.
    EXPECT_EQ(rectOf(at("a", 0, 1), false), (Rect{20, 5, 21, 25}));
    EXPECT_EQ(rectOf(at("a", 2, 5)), (Rect{10, 25, 20, 45}));
    EXPECT_EQ(rectOf(at("a", 2, 12)), (Rect{80, 25, 81, 45})); // behind the last word
    // A position on an element takes the place of what its offset points at: the first letter of b
    // here, and child 1 of the body, the whole second paragraph, in the next check.
    EXPECT_EQ(rectOf({book.byId("b"), 0}), (Rect{50, 5, 60, 25}));
    EXPECT_EQ(rectOf({book.body(), 1}), book.rectOf("c"));
    // Text that is not displayed and an unset position both answer with -1, -1, so callers have to
    // test for that before they use the point.
    EXPECT_EQ(at("i", 0, 0).screenPoint(), (Point{-1, -1}));
    EXPECT_EQ(ldomXPointerBase().screenPoint(), (Point{-1, -1}));
}

TEST_P(Geometry, ARangeHasARectangleInEachOfItsLines)
{
    // The range crosses from one text node into another, but both parts stand in one line and are
    // joined: from 20, the second a, to 70, the left edge of the letter at the end offset.
    EXPECT_EQ(lineRectsOf({at("a", 0, 1), at("b", 0, 2)}), (Rects{{20, 5, 70, 25}}));
    EXPECT_EQ(lineRectsOf({at("b", 0, 0), at("c", 0, 2)}),
              (Rects{{50, 5, 120, 25}, {10, 25, 80, 45}, {0, 75, 20, 95}}));

    Rect rect;
    bool isSingleLine = false;
    // Here the letter at the end offset counts too, so the rectangle ends at 80, where the line
    // rectangles of a range with the same end stop at 70.
    EXPECT_TRUE(ldomXRange(at("b", 0, 0), at("b", 0, 2)).computeSpanRect(rect, isSingleLine));
    EXPECT_EQ(rect, (Rect{50, 5, 80, 25}));
    EXPECT_TRUE(isSingleLine);
    EXPECT_TRUE(ldomXRange(at("a", 2, 1), at("a", 2, 7)).computeSpanRect(rect, isSingleLine));
    // As soon as the range touches two lines, the rectangle takes the full width of the block,
    // padding included, and not the extent of the words: 0 to 200.
    EXPECT_EQ(rect, (Rect{0, 5, 200, 45}));
    EXPECT_FALSE(isSingleLine);
    EXPECT_FALSE(ldomXRange(at("b", 0, 2), at("b", 0, 0)).computeSpanRect(rect, isSingleLine));
}

TEST_P(Geometry, SpansRunForwardsAndAreNeverEmpty)
{
    ldomXRangeList ranges;
    // This range is given back to front. Its span still begins at the earlier place, 20, 5, and
    // ends at 20, 25; the equal x does not make it empty because the lines differ.
    ranges.add(new ldomXRange(at("a", 2, 6), at("a", 0, 1), 1));
    // Start and end are the same place, so no span comes of it, and the count below is 2 for three
    // ranges.
    ranges.add(new ldomXRange(at("a", 0, 1), at("a", 0, 1), 1));
    ranges.add(new ldomXRange(at("b", 0, 0), at("b", 0, 3), 16));
    ldomHighlightSpanList spans;
    ranges.buildHighlightSpans(spans);
    ASSERT_EQ(spans.count(), 2);
    EXPECT_EQ(spans[0], (ldomHighlightSpan{{20, 5}, {20, 25}, 1}));
    // With flag 16 the end is the bottom right corner of a box, 80, 25. With flag 1 above, the
    // end's y is the top of the last line.
    EXPECT_EQ(spans[1], (ldomHighlightSpan{{50, 5}, {80, 25}, 16}));
}

TEST(GeometryOfMarks, AMarkOverLinesOfATableCellLeavesOutTheCellsBesideIt)
{
    StyledDocument book(
        "<table><tr><td>aaa<br/>bbb</td><td id='marked'>cc<br/>dddd</td><td>ee<br/>ff</td></tr></table>",
        "td { padding: 0 }");
    book.layOut(400, 500);
    ldomXRangeList ranges;
    // A range made from a node alone covers that node and carries kPlainMark, which the spans take
    // over.
    ranges.add(new ldomXRange(book.byId("marked")));
    ldomHighlightSpanList spans;
    ranges.buildHighlightSpans(spans);

    const Rect cell = book.rectOf("marked");
    ASSERT_EQ(spans.count(), 2);
    // A single span flowing from the first line to the second would run over the neighbouring
    // cells, so each line of the cell gets its own: 20 wide for cc, 40 for dddd.
    EXPECT_EQ(spans[0], (ldomHighlightSpan{{cell.left, cell.top}, {cell.left + 20, cell.top}, ldomXRange::kPlainMark}));
    EXPECT_EQ(spans[1],
              (ldomHighlightSpan{{cell.left, cell.top + 20}, {cell.left + 40, cell.top + 20}, ldomXRange::kPlainMark}));
}

TEST(GeometryOfMarks, TheParagraphsOfACaptionAreItsLines)
{
    StyledDocument book("<table><caption id='all'><p>aaa</p><div><p id='p'>bbb</p></div></caption>"
                        "<tr><td>ccc ddd</td></tr></table>",
                        "caption { text-align: left; padding: 0 }");
    book.layOut(400, 500);
    const Rect caption = book.rectOf("all");
    const ldomXPointerBase second(book.byId("p")->childAt(0), 1);
    // The second paragraph is the second line of the caption although a div wraps it: one line
    // down is 20, and offset 1 is one letter, 10, to the right.
    EXPECT_EQ(second.screenPoint(), (Point{caption.left + 10, caption.top + 20}));

    LVValueArray<Rect> rects;
    ldomXRange(book.byId("p")).collectLineRects(rects);
    ASSERT_EQ(rects.count(), 1);
    EXPECT_EQ(rects[0], (Rect{caption.left, caption.top + 20, caption.left + 30, caption.top + 40}));
}

TEST_P(Geometry, APointLeadsToTheNearestPlaceBetweenCharacters)
{
    // Between letters the nearer edge wins: x 54 lies in the left half of the letter from 50 to 60
    // and gives offset 0, x 76 in the right half of the one from 70 to 80 and gives 3. The line
    // directions ignore x within the line. y 70 is in the gap from 45 to 75, so searching backward
    // finds the second line. Far below everything, the result is the end of the last text, even
    // though it is hidden.
    const struct {
        Point point;
        PointDirection direction;
        ldomXPointerBase position;
    } cases[] = {
        {{54, 10}, kPointExact, at("b", 0, 0)},
        {{76, 10}, kPointExact, at("b", 0, 3)},
        {{190, 30}, kPointExact, at("a", 2, 12)},
        {{60, 30}, kPointForwardToLineStart, at("a", 2, 5)},
        {{0, 30}, kPointForwardToLineEnd, at("a", 2, 12)},
        {{0, 70}, kPointBackwardToLineStart, at("a", 2, 5)},
        {{0, -10}, kPointBackward, at("a", 0, 0)},
        {{0, 5000}, kPointForward, at("i", 0, 1)},
    };
    // The message prints the index of the failing case by subtracting pointers, which works only
    // while "each" is a reference into the array and not a copy.
    for (const auto& each : cases)
        EXPECT_EQ(book->positionAtPoint(each.point, each.direction), each.position) << &each - cases;
    // The last argument demands text at the point itself. The second line ends at 80, so x 190
    // finds nothing, while the same point above was drawn to the line's end.
    EXPECT_FALSE(book->positionAtPoint({190, 30}, kPointExact, true).isSet());
    EXPECT_EQ(book->rootElement()->finalBlockAtPoint({5, 80}), book.byId("c"));
}

TEST(GeometryOfAnchors, AnEmptyElementStandsWhereTheNextTextOrBoxBegins)
{
    constexpr int kCount = 30;
    std::string line;
    for (int i = 0; i < kCount; ++i)
        line += "<a id='" + std::to_string(i) + "'></a>" + (i % 3 ? "x" : "<span>y</span>");
    StyledDocument book("<p>" + line + "</p>", "p { margin: 0; text-indent: 0 } span { display: inline-block }");
    // Thirty letters of 10 pixels need 300, so a width of 400 keeps them in one line. If the line
    // broke, x would no longer be 10 * i.
    book.layOut(400, 500);
    for (int i = 0; i < kCount; ++i)
        EXPECT_EQ(ldomXPointerBase(book.byId(std::to_string(i).c_str()), 0).screenPoint().x, 10 * i);
}

TEST(GeometryAndBack, EveryLetterIsFoundWhereItIsSaidToStand)
{
    const std::string endless(700, 'w');
    StyledDocument book("<p>Some <b>bold  <i>and</i></b> plain words, <span class='f'>a float of many lines</span> a "
                        "<span class='b'>box<br/>inside</span> and <span>a <span class='e'>block</span> too</span>.</p>"
                        "<table><tr><td>left cell</td><td>right cell</td></tr></table><ul><li>an item</li></ul>"
                        "<h1>" +
                            endless + "</h1>",
                        "p { text-align: justify; padding: 7px; text-transform: uppercase } .e { display: block }"
                        ".f { float: right; width: 60px; margin: 3px } .b { display: inline-block; padding: 2px }"
                        "li { list-style-position: inside } h1 { font-size: 8px; width: 3000px }");
    book.layOut(300, 500);

    int letters = 0;
    book.body()->visitNodes([&](ldomNode* node) {
        const String32 text = node->isText() ? node->textContent() : String32();
        for (int offset = 0; offset < text.length(); ++offset) {
            const ldomXPointerBase position(node, offset);
            Rect rect;
            // Spaces are left out because a collapsed one, like the second in "bold  ", has no
            // place of its own to be found at.
            if (text[offset] == ' ')
                continue;
            // Inside the lambda a failed ASSERT leaves just this call, so the walk goes on with
            // the next node.
            ASSERT_TRUE(position.computeRect(rect, true));
            // The heading is 3000 wide on a page of 300; its letters beyond the page's right edge
            // are not looked up.
            if (rect.right > 300)
                continue;
            // One pixel inside the left edge stays in the left half of the letter. Further right,
            // the nearest place could be the one behind it, which is offset + 1.
            ASSERT_EQ(book->positionAtPoint({rect.left + 1, rect.bottom - 5}), position)
                << node->textView() << " at " << offset;
            ++letters;
        }
    });
    // Guards against a pass in which the conditions above skipped nearly every letter.
    EXPECT_GT(letters, 140);
}

TEST(GeometryAndBack, AFloatIsFoundBelowItsParagraph)
{
    StyledDocument book("<div><p>a<span id='f'>b<br/>c<br/>d</span></p></div><p>e</p>", "span { float: right }");
    book.layOut();
    // The float is three lines high and its paragraph one, so y 50 is in the line of d, below the
    // paragraph's own 20 pixels. Counting the breaks, d is child 4.
    EXPECT_EQ(book->positionAtPoint({191, 50}), ldomXPointerBase(book.byId("f")->childAt(4), 0));
}

TEST(GeometryAndBack, APointBesideABlockLeadsToTheLineThere)
{
    StyledDocument book("<p id='a'>aa bb cc dd</p><p id='b'>dd</p><table><tr><td id='c'>ee</td><td id='d'>ff<br>gg</td>"
                        "</tr></table><p id='e'>hh</p>",
                        "#a { margin-left: 120px; text-indent: -60px; width: 20px } #b { margin: 20px 50px }"
                        "#e { white-space: pre; width: 10px } td { padding: 0 }");
    book.layOut();
    // Cell d has two lines, so the row is 40 high and rowTop + 45 falls into the paragraph below
    // the table.
    const int rowTop = book.rectOf("d").top;
    const struct {
        Point point;
        const char* id;
        int offset;
    } cases[] = {
        {{61, 10}, "a", 0},          // a word that hangs out
        {{5, 10}, "a", 0},           // left of it
        {{199, 30}, "a", 11},        // right of a narrow block
        {{5, 50}, "b", 0},           // between two blocks
        {{199, 65}, "b", 2},         // beside an indented one
        {{1, rowTop + 5}, "c", 0},   // within a table each column counts
        {{199, rowTop + 5}, "d", 2}, //
        {{12, rowTop + 45}, "e", 1}, // text that is wider than its block
    };
    for (const auto& each : cases) {
        EXPECT_EQ(book->positionAtPoint(each.point),
                  ldomXPointerBase(book.byId(each.id)->firstTextDescendant(), each.offset))
            << each.point.x << ", " << each.point.y;
    }
}

TEST(HighlightSpan, CoversItsPartOfEachLine)
{
    // The flow starts at x 40 in the line at 100, fills the line at 120, and ends at x 30 in the
    // line at 140. The box keeps x 40 to 90 in each line it meets and stops at y 130, in the
    // middle of one. The third starts at 600, exactly where the line ends, and so covers nothing.
    const ldomHighlightSpan flow{{40, 100}, {30, 140}, 1};
    const ldomHighlightSpan box{{40, 100}, {90, 130}, 16};
    const ldomHighlightSpan beside{{600, 100}, {650, 100}, 1};
    const struct {
        ldomHighlightSpan span;
        int lineTop;
        Rect covered; // empty for none
    } cases[] = {{flow, 80, {}},
                 {flow, 100, {40, 100, 600, 120}},
                 {flow, 120, {0, 120, 600, 140}},
                 {flow, 160, {}},
                 {flow, 140, {0, 140, 30, 160}},
                 {box, 120, {40, 120, 90, 130}},
                 {box, 140, {}},
                 {beside, 100, {}}};
    for (const auto& each : cases) {
        Rect covered;
        const bool touches = each.span.clipToRect({0, each.lineTop, 600, each.lineTop + 20}, covered);
        EXPECT_EQ(touches ? covered : Rect(), each.covered) << &each - cases;
    }
    // The flow begins at 40. A line that starts a little later, at 45, still gets 40, outside its
    // own left edge, but one that starts at 80 is cut off there.
    for (const auto& [lineLeft, coveredLeft] : {std::pair(45, 40), {80, 80}}) { // a quotation mark, a drop cap
        Rect covered;
        EXPECT_TRUE(flow.clipToRect({lineLeft, 100, 600, 120}, covered));
        EXPECT_EQ(covered.left, coveredLeft);
    }

    ldomHighlightSpanList spans;
    spans.add(flow);
    spans.add(box);
    // Taking over a list for a page subtracts the page's corner: 40, 100 becomes 30, -35. The box
    // ends at 130, above the page's top at 135, and is dropped.
    const ldomHighlightSpanList onPage(spans, {10, 135, 600, 300});
    ASSERT_EQ(onPage.count(), 1);
    EXPECT_EQ(onPage[0], (ldomHighlightSpan{{30, -35}, {20, 5}, 1}));
}

} // namespace

TEST(PointSearch, FindsTheNeighboursOfAPointAmongManyBlocksInAnyOrderOfAsking)
{
    constexpr int kCount = 100;
    constexpr int kPitch = 30; // a line, and the margin below it
    std::string markup;
    for (int i = 0; i < kCount; ++i)
        markup += "<p>text</p>";
    StyledDocument book(markup, "p { margin-bottom: 10px }");
    book.layOut();

    // The element found is dereferenced at once, so each question needs a block in its direction.
    // This is why 98 is the highest index asked: the forward search from its margin needs block
    // 99.
    const auto indexAt = [&](int y, PointDirection direction) {
        return book->rootElement()->elementAtPoint({5, y}, direction)->indexInParent();
    };
    // The indexes jump back and forth, so an answer must not depend on the one before. For index
    // 2, y 60 and 79 are the first and last rows of its line, 80 is in the margin and leads
    // forward to 3, and 89 leads backward to 2.
    for (const int index : {0, 1, 2, 50, 49, 98, 3, 70, 86}) {
        EXPECT_EQ(indexAt(index * kPitch, kPointForward), index);
        EXPECT_EQ(indexAt(index * kPitch + 19, kPointBackward), index);
        EXPECT_EQ(indexAt(index * kPitch + 20, kPointForward), index + 1);
        EXPECT_EQ(indexAt(index * kPitch + 29, kPointBackward), index);
    }
}
