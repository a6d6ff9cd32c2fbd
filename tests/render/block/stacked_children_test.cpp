/*
 * Checks that finding the child under a point by halving gives what a scan of the children gives.
 * One laid out body is asked for the same grid of points twice, and between the two rounds its
 * kBoxChildrenStacked flag is cleared.
 */
#include <gtest/gtest.h>

#include "dom/page/hit_test.h"
#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "support/styled_document.h"

namespace {

std::vector<const ldomNode*> hitsAllOver(ldomNode* body)
{
    const Rect box = ldomRenderBoxAccess(body).getBoxRect();
    std::vector<const ldomNode*> hits;
    for (int y = box.top - 1; y <= box.bottom; y += 3) {
        for (const PointDirection direction : {kPointExact, kPointForward, kPointBackward}) {
            for (const int x : {box.left, box.left + 50})
                hits.push_back(body->elementAtPoint({x, y}, direction));
        }
    }
    return hits;
}

} // namespace

TEST(StackedChildren, HalvingHitsWhatAScanOfAllChildrenHits)
{
    const std::string run = "<p>a</p><p style='margin: 7px 20px'>a</p><div></div><div><p>a</p><p>a</p></div>"
                            "<p style='margin-top: -4px'>a</p><table><tr><td>a</td></tr></table>";
    StyledDocument book("<p style='display: none'>a</p>" + run + run + run + "<div></div>", "", {.width = 200});
    book.layOut();
    // Without the flag at the start, both rounds would go the same way and their agreement would
    // show nothing.
    ASSERT_TRUE(ldomRenderBoxAccess(book.body()).hasBoxFlag(kBoxChildrenStacked));

    const std::vector<const ldomNode*> byHalving = hitsAllOver(book.body());
    ldomRenderBoxAccess(book.body()).setBoxFlag(kBoxChildrenStacked, false);
    EXPECT_EQ(byHalving, hitsAllOver(book.body()));
}
