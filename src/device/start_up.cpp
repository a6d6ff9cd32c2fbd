/*
 * Brings the reader from nothing to an open book, and takes it down again. InitDoc() sets up the
 * log, the globals and the translation, then starts the engine, makes the windows and loads the
 * book; a failure in one of these last three ends in releaseReader(). Most files are looked for in
 * several folders, and the first that serves is used. The objects made on the way are shared
 * through shellState, so the order of the steps matters.
 */
#include "device/start_up.h"

#include <algorithm>
#include <cstdio>
#include <initializer_list>
#include <memory>

#include <dravik.h>

#include "app/device_features.h"
#include "app/device_model.h"
#include "app/engine_start_up.h"
#include "app/key_map_loading.h"
#include "app/messages.h"
#include "app/settings_files.h"
#include "core/device_path.h"
#include "core/fatal_error.h"
#include "core/files.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "device/device_globals.h"
#include "device/device_window_manager.h"
#include "device/ini_file.h"
#include "device/key_actions.h"
#include "device/services/book_cover.h"
#include "device/services/rotation.h"
#include "device/services/system_panel.h"
#include "device/services/updates.h"
#include "device/shell_settings.h"
#include "device/shell_state.h"
#include "device/windows/device_doc_window.h"
#include "dom/cache/cache_directory.h"
#include "stream/open_path.h"
#include "style/language/hyphenation_manager.h"
#include "view/doc_view.h"

namespace {

constexpr char kDefaultKeyMap[] = "keymaps.ini";
constexpr uint32_t kMaxCacheBytes = 64 * 1024 * 1024;

// -- where the reader's files are -------------------------------------------------------------------------------------

// What the person has set or put there to override the installed files.
String32 configPath(const char* name)
{
    return devicePath32("/mnt/ext1/system/config/zrq/") + String32(name);
}

String32 installedPath(const char* name)
{
    return devicePath32("/mnt/ext1/system/share/zrq/") + String32(name);
}

// An installation on the memory card.
String32 cardPath(const char* name)
{
    return devicePath32("/mnt/ext2/system/share/zrq/") + String32(name);
}

// What the reader remembers by itself.
String32 statePath(const char* name)
{
    return devicePath32("/mnt/ext1/system/state/zrq/") + String32(name);
}

// Tries the paths in their order until one serves.
template <class Use>
bool useFirstOf(std::initializer_list<String32> paths, Use use)
{
    // The search ends at the first path for which `use` gives true. `use` does the loading itself,
    // so later paths aren't touched.
    return std::any_of(paths.begin(), paths.end(), use);
}

// -- language and fonts -----------------------------------------------------------------------------------------------

bool installTranslation(const String8& language)
{
    if (language.isEmpty())
        return false;
    ZRLog::writeInfo("Current language is %s, looking for translation file", language.data());
    // For the language "de" this is "i18n/de.mo".
    const String8 name = String8("i18n/") + language + ".mo";
    auto translator = std::make_unique<ZRMoFileTranslator>();
    const auto open = [&](const String32& path) {
        return LVIsExistingFile(path) && translator->openMoFile(string32ToUtf8(path).data());
    };
    // The memory card comes first here, so a translation on it replaces the installed one.
    if (!useFirstOf({cardPath(name.data()), installedPath(name.data())}, open)) {
        ZRLog::writeInfo("translation file %s.mo not found", language.data());
        return false;
    }
    ZRLog::writeInfo("translation file %s.mo found", language.data());
    // Handed over for good by release(). On the return above, the unique_ptr frees the translator
    // instead.
    ZRI18NTranslator::installMain(translator.release());
    return true;
}

bool useManual(V3DocViewWin& window, const String8& language)
{
    const String8 name = String8("manual/zrq-manual-") + language + ".fb2";
    // The installed manual is preferred to the one on the card; the second is tried if the window
    // doesn't accept the first.
    return window.setManualFile(installedPath(name.data())) || window.setManualFile(cardPath(name.data()));
}

bool startEngine(const char* programPath)
{
    String32List fontDirs;
    fontDirs.add(devicePath32("/mnt/ext1/system/fonts"));
    fontDirs.add(devicePath32("/ebrmain/fonts"));
    fontDirs.add(installedPath("fonts"));
    fontDirs.add(devicePath32("/mnt/ext2/system/fonts"));
    ZRLog::writeInfo("INIT...");
    return InitZREngine(programPath, fontDirs, statePath("font-metadata-v1.ini"));
}

// -- settings ---------------------------------------------------------------------------------------------------------

void addModelDefaults(const SupportedModel& model, const PropsHandle& defaults)
{
    constexpr int kReferenceDpi = 300;
    constexpr struct {
        const char* key;
        int pixels; // at the reference resolution
    } kSizes[] = {
        {Setting::kFontSize, 42},    {Setting::kHeaderFontSize, 20}, {Setting::kMarginLeft, 24},
        {Setting::kMarginRight, 24}, {Setting::kMarginTop, 24},      {Setting::kMarginBottom, 24},
    };
    // Scaled to the device's resolution and rounded to the nearest pixel: 42 at 212 DPI is (8904 +
    // 150) / 300 = 30. A size that the defaults file names is kept.
    for (const auto& size : kSizes)
        defaults->putIntIfAbsent(size.key, (model.dpi * size.pixels + kReferenceDpi / 2) / kReferenceDpi);
    ZRLog::writeInfo("Shared package device: %s (%s), %d DPI, firmware %s", model.marketingName, model.modelNumber,
                     model.dpi, orUnknown(GetSoftwareVersion()));
}

PropsHandle readDefaults()
{
    PropsHandle defaults = createEmptyProps();
    // Loaded before the model's sizes, which fill just the gaps that it leaves.
    SettingsFileState().loadSettingsFile(installedPath("zrq-defaults.ini"), defaults);
    if (const SupportedModel* model = findSupportedModel(GetDeviceModel()))
        addModelDefaults(*model, defaults);
    return defaults;
}

// Lays the first settings file that holds any over `settings`. Gives its path, or where the first save is to go.
// The window will read the same file. Of the reader's own one the copy will do; a copy beside a book may be left from a
// file that was deleted on purpose.
String32 readFirstSettingsFile(const String32& book, const PropsHandle& settings)
{
    constexpr char kName[] = "zrq.ini";
    const String32 own = configPath(kName);
    ZRLog::writeTrace("choosing init file...");
    // From the most particular to the most general: the book's own file, its folder's, the
    // reader's, the card's, the installed one.
    for (const String32& path : {bookPathStem(book) + U"_zrq.ini", LVPathDirectoryPart(book, true) + String32(kName),
                                 own, cardPath(kName), installedPath(kName)}) {
        ZRLog::writeDebug("Try %s file", string32ToUtf8(path).data());
        const bool isThere = !LVIsMissingFile(path);
        // The reader's own path is tried even when the file is missing, for the sake of its copy.
        const bool holdsSettings = (isThere || path == own) && SettingsFileState().loadSettingsFile(path, settings);
        // The reader's own file ends the search even if nothing could be read from it, as long as
        // it is there. Any other file without settings is passed over.
        if (holdsSettings || (isThere && path == own))
            return path;
    }
    return own;
}

// The key map and the skin for this device's keyboard and display, where the settings name none.
void addDeviceFileChoices(const PropsHandle& settings)
{
    ZRQvIniFile devices;
    // Without this list the settings stay as they are, and the usual defaults for key map and skin
    // apply later.
    if (!devices.load(string32ToUtf8(installedPath("devices.ini")).data())) {
        ZRLog::writeError("Error loading devices configuration");
        return;
    }
    const auto choose = [&](const char* section, int type, const char* what, const char* key) {
        // Within a section the type's number is the key, in decimal.
        const String32 file = devices.getValue(section, String8::fromInt(type), nullptr);
        if (file.isEmpty())
            return;
        ZRLog::writeInfo("%s file specified in the device config: %s", what, string32ToUtf8(file).data());
        const String32 name = LVPathFileName(file);
        const int extension = name.findLastChars(U".");
        // The name is stored without its extension: "abc.ini" becomes "abc". A name without a dot,
        // or with its one dot in front, stays whole.
        settings->putTextIfAbsent(key, extension > 0 ? name.substr(0, extension) : name);
    };
    choose("keyboard", deviceKeyboardType(), "Keymap", Setting::kKeyMapFile);
    choose("screen", deviceDisplayType(), "Skin", Setting::kSkinFile);
}

// -- the window manager -----------------------------------------------------------------------------------------------

int chooseScreenDepth(const PropsHandle& settings)
{
    constexpr int kUsualDepth = 4;
    // The setting is asked before the hardware. A value that isn't in the list, such as 0 or 16,
    // is passed over, and if both fail the depth is 4.
    for (const int depth : {settings->valueOf(Setting::kBufferDepth), GetHardwareDepth()}) {
        if (depth == 2 || depth == 3 || depth == 4 || depth == 8)
            return depth;
    }
    return kUsualDepth;
}

bool bindsKeysOfReading(ZRGUIWindowManager& manager)
{
    // A table that is missing and one that is empty count alike as no keys.
    const LVRef<KeyAcceleratorTable> keys = manager.getAccTables().find("main");
    return keys && keys->count() > 0;
}

void setUpKeys(ZRGUIWindowManager& manager, const PropsHandle& settings)
{
    String8 keyMap = string32ToUtf8(settings->textOr(Setting::kKeyMapFile, kDefaultKeyMap));
    // addDeviceFileChoices() stores names without an extension, so it is put back here.
    if (keyMap.findChar('.') < 0)
        keyMap += ".ini";
    const String8 config = string32ToUtf8(configPath("keymaps"));
    const String8 installed = string32ToUtf8(installedPath("keymaps"));
    const String8 card = string32ToUtf8(cardPath("keymaps"));
    // These point into the three strings above, which have to live until the last loadKeyMaps()
    // call. The null ends the list.
    const char* const dirs[] = {config.data(), installed.data(), card.data(), nullptr};
    // A map that loads but binds nothing in "main" would leave the reader without keys for
    // reading, so it counts as failed and the default map is loaded.
    if (!loadKeyMaps(&manager, keyMap.data(), dirs) || !bindsKeysOfReading(manager))
        loadKeyMaps(&manager, kDefaultKeyMap, dirs);
    if (!bindsKeysOfReading(manager)) {
        ZRLog::writeError("Error loading keymap");
        // The last resort, which needs no file.
        loadBuiltInKeyMaps(manager);
    }

    if (const LVRef<KeyAcceleratorTable> mainTable = manager.getAccTables().find("main")) {
        ZRLog::writeTrace("main accelerator table is not null");
        // Done last, so that it works on the table from whichever source has served.
        applyDeviceKeyMapping(*mainTable);
    }
}

const char* defaultSkinName()
{
    constexpr int kLongestSideOfMediumScreens = 1024;
    if (const SupportedModel* model = findSupportedModel(GetDeviceModel()))
        return model->defaultSkinFile;
    // For models that aren't in the list. A longest side of exactly 1024 still gives "classic",
    // 1072 gives "touch".
    return std::max(ScreenWidth(), ScreenHeight()) > kLongestSideOfMediumScreens ? "touch" : "classic";
}

bool loadListedSkin(ZRGUIWindowManager& manager, const PropsHandle& settings)
{
    ZRSkinList& skins = manager.getSkinList();
    skins.scanDirectory(nullptr, installedPath("skins"));
    skins.scanDirectory("flash", devicePath32("/mnt/ext1/zrq/skins"));
    skins.scanDirectory("SD", cardPath("skins"));
    // No skin was found in the three folders; setUpSkin() then tries the single "skin" paths.
    if (skins.length() == 0)
        return false;

    ZRLog::writeTrace("There are some skins - try to select");
    // A named skin that can't be loaded, perhaps because it was removed, isn't an error: the
    // default skin follows.
    if (String32 name; settings->lookupText(Setting::kSkinFile, name)) {
        ZRLog::writeTrace("Skin file specified in the settings: %s", string32ToUtf8(name).data());
        if (manager.loadSkinByName(name))
            return true;
    }
    ZRLog::writeInfo("Try to load default skin");
    return manager.loadSkinByName(String32(defaultSkinName()));
}

bool setUpSkin(ZRGUIWindowManager& manager, const PropsHandle& settings)
{
    // The single paths are tried only after the listed skins have failed. Without any skin the
    // start-up ends.
    if (loadListedSkin(manager, settings) || useFirstOf({configPath("skin"), cardPath("skin"), installedPath("skin")},
                                                        [&](const String32& path) { return manager.loadSkin(path); }))
        return true;
    ZRLog::writeError("Error loading skin");
    return false;
}

// -- the document window ----------------------------------------------------------------------------------------------

void openDocumentCache()
{
    ZRLog::writeTrace("init cache...");
    // The result isn't looked at: start-up goes on even when none of the directories can be
    // opened.
    useFirstOf({statePath(".cache"), cardPath(".cache"), installedPath(".cache")},
               [](const String32& path) { return ldomDocCache::openDirectory(path, kMaxCacheBytes); });
}

// What holds until the settings say otherwise.
void setFirstLook(LVDocView& view)
{
    constexpr int kFirstFontSize = 20;
    ZRLog::writeTrace("setting colors...");
    view.setColors(DK_BLACK, DK_WHITE);
    view.getViewProps()->putColor(Setting::kTextColor, DK_BLACK);
    view.requestFontSize(kFirstFontSize);
}

void giveWindowItsFiles(V3DocViewWin& window)
{
    constexpr char kCover[] = "zrq_def_cover.png";
    constexpr char kStyleSheet[] = "fb2.css";
    // English stands in where there is no manual in the reader's language.
    if (!useManual(window, shellState.globals->language()))
        useManual(window, "en");
    useFirstOf({configPath(kCover), cardPath(kCover), installedPath(kCover)},
               [&](const String32& path) { return window.loadDefaultCover(path); });
    // The order differs from the cover's: the installed style sheet comes before the card's.
    useFirstOf({configPath(kStyleSheet), installedPath(kStyleSheet), cardPath(kStyleSheet)},
               [&](const String32& path) { return window.loadStyleSheet(path); });
    window.setNotesDir(devicePath32("/mnt/ext1/zrq_notes/"));
}

// The settings menu has to show what is in use: choosing what it shows already is no change.
void recordStartUpChoices(ZRGUIWindowManager& manager, int angle, const PropsHandle& settings)
{
    settings->putInt(Setting::kOrientation, angle);
    for (const ZRSkinListItem& skin : manager.getSkinList()) {
        // A skin named in the settings keeps its name, even if another had to be loaded in its
        // place.
        if (skin.getPath() == manager.getSkinPath())
            settings->putTextIfAbsent(Setting::kSkinFile, skin.getName());
    }
}

void openDocumentWindow(ZRQuorvelWindowManager& manager, const PropsHandle& defaults, const String32& settingsPath)
{
    ZRLog::writeTrace("creating main window...");
    // The constructor enters the window in shellState, where restoreOrientation() below looks for
    // it.
    auto* window = new ZRQuorvelDocView(&manager, devicePath32("/mnt/ext1/system/share/zrq"));
    setFirstLook(*window->getDocView());
    giveWindowItsFiles(*window);

    ZRLog::writeDebug("Loading settings...");
    // The defaults go in first, so that the settings file can override them.
    window->getProps()->assignFrom(defaults);
    window->readSettingsFile(settingsPath);
    // Has to follow the settings file, since the saved angle is read from the window's properties.
    const int angle = restoreOrientation();
    recordStartUpChoices(manager, angle, window->getProps());
    // Not fatal: the reader goes on after an error in the log.
    if (!window->loadHistory(statePath(".zrqhist")))
        ZRLog::writeError("Cannot read history file");
    window->getDocView()->header().updateBatteryState(BatteryDischarging, 1, GetBatteryPower());

    manager.activateWindow(window);
    manager.showLogoScreen(angle);
}

bool openWindows(const String32& book)
{
    const PropsHandle defaults = readDefaults();
    // A copy, because the window needs the plain defaults and reads the settings file by itself.
    // This one serves the steps that come before there is a window.
    const PropsHandle settings = defaults->cloneAll();
    const String32 settingsPath = readFirstSettingsFile(book, settings);
    ZRLog::writeDebug("settings at %s", string32ToUtf8(settingsPath).data());

    ZRLog::writeTrace("creating window manager...");
    // The depth is fixed here, so the settings have to be read before the manager is made.
    auto* manager = new ZRQuorvelWindowManager(ScreenWidth(), ScreenHeight(), chooseScreenDepth(settings));
    // Fills in the key map and skin names that the next steps look up, so it has to come before
    // them.
    addDeviceFileChoices(settings);
    setUpKeys(*manager, settings);
    HyphenationManager::setupDictionaries(installedPath("hyph/"));
    // The manager isn't deleted here: it is in shellState, and releaseReader() takes care of it.
    if (!setUpSkin(*manager, settings))
        return false;
    openDocumentCache();
    openDocumentWindow(*manager, defaults, settingsPath);
    return true;
}

// The engine can't go on: the memory is used up, or the cache file can't be read any more.
void endWithMessage(int code, const char* message)
{
    static bool isEnding = false; // what follows may fail for the same reason
    // On a second call, or before there is a window, the saving and the message are skipped and
    // the default handler is called directly.
    if (!std::exchange(isEnding, true) && shellState.docWindow) {
        constexpr int kMessageMs = 4000;
        // Saved before the message is shown, so that the place in the book doesn't depend on what
        // happens after.
        shellState.docWindow->saveHistoryAsItIs();
        showMessage(ICON_ERROR,
                    translateUiText(N_("Lorivanter has to close after an error. Please open the book again.")),
                    kMessageMs);
    }
    defaultFatalHandler(code, message);
}

bool openBook(const String32& book)
{
    if (shellState.docWindow->loadDocument(book))
        return true;
    printf("Cannot open book file %s\n", string32ToUtf8(book).data());
    return false;
}

} // namespace

String32 findSettingsFile(const String32& book, const PropsHandle& defaults)
{
    // Fills the caller's `defaults` as well. The settings that are read next go into a set that is
    // thrown away, as just the path is wanted.
    defaults->assignFrom(readDefaults());
    return readFirstSettingsFile(book, createEmptyProps());
}

bool InitDoc(const char* programPath, const char* bookPath)
{
    fputs("[zrq-fw6-r5] InitDoc: logging\n", stderr);
    ZRLog::logToStderr();
    ZRLog::changeLevel(ZRLog::TRACE);
    ZRLog::writeTrace("InitDoc()");

    fputs("[zrq-fw6-r5] InitDoc: global configuration\n", stderr);
    // Not lost, although the pointer is local: the constructor enters the object in shellState,
    // and releaseReader() deletes it.
    const auto* globals = new ZRQuorvelGlobals(bookPath);
    if (!installTranslation(globals->language()))
        installTranslation("en"); // the texts in the code are only its keys
    setUpUpdates();

    const String32 book = globals->bookPath();
    // Set before the engine starts, so that errors during its start come to endWithMessage() too.
    setFatalHandler(endWithMessage);
    // Each step needs the one before it: the windows use the engine's fonts, and openBook() uses
    // the document window without a check.
    if (startEngine(programPath) && openWindows(book) && openBook(book))
        return true;
    releaseReader();
    return false;
}

void releaseReader()
{
    // Still null if the start-up failed before the windows; deleting null does nothing.
    delete shellState.windowManager; // before the engine: windows and skins hold fonts
    freeCoverBitmap();
    closePanelFonts();
    delete shellState.globals;
    // The cache is closed while the engine is still up; the engine's shutdown comes last.
    ldomDocCache::close();
    shutdownZREngine();
}
