// What the tree of a book costs: the time to build it, its memory, and the time to save it and to get it back.
//
//     tree_bench FILE...
//
// The files are FictionBook or HTML. The cache file is made in a temporary folder.
#include <malloc.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>

#include "core/doc_properties.h"
#include "core/text/string_convert.h"
#include "dom/build/html_filter.h"
#include "dom/cache/cache_directory.h"
#include "dom/document.h"
#include "graphics/fonts/font_manager.h"
#include "render/pages/page_list.h"
#include "stream/open_path.h"
#include "stream/parser/html_parser.h"

namespace {

// The time each step of saving may take before it returns TimedOut.
constexpr int kSliceMilliseconds = 20;

// The work returns nothing; callers get their results through what their lambdas capture by
// reference.
template <class Work>
double millisecondsFor(Work work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

double heapBytes()
{
    // Large blocks are mapped on their own and counted in hblkhd, not in uordblks, so both are
    // needed.
    const struct mallinfo2 heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd);
}

// The parsed document and the reopened one both start here, with the same names registered and the
// same path in their properties.
std::unique_ptr<ldomDocument> documentFor(const String32& path)
{
    auto document = std::make_unique<ldomDocument>();
    document->registerBuiltinNames();
    document->docProps()->putText(DocProperty::kFileName, path);
    return document;
}

bool parse(ldomDocument& document, const String32& path)
{
    const LVStreamRef stream = LVOpenPathStream(path, OpenRead);
    if (!stream)
        return false;
    // The ending alone decides: what is not .fb2 is taken for HTML, whose writer is the filtering
    // one.
    if (path.endsWithAscii(".fb2")) {
        ldomDocumentWriter writer(&document);
        LVXMLParser parser(stream, &writer, true, false);
        return parser.detectFormat() && parser.parseDocument();
    }
    ldomDocumentWriterFilter writer(&document);
    LVHTMLParser parser(stream, &writer);
    return parser.detectFormat() && parser.parseDocument();
}

// True when that took a new layout.
bool layOut(ldomDocument& document, PageList& pages)
{
    // These values must be the same in both calls from measure(). A different font or width would
    // call for a new layout after reopening, and measure() counts that as a failure.
    const FontRef font = globalFontManager->findOrCreateFont(33, 400, false, GenericFontFamily::Serif, "PT Serif");
    return document.renderDocument(&pages, nullptr,
                                   {.width = 1000, .pageHeight = 1380, .font = font, .properties = createEmptyProps()});
}

void printTreeCosts(ldomDocument& document, double milliseconds, double bytes)
{
    long characters = 0;
    // Counts the characters of text nodes, not their bytes; elements add nothing.
    document.rootElement()->visitNodes([&](ldomNode* node) {
        if (node->isText())
            characters += node->textContent().length();
    });
    // 50,000 nodes in 25 ms are 2,000 a millisecond, and dividing by 1000 prints that as 2.00
    // million a second.
    const int nodes = document.liveNodeCount();
    printf("  tree: %d nodes, %ld characters in %.1f ms: %.2f million nodes/s\n", nodes, characters, milliseconds,
           nodes / milliseconds / 1000);
    printf("  memory: %.0f KB: %.1f bytes a node, %.2f a character; texts %u KB, elements %u KB\n", bytes / 1024,
           bytes / nodes, bytes / double(characters), document.textStorage().uncompressedSize() / 1024,
           document.elementStorage().uncompressedSize() / 1024);
}

// swapToCache() begins the save, and updateCacheFile() goes on with it for as long as the answer
// is TimedOut. The printed times and slices are those of updateCacheFile() alone.
bool measureSaving(ldomDocument& document)
{
    SaveResult result = document.swapToCache(DeadlineTimer(kSliceMilliseconds));
    int slices = 0;
    double total = 0, longest = 0;
    for (; result == SaveResult::TimedOut; ++slices) {
        const double slice =
            millisecondsFor([&] { result = document.updateCacheFile(DeadlineTimer(kSliceMilliseconds)); });
        total += slice;
        longest = std::max(longest, slice);
    }
    // The loop ends on any answer but TimedOut, so a failed save arrives here too.
    if (result != SaveResult::Done)
        return false;
    printf("  saving: %.1f ms in %d slices, the longest %.1f ms; %ju KB\n", total, slices, longest,
           uintmax_t(std::filesystem::file_size(string32ToUtf8(document.cacheFileName()).data()) / 1024));
    return true;
}

// The steps build on one another: the tree is parsed, laid out and saved with its layout, then
// dropped and fetched from the cache. False as soon as one of them fails.
bool measure(const String32& path)
{
    // Taken before the document exists, so that the difference includes the document itself.
    const double heapBefore = heapBytes();
    std::unique_ptr<ldomDocument> document = documentFor(path);
    bool isSound = false;
    const double parsing = millisecondsFor([&] { isSound = parse(*document, path); });
    if (!isSound)
        return false;
    // The heap is read here, ahead of the layout, so that styles and pages do not count as memory
    // of the tree.
    printTreeCosts(*document, parsing, heapBytes() - heapBefore);

    PageList pages;
    const double layout = millisecondsFor([&] { layOut(*document, pages); });
    printf("  styles and layout: %.1f ms, %d pages\n", layout, pages.count());
    if (!measureSaving(*document))
        return false;

    // The first document goes before the clock starts, or its destruction would count as
    // reopening.
    document.reset();
    const double reopening = millisecondsFor([&] {
        document = documentFor(path);
        // Loading is not enough: layOut() must also return false, which shows that the saved
        // layout was taken over and not made again.
        isSound = document->loadFromCacheFile() && !layOut(*document, pages);
    });
    if (isSound)
        printf("  reopening: %.1f ms, %.0f %% of parsing\n", reopening, 100 * reopening / parsing);
    return isSound;
}

} // namespace

// A file that fails is reported and the next one is still measured; the exit code is 1 if any
// failed.
int main(int argc, char** argv)
{
    if (argc < 2 || argv[1][0] == '-') {
        fprintf(stderr, "usage: tree_bench FILE...\n");
        return 1;
    }
    // mkdtemp() writes the real name over the X's, so the string must be writable, and the folder
    // is known only after that call.
    std::string cacheFolder = std::filesystem::temp_directory_path() / "tree_bench-XXXXXX";
    if (!createGlobalFontManager("") || !mkdtemp(cacheFolder.data()))
        return 1;
    for (const auto& font : std::filesystem::directory_iterator(FONTS_FOLDER))
        globalFontManager->addFontFileCached(font.path().c_str());
    ldomDocCache::openDirectory(utf8ToString32(cacheFolder.c_str()), 64 << 20);

    bool isAllSound = true;
    for (int i = 1; i < argc; ++i) {
        printf("%s\n", argv[i]);
        if (!measure(utf8ToString32(argv[i]))) {
            fprintf(stderr, "%s: cannot be read, saved or reopened\n", argv[i]);
            isAllSound = false;
        }
    }
    std::filesystem::remove_all(cacheFolder);
    // No document is left by now, as each lives only within measure().
    destroyGlobalFontManager();
    return isAllSound ? 0 : 1;
}
