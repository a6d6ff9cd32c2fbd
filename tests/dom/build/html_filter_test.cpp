/*
 * Parses short pieces of careless HTML and compares the tree that ldomDocumentWriterFilter builds
 * with the one expected. The cases cover elements that the filter adds, closes or moves by itself:
 * the frame of the page, paragraphs and lists, tables, and content that strays into a table. The
 * rules depend on the DOM version of the document, which has to be requested before the parsing
 * starts. Some tests read the document's properties, styles or contents instead, and two send
 * events to the filter without a parser.
 */
#include "dom/build/html_filter.h"

#include <gtest/gtest.h>

#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

constexpr uint32_t kOlderRulesVersion = 20200823;

struct Case {
    const char* html;
    const char* tree;
};

// The version is set between making the document and parsing into it, because it selects the rules
// for the whole text.
std::string treeOf(std::string_view html, uint32_t version = kCurrentDomVersion)
{
    const auto document = emptyDocument();
    document->setRequestedDomVersion(version);
    parseHtmlInto(*document, html);
    return xmlDump(document);
}

// The frame around each expected tree is implied by the filter, so the cases leave it out on both
// sides.
void expectBodies(std::initializer_list<Case> cases)
{
    for (const Case& c : cases)
        EXPECT_EQ(treeOf(c.html), std::string("<html><body>") + c.tree + "</body></html>") << c.html;
}

TEST(HtmlFilter, ImpliesTheFrameOfThePage)
{
    // A second <html>, <head> or <body> within an open body is ignored together with its
    // attributes, so id "a" stays. Behind </body> or </html>, however, further content starts a
    // new body or a new page.
    const Case cases[] = {
        {"text", "<html><body>text</body></html>"},
        {"<title>T</title><p>x", "<html><head><title>T</title></head><body><p>x</p></body></html>"},
        {"<html><head><meta>x", "<html><head><meta/></head><body>x</body></html>"},
        {"<head><title>T<body>x", "<html><head><title>T</title></head><body>x</body></html>"},
        {"<noscript>n</noscript>x", "<html><head><noscript>n</noscript></head><body>x</body></html>"},
        {"<?xml-stylesheet href='a'?><p>x", "<html><body><p>x</p></body></html>"},
        {"<body id=a>1<html lang=x><head><body id=b>2", "<html><body id=\"a\">12</body></html>"},
        {"<body>1</body>2", "<html><body>1</body><body>2</body></html>"},
        {"<p>1</html><p>2", "<html><body><p>1</p></body></html><html><body><p>2</p></body></html>"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(treeOf(c.html), c.tree) << c.html;
}

TEST(HtmlFilter, StartTagsEndWhatCannotHoldThem)
{
    // A block ends an open paragraph along with the inline elements in it, and <b> is not opened
    // again in the <div>. A new <li> ends the previous one only within its own list, which is why
    // "b" does not close the outer item. Any heading's end tag closes an open heading, as </h3>
    // does for <h2>.
    expectBodies({
        {"<p>a<p>b", "<p>a</p><p>b</p>"},
        {"<p>a<b>b<div>c", "<p>a<b>b</b></p><div>c</div>"},
        {"<span>a<span>b</span>c</span>d", "<span>a<span>b</span>c</span>d"},
        {"<ul><li>a<ul><li>b<li>c</ul><li><p>d<li>e",
         "<ul><li>a<ul><li>b</li><li>c</li></ul></li><li><p>d</p></li><li>e</li></ul>"},
        {"<dl><dt>a<dd>b<dt>c", "<dl><dt>a</dt><dd>b</dd><dt>c</dt></dl>"},
        {"<h1>a<h2>b</h3>c", "<h1>a</h1><h2>b</h2>c"},
        {"<select><option>a<option>b<optgroup>", "<select><option>a</option><option>b</option><optgroup/></select>"},
        {"<ruby><rbc><rb>a<rb>b<rtc><rt>c<rp>d<rt>e</ruby>",
         "<ruby><rbc><rb>a</rb><rb>b</rb></rbc><rtc><rt>c</rt><rp>d</rp><rt>e</rt></rtc></ruby>"},
        {"a<br>b<br/>c<img src=x></img>d<hr>e<image/>", "a<br/>b<br/>c<img src=\"x\"/>d<hr/>e<img/>"},
        {"<picture><source><img></picture>a", "<picture><source/><img/></picture>a"},
        {"a<basefont size=2>b<bgsound>c<keygen>d", "a<basefont size=\"2\"/>b<bgsound/>c<keygen/>d"},
        {"<frameset><frame><frame><noframes><body>a</noframes></frameset>",
         "<frameset><frame/><frame/><noframes>a</noframes></frameset>"},
    });
}

TEST(HtmlFilter, EndTagsStayWithinTheirScope)
{
    // Without a matching start, </p> still gives an empty paragraph and </br> a line break, while
    // other end tags vanish. An end tag does not reach through a block, list or table cell to an
    // element outside: </b> leaves the <div> open, so "b" stays in it, and </div> does nothing
    // within a cell.
    expectBodies({
        {"</p>", "<p/>"},
        {"a</br>b", "a<br/>b"},
        {"a</i></div>b", "ab"},
        {"<b><div>a</b>b</div>c", "<b><div>ab</div>c</b>"},
        {"<div><b>a</div>b", "<div><b>a</b></div>b"},
        {"<li><ul>a</li>b", "<li><ul>ab</ul></li>"},
        {"<div><table><td>a</div>b</table>c", "<div><table><tbody><tr><td>ab</td></tr></tbody></table>c</div>"},
        {"<a id='x'/><p/>a", "<a id=\"x\"/><p/>a"},
    });
}

TEST(HtmlFilter, CompletesTables)
{
    // Outside a table the tags of cells and rows are dropped and only their text remains. Inside
    // one, a missing tbody, tr or colgroup is added, and an inner table keeps its cells apart from
    // those of the outer one.
    expectBodies({
        {"<td width=5>x</td><tr><caption>y", "xy"},
        {"<table><td>a<th>b<tr><td>c",
         "<table><tbody><tr><td>a</td><th>b</th></tr><tr><td>c</td></tr></tbody></table>"},
        {"<table><caption>a<col><col><thead><td>b<tfoot>",
         "<table><caption>a</caption><colgroup><col/><col/></colgroup><thead><tr><td>b</td></tr></thead><tfoot/></"
         "table>"},
        {"<table><td><table><td>a</table>b<td>c", "<table><tbody><tr><td><table><tbody><tr><td>a</td></tr></tbody></"
                                                  "table>b</td><td>c</td></tr></tbody></table>"},
    });
}

TEST(HtmlFilter, PutsStrayContentBeforeItsTable)
{
    // The table is already open when the stray content arrives, yet the content ends up in front
    // of it. In "x<table>a<tr>b<td>c" both "a" and "b" join the "x", and only "c" is in the cell.
    expectBodies({
        {"<table><tr><div>a</div><td>b", "<div>a</div><table><tbody><tr><td>b</td></tr></tbody></table>"},
        {"x<table>a<tr>b<td>c", "xab<table><tbody><tr><td>c</td></tr></tbody></table>"},
        {"<table><b>a<tr><td>b", "<b>a</b><table><tbody><tr><td>b</td></tr></tbody></table>"},
        {"<table><img><br></table>a", "<img/><br/><table/>a"},
        {"<table><font>a</table>b", "<font>a</font><table/>b"},
        {"<table><p>a<div>b</div></table>", "<p>a</p><div>b</div><table/>"},
        {"<div><table><b>a</div>b", "<div><b>ab</b><table/></div>"},
        {"<table><body>", "<table/>"},
    });
    // Content that moves in front of its table asks for the styles to be set up again. The same
    // <b> in a cell stays where it is and does not.
    EXPECT_TRUE(parseHtml("<table><b>")->stylesReinitNeeded());
    EXPECT_FALSE(parseHtml("<table><td><b>")->stylesReinitNeeded());
}

TEST(HtmlFilter, TurnsOldAttributesIntoCss)
{
    // The CSS joins an existing style in the order of the attributes, with "; " between them
    // unless the style already ends in a semicolon. A value that is no alignment, such as "up",
    // disappears, and <img> and <table> keep their attributes as they are.
    expectBodies({
        {"<div align=CENTER>", "<div style=\"text-align: center\"/>"},
        {"<div align=up>", "<div/>"},
        {"<img align=left>", "<img align=\"left\"/>"},
        {"<p style='color: red;' align=left>", "<p style=\"color: red;text-align: left\"/>"},
        {"<p style='color: red' align=left>", "<p style=\"color: red; text-align: left\"/>"},
        {"<p align=left style='color: red'>", "<p style=\"text-align: left; color: red\"/>"},
        {"<table width=9><td width=50% valign=top><td width=12.5><td width=auto>",
         "<table width=\"9\"><tbody><tr><td style=\"width: 50%; vertical-align: top\"/><td style=\"width: "
         "125px\"/><td/>"
         "</tr></tbody></table>"},
    });
}

TEST(HtmlFilter, KeepsOneStyleHoweverManyAttributesATagHas)
{
    std::string tag = "<p";
    for (int i = 0; i < 2000; ++i)
        tag += " style='color: red' align=left";
    const auto document = parseHtml(tag + " align=right>");
    // Ids of values are handed out by the document, so a small next id shows that the 4001
    // attributes did not leave a stored value for each step of the growing style.
    EXPECT_LT(document->valueIdFor(U"the next value"), 5u);
    EXPECT_TRUE(xmlDump(document).ends_with("color: red; text-align: left; text-align: right\"/></body></html>"));
}

TEST(HtmlFilter, TakesTheTitleFromTheHead)
{
    EXPECT_EQ(utf8(parseHtml("<title> A book </title>")->docProps()->textOr("doc.title", "")), "A book");
    // A blank title sets no property, and a title behind the start of the body is not taken
    // instead.
    EXPECT_FALSE(parseHtml("<title> </title><p><title>x</title>")->docProps()->contains("doc.title"));
}

TEST(HtmlFilter, KeepsTheOlderRulesForOlderVersions)
{
    // Under these rules an inner list ends the item it stands in, <br> can hold a following <b>,
    // stray text in a table is lost, and neither html nor tbody is added.
    const Case cases[] = {
        {"<p>a<p>b", "<p>a</p><p>b</p>"},
        {"<ul><li>a<ul><li>b", "<ul><li>a</li><ul><li>b</li></ul></ul>"},
        {"<p>a<br>b<br><b>c</b></p>d", "<p>a<br/>b<br><b>c</b></br></p>d"},
        {"<table>a<tr><td>b<td>c", "<table><tr><td>b</td><td>c</td></tr></table>"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(treeOf(std::string("<body>") + c.html, kOlderRulesVersion),
                  std::string("<body>") + c.tree + "</body>");
    EXPECT_EQ(treeOf("<p>a<br>b<dd>c", 20180502), "<p>a</p><p>b</p><p>c</p>");
}

TEST(HtmlFilter, MakesParagraphsOfALibrarysPlainText)
{
    // A right-aligned <div> with a form at the very top makes the filter treat the text as plain
    // lines and hide the form. An indented line then starts a paragraph and "two" continues it, a
    // deeply indented line becomes a heading and a row of "=" a rule. With another <div> in front,
    // as in the last case, the <pre> stays as it is.
    const std::string top = "<div align=right><form>menu</form></div>";
    const std::string deepIndent = utf8(U" \u00A0 \u00A0 \u00A0 \u00A0 ");
    const std::string topTree = "<div style=\"text-align: right\"><form style=\"display: none\">menu</form></div>";
    EXPECT_EQ(treeOf(top + "<pre>  One\ntwo\n" + deepIndent + "Title\n =====\n\tThree</pre>"),
              "<html><body>" + topTree +
                  "<div ParserHint=\"ParseAsPre\"><p>One two</p><h2>Title</h2><hr/><p>Three</p></div></body></html>");
    EXPECT_EQ(treeOf(top + "<dd>&nbsp; &nbsp;a<br>b"), "<html><body>" + topTree + "<p>a</p><p>b</p></body></html>");
    expectBodies({{"<div></div><div align=right><form></form></div><pre> a",
                   "<div/><div style=\"text-align: right\"><form/></div><pre> a</pre>"}});
}

TEST(HtmlFilter, LeavesTheFrameOfImportedPlainTextAlone)
{
    // The events come in as an importer would send them, without a parser. The filter must add no
    // html element around FictionBook, and the section still gets its entry in the contents.
    const auto document = emptyDocument();
    {
        ldomDocumentWriterFilter writer(document.get());
        writer.OnParseStart(nullptr);
        writer.OnTagOpenBare(U"", U"FictionBook");
        writer.OnEmptyTag(U"", U"description");
        for (const Char32* name : {U"body", U"section", U"title", U"p"})
            writer.OnTagOpenBare(U"", name);
        writer.OnTextData(U"One", 3, 0);
    }
    EXPECT_EQ(xmlDump(document),
              "<FictionBook><description/><body><section><title><p>One</p></title></section></body></FictionBook>");
    EXPECT_EQ(document->toc()->childCount(), 1);
}

TEST(HtmlFilterDeathTest, InsistsOnCompleteStartTags)
{
    const auto document = emptyDocument();
    ldomDocumentWriterFilter writer(document.get());
    // This start tag is left incomplete, so the next one must end the program. The death test runs
    // that call in a child process, and the test itself goes on.
    writer.OnTagOpen(U"", U"p");
    EXPECT_DEATH(writer.OnTagOpen(U"", U"b"), "Unknown fatal error");
}

} // namespace
