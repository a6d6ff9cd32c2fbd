// What the writers do for a document that is styled while it is built.
#include <gtest/gtest.h>

#include "dom/build/fragment_writer.h"
#include "dom/build/html_filter.h"
#include "stream/directory_container.h"
#include "stream/parser/html_parser.h"
#include "stream/parser/xml_parser.h"
#include "style/css/style_sheet.h"
#include "support/parsed_document.h"
#include "support/styled_document.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

bool isHidden(const ldomNode* element)
{
    return element->renderMethod() == RenderMethod::invisible;
}

TEST(StyledBuilding, TheBooksStylesApplyOnlyWhileItIsBuilt)
{
    // The flag says whether the markup is read as XML. In the second book a later style element
    // must not push out the first one, and in the third an empty stylesheet must not clear the
    // filled one before it.
    const std::pair<const char*, bool> books[] = {
        {"<style>p { display: none }</style><p id='a'>x", false},
        {"<style>p { display: none }</style>x</html><style>b { color: red }</style><p id='a'>x", false},
        {"<FictionBook><stylesheet>p { display: none }</stylesheet><stylesheet/><body><p id='a'>x</p></body>", true},
    };
    for (const auto& [markup, isXml] : books) {
        const StyledDocument book(markup, "", {.isXml = isXml});
        EXPECT_TRUE(isHidden(book.byId("a"))) << markup;
        // The paragraph stays hidden although the document's sheet is empty again, so the outcome
        // is kept with the element and not looked up in the rules.
        EXPECT_TRUE(book->styleSheet().isEmpty()) << markup;
        EXPECT_FALSE(book->isBuilding());
    }
    // The first book again, but with no document flags set, so its own rule is left out and the
    // paragraph shows.
    const StyledDocument plain(books[0].first, "", {.docFlags = 0});
    EXPECT_FALSE(isHidden(plain.byId("a")));
}

// Feeds two parts of a book through one fragment writer. Both have a paragraph inside class c, yet
// only the first brings a rule for it, so a rule that outlived its part would hide the second
// paragraph too.
template <class Writer>
void expectStylesToStayInTheirPart()
{
    const TemporaryDirectory folder;
    const StyledDocument book(
        "<hr/>", "", {.isXml = true, .container = LVDirectoryContainer::scanDirectory(text32(folder.path()).data())});
    {
        // This scope ends before the expectations, so both writers are gone by then. The fragment
        // writer points to the other one, so it is declared second and destroyed first.
        Writer writer(&book.document());
        ldomDocumentFragmentWriter fragments(&writer, U"body", U"DocFragment", {});
        writer.OnParseStart(nullptr);
        writer.OnTagOpenBare(U"", U"body");
        for (const char* part : {"<style>.c p { display: none }</style><body class='c'><p id='a'>x</p></body>",
                                 "<body class='c'><p id='b'>x</p></body>"})
            LVHTMLParser(streamOf(part), &fragments).parseDocument();
    }
    EXPECT_TRUE(isHidden(book.byId("a")));
    EXPECT_FALSE(isHidden(book.byId("b")));
}

TEST(StyledBuilding, ThePartsOfABookKeepTheirStylesToThemselves)
{
    expectStylesToStayInTheirPart<ldomDocumentWriter>();
    expectStylesToStayInTheirPart<ldomDocumentWriterFilter>();
}

TEST(StyledBuilding, EndsABookWhoseStylesTakeTooLong)
{
    const std::string tooLarge = "This book is too large. The rest of it is not shown.";
    const auto textWith = [](int ruleCount, const std::string& paragraphs, uint32_t budget) {
        std::string rules;
        for (int i = 0; i < ruleCount; ++i)
            rules += "p { margin: 0 }";
        const StyledDocument book("<hr/>", rules);
        ldomDocumentWriter writer(&book.document());
        // Takes all but the given amount, so that a small book can reach the limit.
        writer.budget().take(BookBudget::kBytes - budget);
        LVXMLParser(streamOf("<body>" + paragraphs + "</body>"), &writer, true, false).parseDocument();
        return utf8(book->rootElement()->textContent());
    };
    std::string paragraphs;
    for (int i = 0; i < 1000; ++i)
        paragraphs += "<p>x</p>";
    // A thousand paragraphs that each match a thousand rules make a million pairs, with 500,000
    // units left. The book must break off after some paragraphs, at least three, and end with the
    // notice.
    const std::string text = textWith(1000, paragraphs, 500'000);
    EXPECT_TRUE(text.ends_with("xxx" + tooLarge)) << text;

    // A picture within an attribute that no selector asks for takes no time.
    EXPECT_EQ(textWith(200, "<p title='" + std::string(100'000, 'x') + "'>x</p>", 1'500'000), "x");
}

TEST(StyledBuilding, TheCellsOfOneHugeTableCostMoreThanThoseOfMany)
{
    std::string row = "<tr>";
    for (int i = 0; i < 300; ++i)
        row += "<td/>";
    row += "</tr>";
    // Both books have 1000 rows of 300 cells. The second is only split at row 500, into two tables
    // of 150,000 cells, so a cost that simply followed the number of cells would treat them alike.
    for (const bool isOneTable : {true, false}) {
        std::string tables = "<body><table>";
        for (int i = 0; i < 1000; ++i)
            tables.append(i == 500 && !isOneTable ? "</table><table>" : "").append(row);
        const StyledDocument book("<hr/>");
        ldomDocumentWriter writer(&book.document());
        writer.budget().take(BookBudget::kBytes - 20'000'000);
        LVXMLParser(streamOf(tables + "</table></body>"), &writer, true, false).parseDocument();
        EXPECT_EQ(writer.hasEnded(), isOneTable);
    }
}

TEST(StyledBuilding, WhatIsMeasuredManyTimesCostsMore)
{
    const auto repeated = [](const std::string& text, int count) {
        std::string all;
        for (int i = 0; i < count; ++i)
            all += text;
        return all;
    };
    // Sixty tables in each other, repeated twenty times below, make 1200, just as many as in the
    // flat case. Only the depth differs.
    const std::string tables = repeated("<table><tr><td>", 60) + repeated("</td></tr></table>", 60);
    // The items have no title attribute, so a thousand attr() values give no text, and yet working
    // them out has to cost something.
    const std::string emptyItems = "i::before { content: " + repeated("attr(title) ", 1000) + "}";
    const std::tuple<std::string, std::string, std::string, bool> cases[] = {
        {"tables in each other", repeated(tables, 20), "", true},
        {"tables", repeated("<table><tr><td/></tr></table>", 1200), "", false},
        {"items without text", repeated("<i/>", 500), emptyItems, true},
        {"elements", repeated("<i/>", 500), "", false},
    };
    for (const auto& [name, markup, css, ends] : cases) {
        const StyledDocument book("<hr/>", css);
        ldomDocumentWriter writer(&book.document());
        writer.budget().take(BookBudget::kBytes - 1'000'000);
        LVXMLParser(streamOf("<body>" + markup + "</body>"), &writer, true, false).parseDocument();
        EXPECT_EQ(writer.hasEnded(), ends) << name;
    }
}

TEST(StyledBuilding, ManyLineBreaksWithoutTextAreLaidOutInPieces)
{
    std::string lines;
    for (int i = 0; i < 270'000; ++i)
        lines += "<br/>";
    StyledDocument book("<body><p id='a'>" + lines + "</p></body>", "", {.isXml = true});
    // The breaks hold no characters, so a limit on the length of text alone would not split this
    // paragraph.
    EXPECT_EQ(book.byId("a")->renderMethod(), RenderMethod::block);
    EXPECT_GE(book.byId("a")->childCount(), 10);
}

TEST(StyledBuilding, GeneratedTextCountsAsText)
{
    const StyledDocument book("<hr/>", "i::before, b::after { content: '" + std::string(1000, 'x') + "' }");
    {
        ldomDocumentWriter writer(&book.document());
        // Seven elements bring a thousand generated characters each, some before and some after
        // their content. The room left lasts up to the g and is gone before the h, though the
        // plain letters are so few.
        writer.budget().take(BookBudget::kBytes - 48'600);
        LVXMLParser(streamOf("<body><p>a<i/>b<b/>c<i/>d<b/>e<i/>f<b/>g<i/>h</p></body>"), &writer, true, false)
            .parseDocument();
    }
    EXPECT_EQ(utf8(book->rootElement()->textContent()), "abcdefgThis book is too large. The rest of it is not shown.");
}

TEST(StyledBuilding, AParagraphAsLongAsABookIsLaidOutInPieces)
{
    std::string lines;
    for (int i = 0; i < 13'000; ++i)
        lines.append(99, 'x').append("<br/>");
    // Each path names a text by its place in the markup, with no step for the pieces that hold it
    // now. The y is not counted in the second case, since it lies in the p and not directly in the
    // div.
    const std::pair<std::string, const char*> cases[] = {
        {"<div id='a'>" + lines + "</div>", "/div/text()[12999].5"},
        {"<div id='a'>" + lines + "<p>y</p>" + lines + "</div>", "/div/text()[25999].5"},
        {"<div><i id='a'>" + lines + "</i></div>", "/div/i/text()[12999].5"},
    };
    for (const auto& [markup, place] : cases) {
        SCOPED_TRACE(place);
        StyledDocument book("<body>" + markup + "</body>", "", {.isXml = true});
        for (const bool isRestyled : {false, true}) {
            if (isRestyled)
                book.restyle();
            const ldomNode* element = book.byId("a");
            EXPECT_EQ(element->renderMethod(), RenderMethod::block);
            // 13,000 lines of 99 letters are 1,287,000 characters, which at fewer than 100,000 a
            // piece need at least 13 pieces.
            EXPECT_GE(element->childCount(), 10);
            for (int i = 0; const ldomNode* piece = element->childAt(i); ++i) {
                EXPECT_EQ(piece->renderMethod(), RenderMethod::final);
                EXPECT_LT(piece->textContent().length(), 100'000);
                // A piece ends at a line break, so that no line is cut in two; the p is a piece of
                // its own.
                EXPECT_TRUE(piece->nameId() == ElementId::p || piece->lastChildNode()->nameId() == ElementId::br);
            }
            EXPECT_TRUE(book->positionFromString(String32(U"/body") + text32(place)).isSet());
        }
    }

    // A caption is one piece whatever it holds, so an endless one ends the book.
    StyledDocument captioned("<hr/>", "p { display: table-caption }");
    // Nothing is taken from the budget beforehand, so the ten million characters must use it up by
    // themselves.
    ldomDocumentWriter writer(&captioned.document());
    LVXMLParser(streamOf("<body><p>" + std::string(10'000'000, 'x') + "</p></body>"), &writer, true, false)
        .parseDocument();
    EXPECT_TRUE(writer.hasEnded());
}

TEST(StyledBuilding, GeneratedContentStandsAtBothEnds)
{
    const StyledDocument book("<p id='a'>one<b>two</b></p>", "p::before { content: '(' } p::after { content: ')' }");
    EXPECT_EQ(xmlDump(book.byId("a")),
              "<p id=\"a\"><pseudoElem Before=\"\"/>one<b>two</b><pseudoElem After=\"\"/></p>");
    EXPECT_EQ(book.byId("a")->lastChildNode()->renderMethod(), RenderMethod::inlined);
}

TEST(StyledBuilding, TheStyleDecidesWhichWhiteSpaceIsKept)
{
    // The rules turn the usual roles round: the p keeps both spaces and the pre joins them.
    const StyledDocument book("<p id='a'>1  2</p><pre id='b'>1  2</pre><p>3<b id='c'> </b>4",
                              "p#a { white-space: pre } pre { white-space: normal }");
    EXPECT_EQ(utf8(book.byId("a")->textContent()), "1  2");
    EXPECT_EQ(utf8(book.byId("b")->textContent()), "1 2");
    EXPECT_EQ(utf8(book.byId("c")->textContent()), " ");
}

TEST(StyledBuilding, TheLinesOfATitleAreJoinedInTheContents)
{
    const StyledDocument book("<body><section> <title> <p> Part<br/>one </p> <p>Home</p> </title></section></body>",
                              "title { display: block } section::before { content: '*' }", {.isXml = true});
    ASSERT_EQ(book->toc()->childCount(), 1);
    // One space stands for the break and one for the gap between the paragraphs; the generated
    // star is left out.
    EXPECT_EQ(utf8(book->toc()->childAt(0)->name()), "Part one Home");
}

TEST(StyledBuilding, ContentMovedBeforeATableAsksForNewStyles)
{
    // HTML moves the b out in front of the table, so the table gains a sibling that it did not
    // have when its tag was read. The selector matches only once styles are worked out again.
    StyledDocument book("<table id='a'><b>x</b><td>y</table>", "b + table { display: none }");
    book.layOut();
    EXPECT_TRUE(isHidden(book.byId("a")));
}

TEST(StyledBuilding, FormulasAreReshapedUnlessHidden)
{
    // Text directly in a fraction is dropped when the formula is reshaped, so its presence tells
    // whether that has happened.
    const std::string formula = "<math><mfrac id='f'>lost<mn>1</mn><mn>2</mn></mfrac></math>";
    for (const bool isXml : {true, false}) {
        const StyledDocument shown("<p>" + formula, "", {.isXml = isXml});
        EXPECT_EQ(utf8(shown.byId("f")->textContent()), "12");
        EXPECT_NE(xmlDump(shown.byId("f")).find("<mathBox"), std::string::npos);
    }
    const StyledDocument hidden("<p>" + formula, "p { display: none }");
    EXPECT_EQ(xmlDump(hidden.byId("f")), "<mfrac id=\"f\">lost<mn>1</mn><mn>2</mn></mfrac>");
}

} // namespace
