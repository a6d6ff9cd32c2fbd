/*
 * Checks the markers that list items build for themselves: the number or sign, and the width it
 * takes. Each case lays out a small HTML list under a style sheet and asks its items through
 * markerOf(), which hands on the caller's counter. That counter is read and written by the call.
 * With 0 in it an item must still find its right number, so the tests set it to 0 wherever they
 * ask out of order.
 */
#include "render/text/list_marker.h"

#include <gtest/gtest.h>

#include "support/styled_document.h"
#include "support/texts.h"

namespace {

// The counter is passed by reference, so one variable can run through a whole list. "(none)"
// stands for a call that returned false.
std::string markerOf(ldomNode* item, int& counter)
{
    String32 text;
    int width = 0;
    return item->buildListMarkerText(counter, text, width) ? utf8(text) : "(none)";
}

TEST(ListMarkerTest, ItemsGetTheSameMarkersInWhateverOrderTheyAreAsked)
{
    struct Case {
        std::string list;
        std::string style;
        std::vector<std::string> markers;
    };
    // A number that the style can't write comes out in digits: 0 in roman, 24 in upper-roman, 27
    // in letters. A reversed list without a start begins at its count of items, here 4, and the
    // paragraph between them isn't counted. The largest int stays as it is instead of overflowing.
    const Case cases[] = {
        {"<ol><li>a<li>b<li value=10>c<li>d", "decimal", {"1.", "2.", "10.", "11."}},
        {"<ol reversed><li>a<li>b</li><p>no item</p><li>c<li>d", "decimal", {"4.", "3.", "2.", "1."}},
        {"<ol reversed start=1><li>a<li>b<li>c", "decimal", {"1.", "0.", "-1."}},
        {"<ol start=0><li>a<li>b", "lower-roman", {"0.", "i."}},
        {"<ol start=22><li>a<li style='float: left'>b<li>c", "upper-roman", {"XXII.", "XXIII.", "24."}},
        {"<ol start=26><li>a<li>b", "upper-alpha", {"Z.", "27."}},
        {"<ol start=x><li>a<li value=x>b", "lower-alpha", {"a.", "b."}},
        {"<ol start=2147483647><li>a<li>b", "decimal", {"2147483647.", "2147483647."}},
        {"<ul><li>a", "disc", {"•"}},
        {"<ul><li>a", "circle", {"◦"}},
        {"<ul><li>a", "square", {"▪"}},
        {"<ul><li>a", "none", {"(none)"}},
        {"<ul><li>a", "none inside", {"(none)"}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.list);
        const StyledDocument book(c.list, "ol, ul { list-style: " + c.style + " }");
        std::vector<ldomNode*> items;
        book.body()->visitElements([&](ldomNode* element) {
            if (element->nameId() == ElementId::li)
                items.push_back(element);
        });
        ASSERT_EQ(items.size(), c.markers.size());

        int running = 0;
        for (size_t i = 0; i < items.size(); ++i) {
            EXPECT_EQ(markerOf(items[i], running), c.markers[i]);
            // With i = 2 of four items the order is 2, 3, 0, 1, so each item is once the first to
            // be asked without a known number.
            for (size_t k = 0; k < items.size(); ++k) {
                int unknown = 0;
                EXPECT_EQ(markerOf(items[(i + k) % items.size()], unknown), c.markers[(i + k) % items.size()]);
            }
        }
    }
}

TEST(ListMarkerTest, ItemsAreCountedAnewAfterARestyle)
{
    StyledDocument book("<ol><li id='a'>a<li id='b'>b", "ol { list-style: decimal }");
    int counter = 0;
    EXPECT_EQ(markerOf(book.byId("b"), counter), "2.");
    book->loadStyleSheetText("#a { display: none }", false);
    book.restyle();
    // The call before the restyle may have changed the counter, and a leftover number would hide
    // whether "b" is counted anew.
    counter = 0;
    EXPECT_EQ(markerOf(book.byId("b"), counter), "1.");
}

TEST(ListMarkerTest, TheWidthLeavesRoomBeforeTheText)
{
    const StyledDocument book("<ol start=10><li id='x'>a", "ol { list-style: decimal }");
    int counter = 0;
    String32 text;
    int width = 0;
    ASSERT_TRUE(book.byId("x")->buildListMarkerText(counter, text, width));
    EXPECT_EQ(width, 5 * 10 + 2);
    // The text inside the item has no marker, and the width of the call before must not remain in
    // the variable.
    EXPECT_FALSE(book.byId("x")->childAt(0)->buildListMarkerText(counter, text, width));
    EXPECT_EQ(width, 0);
}

} // namespace
