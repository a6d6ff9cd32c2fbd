// What the lists of recent books, bookmarks and citations share: their keys and skin, leaving without a command, and
// the device's small menu over a row, whose choice comes back as a command for that row.
#pragma once

#include "app/menus/full_screen_menu.h"

class LVDocView;

class ZRHistoryMenu : public ZRFullScreenMenu {
public:
    ~ZRHistoryMenu() override;

protected:
    struct ContextEntry {
        int command;
        const char* label; // not yet translated
        bool isEnabled = true;
    };

    // A skin without the named menu lends that of the bookmarks.
    ZRHistoryMenu(ZRGUIWindowManager* wm, LVDocView* view, const String32& label, const String32& skinName,
                  int pageSize, const Rect& rect);

    bool isOnPage(int row) const { return row >= _topItem && row < getPageEndIndex(); }
    void openContextMenu(std::initializer_list<ContextEntry> entries, int highlightedCommand); // over the hovered row

    LVDocView& _view;
};

// A row of two texts, the second in the skin's style of values. A single one has the whole row.
class ZRTwoLineMenuItem : public ZRMenuItem {
public:
    using ZRMenuItem::ZRMenuItem;

    void setLines(const String32& first, const String32& second);
    const String32& secondLine() const { return _secondLine; } // the first is the label

    void drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin, bool hovered) override;

private:
    String32 _secondLine;
};
