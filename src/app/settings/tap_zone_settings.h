// Giving the nine tap zones their actions: a window that shows the grid, and for a touched zone a menu of all actions.
#pragma once

#include "app/menus/full_screen_menu.h"

constexpr int kTapZonesMenuId = 356;

// The row that opens the grid. The key of a zone's action is the prefix and the zone's number.
class ZRTapZoneSettingsMenuItem : public ZRMenu {
public:
    ZRTapZoneSettingsMenuItem(ZRMenu& parent, const PropsHandle& settings, const String32& label,
                              const Char8* keyPrefix);

    bool onSelect() override;

private:
    const Char8* _keyPrefix;
};

class ZRTapZoneSettings : public ZRFullScreenMenu {
public:
    // It takes the keys of the window that opens it.
    ZRTapZoneSettings(ZRGUIWindowBase& opener, int id, const String32& title, PropsHandle settings,
                      const Char8* keyPrefix, const Rect& rect);

    String32 zoneActionLabel(int zone) const;

    bool onCommand(int command, int param) override;
    bool onClientTouch(Point point, int action) override;
    void closing() override;

protected:
    void drawClient() override;

private:
    class ZRActionsMenu;

    String8 zoneKey(int zone) const;
    void drawGrid(ZRRectSkin& skin, const Rect& client);

    const String8 _keyPrefix;
    const PropsHandle _settings;
    ZRMenu* _actionsMenu = nullptr; // made for the first touch; the manager's, and hidden between its uses
};
