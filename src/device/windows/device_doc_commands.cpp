// The device's commands, and those of the application that take another form on the device.
#include "device/windows/device_doc_window.h"

#include <algorithm>
#include <utility>

#include <dravik.h>

#include "app/commands.h"
#include "app/device_features.h"
#include "app/messages.h"
#include "core/device_path.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "device/command_callbacks.h"
#include "device/device_globals.h"
#include "device/device_screen.h"
#include "device/key_actions.h"
#include "device/reader_timers.h"
#include "device/services/device_apps.h"
#include "device/services/rotation.h"
#include "device/services/standby.h"
#include "device/services/system_panel.h"
#include "device/shell_settings.h"
#include "device/shell_state.h"
#include "device/windows/clear_cache.h"
#include "device/windows/quick_menu.h"
#include "device/windows/quick_menu_items.h"
#include "net/updater.h"
#include "view/doc_view.h"
#include "view/page_texts.h"

namespace {

void showFrontLight()
{
    if (deviceHasFrontLightApp()) {
        qvLaunchWaitBinary(devicePath("/ebrmain/bin/front-light.app").data());
        return;
    }
    ZRLog::writeTrace("showFrontLight(): Front light isn't supported! You shouldn't be able to get here.");
    showMessage(ICON_WARNING, "Couldn't find the front light binary  @ /ebrmain/bin/front-light.app");
}

void showTaskManager()
{
    if (!deviceSupportsMultitasking()) {
        ZRLog::writeTrace("showTaskManager(): Task manager isn't supported! You shouldn't be able to get here.");
        return;
    }
    ZRLog::writeTrace("showTaskManager(): OpenTaskList()");
    OpenTaskList();
}

// A moment later, or the rest of the input that asked for the lock would open it again.
void lockDeviceSoon()
{
    constexpr int kDelayMs = 350;
    FlushEvents();
    SetWeakTimer("LockDevice", LockDevice, kDelayMs);
}

bool isFlipCommand(int command)
{
    return command == QV_CMD_FLIP_BACK || command == QV_CMD_FLIP_FORWARD || command == QV_CMD_FLIP_DONE;
}

// The commands that don't concern the book; false for any other.
bool runDeviceCommand(int command, int parameter)
{
    switch (command) {
    case QV_CMD_FULL_UPDATE:
        shellState.screen->resetFullUpdateCounter();
        FullUpdate();
        break;
    case QV_CMD_FULL_REDRAW:
        updateUncounted(true);
        break;
    case QV_CMD_INVERT_DISPLAY:
        toggleInvertDisplay();
        break;
    case QV_CMD_STATUS_LINE:
        toggleStatusBar();
        break;
    case QV_CMD_SET_ORIENTATION:
        setDocumentOrientation(parameter, true);
        break;

    case QV_CMD_FRONT_LIGHT:
        showFrontLight();
        break;
    case QV_CMD_FRONT_LIGHT_TOGGLE:
        SwitchFrontlightState();
        break;
    case QV_CMD_MUSIC_PLAYER:
        (parameter != 0 ? OpenPlayer : TogglePlaying)();
        break;
    case QV_CMD_VOLUME:
        SetVolume(GetVolume() + parameter);
        break;

    case QV_CMD_MAIN_MENU:
        OpenMainMenu();
        break;
    case QV_CMD_TASK_MANAGER:
        showTaskManager();
        break;
    case QV_CMD_SYSTEM_PANEL:
        toggleSystemPanel(true);
        break;
    case QV_CMD_OPEN_SYSTEM_PANEL:
        OpenControlPanel(nullptr);
        break;
    case QV_CMD_ENTER_STANDBY:
        ZRLog::writeTrace("QV_CMD_ENTER_STANDBY");
        enterStandByMode();
        break;
    case QV_CMD_LOCK_DEVICE:
        lockDeviceSoon();
        break;
    case QV_CMD_OTA_UPDATE:
    case QV_CMD_OTA_UPDATE_DEV:
        OTA_requestCheck(command == QV_CMD_OTA_UPDATE ? kMasterChannel : kDevChannel);
        break;

    default:
        return false;
    }
    return true;
}

} // namespace

bool ZRQuorvelDocView::onCommand(int command, int parameter)
{
    const String32 pendingLink = std::exchange(_pendingLinkHref, {});
    if (isSystemPanelShown()) {
        hideSystemPanel(true);
        return true;
    }

    if (!isFlipCommand(command))
        endFlipping(); // the key was let go of while a box of the device's had the input

    switch (command) {
    case QV_CMD_FLIP_BACK:
        return flipBy(-std::max(parameter, 1));
    case QV_CMD_FLIP_FORWARD:
        return flipBy(std::max(parameter, 1));
    case QV_CMD_FLIP_DONE:
        if (_pendingPage == kNotFlipping)
            return V3DocViewWin::onCommand(command, parameter);
        endFlipping();
        break;
    case ACMD_GO_PAGE:
        goToPage(parameter);
        break;
    case ACMD_GO_LINK:
        return pendingLink.isEmpty() ? showLinksDialog(false) : followLink(pendingLink);
    case ACMD_SEARCH_TEXT:
        if (parameter != 0)
            searchEnteredText();
        _wm->update(false);
        break;

    case QV_CMD_QUICK_MENU:
        openDeviceDialog(new ZRQuorvelQuickMenuWindow(_wm, quickMenuItems()));
        break;
    case QV_CMD_QUICK_MENU_ACTION:
        runQuickMenuItem(parameter);
        break;
    case ACMD_GO_PAGE_DIALOG:
        openDeviceDialog(new ZRQuorvelPageSelectorWindow(_wm));
        break;
    case ACMD_SEARCH_DIALOG:
        _searchPattern.clear();
        openDeviceDialog(new ZRQuorvelSearchWindow(_wm));
        break;
    case QV_CMD_ROTATE:
        openDeviceDialog(new ZRQuorvelRotateWindow(_wm));
        break;
    case QV_CMD_CONTENTS:
        showContents();
        break;
    case ACMD_DICTIONARY:
        showDictionary();
        break;
    case ACMD_ORIENTATION_MENU:
        setDocumentOrientation(orientationOf(_props->intOr(Setting::kOrientation, parameter)),
                               parameter != kOrientationFromSettings);
        break;

    case QV_CMD_SET_BOOKMARK:
        ZRLog::writeTrace("QV_CMD_SET_BOOKMARK");
        saveBookmark(0);
        noteUnsavedBookmarks();
        break;
    case QV_CMD_UNSET_BOOKMARK:
        ZRLog::writeTrace("QV_CMD_UNSET_BOOKMARK");
        dropShortcutBookmarkOnPage(*_docview);
        noteUnsavedBookmarks();
        break;

    case ACMD_OPEN_RECENT_BOOK:
    case ACMD_SWITCH_TO_RECENT_BOOK:
        return switchBook(command, parameter);
    case DCMD_SAVE_TO_CACHE:
        cancelCacheSaving();
        return V3DocViewWin::onCommand(command, parameter);
    case QV_CMD_CLEAR_CACHE:
        clearCacheExceptFor(_docview->document());
        break;

    default:
        return runDeviceCommand(command, parameter) || V3DocViewWin::onCommand(command, parameter);
    }
    return true;
}

// The page first: the menu that asked for the dialog may have just closed, and a later update would paint over it.
void ZRQuorvelDocView::openDeviceDialog(ZRQuorvelDravikWindow* window)
{
    _wm->update(false);
    _wm->activateWindow(window);
}

QuickMenuItems& ZRQuorvelDocView::quickMenuItems()
{
    if (!_quickMenuItems)
        _quickMenuItems = std::make_unique<QuickMenuItems>(*_wm);
    return *_quickMenuItems;
}

void ZRQuorvelDocView::runQuickMenuItem(int index)
{
    if (index < 0 || index >= QuickMenuItems::kCount) {
        ZRLog::writeError("Unexpected parameter in ZRQuorvelDocView::onCommand(%d, %d)", QV_CMD_QUICK_MENU_ACTION,
                          index);
        return;
    }
    if (const KeyAction& action = quickMenuItems().action(index); action.doesSomething())
        _wm->postCommand(action.command, action.param);
}

void ZRQuorvelDocView::goToPage(int page)
{
    if (V3DocViewWin::onCommand(ACMD_GO_PAGE, std::min(std::max(page, 1), _docview->totalPages())))
        _wm->update(true);
}

bool ZRQuorvelDocView::followLink(const String32& href)
{
    const bool moved = _docview->goLink(href);
    setDirty();
    return showLinksDialog(true) || moved;
}

void ZRQuorvelDocView::searchEnteredText()
{
    _searchPattern = utf8ToString32(keyboardBuffer);
    if (!_searchPattern.isEmpty() && !startSearch(_searchPattern))
        Message(ICON_INFORMATION, "@Search", "@No_more_matches", kUsualMessageMs);
}

// From here on the device's markers of progress and its cover are those of the other book.
bool ZRQuorvelDocView::switchBook(int command, int parameter)
{
    cancelCacheSaving();
    shellState.globals->markReadingProgress(*_docview);
    const String32 bookBefore = _docview->fileName();
    const bool handled = V3DocViewWin::onCommand(command, parameter);
    if (_docview->fileName() != bookBefore)
        shellState.globals->setBookPath(_docview->fileName());
    return handled;
}
