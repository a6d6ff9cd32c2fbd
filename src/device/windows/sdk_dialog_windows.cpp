/*
 * Being brought to the top opens the device's dialog, and a key, a touch or an accepted command
 * ends the window again through closeAndPost(). The subclasses differ only in the dialog they open
 * and the callback they give it.
 */
#include "device/windows/sdk_dialog_windows.h"

#include <dravik.h>

#include "app/commands.h"
#include "core/log.h"
#include "device/activity.h"
#include "device/command_callbacks.h"
#include "device/shell_state.h"

namespace {

// These end the window even while a dialog still counts as shown.
bool isDialogResult(int command)
{
    return command == ACMD_IGNORE || command == ACMD_GO_PAGE || command == ACMD_SEARCH_TEXT ||
           command == QV_CMD_QUICK_MENU_ACTION || command == QV_CMD_SET_ORIENTATION;
}

bool isDialogShown()
{
    return isDeviceBoxOpen() || shellState.touchQuickMenuOpen;
}

} // namespace

ZRQuorvelDravikWindow::ZRQuorvelDravikWindow(ZRGUIWindowManager* wm) : ZRGUIWindowBase(wm)
{
    _fullscreen = false;
    _passKeys = true;
    _rect = {};
}

ZRQuorvelDravikWindow::~ZRQuorvelDravikWindow()
{
    ZRLog::writeTrace("~ZRQuorvelDravikWindow()");
}

bool ZRQuorvelDravikWindow::onKeyPressed(int key, int flags)
{
    return closeAndPost(std::make_unique<ZRGUIKeyDownEvent>(key, flags));
}

bool ZRQuorvelDravikWindow::onTouch(int x, int y, int action)
{
    return closeAndPost(std::make_unique<ZRGUITouchEvent>(x, y, action));
}

bool ZRQuorvelDravikWindow::onCommand(int command, int param)
{
    ZRLog::writeTrace("ZRQuorvelDravikWindow::onCommand(%d, %d)", command, param);
    // With a dialog still shown, any other command is swallowed: the window stays and true is
    // returned. With none shown, every command goes on below.
    if (isDialogResult(command) || !isDialogShown())
        return closeAndPost(std::make_unique<ZRGUICommandEvent>(command, param));
    ZRLog::writeTrace("ZRQuorvelDravikWindow::onCommand() - unhandled");
    return true;
}

bool ZRQuorvelDravikWindow::closeAndPost(std::unique_ptr<ZRGUIEvent> event)
{
    // Posted first, since the window may be gone after closeWindow(this); no member is used after
    // that call.
    _wm->postEvent(std::move(event));
    _wm->closeWindow(this);
    return true;
}

void ZRQuorvelDravikWindow::draw()
{
    ZRLog::writeTrace("ZRQuorvelDravikWindow::draw()");
}

void ZRQuorvelPageSelectorWindow::openDialog()
{
    OpenPageSelector(pageSelectorCallback);
}

void ZRQuorvelRotateWindow::openDialog()
{
    OpenRotateBox(rotateDialogCallback);
}

void ZRQuorvelSearchWindow::openDialog()
{
    // The buffer isn't cleared here, which is how the last text comes back.
    OpenKeyboard("@Search", keyboardBuffer, kKeyboardBufferSize, KBD_NORMAL, searchDialogCallback);
}
