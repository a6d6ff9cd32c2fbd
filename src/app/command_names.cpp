/*
 * Finds the text for a command in two constant tables, one keyed by the id alone and one by the id
 * together with its parameter. A lookup with a parameter tries the pairs first and falls back to
 * the name of the id, to which it adds the number. The tables hold untranslated messages or the
 * device's "@" keys; the translation happens at each lookup, so the result follows the language in
 * use at that moment.
 */
#include "app/command_names.h"

#include "app/commands.h"
#include "app/device_features.h"
#include "core/translation/translator.h"

namespace {

struct CommandName {
    int command;
    const char* name;
};

// Searched from the top, and the first row with the id wins. Names needn't be unique: "Back by
// page" and "Go to link" each stand for two commands, so an id can't be found again from its name.
// A name that begins with "@" is a key for the device's own texts, so an ordinary message must not
// begin with that character.
constexpr CommandName kCommandNames[] = {
    {DCMD_TO_START, N_("To first page")},
    {DCMD_STEP_LINE_BACK, N_("Back by page")},
    {DCMD_STEP_PAGES_BACK, N_("Back by page")},
    {DCMD_STEP_PAGES_FORWARD, N_("Forward by page")},
    {DCMD_STEP_LINE_FORWARD, N_("Forward by page")},
    {DCMD_HISTORY_FORWARD, N_("Forward in move history")},
    {DCMD_HISTORY_BACK, N_("Back in move history")},
    {DCMD_LINK_SELECT_NEXT, N_("Next link")},
    {DCMD_LINK_SELECT_PREV, N_("Previous link")},
    {DCMD_LINK_FOLLOW, N_("Go to link")},
    {DCMD_TO_FINISH, N_("To last page")},
    {DCMD_TO_Y, N_("Go to position")},
    {DCMD_TO_PAGE_INDEX, N_("Go to page")},
    {DCMD_FONT_STEP_UP, N_("Zoom in")},
    {DCMD_FONT_STEP_DOWN, N_("Zoom out")},
    {DCMD_TEXT_FORMAT_TOGGLE, N_("Toggle text format")},
    {DCMD_SHORTCUT_MARK_SAVE, N_("Save bookmark by number")},
    {DCMD_SHORTCUT_MARK_GO, N_("Go to bookmark by number")},
    {DCMD_CHAPTER_STEP, N_("Move by chapter")},
    {DCMD_LINK_SELECT_FIRST, N_("First link")},
    {DCMD_ROTATE_BY, N_("Rotate by")},
    {DCMD_ROTATE_SET, N_("Set rotate angle")},
    {DCMD_SAVE_HISTORY, N_("Save history and bookmarks")},
    {DCMD_SAVE_TO_CACHE, N_("Save document to cache")},
    {DCMD_BOLD_TOGGLE, N_("Toggle bold text")},
    {ACMD_CLOSE_BOOK, N_("Close book")},
    {ACMD_MAIN_MENU, N_("Main menu")},
    {ACMD_GO_PAGE_DIALOG, N_("Go to page dialog")},
    {ACMD_SETTINGS_MENU, N_("Settings menu")},
    {ACMD_FONT_SIZE_SETTINGS, N_("Font size settings")},
    {ACMD_ORIENTATION_SETTINGS, N_("Page orientation settings")},
    {ACMD_GO_LINK, N_("Go to link")},
    {ACMD_DICTIONARY, "@Dictionary"},
    {ACMD_BOOKMARK_LIST, N_("Bookmark list")},
    {ACMD_RECENT_BOOKS, N_("Recent books list")},
    {ACMD_OPEN_RECENT_BOOK, N_("Open recent book by number")},
    {ACMD_ABOUT, N_("About")},
    {ACMD_CITE_DIALOG, N_("Cite selection dialog")},
    {ACMD_SEARCH_DIALOG, N_("Search dialog")},
    {ACMD_DICTIONARY_KEYBOARD, N_("Find in Dictionary (virtual keyboard)")},
    {ACMD_NEXT_KEYBOARD_LAYOUT, N_("Next keyboard layout")},
    {ACMD_PREV_KEYBOARD_LAYOUT, N_("Previous keyboard layout")},
    {ACMD_SHOW_MANUAL, N_("Show manual")},
    {ACMD_SHOW_KEY_MAPPING, N_("Show key mapping")},
    {ACMD_SWITCH_TO_RECENT_BOOK, N_("Switch to recent book")},
    {ACMD_GO_BOOKMARK, N_("Go to bookmark...")},
    {ACMD_GO_PERCENT_DIALOG, N_("Go to percent...")},
    {ACMD_CITATIONS_LIST, N_("Citations list")},
    {ACMD_DLG_CLOSE, N_("Close dialog")},
    {ACMD_DLG_SCROLL_FORWARD, N_("Scroll forward")},
    {ACMD_DLG_SCROLL_BACK, N_("Scroll back")},
    {QV_CMD_QUICK_MENU, "@KA_menu"},
    {QV_CMD_ROTATE, "@KA_rtte"},
    {QV_CMD_CONTENTS, "@Contents"},
    {QV_CMD_FRONT_LIGHT, N_("Front light")},
    {QV_CMD_FULL_UPDATE, N_("Full screen update")},
    {QV_CMD_INVERT_DISPLAY, N_("Invert display")},
    {QV_CMD_STATUS_LINE, N_("Toggle status bar")},
    {QV_CMD_MAIN_MENU, N_("Quorvel Main menu")},
    {QV_CMD_CLEAR_CACHE, N_("Clear cache")},
    {QV_CMD_SET_BOOKMARK, N_("Set bookmark")},
    {QV_CMD_UNSET_BOOKMARK, N_("Delete bookmark")},
    {QV_CMD_ENTER_STANDBY, N_("Enter standby mode")},
    {QV_CMD_TASK_MANAGER, N_("Tasks list")},
    {QV_CMD_SYSTEM_PANEL, N_("Toggle system panel")},
    {QV_CMD_LOCK_DEVICE, N_("Lock device")},
    {QV_CMD_OTA_UPDATE, N_("OTA Update")},
    {QV_CMD_OTA_UPDATE_DEV, N_("OTA Update Dev")},
    {QV_CMD_OPEN_SYSTEM_PANEL, N_("Open system panel")},
    {QV_CMD_FRONT_LIGHT_TOGGLE, N_("Toggle front light")},
};

struct PairName {
    int command;
    int parameter;
    const char* name;
};

// A row counts only when both numbers match. Some commands, such as QV_CMD_FLIP_BACK and
// QV_CMD_VOLUME, are named here and not in the table above, so with another parameter they come
// out as "Unknown command" and the number in brackets.
constexpr PairName kPairNames[] = {
    {DCMD_STEP_PAGES_BACK, 0, N_("Previous Page")},
    {DCMD_STEP_PAGES_FORWARD, 0, N_("Next Page")},
    {DCMD_STEP_PAGES_BACK, 10, N_("Back by 10 Pages")},
    {DCMD_STEP_PAGES_FORWARD, 10, N_("Forward by 10 Pages")},
    {QV_CMD_FLIP_BACK, 10, N_("Back by 10 Pages")},
    {QV_CMD_FLIP_FORWARD, 10, N_("Forward by 10 Pages")},
    {DCMD_CHAPTER_STEP, 1, N_("Next Chapter")},
    {DCMD_CHAPTER_STEP, -1, N_("Previous Chapter")},
    {DCMD_SHORTCUT_MARK_SAVE, 0, N_("Add Bookmark")},
    {DCMD_ROTATE_BY, 1, N_("Rotate Clockwise")},
    {DCMD_ROTATE_BY, -1, N_("Rotate Anti-Clockwise")},
    {DCMD_ROTATE_SET, 0, N_("Portrait View")},
    {DCMD_ROTATE_SET, 1, N_("Landscape View")},
    {QV_CMD_MUSIC_PLAYER, 1, "@KA_mp3o"},
    {QV_CMD_MUSIC_PLAYER, 0, "@KA_mp3p"},
    {QV_CMD_VOLUME, 3, "@KA_volp"},
};

} // namespace

String8 getCommandNameById(int command)
{
    // These two are answered ahead of the table and without the translator; a row for them in
    // kCommandNames would have no effect.
    if (command == ACMD_DLG_OK || command == ACMD_DLG_SELECT)
        return "Ok"; // in every language
    for (const CommandName& row : kCommandNames) {
        if (row.command == command)
            return translateAnyText(row.name);
    }
    return translateUiText("Unknown command");
}

String8 getCommandName(int command, int parameter)
{
    // The pairs must come first, as they also cover parameter 0: DCMD_STEP_PAGES_FORWARD with 0 is
    // "Next Page" here, but "Forward by page" from getCommandNameById.
    for (const PairName& row : kPairNames) {
        if (row.command == command && row.parameter == parameter)
            return translateAnyText(row.name);
    }
    const String8 name = getCommandNameById(command);
    // DCMD_CHAPTER_STEP with 1 has been found among the pairs as "Next Chapter"; with 2 it gets
    // here and becomes "Move by chapter (2)". The number is added after the translation, so the
    // catalogue needs no entry for it.
    return parameter == 0 ? name : name + " (" + String8::fromInt(parameter) + ")";
}
