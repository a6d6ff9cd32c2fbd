// Chapters on the pages: by the table of contents, and by the sections that the book is built of.
#include "view/doc_view.h"

#include "dom/document.h"
#include "dom/page/shown_place.h"

namespace {

constexpr int kTocIsNumbered = -1; // as the percent of the root entry, which a new layout sets to 0

void collectTocItemsOf(const TocEntry& parent, std::vector<TocEntry*>& items)
{
    for (TocEntry* entry : parent.children()) {
        items.push_back(entry);
        collectTocItemsOf(*entry, items);
    }
}

struct Section {
    int top;
    int depth;
};

void collectSectionsOf(const ldomNode& parent, uint16_t nameId, int depth, std::vector<Section>& sections)
{
    for (int i = 0; i < parent.childCount(); ++i) {
        if (const ldomNode* section = parent.childElementAt(i, nameId)) {
            Rect rect;
            section->computeAbsoluteRect(rect);
            sections.push_back({rect.top, depth});
            collectSectionsOf(*section, nameId, depth + 1, sections);
        }
    }
}

// In document order: those of a FictionBook, or the files that the book was merged from.
std::vector<Section> sectionsOf(const ldomDocument* document)
{
    std::vector<Section> sections;
    if (!document || document->totalRenderedHeight() <= 0)
        return sections;
    if (const ldomNode* body = document->positionFromString(U"/FictionBook/body[1]").node())
        collectSectionsOf(*body, ElementId::section, 0, sections);
    else if (const ldomNode* merged = document->positionFromString(U"/body[1]").node())
        collectSectionsOf(*merged, ElementId::DocFragment, 0, sections);
    else if (const ldomNode* mergedAsHtml = document->positionFromString(U"/html/body[1]").node())
        collectSectionsOf(*mergedAsHtml, ElementId::DocFragment, 0, sections);
    return sections;
}

} // namespace

TocEntry* LVDocView::getToc()
{
    if (!_document)
        return nullptr;
    checkRender();
    TocEntry* root = _document->toc();
    if (root->percent() != kTocIsNumbered) {
        updateTocPages(*root);
        root->setPercent(kTocIsNumbered);
    }
    return root;
}

void LVDocView::updateTocPages(TocEntry& parent)
{
    const int fullHeight = docFullHeight();
    for (TocEntry* entry : parent.children()) {
        const ldomXPointerBase position = entry->resolvePosition();
        const int y = shownTopOf(position);
        entry->setPage(position.isSet() && !_pages.isEmpty() ? _pages.pageIndexAtY(std::max(y, 0)) : -1);
        entry->setPercent(y >= 0 && y < fullHeight ? bookPercent(y, fullHeight) : -1);
        updateTocPages(*entry);
    }
}

bool LVDocView::collectTocItems(std::vector<TocEntry*>& items)
{
    items.clear();
    if (const TocEntry* root = getToc())
        collectTocItemsOf(*root, items);
    return !items.empty();
}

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
    if (!marks.empty())
        return marks;

    const bool hasPlaces = !isPageMode() || pageSlots() > 1;
    const std::vector<Section> sections = sectionsOf(hasPlaces ? _document.get() : nullptr);
    for (int depth = 0; depth < maxDepth; ++depth) {
        if (int(marks.size()) + std::ranges::count(sections, depth, &Section::depth) >= maxCount)
            break;
        for (const Section& section : sections) {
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
    _sectionPages.push_back(0);
    if (pageSlots() > 1) {
        for (const Section& section : sectionsOf(_document.get()))
            _sectionPages.push_back(_pages.pageIndexAtY(section.top));
    }
    return _sectionPages;
}
