/*
 * Ties the window manager to the device: its screen, orientation, battery and translated texts.
 * Keys are looked up in the windows' accelerator tables from the top down. A key pressed while a
 * dictionary look-up waits may first end that wait, and then takes the usual way through the base
 * class. The manager registers itself in shellState for as long as it lives.
 */
#include "device/device_window_manager.h"

#include <dravik.h>

#include "app/commands.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "device/device_globals.h"
#include "device/device_screen.h"
#include "device/services/rotation.h"
#include "device/shell_state.h"
#include "device/translate_timer.h"
#include "gui/window_base.h"

namespace {

const KeyAccelerator* findKey(const LVRef<KeyAcceleratorTable>& table, int key, int flags)
{
    return table ? table->find(key, flags) : nullptr;
}

} // namespace

ZRQuorvelWindowManager::ZRQuorvelWindowManager(int width, int height, int depth)
    : ZRGUIWindowManager(new ZRQuorvelScreen(width, height, depth))
{
    _ownsScreen = true;
    setOrientation(angleOf(GetOrientation()));
    shellState.windowManager = this;
}

ZRQuorvelWindowManager::~ZRQuorvelWindowManager()
{
    closeAllWindows(); // while their hooks still find a whole manager
    shellState.windowManager = nullptr;
}

void ZRQuorvelWindowManager::showLogoScreen(int angle)
{
    if (angle != getOrientation())
        reconfigure(ScreenWidth(), ScreenHeight(), angle);

    const Char32* name = isLandscape(getOrientation()) ? U"zrq_logo_screen_landscape.png" : U"zrq_logo_screen.png";
    // Fetched after the reconfiguring above, which may have changed the canvas. The logo is only
    // drawn here and not flushed; without a skin or an image the canvas stays white.
    const LVRef<LVDrawBuf> canvas = _screen->getCanvas();
    canvas->clearTo(DK_WHITE);
    if (const ImageSourceRef logo = getSkin() ? getSkin()->getImage(name) : ImageSourceRef())
        canvas->drawImageDefault(logo, 0, 0, _screen->getWidth(), _screen->getHeight());
}

int ZRQuorvelWindowManager::findKeyCommand(int key, int flags) const
{
    // The tables are searched for the substituted key, so the same substitution is needed wherever
    // a key is compared with them.
    substituteKey(key, flags);
    for (int index = getWindowCount() - 1; index >= 0; --index) {
        const auto* window = dynamic_cast<const ZRGUIWindowBase*>(getWindow(index));
        if (!window || !window->isVisible())
            continue;
        const KeyAccelerator* entry = findKey(window->getAccelerators(), key, flags);
        // A key bound to ACMD_IGNORE gives no command here, but as it has an entry the search goes
        // on to the window below.
        if (entry && entry->command != ACMD_IGNORE)
            return entry->command;
        // A visible window that neither knows the key nor passes keys on hides those beneath it,
        // and the key counts as unbound.
        if (!entry && !window->passesKeys())
            break;
    }
    return kUnboundKey;
}

bool ZRQuorvelWindowManager::onKeyPressed(int key, int flags)
{
    ZRLog::writeTrace("ZRQuorvelWindowManager::onKeyPressed(%d, %d)", key, flags);
    // Done before the key is handled, so that a look-up dropped by moving on can't start after the
    // move.
    if (shellState.globals && shellState.globals->translatePending)
        endTranslateWaitFor(key, flags);
    return ZRGUIWindowManager::onKeyPressed(key, flags);
}

// Moving on or leaving drops the look-up that waits; OK wants it at once.
void ZRQuorvelWindowManager::endTranslateWaitFor(int key, int flags)
{
    // Changes only the local copies; the base class still gets the key as it was pressed.
    substituteKey(key, flags);
    const KeyAccelerator* entry = findKey(getAccTables().find("dict"), key, flags);
    const int command = entry ? entry->command : kUnboundKey;
    // Relies on the four direction commands having adjoining numbers, with LEFT the lowest and
    // DOWN the highest.
    const bool moves = command >= QV_CMD_LEFT && command <= QV_CMD_DOWN;
    if (!moves && command != ACMD_DLG_CLOSE && command != ACMD_DLG_OK)
        return;
    ZRLog::writeTrace("Killing translate timer, cmd = %d", command);
    // Cancelled before the command is sent, so that the timer doesn't start the same look-up
    // again.
    cancelTranslateTimer();
    if (command == ACMD_DLG_OK)
        sendCommand(QV_CMD_DICTIONARY_DONE);
}

String32 ZRQuorvelWindowManager::translateString(const char* key, const char* defaultText)
{
    ZRLog::writeTrace("Translate(%s)", key ? key : "");
    // Only keys that begin with '@' are the device's own texts; for others, and for null, the
    // default text is used.
    return utf8String8ToString32(key && key[0] == '@' ? GetLangText(key) : defaultText);
}

bool ZRQuorvelWindowManager::getBatteryStatus(int& percent, bool& charging)
{
    charging = IsCharging() > 0;
    percent = GetBatteryPower();
    return true;
}
