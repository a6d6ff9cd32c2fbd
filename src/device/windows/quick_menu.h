// ZRQuorvelQuickMenuWindow: the menu of frequent actions. Usually it is the device's own menu of 3 x 3 cells. A large
// touch screen gets the touch form instead: icons above the page; below it the chapter, the page number and a slider.
// That form is drawn straight into the device's buffer, so the screen still holds the page to put back.
#pragma once

#include "device/windows/quick_menu_items.h"
#include "device/windows/sdk_dialog_windows.h"

class ZRQuorvelQuickMenuWindow : public ZRQuorvelDravikWindow {
public:
    // It is shellState.openQuickMenu while it lives. The items are used only when it comes to the top.
    ZRQuorvelQuickMenuWindow(ZRGUIWindowManager* wm, QuickMenuItems& items);
    ~ZRQuorvelQuickMenuWindow() override;

    bool onKeyPressed(int key, int flags) override;
    bool onTouch(int x, int y, int action) override;

    // Each of these deletes the window.
    void SelfClose(); // the page is back in the device's buffer, but not yet on the panel
    void closeAndRedraw();
    void closeRefreshed(); // with a flash, where gray text would leave a ghost

protected:
    void openDialog() override { showWindow(); }

private:
    static constexpr int kNone = -1;

    struct Icon {
        const char* name;
        QuickMenuItems::Cell cell;
    };
    static constexpr std::array<Icon, 7> kIcons = {{
        {"home", QuickMenuItems::Exit},
        {"toc", QuickMenuItems::Contents},
        {"bookmarks", QuickMenuItems::Bookmarks},
        {"dictionary", QuickMenuItems::Dictionary},
        {"search", QuickMenuItems::Search},
        {"rotate", QuickMenuItems::Rotate},
        {"settings", QuickMenuItems::Settings},
    }};

    // -- input (quick_menu.cpp) ---------------------------------------------------------------------------------------

    void showWindow();
    bool TouchMenuCanBeUsed() const;
    void onTouchEnd(Point point, bool isLongPress);
    void IconTapped(int index, bool isLongPress);
    void finishDragging(int x);
    void askForPageNumber();

    // -- drawing (quick_menu_drawing.cpp) -----------------------------------------------------------------------------

    void OpenTouchMenu();
    void layOut();
    Rect iconRect(int index) const;
    Rect sliderArea() const;

    void DrawTop();
    bool drawIcon(int index, bool pressed);            // false when the skin has no picture for it
    void DrawBottom(bool update, int fingerX = kNone); // at the current page, or at that of the finger on the slider
    void drawKnob(int filled) const;
    void drawChapterTicks(int filled, bool hasKnob) const;
    void drawPageNumber();
    int drawChapterTitle(bool dragging) const; // gives the top of its box

    QuickMenuItems& _items;

    int _iconSide = 0;
    Rect _bottom;     // between the page and the system's panel
    Rect _bar;        // the slider's line
    Rect _pageNumber; // where a tap means it

    Point _downPoint;
    bool _draggingPage = false;
    int _lastDrawnPage = kNone; // counted from 1
};
