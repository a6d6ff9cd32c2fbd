// Books of every format: opened, laid out, drawn at their start and in their middle, and used as a reader would.
#include "bench/support/book_viewer.h"
#include "dom/tree/node_collection.h"
#include "harness.h"

namespace {

constexpr int kWidth = 400, kHeight = 500;

void usePage(LVDocView& view)
{
    view.pageImageFor(0);
    view.pageText();
    view.selectNextSentence();
    if (Rect rect; view.positionRect(view.positionAtPoint({kWidth / 2, kHeight / 3}), rect))
        view.savePosition();
    if (view.pickFirstPageLink())
        view.followSelectedLink();
}

} // namespace

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static BookViewer& viewer = *new BookViewer(kWidth, kHeight, 20); // outlives the font manager's end
    LVDocView& view = viewer.view;
    setStorageSizeMultiplier(size % 3 == 0 ? 0.01f : 1); // a small book is then stored as a long one is
    view.Resize(kWidth, kHeight);
    viewer.open(inputStream(data, size), U"/nowhere/book");
    view.pageImageFor(0);
    view.jumpToPage(view.totalPages() / 2);
    usePage(view);
    view.getToc();
    if (size % 4 == 0) { // a second layout starts from the boxes of the first
        view.Resize(kHeight, kWidth);
        view.pageImageFor(0);
    }
    view.closeDocument();
    view.history().removeAllEntries();
    return 0;
}
