// The other books of the reading history, the most recent first: to open one, or to forget it with all its bookmarks.
#pragma once

#include <vector>

#include "app/menus/history_menu.h"

class ZRRecentBooksMenu : public ZRHistoryMenu {
public:
    ZRRecentBooksMenu(ZRGUIWindowManager* wm, LVDocView* view, int pageSize, const Rect& rect);

    bool onCommand(int command, int param) override;
    bool onItemSelect(int row, int param) override; // a long press of its digit deletes the row

private:
    struct Book {
        String32 path;
        uint32_t size;
        uint32_t checkSum;
    };

    int historyIndexOf(int row) const;
    void deleteRecord(int row);

    std::vector<Book> _books; // one for each row
};
