/*
 * Answers the device's reports of being turned, and reads its sensor for tilts. A half turn turns
 * the screen at once; a turn to the other axis goes by the rotate mode and either turns a page or,
 * after a pause, the screen. Tilts are watched by a timer that sets itself again after each check.
 * The window manager's angle counts as the old position until reconfigure() has run, so
 * comparisons with it come first.
 */
#include "device/services/rotation.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include <dravik.h>

#include "core/log.h"
#include "device/activity.h"
#include "device/device_globals.h"
#include "device/device_window_manager.h"
#include "device/event_handler.h"
#include "device/shell_settings.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"

namespace {

// What it means when the device is turned to its other axis, or tilted. A half turn always turns the screen.
enum RotateMode : int {
    ScreenFollows = 0,
    HalfTurnsOnly = 1,
    TurnGoesForward = 2,
    TurnGoesBothWays = 3, // clockwise is back
    TiltGoesForward = 4,
    TiltGoesBothWays = 5,
    TiltGoesBothWaysSwapped = 6,
};

constexpr int kQuarterTurns = 4;
constexpr int kSettleMs = 400; // a half turn passes through the other axis, which would cost a whole layout
constexpr int kTiltCheckMs = 200;

// A device orientation, not an angle. It hands the turn from onTurnToOtherAxis() to the timer's
// function, which takes no arguments.
int pausedOrientation = ROTATE0;
// True while the global orientation is one that this code has fixed. releaseGlobalOrientation()
// gives it back to the sensor just in that case.
bool globalOrientationChanged = false;
bool rotateTimerArmed = false;
// What the last tilt check found, so that a page turns on the change from level to tilted and not
// at each check.
bool wasTilted = false;

int rotateMode()
{
    return settingValue(Setting::kRotateMode);
}

void turnPage(bool forward)
{
    SendEvent(main_handler, forward ? EVT_NEXTPAGE : EVT_PREVPAGE, 0, 0);
    // The device doesn't take its sensor for input: this starts its countdown to power-off anew.
    SetAutoPowerOff(0);
    SetAutoPowerOff(1);
}

// -- turning the screen -----------------------------------------------------------------------------------------------

bool changesAxis(int angle)
{
    return isLandscape(angle) != isLandscape(shellState.windowManager->getOrientation());
}

// After the device's screen has been turned. For another axis the update is only posted.
void turnWindows(int angle)
{
    ZRGUIWindowManager& manager = *shellState.windowManager;
    const Rect screen = manager.currentScreen()->getRect();
    if (changesAxis(angle)) {
        // The rectangle still has the old shape, so its sides change places: 600 x 800 becomes 800
        // x 600.
        manager.reconfigure(screen.height(), screen.width(), angle);
        return;
    }
    manager.reconfigure(screen.width(), screen.height(), angle);
    manager.update(true);
}

void holdGlobalOrientation(int orientation)
{
    SetGlobalOrientation(orientation);
    globalOrientationChanged = true;
}

void onPausedRotation()
{
    // The book may have been closed, or another task come to the front, while the timer ran.
    if (!shellState.docWindow || !isTaskActive())
        return;
    if (GetOrientation() != pausedOrientation)
        SetOrientation(pausedOrientation);
    const int oldAngle = shellState.windowManager->getOrientation();
    const int newAngle = angleOf(GetOrientation());
    ZRLog::writeTrace("onPausedRotation(), oldOrient = %d, newOrient = %d", oldAngle, newAngle);
    if (newAngle == oldAngle)
        return;
    // Asked before turnWindows(), after which the manager's angle would be the new one and no
    // change of axis would be seen.
    if (changesAxis(newAngle))
        holdGlobalOrientation(pausedOrientation);
    turnWindows(newAngle);
    // For another axis turnWindows() has merely posted the update; this carries it out now.
    shellState.windowManager->processAndUpdate();
}

void onTurnToOtherAxis(int orientation, bool clockwise)
{
    const int mode = rotateMode();
    if (mode == ScreenFollows) {
        pausedOrientation = orientation;
        SetWeakTimer("RotatePage", onPausedRotation, kSettleMs);
        return;
    }
    ZRLog::writeTrace("rotate_mode && (oldOrientation & 1) != (newOrientation & 1)");
    // With TurnGoesBothWays a clockwise turn gives turnPage(false), a page back. HalfTurnsOnly and
    // the tilt modes do nothing here.
    if (mode == TurnGoesForward || mode == TurnGoesBothWays)
        turnPage(mode == TurnGoesForward || !clockwise);
}

// -- tilting ----------------------------------------------------------------------------------------------------------

int tiltThreshold()
{
    constexpr int kThresholds[] = {19, 24, 29, 33, 38, 43, 47, 50, 52, 55, 57}; // in the sensor's units
    // A setting outside the table takes its nearest end: 3 gives 33, -2 gives 19 and 15 gives 57.
    return kThresholds[std::clamp(settingValue(Setting::kRotateAngle), 0, int(std::size(kThresholds)) - 1)];
}

// Across the page as it is shown; positive on the side that means forward.
int sidewaysTilt(int x, int y)
{
    switch (GetOrientation()) {
    case ROTATE0:
        return -x;
    case ROTATE90:
        return -y;
    case ROTATE270:
        return y;
    case ROTATE180:
        return x;
    default:
        return 0;
    }
}

// One page for each tilt: the device has to be level again before the next.
void checkTiltPageTurn()
{
    // The timer has run out. Unless this is cleared, startTiltWatch() below would take it for
    // armed and the watch would end.
    rotateTimerArmed = false;
    if (!isTaskActive()) // carried about, or another program's to look at
        return;
    int x = 0;
    int y = 0;
    int z = 0;
    ReadGSensor(&x, &y, &z);
    const int threshold = tiltThreshold();
    ZRLog::writeTrace("rotatepercent = %d, x = %d", threshold, x);

    const int tilt = sidewaysTilt(x, y);
    const bool tilted = std::abs(tilt) > threshold;
    const int mode = rotateMode();
    // The exchange stands first so that the state is kept up in every mode. With a tilt of 30 and
    // a threshold of 24, TiltGoesBothWays goes forward and TiltGoesBothWaysSwapped back; at -30 it
    // is the other way round.
    if (!std::exchange(wasTilted, tilted) && tilted && mode >= TiltGoesForward && mode <= TiltGoesBothWaysSwapped)
        turnPage(mode == TiltGoesForward || (tilt > 0) == (mode == TiltGoesBothWays));
    startTiltWatch();
}

} // namespace

int restoreOrientation()
{
    const int current = angleOf(GetOrientation());
    if (GetGlobalOrientation() == ROTATE_BY_SENSOR || !shellState.globals->keepsOwnOrientation())
        return current;
    // The setting holds an angle, so it is turned into the device's code before SetOrientation().
    const int angle =
        shellState.docWindow ? shellState.docWindow->getProps()->intOr(Setting::kOrientation, current) : current;
    if (!isOrientation(angle))
        return current;
    SetOrientation(orientationOf(angle));
    return angle;
}

bool setDocumentOrientation(int orientation, bool save)
{
    const bool bySensor = orientation == ROTATE_BY_SENSOR;
    if ((!bySensor && !isOrientation(orientation)) || orientation == GetOrientation())
        return true;

    if (!bySensor && shellState.globals->keepsOwnOrientation())
        SetOrientation(orientation);
    else
        SetGlobalOrientation(orientation);
    // Read back from the device, since ROTATE_BY_SENSOR names no angle that could be saved or
    // shown.
    const int angle = angleOf(GetOrientation());
    if (save)
        changeSetting(Setting::kOrientation, angle);
    turnWindows(angle);
    return true;
}

void onAutoRotation(int orientation)
{
    ZRLog::writeTrace("onAutoRotation(%d)", orientation);
    if (!isOrientation(orientation))
        return;
    // A newer report replaces a turn that still waits. In a quick half turn the quarter turn on
    // the way is dropped here, and no layout is made for it.
    ClearTimer(onPausedRotation);

    const int oldAngle = shellState.windowManager->getOrientation();
    const int newAngle = angleOf(orientation);
    ZRLog::writeTrace("onAutoRotation(), oldOrient = %d, newOrient = %d", oldAngle, newAngle);
    if (changesAxis(newAngle)) {
        // One quarter turn on, modulo 4, counts as clockwise: from 3 to 0 is, from 0 to 3 is not.
        onTurnToOtherAxis(orientation, newAngle == (oldAngle + 1) % kQuarterTurns);
    } else if (newAngle != oldAngle) {
        SetOrientation(orientation);
        turnWindows(newAngle);
    }
}

void startTiltWatch()
{
    // The mode is tested first, so that the flag isn't set without a timer.
    if (rotateMode() >= TiltGoesForward && !std::exchange(rotateTimerArmed, true))
        SetWeakTimer("RotatePage", checkTiltPageTurn, kTiltCheckMs);
}

void stopTiltWatch()
{
    if (std::exchange(rotateTimerArmed, false))
        ClearTimer(checkTiltPageTurn);
}

void lockOrientationForLayout()
{
    // An orientation that is held already is left as it is.
    if (!globalOrientationChanged && rotateMode() == ScreenFollows && GetGlobalOrientation() == ROTATE_BY_SENSOR)
        holdGlobalOrientation(GetOrientation());
}

void releaseGlobalOrientation()
{
    if (std::exchange(globalOrientationChanged, false))
        SetGlobalOrientation(ROTATE_BY_SENSOR);
}
