// Every action of the reader travels as a command: one of these ids and a parameter, offered to the windows from the
// top. Key maps and skins store the numbers. The ids of the view and those of menus and dialogs come with this header.
#pragma once

#include "gui/dialog_commands.h"
#include "view/doc_view_commands.h"

enum AppCommand : int {
    ACMD_CLOSE_BOOK = 201,
    ACMD_MAIN_MENU = 202,
    ACMD_GO_PAGE_DIALOG = 203,
    ACMD_GO_PAGE = 204, // parameter: the page, counted from 1
    ACMD_SETTINGS_MENU = 205,
    ACMD_SAVE_SETTINGS = 206,
    ACMD_FONT_SIZE_SETTINGS = 207,
    ACMD_ORIENTATION_SETTINGS = 208,
    ACMD_GO_LINK = 209,
    ACMD_LINKS_HISTORY_FORWARD = 211,
    ACMD_LINKS_HISTORY_BACK = 212,
    ACMD_DICTIONARY = 213,
    ACMD_BOOKMARK_LIST = 214,
    ACMD_RECENT_BOOKS = 215,
    ACMD_OPEN_RECENT_BOOK = 216, // parameter: the book's index in the history
    ACMD_ABOUT = 217,
    ACMD_CITE_DIALOG = 218,
    ACMD_SEARCH_DIALOG = 219,
    ACMD_SEARCH_TEXT = 220, // parameter: 0 when the keyboard was cancelled
    ACMD_DICTIONARY_KEYBOARD = 221,
    ACMD_DICTIONARY_WORD = 222, // parameter: 0 when the keyboard was cancelled
    ACMD_NEXT_KEYBOARD_LAYOUT = 223,
    ACMD_PREV_KEYBOARD_LAYOUT = 224,
    ACMD_SHOW_MANUAL = 225,
    ACMD_SHOW_KEY_MAPPING = 226,
    ACMD_SWITCH_TO_RECENT_BOOK = 227,
    ACMD_BOOKMARK_MODE = 228,
    ACMD_BOOKMARK_MODE_ALT = 229,
    ACMD_GO_BOOKMARK = 230,
    ACMD_GO_PERCENT_DIALOG = 231,
    ACMD_GO_PERCENT = 232,
    ACMD_CITATIONS_LIST = 233,
    ACMD_LINKS_TOGGLE = 234,

    // The ids of menus, which they post when they close with a choice.
    ACMD_TOUCH_TOC = 235,
    ACMD_FONT_SIZE_MENU = 303,
    ACMD_ORIENTATION_MENU = 308,
    ACMD_SKIN_MENU = 360,

    ACMD_PAGE_BASE = 90000, // plus a page, counted from 1: for menu rows, which carry no parameter
};

// The parameter of ACMD_ORIENTATION_MENU when the orientation has changed along with other settings.
constexpr int kOrientationFromSettings = 1525;

// Carried out by the device's own windows.
enum DeviceCommand : int {
    QV_CMD_QUICK_MENU = 6201,
    QV_CMD_QUICK_MENU_ACTION = 6202,
    QV_CMD_ROTATE = 6203,
    QV_CMD_SET_ORIENTATION = 6204,
    QV_CMD_CONTENTS = 6205,
    QV_CMD_FRONT_LIGHT = 6206,
    QV_CMD_FULL_UPDATE = 6207,
    QV_CMD_INVERT_DISPLAY = 6208,
    QV_CMD_STATUS_LINE = 6209,
    QV_CMD_LEFT = 6210,
    QV_CMD_RIGHT = 6211,
    QV_CMD_UP = 6212,
    QV_CMD_DOWN = 6213,
    QV_CMD_DICTIONARY_MENU = 6214,
    QV_CMD_DICTIONARY_DONE = 6215,
    QV_CMD_MUSIC_PLAYER = 6216, // parameter: 1 opens the player, 0 pauses it or plays on
    QV_CMD_VOLUME = 6217,
    QV_CMD_DELETE_ITEM = 6218,
    QV_CMD_MAIN_MENU = 6219,
    QV_CMD_FULL_REDRAW = 6220,
    QV_CMD_FLIP_BACK = 6221,
    QV_CMD_FLIP_FORWARD = 6222,
    QV_CMD_FLIP_DONE = 6223,
    QV_CMD_CLEAR_CACHE = 6224,
    QV_CMD_SET_BOOKMARK = 6225,
    QV_CMD_UNSET_BOOKMARK = 6226,
    QV_CMD_ENTER_STANDBY = 6227,
    QV_CMD_TASK_MANAGER = 6228,
    QV_CMD_SYSTEM_PANEL = 6229,
    QV_CMD_LOCK_DEVICE = 6230,
    QV_CMD_OTA_UPDATE = 6231,
    QV_CMD_OTA_UPDATE_DEV = 6232,
    QV_CMD_OPEN_SYSTEM_PANEL = 6233,
    QV_CMD_FRONT_LIGHT_TOGGLE = 6234,
    QV_CMD_MENU = 6235,
};
