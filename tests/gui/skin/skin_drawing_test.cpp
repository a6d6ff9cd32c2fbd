/*
 * Draws skin parts into small gray buffers and compares the outcome with pictures or positions
 * written out as text. Shapes go through drawn(), which gives one character per pixel: '#' for
 * black, '.' for light gray and a space for the white ground. Texts go through FixedFont, which
 * records what it was asked to draw, and takeTexts() empties that record into strings such as "ab
 * 90,5". The record is shared by the whole program, so it has to be emptied before a test relies
 * on it. Line breaking, text measuring and button rectangles are compared directly, without a
 * buffer.
 */
#include <gtest/gtest.h>

#include "gui/skin/menu_skin.h"
#include "gui/skin/text_lines.h"
#include "support/fixed_font.h"
#include "support/gray_pictures.h"
#include "support/synthetic_image.h"
#include "support/texts.h"

namespace {

using Texts = std::vector<std::string>;

// One row: '#' is black, anything else a light gray.
ImageSourceRef imageOf(const std::string& row)
{
    // The row is captured by value because the image calls the function long after this call has
    // returned.
    return ImageSourceRef(
        new SyntheticImage(int(row.size()), 1, [=](int x, int) { return row[size_t(x)] == '#' ? 0 : 0xE0E0E0; }));
}

template <class Draw>
std::string drawn(int width, int height, Draw draw)
{
    LVGrayDrawBuf buffer(width, height, 8);
    buffer.clearTo(0xFFFFFF);
    draw(buffer);
    // A part that narrows the clip rectangle must put it back. Checking it here covers each test
    // that draws through this helper.
    EXPECT_EQ(buffer.clipRect(), buffer.fullRect());
    return pictureOf(buffer);
}

Texts takeTexts()
{
    Texts texts;
    for (const DrawnText& text : FixedFont::takeDrawnTexts())
        texts.push_back(text.text + " " + std::to_string(text.x) + "," + std::to_string(text.y));
    return texts;
}

// Its characters are 10 x 20.
class SkinText : public testing::Test {
protected:
    // Whatever earlier tests left in the font's shared record is thrown away here, so that the
    // first takeTexts() of a test gives its own texts.
    SkinText()
    {
        skin.setFontSize(20);
        takeTexts();
    }

    // Declared before the skin, so it is built first and destroyed last.
    FixedFontManager fonts;
    ZRWindowSkin skin;
    LVGrayDrawBuf buffer{300, 200, 8};
};

} // namespace

TEST(SkinTextLines, BreakAtTheBestPlace)
{
    // A space at a break is dropped, while a text that fits keeps its outer spaces. "Hello, world
    // and more" breaks after the comma at 170 but after "and" at 190. A word that is too long is
    // cut where the width ends, 4 characters at 45. Even a negative width puts one character on a
    // line, so the breaking comes to an end. Of two newlines in a row, the second stays at the
    // head of the next line.
    const struct {
        const char* text;
        int width;
        Texts lines;
    } cases[] = {
        {"", 50, {""}},
        {" abc ", 50, {" abc "}},
        {"aaa bbb ccc ddd", 80, {"aaa bbb", "ccc ddd"}},
        {"aaa bbb ccc", 70, {"aaa", "bbb", "ccc"}},
        {"Hello, world and more", 170, {"Hello,", "world and more"}},
        {"Hello, world and more", 190, {"Hello, world and", "more"}},
        {"abcdefgh ij", 45, {"abcd", "efgh", "ij"}},
        {"  abcdef", 15, {"a", "b", "c", "d", "e", "f"}},
        {"ab", -5, {"a", "b"}},
        {"a\nb\nc", 100, {"a", "b", "c"}},
        {"a\n\nb", 100, {"a", "\nb"}},
    };
    FixedFont font;
    for (const auto& [text, width, lines] : cases) {
        Texts got;
        for (const String32& line : breakTextIntoLines(text32(text), font, width))
            got.push_back(utf8(line));
        EXPECT_EQ(got, lines) << text << " in " << width;
    }
}

TEST_F(SkinText, StandsWhereItsFlagsSay)
{
    // The box is 100 x 100 from 10,5, and a character is 10 x 20. So "ab" at the right starts at
    // 110 - 20 = 90, and one line in the middle at 5 + (100 - 20) / 2 = 45. Without word wrap,
    // newlines and tabs become spaces. kSkinExtendTab sends what follows the tab to the right edge
    // and overrides the centring. Exactly ten characters still fit without an ellipsis, and a
    // space before the ellipsis is dropped, which leaves "one word…" at nine.
    const struct {
        const char* text;
        uint32_t flags;
        Texts drawn;
    } cases[] = {
        {"ab", kSkinVAlignTop | kSkinHAlignRight, {"ab 90,5"}},
        {"a\n\nb", kSkinHAlignCenter, {"a  b 40,45"}},
        {"a\nbb", kSkinWordWrap | kSkinVAlignBottom | kSkinHAlignCenter, {"a 55,65", "bb 50,85"}},
        {"a\nb", kSkinWordWrap, {"a 10,35", "b 10,55"}},
        {"ab\tc", kSkinVAlignTop, {"ab c 10,5"}},
        {"ab\tc", kSkinExtendTab | kSkinHAlignCenter, {"ab 10,45", "c 100,45"}},
        {"ten letter", kSkinEllipsis, {"ten letter 10,45"}},
        {"more than fits", kSkinEllipsis | kSkinHAlignCenter, {"more than… 10,45"}},
        {"one word more", kSkinEllipsis, {"one word… 10,45"}},
    };
    for (const auto& [text, flags, expected] : cases) {
        skin.drawText(buffer, {10, 5, 110, 105}, text32(text), FontRef(), 0, 0xFFFFFF, flags);
        EXPECT_EQ(takeTexts(), expected) << text;
    }
}

TEST_F(SkinText, EachFormHasItsRectangle)
{
    skin.setTextVAlign(kSkinVAlignTop);
    skin.setBorderWidths({2, 3, 4, 5});
    skin._titleSkin = new ZRRectSkin;
    skin._titleSkin->setMinSize({0, 40});
    const Rect window{0, 0, 200, 200};
    // With no font or colour, the text goes inside the borders, from 2,3. The form with a font
    // uses the client area below the title, from 3 + 40 = 43. The form with a colour uses the
    // whole window.
    skin.drawText(buffer, window, U"borders");
    skin.drawText(buffer, window, U"client", fonts.font());
    skin.drawText(buffer, window, U"whole", 0x555555);
    EXPECT_EQ(takeTexts(), (Texts{"borders 2,3", "client 2,43", "whole 0,0"}));

    skin.setMinSize({0, 50});
    // Three characters and the side borders make 30 + 2 + 4 = 36. The height would be 20 + 3 + 5 =
    // 28, so the minimum of 50 takes over.
    EXPECT_EQ(skin.measureTextItem(U"abc"), (Point{36, 50}));
}

TEST_F(SkinText, IsCutAtItsRectangleAndLeavesTheBufferAsItWas)
{
    skin.setFontSize(5);
    // The right edge is exclusive: a rectangle from 1 to 6 may blacken columns 1 to 5. The odd
    // foreground colour shows that drawText() restores the one it found.
    const std::string picture = drawn(8, 1, [&](LVDrawBuf& row) {
        row.setForeground(0x123456);
        skin.drawText(row, {1, 0, 6, 5}, U"long text");
        EXPECT_EQ(row.textColor(), 0x123456u);
    });
    EXPECT_EQ(picture, " #####  \n");
}

TEST_F(SkinText, TheFontFollowsItsTraits)
{
    skin.setFont(fonts.font(50));
    // The size is 20 already, from the fixture, so this changes nothing and the font of 50 stays.
    // Turning bold on is a real change, after which the font is chosen again by size 20 and weight
    // 700.
    skin.setFontSize(20);
    EXPECT_EQ(skin.getFont()->fontSize(), 50);
    skin.setFontBold(true);
    EXPECT_EQ(skin.getFont()->fontSize(), 20);
    EXPECT_EQ(skin.getFont()->fontWeight(), 700);
}

TEST(SkinIcons, TakeTheirPlaceAndStayInTheirRectangle)
{
    // The icon "#..#" is drawn into columns 1 to 8. Split keeps the ends and stretches the middle,
    // and an offset of 2 pushes the last '#' out of the rectangle, where it is cut. Keep centres
    // at 1 + (8 - 4) / 2 = 3. Scale doubles each pixel. Tile sets a whole copy at column 3, even
    // with left alignment, and fills both sides with cut copies.
    const struct {
        ImageStretch transform;
        uint32_t align;
        int offset;
        const char* picture;
    } cases[] = {
        {ImageStretch::Split, kSkinHAlignLeft, 0, " #......# \n"},
        {ImageStretch::Split, kSkinHAlignLeft, 2, "   #..... \n"},
        {ImageStretch::Keep, kSkinHAlignCenter, 0, "   #..#   \n"},
        {ImageStretch::Keep, kSkinHAlignRight, 0, "     #..# \n"},
        {ImageStretch::Scale, kSkinHAlignLeft, 0, " ##....## \n"},
        {ImageStretch::Tile, kSkinHAlignLeft, 0, " .##..##. \n"},
    };
    for (const auto& [transform, align, offset, picture] : cases) {
        ZRIconSkin icon;
        icon._image = imageOf("#..#");
        icon._hTransform = transform;
        icon.setHAlign(align);
        icon.setPos({offset, 0});
        EXPECT_EQ(drawn(10, 1, [&](LVDrawBuf& row) { icon.draw(row, {1, 0, 9, 1}); }), picture);
    }
}

TEST(SkinIcons, LaterFillsCoverEarlierOnes)
{
    ZRRectSkin skin;
    skin.setBackgroundIcons(LVRef<ZRIconList>(new ZRIconList));
    // A negative width counts back from the full one, so black covers 8 - 2 = 6 columns. The gray
    // then covers the first two of them, and kNoFill leaves its 8 columns as they were.
    for (const auto& [color, width] : {std::pair<Color32, int>{0, -2}, {0xE0E0E0, 2}, {ZRIconSkin::kNoFill, 8}}) {
        const LVRef<ZRIconSkin> icon(new ZRIconSkin);
        icon->_color = color;
        icon->setSize({width, 1});
        skin.getBackgroundIcons()->add(icon);
    }
    EXPECT_EQ(drawn(8, 1, [&](LVDrawBuf& row) { skin.draw(row, row.fullRect()); }), "..####  \n");
}

TEST(SkinButtons, ShowTheirStateOrElseTheNormalPicture)
{
    ZRButtonSkin button;
    button._normalImage = imageOf("#");
    button._pressedImage = imageOf("#");
    button._selectedImage = imageOf("#");
    EXPECT_EQ(button.getImage(kButtonEnabled | kButtonSelected), button._selectedImage);
    // Pressed wins over selected. Without kButtonEnabled the pressed picture is passed over as
    // well, and as there is no disabled picture, the normal one is shown.
    EXPECT_EQ(button.getImage(kButtonEnabled | kButtonSelected | kButtonPressed), button._pressedImage);
    EXPECT_EQ(button.getImage(kButtonPressed), button._normalImage);
}

TEST(SkinGauge, FillsAlongItsLongerSide)
{
    ZRScrollSkin gauge;
    gauge._hFrameImage = imageOf(".");
    gauge._hSliderImage = gauge._vSliderImage = imageOf("#");
    // Higher than wide, so the gauge runs downwards and 50 fills two of four rows. No vertical
    // frame is set, hence the blank rest.
    EXPECT_EQ(drawn(1, 4, [&](LVDrawBuf& bar) { gauge.drawGauge(bar, bar.fullRect(), 50); }), "#\n#\n \n \n");
    gauge.setBorderWidths({1, 0, 1, 0});
    // The side borders leave 10 of the 12 columns, and 30 percent of them is 3.
    EXPECT_EQ(drawn(12, 1, [&](LVDrawBuf& bar) { gauge.drawGauge(bar, bar.fullRect(), 30); }), " ###....... \n");
    EXPECT_EQ(drawn(12, 1, [&](LVDrawBuf& bar) { gauge.drawGauge(bar, bar.fullRect(), 0); }), " .......... \n");
}

TEST(SkinToolBar, AlignsItsButtonsAndCutsThemToItsRoom)
{
    ZRToolBarSkin bar;
    bar.setAlign(kSkinHAlignCenter | kSkinVAlignBottom);
    bar._buttons = LVRef<ZRButtonList>(new ZRButtonList);
    for (const int height : {1, 2}) {
        const ZRButtonSkinRef button(new ZRButtonSkin);
        button->setMinSize({2, height});
        button->_normalImage = imageOf(".");
        button->_selectedImage = imageOf("#");
        bar._buttons->add(button);
    }
    // The second button keeps one column and one row of its 2 x 2. With no column left, as in the
    // next check, it gets no rectangle at all.
    EXPECT_EQ(bar.getButtonRects({0, 0, 3, 1}), (std::vector<Rect>{{0, 0, 2, 1}, {2, 0, 3, 1}}));
    EXPECT_EQ(bar.getButtonRects({0, 0, 2, 1}), (std::vector<Rect>{{0, 0, 2, 1}}));

    // Button 1 is drawn as selected. Both buttons take 4 of 9 columns, so they start at 2, and
    // bottom alignment puts the lower one in the second row. In a buffer with a single row, less
    // than the taller button needs, nothing is drawn.
    const auto draw = [&](LVDrawBuf& buffer) { bar.drawButtons(buffer, buffer.fullRect(), true, 1); };
    EXPECT_EQ(drawn(9, 2, draw), "    ##   \n  ..##   \n");
    EXPECT_EQ(drawn(9, 1, draw), "         \n");
}
