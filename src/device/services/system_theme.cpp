/*
 * Switches the device between its default theme and the reader's variant by rewriting the theme's
 * name in the device's configuration. Each direction starts just from the theme that the other one
 * leaves, so a repeated call does nothing. After the change has been read back, the device is
 * notified and the reader restarts.
 */
#include "device/services/system_theme.h"

#include <algorithm>

#include <dravik.h>

#include "core/device_path.h"
#include "core/files.h"
#include "core/log.h"
#include "core/translation/translator.h"
#include "device/activity.h"
#include "device/device_globals.h"

namespace {

constexpr char kThemeKey[] = "theme";
constexpr char kDefaultTheme[] = "Line";
constexpr char kCustomTheme[] = "LineCustom";

String8 customThemePath()
{
    return devicePath("/mnt/ext1/system/themes/LineCustom.qvt");
}

DravikConfig* openDeviceConfig()
{
    return OpenConfig(devicePath(kDeviceConfigPath).data(), nullptr);
}

// Small screens count as having neither of the two themes.
bool hasTheme(const char* name)
{
    constexpr int kLongerSideOfLargeScreens = 1000;
    if (std::max(ScreenWidth(), ScreenHeight()) < kLongerSideOfLargeScreens)
        return false;
    // Opened anew at each call, so that restartWithTheme() sees what has reached the file and not
    // what it meant to write.
    DravikConfig* config = openDeviceConfig();
    // A configuration without the key counts as having the default theme.
    const String8 theme = ReadString(config, kThemeKey, kDefaultTheme);
    CloseConfigNoSave(config);
    return theme == name;
}

bool installThemeFile()
{
    const String8 shipped = devicePath("/mnt/ext1/system/share/zrq/systemtheme/LineCustom.qvt");
    // A theme file that is there already isn't overwritten. Whether the copy worked is judged by
    // the file's being there afterwards.
    if (!LVIsExistingFileUtf8(customThemePath()) && LVIsExistingFileUtf8(shipped))
        copy_file(shipped.data(), customThemePath().data());
    return LVIsExistingFileUtf8(customThemePath());
}

void restartWithTheme(const char* name, const char* message)
{
    constexpr int kMessageMs = 3000;
    DravikConfig* config = openDeviceConfig();
    WriteString(config, kThemeKey, name);
    SaveConfig(config);
    CloseConfig(config);
    if (!hasTheme(name)) { // a restart would come here again, and again
        ZRLog::writeError("Cannot write %s", devicePath(kDeviceConfigPath).data());
        return;
    }
    NotifyConfigChanged();
    Message(ICON_INFORMATION, "ZRQ", message, kMessageMs);
    restartReader();
}

} // namespace

void setCustomSystemTheme()
{
    if (!hasTheme(kDefaultTheme))
        return;
    // The file has to be in place before the configuration names it.
    if (!installThemeFile()) {
        ZRLog::writeTrace("setCustomSystemTheme(): no theme file");
        return;
    }
    ZRLog::writeTrace("setCustomSystemTheme(): changing to %s", kCustomTheme);
    restartWithTheme(kCustomTheme, translateUiText("Custom system theme applied. ZRQ will now restart."));
}

void removeCustomSystemTheme()
{
    if (!hasTheme(kCustomTheme))
        return;
    ZRLog::writeTrace("removeCustomSystemTheme(): changing to %s", kDefaultTheme);
    // The copy in the themes folder goes; the shipped one stays, so setCustomSystemTheme() can
    // install it again.
    if (LVIsExistingFileUtf8(customThemePath()))
        dk_unlink(customThemePath().data());
    restartWithTheme(kDefaultTheme, translateUiText("Restored default system theme. ZRQ will now restart."));
}
