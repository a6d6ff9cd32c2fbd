// The table of contents for the finger: a row for each chapter, indented by its level, the current one marked.
// Choosing a row posts ACMD_PAGE_BASE plus the chapter's page.
#pragma once

#include <span>

#include "app/menus/full_screen_menu.h"

// A chapter as the device's library describes one.
struct QvTocEntry {
    int32_t level; // from 1
    int32_t page;  // from 1
    int64_t position;
    const char* text; // UTF-8
};

class ZRTocMenu : public ZRFullScreenMenu {
public:
    // Keeps nothing of the chapters. The current one is the last whose position is not past `currentPosition`.
    ZRTocMenu(ZRGUIWindowManager* wm, const PropsHandle& settings, int id, LVRef<KeyAcceleratorTable> accelerators,
              const Rect& rect, std::span<const QvTocEntry> chapters, int64_t currentPosition);
    ~ZRTocMenu() override;

protected:
    int findItemToHighlight() override { return _currentRow; }

private:
    int _currentRow = 0;
};
