/*
 * Turns the action names that the settings hold for each tap zone into a command with its
 * parameter. The names resolve through one constant table, and a row's index in it is what the
 * settings menu works with. A lookup builds the zone's key, reads the name, finds its row and
 * hands out the row's two numbers; a name without a row ends at row 0, which does nothing. The
 * defaults go through the same keys, and should be laid down before the first lookup if an
 * untouched zone is to act.
 */
#include "app/tap_actions.h"

#include "app/command_names.h"
#include "app/commands.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"

namespace {

// "NONE" must stay first, because the index 0 also serves as the answer for an unknown name.
constexpr TapAction kActions[] = {
    {"NONE", 0, 0},
    {"EXIT", ACMD_CLOSE_BOOK, 0},
    {"PAGE_DOWN", DCMD_STEP_PAGES_FORWARD, 1},
    {"PAGE_DOWN_10", DCMD_STEP_PAGES_FORWARD, 10},
    {"PAGE_UP", DCMD_STEP_PAGES_BACK, 1},
    {"PAGE_UP_10", DCMD_STEP_PAGES_BACK, 10},
    {"ZOOM_IN", DCMD_FONT_STEP_UP, 0},
    {"ZOOM_OUT", DCMD_FONT_STEP_DOWN, 0},
    {"BOOKMARKS", ACMD_BOOKMARK_LIST, 0},
    {"MAIN_MENU", ACMD_MAIN_MENU, 0},
    {"ABOUT", ACMD_ABOUT, 0},
    {"SEARCH", ACMD_SEARCH_DIALOG, 0},
    {"DICT", ACMD_DICTIONARY, 0},
    {"SETTINGS", ACMD_SETTINGS_MENU, 0},
    {"GO_PAGE", ACMD_GO_PAGE_DIALOG, 0},
    {"GO_LINK", ACMD_GO_LINK, 0},
    {"GO_FIRST", DCMD_TO_START, 0},
    {"GO_LAST", DCMD_TO_FINISH, 0},
    {"CITES", ACMD_CITE_DIALOG, 0},
    {"FONT_SIZE", ACMD_FONT_SIZE_SETTINGS, 0},
    {"QUICK_MENU", QV_CMD_QUICK_MENU, 0},
    {"QV_MAIN_MENU", QV_CMD_MAIN_MENU, 0},
    {"QV_CONTENTS", QV_CMD_CONTENTS, 0},
    {"QV_FRONT_LIGHT", QV_CMD_FRONT_LIGHT, 0},
    {"QV_FULL_UPDATE", QV_CMD_FULL_UPDATE, 0},
    {"QV_INVERT_DISPLAY", QV_CMD_INVERT_DISPLAY, 0},
    {"QV_STATUS_LINE", QV_CMD_STATUS_LINE, 0},
    {"QV_SET_BOOKMARK", QV_CMD_SET_BOOKMARK, 0},
    {"QV_UNSET_BOOKMARK", QV_CMD_UNSET_BOOKMARK, 0},
    {"QV_ENTER_STANDBY", QV_CMD_ENTER_STANDBY, 0},
    {"QV_TASK_MANAGER", QV_CMD_TASK_MANAGER, 0},
    {"QV_SYSTEM_PANEL", QV_CMD_SYSTEM_PANEL, 0},
    {"QV_LOCK_DEVICE", QV_CMD_LOCK_DEVICE, 0},
    {"QV_OTA_UPDATE", QV_CMD_OTA_UPDATE, 0},
    {"QV_OPEN_SYSTEM_PANEL", QV_CMD_OPEN_SYSTEM_PANEL, 0},
    {"QV_FRONT_LIGHT_TOGGLE", QV_CMD_FRONT_LIGHT_TOGGLE, 0},
};

// Both names must match a row of kActions letter for letter, or the zone falls back to "NONE".
struct ZoneDefault {
    int zone;
    const Char8* tap;
    const Char8* longTap;
};

constexpr ZoneDefault kZoneDefaults[] = {
    {1, "GO_LINK", "NONE"},
    {2, "DICT", "NONE"},
    {3, "NONE", "NONE"},
    {4, "PAGE_UP", "PAGE_UP_10"},
    {5, "QUICK_MENU", "MAIN_MENU"},
    {6, "PAGE_DOWN", "PAGE_DOWN_10"},
    {7, "CITES", "NONE"},
    {8, "BOOKMARKS", "NONE"},
    {9, "NONE", "NONE"},
};

// The long-tap prefix and zone 4 give "app.tapzone.action.tap.long.4".
String8 zoneKey(const Char8* prefix, int zone)
{
    return String8(prefix) + String8::fromInt(zone);
}

} // namespace

// A view of kActions itself, so the indexes of findTapZoneActionIndex fit it.
constinit const std::span<const TapAction> actionNameTable = kActions;

int findTapZoneActionIndex(const String32& name)
{
    const TapAction* action = std::ranges::find_if(kActions, [&](const TapAction& row) { return name == row.name; });
    return action == std::end(kActions) ? 0 : int(action - kActions);
}

String32 tapActionLabel(int index)
{
    // Row 0 has no command that could be named, so its label is given here.
    if (index == 0)
        return translateToString32("(No action)");
    const TapAction& action = actionNameTable[size_t(index)];
    return utf8String8ToString32(getCommandName(action.command, action.parameter));
}

// With the defaults in force, a long tap in zone 6 reads "PAGE_DOWN_10" and gives
// DCMD_STEP_PAGES_FORWARD with 10.
void getTapZoneAction(int zone, const PropsHandle& settings, bool isLong, int& command, int& parameter)
{
    const String8 key = zoneKey(isLong ? kLongTapActionPrefix : kTapActionPrefix, zone);
    const TapAction& action = kActions[findTapZoneActionIndex(settings->textOr(key.data(), "NONE"))];
    command = action.command;
    parameter = action.parameter;
}

void setDefaultTapZoneActions(const PropsHandle& settings)
{
    // Zones without an action are stored as "NONE" too, and names already stored stay.
    for (const auto& [zone, tap, longTap] : kZoneDefaults) {
        settings->putTextIfAbsent8(zoneKey(kTapActionPrefix, zone).data(), tap);
        settings->putTextIfAbsent8(zoneKey(kLongTapActionPrefix, zone).data(), longTap);
    }
}
