#include "device/key_actions.h"

#include <algorithm>
#include <string_view>

#include <dravik.h>

#include "app/commands.h"
#include "core/log.h"
#include "gui/key_accelerators.h"

namespace {

// Where a name stands twice, the later row is the one that it means.
constexpr KeyAction kKeyActions[] = {
    {"@KA_none", KeyAction::kNoCommand, 0},
    {"@KA_menu", QV_CMD_QUICK_MENU, 0},
    {"@KA_prev", DCMD_STEP_PAGES_BACK, 0},
    {"@KA_next", DCMD_STEP_PAGES_FORWARD, 0},
    {"@KA_pr10", QV_CMD_FLIP_BACK, 10},
    {"@KA_nx10", QV_CMD_FLIP_FORWARD, 10},
    {"@KA_goto", ACMD_GO_PAGE_DIALOG, 0},
    {"@KA_frst", DCMD_TO_START, 0},
    {"@KA_last", DCMD_TO_FINISH, 0},
    {"@KA_prse", DCMD_CHAPTER_STEP, -1},
    {"@KA_nxse", DCMD_CHAPTER_STEP, 1},
    {"@KA_obmk", ACMD_GO_BOOKMARK, 0},
    {"@KA_nbmk", ACMD_BOOKMARK_LIST, 0},
    {"@KA_nnot", ACMD_CITE_DIALOG, 0},
    {"@KA_savp", ACMD_IGNORE, 0},
    {"@KA_onot", ACMD_CITATIONS_LIST, 0},
    {"@KA_olnk", ACMD_GO_LINK, 0},
    {"@KA_blnk", DCMD_HISTORY_BACK, 0},
    {"@KA_cnts", QV_CMD_CONTENTS, 0},
    {"@KA_lght", QV_CMD_FRONT_LIGHT, 0},
    {"@KA_clca", QV_CMD_CLEAR_CACHE, 0},
    {"@KA_sbmk", QV_CMD_SET_BOOKMARK, 0},
    {"@KA_sbmk", QV_CMD_UNSET_BOOKMARK, 0},
    {"@KA_stby", QV_CMD_ENTER_STANDBY, 0},
    {"@KA_tmgr", QV_CMD_TASK_MANAGER, 0},
    {"@KA_lock", QV_CMD_LOCK_DEVICE, 0},
    {"@KA_otau", QV_CMD_OTA_UPDATE, 0},
    {"@KA_otad", QV_CMD_OTA_UPDATE_DEV, 0},
    {"@KA_sysp", QV_CMD_SYSTEM_PANEL, 0},
    {"@KA_ossp", QV_CMD_OPEN_SYSTEM_PANEL, 0},
    {"@KA_tmgr", QV_CMD_FRONT_LIGHT_TOGGLE, 0},
    {"@KA_stln", QV_CMD_STATUS_LINE, 0},
    {"@KA_fuup", QV_CMD_FULL_UPDATE, 0},
    {"@KA_invd", QV_CMD_INVERT_DISPLAY, 0},
    {"@KA_srch", ACMD_SEARCH_DIALOG, 0},
    {"@KA_dict", ACMD_DICTIONARY, 0},
    {"@KA_zmin", DCMD_FONT_STEP_UP, 0},
    {"@KA_zout", DCMD_FONT_STEP_DOWN, 0},
    {"@KA_hidp", ACMD_IGNORE, 0},
    {"@KA_rtte", QV_CMD_ROTATE, 0},
    {"@KA_mmnu", QV_CMD_MAIN_MENU, 0},
    {"@KA_exit", ACMD_CLOSE_BOOK, 0},
    {"@KA_mp3o", QV_CMD_MUSIC_PLAYER, 1},
    {"@KA_mp3p", QV_CMD_MUSIC_PLAYER, 0},
    {"@KA_volp", QV_CMD_VOLUME, 3},
    {"@KA_volm", QV_CMD_VOLUME, -3},
    {"@KA_conf", ACMD_SETTINGS_MENU, 0},
    {"@KA_abou", ACMD_ABOUT, 0},
};

constexpr const KeyAction& kNoAction = kKeyActions[0];

void bindKey(KeyAcceleratorTable& table, int key, KeyPress press, const char* actionName)
{
    if (!actionName)
        return;
    const KeyAction& action = keyActionNamed(actionName);
    ZRLog::writeTrace("%s[%d] = %s, cmd = %d, param=%d", press == KEY_FLAG_LONG_PRESS ? "keypresslong" : "keypress",
                      key, actionName, action.command, action.param);
    if (action.doesSomething())
        table.add(key, press, action.command, action.param);
}

} // namespace

const KeyAction& keyActionNamed(const char* name)
{
    const std::string_view wanted = name ? name : "";
    const auto row = std::find_if(std::rbegin(kKeyActions), std::rend(kKeyActions),
                                  [&](const KeyAction& action) { return action.name == wanted; });
    const KeyAction& action = row != std::rend(kKeyActions) ? *row : kNoAction;
    ZRLog::writeTrace("getQuorvelCommand(%s), index = %d, commandId = %d, commandParam=%d", wanted.data(),
                      int(&action - kKeyActions), action.command, action.param);
    return action;
}

const KeyAction& keyActionOf(int command, int param)
{
    const auto row = std::ranges::find_if(
        kKeyActions, [&](const KeyAction& action) { return action.command == command && action.param == param; });
    return row != std::end(kKeyActions) ? *row : kNoAction;
}

void applyDeviceKeyMapping(KeyAcceleratorTable& table)
{
    const char* shortActions[DK_MAPPED_KEY_COUNT] = {};
    const char* longActions[DK_MAPPED_KEY_COUNT] = {};
    GetKeyMapping(shortActions, longActions);
    for (int key = 0; key < DK_MAPPED_KEY_COUNT; ++key) {
        bindKey(table, key, KEY_FLAG_SHORT_PRESS, shortActions[key]);
        bindKey(table, key, KEY_FLAG_LONG_PRESS, longActions[key]);
    }
}
