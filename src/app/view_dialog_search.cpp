// Searching the text of a view dialog, or of the book. The document is searched in one go rather than page by page:
// finding where each page begins and ends would cost more than the search.
#include "app/view_dialog.h"

#include "app/dialogs/search_steps.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/page/range_text.h"
#include "view/doc_view.h"

namespace {

constexpr int kMaxHits = 200;

// Of the laid-out document; `bottom` lies just outside.
struct Rows {
    int top;
    int bottom;
};

Rows rowsToSearch(LVDocView& view, int origin, bool reverse)
{
    const Rect screen = view.getVisibleDocRect();
    const int end = view.docFullHeight();
    switch (origin) {
    case ZRViewDialog::SearchFromScreen:
        return reverse ? Rows{0, screen.bottom} : Rows{screen.top, end};
    case ZRViewDialog::SearchWrapped:
        return reverse ? Rows{screen.bottom, end} : Rows{0, screen.top};
    default:
        return reverse ? Rows{0, screen.top} : Rows{screen.bottom, end};
    }
}

ldomXPointerBase startOf(const ldomWordRef& hit)
{
    return {hit.node, hit.start};
}

// The nearest hit first, and those that follow it within the height of a screen.
std::vector<ldomWordRef> findHits(LVDocView& view, const String32& pattern, int origin, bool reverse)
{
    const Rows rows = rowsToSearch(view, origin, reverse);
    ZRLog::writeDebug("ZRViewDialog::findText: searching for text '%s' from %d to %d origin %d",
                      string32ToUtf8(pattern).data(), rows.top, rows.bottom, origin);
    ldomWordRefList found;
    if (pattern.isEmpty() || rows.top >= rows.bottom ||
        !view.document()->findText({.pattern = pattern,
                                    .caseInsensitive = true,
                                    .reverse = reverse,
                                    .maxCount = kMaxHits,
                                    .maxHeight = view.getVisibleDocRect().height(),
                                    .maxHeightCheckStartY = reverse ? rows.bottom - 1 : rows.top},
                                   rows.top, rows.bottom, found))
        return {};

    // The document searches to the end of a paragraph, which may lie on another page.
    std::vector<ldomWordRef> hits;
    bool isOnRows = false;
    for (const ldomWordRef& word : found) {
        if (!word.continuesHit) {
            const int y = startOf(word).screenPoint().y;
            isOnRows = y >= rows.top && y < rows.bottom;
        }
        if (isOnRows)
            hits.push_back(word);
    }
    return hits;
}

} // namespace

bool ZRViewDialog::findText(const String32& pattern, int origin, int direction)
{
    const std::vector<ldomWordRef> hits = findHits(*_docview, pattern, origin, direction < 0);
    ZRLog::writeDebug("ZRViewDialog::findText: pattern %s", hits.empty() ? "not found" : "found");
    if (hits.empty())
        return false;
    _docview->markWordList(hits);
    setDirty();
    return true;
}

int ZRViewDialog::findPagesText(const String32& pattern, int origin, int direction)
{
    const std::vector<ldomWordRef> hits = findHits(*_docview, pattern, origin, direction < 0);
    ZRLog::writeDebug("ZRViewDialog::findPagesText: pattern %s", hits.empty() ? "not found" : "found");
    if (hits.empty())
        return -1;
    _docview->jumpToPointer(startOf(hits.front()));
    findText(pattern, SearchFromScreen, 1);
    return _docview->currentPageIndex();
}

bool ZRViewDialog::startSearch(const String32& pattern)
{
    if (findPagesText(pattern, SearchFromScreen, 1) < 0 && findPagesText(pattern, SearchWrapped, 1) < 0)
        return false;
    _wm->activateWindow(new ZRSelNavigationDialog(_wm, this, pattern));
    return true;
}
