/*
 * Reads and writes the render box of a node through ldomRenderBoxAccess. An access object works on
 * its own copy of the box, which goes back to the document on flush() or when the object dies, if
 * it was changed. The last test adds up the boxes of the ancestors to get absolute rectangles.
 */
#include "dom/tree/render_box.h"

#include <gtest/gtest.h>

#include "support/parsed_document.h"

namespace {

class RenderBoxAccess : public testing::Test {
protected:
    std::unique_ptr<ldomDocument> document = parseXml("<div><p>x</p></div>");
    ldomNode* div = document->rootElement()->lastChildNode();
    ldomNode* p = div->firstChildNode();
};

TEST_F(RenderBoxAccess, WritesBackOnlyWhatWasChanged)
{
    {
        ldomRenderBoxAccess unchanged(p);
        unchanged.setSideSpaceLeft(-3);
        // The temporary writes at the end of this statement and unchanged dies later, so writing
        // back its older copy would lose the height.
        ldomRenderBoxAccess(p).setHeight(70000);
    }
    EXPECT_EQ(ldomRenderBoxAccess(p).getHeight(), 70000);
}

TEST_F(RenderBoxAccess, AfterAFlushItSeesWhatOthersWrote)
{
    ldomRenderBoxAccess box(p);
    box.setX(4);
    box.flush();
    ldomRenderBoxAccess(p).setY(9);
    // The box has to be read again after the flush, or the y of 9 would be lost.
    box.setWidth(10);
    EXPECT_EQ(box.getBoxRect(), (Rect{4, 9, 14, 9}));
}

TEST_F(RenderBoxAccess, KeepsBothFormsOfTheFloatFootprint)
{
    ldomRenderBoxAccess box(p);
    box.setFloatCornerBoxes(-2, 100000, 40000, 7);
    box.setFloatSideLevels(-5, 6);
    box.flush();
    std::array<int, 6> read{};
    box.getFloatCornerBoxes(read[0], read[1], read[2], read[3]);
    box.getFloatSideLevels(read[4], read[5]);
    EXPECT_EQ(read, (std::array{-2, 100000, 40000, 7, -5, 6}));

    const uint32_t floats[] = {0x11, 0x21, 0x31, 0x41, 0x51, 0x61};
    box.setListItemNode(0x71);
    // Five of the six nodes are kept, and the list item node stays as it was.
    box.setFloatNodes(6, floats);
    uint32_t kept[5] = {};
    EXPECT_EQ(box.getFloatNodes(kept), 5);
    EXPECT_EQ(kept[4], 0x51u);
    EXPECT_EQ(box.getListItemNode(), 0x71u);
}

TEST_F(RenderBoxAccess, AbsoluteRectanglesAddTheInnerBoxesOfAncestors)
{
    div->writeRenderBox({.y = 7, .x = 5, .innerX = 2, .innerY = 3, .flags = kBoxInnerSet});
    p->writeRenderBox({.y = 20,
                       .height = 50,
                       .x = 10,
                       .width = 100,
                       .innerWidth = 80,
                       .innerX = 1,
                       .innerY = 4,
                       .flags = kBoxInnerSet});
    Rect rect;
    p->computeAbsoluteRect(rect);
    // Left is 5 + 2 from div plus 10, top is 7 + 3 + 20. With true the inner offset 1, 4 and the
    // inner width 80 come in, while the height stays 50.
    EXPECT_EQ(rect, (Rect{17, 30, 117, 80}));
    p->computeAbsoluteRect(rect, true);
    EXPECT_EQ(rect, (Rect{18, 34, 98, 84}));

    p->resetRenderBoxesRecursive();
    p->computeAbsoluteRect(rect);
    EXPECT_EQ(rect, (Rect{7, 10, 7, 10}));
    document->rootElement()->resetRenderBoxesRecursive();
    p->computeAbsoluteRect(rect);
    EXPECT_EQ(rect, Rect{});
}

} // namespace
