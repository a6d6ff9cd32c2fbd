/*
 * Styles small documents and compares the tree that boxing leaves with an outline in text, where
 * an element stands as name:method[children] and text stands in quotes. Most tests hand a list of
 * cases to expectOutlines(), which builds a document, checks it, restyles it and checks it again.
 * Others call the boxing methods directly or change the stylesheet of an existing document, to see
 * that boxes already in the tree adapt to it.
 */
#include <gtest/gtest.h>

#include "support/styled_document.h"

namespace {

constexpr char kCss[] = ".left { float: left } .gone, rp { display: none } .run { display: run-in }"
                        ".ib { display: inline-block } .it { display: inline-table } .pre { white-space: pre }"
                        ".table { display: table } .row { display: table-row } .cell { display: table-cell }";
// Floats still get their box here, but the box and its content are inline.
constexpr uint32_t kWithoutRealFloats = BRF_FULL_FEATURED & ~BRF_FLOAT_BOXES;
// Rows and cells that lack their table or row are then not given one.
constexpr uint32_t kWithoutCompletion = BRF_FULL_FEATURED & ~BRF_COMPLETE_TABLES;

// A case names its flags only where the outcome depends on them.
struct Case {
    std::string markup;
    std::string outline;
    uint32_t flags = BRF_FULL_FEATURED;
};

// Each case must also come out of a second pass unchanged.
void expectOutlines(const std::vector<Case>& cases)
{
    for (const Case& c : cases) {
        SCOPED_TRACE(c.markup);
        // The added body makes the element of the case its first child, which is what gets
        // outlined below.
        StyledDocument book("<body>" + c.markup + "</body>", kCss, {.blockRenderingFlags = c.flags, .isXml = true});
        EXPECT_EQ(boxOutline(book.body()->childAt(0)), c.outline);
        book.restyle();
        EXPECT_EQ(boxOutline(book.body()->childAt(0)), c.outline) << "after a restyle";
    }
}

TEST(RenderingMethodsTest, InlineContentBetweenBlocksIsBoxed)
{
    // A blank between blocks gets no box and disappears, unless white-space keeps it, as in the
    // case with class pre. Blanks at the ends of a run are left out of its box, so the one before
    // the i element is gone. A hidden paragraph doesn't count as a block: its div stays final and
    // needs no box around 'a'.
    expectOutlines({
        {"<div>a <b>b</b></div>", "div:final['a ' b:inline['b']]"},
        {"<div><p>a</p> <p>b</p> </div>", "div:block[p:final['a'] p:final['b']]"},
        {"<div>a<p>b</p> <i>c</i> </div>",
         "div:block[autoBoxing:final['a'] p:final['b'] autoBoxing:final[i:inline['c']]]"},
        {"<div class='pre'><p>a</p> <p>b</p></div>", "div:block[p:final['a'] autoBoxing:final[' '] p:final['b']]"},
        {"<div>a<p class='gone'><b>b</b></p></div>", "div:final['a' p:hidden[b:hidden['b']]]"},
        {"<div/>", "div:block"},
    });
}

TEST(RenderingMethodsTest, BlocksInsideInlineElementsAreEmbedded)
{
    // With text beside them, blocks are embedded one by one and the inline element stays inline.
    // If there are only blanks beside the block, the span itself becomes a block and no box is
    // needed. Without the boxing flags the paragraph is made inline instead.
    expectOutlines({
        {"<span>a<p>b</p> <p>c</p>d</span>", "span:inline['a' inlineBox/EmbeddedBlock:inline[p:final['b']] "
                                             "inlineBox/EmbeddedBlock:inline[p:final['c']] 'd']"},
        {"<span> <p>b</p> </span>", "span:block[' ' p:final['b'] ' ']"},
        {"<span>a<p>b</p></span>", "span:inline['a' p:inline['b']]", BRF_ENHANCED_LAYOUT},
    });
}

TEST(RenderingMethodsTest, InlineBlocksGetABox)
{
    // The box takes part in the line as inline, while the span inside it is laid out as a block of
    // its own. An inline table also gets the row and the cell that it lacks.
    expectOutlines({
        {"<p>a<span class='ib'>b</span></p>", "p:final['a' inlineBox:inline[span:final['b']]]"},
        {"<p>a<span class='ib'>b</span></p>", "p:final['a' span:inline['b']]", BRF_ENHANCED_LAYOUT},
        {"<p><span class='it'>b</span></p>",
         "p:final[inlineBox:inline[span:table[tabularBox:row[tabularBox:final['b']]]]]"},
    });
}

TEST(RenderingMethodsTest, FloatsGetABox)
{
    // The same paragraph shows three outcomes: a block box with real floats, an inline box without
    // them, and no box at all in legacy mode. Between blocks the float box stands alone, but
    // beside bare text it goes into the same autoBoxing as that text, so that the text can flow
    // around it.
    expectOutlines({
        {"<div><img class='left'/> </div>", "div:block[floatBox:block[img:final]]"},
        {"<p><b class='left'>A</b>nd</p>", "p:final[floatBox:block[b:final['A']] 'nd']"},
        {"<p><b class='left'>A</b>nd</p>", "p:final[floatBox:inline[b:inline['A']] 'nd']", kWithoutRealFloats},
        {"<p><b class='left'>A</b>nd</p>", "p:final[b:inline['A'] 'nd']", BRF_LEGACY},
        {"<div><p>a</p> <img class='left'/> <p>b</p></div>",
         "div:block[p:final['a'] floatBox:block[img:final] p:final['b']]"},
        {"<div><p>a</p><img class='left'/>b</div>",
         "div:block[p:final['a'] autoBoxing:final[floatBox:block[img:final] 'b']]"},
    });
}

TEST(RenderingMethodsTest, ARunInHeadingStartsTheNextParagraph)
{
    // The heading and the next paragraph both become inline. If they are the only content, the
    // parent turns final; if another block follows, an autoBoxing holds the pair. Text after the
    // heading takes the paragraph's place: the heading then joins 'x' and the paragraph stays a
    // block. A float in the joined paragraph keeps its block box.
    expectOutlines({
        {"<div><h1 class='run'>1</h1> <p>a</p> </div>", "div:final[h1:inline['1'] p:inline['a']]"},
        {"<div><h1 class='run'>1</h1> <p>a</p><p>b</p></div>",
         "div:block[autoBoxing:final[h1:inline['1'] p:inline['a']] p:final['b']]"},
        {"<div><h1 class='run'>1</h1>x<p>a</p></div>", "div:block[autoBoxing:final[h1:inline['1'] 'x'] p:final['a']]"},
        {"<div><h1 class='run'>1</h1><p><b class='left'>A</b>a</p></div>",
         "div:final[h1:inline['1'] p:inline[floatBox:block[b:final['A']] 'a']]"},
    });
}

TEST(RenderingMethodsTest, TablePartsGetTheirMethods)
{
    // A paragraph in a column group is hidden, since only columns count there. Without completion,
    // a row that holds a block can still be laid out, with its inline content boxed, but bare
    // inline content in a row and a cell directly in a table are killed.
    expectOutlines({
        {"<table><caption>c</caption><colgroup><col/><p/></colgroup><thead><tr><th>h</th></tr></thead>"
         "<tbody><tr><td><p>a</p></td><td class='gone'/></tr></tbody><tfoot/></table>",
         "table:table[caption:final['c'] colgroup:columns[col:column p:hidden] thead:head[tr:row[th:final['h']]] "
         "tbody:group[tr:row[td:block[p:final['a']] td:hidden]] tfoot:foot]"},
        {"<table><tr><b>a</b><p>b</p></tr></table>",
         "table:table[tr:row[autoBoxing:final[b:inline['a']] p:final['b']]]", kWithoutCompletion},
        {"<table><tr><b>a</b></tr><td>b</td></table>", "table:table[tr:row[b:killed['a']] td:killed['b']]",
         kWithoutCompletion},
        {"<table><td>b</td></table>", "table:table[td:hidden['b']]", BRF_LEGACY},
    });
}

TEST(RenderingMethodsTest, MissingTablesRowsAndCellsAreSupplied)
{
    // Neighbouring cells share one supplied row, and the blank between them doesn't part them. A
    // cell after a complete row gets a row of its own in the same table. Content that is no cell
    // is wrapped as one, even a row inside a row, which first needs a table. A floating tbody
    // counts as a block, so its content starts afresh with a box.
    expectOutlines({
        {"<div><td>a</td> <td>b</td><p>c</p></div>",
         "div:block[tabularBox:table[tabularBox:row[td:final['a'] td:final['b']]] p:final['c']]"},
        {"<div><tr><td>a</td></tr><td>b</td></div>",
         "div:block[tabularBox:table[tr:row[td:final['a']] tabularBox:row[td:final['b']]]]"},
        {"<table><tbody><td>a</td></tbody></table>", "table:table[tbody:group[tabularBox:row[td:final['a']]]]"},
        {"<div class='table'><td>a</td> <p>b</p></div>",
         "div:table[tabularBox:row[td:final['a'] tabularBox:block[p:final['b']]]]"},
        {"<table><tr><tr><td>a</td></tr></tr></table>",
         "table:table[tr:row[tabularBox:block[tabularBox:table[tr:row[td:final['a']]]]]]"},
        {"<div><tbody class='left'><td>a</td></tbody></div>",
         "div:block[floatBox:block[tbody:block[tabularBox:block[td:final['a']]]]]"},
    });
}

TEST(RenderingMethodsTest, RubyBecomesATableForEachBase)
{
    const auto segment = [](const std::string& rows) { return "inlineBox:inline[rubyBox/rseg:table[" + rows + "]]"; };
    // The blank at the end separates this row from the next one in the outline.
    const auto base = [](const std::string& text) { return "rubyBox/rbc:row[rubyBox/rb:final['" + text + "']] "; };
    const auto ruby = [](const std::string& content) { return "p:final[ruby:inline[" + content + "]]"; };
    // An rt closes its segment, so the next base starts another table, and what follows the last
    // rt stays outside as plain inline content. A missing base is replaced by a zero-width space,
    // which keeps the row filled. A hidden rt still gets its row.
    expectOutlines({
        {"<p><ruby>kan<rt>A</rt> <b>ji</b><rp>(</rp><rt>B</rt>end</ruby></p>",
         ruby(segment(base("kan") + "rubyBox/rtc:row[rt:final['A']]") + " ' ' " +
              segment("rubyBox/rbc:row[rubyBox/rb:final[b:inline['ji']]] rubyBox/rtc:row[rp:hidden['('] "
                      "rt:final['B']]") +
              " 'end'")},
        {"<p><ruby><rb>a</rb><rb>b</rb><rtc>c</rtc></ruby></p>",
         ruby(segment("rubyBox/rbc:row[rb:final['a'] rb:final['b']] rtc:row[rubyBox/rt:final['c']]"))},
        {"<p><ruby><rt>A</rt></ruby></p>", ruby(segment(base("\u200B") + "rubyBox/rtc:row[rt:final['A']]"))},
        {"<p><ruby>a<rt class='gone'>A</rt></ruby></p>", ruby(segment(base("a") + "rubyBox/rtc:row[rt:hidden['A']]"))},
        {"<p><ruby>a<rt>A</rt></ruby></p>", ruby("'a' rt:inline['A']"), BRF_LEGACY},
    });
}

TEST(RenderingMethodsTest, ARangeIsBoxedWithoutTheBlanksAtItsEnds)
{
    const StyledDocument book("<p id='p'><b>a</b> <i>b</i> <u>c</u> <s>d</s></p>");
    ldomNode* parent = book.byId("p");
    // The children are b, blank, i, blank, u, blank, s, counted from 0. Child 5 is a blank alone,
    // so there is nothing to box. This call has to come first, since boxing 1 to 3 shifts the
    // later numbers.
    EXPECT_EQ(parent->wrapChildRange(5, 5, ElementId::tabularBox), nullptr);
    parent->autoboxChildren(1, 3, true);
    EXPECT_EQ(boxOutline(parent), "p:final[b:inline['a'] autoBoxing:final[i:inline['b']] u:inline['c'] s:inline['d']]");
}

TEST(RenderingMethodsTest, AnInlineOutermostElementIsShown)
{
    // The story element is inline, so a final box around it has to supply the block that layout
    // needs.
    StyledDocument book("<story>text</story>", "", {.isXml = true});
    EXPECT_EQ(boxOutline(book->rootElement()->lastChildNode()), "autoBoxing:final[story:inline['text']]");
}

TEST(RenderingMethodsTest, BoxesFollowTheirChildWhenStylesChange)
{
    // Both boxes are made under this first stylesheet. They stay in the tree through the changes
    // below, and only their methods and styles follow the child.
    StyledDocument book("<p id='p'>a<b class='left'>b</b><i class='ib'>c</i></p>", kCss);
    const auto outlineWith = [&](const char* css) {
        book->loadStyleSheetText(css, true);
        book.restyle();
        return boxOutline(book.byId("p"));
    };
    EXPECT_EQ(outlineWith(""), "p:final['a' floatBox:inline[b:inline['b']] inlineBox:inline[i:inline['c']]]");
    EXPECT_FALSE(book.byId("p")->childAt(1)->isActiveFloatBox());
    EXPECT_FALSE(book.byId("p")->childAt(2)->isInlineBoxWrapper());

    EXPECT_EQ(outlineWith("b, i { display: none }"),
              "p:final['a' floatBox:hidden[b:hidden['b']] inlineBox:hidden[i:hidden['c']]]");

    EXPECT_EQ(outlineWith("b { float: right } i { display: inline-block; vertical-align: top }"),
              "p:final['a' floatBox:block[b:final['b']] inlineBox:inline[i:final['c']]]");
    // The box takes the float side and the vertical alignment from its child, as it is the box
    // that layout places.
    EXPECT_EQ(book.byId("p")->childAt(1)->style()->floatSide, FloatSide::Right);
    EXPECT_EQ(book.byId("p")->childAt(2)->style()->verticalAlignKeyword(), VerticalAlign::Top);
    EXPECT_TRUE(book.byId("p")->childAt(2)->isInlineBoxWrapper());
    EXPECT_FALSE(book.byId("p")->childAt(2)->isInlineBoxAroundBlock());
}

// With work that doubles at each level this would never end.
TEST(RenderingMethodsTest, DeeplyNestedTablesAreBoxedOnce)
{
    std::string markup;
    for (int level = 0; level < 50; ++level)
        markup += "<table><tr><td>";
    // The tags are left open on purpose, so the parser has to close them. Two visits per level
    // would make 2^50 at the innermost paragraph.
    StyledDocument book(markup + "<p id='p'>a");
    book.restyle();
    EXPECT_EQ(book.byId("p")->renderMethod(), RenderMethod::final);
}

} // namespace
