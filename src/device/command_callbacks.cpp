/*
 * Passes the results of the device's boxes to the window manager as commands and has the windows
 * redrawn at once. Most callbacks go through sendCommandAndProcess, which offers the command
 * directly; runGestureCommand posts it to the queue instead. Without a window manager the result
 * is dropped.
 */
#include "device/command_callbacks.h"

#include "app/commands.h"
#include "core/text/string_convert.h"
#include "device/device_window_manager.h"
#include "device/services/standby.h"
#include "device/shell_state.h"

char keyboardBuffer[kKeyboardBufferSize];

namespace {

// Kept from the opening of the link menu until its callback, which is told only the command.
int gestureCommandParam = 0;

bool isCancelled(const char* text)
{
    return !text || *text == '\0';
}

} // namespace

void sendCommandAndProcess(int command, int param)
{
    if (ZRGUIWindowManager* manager = shellState.windowManager) {
        resetStandbyTimer(); // what a box of the device's was told is input too
        manager->sendCommand(command, param);
        manager->processAndUpdate();
    }
}

void quickMenuCallback(int index)
{
    sendCommandAndProcess(QV_CMD_QUICK_MENU_ACTION, index);
}

void rotateDialogCallback(int orientation)
{
    sendCommandAndProcess(QV_CMD_SET_ORIENTATION, orientation);
}

void pageSelectorCallback(int page)
{
    sendCommandAndProcess(ACMD_GO_PAGE, page);
}

void searchDialogCallback(char* text)
{
    // Cancelling still sends a command, so that the windows are processed and updated after the
    // box has gone.
    if (isCancelled(text))
        sendCommandAndProcess(ACMD_IGNORE, 0);
    else
        sendCommandAndProcess(ACMD_SEARCH_TEXT, 1);
}

void pageNumberCallback(char* text)
{
    if (isCancelled(text))
        sendCommandAndProcess(ACMD_IGNORE, 0);
    else
        sendCommandAndProcess(ACMD_GO_PAGE, utf8ToString32(text).toInt());
}

void setGestureCommandParam(int param)
{
    gestureCommandParam = param;
}

void runGestureCommand(int command)
{
    if (ZRGUIWindowManager* manager = shellState.windowManager) {
        // Following the link takes no parameter; the tap zone's command gets the one stored
        // before.
        manager->postCommand(command, command == ACMD_GO_LINK ? 0 : gestureCommandParam);
        manager->processAndUpdate();
    }
}
