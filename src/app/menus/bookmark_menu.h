// The numbered bookmarks of the open book, with free slots among and behind them. Choosing a slot either goes to its
// bookmark or sets it, by the menu's mode; the menu posts the command, and the book's window carries it out.
#pragma once

#include "app/menus/bookmark_row.h"

class ZRBookmarkMenu : public ZRHistoryMenu {
public:
    ZRBookmarkMenu(ZRGUIWindowManager* wm, LVDocView* view, int pageSize, const Rect& rect, bool goToMode);

    void setMode(bool goToMode);

    bool onCommand(int command, int param) override;
    bool onItemSelect(int row, int param) override; // a long press of its digit does what the other mode does

protected:
    int findItemToHighlight() override;
    int defaultHoverIndex() override;

private:
    ZRBookmarkMenuItem* slotAt(int row) const { return static_cast<ZRBookmarkMenuItem*>(itemAt(row)); }
    template <class Test>
    int firstSlot(Test matches) const; // -1 when there is none

    bool _goToMode = false;
};
