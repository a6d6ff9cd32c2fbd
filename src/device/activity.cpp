/*
 * Answers whether background work may touch the screen, from the flags and windows in shellState
 * and from the device's own state, and ends or restarts the program. The wider questions are built
 * from the narrower ones.
 */
#include "device/activity.h"

#include <fstream>

#include <dravik.h>

#include "app/messages.h"
#include "core/device_path.h"
#include "device/device_window_manager.h"
#include "device/event_handler.h"
#include "device/services/book_cover.h"
#include "device/services/system_panel.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"

bool isTaskActive()
{
    return !shellState.exiting && !shellState.standby && IsTaskActive();
}

bool isDeviceBoxOpen()
{
    return GetEventHandler() != main_handler;
}

bool isDocumentOnTop()
{
    // Both pointers are tested first, or a missing document window could equal a missing top
    // window and count as on top.
    return shellState.windowManager && shellState.docWindow &&
           shellState.windowManager->getTopVisibleWindow() == shellState.docWindow;
}

bool isIdleForeground()
{
    return isTaskActive() && !isDeviceBoxOpen() && isDocumentOnTop();
}

void refreshIfActive()
{
    if (isTaskActive() && !isDeviceBoxOpen() && shellState.windowManager)
        shellState.windowManager->update(true);
}

void closeReader()
{
    shellState.exiting = false;
    // An open document window takes over the ending through closing(). Only without one are the
    // cover and fonts released and the application closed here.
    if (shellState.docWindow) {
        shellState.docWindow->closing();
        return;
    }
    freeCoverBitmap();
    closePanelFonts();
    CloseApp();
}

void restartReader()
{
    constexpr int kMessageMs = 3000;
    // The flush makes a failed write show up now, as a failed opening does, while the reader can
    // still stay open and say so.
    if (!(std::ofstream(devicePath("/mnt/ext1/.zrqrestart").data()) << 'x').flush()) {
        showMessage(ICON_ERROR, "Could not schedule restart. Restart Lorivanter manually.", kMessageMs);
        return;
    }
    ShowPureHourglassForce();
    PartialUpdate(0, 0, ScreenWidth(), ScreenHeight());
    closeReader();
}
