#include "device/event_handler.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include <dravik.h>

#include "app/commands.h"
#include "app/device_model.h"
#include "app/messages.h"
#include "core/device_path.h"
#include "core/files.h"
#include "core/log.h"
#include "core/perf_timer.h"
#include "core/translation/translator.h"
#include "core/version.h"
#include "device/activity.h"
#include "device/device_globals.h"
#include "device/device_screen.h"
#include "device/device_window_manager.h"
#include "device/reader_timers.h"
#include "device/services/book_cover.h"
#include "device/services/rotation.h"
#include "device/services/standby.h"
#include "device/services/system_panel.h"
#include "device/services/system_theme.h"
#include "device/shell_settings.h"
#include "device/shell_state.h"
#include "device/start_up.h"
#include "device/windows/device_doc_window.h"

namespace {

constexpr int kNoKey = -1;

int pressedKey = kNoKey; // has done its work when it went down: its repeats and its release do nothing
bool isHeldDown = false; // a key or a finger, since a time when the reader was awake

ZRQuorvelWindowManager& manager()
{
    return *shellState.windowManager;
}

bool isKeyEvent(int type)
{
    return type == EVT_KEYPRESS || type == EVT_KEYRELEASE || type == EVT_KEYREPEAT;
}

// -- start, show and end ----------------------------------------------------------------------------------------------

void refuseDevice()
{
    constexpr int kMessageMs = 3000;
    shellState.unsupportedDevice = true;
    fprintf(stderr, "[zrq] Unsupported model/firmware: model=%s firmware=%s\n", orUnknown(GetDeviceModel()),
            orUnknown(GetSoftwareVersion()));
    showMessage(ICON_WARNING, "Unknown model or unsupported firmware API. See the included guide.", kMessageMs);
    CloseApp();
}

void onInit()
{
    openPanelFonts();
    shellState.coverPending = true;
}

// True when the launcher has installed an update before this start.
bool announceUpdate()
{
    constexpr int kMessageMs = 4000;
    const String8 marker = devicePath("/mnt/ext1/system/.zrqupdated");
    if (!LVIsExistingFileUtf8(marker))
        return false;
    const String8 text = translateToString8("Updated to v") + kApplicationVersion + " / " + kApplicationDate;
    showMessage(ICON_INFORMATION, text.data(), kMessageMs);
    dk_unlink(marker.data());
    return true;
}

void onFirstShow()
{
    if (announceUpdate())
        removeCustomSystemTheme(); // the update may have brought a newer one

    if (settingValue(Setting::kCustomTheme) != 0)
        setCustomSystemTheme();
    else
        removeCustomSystemTheme();
}

// Refreshes the panel once, whatever start-up has posted.
void showWindows(bool flash)
{
    std::optional<PanelRefreshScope> flashing;
    if (flash)
        flashing.emplace(*shellState.screen, PanelRefresh::AsCallerSays);
    manager().update(true, false);
    manager().processAndUpdate();
}

void onShow()
{
    startStatusTimers();
    const bool isFirstShow = shellState.coverPending;
    showWindows(isFirstShow); // what another program drew would show through the page
    shellState.globals->reportBookReady();
    if (isFirstShow)
        onFirstShow();
    resetStandbyTimer();
}

void stopTimers()
{
    stopStatusTimers();
    cancelReaderCheckpoint();
    cancelStandbyTimer();
}

void onHide()
{
    stopTimers();
    if (shellState.docWindow)
        shellState.docWindow->endFlipping(); // the key's release will go to another program
    saveReadingCheckpoint();
}

void onExit()
{
    stopTimers();
    restoreFrontLight();
    shellState.exiting = true;
    releaseReader();
}

// -- input ------------------------------------------------------------------------------------------------------------

void finishInput()
{
    resetStandbyTimer();
    manager().processAndUpdate();
}

bool repeatsWhileHeld(int command)
{
    constexpr int kRepeating[] = {
        DCMD_STEP_LINE_BACK,
        DCMD_STEP_LINE_FORWARD,
        ACMD_LINKS_HISTORY_FORWARD,
        ACMD_LINKS_HISTORY_BACK,
        ACMD_DLG_FORWARD_10,
        ACMD_DLG_BACK_10,
        ACMD_DLG_SELECT_NEXT,
        ACMD_DLG_SELECT_PREV,
        ACMD_DLG_PAGE_DOWN,
        ACMD_DLG_PAGE_UP,
        QV_CMD_LEFT,
        QV_CMD_RIGHT,
        QV_CMD_UP,
        QV_CMD_DOWN,
        QV_CMD_FLIP_BACK,
        QV_CMD_FLIP_FORWARD,
    };
    return std::ranges::find(kRepeating, command) != std::end(kRepeating);
}

// A key that means something else when it is held has to wait for its release or its first repeat.
void onKeyDown(int key)
{
    if (manager().findKeyCommand(key, KEY_FLAG_LONG_PRESS) != ZRQuorvelWindowManager::kUnboundKey) {
        pressedKey = kNoKey;
        resetStandbyTimer();
        return;
    }
    manager().onKeyPressed(key, KEY_FLAG_SHORT_PRESS);
    pressedKey = key;
    finishInput();
}

void onKeyRepeat(int key, int repeat)
{
    if (repeat == 1 || (repeat > 1 && repeatsWhileHeld(manager().findKeyCommand(key, KEY_FLAG_LONG_PRESS))))
        manager().onKeyPressed(key, KEY_FLAG_LONG_PRESS);
}

void onKeyUp(int key, int repeats)
{
    if (repeats == 0)
        manager().onKeyPressed(key, KEY_FLAG_SHORT_PRESS);
    else
        manager().postCommand(QV_CMD_FLIP_DONE);
}

bool onKeyEvent(int type, int key, int repeats)
{
    if (type == EVT_KEYPRESS) {
        onKeyDown(key);
        return true;
    }
    if (key == pressedKey) {
        if (type == EVT_KEYRELEASE)
            pressedKey = kNoKey;
        return false;
    }

    if (type == EVT_KEYREPEAT)
        onKeyRepeat(key, repeats);
    else
        onKeyUp(key, repeats);
    finishInput();
    return true;
}

void onMultiTouch(int handle, int fingers)
{
    if (isDocumentOnTop())
        shellState.docWindow->onClientTouch({handle, fingers}, kMultiTouchAction);
    finishInput();
}

void takeSnapshot()
{
    ClearScreen();
    shellState.screen->copyAllToPanel();
    PageSnapshot();
    resetStandbyTimer();
}

// In standby, input only wakes the reader: true when the event is used up by that.
bool onEventInStandby(int type)
{
    switch (type) {
    case EVT_KEYRELEASE:
    case EVT_POINTERUP:
        pressedKey = kNoKey;
        if (!std::exchange(isHeldDown, false)) // else it ends the very press that asked for standby
            exitStandby();
        return true;
    case EVT_PREVPAGE:
    case EVT_NEXTPAGE:
    case EVT_ORIENTATION:
        exitStandby();
        return true;
    case EVT_KEYPRESS:
    case EVT_POINTERDOWN:
        isHeldDown = false;
        return true;
    case EVT_SHOW:
    case EVT_KEYREPEAT:
    case EVT_POINTERMOVE:
    case EVT_POINTERLONG:
    case EVT_POINTERDRAG:
        return true;
    default:
        return false;
    }
}

void noteHolding(int type)
{
    if (type == EVT_KEYPRESS || type == EVT_POINTERDOWN)
        isHeldDown = true;
    else if (type == EVT_KEYRELEASE || type == EVT_POINTERUP)
        isHeldDown = false;
}

// -- every event ------------------------------------------------------------------------------------------------------

// True when a key was taken.
bool dispatch(int type, int par1, int par2)
{
    switch (type) {
    case EVT_INIT:
        onInit();
        break;
    case EVT_SHOW:
        onShow();
        break;
    case EVT_FOREGROUND:
        if (!shellState.standby)
            startStatusTimers();
        break;
    case EVT_KEYPRESS:
    case EVT_KEYRELEASE:
    case EVT_KEYREPEAT:
        return onKeyEvent(type, par1, par2);
    case EVT_POINTERDOWN:
    case EVT_POINTERLONG:
    case EVT_POINTERDRAG:
    case EVT_POINTERUP:
        manager().onTouch(par1, par2, touchTypeOf(type));
        finishInput();
        break;
    case EVT_MTSYNC:
        onMultiTouch(par1, par2);
        break;
    case EVT_PREVPAGE:
    case EVT_NEXTPAGE:
        manager().postCommand(type == EVT_PREVPAGE ? DCMD_STEP_PAGES_BACK : DCMD_STEP_PAGES_FORWARD);
        finishInput();
        break;
    case EVT_ORIENTATION:
        onAutoRotation(par1);
        resetStandbyTimer();
        break;
    case EVT_SNAPSHOT:
        takeSnapshot();
        break;
    default:
        break;
    }
    return false;
}

// Drawing ahead starts only after a pause, so that it never delays the next event.
void cancelIdleWork()
{
    cancelPagePrefetch();
    cancelCoverPreparation();
}

void scheduleIdleWork()
{
    scheduleReaderCheckpoint();
    schedulePagePrefetch();
    scheduleCoverPreparation();
}

} // namespace

int main_handler(int type, int par1, int par2)
{
    const PerfTimer timer(eventName(type));
    cancelIdleWork();
    if (shellState.unsupportedDevice || !shellState.windowManager)
        return 0;
    if (shellState.standby && onEventInStandby(type))
        return 0;
    if (type == EVT_INIT && !isSupportedDevice(GetDeviceModel(), GetSoftwareVersion())) {
        refuseDevice();
        return 0;
    }

    ZRLog::writeTrace("main_handler(%s, %d, %d)", eventName(type), par1, par2);
    if (type == EVT_EXIT) {
        onExit();
        return 0;
    }
    if (type == EVT_HIDE || type == EVT_BACKGROUND) {
        onHide();
        return 0;
    }
    if (isKeyEvent(type) && par1 == DK_KEY_POWER)
        return 0;

    noteHolding(type);
    const bool tookKey = dispatch(type, par1, par2);
    scheduleIdleWork();
    return tookKey;
}

const char* eventName(int type)
{
    constexpr std::pair<int, const char*> kNames[] = {
        {EVT_INIT, "EVT_INIT"},
        {EVT_EXIT, "EVT_EXIT"},
        {EVT_SHOW, "EVT_SHOW"},
        {EVT_HIDE, "EVT_HIDE"},
        {EVT_KEYPRESS, "EVT_KEYPRESS"},
        {EVT_KEYRELEASE, "EVT_KEYRELEASE"},
        {EVT_KEYREPEAT, "EVT_KEYREPEAT"},
        {EVT_POINTERUP, "EVT_POINTERUP"},
        {EVT_POINTERDOWN, "EVT_POINTERDOWN"},
        {EVT_POINTERMOVE, "EVT_POINTERMOVE"},
        {EVT_ORIENTATION, "EVT_ORIENTATION"},
        {EVT_POINTERLONG, "EVT_POINTERLONG"},
        {EVT_POINTERHOLD, "EVT_POINTERHOLD"},
        {EVT_ACTIVATE, "EVT_ACTIVATE"},
        {EVT_MTSYNC, "EVT_MTSYNC"},
        {EVT_SNAPSHOT, "EVT_SNAPSHOT"},
        {EVT_MP_STATECHANGED, "EVT_MP_STATECHANGED"},
        {EVT_MP_TRACKCHANGED, "EVT_MP_TRACKCHANGED"},
        {EVT_PREVPAGE, "EVT_PREVPAGE"},
        {EVT_NEXTPAGE, "EVT_NEXTPAGE"},
        {EVT_OPENDIC, "EVT_OPENDIC"},
        {EVT_FOREGROUND, "EVT_FOREGROUND"},
        {EVT_BACKGROUND, "EVT_BACKGROUND"},
    };
    for (const auto& [number, name] : kNames) {
        if (number == type)
            return name;
    }
    static char digits[sizeof "-2147483648"];
    snprintf(digits, sizeof digits, "%d", type);
    return digits;
}

int touchTypeOf(int type)
{
    switch (type) {
    case EVT_POINTERDOWN:
        return ZRTOUCH_DOWN;
    case EVT_POINTERLONG:
        return ZRTOUCH_DOWN_LONG;
    case EVT_POINTERUP:
        return ZRTOUCH_UP;
    case EVT_MTSYNC:
        return kMultiTouchAction;
    default:
        return ZRTOUCH_MOVE;
    }
}
