/*
 * Draws formatted paragraphs into a small colour buffer and checks both the recorded text calls
 * and single pixels. Each test adds sources, formats them to a width and then draws, because
 * drawing works on the lines that formatting left. The text is drawn at (5, 7), and recorded
 * positions and sampled pixels are converted back, so expectations read as if it began at (0, 0).
 */
#include "dom/page/highlight.h"
#include "graphics/color_draw_buf.h"
#include "text_fixture.h"

namespace {

constexpr Color32 kWhite = 0xFFFFFF;

class TextDrawingOfLines : public TextFixture {
protected:
    TextDrawingOfLines()
    {
        buffer.clearTo(kWhite);
        buffer.setForeground(0);
    }

    Lines draw(const ldomHighlightSpanList* marks = nullptr, const ldomHighlightSpanList* bookmarks = nullptr)
    {
        text->draw(buffer, 5, 7, marks, bookmarks);
        drawn = FixedFont::takeDrawnTexts();
        Lines words;
        for (const DrawnText& each : drawn)
            words.push_back(each.text + "@" + std::to_string(each.x - 5) + "," + std::to_string(each.y - 7));
        return words;
    }
    // The mask drops the top byte of the pixel, so only red, green and blue are compared.
    Color32 colorAt(int x, int y) const { return buffer.pixelAt(x + 5, y + 7) & kWhite; }

    LVColorDrawBuf buffer{200, 100, 32};
    std::vector<DrawnText> drawn;
};

TEST_F(TextDrawingOfLines, DrawsOnlyTheLinesInTheClip)
{
    add("aaa bbb ccc", LSRC_ALIGN_LEFT);
    format(40);
    // The clip is in buffer coordinates: the second line covers 20 to 40 within the text, which is
    // 27 to 47 after the shift by 7.
    buffer.setClipRectangle({0, 27, 200, 47});
    EXPECT_EQ(draw(), Lines{"bbb @0,20"});
}

TEST_F(TextDrawingOfLines, ShowsAHyphenOnlyWhereALineEnds)
{
    add("hy\u00AD", LSRC_ALIGN_LEFT | LSRC_HYPHENATE);
    add("phen", LSRC_HYPHENATE, {.size = 22});
    format(50);
    EXPECT_EQ(draw()[0], "hy\u00AD-@0,0");
    format(100);
    // In an unbroken line the soft hyphen isn't drawn, and the larger second source lowers the
    // common baseline by a pixel, hence y = 1.
    EXPECT_EQ(draw()[0], "hy@0,1");
}

TEST_F(TextDrawingOfLines, CompletesLinesThatWereMadeForLayout)
{
    text->formatter()->skipAlignment = true;
    add("aa bb cccc", LSRC_ALIGN_JUSTIFY);
    format(70);
    EXPECT_EQ(draw(), (Lines{"aa @0,0", "bb @50,0", "cccc@0,20"}));
}

TEST_F(TextDrawingOfLines, ColoursBelongToTheirWords)
{
    add("a", LSRC_ALIGN_LEFT, {.color = 0xFF0000});
    add("b", 0, {.color = kSourceColorInvisible});
    add("c");
    format(100);
    draw();
    EXPECT_EQ(colorAt(5, 5), 0xFF0000u);
    EXPECT_EQ(colorAt(15, 5), kWhite);
    EXPECT_EQ(colorAt(25, 5), 0u);
}

TEST_F(TextDrawingOfLines, BackgroundAndUnderlineBridgeAJustifiedGap)
{
    add("aa bb", LSRC_ALIGN_JUSTIFY | LSRC_UNDERLINE, {.background = 0x00FF00});
    add("c dddd");
    format(90);
    draw();
    // "aa bbc" takes 60 of 90 pixels, so its only gap gets the other 30, from x = 30 to 60. The
    // underline of "bb" reaches back over the same 30.
    EXPECT_EQ(colorAt(45, 18), 0x00FF00u);
    EXPECT_EQ(colorAt(85, 18), kWhite);
    EXPECT_EQ(drawn[1].options.flags, kTextUnderline);
    EXPECT_EQ(drawn[1].options.decorationBack, 30);
    EXPECT_EQ(drawn[2].options.flags, 0u);
}

TEST_F(TextDrawingOfLines, MarksInvertTheTextAndBookmarksLieBehindIt)
{
    add("aaaa bbbb", LSRC_ALIGN_LEFT);
    format(40);
    ldomHighlightSpanList marks;
    marks.add({{20, 0}, {40, 0}, 1});
    ldomHighlightSpanList bookmarks;
    bookmarks.add({{0, 20}, {20, 40}, 16});
    draw(&marks, &bookmarks);
    // The letters end above row 18, so row 5 samples a letter and row 18 what lies behind it.
    EXPECT_EQ(colorAt(15, 5), 0u);
    EXPECT_EQ(colorAt(25, 5), kWhite);
    EXPECT_EQ(colorAt(25, 18), 0u);
    EXPECT_EQ(colorAt(5, 25), 0u);
    EXPECT_EQ(colorAt(5, 38), 0xAAAAAAu);
    EXPECT_EQ(colorAt(25, 38), kWhite);
}

TEST_F(TextDrawingOfLines, BookmarksAreDarkBehindWhiteLettersOrUnderlined)
{
    add("aaaa", LSRC_ALIGN_LEFT);
    format(40);
    ldomHighlightSpanList bookmarks;
    bookmarks.add({{0, 0}, {20, 20}, 16});
    buffer.setForeground(kWhite);
    draw(nullptr, &bookmarks);
    EXPECT_EQ(colorAt(5, 18), 0x555555u);

    buffer.clearTo(kWhite);
    buffer.setForeground(0);
    text->setHighlightColors({0, 0, 0, 2}); // "Underline" in the settings
    draw(nullptr, &bookmarks);
    EXPECT_EQ(colorAt(5, 18), kWhite);
    EXPECT_EQ(colorAt(5, 19), 0u);
    EXPECT_EQ(colorAt(25, 19), kWhite);
}

} // namespace
