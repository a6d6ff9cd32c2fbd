/*
 * Sends short markup, single parser events and binary data through ldomDocumentWriter, in places
 * through the HTML filter as well, and compares the resulting tree, contents or stored data with
 * what is expected. The usual path is an empty document, then its properties or requested DOM
 * version, then a parser that drives a writer. The settings come before the parsing because they
 * change what the writer builds. Other tests put bounds on what endless or oversized input may
 * cost: the budget of a book, the depth of its tree and the size of its table of contents.
 */
#include "dom/build/document_writer.h"

#include <gtest/gtest.h>

#include "core/doc_properties.h"
#include "dom/build/html_filter.h"
#include "dom/build/parse_document.h"
#include "stream/parser/xml_parser.h"
#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

// "One(A B) Two"
std::string outline(const TocEntry& parent)
{
    // Calls itself for each entry with children and puts their outline in brackets behind the
    // name. An entry without a name shows as "-", so that it still takes its place among its
    // neighbours.
    std::string text;
    for (const TocEntry* entry : parent.children()) {
        text += (text.empty() ? "" : " ") + (entry->name().isEmpty() ? "-" : utf8(entry->name()));
        if (entry->childCount() > 0)
            text += "(" + outline(*entry) + ")";
    }
    return text;
}

TEST(DocumentWriter, BuildsWhatTheTagsSay)
{
    // An end tag without a start is ignored, and one that matches an outer element closes the
    // inner ones too: </b> also ends <i>. Blank text is dropped at the start of a paragraph but
    // kept behind an inline element, and <pre> keeps all of it. Markup that is cut off within a
    // tag still gives that element.
    const std::pair<const char*, const char*> cases[] = {
        {"<x:a y:b='1' c=''>t</x:a>", "<x:a y:b=\"1\" c=\"\">t</x:a>"},
        {"<a>1</b>2</a>", "<a>12</a>"},
        {"<a><b><i>1</b>2", "<a><b><i>1</i></b>2</a>"},
        {"<p> <b>1</b> </p>", "<p><b>1</b> </p>"},
        {"<pre> <b> </b></pre>", "<pre> <b> </b></pre>"},
        {"<poem>lost<v>kept</v></poem>", "<poem><v>kept</v></poem>"},
        {"<a><b c='1'", "<a><b c=\"1\"/></a>"},
        {"<p><floatBox>1</floatBox><pseudoElem/>2</p>", "<p><floatbox>1</floatbox><pseudoelem/>2</p>"},
    };
    for (const auto& [xml, tree] : cases) {
        const auto document = parseXml(xml);
        EXPECT_EQ(xmlDump(document), tree);
        // No element may be left in its mutable state once the parsing is over.
        EXPECT_EQ(document->mutableElementCount(), 0) << xml;
    }
}

TEST(DocumentWriter, KeepsLargePicturesOfUrlsAsTheirBytes)
{
    // 6000 characters are 1500 groups of four, and each group stands for three bytes, which gives
    // the 4500 bytes expected below.
    const std::string base64(6000, 'Q'); // "QQQQ" stands for "A\x04\x10"
    const std::string image = "<img src='data:image/png;base64," + base64 + "'/>";
    const auto document = parseXml("<a>" + image + image + "<img src='data:image/png;base64,QUJD'/></a>");
    const ldomNode* parent = document->rootElement()->childAt(0);
    const String32 name = parent->childAt(0)->attributeValue(AttributeId::src);
    // The attribute holds a short name instead of the more than 6000 characters of the URL. The
    // second picture has the same data and has to get the same name.
    EXPECT_LT(name.length(), 40);
    EXPECT_EQ(parent->childAt(1)->attributeValue(AttributeId::src), name);
    EXPECT_EQ(parent->childAt(0)->openImageStream()->GetLength(), 4500u);
    EXPECT_EQ(parent->childAt(0)->openImageStream()->GetByte(), 'A');
    EXPECT_EQ(parent->childAt(2)->openImageStream()->GetLength(), 3u);
}

template <class Writer>
std::string treeWithBudget(uint64_t budget, const std::string& text)
{
    // Gives the tree that a writer makes of the text when only the given number of bytes is left
    // in its budget.
    const auto document = emptyDocument();
    {
        // The inner block ends the parser and the writer before the tree is dumped, so the dump
        // shows the finished document.
        Writer writer(document.get());
        // Taking everything but the wanted rest leaves exactly that rest: with 1000, the budget
        // starts at kBytes and has 1000 left.
        writer.budget().take(BookBudget::kBytes - budget);
        LVXMLParser parser(streamOf(text), &writer, true, false);
        parser.selectEncoding(U"utf-8");
        parser.parseDocument();
    }
    return xmlDump(document);
}

TEST(DocumentWriter, EndsABookWhereItsBudgetDoes)
{
    std::string text = "<html><body><table><tr><td>";
    for (int i = 0; i < 100; ++i)
        text += "<p>One</p>";
    for (const auto treeOf : {treeWithBudget<ldomDocumentWriter>, treeWithBudget<ldomDocumentWriterFilter>}) {
        // The budget runs out while the table cell is still open. The notice must stand behind the
        // closed table, directly in the body, and not inside the cell where the text stopped.
        const std::string tree = treeOf(1000, text);
        EXPECT_TRUE(tree.ends_with("</table><p>This book is too large. The rest of it is not shown.</p></body></html>"))
            << tree;
        EXPECT_LT(tree.size(), 500u);
    }
}

TEST(DocumentWriter, ASmallFileHasASmallBudget)
{
    // The packed size sets the budget: 100'000 bytes give less than a third of the full one, while
    // 5'000'000 give more. A size of 0 must not lead to a small budget either.
    for (const int fileSize : {0, 100'000, 5'000'000}) {
        const auto document = emptyDocument();
        document->docProps()->putInt(DocProperty::kPackedSize, fileSize);
        const bool isSmall = ldomDocumentWriter(document.get()).budget().left() < BookBudget::kBytes / 3;
        EXPECT_EQ(isSmall, fileSize == 100'000) << fileSize;
    }
}

TEST(DocumentWriter, SmallObjectsCostMoreThanTheirBytes)
{
    const auto document = emptyDocument();
    ldomDocumentWriter writer(document.get());
    writer.budget().take(BookBudget::kBytes - 100'000);
    int stored = 0;
    // Each round stores one byte under a new name until the writer refuses. More than 50 but fewer
    // than 100 objects in a budget of 100'000 means that each is charged roughly 1000 to 2000
    // bytes. The limit of 1000 rounds ends the loop even if nothing is ever refused.
    while (stored < 1000 && writer.OnBinaryObject(String32::fromInt(stored), reinterpret_cast<const uint8_t*>("x"), 1))
        ++stored;
    EXPECT_GT(stored, 50);
    EXPECT_LT(stored, 100);
}

TEST(DocumentWriter, APictureWithoutItsEndTagLeavesTheRestOfTheParagraph)
{
    const auto document = emptyDocument();
    // The three pictures are followed by text, by another element and by their own end tag. None
    // of them may take what follows as its child, and the same holds for <hr>.
    parseXmlInto(*document, "<p>a <img src='i'> b <i>c</i><img src='j'><b>d</b><img src='k'></img> e</p><hr><p>f</p>");
    EXPECT_EQ(xmlDump(document), "<p>a <img src=\"i\"/> b <i>c</i><img src=\"j\"/><b>d</b><img src=\"k\"/> e</p><hr/>"
                                 "<p>f</p>");
}

TEST(DocumentWriter, KeepsTheTextRulesOfOldVersions)
{
    const auto document = emptyDocument();
    // This must be set before the parsing. Under this version, text directly in a list is dropped,
    // but the single space within <code> stays.
    document->setRequestedDomVersion(20180527);
    parseXmlInto(*document, "<ul>lost<li><code> </code></li></ul>");
    EXPECT_EQ(xmlDump(document), "<ul><li><code> </code></li></ul>");
}

TEST(DocumentWriter, CarriesTheStylesOfTheHeadIntoTheBody)
{
    const auto document = emptyDocument();
    document->docProps()->putText("doc.file.code.base", U"book/");
    // The links turn into @import rules ahead of all style text, although a{} comes first in the
    // source, because CSS ignores an @import behind other rules. The base "book/" is put before
    // each address. A link without a type counts as a style sheet, one of type text/xsl does not,
    // and the case of "StyleSheet" is of no matter.
    parseXmlInto(*document,
                 "<html><head><style>a{}</style><link rel='StyleSheet' type='text/css' href='s.css'/>"
                 "<link rel='stylesheet' href='untyped.css'/><link rel='stylesheet' type='text/xsl' href='x'/>"
                 "<style><![CDATA[b{}]]>c{}</style></head>"
                 "<body>x</body></html>");
    EXPECT_EQ(xmlDump(document->positionFromString(U"/html/body").node()),
              "<body><stylesheet>@import url(\"book/s.css\");\n@import "
              "url(\"book/untyped.css\");\na{}b{}c{}</stylesheet>x</body>");
}

TEST(DocumentWriter, AStyleElementTakesAllOfItsOwnTextAndNoOther)
{
    // An empty style element leaves no stylesheet element in the body, and the title behind it is
    // not taken for CSS.
    EXPECT_EQ(xmlDump(parseHtml("<style></style><title>T</title>x")),
              "<html><head><style/><title>T</title></head><body>x</body></html>");

    std::string css;
    while (css.size() < 100'000)
        css += "p.c" + std::to_string(css.size()) + " { margin: 0 } ";
    const auto document = parseHtml("<style>" + css + "</style>x");
    // Compared with == so that a failure does not print both texts of 100'000 characters.
    EXPECT_TRUE(utf8(document->positionFromString(U"/html/body/stylesheet").nodeText()) == css);
}

TEST(DocumentWriter, SectionsMakeTheTableOfContents)
{
    const auto document = emptyDocument();
    document->docProps()->putInt("doc.file.format.id", 1);
    parseXmlInto(*document,
                 "<FictionBook><body><section><title>One</title><section><title>A</title><section/></section>"
                 "<p/><section><title>B</title></section></section><section><p>x</p></section></body>"
                 "<body><title>Notes</title><section><title>1</title></section></body></FictionBook>");
    // The empty section within "A" and the second section of the first body have no title and show
    // as "-". The second body has a title of its own and becomes an entry with its section below
    // it.
    EXPECT_EQ(outline(*document->toc()), "One(A(-) B) - Notes(1)");

    TocEntry* entry = document->toc()->childAt(0)->childAt(1);
    // This is the entry "B". The index counts only siblings of the same name, so the <p> before it
    // makes no difference.
    EXPECT_EQ(utf8(entry->path()), "/FictionBook[1]/body[1]/section[1]/section[2]");
    EXPECT_EQ(document->positionFromString(entry->path()).node(), entry->resolvePosition().node());
    EXPECT_FALSE(document->positionFromString(U"/FictionBook/body[1]").node()->hasAttribute(AttributeId::NonLinear));
    EXPECT_TRUE(document->positionFromString(U"/FictionBook/body[2]").node()->hasAttribute(AttributeId::NonLinear));
}

TEST(DocumentWriter, SectionsThatNeverEndDoNotFloodTheContents)
{
    std::string markup = "<FictionBook><body>";
    for (int i = 0; i < 2000; ++i)
        markup += "<section>";
    const auto document = emptyDocument();
    parseXmlInto(*document, markup);
    // A chain of n unnamed entries takes 3n - 2 characters here, so at most 167 of the 2000 nested
    // sections may get an entry below one another.
    EXPECT_LT(outline(*document->toc()).size(), 500u);
}

TEST(DocumentWriter, StopsBehindTheDescriptionWhenAskedForTheHeader)
{
    const auto document = emptyDocument();
    {
        // With true as its second argument the writer ends the document behind the description, so
        // <body/> never gets into the tree.
        ldomDocumentWriter writer(document.get(), true);
        LVXMLParser(streamOf("<FictionBook><description><id>1</id></description><body/>"), &writer, false, false)
            .parseDocument();
    }
    EXPECT_EQ(xmlDump(document), "<FictionBook><description><id>1</id></description></FictionBook>");
}

TEST(DocumentWriter, StoresPropertiesAndBinaryObjects)
{
    const auto document = emptyDocument();
    ldomDocumentWriter writer(document.get());
    const uint8_t bytes[] = {1, 2, 3};
    writer.OnDocumentProperty("doc.title", "Ёж");
    EXPECT_TRUE(writer.OnBinaryObject(U"@blob#1", bytes, sizeof bytes));
    EXPECT_EQ(utf8(document->docProps()->textOr("doc.title", "")), "Ёж");
    EXPECT_FALSE(document->blobCache().getBlob(U"@blob#1").isNull());
}

TEST(DocumentWriter, EndlessNestingGivesAShallowTreeWithAllTextInOrder)
{
    for (const std::string tag : {"<div>", "<b>", "<table><td>", "<ul><li>", "<table><i>"}) {
        std::string markup;
        std::string text;
        for (int i = 0; i < 5000; ++i) {
            // The numbers make every piece of text different, so lost or reordered text shows in
            // the comparison below.
            markup += tag + std::to_string(i) + ";";
            text += std::to_string(i) + ";";
        }
        const auto document = parseHtml(markup);
        int deepest = 0;
        document->forEachElement([&](const ldomNode* node) {
            int depth = 0;
            // The parameter itself climbs to the root, which makes the root's depth 0.
            while ((node = node->parentNode()))
                ++depth;
            deepest = std::max(deepest, depth);
        });
        // Equality shows both that the limit holds and that the nesting really reached it.
        EXPECT_EQ(deepest, ldomDocumentWriter::kMaxDepth) << tag;
        EXPECT_TRUE(utf8(document->rootElement()->textContent()) == text) << tag;
    }
}

TEST(ParseDocument, GivesATreeOrNothing)
{
    const std::string xml = "<?xml version='1.0'?><skin><page color='red'>text</page></skin>";
    const auto skin = parseXmlStreamToDocument(streamOf(xml));
    ASSERT_TRUE(skin);
    EXPECT_EQ(xmlDump(skin->positionFromString(U"/skin/page").node()), "<page color=\"red\">text</page>");
    EXPECT_FALSE(parseXmlStreamToDocument(streamOf("This text is long enough, but it is no XML.")));
    EXPECT_FALSE(parseXmlStreamToDocument({}));

    const auto page = parseHtmlStreamToDocument(streamOf("<html><body><p>One paragraph<p>and another"));
    ASSERT_TRUE(page);
    EXPECT_EQ(xmlDump(page), "<html><body><p>One paragraph</p><p>and another</p></body></html>");

    // The documents are kept alive to use up the number that may exist at once. Parsing must then
    // give nothing, even for markup that worked above, and they are released when the test ends.
    std::vector<std::unique_ptr<ldomDocument>> others;
    while (ldomDocument::canCreate())
        others.push_back(emptyDocument());
    EXPECT_FALSE(parseXmlStreamToDocument(streamOf(xml)));
}

} // namespace
