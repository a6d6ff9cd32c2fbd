// Where the reader is, in words and numbers, for the header and the device's navigation windows.
#pragma once

#include "core/text/string_classes.h"

class LVDocView;
struct ZRHistoryBookmark;

// "5 / 120"; with the pages left in the chapter between the two, unless only the book's last page follows the chapter.
// The page counts from 0.
String32 formatPageNumberText(LVDocView& view, int page, int pageCount, bool withChapterLeft);

// "Authors - Title", or what there is of them, or the name of the file.
String32 getBookTitleText(const LVDocView& view);

// The name of the page's chapter; in a book without contents its title and the number of the section.
constexpr int kTitleOfCurrentPage = -2;
String32 getPositionTitle(LVDocView& view, int page = kTitleOfCurrentPage);

ZRHistoryBookmark* findShortcutBookmarkOnPage(LVDocView& view); // null when the current page has none
void dropShortcutBookmarkOnPage(LVDocView& view);
