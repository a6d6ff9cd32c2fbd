/*
 * Turns the touch messages of the page into commands, page events, light changes or a new font
 * size. A finger that comes down makes the state FingerDown, a second one can make it Pinching,
 * and a lifted finger or a long press brings it back to Idle. Light changes and the pinch preview
 * happen while the fingers are still down. Page swipes and taps are judged at the end, by
 * comparing the last point with _downPoint.
 */
#include "device/windows/page_gestures.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <dravik.h>

#include "app/command_names.h"
#include "app/commands.h"
#include "app/tap_actions.h"
#include "device/command_callbacks.h"
#include "device/event_handler.h"
#include "device/services/front_light.h"
#include "device/services/system_panel.h"
#include "device/shell_settings.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"
#include "gui/page_swipe.h"
#include "gui/tap_zones.h"
#include "view/doc_view.h"

namespace {

enum LightSwipeMode : int { LightByPlace = 1, LightByDistance = 2 };

constexpr int kNoAction = 0;

// The whole range of the light lies on this band of the screen's height, the brightest at its top.
constexpr double kLightBandTop = 0.3;
// On a screen 1000 rows high the band runs from row 300, where the light is 100, to row 900, where
// it is 0.
constexpr double kLightBandHeight = 0.6;
constexpr int kFullLight = 100;

// A finger that taps trembles.
bool isUprightSwipe(Point down, Point now)
{
    constexpr int kTrembling = 20;
    const int rows = std::abs(now.y - down.y);
    // A move of 30 rows and 10 columns counts; one of 30 by 30 doesn't, and is left for the page
    // swipe to judge.
    return rows > kTrembling && rows > std::abs(now.x - down.x);
}

double lightStepsOver(double rows)
{
    // With 1000 rows the band has 600 of them, so 6 rows make one step of light.
    return rows * kFullLight / (kLightBandHeight * ScreenHeight());
}

// Straight into the device's buffer: the book isn't laid out until the fingers are lifted.
void showFontSizePreview(int size)
{
    constexpr int kMinHeight = 50;
    constexpr int kTextMargin = 10;
    hideSystemPanel(true);
    const int left = ScreenWidth() / 4;
    const int width = ScreenWidth() / 2;
    const int height = std::max(kMinHeight, shellState.panelFontSize + 3 * kTextMargin);
    // The black area is one pixel larger at the left, right and bottom, which leaves a thin frame
    // around the white one. The top needs none, as it lies on the screen's edge.
    FillArea(left - 1, 0, width + 2, height + 1, DK_BLACK);
    FillArea(left, 0, width, height, DK_WHITE);

    const String8 text = String8::fromInt(size);
    SetFont(shellState.panelPlainFont, DK_BLACK);
    DrawString((ScreenWidth() - StringWidth(text.data())) / 2, kTextMargin, text.data());
    PartialUpdateBW(left - 1, 0, width + 2, height + 1);
}

} // namespace

bool PageGestures::onTouch(Point point, int action)
{
    switch (action) {
    case ZRTOUCH_DOWN:
        _state = State::FingerDown;
        _downPoint = point;
        _isFrontLightSwipe = false;
        // Forgets the link of an earlier gesture, so that a later ACMD_GO_LINK can't follow it.
        _window.setPendingLink({});
        return false;
    case ZRTOUCH_MOVE:
        return onMove(point);
    case kMultiTouchAction:
        // For this action the point isn't a place: x carries the handle for GetTouchInfoI and y
        // the number of fingers.
        return onMultiTouch(point.x, point.y);
    case ZRTOUCH_DOWN_LONG:
    case ZRTOUCH_UP:
        return onEnd(point, action == ZRTOUCH_DOWN_LONG);
    default:
        return false;
    }
}

bool PageGestures::onEnd(Point point, bool isLongPress)
{
    // The pinch is checked first, since the finger that ends it would otherwise count as a swipe
    // or a tap.
    if (std::exchange(_state, State::Idle) == State::Pinching) {
        finishPinch();
        return true;
    }
    // The order matters: a swipe that has changed the light must not turn the page as well. A long
    // press skips both checks and goes straight to its zone.
    if (!isLongPress && (std::exchange(_isFrontLightSwipe, false) || turnPageBySwipe(point)))
        return true;
    return onTap(point, isLongPress);
}

// -- swipes -----------------------------------------------------------------------------------------------------------

// Where the light has a colour, that is changed on the left half of the screen.
bool PageGestures::onMove(Point point)
{
    if (_state != State::FingerDown || !(_isFrontLightSwipe || isUprightSwipe(_downPoint, point)))
        return false;
    const int mode = settingValue(Setting::kSwipeChangesLight);
    // With the light swipe switched off the move is still reported as handled, but the flag stays
    // false, so lifting the finger can yet turn the page or count as a tap.
    if (mode != LightByPlace && mode != LightByDistance)
        return true;

    // From now on each move counts, however short. The test for an upright swipe would fail below,
    // where _downPoint.y follows the finger.
    _isFrontLightSwipe = true;
    // Decided by where the finger came down, so drifting across the middle doesn't switch between
    // colour and brightness.
    const bool isColor = colorFrontLightSupported() && _downPoint.x < ScreenWidth() / 2;
    const auto getLight = isColor ? getFrontLightColor : getFrontLightBrightness;
    const auto setLight = isColor ? setFrontLightColor : setFrontLightBrightness;
    if (mode == LightByPlace) {
        setLight(int(kFullLight - lightStepsOver(point.y - kLightBandTop * ScreenHeight())));
    } else if (const double steps = lightStepsOver(point.y - _downPoint.y); std::abs(steps) >= 1) {
        // Rows grow downwards, so moving down gives positive steps and dims the light. With 6 rows
        // to a step, a move of 3 rows changes nothing and leaves _downPoint alone; 3 more make the
        // step.
        setLight(int(getLight() - steps));
        _downPoint.y = point.y; // shorter moves add up until they make a step
    }
    return true;
}

bool PageGestures::turnPageBySwipe(Point end) const
{
    const int pages = pagesSwiped(_downPoint, end, ScreenWidth());
    if (pages == 0 || settingValue(Setting::kSwipeTurnsPage) != 1)
        return false;
    // Only the sign of pages matters here: a long swipe sends one event too.
    SendEvent(main_handler, pages > 0 ? EVT_NEXTPAGE : EVT_PREVPAGE, 0, 0);
    return true;
}

// -- the pinch --------------------------------------------------------------------------------------------------------

bool PageGestures::onMultiTouch(int handle, int fingers)
{
    constexpr double kMinDistance = 5;
    if (_state == State::Idle || fingers < 2)
        return false;
    // With the setting off there are no touches to read. The message is swallowed and the state
    // stays FingerDown, so the gesture can still end as a swipe or a tap.
    const DravikTouch* touches = settingValue(Setting::kPinchZooms) != 0 ? GetTouchInfoI(handle) : nullptr;
    if (!touches || !touches[0].active || !touches[1].active)
        return true;

    const Point first{touches[0].x, touches[0].y};
    const Point second{touches[1].x, touches[1].y};
    if (first == Point() || second == Point()) // the panel doesn't know yet where that finger is
        return true;
    const double distance = std::hypot(second.x - first.x, second.y - first.y);
    // The first usable pair of points only sets the starting distance. Both distances are equal
    // then, so fingers lifted at once leave the size as it was.
    if (_state == State::FingerDown) {
        _state = State::Pinching;
        _startDistance = _latestDistance = distance;
    } else if (distance >= kMinDistance) {
        _latestDistance = distance;
        showFontSizePreview(pinchedFontSize());
    }
    return true;
}

int PageGestures::pinchedFontSize() const
{
    constexpr int kPixelsForEachSize = 40;
    constexpr int kSmallest = 16;
    constexpr int kLargest = 150;
    // The cast drops the fraction: from 200 to 330 pixels is 130 / 40, so a size of 24 becomes 27.
    // Less than 40 pixels either way changes nothing. The view keeps its old size during the
    // pinch, so the changes don't pile up.
    const int change = int((_latestDistance - _startDistance) / kPixelsForEachSize);
    return std::clamp(_window.getDocView()->fontSize() + change, kSmallest, kLargest);
}

void PageGestures::finishPinch()
{
    const int size = pinchedFontSize();
    showFontSizePreview(size);
    if (LVDocView& view = *_window.getDocView(); size != view.fontSize()) {
        view.requestFontSize(size);
        _window.saveSettings();
    }
    _window.getWindowManager()->update(true); // all of it: the screen knows nothing of the preview
}

// -- taps -------------------------------------------------------------------------------------------------------------

bool PageGestures::onTap(Point point, bool isLongPress)
{
    const PropsHandle& settings = _window.getProps();
    const int zone = getTapZone(&_window, point.x, point.y, settings);
    // A finger that has slid into another zone means neither of the two.
    if (zone != getTapZone(&_window, _downPoint.x, _downPoint.y, settings))
        return false;
    int command = kNoAction;
    int parameter = 0;
    getTapZoneAction(zone, settings, isLongPress, command, parameter);

    // Only these need to know what is under the finger; a page turn doesn't wait for that.
    const bool mayMeanLink = isLongPress || command == ACMD_GO_LINK;
    const ldomXPointerBase position =
        mayMeanLink || command == ACMD_DICTIONARY ? _window.getDocView()->positionAtPoint(point) : ldomXPointerBase();
    // Comes before the link check, so a word inside a link is looked up, not followed. Where no
    // text is found, the command is posted at the end like the others.
    if (position.isSet() && command == ACMD_DICTIONARY) {
        _window.showDictionary(point);
        return true;
    }
    if (const String32 href = position.isSet() ? position.getLinkHref() : String32(); !href.isEmpty()) {
        // A link is followed at once if the zone has no other action for this touch; otherwise the
        // reader is asked which of the two is meant.
        if (command == kNoAction || command == ACMD_GO_LINK)
            return _window.followLink(href);
        _window.setPendingLink(href);
        offerLinkOrAction(point, command, parameter);
        return true;
    }

    if (command == kNoAction)
        return false;
    _window.getWindowManager()->postCommand(command, parameter);
    return true;
}

void PageGestures::offerLinkOrAction(Point point, int command, int parameter)
{
    // Static storage starts zeroed and only two entries are filled, so the third stays empty. The
    // array also outlives this call, as the labels do in their members.
    static DravikMenuItem items[3]; // the last one ends the list
    _linkLabel = getCommandName(ACMD_GO_LINK, 0);
    _actionLabel = getCommandName(command, parameter);
    items[0] = {ITEM_ACTIVE, ACMD_GO_LINK, _linkLabel.data()};
    items[1] = {ITEM_ACTIVE, command, _actionLabel.data()};
    // OpenMenu has no place for the parameter, so it is stored before the menu can call back.
    setGestureCommandParam(parameter);
    OpenMenu(items, ACMD_GO_LINK, point.x, point.y, runGestureCommand);
}
