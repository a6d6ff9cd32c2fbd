// The base of every list that the reader shows over the page: a menu as large as it is told, usually the screen, whose
// rows share its height equally.
#pragma once

#include "gui/menu/menu.h"

class ZRFullScreenMenu : public ZRMenu {
public:
    // The id is posted when the menu is confirmed rather than a row chosen; with 0 nothing is.
    ZRFullScreenMenu(ZRGUIWindowManager* wm, int id, const String32& label, int pageSize, const Rect& rect);

    Rect getRect() override { return _rect; }
    Point getMenuSize() override { return {_rect.width(), _rect.height()}; }

    // Of the first key that sends the command in this menu; empty when none does.
    String32 getCommandKeyName(int command, int param) const;
    // Translates a hint for the status line, and puts the keys of the commands for "$1", "$2" and so on.
    String32 hintWithKeys(const char* message, std::initializer_list<int> commands) const;
};
