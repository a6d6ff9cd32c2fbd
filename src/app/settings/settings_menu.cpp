/*
 * Sets up the full-screen settings menu and words its status hint. The constructor works in a
 * fixed order: first skin, keys and properties, then the rows by buildTree, then the snapshot and
 * the layout. Commands go on to the base class, apart from one that is swallowed here.
 */
#include "app/settings/settings_menu.h"

#include <algorithm>

#include "app/device_features.h"
#include "core/log.h"
#include "core/setting_keys.h"
#include "core/translation/translator.h"
#include "dravik.h"
#include "gui/screen_flags.h"

namespace {

constexpr int kIgnoredCommand = 339;
constexpr int kAntialiasingOff = 0;
constexpr int kFullUpdateDelayMs = 150;

bool hasLargeTouchSkin()
{
    return std::any_of(largeTouchSkinNames.begin(), largeTouchSkinNames.end(),
                       [](const char* name) { return currentSkinFileName == name; });
}

} // namespace

ZRSettingsMenu::ZRSettingsMenu(ZRGUIWindowManager* wm, const PropsHandle& settings, int id,
                               LVRef<KeyAcceleratorTable> accelerators, const Rect& rect, const String32& profileLabel)
    : ZRFullScreenMenu(wm, id, translateToString32("Settings"), kDefaultPageSize, rect)
{
    // Skin, keys and properties come before buildTree: sub-menus copy their parent's keys as they
    // are added, and rows look up the properties through the root.
    setSkinName(kSettingsSkinName);
    setAccelerators(std::move(accelerators));
    attachProperties(settings, profileLabel.isEmpty() ? translateToString32("Reader defaults") : profileLabel);

    ZRLog::writeTrace("showSettingsMenu() - %d property values found", settings->entryCount());
    buildTree();
    // Follows buildTree, which may itself put in a default for the automatic update check; that
    // default is then part of the snapshot.
    snapshotProperties();
    reconfigure(SCREEN_CHANGE_SKIN);

    // Without grays the menu comes at once in black and white, and the page's ghost is wiped a moment later.
    if (hasLargeTouchSkin() && settings->valueOf(Setting::kAntialiasing) == kAntialiasingOff) {
        menuFullUpdatePending = true;
        SetWeakTimer("FullUpdate", FullUpdate, kFullUpdateDelayMs);
    }
}

// The fonts of the rows are dropped by the window manager, when the rows have gone too.
ZRSettingsMenu::~ZRSettingsMenu()
{
    menuFullUpdatePending = false;
}

bool ZRSettingsMenu::onCommand(int command, int param)
{
    return command == kIgnoredCommand || ZRFullScreenMenu::onCommand(command, param);
}

String32 ZRSettingsMenu::getStatusText()
{
    const LVRef<KeyAcceleratorTable> keys = getAccelerators();
    // The hint names the keys of both commands, so with no table, or with either command unbound,
    // the base class's text serves.
    if (!keys || !keys->findCommand(ACMD_DLG_OK, 0) || !keys->findCommand(ACMD_DLG_CLOSE, 0))
        return ZRFullScreenMenu::getStatusText();

    return hintWithKeys(N_("Press $1 to change option\n$2 to apply, $3 to cancel"),
                        {ACMD_DLG_SELECT, ACMD_DLG_OK, ACMD_DLG_CLOSE});
}
