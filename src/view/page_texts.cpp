/*
 * Turns a page index into the texts that tell the reader's place, and finds the shortcut bookmark
 * that starts on the current page. Page numbers and section suffixes both rest on the view's
 * section pages, which must be in ascending order. Position titles prefer the table of contents
 * and fall back on the book title with a section number. Page indexes count from 0 throughout, and
 * 1 is added only for display.
 */
#include "view/page_texts.h"

#include "core/doc_properties.h"
#include "dom/document.h"
#include "view/doc_view.h"

namespace {

constexpr size_t kFewestUsefulTocItems = 3;

// The page count for the last chapter.
int nextChapterPage(LVDocView& view, int page, int pageCount)
{
    for (const int start : view.getSectionPages()) {
        if (start > page)
            return start;
    }
    return pageCount;
}

String32 chapterNameAt(const std::vector<TocEntry*>& items, int page)
{
    const TocEntry* chapter = nullptr;
    for (const TocEntry* item : items) {
        // Items may come in any order: the latest start not after the page wins, and the first of
        // several on the same page. Negative pages are passed over.
        if (item->page() <= page && item->page() > (chapter ? chapter->page() : -1))
            chapter = item;
    }
    return chapter ? chapter->name() : String32();
}

String32 sectionSuffixAt(const std::vector<int>& sectionPages, int page)
{
    // Since lastStart begins at 0, a section at page 0 isn't counted. Starts 0, 3, 3, 9 give
    // "Start" for page 2 and "Section 1" for page 4.
    int number = 0;
    int lastStart = 0;
    for (const int start : sectionPages) {
        if (start == lastStart)
            continue;
        if (start > page)
            break;
        lastStart = start;
        ++number;
    }
    return number == 0 ? String32(U" - Start") : String32(U" - Section ") + String32::fromInt(number);
}

} // namespace

String32 formatPageNumberText(LVDocView& view, int page, int pageCount, bool withChapterLeft)
{
    if (pageCount <= 0)
        return {};
    String32 text = String32::fromInt(page + 1) + U" / ";
    if (withChapterLeft) {
        // The count includes the current page: page 4 of 120 with the next start at 10 gives "5 /
        // 6 / 120". In the last chapter next is 120, giving "5 / 116 / 120".
        if (const int next = nextChapterPage(view, page, pageCount); next + 1 != pageCount)
            text += String32::fromInt(next - page) + U" / ";
    }
    return text + String32::fromInt(pageCount);
}

String32 getBookTitleText(const LVDocView& view)
{
    const String32 authors = view.bookAuthors();
    const String32 title = view.bookTitle();
    if (authors.isEmpty() && title.isEmpty())
        return view.docProps()->textOr(DocProperty::kFileName, "");
    return authors + (authors.isEmpty() || title.isEmpty() ? U"" : U" - ") + title;
}

String32 getPositionTitle(LVDocView& view, int page)
{
    if (page == kTitleOfCurrentPage)
        page = view.currentPageIndex();
    std::vector<TocEntry*> items;
    view.collectTocItems(items);
    if (items.size() >= kFewestUsefulTocItems)
        return chapterNameAt(items, page);

    const std::vector<int>& sections = view.getSectionPages();
    // A single section gets neither a number nor the "End" mark.
    if (sections.size() == 1)
        return getBookTitleText(view);
    return getBookTitleText(view) + sectionSuffixAt(sections, page) + (page + 1 == view.totalPages() ? U" - End" : U"");
}

ZRHistoryBookmark* findShortcutBookmarkOnPage(LVDocView& view)
{
    const ZRHistoryEntry* entry = view.currentHistoryRecord();
    // Without a history record the number is 0, so the loop never touches the null entry. Numbers
    // start at 1, and the lowest match wins.
    const int lastNumber = entry ? entry->lastUsedShortcut() : 0;
    for (int number = 1; number <= lastNumber; ++number) {
        ZRHistoryBookmark* bookmark = entry->findShortcutBookmark(number);
        const ldomXPointerBase place =
            bookmark ? view.document()->positionFromString(bookmark->startText) : ldomXPointerBase();
        if (view.isPointerOnPage(place, view.currentPageIndex()))
            return bookmark;
    }
    return nullptr;
}

void dropShortcutBookmarkOnPage(LVDocView& view)
{
    if (ZRHistoryBookmark* bookmark = findShortcutBookmarkOnPage(view))
        view.dropBookmark(bookmark);
}
