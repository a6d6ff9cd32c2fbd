#include "device/services/standby.h"

#include <algorithm>
#include <climits>
#include <utility>

#include <dravik.h>

#include "device/activity.h"
#include "device/device_screen.h"
#include "device/reader_timers.h"
#include "device/services/book_cover.h"
#include "device/services/system_panel.h"
#include "device/shell_settings.h"
#include "device/shell_state.h"
#include "device/windows/quick_menu.h"
#include "net/updater_state.h"

namespace {

constexpr int kMsPerMinute = 60 * 1000;
constexpr int kBoxCloseMs = 500;

bool frontLightWasOn = false;

void putLightOut()
{
    frontLightWasOn = GetFrontlightEnabled() > 0;
    if (frontLightWasOn)
        SetFrontlightEnabled(0);
}

void enterUnlessBoxIsOpen()
{
    if (isDeviceBoxOpen())
        resetStandbyTimer();
    else
        enterStandByMode();
}

// A box of the device's would go on taking the input, unseen under the cover, so it is left first, by its own Back key.
// That would also cancel an update, which is waited for.
void onStandbyTimer()
{
    if (!isDeviceBoxOpen() || updaterState.state != OTA_IDLE)
        return enterUnlessBoxIsOpen();
    const DravikHandler box = GetEventHandler();
    SendEvent(box, EVT_KEYPRESS, DK_KEY_BACK, 0);
    SendEvent(box, EVT_KEYRELEASE, DK_KEY_BACK, 0);
    SetHardTimer("LeaveBox", enterUnlessBoxIsOpen, kBoxCloseMs);
}

} // namespace

void resetStandbyTimer()
{
    if (shellState.exiting || !shellState.docWindow)
        return;
    const int minutes = std::min(settingValue(Setting::kStandbyMinutes), INT_MAX / kMsPerMinute);
    if (minutes > 0 && QueryTouchpanel())
        SetHardTimer("enterStandByMode", onStandbyTimer, minutes * kMsPerMinute);
    else
        cancelStandbyTimer(); // the reader may have switched standby off a moment ago
}

void cancelStandbyTimer()
{
    ClearTimer(onStandbyTimer);
    ClearTimer(enterUnlessBoxIsOpen);
}

void enterStandByMode()
{
    cancelPagePrefetch();
    cancelCoverPreparation();
    stopStatusTimers();
    if (shellState.standby)
        return;

    cancelReaderCheckpoint();
    saveReadingCheckpoint();
    if (shellState.touchQuickMenuOpen && shellState.openQuickMenu)
        shellState.openQuickMenu->closeAndRedraw();
    hideSystemPanel(false);
    drawStandbyScreen();
    FullUpdate();
    putLightOut();
    shellState.standby = true;
    cancelStandbyTimer();
}

void restoreFrontLight()
{
    if (std::exchange(frontLightWasOn, false))
        SetFrontlightEnabled(1);
}

void exitStandby()
{
    restoreFrontLight();
    updateUncounted(true); // with a flash, whatever the settings say: the cover would show through the page
    shellState.standby = false;
    startStatusTimers();
    scheduleCoverPreparation();
    resetStandbyTimer();
}
