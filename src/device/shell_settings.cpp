/*
 * Reads settings from the document window's properties and writes changes back through the same
 * window. A change is put in the properties, applied and then saved; the toggles also redraw the
 * screen.
 */
#include "device/shell_settings.h"

#include "core/log.h"
#include "core/setting_keys.h"
#include "device/device_window_manager.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"
#include "view/doc_view.h"

namespace {

void changeAndShow(const char* traceName, const char* key, int value)
{
    ZRLog::writeTrace("%s(): %d", traceName, value);
    changeSetting(key, value);
    shellState.windowManager->update(true);
}

} // namespace

bool settingValue(const SwitchSetting& setting)
{
    return shellState.docWindow ? shellState.docWindow->getProps()->valueOf(setting) : setting.byDefault;
}

int settingValue(const NumberSetting& setting)
{
    return shellState.docWindow ? shellState.docWindow->getProps()->valueOf(setting) : setting.byDefault;
}

void changeSetting(const char* key, int value)
{
    // Without a window there is nowhere to keep the change, and it is dropped.
    if (V3DocViewWin* window = shellState.docWindow) {
        window->refreshPropCopies()->putInt(key, value);
        window->applySettings();
        window->saveSettings();
    }
}

void toggleInvertDisplay()
{
    changeAndShow("toggleInvertDisplay", Setting::kInverse, !settingValue(Setting::kInverse));
}

void toggleStatusBar()
{
    const bool isHidden = settingValue(Setting::kStatusLine) == StatusMode::Hidden;
    // The earlier place isn't remembered: a bar that was shown elsewhere is hidden first and then
    // comes back at the top.
    changeAndShow("toggleStatusBar", Setting::kStatusLine, isHidden ? StatusMode::AtTop : StatusMode::Hidden);
}

bool isOtaAutoCheckEnabled()
{
    // The window is asked for first, because settingValue() would answer with the default without
    // one.
    return shellState.docWindow && settingValue(Setting::kOtaAutoCheck) != 0;
}

bool isChapterPagesLeftShown()
{
    return settingValue(Setting::kShowChapterRemains);
}

bool areChapterMarksShown()
{
    return settingValue(Setting::kChapterMarks);
}

bool getFontAntialiasingMode()
{
    return settingValue(Setting::kAntialiasing) != 0;
}
