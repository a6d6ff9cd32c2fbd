// Facts about the device, its light and sound, its own screens, which a desktop only logs, and its texts.
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <string_view>

#include "environment.h"

using namespace dravik;

namespace {

constexpr std::pair<std::string_view, const char*> kTexts[] = {
    {"@Bookmarks", "Bookmarks"},
    {"@Cant_open_file", "Cannot open the file"},
    {"@Contents", "Contents"},
    {"@Dic_error", "Cannot open the dictionary"},
    {"@Dic_not_installed", "No dictionary is installed"},
    {"@Dictionary", "Dictionary"},
    {"@Exit", "Exit"},
    {"@Goto_page", "Go to page"},
    {"@Is_ext_link", "This link leads out of the book"},
    {"@Menu", "Menu"},
    {"@No_contents", "This book has no table of contents"},
    {"@No_more_matches", "No more matches"},
    {"@Page", "Page"},
    {"@Rotate", "Rotate"},
    {"@Search", "Search"},
    {"@Settings", "Settings"},
    {"@Word_not_found", "Word not found"},
    {"@KA_menu", "Quick menu"},
    {"@KA_mp3o", "Open the player"},
    {"@KA_mp3p", "Play or pause"},
    {"@KA_rtte", "Rotate"},
    {"@KA_volp", "Volume"},
    {"@Key_back", "Back"},
    {"@Key_delete", "Delete"},
    {"@Key_down", "Down"},
    {"@Key_left", "Left"},
    {"@Key_minus", "Minus"},
    {"@Key_music", "Music"},
    {"@Key_next", "Next"},
    {"@Key_next2", "Next 2"},
    {"@Key_ok", "OK"},
    {"@Key_plus", "Plus"},
    {"@Key_power", "Power"},
    {"@Key_prev", "Previous"},
    {"@Key_prev2", "Previous 2"},
    {"@Key_right", "Right"},
    {"@Key_up", "Up"},
};

struct Light {
    bool isOn = true;
    int level = 50;
    int color = 50;
} light;

int volume = 50;
std::set<std::string> unknownTextKeys;
std::string markerPath;

void logLight()
{
    logLine("light " + (light.isOn ? std::to_string(light.level) : "off"));
}

uint64_t fnvHash(std::string_view text)
{
    uint64_t hash = 0xCBF29CE484222325;
    for (const char byte : text)
        hash = (hash ^ uint8_t(byte)) * 0x100000001B3;
    return hash;
}

} // namespace

const char* GetDeviceModel()
{
    return ReadString(deviceFacts(), "model", "Quorvel 100A");
}

const char* GetSoftwareVersion()
{
    return ReadString(deviceFacts(), "firmware", "U100A.6.11.1");
}

const char* GetHardwareType()
{
    return ReadString(deviceFacts(), "hardware", "desktop");
}

int _device_keyboard()
{
    return ReadInt(deviceFacts(), "keyboard", 0);
}

int _device_display()
{
    return ReadInt(deviceFacts(), "display", 0);
}

int _device_gyroscope()
{
    return ReadInt(deviceFacts(), "gyroscope", 1);
}

int QueryTouchpanel()
{
    return ReadInt(deviceFacts(), "touch", 1);
}

int MultitaskingSupported()
{
    return ReadInt(deviceFacts(), "multitasking", 1);
}

void GetKeyMapping(const char* shortPress[DK_MAPPED_KEY_COUNT], const char* longPress[DK_MAPPED_KEY_COUNT])
{
    for (int key = 0; key < DK_MAPPED_KEY_COUNT; ++key) {
        const std::string code = std::to_string(key);
        shortPress[key] = ReadString(deviceFacts(), ("key" + code).c_str(), nullptr);
        longPress[key] = ReadString(deviceFacts(), ("long" + code).c_str(), nullptr);
    }
}

int GetBatteryPower()
{
    return ReadInt(deviceFacts(), "battery", 80);
}

int IsCharging()
{
    return ReadInt(deviceFacts(), "charging", 0);
}

void ReadGSensor(int* x, int* y, int* z)
{
    *x = ReadInt(deviceFacts(), "tilt_x", 0);
    *y = ReadInt(deviceFacts(), "tilt_y", 0);
    *z = ReadInt(deviceFacts(), "tilt_z", 0);
}

int GetFrontlightState()
{
    return light.isOn ? light.level : -1;
}

void SetFrontlightState(int level)
{
    light.isOn = level >= 0;
    if (light.isOn)
        light.level = std::min(level, 100);
    logLight();
}

int GetFrontlightEnabled()
{
    return light.isOn;
}

void SetFrontlightEnabled(int enabled)
{
    light.isOn = enabled != 0;
    logLight();
}

void SwitchFrontlightState()
{
    SetFrontlightEnabled(!light.isOn);
}

int GetFrontlightColor()
{
    return light.color;
}

void SetFrontlightColor(int color)
{
    light.color = std::clamp(color, 0, 100);
    logLine("light-color " + std::to_string(light.color));
}

void SetAutoPowerOff(int enabled)
{
    logCall("SetAutoPowerOff " + std::to_string(enabled));
}

void LockDevice()
{
    logCall("LockDevice");
}

int GetVolume()
{
    return volume;
}

void SetVolume(int newVolume)
{
    volume = std::clamp(newVolume, 0, 100);
    logCall("SetVolume " + std::to_string(volume));
}

void OpenPlayer()
{
    logCall("OpenPlayer");
}

void TogglePlaying()
{
    logCall("TogglePlaying");
}

void OpenMainMenu()
{
    logCall("OpenMainMenu");
}

void OpenTaskList()
{
    logCall("OpenTaskList");
}

void OpenControlPanel(void*)
{
    logCall("OpenControlPanel");
}

// The path is whatever a book's link names, so nothing is done with it.
void OpenBook(const char* path, const char* anchor, int)
{
    logCall(std::string("OpenBook ") + (path ? path : "") + "|" + (anchor ? anchor : ""));
}

const char* GetThemeString(const char* key, const char* defaultValue)
{
    return ReadString(deviceFacts(), key, defaultValue);
}

const char* GetLangText(const char* key)
{
    if (!key)
        return "";
    for (const auto& [known, text] : kTexts)
        if (known == key)
            return text;
    return unknownTextKeys.emplace(key).first->c_str();
}

void BookReady(const char* path)
{
    logCall(std::string("BookReady ") + path);
}

// Named by a hash, so that no path of a book leads out of the folder.
const char* GetAssociatedFile(const char* book, int suffix)
{
    markerPath =
        pathInRoot("markers/" + std::to_string(fnvHash(book)) + (suffix == MARKER_FINISHED ? ".finished" : ".opened"));
    return markerPath.c_str();
}

int copy_file(const char* from, const char* to)
{
    makeParentFolders(to);
    std::error_code error;
    return std::filesystem::copy_file(from, to, std::filesystem::copy_options::overwrite_existing, error) ? 0 : -1;
}

int dk_unlink(const char* path)
{
    return unlink(path);
}
