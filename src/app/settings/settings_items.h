// The rows and sub-menus of the settings that do more than store a value.
#pragma once

#include "gui/menu/menu.h"

// Adds a menu to its parent, with the parent's keys and the skin of the settings.
ZRMenu& addSettingsSubMenu(std::unique_ptr<ZRMenu> menu);

// A subject of the settings; what it is about stands where other rows show their value.
class ZRSettingsGroupMenu : public ZRMenu {
public:
    ZRSettingsGroupMenu(ZRMenu& settingsMenu, int id, const String32& label, const String32& description);

    String32 getValueText() override { return _description; }
    bool onCommand(int command, int param) override;

private:
    String32 _description;
};

// The skins of the window manager. Within the settings the choice is only stored; alone, the menu loads it too.
class ZRSkinSelectMenu : public ZRMenu {
public:
    ZRSkinSelectMenu(ZRGUIWindowManager* wm, ZRMenu* parent, const PropsHandle& settings);

    bool onItemSelect(int index, int param) override;
};

// A chosen dictionary holds for the whole book, whatever languages it names; every other choice leaves them in force.
class ZRHyphenationMenu : public ZRMenu {
public:
    ZRHyphenationMenu(ZRMenu& parent, int id);

    String32 currentValue() const override;
    bool onItemSelect(int index, int param) override;
};

// Posts its command, and has what was changed before applied and saved: the command closes the settings.
class ZRClearCacheMenuItem : public ZRMenuItem {
public:
    explicit ZRClearCacheMenuItem(ZRMenu* menu);

    bool onSelect() override;
};

class ZRVersionMenuItem : public ZRMenuItem {
public:
    ZRVersionMenuItem(ZRMenu* menu, int id);

    String32 getValueText() override;
    bool onSelect() override;
};

class ZROTAUpdateMenuItem : public ZRMenuItem {
public:
    explicit ZROTAUpdateMenuItem(ZRMenu* menu);

    bool onSelect() override;
};
