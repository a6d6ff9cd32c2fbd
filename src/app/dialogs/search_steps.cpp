/*
 * Turns dialog commands, taps and swipes into jumps between the hits of one pattern in the page
 * window. A key or a tap ends in onCommand, while a swipe calls moveToHit directly. The point
 * where the finger went down is kept, since only both ends of a touch tell a swipe from a tap.
 */
#include "app/dialogs/search_steps.h"

#include "app/view_dialog.h"
#include "gui/page_swipe.h"

ZRSelNavigationDialog::ZRSelNavigationDialog(ZRGUIWindowManager* wm, ZRViewDialog* pageWindow, const String32& pattern)
    : BackgroundFitWindow(wm, pageWindow), _pattern(pattern)
{
    setAccelerators(wm->getAccTables().find("dialog"));
    place();
    _pageWindow.setDirty();
}

bool ZRSelNavigationDialog::onCommand(int command, int /*param*/)
{
    if (command == ACMD_DLG_CLOSE || command == ACMD_DLG_OK)
        close();
    else if (command == ACMD_DLG_SCROLL_FORWARD)
        moveToHit(1);
    else if (command == ACMD_DLG_SCROLL_BACK)
        moveToHit(-1);
    return true;
}

bool ZRSelNavigationDialog::onTouchEvent(int x, int y, int action)
{
    if (action == ZRTOUCH_DOWN)
        _downPoint = {x, y};
    return BackgroundFitWindow::onTouchEvent(x, y, action);
}

void ZRSelNavigationDialog::onTapOutside(Point point)
{
    constexpr int kCommandOfThird[] = {ACMD_DLG_SCROLL_BACK, ACMD_DLG_CLOSE, ACMD_DLG_SCROLL_FORWARD};
    const int width = screenRect().width();
    // A swipe is tried first. Otherwise, with a width of 600, x = 450 gives 3 * 450 / 600 = 2, the
    // forward command; the clamp keeps x = 600 inside the table.
    if (const int direction = pagesSwiped(_downPoint, point, width))
        moveToHit(direction);
    else
        onCommand(kCommandOfThird[std::clamp(3 * point.x / width, 0, 2)], 0);
}

void ZRSelNavigationDialog::moveToHit(int direction)
{
    // A negative result means no hit past the screen in that direction; only then is the wrapped
    // search tried.
    if (_pageWindow.findPagesText(_pattern, ZRViewDialog::SearchPastScreen, direction) < 0)
        _pageWindow.findPagesText(_pattern, ZRViewDialog::SearchWrapped, direction);
}
