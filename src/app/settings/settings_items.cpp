/*
 * Gives the settings their special rows and sub-menus: choices that touch more than one property,
 * load a skin or start something outside the menu. The skin and hyphenation menus store through
 * storeValueAndClose, the cache row closes the whole tree and posts a command, and the version and
 * update rows turn to mainDocumentWindow. The version row goes by way of a timer, and shares
 * versionDialogPending with the timer's callback.
 */
#include "app/settings/settings_items.h"

#include "app/commands.h"
#include "app/document_window.h"
#include "app/settings/tap_zone_settings.h"
#include "app/settings/value_tables.h"
#include "core/setting_keys.h"
#include "core/translation/translator.h"
#include "core/version.h"
#include "dravik.h"
#include "style/language/hyph_dictionary.h"
#include "style/language/hyphenation_manager.h"

namespace {

constexpr int kVersionDialogDelayMs = 150;

constexpr Char32 kByBookLanguage[] = U"@language"; // only in the menu: the dictionary beside it is kept

bool isPatternFile(const String32& dictionaryId)
{
    const HyphDictionary* dictionary = HyphenationManager::findDictionary(dictionaryId);
    return dictionary && dictionary->isFile();
}

bool versionDialogPending = false;

void showPendingVersionDialog()
{
    // Cleared before the window is looked at, so a missing window doesn't keep later presses from
    // setting the timer again.
    versionDialogPending = false;
    if (mainDocumentWindow)
        mainDocumentWindow->showVersion();
}

} // namespace

ZRMenu& addSettingsSubMenu(std::unique_ptr<ZRMenu> menu)
{
    // Taken before the move, after which the pointer is empty. The menu must have been constructed
    // with its parent.
    ZRMenu& parent = *menu->getMenu();
    menu->setSkinName(kSettingsSkinName);
    menu->setAccelerators(parent.getAccelerators());
    return *parent.addItem(std::move(menu));
}

ZRSettingsGroupMenu::ZRSettingsGroupMenu(ZRMenu& settingsMenu, int id, const String32& label,
                                         const String32& description)
    : ZRMenu(settingsMenu.getWindowManager(), &settingsMenu, id, label), _description(description)
{
}

// The tap-zone window posts its id when it closes, and has stored all by then.
bool ZRSettingsGroupMenu::onCommand(int command, int param)
{
    return command == kTapZonesMenuId || ZRMenu::onCommand(command, param);
}

ZRSkinSelectMenu::ZRSkinSelectMenu(ZRGUIWindowManager* wm, ZRMenu* parent, const PropsHandle& settings)
    : ZRMenu(wm, parent, ACMD_SKIN_MENU, translateToString32("Skin"),
             {.props = settings, .propName = Setting::kSkinFile})
{
    ValueTable skins;
    for (const ZRSkinListItem& skin : wm->getSkinList())
        skins.push_back({skin.getLabel(), skin.getName()});
    fillMenuFromValueTable(*this, skins);
}

bool ZRSkinSelectMenu::onItemSelect(int index, int /*param*/)
{
    if (!isValidSelection(index))
        return true;

    const String32 name = itemAt(index)->getPropValue();
    // Within the settings the first test is enough and nothing is loaded. Alone, the skin must
    // load before its name is stored; if that fails, the menu closes with 0 and no new name is
    // stored.
    if (getRootPropsMenu() || _wm->loadSkinByName(name))
        storeValueAndClose(name);
    else
        closeMenu(0);
    return true;
}

ZRHyphenationMenu::ZRHyphenationMenu(ZRMenu& parent, int id)
    : ZRMenu(parent.getWindowManager(), &parent, id, translateToString32("Hyphenation"),
             {.imageName = "zrq_option_hyph",
              .props = parent.getRootPropsMenu()->getProps(),
              .propName = Setting::kHyphenationDictionary})
{
    ValueTable choices{{translateToString32("[By the book's language]"), kByBookLanguage}};
    const HyphDictionaryList& dictionaries = *HyphenationManager::dictionaryList();
    for (int i = 0; i < dictionaries.count(); ++i)
        choices.push_back({dictionaries[i].title, dictionaries[i].id});
    fillMenuFromValueTable(*this, choices);
}

String32 ZRHyphenationMenu::currentValue() const
{
    const String32 dictionary = ZRMenu::currentValue();
    // Two properties are folded into one row: a pattern file stored while embedded languages are
    // on shows as the book's language. Any other dictionary shows as itself.
    return _props->valueOf(Setting::kEmbeddedLanguages) && isPatternFile(dictionary) ? kByBookLanguage : dictionary;
}

// What the book doesn't name a language for still goes by the dictionary that was chosen last.
bool ZRHyphenationMenu::onItemSelect(int index, int /*param*/)
{
    if (!isValidSelection(index))
        return true;

    String32 dictionary = itemAt(index)->getPropValue();
    // Only a pattern file turns embedded languages off; the book's-language row is a mark of the
    // menu and turns them on.
    _props->putBool(Setting::kEmbeddedLanguages, !isPatternFile(dictionary));
    if (dictionary == kByBookLanguage) {
        // Asks the base class, since the override could answer with the menu's own mark again. A
        // stored pattern file is kept, and any other value gives way to the default dictionary.
        const String32 latest = ZRMenu::currentValue();
        dictionary = isPatternFile(latest) ? latest : kDefaultHyphDictionaryId;
    }
    storeValueAndClose(dictionary);
    return true;
}

ZRClearCacheMenuItem::ZRClearCacheMenuItem(ZRMenu* menu)
    : ZRMenuItem(menu, QV_CMD_CLEAR_CACHE, translateToString32("Clear cache"))
{
}

bool ZRClearCacheMenuItem::onSelect()
{
    // Both references are taken while the row still exists, as _menu can't be read once the root
    // menu has closed.
    ZRMenu& settings = *_menu->getRootPropsMenu();
    ZRGUIWindowManager& wm = *settings.getWindowManager();
    settings.closeRootMenu(settings.getId()); // deletes this row too
    wm.postCommand(QV_CMD_CLEAR_CACHE);
    return true;
}

ZRVersionMenuItem::ZRVersionMenuItem(ZRMenu* menu, int id) : ZRMenuItem(menu, id, translateToString32("Version")) {}

String32 ZRVersionMenuItem::getValueText()
{
    return String32(kApplicationVersion);
}

// The dialog is the device's own: it opens once the menu has finished its drawing.
bool ZRVersionMenuItem::onSelect()
{
    // The former flag is returned: the first press gets false and sets the timer, a second within
    // the 150 ms gets true and does nothing.
    if (!std::exchange(versionDialogPending, true))
        SetHardTimer("Version", showPendingVersionDialog, kVersionDialogDelayMs);
    return true;
}

ZROTAUpdateMenuItem::ZROTAUpdateMenuItem(ZRMenu* menu)
    : ZRMenuItem(menu, QV_CMD_OTA_UPDATE, translateToString32("Check for updates"))
{
}

bool ZROTAUpdateMenuItem::onSelect()
{
    if (mainDocumentWindow)
        mainDocumentWindow->requestUpdateCheck();
    return true;
}
