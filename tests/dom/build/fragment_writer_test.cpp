/*
 * Joins several HTML parts into one document and checks the tree, the ids and the links that come
 * out. Each part is read by its own parser, which sends its events to a single
 * ldomDocumentFragmentWriter; that one wraps the part's body in a DocFragment and passes the
 * events on to the document's writer. The path and prefix of a part must be known before it is
 * parsed, since its ids and links are rewritten on the way. Where both writers should agree, the
 * same parts go through the plain writer and the HTML filter.
 */
#include "dom/build/fragment_writer.h"

#include <gtest/gtest.h>

#include "dom/build/html_filter.h"
#include "stream/parser/html_parser.h"
#include "support/parsed_document.h"
#include "support/texts.h"

namespace {

struct Part {
    std::string html;
    bool nonLinear = false;
};

// The parts are "text/0.html" and so on, with the prefixes "f0" and so on.
template <class Writer>
std::string joined(const std::vector<Part>& parts)
{
    const auto document = emptyDocument();
    {
        Writer writer(document.get());
        ldomDocumentFragmentWriter fragments(&writer, U"body", U"DocFragment", {});
        writer.OnParseStart(nullptr);
        // This outer body stays open for all parts, and their fragments become its children.
        writer.OnTagOpenBare(U"", U"body");
        for (size_t i = 0; i < parts.size(); ++i) {
            const String32 path = text32("text/" + std::to_string(i) + ".html");
            // A prefix is added only when its part is about to be read, so a part can link to
            // itself and to earlier parts here, but not to later ones.
            fragments.addPartPrefix(path, text32("f" + std::to_string(i)));
            fragments.setNonLinearFlag(parts[i].nonLinear);
            // Relative addresses start from the folder of this path: "../i.png" in "text/1.html"
            // becomes "i.png".
            fragments.setFragmentPath(path);
            LVHTMLParser(streamOf(parts[i].html), &fragments).parseDocument();
        }
    }
    ldomNode* body = document->rootElement()->firstChildNode();
    // The filter puts an html element around the outer body and the plain writer does not.
    // Stepping over it lets one expected tree serve both.
    if (body->nameId() == ElementId::html) {
        EXPECT_EQ(body->childCount(), 1);
        body = body->firstChildNode();
    }
    std::string tree;
    for (int i = 0; i < body->childCount(); ++i)
        tree += xmlDump(body->childAt(i));
    return tree;
}

void expectJoined(const std::vector<Part>& parts, const std::string& tree)
{
    EXPECT_EQ(joined<ldomDocumentWriter>(parts), tree);
    EXPECT_EQ(joined<ldomDocumentWriterFilter>(parts), tree);
}

TEST(FragmentWriter, WrapsTheBodyOfEachPart)
{
    // Text between head and body is lost, while dir and lang move from <html> to the wrapper. The
    // id "n" becomes "f0_ n" in the first part, and the link "0.html#n" in the second part must
    // lead to that same id.
    expectJoined({{"<html dir=rtl lang=ar><head><title>T</title></head>lost<body class=c><p id=n>a</p></body></html>"},
                  {"<html><body><a name=n href='0.html#n'>b</a><img src='../i.png'/></body></html>", true}},
                 "<DocFragment id=\"f0\" dir=\"rtl\" lang=\"ar\"><body class=\"c\"><p id=\"f0_ n\">a</p></body>"
                 "</DocFragment><DocFragment id=\"f1\" NonLinear=\"\"><body><a name=\"f1_ n\" href=\"#f0_ n\">b</a>"
                 "<img src=\"i.png\"/></body></DocFragment>");
}

TEST(FragmentWriter, CarriesTheStylesOfAPartIntoItsWrapper)
{
    // The first part has no body, so it gets no wrapper and its styles must not leak into the next
    // part. In the second, the first style sheet becomes an attribute with its full path, "a.css".
    // The other one and the style text go into a stylesheet element, whose href "text/" gives the
    // folder for "b.css".
    expectJoined({{"<link rel=stylesheet href=lost1.css><link rel=stylesheet href=lost2.css><style>lost</style>"},
                  {"<link href=x.xsl rel=stylesheet type=text/xsl><link rel=icon href=x.png>"
                   "<link rel=StyleSheet href=../a.css><link type=text/css href=b.css rel=stylesheet>"
                   "<style>p{}</style><body>a</body>"},
                  {"<body>b</body>"}},
                 "<DocFragment StyleSheet=\"a.css\" id=\"f1\"><stylesheet href=\"text/\">@import url(\"b.css\");\np{}"
                 "</stylesheet><body>a</body></DocFragment><DocFragment id=\"f2\"><body>b</body></DocFragment>");
}

TEST(FragmentWriter, ABrokenPartDoesNotSwallowTheNext)
{
    const std::string next = "<DocFragment id=\"f1\"><body><p>z</p></body></DocFragment>";
    const auto first = [](const std::string& body) { return "<DocFragment id=\"f0\">" + body + "</DocFragment>"; };
    expectJoined({{"<body><p>a<b class='cut"}, {"<body><p>z"}},
                 first("<body><p>a<b class=\"cut\"/></p></body>") + next);
    expectJoined({{"<body "}, {"<body><p>z"}}, first("<body/>") + next);
    // Only the filter is asked here, since the expected tree has the stray <b> moved in front of
    // its table.
    EXPECT_EQ(joined<ldomDocumentWriterFilter>({{"<body><table><b>a</body>"}, {"<body><p>z"}}),
              first("<body><b>a</b><table/></body>") + next);
}

TEST(FragmentWriter, APageWithinAPartDoesNotEndIt)
{
    // The inner </body> and </html> must not end the part: the paragraph behind them still belongs
    // to the first fragment. The plain writer keeps the inner page as elements, the filter keeps
    // only its content.
    const std::vector<Part> parts = {{"<body><div><html><body><p>a</p></body></html></div><p id=n>b</p></body>"},
                                     {"<body>c</body>"}};
    const auto book = [](const std::string& page) {
        return "<DocFragment id=\"f0\"><body><div>" + page + "</div><p id=\"f0_ n\">b</p></body></DocFragment>" +
               "<DocFragment id=\"f1\"><body>c</body></DocFragment>";
    };
    EXPECT_EQ(joined<ldomDocumentWriter>(parts), book("<html><body><p>a</p></body></html>"));
    EXPECT_EQ(joined<ldomDocumentWriterFilter>(parts), book("<p>a</p>"));
}

TEST(FragmentWriter, KeepsWhatStandsBehindTheBody)
{
    // Text and elements behind </body> are added to the body, but the line breaks behind the
    // second one leave no trace.
    expectJoined({{"<html><body class=c><p>a</p></body>b<p id=n>c</p></html>d"}, {"<body>e</body>\n</html>\n"}},
                 "<DocFragment id=\"f0\"><body class=\"c\"><p>a</p>b<p id=\"f0_ n\">c</p>d</body></DocFragment>"
                 "<DocFragment id=\"f1\"><body>e</body></DocFragment>");
}

TEST(FragmentWriter, RewritesLinksForTheJoinedBook)
{
    LVXMLParserCallback nobody;
    ldomDocumentFragmentWriter fragments(&nobody, U"body", U"DocFragment", {});
    fragments.addPartPrefix(U"text/one.html", U"f1");
    fragments.addPartPrefix(U"text/part two.html", U"f2");
    fragments.setFragmentPath(U"text/one.html");
    // A link to a listed part becomes its prefix, even when written with %20 or by way of
    // "../text/". An empty link means the current part, hence "#f1". Addresses of other files are
    // only made relative to the book's root and keep their escapes, while full URLs and data stay
    // untouched.
    const std::pair<const char*, const char*> cases[] = {
        {"#note", "#f1_ note"},
        {"part two.html#sec", "#f2_ sec"},
        {"../text/part%20two.html", "#f2"},
        {"part two.html#", "#f2"},
        {"", "#f1"},
        {"../images/a%20b.png", "images/a%20b.png"},
        {"other.html#x", "text/other.html#x"},
        {"https://example.org/one.html#x", "https://example.org/one.html#x"},
        {"data:image/png;base64,AA//", "data:image/png;base64,AA//"},
    };
    for (const auto& [link, rewritten] : cases)
        EXPECT_EQ(utf8(fragments.resolveHref(text32(link))), rewritten);

    // A path without a prefix leaves ids and links within the part as they are.
    fragments.setFragmentPath(U"text/unlisted.html");
    EXPECT_EQ(utf8(fragments.resolveHref(U"#note")), "#note");
    EXPECT_EQ(utf8(fragments.prefixedId(U"note")), "note");
}

} // namespace
