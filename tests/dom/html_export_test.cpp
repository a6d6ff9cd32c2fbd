/*
 * Writes nodes and ranges of a document as HTML and compares the result with exact strings, one
 * group of options at a time. The helpers of the fixture turn a node or a range into text and pass
 * along a shared list, to which the export adds the stylesheets it meets. A test that cares about
 * them empties the list between exports. Soft hyphens depend on static language settings, so that
 * test puts the old values back.
 */
#include "dom/html_export.h"

#include <gtest/gtest.h>

#include "style/language/text_language.h"
#include "support/parsed_document.h"
#include "support/styled_document.h"
#include "support/texts.h"

namespace {

class HtmlExport : public testing::Test {
protected:
    std::string html(ldomNode* node, uint32_t options) { return nodeToHtml({node, 0}, sheets, options).data(); }
    std::string html(const ldomXRange& range, uint32_t options, bool fromTop = false)
    {
        return rangeToHtml(range, sheets, options, fromTop).data();
    }
    // Swaps the list for an empty one, so each check sees only what was collected since the last.
    // Every name is followed by a space, the last one too.
    std::string takeSheets()
    {
        std::string joined;
        for (const String32& sheet : std::exchange(sheets, {}))
            joined += utf8(sheet) + " ";
        return joined;
    }

    String32List sheets;
};

TEST_F(HtmlExport, WritesWhatARangeCoversWithTheTagsAroundIt)
{
    const auto document =
        parseXml("<body><p>0</p><p id='a'>one &lt;&amp;&gt;<br/></p><p id='b'>two<i>x</i></p><p>3</p></body>");
    ldomNode* first = document->elementById(U"a")->firstChildNode();
    // The first text reads "one <&>", so offset 4 starts at the bracket. The end lies after the
    // "t" of "two", which leaves the i element and the outer paragraphs out.
    const ldomXRange range(ldomXPointerEx(first, 4), {document->elementById(U"b")->firstChildNode(), 1});

    EXPECT_EQ(html(range, 0), R"(<body><p id="a">&lt;&amp;&gt;<br/></p><p id="b">t</p></body>)");
    // The counts tell how many characters of a text lie outside the range: the four of "one " in
    // front, and the "wo" behind.
    EXPECT_EQ(html(range, kHtmlUnescapedText | kHtmlMarkTextNodes | kHtmlCountSkippedChars),
              R"(<body><p id="a">⟪(…4…)<&>⟫<br/></p><p id="b">⟪t(…2…)⟫</p></body>)");
    EXPECT_NE(html(range, kHtmlCountSkippedSiblings)
                  .find(R"(<body>[…1…]<p id="a">&lt;&amp;&gt;<br/></p><p id="b">t[…1…]</p>[…1…]</body>)"),
              std::string::npos);
    const ldomXRange firstTwo(ldomXPointerEx(first, 0), {first, 2});
    // A range within one text node is written without tags. The next check asks for the way from
    // the top and gets the enclosing elements.
    EXPECT_EQ(html(firstTwo, kHtmlUnicodeDump), "o⟨U+6f⟩n⟨U+6e⟩");
    EXPECT_NE(html(firstTwo, 0, true).find(R"(<body><p id="a">on</p></body>)"), std::string::npos);
    // With its ends exchanged a range covers nothing.
    EXPECT_EQ(html({range.end(), range.start()}, 0), "");
}

TEST_F(HtmlExport, LaysLinesOutByNodeOrByRendering)
{
    // The inline-block gets an inlineBox element around it in the tree, which shows up in the
    // second export.
    const StyledDocument book("<div id='d'><p>a<b>b</b></p><p>c<i>d</i>e</p></div>", "i { display: inline-block }");
    // Here every node has its own line, texts and inline elements included.
    EXPECT_EQ(html(book.byId("d")->firstChildNode(), kHtmlLineForEachNode | kHtmlIndent),
              "<p>\n  a\n  <b>\n    b\n  </b>\n</p>\n");
    // Now only what is rendered as a block or a box starts a line, so the b element stays within
    // its paragraph. The text after the box goes on a new line.
    EXPECT_EQ(html(book.byId("d"), kHtmlLinesByRendering | kHtmlIndent | kHtmlShowRenderMethods),
              "<div id=\"d\" ~B>\n"
              "  <p ~F>a<b ~i>b</b></p>\n"
              "  <p ~F>c\n"
              "    <inlineBox ~i>\n"
              "      <i ~F>d</i>\n"
              "    </inlineBox>\n"
              "  e</p>\n"
              "</div>\n");
}

TEST_F(HtmlExport, ShowsGeneratedContentAndInheritedLanguage)
{
    const StyledDocument book("<div lang='he' dir='rtl'><p id='p' lang='de'>x</p></div>", "p::before { content: '§' }");
    EXPECT_EQ(html(book.byId("p"), 0), R"(<p id="p" lang="de"><pseudoElem Before/>x</p>)");
    // The paragraph has a language of its own, which wins over the outer one; only the direction
    // is inherited.
    EXPECT_EQ(html(book.byId("p"), kHtmlShowGeneratedContent | kHtmlInheritDirAndLang),
              R"(<p dir="rtl" id="p" lang="de"><pseudoElem Before="§"/>x</p>)");
}

TEST_F(HtmlExport, CollectsTheStylesheetsOfTheFragment)
{
    const auto document = parseXml("<div id='f'><stylesheet href='css/'>"
                                   "@import url(b.css); @import url(a.css); p>b{}</stylesheet><p id='p'>x</p></div>");
    // The element is parsed as a plain div and turned into a fragment afterwards, with a sheet
    // named in its attribute.
    document->elementById(U"f")->setNameId(ElementId::DocFragment);
    document->elementById(U"f")->assignAttribute(NamespaceId::none, AttributeId::StyleSheet, U"css/a.css");
    EXPECT_EQ(html(document->elementById(U"f"), 0).find("<stylesheet"), std::string::npos);
    // Without the option only the sheet of the attribute is collected.
    EXPECT_EQ(takeSheets(), "css/a.css ");
    EXPECT_NE(html(document->elementById(U"f"), kHtmlWriteStyleSheetElements).find("p>b{}\n</stylesheet>"),
              std::string::npos);
    // The imports are now followed, relative to the href "css/". Thus b.css becomes css/b.css, and
    // a.css is already in the list and is not added twice.
    EXPECT_EQ(takeSheets(), "css/a.css css/b.css ");
    // The paragraph alone is written, but the sheets are those of the fragment around it.
    EXPECT_EQ(html(document->elementById(U"p"), kHtmlFindOuterStyleSheets), R"(<p id="p">x</p>)");
    EXPECT_EQ(takeSheets(), "css/a.css css/b.css ");
}

TEST_F(HtmlExport, PutsSoftHyphensWhereWordsMayBreak)
{
    // These settings are static, so they are saved here and restored at the end. The checks
    // between are not fatal, which means that the restoring lines are reached even after a
    // failure.
    const bool wasEnabled = TextLanguageManager::isHyphenationEnabled();
    const bool wasForced = TextLanguageManager::isAlgorithmForced();
    const auto document = parseXml("<p>молоко или корова</p>");
    ldomNode* text = document->rootElement()->lastTextDescendant();

    TextLanguageManager::setHyphenationEnabled(false);
    EXPECT_EQ(html(text, kHtmlSoftHyphens), "молоко или корова");
    TextLanguageManager::setHyphenationEnabled(true);
    TextLanguageManager::setAlgorithmForced(true);
    // Hyphens go between the syllables of the longer words, while the word of three letters stays
    // whole.
    EXPECT_EQ(html(text, kHtmlSoftHyphens), "мо\u00ADло\u00ADко или ко\u00ADро\u00ADва");

    TextLanguageManager::setHyphenationEnabled(wasEnabled);
    TextLanguageManager::setAlgorithmForced(wasForced);
}

} // namespace
