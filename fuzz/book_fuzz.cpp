// Books of every format: opened, laid out, and drawn at their start and in their middle.
#include "bench/support/book_viewer.h"
#include "harness.h"

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static BookViewer& viewer = *new BookViewer(400, 500, 20); // outlives the font manager's end
    viewer.open(inputStream(data, size), U"/nowhere/book");
    LVDocView& view = viewer.view;
    view.pageImageFor(0);
    view.jumpToPage(view.totalPages() / 2);
    view.pageImageFor(0);
    view.pageText();
    view.pickFirstPageLink();
    view.getToc();
    view.closeDocument();
    return 0;
}
