#include "device/shell_settings.h"

#include "core/log.h"
#include "device/device_window_manager.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"
#include "view/doc_view.h"
#include "view/setting_keys.h"

namespace {

// Between 0 and `on`.
void toggleSetting(const char* traceName, const char* key, int on)
{
    const int value = intSetting(key, 0) == on ? 0 : on;
    ZRLog::writeTrace("%s(): %d", traceName, value);
    changeSetting(key, value);
    shellState.windowManager->update(true);
}

} // namespace

int intSetting(const char* key, int defaultValue)
{
    return shellState.docWindow ? shellState.docWindow->getProps()->intOr(key, defaultValue) : defaultValue;
}

bool boolSetting(const char* key, bool defaultValue)
{
    return shellState.docWindow ? shellState.docWindow->getProps()->boolOr(key, defaultValue) : defaultValue;
}

void changeSetting(const char* key, int value)
{
    if (V3DocViewWin* window = shellState.docWindow) {
        window->refreshPropCopies()->putInt(key, value);
        window->applySettings();
        window->saveSettings();
    }
}

void toggleInvertDisplay()
{
    toggleSetting("toggleInvertDisplay", Setting::kInverse, 1);
}

void toggleStatusBar()
{
    toggleSetting("toggleStatusBar", Setting::kStatusLine, StatusMode::Hidden);
}

bool isOtaAutoCheckEnabled()
{
    return shellState.docWindow && intSetting(Setting::kOtaAutoCheck, 1) != 0;
}

bool isChapterPagesLeftShown()
{
    return boolSetting(Setting::kShowChapterRemains, false);
}

bool areChapterMarksShown()
{
    return boolSetting(Setting::kChapterMarks, true);
}

bool getFontAntialiasingMode()
{
    constexpr int kForAllSizes = 2;
    return intSetting(Setting::kAntialiasing, kForAllSizes) != 0;
}
