// The commands that all menus and dialogs share, and the actions of a touch. Key-map files hold the commands as
// numbers, so these never change.
#pragma once

enum DialogCommand {
    ACMD_DLG_CLOSE = 500,
    ACMD_DLG_OK = 501,
    ACMD_DLG_SCROLL_FORWARD = 502, // by as many pages as the parameter says; 0 means one
    ACMD_DLG_SCROLL_BACK = 503,

    ACMD_DLG_DIGIT_0 = 504,
    ACMD_DLG_DIGIT_1,
    ACMD_DLG_DIGIT_2,
    ACMD_DLG_DIGIT_3,
    ACMD_DLG_DIGIT_4,
    ACMD_DLG_DIGIT_5,
    ACMD_DLG_DIGIT_6,
    ACMD_DLG_DIGIT_7,
    ACMD_DLG_DIGIT_8,
    ACMD_DLG_DIGIT_9,

    ACMD_DLG_LONG_DIGIT_0 = 514,
    ACMD_DLG_LONG_DIGIT_1,
    ACMD_DLG_LONG_DIGIT_2,
    ACMD_DLG_LONG_DIGIT_3,
    ACMD_DLG_LONG_DIGIT_4,
    ACMD_DLG_LONG_DIGIT_5,
    ACMD_DLG_LONG_DIGIT_6,
    ACMD_DLG_LONG_DIGIT_7,
    ACMD_DLG_LONG_DIGIT_8,
    ACMD_DLG_LONG_DIGIT_9,

    ACMD_DLG_FORWARD_10 = 524,
    ACMD_DLG_BACK_10 = 525,
    ACMD_DLG_CLEAR = 526, // the whole entry
    ACMD_DLG_SELECT_NEXT = 527,
    ACMD_DLG_SELECT_PREV = 528,
    ACMD_DLG_PAGE_DOWN = 529, // the selection moves with the page
    ACMD_DLG_PAGE_UP = 530,
    ACMD_DLG_SELECT = 531,       // also a tap on a row
    ACMD_DLG_CONTEXT_MENU = 532, // also a long press on a row
    ACMD_IGNORE = 550,           // a key bound to it is left to the windows below

    ACMD_TOOLBAR_BUTTON = 20000, // the parameter is a NavigationButton or the number of a tool button
    ACMD_TOOLBAR_BUTTON_LONG = 20001,
    ACMD_LINK_SELECT_LAST = 20002,
    GCMD_STEP_CHOICE = 20005, // the parameter is row * 2 + button: 0 the first choice, 1 the second
    GCMD_STEP_VALUE = 20006,  // the same: 0 minus, 1 plus
};

enum NavigationButton {
    NAV_BACK = -1,
    NAV_NEXT_PAGE = -2,
    NAV_PREV_PAGE = -3,
    NAV_DONE = -4,
};

enum TouchAction {
    ZRTOUCH_DOWN = 1,
    ZRTOUCH_DOWN_LONG = 2,
    ZRTOUCH_MOVE = 4,
    ZRTOUCH_UP = 6,
};

// The flags of a key.
enum KeyPress {
    KEY_FLAG_SHORT_PRESS = 0,
    KEY_FLAG_LONG_PRESS = 1,
};
