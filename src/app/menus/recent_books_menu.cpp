/*
 * Shows the reading history without the open book, and answers with the index of the chosen one.
 * Since the history may change while the menu is open, _books keeps the path, size and checksum of
 * each row's book, and historyIndexOf() looks the record up anew. _books and the rows grow and
 * shrink together, so one index serves both.
 */
#include "app/menus/recent_books_menu.h"

#include <algorithm>

#include "app/commands.h"
#include "core/translation/translator.h"
#include "view/doc_view.h"

namespace {

constexpr int kFirstRow = 1; // the open book is the first of the history, and has no row

String32 titleOf(const ZRHistoryEntry& book)
{
    if (book.title.isEmpty())
        return book.fileName;
    return book.series.isEmpty() ? book.title : book.title + U" - " + book.series;
}

} // namespace

// The rows copy what they need: while the menu is open, a save of the history may drop the oldest books and add those
// of another reader.
ZRRecentBooksMenu::ZRRecentBooksMenu(ZRGUIWindowManager* wm, LVDocView* view, int pageSize, const Rect& rect)
    : ZRHistoryMenu(wm, view, translateToString32("Open recent book"), U"#recent-books", pageSize, rect)
{
    // Comes before the entries are read, so that the rows show the history as the save leaves it,
    // with the open book as entry 0.
    _view.savePosition();
    const LVOwnedPtrList<ZRHistoryEntry>& books = _view.history().entries();
    for (int index = kFirstRow; index < books.count(); ++index) {
        // From here on rows and history indexes drift apart: when entry 2 is replaced, entry 3
        // becomes row 1. That is why a row can't be used as an index into the history.
        if (_view.history().isReplaced(*books[index]))
            continue;
        _books.push_back({books[index]->fullPath(), books[index]->fileSize, books[index]->checkSum});
        addItem(std::make_unique<ZRTwoLineMenuItem>(this, index, String32()))
            ->setLines(books[index]->author, titleOf(*books[index]));
    }
    setStatusText(hintWithKeys(N_("$1 - open book\n$2, $3 - close"), {ACMD_DLG_SELECT, ACMD_DLG_OK, ACMD_DLG_CLOSE}));
}

bool ZRRecentBooksMenu::onCommand(int command, int param)
{
    switch (command) {
    case ACMD_DLG_SCROLL_FORWARD:
    case ACMD_DLG_SCROLL_BACK:
        return ZRHistoryMenu::onCommand(command, 1);
    case ACMD_OPEN_RECENT_BOOK:
    case ACMD_DLG_SELECT:
        // Passed as a short press, because onItemSelect() deletes the row on a long one.
        return onItemSelect(_hoverIndex, KEY_FLAG_SHORT_PRESS);
    case QV_CMD_DELETE_ITEM:
        deleteRecord(_hoverIndex);
        return true;
    case ACMD_DLG_CONTEXT_MENU:
        if (isOnPage(_hoverIndex)) {
            openContextMenu({{ACMD_OPEN_RECENT_BOOK, N_("Open book")}, {QV_CMD_DELETE_ITEM, N_("Delete record")}},
                            ACMD_OPEN_RECENT_BOOK);
        }
        return true;
    default:
        return ZRHistoryMenu::onCommand(command, param);
    }
}

bool ZRRecentBooksMenu::onItemSelect(int row, int param)
{
    if (param == KEY_FLAG_LONG_PRESS) {
        deleteRecord(row);
    } else if (itemAt(row)) {
        highlightItem(itemAt(row)->getId());
        closeMenu(ACMD_OPEN_RECENT_BOOK, historyIndexOf(row));
    } else {
        closeMenu(0);
    }
    return true;
}

// The number of books when the history has lost it.
int ZRRecentBooksMenu::historyIndexOf(int row) const
{
    // The row isn't checked here. onItemSelect() first makes sure that it has an item, and
    // deleteRecord() that it is on the page.
    const Book& book = _books[size_t(row)];
    const LVOwnedPtrList<ZRHistoryEntry>& books = _view.history().entries();
    return int(std::ranges::find(books, _view.history().getRecord(book.path, book.size, book.checkSum)) -
               books.begin());
}

void ZRRecentBooksMenu::deleteRecord(int row)
{
    if (!isOnPage(row))
        return;
    // The index is looked up while _books still has the row. A book that the history has already
    // lost gives the count, for instance 12 of 12, and then only the row is removed.
    if (const int index = historyIndexOf(row); index < _view.history().entries().count())
        _view.history().removeBook(index);
    _books.erase(_books.begin() + row);
    removeItem(row);
}
