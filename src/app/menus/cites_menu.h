// The citations of the open book: to go to one, or to delete it. While there is none, its only row starts making one.
#pragma once

#include "app/menus/bookmark_row.h"

class ZRCitesMenu : public ZRHistoryMenu {
public:
    ZRCitesMenu(ZRGUIWindowManager* wm, LVDocView* view, int pageSize, const Rect& rect);

    bool onCommand(int command, int param) override;
    bool onItemSelect(int row, int param) override;

protected:
    int findItemToHighlight() override;

private:
    ZRBookmarkMenuItem* citationAt(int row) const; // null for the row that stands in for none
    void addCiteDialogItem();
    void deleteCitation(int row);
};
