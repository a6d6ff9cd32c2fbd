// The menus that the book's window opens, and its manual. A menu answers with a command when it closes.
#include "app/document_window.h"

#include "app/command_names.h"
#include "app/commands.h"
#include "app/fb2_fragment.h"
#include "app/font_sizes.h"
#include "app/key_names.h"
#include "app/menus/bookmark_menu.h"
#include "app/menus/cites_menu.h"
#include "app/menus/recent_books_menu.h"
#include "app/menus/toc_menu.h"
#include "app/settings/font_menus.h"
#include "app/settings/settings_menu.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "stream/open_path.h"
#include "view/doc_view.h"

namespace {

constexpr int kRowsPerPage = 8;

struct MainMenuItem {
    int command;
    // Only marked for translation, as the table is built at compile time. addBuiltInItems()
    // translates it each time the menu is made.
    const char* label;
};

// The order here is the order in the menu. At 8 rows a page, the eleven items take one full page
// and three rows of a second.
constexpr MainMenuItem kMainMenuItems[] = {
    {ACMD_ABOUT, N_("About")},
    {ACMD_GO_PAGE_DIALOG, N_("Go to page")},
    {ACMD_RECENT_BOOKS, N_("Open recent book")},
    {ACMD_DICTIONARY, N_("Dictionary")},
    {ACMD_CITE_DIALOG, N_("Cite")},
    {ACMD_CITATIONS_LIST, N_("Citations")},
    {ACMD_BOOKMARK_LIST, N_("Bookmarks")},
    {ACMD_SEARCH_DIALOG, N_("Search")},
    {ACMD_SETTINGS_MENU, N_("Settings")},
    {ACMD_SHOW_MANUAL, N_("Help")},
    {ACMD_SHOW_KEY_MAPPING, N_("Keyboard layout")},
};

void addCommandItem(ZRMenu& menu, int command, const String32& label)
{
    menu.addItem(std::make_unique<ZRMenuItem>(&menu, command, label));
}

void addBuiltInItems(ZRMenu& menu, bool hasManual)
{
    for (const auto& [command, label] : kMainMenuItems) {
        // Without a manual file the help item is left out, and the others keep their order.
        if (command != ACMD_SHOW_MANUAL || hasManual)
            addCommandItem(menu, command, translateToString32(label));
    }
}

// Behind a tab, each label names the key that does the same without the menu.
void addListedItems(ZRMenu& menu, const KeyAcceleratorTable& items, const KeyAcceleratorTable* keys)
{
    for (const KeyAccelerator& item : items) {
        String8 label = getCommandName(item.command, item.param);
        // Without a table of keys the labels stay bare. A key must match the command and its
        // parameter, so two items with one command and different parameters can show different
        // keys.
        if (const KeyAccelerator* key = keys ? keys->findCommand(item.command, item.param) : nullptr)
            label += String8("\t") + getKeyNameWithLong(key->key, key->flags != 0);
        addCommandItem(menu, item.command, utf8String8ToString32(label));
    }
}

String32 profileNameOf(const String32& settingsFile)
{
    // A name like "novel_zrq.ini" belongs to one book, while a file called just "zrq.ini" holds
    // the reader's defaults. The slash in the second test keeps the two apart, and other names
    // count as settings of a format.
    if (settingsFile.endsWithChars(U"_zrq.ini"))
        return translateToString32("This book");
    if (settingsFile.endsWithChars(U"/zrq.ini"))
        return translateToString32("Reader defaults");
    return translateToString32("Format defaults");
}

// Empty for a file that is too small or too large to be the manual.
String8 readManual(const String32& path)
{
    // Both limits are allowed sizes. A missing file gives a page that says so, while a size
    // outside the limits gives an empty text, for which showManual() opens nothing.
    constexpr uint32_t kLeastSize = 101;
    constexpr uint32_t kMostSize = 999'999;
    const LVStreamRef file = LVOpenPathStream(path, OpenRead);
    if (!file)
        return wrapTextAsFb2(fb2Title(translateUiText("No manual currently available for this language, sorry!")));
    String8 text;
    if (const uint32_t size = file->GetLength(); size >= kLeastSize && size <= kMostSize) {
        // Made as long as the file, to be read into directly, then cut to the count of bytes that
        // arrived, so that a short read leaves no zeros at the end.
        text.resize(int(size), 0);
        text.truncate(int(file->ReadFully(text.mutableData(), size)));
    }
    return text;
}

} // namespace

void V3DocViewWin::showMainMenu()
{
    auto* menu =
        new ZRFullScreenMenu(_wm, 0, translateToString32("Main Menu"), kRowsPerPage, _wm->currentScreen()->getRect());
    menu->setSkinName(U"#main");
    // A list from the key tables replaces the built-in items only if it has at least two. With one
    // item or none, the built-in menu is shown.
    if (const auto listed = _wm->getAccTables().find("mainMenuItems"); listed && listed->count() >= 2)
        addListedItems(*menu, *listed, _acceleratorTable.get());
    else
        addBuiltInItems(*menu, !_manualFile.isEmpty());
    menu->setAccelerators(_wm->getAccTables().find("menu"));
    menu->setStatusText(
        menu->hintWithKeys(N_("$1 - choose command\n$2, $3 - close"), {ACMD_DLG_SELECT, ACMD_DLG_OK, ACMD_DLG_CLOSE}));
    showListMenu(menu);
}

void V3DocViewWin::showListMenu(ZRMenu* menu)
{
    // The skin is applied before the window is activated, so the menu does not first appear
    // without it.
    menu->reconfigure(SCREEN_CHANGE_SKIN);
    _wm->activateWindow(menu);
}

// -- settings ---------------------------------------------------------------------------------------------------------

void V3DocViewWin::showSettingsMenu()
{
    _wm->activateWindow(new ZRSettingsMenu(_wm, refreshPropCopies(), ACMD_SAVE_SETTINGS,
                                           _wm->getAccTables().find("menu"), _wm->currentScreen()->getRect(),
                                           profileNameOf(_settingsFile)));
}

void V3DocViewWin::showFontSizeMenu()
{
    _wm->activateWindow(createFontSizeMenu(_wm, nullptr, kBookFontSizes, "zrq_option_font_size", refreshPropCopies(),
                                           Setting::kFontSize)
                            .release());
}

// The device's window answers the menu's command by turning the screen as the settings in force say.
void V3DocViewWin::showOrientationMenu()
{
    // release() gives the menu up to the window manager. Without it the menu would be destroyed at
    // the end of this statement, while its window is in use.
    _wm->activateWindow(createOrientationMenu(_wm, nullptr, _props).release());
}

// -- lists ------------------------------------------------------------------------------------------------------------

void V3DocViewWin::showRecentBooks()
{
    showListMenu(new ZRRecentBooksMenu(_wm, _docview.get(), kRowsPerPage, _wm->currentScreen()->getRect()));
}

void V3DocViewWin::showBookmarks(bool goToMode)
{
    // The mode is true for ACMD_GO_BOOKMARK and false for ACMD_BOOKMARK_LIST, and both open the
    // same menu.
    showListMenu(new ZRBookmarkMenu(_wm, _docview.get(), kRowsPerPage, _wm->currentScreen()->getRect(), goToMode));
}

void V3DocViewWin::showCitations()
{
    showListMenu(new ZRCitesMenu(_wm, _docview.get(), kRowsPerPage, _wm->currentScreen()->getRect()));
}

void V3DocViewWin::openTocMenu(const QvTocEntry* entries, int count, int currentPage)
{
    // The count must not be negative, as the conversion to size_t would make it huge.
    _wm->activateWindow(new ZRTocMenu(_wm, refreshPropCopies(), ACMD_TOUCH_TOC, _wm->getAccTables().find("menu"),
                                      _wm->currentScreen()->getRect(), {entries, size_t(count)}, currentPage));
}

// -- the manual -------------------------------------------------------------------------------------------------------

void V3DocViewWin::showManual()
{
    constexpr int kDefaultFontSize = 22;
    // The page has the book's font size, or 22 if the settings have none.
    if (const String8 text = readManual(_manualFile); !text.isEmpty())
        showTextPage(translateToString32("Help"), text)
            .requestFontSize(_props->intOr(Setting::kFontSize, kDefaultFontSize));
}
