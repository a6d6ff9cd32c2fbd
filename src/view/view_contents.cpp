// Chapters on the pages: by the table of contents, and by the sections that the book is built of.
#include "view/doc_view.h"

#include "dom/document.h"
#include "dom/page/shown_place.h"
#include "stream/deadline_timer.h"

namespace {

// Entries below the root can hold -1 as well, but there it means that they have no place in the
// layout. Only on the root is it a flag.
constexpr int kTocIsNumbered = -1; // as the percent of the root entry, which a new layout sets to 0

// Adds each entry before its children, in reading order, and leaves out the parent itself.
// numberToc() counts on this order being the same in every call.
void collectTocItemsOf(const TocEntry& parent, std::vector<TocEntry*>& items)
{
    for (TocEntry* entry : parent.children()) {
        items.push_back(entry);
        collectTocItemsOf(*entry, items);
    }
}

} // namespace

TocEntry* LVDocView::getToc()
{
    if (!_document)
        return nullptr;
    checkRender();
    // Comes after checkRender(), since page numbers can be given only once the pages exist.
    numberToc(DeadlineTimer());
    return _document->toc();
}

// Can be spread over several calls. _numberedTocEntries keeps how many entries are done: if time
// runs out after 2 of 5, the next call goes on with the third. The timer is looked at after an
// entry, so each call with entries left makes progress. Needs a document.
bool LVDocView::numberToc(const DeadlineTimer& timer)
{
    TocEntry* root = _document->toc();
    if (root->percent() == kTocIsNumbered)
        return true;
    std::vector<TocEntry*> entries;
    collectTocItemsOf(*root, entries);
    AnchorTargets targets;
    while (_numberedTocEntries < entries.size()) {
        numberTocEntry(*entries[_numberedTocEntries++], targets);
        if (timer.isExpired())
            return false;
    }
    _numberedTocEntries = 0;
    root->setPercent(kTocIsNumbered);
    return true;
}

void LVDocView::numberTocEntry(TocEntry& entry, AnchorTargets& targets)
{
    const ldomXPointerBase position = targets.of(entry.resolvePosition());
    int y = topOnItsPage(position);
    // A negative top means that none was found on a page, and the place where the target is shown
    // serves instead.
    if (y < 0)
        y = shownTopOf(position);
    const int fullHeight = docFullHeight();
    entry.setPage(position.isSet() && !_pages.isEmpty() ? _pages.pageIndexAtY(std::max(y, 0)) : -1);
    // A y outside the book gives -1. With a height of 0 no y passes the test, so bookPercent()
    // isn't asked to divide by it.
    entry.setPercent(y >= 0 && y < fullHeight ? bookPercent(y, fullHeight) : -1);
}

bool LVDocView::collectTocItems(std::vector<TocEntry*>& items)
{
    items.clear();
    if (const TocEntry* root = getToc())
        collectTocItemsOf(*root, items);
    return !items.empty();
}

// With page 10 and 11 on screen and chapters on 3, 8, 11 and 15, back leads to 8 and forward to
// 15, as 11 is already in view. Without a chapter on that side the jump goes to the first or last
// page. Entries without a page hold -1 and can't win over 0.
bool LVDocView::jumpToChapter(int direction)
{
    std::vector<TocEntry*> items;
    if (!collectTocItems(items))
        return false;
    const int current = currentPageIndex();
    int previous = 0;
    int next = _pages.count() - 1;
    for (const TocEntry* item : items) {
        if (item->page() < current)
            previous = std::max(previous, item->page());
        else if (item->page() >= current + pagesOnScreen())
            next = std::min(next, item->page());
    }
    const int target = direction < 0 ? previous : next;
    if (target != current) {
        saveCurrentPosToNavigationHistory();
        jumpToPage(target);
    }
    return true;
}

const std::vector<int>& LVDocView::getChapterMarks(int maxCount, int maxDepth)
{
    checkRender();
    std::vector<int>& marks = _chapterMarks[{maxCount, maxDepth}];
    // A finished list holds at least the two ends of the book, so an empty one has not been made
    // yet. forgetChapters() empties the cache after a layout, which also ends the life of the
    // returned reference.
    if (!marks.empty())
        return marks;

    const bool hasPlaces = _document && (!isPageMode() || pageSlots() > 1);
    for (int depth = 0; hasPlaces && depth < maxDepth; ++depth) {
        const std::vector<BookSection>& sections = _document->sections();
        // A depth is taken whole or not at all. With maxCount 20 and 4 marks so far, 15 sections
        // are added but 16 end the loop. The two ends come on top of this limit.
        if (int(marks.size()) + std::ranges::count(sections, depth, &BookSection::depth) >= maxCount)
            break;
        for (const BookSection& section : sections) {
            if (section.depth == depth)
                marks.push_back(chapterMarkAt(section.top));
        }
    }
    marks.insert(marks.end(), {0, kWholeBook});
    std::ranges::sort(marks);
    return marks;
}

int LVDocView::chapterMarkAt(int y)
{
    return isPageMode() ? bookPercent(_pages.pageIndexAtY(y), pageSlots()) : bookPercent(y, docFullHeight());
}

const std::vector<int>& LVDocView::getSectionPages()
{
    checkRender();
    if (!_sectionPages.empty())
        return _sectionPages;
    // Page 0 is there even without sections, so that a filled list can be told from one still to
    // be made. Sections that share a page repeat its number.
    _sectionPages.push_back(0);
    if (_document && pageSlots() > 1) {
        for (const BookSection& section : _document->sections())
            _sectionPages.push_back(_pages.pageIndexAtY(section.top));
    }
    return _sectionPages;
}
