// The reader's settings as a tree of menus. Every choice goes into the given properties at once; "Done" posts the
// menu's id, "Cancel" posts nothing, so whoever opens it hands it a working copy.
#pragma once

#include "app/menus/full_screen_menu.h"

class ZRSettingsMenu : public ZRFullScreenMenu {
public:
    // The profile label says whose settings these are; an empty one means the reader's defaults.
    ZRSettingsMenu(ZRGUIWindowManager* wm, const PropsHandle& settings, int id, LVRef<KeyAcceleratorTable> accelerators,
                   const Rect& rect, const String32& profileLabel);
    ~ZRSettingsMenu() override;

    bool onCommand(int command, int param) override;
    String32 getStatusText() override;

private:
    void buildTree(); // settings_tree.cpp
};
