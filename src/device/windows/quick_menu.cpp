/*
 * Opens the quick menu in one of its two forms, and handles keys and touches for the touch form;
 * with the device's own menu they go to the base class. In the touch form a touch is sorted by
 * where it began and ended: an icon, the slider, the page number, or elsewhere, which closes the
 * menu. Actions that leave the menu call SelfClose first and run their command after it. SelfClose
 * deletes the window, so whatever is needed later must be copied to locals before.
 */
#include "device/windows/quick_menu.h"

#include <algorithm>
#include <cstdio>

#include <dravik.h>

#include "app/commands.h"
#include "app/device_features.h"
#include "core/log.h"
#include "device/activity.h"
#include "device/command_callbacks.h"
#include "device/device_screen.h"
#include "device/services/system_panel.h"
#include "device/shell_settings.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"
#include "gui/screen_flags.h"
#include "view/doc_view.h"
#include "view/page_texts.h"

namespace {

// The panel shows the closed menu until something is drawn over all of it, which only a window of the reader's does.
void runFromTouchMenu(int command, int param)
{
    sendCommandAndProcess(command, param);
    // SelfClose has put the page back into the device's buffer only. A box of the device doesn't
    // cover the whole menu, so the full buffer must be sent to the panel.
    if (isDeviceBoxOpen())
        SoftUpdate();
    else if (isDocumentOnTop())
        refreshIfActive();
}

} // namespace

ZRQuorvelQuickMenuWindow::ZRQuorvelQuickMenuWindow(ZRGUIWindowManager* wm, QuickMenuItems& items)
    : ZRQuorvelDravikWindow(wm), _items(items)
{
    shellState.openQuickMenu = this;
}

ZRQuorvelQuickMenuWindow::~ZRQuorvelQuickMenuWindow()
{
    shellState.openQuickMenu = nullptr;
    shellState.touchQuickMenuOpen = false;
}

void ZRQuorvelQuickMenuWindow::showWindow()
{
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::showWindow()");
    if (TouchMenuCanBeUsed())
        OpenTouchMenu();
    else
        OpenMenu3x3(_items.getQuickMenuBitmap(), _items.labels(), quickMenuCallback);
}

bool ZRQuorvelQuickMenuWindow::TouchMenuCanBeUsed() const
{
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::TouchMenuCanBeUsed()");
    return usesLargeTouchSkin();
}

// -- closing ----------------------------------------------------------------------------------------------------------

void ZRQuorvelQuickMenuWindow::SelfClose()
{
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::SelfClose()");
    // The window is gone after this line, so the rest uses only global state.
    _wm->closeWindow(this);
    hideSystemPanel(false);
    // Wipes the icons, the slider and the page that was moved up, before the page is copied back
    // from the reader's own screen. The caller still has to update the panel.
    ClearScreen();
    shellState.screen->copyAllToPanel();
}

void ZRQuorvelQuickMenuWindow::closeAndRedraw()
{
    // Taken before SelfClose, since _wm can't be read once the window is deleted.
    ZRGUIWindowManager& windowManager = *_wm;
    SelfClose();
    windowManager.update(true);
}

void ZRQuorvelQuickMenuWindow::closeRefreshed()
{
    // A global flag that must hold during the redraw and is cleared right after it, so that later
    // updates don't flash.
    forceFullUpdate = getFontAntialiasingMode();
    closeAndRedraw();
    forceFullUpdate = false;
}

// -- input ------------------------------------------------------------------------------------------------------------

// Any key closes the touch form and does no more, as it does with the system's panel.
bool ZRQuorvelQuickMenuWindow::onKeyPressed(int key, int flags)
{
    if (!shellState.touchQuickMenuOpen)
        return ZRQuorvelDravikWindow::onKeyPressed(key, flags);
    closeAndRedraw();
    return true;
}

bool ZRQuorvelQuickMenuWindow::onTouch(int x, int y, int action)
{
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::onTouch(%d, %d, ?)", x, y);
    if (!shellState.touchQuickMenuOpen)
        return ZRQuorvelDravikWindow::onTouch(x, y, action);

    switch (action) {
    case ZRTOUCH_DOWN:
        _downPoint = {x, y};
        // Whether this is a drag is settled here, wherever the finger goes later. For a drag
        // _lastDrawnPage is reset, so that finishDragging can tell a tap from a move; otherwise it
        // keeps the page shown, which askForPageNumber needs.
        _draggingPage = sliderArea().isPointInside(_downPoint);
        if (_draggingPage)
            _lastDrawnPage = kNone;
        break;
    // A negative x is raised to 0, because DrawBottom takes -1, which is kNone, for no finger at
    // all.
    case ZRTOUCH_MOVE:
        if (_draggingPage)
            DrawBottom(true, std::max(x, 0));
        break;
    case ZRTOUCH_DOWN_LONG:
    case ZRTOUCH_UP:
        onTouchEnd({x, y}, action == ZRTOUCH_DOWN_LONG);
        break;
    }
    return true;
}

void ZRQuorvelQuickMenuWindow::onTouchEnd(Point point, bool isLongPress)
{
    // Both ends of the touch must lie in the row of icons. One that ends between two icons does
    // nothing, and the menu stays open; so does a tap beside the page number, in its rows.
    if (std::max(_downPoint.y, point.y) <= _iconSide) {
        for (int index = 0; index < int(kIcons.size()); ++index) {
            if (const Rect icon = iconRect(index); icon.left <= point.x && point.x <= icon.right)
                return IconTapped(index, isLongPress);
        }
    } else if (!isLongPress && _draggingPage) {
        finishDragging(point.x);
    } else if (isLongPress || point.y < _pageNumber.top || point.y >= _pageNumber.bottom) {
        closeRefreshed();
    } else if (_pageNumber.isPointInside(point)) {
        askForPageNumber();
    }
}

void ZRQuorvelQuickMenuWindow::IconTapped(int index, bool isLongPress)
{
    const Rect icon = iconRect(index);
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::IconTapped(%d, %d)", index, icon.left);
    // Shows the pressed picture before the command runs, which may take a while. Without such a
    // picture there is nothing new to show.
    if (drawIcon(index, true))
        PartialUpdateBW(icon.left, icon.top, icon.width(), icon.height());
    // Index and isLongPress are the call's own copies and kIcons is static, so they can still be
    // used below.
    SelfClose();

    const QuickMenuItems::Cell cell = kIcons[size_t(index)].cell;
    // A long press on the bookmarks icon doesn't open the list: it removes the shortcut bookmark
    // of this page, or sets one if there is none.
    if (!isLongPress || cell != QuickMenuItems::Bookmarks)
        runFromTouchMenu(QV_CMD_QUICK_MENU_ACTION, cell);
    else if (findShortcutBookmarkOnPage(*shellState.docWindow->getDocView()))
        runFromTouchMenu(QV_CMD_UNSET_BOOKMARK, 0);
    else
        runFromTouchMenu(QV_CMD_SET_BOOKMARK, 0);
}

void ZRQuorvelQuickMenuWindow::finishDragging(int x)
{
    if (_lastDrawnPage == kNone) // a tap, without a move
        DrawBottom(true, std::max(x, 0));
    _draggingPage = false;
    const int page = _lastDrawnPage;
    // The view counts from 0 and the slider from 1: index 41 is page 42. If the finger ends on the
    // current page, the menu stays open.
    if (page == shellState.docWindow->getDocView()->currentPageIndex() + 1)
        return;
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::onTouch(): go to page %d", page);
    SelfClose();
    sendCommandAndProcess(ACMD_GO_PAGE, page);
}

void ZRQuorvelQuickMenuWindow::askForPageNumber()
{
    // Must come before SelfClose, as it reads a member. The keyboard starts with the page shown.
    snprintf(keyboardBuffer, kKeyboardBufferSize, "%d", _lastDrawnPage);
    SelfClose();
    SoftUpdate(); // the keyboard may be cancelled, and then nothing else is drawn
    ZRLog::writeTrace("ZRQuorvelQuickMenuWindow::onTouch(): OpenKeyboard(..., KBD_NUMERIC)");
    OpenKeyboard("@Page", keyboardBuffer, kKeyboardBufferSize, KBD_NUMERIC, pageNumberCallback);
}
