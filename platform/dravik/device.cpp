// Facts about the device, its light and sound, its own screens, which a desktop only logs, and its texts.
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <string_view>

#include "environment.h"

using namespace dravik;

namespace {

// The key is a string_view so that comparing it with a `const char*` compares the characters and
// not the addresses.
struct Text {
    std::string_view key;
    const char* english;
    const char* russian;
};

constexpr Text kTexts[] = {
    {"@Bookmarks", "Bookmarks", "Закладки"},
    {"@Cancel", "Cancel", "Отмена"},
    {"@Cant_open_file", "Cannot open the file", "Не удалось открыть файл"},
    {"@Contents", "Contents", "Оглавление"},
    {"@Dic_error", "Cannot open the dictionary", "Не удалось открыть словарь"},
    {"@Dic_not_installed", "No dictionary is installed", "Словари не установлены"},
    {"@Dictionary", "Dictionary", "Словарь"},
    {"@Exit", "Exit", "Выход"},
    {"@Goto_page", "Go to page", "Перейти на страницу"},
    {"@Is_ext_link", "This link leads out of the book", "Ссылка ведёт за пределы книги"},
    {"@Landscape_270", "Landscape, 270°", "Альбомная, 270°"},
    {"@Landscape_90", "Landscape, 90°", "Альбомная, 90°"},
    {"@Menu", "Menu", "Меню"},
    {"@No_contents", "This book has no table of contents", "В этой книге нет оглавления"},
    {"@No_more_matches", "No more matches", "Больше совпадений нет"},
    {"@Page", "Page", "Страница"},
    {"@Portrait", "Portrait", "Книжная"},
    {"@Rotate", "Rotate", "Поворот"},
    {"@Search", "Search", "Поиск"},
    {"@Settings", "Settings", "Настройки"},
    {"@Space", "Space", "Пробел"},
    {"@Upside_down", "Upside down", "Вверх ногами"},
    {"@Word_not_found", "Word not found", "Слово не найдено"},
    {"@KA_menu", "Quick menu", "Быстрое меню"},
    {"@KA_mp3o", "Open the player", "Открыть плеер"},
    {"@KA_mp3p", "Play or pause", "Воспроизведение или пауза"},
    {"@KA_rtte", "Rotate", "Поворот"},
    {"@KA_volp", "Volume", "Громкость"},
    {"@Key_back", "Back", "Назад"},
    {"@Key_delete", "Delete", "Удалить"},
    {"@Key_down", "Down", "Вниз"},
    {"@Key_left", "Left", "Влево"},
    {"@Key_minus", "Minus", "Минус"},
    {"@Key_music", "Music", "Музыка"},
    {"@Key_next", "Next", "Следующая"},
    {"@Key_next2", "Next 2", "Следующая 2"},
    {"@Key_ok", "OK", "ОК"},
    {"@Key_plus", "Plus", "Плюс"},
    {"@Key_power", "Power", "Питание"},
    {"@Key_prev", "Previous", "Предыдущая"},
    {"@Key_prev2", "Previous 2", "Предыдущая 2"},
    {"@Key_right", "Right", "Вправо"},
    {"@Key_up", "Up", "Вверх"},
};

// Being on is kept apart from the level, so the light comes back at its old level after it was
// off.
struct Light {
    bool isOn = true;
    int level = 50;
    int color = 50;
} light;

int volume = 50;
// Holds copies of keys that have no text. Elements of a set stay where they are when others are
// added, so pointers already given out remain good.
std::set<std::string> unknownTextKeys;
std::string markerPath;

void logLight()
{
    logLine("light " + (light.isOn ? std::to_string(light.level) : "off"));
}

// As the device's own settings have it, when the program starts.
bool speaksRussian()
{
    // Read once, at the first text looked up; a change to the file shows only after a restart. The
    // comparison comes before CloseConfig, as the string it reads goes with the configuration.
    static const bool isRussian = [] {
        DravikConfig* settings = OpenConfig(pathInRoot("mnt/ext1/system/config/global.cfg").c_str(), nullptr);
        const bool result = std::string_view(ReadString(settings, "language", "en")) == "ru";
        CloseConfig(settings);
        return result;
    }();
    return isRussian;
}

// FNV-1a: first the XOR, then the multiplication, which wraps at 64 bits. The cast matters for
// bytes from 0x80 up, which a signed char would extend with ones. Any change here gives the books
// other marker names, and the old markers are no longer found.
uint64_t fnvHash(std::string_view text)
{
    uint64_t hash = 0xCBF29CE484222325;
    for (const char byte : text)
        hash = (hash ^ uint8_t(byte)) * 0x100000001B3;
    return hash;
}

} // namespace

// Like the other facts here, this is looked up in deviceFacts() at each call, and the default
// stands in when it isn't set there.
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

// Key 3 is looked up as "key3" and "long3". A key that isn't set gets null, so callers must test
// each entry. The strings belong to deviceFacts() and are not to be freed.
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

// Off is -1, so that a level of 0 still counts as on.
int GetFrontlightState()
{
    return light.isOn ? light.level : -1;
}

// A negative level switches the light off and keeps the last one. After 40 and then -1,
// SetFrontlightEnabled(1) brings back 40. Anything above 100 is cut to 100.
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

// Goes through SetFrontlightEnabled, so the change is logged as well.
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
    // What is kept and logged is the clamped value: 120 becomes 100.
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

// Theme strings share one set of names with the device's facts, so a key such as "model" would
// give the model.
const char* GetThemeString(const char* key, const char* defaultValue)
{
    return ReadString(deviceFacts(), key, defaultValue);
}

// Null gives an empty text. A key without an entry comes back as itself, from a copy, so the
// result doesn't depend on the caller's buffer. Asking for it again finds the same copy.
const char* GetLangText(const char* key)
{
    if (!key)
        return "";
    for (const Text& text : kTexts)
        if (text.key == key)
            return speaksRussian() ? text.russian : text.english;
    return unknownTextKeys.emplace(key).first->c_str();
}

void BookReady(const char* path)
{
    logCall(std::string("BookReady ") + path);
}

// Named by a hash, so that no path of a book leads out of the folder.
const char* GetAssociatedFile(const char* book, int suffix)
{
    // The path is kept in one shared string, so the result holds only until the next call, and a
    // caller that needs two markers must copy the first. Any suffix but MARKER_FINISHED stands for
    // the opened marker.
    markerPath =
        pathInRoot("markers/" + std::to_string(fnvHash(book)) + (suffix == MARKER_FINISHED ? ".finished" : ".opened"));
    return markerPath.c_str();
}

// Gives 0 when copied and -1 when not; with the error code passed in, a failed copy is reported
// that way instead of by an exception. The folders come first because the library's copy_file
// doesn't make them. A file already there is replaced.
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
