// What styling costs, and whether its time grows in proportion to the book: made-up chapters of 10,000 and 100,000
// paragraphs, styled while they are built and then once more, as after a change of settings.
//
//     style_bench [BOOK.css...]
//
// The reader's htm.css applies, and above it a stylesheet of the usual kind or the given files. A member of an archive
// is named "book.epub@/css/core.css". Fails when a paragraph of the long chapter costs much more than one of the short.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>

#include "bench/support/book_viewer.h"
#include "core/text/string_convert.h"
#include "dom/build/html_filter.h"
#include "dom/document.h"
#include "graphics/fonts/font_manager.h"
#include "stream/memory_stream.h"
#include "stream/open_path.h"
#include "stream/parser/html_parser.h"
#include "stream/parser/text_loading.h"
#include "stream/zip/zip_archive.h"
#include "style/css/style_sheet_import.h"

namespace {

constexpr int kShortChapter = 10'000;
constexpr int kLongChapter = 100'000;
constexpr int kRepetitions = 3;
constexpr double kToleratedGrowth = 2.5;

constexpr char kUsualCss[] = R"(
    p { margin: 0; text-indent: 1em } h2 + p, p:first-child, blockquote > p { text-indent: 0 }
    h2 { font-variant: small-caps; text-align: center; page-break-after: avoid } h2 ~ p.note { font-size: 80% }
    li:nth-child(odd) { font-style: italic } .note a[href] { vertical-align: super } q::before { content: open-quote }
    q::after { content: close-quote } .drop { float: left; font-size: 3em } .key { display: inline-block }
    body blockquote i { font-style: normal } td { padding: 0.2em; border: 1px solid }
)";

// A chapter is `open`, the piece over and over, and `close`.
struct Shape {
    const char* name;
    int paragraphsInPiece;
    const char* open;
    const char* piece;
    const char* close;
};

constexpr Shape kShapes[] = {
    {"prose", 5, "",
     "<h2>Title</h2>\n<p>Some words, and <i>some more</i> of them.</p>\n<p class='note'>A note <a href='#n'>1</a></p>\n"
     "<blockquote><p>Said <i>he</i>.</p></blockquote>\n<p><span style='font-weight: bold'>Last</span> one.</p>\n",
     ""},
    {"loose text", 2, "", "Text <q>between</q> blocks\n<p>and a paragraph.</p>\n", ""},
    {"floats", 1, "", "<p class='drop'>A</p>\n", ""},
    {"inline boxes", 1, "<p>", "<span class='key'>Key</span> <ruby>kan<rt>A</rt></ruby> ", "</p>"},
    {"list", 1, "<ol>", "<li>An item.</li>\n", "</ol>"},
    {"table", 2, "<table>", "<tr><td>One</td><td>Two</td></tr>\n", "</table>"},
};

struct Times {
    double building = 1e9; // without styles
    double styledBuilding = 1e9;
    double restyling = 1e9;
    double boxing = 1e9;

    double ofStyles() const { return std::max(styledBuilding - building, 0.0) + restyling + boxing; }
};

// Keeps the shortest time, in milliseconds.
template <class Work>
void measure(double& best, Work work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
}

LVStreamRef openFile(const String32& path)
{
    String32 archivePath;
    String32 member;
    if (!LVSplitArchiveItemPath(path, archivePath, member))
        return LVOpenPathStream(path, OpenRead);
    const LVContainerRef archive = LVOpenArchiveFromStream(LVOpenPathStream(archivePath, OpenRead));
    return archive ? archive->OpenItemStream(member.data(), OpenRead) : LVStreamRef();
}

std::string chapterOf(const Shape& shape, int paragraphs, const std::string& bookCss)
{
    std::string html = "<html><head><style>" + bookCss + "</style></head><body>" + shape.open;
    for (int count = 0; count < paragraphs; count += shape.paragraphsInPiece)
        html += shape.piece;
    return html + shape.close + "</body></html>";
}

void build(ldomDocument& document, const std::string& html)
{
    ldomDocumentWriterFilter writer(&document);
    LVHTMLParser parser(LVMemoryStream::attachBuffer(html.data(), uint32_t(html.size())), &writer);
    parser.selectEncoding(U"utf-8");
    parser.parseDocument();
}

Times timesFor(const std::string& html, const String8& readerCss)
{
    const FontRef font = globalFontManager->findOrCreateFont(33, 400, false, GenericFontFamily::Serif, "PT Serif");
    Times times;
    for (int i = 0; i < kRepetitions; ++i) {
        ldomDocument plain;
        plain.registerBuiltinNames();
        measure(times.building, [&] { build(plain, html); });

        ldomDocument styled;
        styled.registerBuiltinNames();
        styled.loadStyleSheetText(readerCss.data(), true);
        styled.setRenderProps(1000, 1380, font, createEmptyProps());
        measure(times.styledBuilding, [&] { build(styled, html); });

        ldomNode* root = styled.rootElement();
        styled.forceRestyle();
        measure(times.restyling, [&] { root->restyleSubtree(nullptr); });
        measure(times.boxing, [&] { root->chooseRenderingMethodsRecursive(); });
    }
    return times;
}

double report(const Shape& shape, int paragraphs, const std::string& bookCss, const String8& readerCss)
{
    const Times times = timesFor(chapterOf(shape, paragraphs, bookCss), readerCss);
    printf("%-13s %10d %9.1f %9.1f %9.1f %9.1f\n", shape.name, paragraphs, times.building, times.styledBuilding,
           times.restyling, times.boxing);
    return times.ofStyles() / paragraphs;
}

} // namespace

int main(int argc, char** argv)
{
    if (argc > 1 && argv[1][0] == '-') {
        fprintf(stderr, "usage: style_bench [BOOK.css...]\n");
        return 1;
    }
    setUpEngine();
    String8 readerCss;
    if (!readStyleSheetFile(utf8ToString32(DATA_FOLDER "/htm.css"), readerCss))
        return 1;

    std::string bookCss = argc > 1 ? "" : kUsualCss;
    for (int i = 1; i < argc; ++i) {
        const LVStreamRef file = openFile(utf8ToString32(argv[i]));
        if (!file) {
            fprintf(stderr, "%s: cannot be read\n", argv[i]);
            return 1;
        }
        bookCss += string32ToUtf8(loadStreamText(file)).view();
    }

    printf("%-13s %10s %9s %9s %9s %9s\n", "ms for", "paragraphs", "building", "styled", "restyle", "boxing");
    bool isProportional = true;
    for (const Shape& shape : kShapes) {
        const double shortCost = report(shape, kShortChapter, bookCss, readerCss);
        const double growth = report(shape, kLongChapter, bookCss, readerCss) / shortCost;
        if (growth > kToleratedGrowth) {
            printf("  a paragraph costs %.1f times as much in the long chapter\n", growth);
            isProportional = false;
        }
    }
    return isProportional ? 0 : 1;
}
