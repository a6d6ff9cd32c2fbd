// A row of the bookmark and citation menus: the page, percent and chapter of a bookmark above the text that it marks.
#pragma once

#include "app/menus/history_menu.h"

struct ZRHistoryBookmark;

class ZRBookmarkMenuItem : public ZRTwoLineMenuItem {
public:
    // An empty slot without a bookmark, and with one whose place the view's book doesn't have.
    ZRBookmarkMenuItem(ZRMenu* menu, int id, LVDocView& view, ZRHistoryBookmark* bookmark);

    ZRHistoryBookmark* bookmark() const { return _bookmark; } // the history's; null in an empty slot
    int page() const { return _page; }                        // from 0; -1 in an empty slot

    bool dropBookmark(LVDocView& view); // the row is an empty slot then; false when it was one

private:
    void makeEmpty();

    ZRHistoryBookmark* _bookmark = nullptr;
    int _page = -1;
};
