/*
 * Shows the tap zones as a grid labelled with their actions and lets the user pick another action
 * for the zone they touch. The menu row opens the grid window; a touch there works out the zone,
 * points the menu of actions at that zone's key and activates it. Grid and menu share one settings
 * handle, and the grid looks the action names up in it whenever it draws. The menu is made on the
 * first touch and reused for later ones.
 */
#include "app/settings/tap_zone_settings.h"

#include <string_view>

#include "app/device_features.h"
#include "app/tap_actions.h"
#include "gui/tap_zones.h"

namespace {

bool deviceOffers(const TapAction& action)
{
    const std::string_view name = action.name;
    if (name == "QV_FRONT_LIGHT")
        return deviceHasFrontLightApp();
    return name != "QV_TASK_MANAGER" || deviceSupportsMultitasking();
}

} // namespace

ZRTapZoneSettingsMenuItem::ZRTapZoneSettingsMenuItem(ZRMenu& parent, const PropsHandle& settings, const String32& label,
                                                     const Char8* keyPrefix)
    : ZRMenu(parent.getWindowManager(), &parent, kTapZonesMenuId, label, {.props = settings}), _keyPrefix(keyPrefix)
{
}

bool ZRTapZoneSettingsMenuItem::onSelect()
{
    _wm->activateWindow(new ZRTapZoneSettings(*_menu, _id, _label, _props, _keyPrefix, getRect()));
    return true;
}

// A sub-menu of the grid, so that it only hides when it closes, but none of its rows.
class ZRTapZoneSettings::ZRActionsMenu : public ZRFullScreenMenu {
public:
    explicit ZRActionsMenu(ZRTapZoneSettings& grid)
        : ZRFullScreenMenu(grid.getWindowManager(), 0, grid.getLabel(), kDefaultPageSize, grid.getRect()), _grid(grid)
    {
        _menu = &grid;
        _props = grid._settings;
        // `row` is the index in the whole table, not a count of the rows shown, because
        // tapActionLabel looks the label up by it. An action the device lacks leaves a gap in the
        // ids.
        for (int row = 0; row < int(actionNameTable.size()); ++row) {
            if (const TapAction& action = actionNameTable[size_t(row)]; deviceOffers(action)) {
                addItem(std::make_unique<ZRMenuItem>(this, row, tapActionLabel(row), ImageSourceRef(), FontRef(),
                                                     String32(action.name)));
            }
        }
        setAccelerators(grid.getAccelerators());
        setSkinName(kSettingsSkinName);
        reconfigure(SCREEN_CHANGE_SKIN);
    }

    // Without the reset the grid would go on to activate or close a menu that is gone.
    void closing() override { _grid._actionsMenu = nullptr; }

private:
    ZRTapZoneSettings& _grid;
};

ZRTapZoneSettings::ZRTapZoneSettings(ZRGUIWindowBase& opener, int id, const String32& title, PropsHandle settings,
                                     const Char8* keyPrefix, const Rect& rect)
    : ZRFullScreenMenu(opener.getWindowManager(), id, title, 1, rect), _keyPrefix(keyPrefix),
      _settings(std::move(settings))
{
    setSkinName(U"#tapSettings");
    setAccelerators(opener.getAccelerators());
}

void ZRTapZoneSettings::closing()
{
    // The menu holds a reference to the grid, so it must not outlive it, even while hidden.
    if (_actionsMenu)
        _wm->closeWindow(_actionsMenu);
}

String8 ZRTapZoneSettings::zoneKey(int zone) const
{
    return _keyPrefix + String8::fromInt(zone);
}

String32 ZRTapZoneSettings::zoneActionLabel(int zone) const
{
    // A zone without an entry reads as "NONE". deviceOffers is not asked here, so a stored action
    // that the menu leaves out is still looked up.
    return tapActionLabel(findTapZoneActionIndex(_settings->textOr(zoneKey(zone).data(), "NONE")));
}

// There are no rows to choose from.
bool ZRTapZoneSettings::onCommand(int command, int param)
{
    return command == ACMD_DLG_SELECT || ZRFullScreenMenu::onCommand(command, param);
}

bool ZRTapZoneSettings::onClientTouch(Point point, int action)
{
    if (action != ZRTOUCH_UP && action != ZRTOUCH_DOWN_LONG)
        return false;

    if (!_actionsMenu)
        _actionsMenu = new ZRActionsMenu(*this);
    // Set at each touch, as one menu serves all zones: with the prefix "tap." zone 5 gives
    // "tap.5".
    _actionsMenu->setPropName(zoneKey(getTapZone(this, point.x, point.y, _settings)));
    _wm->activateWindow(_actionsMenu);
    return true;
}

void ZRTapZoneSettings::drawClient()
{
    Rect client;
    if (!getClientRect(client))
        return;

    if (const ZRRectSkinRef skin = getSkin() ? getSkin()->getItemSkin() : nullptr)
        drawGrid(*skin, client);
    else
        canvas().fillRectangle(client, kWhiteColor);
    if (!_controlsCreated)
        addControl(std::make_unique<ZRClientControl>(this, client));
}

void ZRTapZoneSettings::drawGrid(ZRRectSkin& skin, const Rect& client)
{
    // Neighbouring edges may coincide. With x = {0, 0, 600, 600} in a client from 0 to 600 the
    // side columns are empty, and neither inner edge gets a line: the first has no width to its
    // left, the second is the client's own edge.
    const auto [x, y] = getTapZoneGrid(client, *_settings);
    skin.draw(canvas(), client);

    for (size_t i = 1; i < kTapZonesPerRow; ++i) {
        if (x[i - 1] < x[i] && x[i] < client.right)
            canvas().fillRectangle({x[i], client.top, x[i] + 1, client.bottom}, skin.getTextColor());
        if (y[i - 1] < y[i] && y[i] < client.bottom)
            canvas().fillRectangle({client.left, y[i], client.right, y[i] + 1}, skin.getTextColor());
    }

    for (size_t row = 0; row < kTapZonesPerRow; ++row) {
        for (size_t column = 0; column < kTapZonesPerRow; ++column) {
            // Zones count from 1, row by row: row 1, column 1 gives 1 * 3 + 1 + 1 = 5. This must
            // agree with getTapZone, or a touch would change another zone than the one labelled.
            if (const Rect cell{x[column], y[row], x[column + 1], y[row + 1]}; !cell.isEmpty())
                skin.drawText(canvas(), cell, zoneActionLabel(int(row * kTapZonesPerRow + column) + 1));
        }
    }
}
