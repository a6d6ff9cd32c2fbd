#include "render/text/final_block.h"

#include <gtest/gtest.h>

#include "dom/tree/render_box.h"
#include "render/text/formatted_text.h"
#include "render/text/formatted_text_cache.h"
#include "support/styled_document.h"

namespace {

LVRef<FormattedText> format(ldomNode* block, int width = 200)
{
    ldomRenderBoxAccess box(block);
    LVRef<FormattedText> text;
    block->formatFinalBlock(text, box, width);
    return text;
}

TEST(FinalBlockTest, TheTextsUsedLastAreKept)
{
    StyledDocument book("<p id='a'>a<p id='b'>b<p id='c'>c");
    book.layOut();
    book->formattedTextCache().setCapacity(2);
    const LVRef<FormattedText> a = format(book.byId("a"));
    const LVRef<FormattedText> b = format(book.byId("b"));
    EXPECT_EQ(format(book.byId("a")), a);

    format(book.byId("c"));
    EXPECT_EQ(format(book.byId("a")), a);
    EXPECT_NE(format(book.byId("b")), b);

    a->formatter()->reusable = false;
    EXPECT_NE(format(book.byId("a")), a);
}

TEST(FinalBlockTest, LayoutMayAskAgainAtAnotherWidth)
{
    const StyledDocument book("<p id='a'>one two three");
    EXPECT_EQ(format(book.byId("a"), 200)->lines().size(), 1u);
    EXPECT_EQ(format(book.byId("a"), 60)->lines().size(), 3u);
}

TEST(FinalBlockTest, TextFormattedLaterGoesAroundTheSameFloats)
{
    StyledDocument book("<div></div><p id='a'>a", "div { float: left; width: 50px; height: 20px }");
    book.layOut();
    const LVRef<FormattedText> text = format(book.byId("a"));
    ASSERT_EQ(text->lines().size(), 1u);
    EXPECT_EQ(text->lines()[0].x, 50);
}

TEST(FinalBlockTest, TheFramesOfEnclosingBlocksAddUp)
{
    const StyledDocument book(
        "<div><p><b><img id='x'></b></p></div>",
        "div { margin: 1em 7px 0 } p { padding: 10% 0; border: 3px solid } b, img { margin: 9px }");
    ldomRenderBoxAccess(book.body()->childAt(0)).setWidth(100);
    EXPECT_EQ(book.byId("x")->sumVerticalFrameSpace(), 20 + 2 * (10 + 3));
}

TEST(FinalBlockTest, ANoBreakSpaceIsNoWhiteSpace)
{
    EXPECT_TRUE(isAllWhitespace32(U" \t\r\nx", 4));
    EXPECT_TRUE(isAllWhitespace32(U"x", -1));
    EXPECT_FALSE(isAllWhitespace32(U" \u00A0", 2));
}

} // namespace
