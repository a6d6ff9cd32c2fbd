// A row of the bookmark and citation menus: the page, percent and chapter of a bookmark above the text that it marks.
#pragma once

#include "app/menus/history_menu.h"
#include "dom/place/position.h"

struct ZRHistoryBookmark;

class ZRBookmarkMenuItem : public ZRTwoLineMenuItem {
public:
    // An empty slot without a bookmark, and with one whose place the view's book doesn't have.
    ZRBookmarkMenuItem(ZRMenu* menu, int id, LVDocView& view, ZRHistoryBookmark* bookmark);

    ZRHistoryBookmark* bookmark() const { return _bookmark; } // the history's; null in an empty slot
    int page() const;                                         // from 0; -1 in an empty slot
    bool isOnPage(int page) const;                            // costs less than to ask for the page

    bool dropBookmark(); // the row is an empty slot then; false when it was one

    void drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin, bool hovered) override;

private:
    void makeEmpty();

    LVDocView& _view;
    ZRHistoryBookmark* _bookmark = nullptr;
    ldomXPointerBase _start;
    bool _hasLines = false;
};
