/*
 * Checks the styles that elements of a whole document end up with, both after it is built and
 * after a restyle. StyledDocument builds the book from markup, the reader's css and options, where
 * the options may bring a zip archive holding the book's own sheets. Many tests go through
 * lineCounts, which writes widows and orphans as two digits behind each id and also makes sure
 * that the restyle changes neither these nor the hash of the sheet. Others compare font sizes,
 * quotation marks, boxes or progress reports.
 */
#include <gtest/gtest.h>

#include "core/doc_format.h"
#include "core/doc_properties.h"
#include "core/docview_callback.h"
#include "stream/zip/zip_archive.h"
#include "style/css/style_sheet.h"
#include "support/styled_document.h"
#include "support/texts.h"
#include "support/zip_writer.h"

namespace {

// The first fragment links css/a.css. The second links a file that the archive does not have, but
// brings its own text, whose href is the folder from which b.css is imported. The third has no
// sheet.
constexpr char kFragments[] =
    "<body><DocFragment StyleSheet='css/a.css'><body><p id='a'>a</p></body></DocFragment>"
    "<DocFragment StyleSheet='missing.css'><stylesheet href='css/'>@import 'b.css'; p { orphans: 5 }</stylesheet>"
    "<body><p id='b'>b</p></body></DocFragment>"
    "<DocFragment><body><p id='c'>c</p></body></DocFragment></body>";

StyledDocumentOptions inContainer(uint32_t docFlags = DOC_FLAG_DEFAULTS)
{
    const std::string zip = makeZip(
        {{"css/a.css", "p { widows: 3; orphans: 3 !important }"}, {"css/b.css", "p { widows: 4; orphans: 4 }"}});
    return {.docFlags = docFlags, .isXml = true, .container = LVOpenArchiveFromStream(streamOf(zip))};
}

// Widows and orphans of the elements, as the writer styled them; a restyle must give the same and leave no sheet
// behind.
std::string lineCounts(StyledDocument book, std::initializer_list<const char*> ids)
{
    const auto counts = [&] {
        std::string text;
        // Widows 3 and orphans 2 of a give "a32". This can be read back only while both numbers
        // have one digit.
        for (const char* id : ids)
            text += id + std::to_string(int(book.styleOf(id).widows)) + std::to_string(int(book.styleOf(id).orphans));
        return text;
    };
    const std::string whileBuilt = counts();
    const uint32_t sheetHash = book->styleSheet().contentHash();
    book.restyle();
    EXPECT_EQ(counts(), whileBuilt);
    EXPECT_EQ(book->styleSheet().contentHash(), sheetHash);
    return whileBuilt;
}

TEST(DocumentStylesTest, AFragmentsSheetsHoldInsideItOnly)
{
    // Paragraph a takes both numbers from a.css. For b the import gives 4 and 4, then its own
    // later rule sets orphans to 5. Paragraph c keeps the reader's widows of 2 and the initial
    // orphans of 1, so nothing leaks out of the other fragments.
    EXPECT_EQ(lineCounts(StyledDocument(kFragments, "p { widows: 2 }", inContainer()), {"a", "b", "c"}), "a33b45c21");
}

TEST(DocumentStylesTest, TheReadersImportantRulesBeatTheBooks)
{
    // Both rules for orphans are important, and the one in a.css is more specific and comes later,
    // yet the reader's 2 holds. Widows stay the book's 3.
    EXPECT_EQ(lineCounts(StyledDocument(kFragments, "* { orphans: 2 !important }", inContainer()), {"a"}), "a32");
}

TEST(DocumentStylesTest, TheBooksSheetsCanBeSwitchedOff)
{
    // Without any rule both numbers are 1, so neither the linked files nor the text inside the
    // second fragment took effect.
    EXPECT_EQ(lineCounts(StyledDocument(kFragments, "", inContainer(0)), {"a", "b"}), "a11b11");
}

TEST(DocumentStylesTest, AFictionBookBringsItsOwnSheet)
{
    const char* markup = "<FictionBook><stylesheet>p { widows: 3 }</stylesheet><body><p id='a'/></body></FictionBook>";
    EXPECT_EQ(lineCounts(StyledDocument(markup, "", {.isXml = true}), {"a"}), "a31");
    EXPECT_EQ(lineCounts(StyledDocument(markup, "", {.docFlags = 0, .isXml = true}), {"a"}), "a11");
}

TEST(DocumentStylesTest, APagesSheetIsFoundBehindAPseudoElement)
{
    const char* markup = "<head><style>body::before { content: '*' } p { widows: 3 }</style></head><body><p id='a'>a";
    // By the time lineCounts restyles, body has a generated child for ::before, and the p rule of
    // the same sheet must still be found.
    EXPECT_EQ(lineCounts(StyledDocument(markup), {"a"}), "a31");
}

TEST(DocumentStylesTest, RulesForHtmlHoldInAPageAndInEachFileOfABook)
{
    const StyledDocumentOptions inXml = inContainer();
    const std::string css = "html { widows: 3; font-size: 50% } html > body p { orphans: 4; font-size: 3rem }";
    const std::string page = "<html><head><style>" + css + "</style></head><body><p id='a'>a";
    // The book has no html element; its DocFragment answers to that name, both in the selector and
    // as the base of rem. The widows reach p by inheritance from it, so page and book must agree.
    const std::string book = "<body><DocFragment><stylesheet href=''>" + css +
                             "</stylesheet><body><p id='a'>a</p></body></DocFragment></body>";
    EXPECT_EQ(lineCounts(StyledDocument(page), {"a"}), "a34");
    EXPECT_EQ(lineCounts(StyledDocument(book, "", inXml), {"a"}), "a34");
    EXPECT_EQ(StyledDocument(page).byId("a")->font()->fontSize(), 30);
    EXPECT_EQ(StyledDocument(book, "", inXml).byId("a")->font()->fontSize(), 30);
}

// Each was the last when it was styled first.
TEST(DocumentStylesTest, AFilesLastParagraphsAreKnownOnceTheBookIsBuilt)
{
    const std::string file = "<stylesheet href=''>p:last-child { widows: 3 } p:nth-last-child(2) i { orphans: 4 }"
                             "</stylesheet><body>";
    const std::string book = "<body><DocFragment>" + file + "<p id='a'>a</p><p><i id='b'>b</i></p><p id='c'>c</p>" +
                             "</body></DocFragment><DocFragment><body><p id='d'>d</p></body></DocFragment></body>";
    // Only c is still the last and gets widows of 3, and b lies in the last paragraph but one and
    // gets orphans of 4. Nothing remains on a from the time it was the last. Paragraph d is a last
    // child too, but its file has no sheet.
    EXPECT_EQ(lineCounts(StyledDocument(book, "", inContainer()), {"a", "b", "c", "d"}), "a11b14c31d11");
}

// Whether all is styled once, or the files whose last elements it takes are styled once more.
TEST(DocumentStylesTest, AFileThatLeavesAQuotationOpenDoesNotNestTheNext)
{
    for (const std::string css : {"", "q:last-child { widows: 2 }"}) {
        // Ends inside the id attribute, so that each use below completes it with its own id.
        const std::string file =
            "<DocFragment><stylesheet href=''>q::before { content: open-quote }" + css + "</stylesheet><body><q id='";
        StyledDocument book("<body>" + file + "a'>a</q></body></DocFragment>" + file + "b'>b</q></body></DocFragment>" +
                                "</body>",
                            "", inContainer());
        const auto quotes = [&] {
            // The first child of each q is the one generated for ::before.
            return utf8(book.byId("a")->childAt(0)->getContentPropertyText() +
                        book.byId("b")->childAt(0)->getContentPropertyText());
        };
        // Both files get the outer mark, followed by a word joiner. If the depth left open by a
        // were carried over, b would get the inner mark.
        EXPECT_EQ(quotes(), "“\u2060“\u2060") << css;
        book.restyle();
        EXPECT_EQ(quotes(), "“\u2060“\u2060") << css;
    }
}

// What was the last while it was built has left its mark in the box around it.
TEST(DocumentStylesTest, BoxesFollowWhatIsNoLongerTheLast)
{
    // In the first css html is the DocFragment, and the first file is a last child until the
    // second arrives. In the second css the first paragraph is for a while both first and last, so
    // it is floated and hidden at once.
    for (const std::string css :
         {"html:last-child { display: table-cell }", "p:first-child { float: left } p:last-child { display: none }"}) {
        const std::string file =
            "<DocFragment><stylesheet href=''>" + css + "</stylesheet><body><p>a</p><p>b</p>" + "</body></DocFragment>";
        StyledDocument book("<body>" + file + file + "</body>", "", inContainer());
        const std::string whileBuilt = boxOutline(book.body());
        book.restyle();
        EXPECT_EQ(boxOutline(book.body()), whileBuilt);
    }
}

TEST(DocumentStylesTest, TheRunningTextHasTheReadersSizeAndTheRestItsProportion)
{
    struct Case {
        const char* css;
        int heading, text, note;
    };
    // The size of the running text becomes 40 and the others scale with it. In the second case p
    // is 1.6 * 10 = 16px, so 20px for h1 becomes 50 and 10px for i becomes 25. Text without a size
    // counts as 16px: in the last case 0.25in is 24px and gives 60.
    const Case cases[] = {
        {"html { font-size: 16px } h1 { font-size: 24px }", 60, 40, 40},
        {"html { font-size: 10px } p { font-size: 1.6rem } h1 { font-size: 2rem }", 50, 40, 25},
        {"html { font-size: 14px } body { font-size: 1rem } h1 { font-size: 21px }", 60, 40, 40},
        {"body { font-size: 10pt } h1 { font-size: 150% }", 60, 40, 40},
        {"p { font-size: 11.0pt } h1 { font-size: 16.5pt } i { font-size: 5.5pt }", 60, 40, 20},
        {"h1 { font-size: 0.25in } i { font-size: 8px }", 60, 40, 20},
    };
    for (const Case& c : cases) {
        StyledDocument page("<style>" + std::string(c.css) +
                                "</style><body><h1 id='h'>One</h1><p id='p'>Running text</p><i id='i'>note</i>",
                            "", {.fontSize = 40});
        const auto sizes = [&] {
            return std::tuple(page.byId("h")->font()->fontSize(), page.byId("p")->font()->fontSize(),
                              page.byId("i")->font()->fontSize());
        };
        EXPECT_EQ(sizes(), std::tuple(c.heading, c.text, c.note)) << c.css;
        page.restyle();
        EXPECT_EQ(sizes(), std::tuple(c.heading, c.text, c.note)) << c.css;
    }
}

TEST(DocumentStylesTest, AFictionBookKeepsItsSizesInPixels)
{
    StyledDocument book("<FictionBook><stylesheet>p { font-size: 30px }</stylesheet><body><p id='a'>a</p></body>"
                        "</FictionBook>",
                        "", {.fontSize = 40, .isXml = true});
    // The format is set only after the book was built, so a restyle is needed for it to count. The
    // paragraph then keeps its 30 instead of being brought to the reader's 40.
    book->docProps()->putInt(DocProperty::kFormatId, DocFormatFb2);
    book.restyle();
    EXPECT_EQ(book.byId("a")->font()->fontSize(), 30);
}

TEST(DocumentStylesTest, ALinkedSheetHoldsForTheWholeBook)
{
    StyledDocument book(kFragments, "", inContainer());
    book->setStyleSheetFileName(U"css/b.css");
    book.restyle();
    // Paragraph c is in the fragment without a sheet, so its 4 can only come from the file linked
    // for the whole book, which takes effect with the restyle.
    EXPECT_EQ(int(book.styleOf("c").widows), 4);
}

TEST(DocumentStylesTest, ARestyleReportsEachFragment)
{
    struct Progress : LVDocViewCallback {
        void OnStylesRecalcBegin() override { events += "begin "; }
        void OnStylesRecalcProgress(int percent) override { events += std::to_string(percent) + " "; }
        void OnStylesRecalcDone() override { events += "done"; }
        std::string events;
    } progress;
    // Progress is reported before each of the three fragments as whole percent, rounded down: 0,
    // 33 and 66. The temporary document lives until the end of this statement.
    StyledDocument(kFragments, "", inContainer())->rootElement()->restyleSubtree(&progress);
    EXPECT_EQ(progress.events, "begin 0 33 66 done");
}

TEST(DocumentStylesTest, TheWriterKeepsBlanksWhereTheStyleDoes)
{
    // The styles swap the usual habits of the two elements, so a writer that went by the names div
    // and pre would get both wrong. There is no restyle, as the blanks are settled while the text
    // is written.
    const StyledDocument book("<div id='a'>a  b</div><pre id='b'>a  b</pre>",
                              "div { white-space: pre-wrap } pre { white-space: normal }");
    EXPECT_EQ(utf8(book.byId("a")->textContent()), "a  b");
    EXPECT_EQ(utf8(book.byId("b")->textContent()), "a b");
}

} // namespace
