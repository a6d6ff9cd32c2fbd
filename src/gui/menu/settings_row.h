// The rows of a settings screen: a large label over the current value, a check box before a choice, a chevron behind
// a sub-menu, or two buttons that change a sub-menu's value without opening it.
#pragma once

#include "gui/skin/button_skin.h"

class ZRGUIWindowBase;
class ZRMenu;
class ZRMenuItem;

// The menu is the one that holds the row; it gets the controls of the buttons.
void drawTouchSettingsItem(ZRMenu& menu, ZRMenuItem& item, LVDrawBuf& buffer, const Rect& rect, bool selected);

struct SettingsButton {
    Rect box;
    Rect touchArea; // a finger is broader than the box
    int command;
    int param;
    bool enabled;
};

// Also makes its control, while the window has none yet.
void drawSettingsButton(ZRGUIWindowBase& window, LVDrawBuf& buffer, const LVRef<ZRButtonSkin>& skin,
                        const SettingsButton& button);
