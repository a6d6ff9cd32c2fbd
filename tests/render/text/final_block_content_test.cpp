#include "render/text/list_item_marker.h"
#include "support/styled_document.h"
#include "text_fixture.h"

namespace {

// A laid-out document, and the text of its element "p".
struct Block {
    explicit Block(const std::string& markup, const std::string& css = {}, StyledDocumentOptions options = {})
        : book(markup, css, options)
    {
        book.layOut();
        text = formattedTextOf(book.byId("p"));
    }

    const TextSource& source(size_t index) const { return text->formatter()->sources.at(index); }
    Lines sources() const
    {
        Lines texts;
        for (const TextSource& each : text->sources())
            texts.push_back(each.isObject() ? "#" : utf8(String32(std::u32string(text->textOf(each)).c_str())));
        return texts;
    }
    Numbers flags(uint32_t mask) const
    {
        Numbers values;
        for (const TextSource& each : text->sources())
            values.push_back(int(each.flags & mask));
        return values;
    }

    StyledDocument book;
    LVRef<FormattedText> text;
};

TEST(FinalBlockContent, GivesTheTextsInOrder)
{
    const struct {
        const char* content;
        const char* css;
        Lines sources;
    } cases[] = {
        {"a<b>b</b><i>hidden</i>c", "i { display: none }", {"a", "b", "c"}},
        {"ab <b>cd ef</b>", "p { text-transform: uppercase } b { text-transform: capitalize }", {"AB ", "Cd Ef"}},
        {"a<b>b c</b> d<br/>e", "p { text-transform: capitalize }", {"A", "b C", " D", "E"}},
        {"<b>b</b>", "b::before { content: '[' } b::after { content: ']' }", {"[", "b", "]"}},
        {"<bdi>a</bdi>", "", {"\u2068", "a", "\u2069"}},
        {"<bdo dir='RTL'>a</bdo><bdo dir='up'>b</bdo>", "", {"\u202E", "a", "\u202C", "b"}},
        {"<br/>a<br/><br/>b", "", {" ", "a", " ", "b"}},
        {"a<img src='x'/>b", "", {"a", "#", "b"}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Block(std::string("<p id='p'>") + each.content + "</p>", each.css).sources(), each.sources);
}

TEST(FinalBlockContent, OnlyTheFirstSourceAndThoseBehindABreakStartAParagraph)
{
    const Block block("<p id='p'><b><i></i>a</b>b<br/><b>c<br/><br/></b>d</p>", "p { text-align: center }");
    EXPECT_EQ(block.flags(LSRC_ALIGN_MASK), (Numbers{3, 0, 3, 3, 3}));
    EXPECT_EQ(linesOf(*block.text), (Lines{"ab", "c", "", "d"}));
    EXPECT_EQ(block.text->formatter()->height, 80);
}

TEST(FinalBlockContent, SourcesLookLikeTheirElements)
{
    const Block block("<p id='p'>a<b>b<u>c</u></b></p>",
                      "p { background-color: red; line-height: 1.5; text-indent: 2em; hyphens: auto }"
                      "b { font-weight: bold; color: transparent; background-color: blue; letter-spacing: 2px }"
                      "u { text-decoration: underline; hyphens: none }");
    EXPECT_EQ(block.source(0).background, kSourceColorNone);
    EXPECT_EQ(block.source(0).indent, 40);
    EXPECT_EQ(block.text->formatter()->strutHeight, 30);
    EXPECT_EQ(block.text->formatter()->strutBaseline, 21);

    EXPECT_EQ(block.source(1).font->fontWeight(), 700);
    EXPECT_EQ(block.source(1).colour, kSourceColorInvisible);
    EXPECT_EQ(block.source(1).background, 0x0000FFu);
    EXPECT_EQ(block.source(1).letterSpacing, 2);
    EXPECT_EQ(block.flags(LSRC_UNDERLINE | LSRC_HYPHENATE), (Numbers{LSRC_HYPHENATE, LSRC_HYPHENATE, LSRC_UNDERLINE}));
}

TEST(FinalBlockContent, AHangingIndentMovesAllLinesButTheFirst)
{
    const Block block("<p id='p'>aaaaaaaaa bbbbbbbbb ccccccccc</p>", "p { text-indent: 20px hanging }");
    EXPECT_EQ(ofEachLine(*block.text, &FormattedLine::x), (Numbers{0, 20}));
}

TEST(FinalBlockContent, VerticalAlignShiftsTheBaseline)
{
    const std::pair<const char*, int> cases[] = {{"baseline", 0},  {"super", -5},  {"sub", 3},  {"4px", -4},
                                                 {"text-top", -8}, {"middle", -2}, {"-50%", 5}, {"text-bottom", 2}};
    for (const auto& [value, offset] : cases) {
        const Block block("<p id='p'>a<b>b</b></p>", std::string("b { font-size: 50%; vertical-align: ") + value + "}");
        EXPECT_EQ(block.source(1).verticalOffset, offset) << value;
    }
}

TEST(FinalBlockContent, TheVerticalAlignOfTheBlockItselfLeavesItsLinesAlone)
{
    EXPECT_EQ(Block("<p id='p'>a</p>", "p { vertical-align: super }").text->formatter()->height, 20);
}

TEST(FinalBlockContent, ALinkIsMarkedUpToItsFirstRealText)
{
    const Block block("<p id='p'>x<a href='#n'> <b>a</b>b</a>c</p>");
    EXPECT_EQ(block.flags(LSRC_LINK), (Numbers{0, LSRC_LINK, LSRC_LINK, 0, 0}));
}

TEST(FinalBlockContent, ABlockImageHasItsTitleLinesBelowIt)
{
    const Block block("<div><img id='p' src='x' title='one\\n two'/></div>", "img { display: block }");
    EXPECT_EQ(linesOf(*block.text), (Lines{"#", "one", "two"}));
}

TEST(FinalBlockContent, ARunInHeadingSharesTheLineOfItsParagraph)
{
    StyledDocument book("<div><h1 id='h'>1</h1><p>note</p></div>", "h1 { display: run-in } p { text-align: right }");
    book.layOut();
    const LVRef<FormattedText> text = formattedTextOf(book.byId("h")->parentNode());
    EXPECT_EQ(linesOf(*text), Lines{"1 note"});
    EXPECT_EQ(text->lines()[0].x, 140);
}

TEST(FinalBlockContent, TheLegacyLayoutCutsLeadingBlanksAndTellsHowMany)
{
    const Block block("<p id='p'> a</p>", "p { white-space: pre-wrap }", {.blockRenderingFlags = BRF_LEGACY});
    EXPECT_EQ(block.sources(), Lines{"a"});
    EXPECT_EQ(block.source(0).sourceOffset, 1);
}

TEST(ListItemMarker, AllItemsGiveTheirMarkersTheRoomOfTheWidest)
{
    StyledDocument book("<ol start='9'><li id='a'>a</li><li id='b'>b</li><li id='c' class='none'>c</li></ol>",
                        "li { display: list-item; list-style-type: decimal } .none { list-style: none inside }");
    String32 text;
    int ownWidth = 0;
    int counter = 0;
    ASSERT_TRUE(book.byId("b")->buildListMarkerText(counter, text, ownWidth));

    FormattedText formatter;
    int width = 0;
    EXPECT_EQ(utf8(buildListItemMarker(text, book.byId("a"), width, &formatter, -1)), "9.\t");
    EXPECT_EQ(width, ownWidth);
    EXPECT_EQ(formatter.sources()[0].lineHeight, 20);

    EXPECT_TRUE(buildListItemMarker(text, book.byId("c"), width, &formatter).isEmpty());
    EXPECT_EQ(width, 0);
    EXPECT_EQ(formatter.sources().size(), 1u);
}

TEST(ListItemMarker, StandsInTheTextWhenItCannotHangBesideIt)
{
    const std::pair<const char*, Lines> cases[] = {{"list-style-position: outside", {"a"}},
                                                   {"list-style-position: inside", {"1.\t", "a"}},
                                                   {"list-style-position: outside; text-align: center", {"1.\t", "a"}},
                                                   {"list-style-type: none; text-align: center", {"a"}},
                                                   {"display: -zr-list-item-final", {"1.\t", "a"}}};
    for (const auto& [declarations, sources] : cases) {
        const Block block("<ol><li id='p'>a</li></ol>",
                          std::string("li { display: list-item; list-style-type: decimal; ") + declarations + "}");
        EXPECT_EQ(block.sources(), sources) << declarations;
    }
}

TEST(ListItemMarker, ItemsThatBeginWithOneParagraphAllHaveTheirMarkers)
{
    const Block block("<ol><li><ol start='2'><li><ol start='3'><li id='p'>a</li></ol></li></ol></li></ol>",
                      "li { display: list-item; list-style: decimal inside }");
    EXPECT_EQ(block.sources(), (Lines{"1.\t", "2.\t", "3.\t", "a"}));
}

} // namespace
