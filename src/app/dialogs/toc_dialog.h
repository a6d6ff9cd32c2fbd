// The table of contents for the digit keys: it lists the chapters with their pages, and asks for the page to go to.
#pragma once

#include <vector>

#include "app/dialogs/number_dialog.h"

class LVDocView;
class TocEntry;

class ZRTOCDialog : public ZRNumberEditDialog {
public:
    ZRTOCDialog(ZRGUIWindowManager* wm, const String32& title, int command, int maximum, LVDocView* view);

    bool onCommand(int command, int param) override;
    bool canScroll(bool forward) override { return forward ? _page < _pages : _page > 1; }
    void draw() override;

    int topIndex() const { return (_page - 1) * _rowsPerPage; }
    int rowsPerPage() const { return _rowsPerPage; }

private:
    void place() override;
    Rect listArea();
    bool holdsCurrentPage(int index) const;
    int findCurrentEntry() const; // -1 before the first
    int pagesToTurn(int command, int param) const;
    void turnPages(int count);
    void drawRow(int index, const Rect& row);

    LVDocView& _view;
    std::vector<TocEntry*> _entries; // the document's
    int _rowHeight = 1;
    int _rowsPerPage = 1;
};
