/*
 * Draws the borders of a style into a small gray buffer and compares the result, turned into text,
 * with a picture written out in the test. The fixture holds the style and the text colour; a test
 * sets sides first and then calls picture(), which makes a fresh buffer each time. Sides set
 * earlier in a test stay as they are until they are set again.
 */
#include "render/drawing/node_border.h"

#include "style/style_record.h"
#include "support/gray_pictures.h"

namespace {

class NodeBorder : public testing::Test {
protected:
    void setSide(BorderSide side, BorderStyle line, int width, StyleLength color = StyleLength::rgb(0))
    {
        style.borderStyle(side) = line;
        style.borderWidth[side] = StyleLength::pixels(width);
        style.borderColor[side] = color;
    }
    void setAll(BorderStyle line, int width, StyleLength color)
    {
        for (const BorderSide side : {kBorderTop, kBorderRight, kBorderBottom, kBorderLeft})
            setSide(side, line, width, color);
    }
    std::string picture(int width, int height)
    {
        LVGrayDrawBuf buffer(width, height, 8);
        buffer.clearTo(0xFFFFFF);
        // A side coloured currentColor takes the foreground of the buffer.
        buffer.setForeground(textColor);
        drawNodeBorder(nullptr, style, buffer, buffer.fullRect()); // lengths in pixels ask no node
        return pictureOf(buffer);
    }

    static constexpr StyleLength kGray = StyleLength::rgb(0x888888);
    StyleRecord style;
    Color32 textColor = 0;
};

TEST_F(NodeBorder, MeetsItsNeighboursInMitres)
{
    setAll(BorderStyle::Solid, 3, kGray);
    // Each row of the top side gives up one more pixel at both ends to its neighbours: 7, 5, then
    // 3 of 9 are left. With no width at the bottom, the sides run straight to the last row.
    setSide(kBorderTop, BorderStyle::Solid, 3);
    setSide(kBorderBottom, BorderStyle::Solid, 0);
    EXPECT_EQ(picture(9, 5), ":#######:\n"
                             "::#####::\n"
                             ":::###:::\n"
                             ":::   :::\n"
                             ":::   :::\n");
}

TEST_F(NodeBorder, BreaksIntoDotsAndDashesThatLeaveTheCornerToOthers)
{
    setSide(kBorderTop, BorderStyle::Solid, 2, kGray);
    // Dots are as long as the line is wide, here 2 on and 2 off; dashes are three times as long, 3
    // on and 3 off for a width of 1.
    setSide(kBorderLeft, BorderStyle::Dotted, 2);
    setSide(kBorderBottom, BorderStyle::Dashed, 1);
    EXPECT_EQ(picture(10, 8), "#:::::::::\n"
                              "##::::::::\n"
                              "          \n"
                              "          \n"
                              "##        \n"
                              "##        \n"
                              "          \n"
                              "###   ### \n");
}

TEST_F(NodeBorder, IsLitFromTheTopLeft)
{
    const StyleLength noColor = StyleLength::keyword(LengthKeyword::currentColor);
    setAll(BorderStyle::Inset, 1, noColor);
    EXPECT_EQ(picture(4, 3), "+++-\n"
                             "+  -\n"
                             "+---\n");
    // The outer ring is shaded like the inset border above, the inner ring the other way round.
    setAll(BorderStyle::Groove, 2, noColor);
    EXPECT_EQ(picture(6, 5), "+++++-\n"
                             "+---+-\n"
                             "+-  +-\n"
                             "+-+++-\n"
                             "+-----\n");
}

TEST_F(NodeBorder, KeepsAGapBetweenTheLinesOfADoubleOne)
{
    setSide(kBorderTop, BorderStyle::Double, 3);
    EXPECT_EQ(picture(2, 5), "##\n  \n##\n##\n  \n");
}

TEST_F(NodeBorder, TakesTheColourOfTheTextAndMayBeTransparent)
{
    textColor = 0x888888;
    setSide(kBorderTop, BorderStyle::Solid, 1, StyleLength::keyword(LengthKeyword::currentColor));
    setSide(kBorderLeft, BorderStyle::Solid, 1, StyleLength::keyword(LengthKeyword::transparent));
    EXPECT_EQ(picture(2, 2), "::\n  \n");
}

} // namespace
