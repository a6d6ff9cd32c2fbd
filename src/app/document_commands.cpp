// The commands that the book's window carries out itself; the rest go on to the view dialog, and from there to the
// view.
#include "app/document_window.h"

#include "app/command_names.h"
#include "app/commands.h"
#include "app/dialogs/cite_window.h"
#include "app/messages.h"
#include "core/log.h"
#include "core/setting_keys.h"
#include "core/translation/translator.h"
#include "view/doc_view.h"

bool V3DocViewWin::onCommand(int command, int parameter)
{
    ZRLog::writeInfo("V3DocViewWin::onCommand(%d [%s], %d)", command, getCommandName(command, parameter).data(),
                     parameter);
    switch (command) {
    case DCMD_FONT_STEP_UP:
    case DCMD_FONT_STEP_DOWN:
    case DCMD_BASE_WEIGHT_SET:
    case DCMD_BOLD_TOGGLE:
        // The settings are saved after the base class has had the command. Its answer is not used,
        // and the command counts as handled.
        ZRViewDialog::onCommand(command, parameter);
        saveSettings();
        break;
    case ACMD_SAVE_SETTINGS:
    case ACMD_FONT_SIZE_MENU:
        applySettings();
        saveSettings();
        if (const auto skin = _wm->getSkin())
            skin->clearImageCache();
        break;
    case ACMD_SKIN_MENU:
        if (loadChosenSkin()) {
            applySettings();
            saveSettings();
        }
        break;

    case DCMD_SHORTCUT_MARK_SAVE:
        saveBookmark(parameter);
        if (_props->valueOf(Setting::kAutosaveBookmarks))
            saveHistory();
        break;
    case DCMD_SAVE_HISTORY:
        saveHistory();
        saveSettings();
        break;
    case DCMD_SAVE_TO_CACHE:
        saveCacheCompletely();
        break;
    case ACMD_OPEN_RECENT_BOOK:
    case ACMD_SWITCH_TO_RECENT_BOOK:
        // The cache is saved while the open book is still in the view. Switching means entry 1
        // whatever the parameter is, while the other command brings its index along.
        saveCacheCompletely();
        openRecentBook(command == ACMD_OPEN_RECENT_BOOK ? parameter : 1);
        break;
    case ACMD_CLOSE_BOOK:
        _wm->closeAllWindows();
        break;

    case ACMD_MAIN_MENU:
        showMainMenu();
        break;
    case ACMD_SETTINGS_MENU:
        showSettingsMenu();
        break;
    case ACMD_FONT_SIZE_SETTINGS:
        showFontSizeMenu();
        break;
    case ACMD_ORIENTATION_SETTINGS:
        showOrientationMenu();
        break;
    case ACMD_RECENT_BOOKS:
        showRecentBooks();
        break;
    case ACMD_BOOKMARK_LIST:
    case ACMD_GO_BOOKMARK:
        showBookmarks(command == ACMD_GO_BOOKMARK);
        break;
    case ACMD_CITE_DIALOG:
        enterCiteMode(_wm, this);
        break;
    case ACMD_CITATIONS_LIST:
        showCitations();
        break;
    case ACMD_ABOUT:
        showDocumentInfo();
        break;
    case ACMD_SHOW_MANUAL:
        showManual();
        break;

    default:
        // Numbers above ACMD_PAGE_BASE carry a page: the base plus 12 goes to page 12. The base
        // class answers for the others that have no case here.
        if (command <= ACMD_PAGE_BASE)
            return ZRViewDialog::onCommand(command, parameter);
        goToListedPage(command - ACMD_PAGE_BASE);
    }
    return true;
}

void V3DocViewWin::saveCacheCompletely()
{
    _docview->swapToCacheAndMark();
    _docview->saveCacheStep(DeadlineTimer());
}

// The full update wipes out the list that the page was chosen from.
void V3DocViewWin::goToListedPage(int page)
{
    // A number past the end leads to the last page.
    page = std::min(page, _docview->totalPages());
    ZRLog::writeTrace("V3DocViewWin::onCommand(): page = %d", page);
    if (ZRViewDialog::onCommand(ACMD_GO_PAGE, page)) // the device's window would update the panel too
        _wm->update(true, true);
}

void V3DocViewWin::openRecentBook(int index)
{
    _docview->savePosition();
    const LVOwnedPtrList<ZRHistoryEntry>& books = _docview->history().entries();
    // Replaced entries are passed over: if 1 and 2 are replaced, index 1 ends at 3. An index below
    // 1 is not moved, and is refused below like one past the end.
    while (index >= 1 && index < books.count() && _docview->history().isReplaced(*books[index]))
        ++index;
    if (index < 1 || index >= books.count())
        return;
    // Both names are taken before the history is saved and another book is loaded, as the way back
    // needs the old name when the view may have no book any more.
    const String32 wanted = books[index]->fullPath();
    const String32 current = _docview->fileName();
    if (_docview->hasOpenDocument())
        saveHistory();

    // The settings change before the book is loaded, so a failed load has to put back those of the
    // current one.
    useSettingsOf(wanted);
    if (loadDocument(wanted))
        return;
    // A file that has gone leaves the book open. One that is damaged has closed it by the time that shows.
    useSettingsOf(current);
    // The name is empty if no book was open before, and then there is nothing to load again.
    if (!_docview->hasOpenDocument() && !current.isEmpty())
        loadDocument(current);
}

void V3DocViewWin::saveBookmark(int number)
{
    const ZRHistoryEntry* book = _docview->currentHistoryRecord();
    // Number 0 asks for a free place, so it is refused when the book's record has none left.
    // Another number is passed on even then, and so is 0 when there is no record yet.
    if (number == 0 && book && book->firstFreeShortcut() < 0)
        showMessage(ICON_WARNING, translateUiText(N_("All bookmarks are in use. Delete one first.")));
    else
        _docview->saveShortcutBookmark(number);
    setDirty();
}
