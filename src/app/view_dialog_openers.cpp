// The dialogs and pages that a view dialog opens over itself.
#include "app/view_dialog.h"

#include "app/command_names.h"
#include "app/commands.h"
#include "app/dialogs/links_dialog.h"
#include "app/dialogs/number_dialog.h"
#include "app/dialogs/screen_keyboard.h"
#include "app/dialogs/text_page.h"
#include "app/dialogs/toc_dialog.h"
#include "app/dictionary/local_dictionary.h"
#include "app/fb2_fragment.h"
#include "app/key_names.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "view/doc_view.h"

namespace {

// The key table is set before the window becomes active, so that its very first key press is
// already looked up among the dialog keys. The window must not be null.
void activateWithDialogKeys(ZRGUIWindowBase* window)
{
    ZRGUIWindowManager& windowManager = *window->getWindowManager();
    window->setAccelerators(windowManager.getAccTables().find("dialog"));
    windowManager.activateWindow(window);
}

String8 noDictionariesText()
{
    String8 text = fb2Title(translateUiText("No dictionaries found"));
    // N_ only marks the strings for the translators; the translation itself is fetched in the
    // loop, in the language in force at that time.
    for (const char* advice : {N_("Place dictionaries to directory 'dict' of SD card."),
                               N_("Dictionaries in standard unix .dict format are supported."),
                               N_("For each dictionary, pair of files should be provided: data file (with .dict or "
                                  ".dict.dz extension, and index file with .index extension")})
        text += String8("<p>") + fb2Text(translateUiText(advice)) + "</p>";
    return text;
}

// Builds a table of two columns, one row for each key with its function. An entry whose flags are
// not 0 is named as a long press.
String8 keyHelpText(const KeyAcceleratorTable& keys)
{
    String8 text = String8("<table><tr><th><b>") + fb2Text(translateUiText("Key")) + "</b></th><th><b>" +
                   fb2Text(translateUiText("Assigned function")) + "</b></th></tr>";
    for (const KeyAccelerator& entry : keys) {
        const String8 row = String8("<tr><td>") + fb2Text(getKeyNameWithLong(entry.key, entry.flags != 0)) +
                            "</td><td>" + fb2Text(getCommandName(entry.command, entry.param)) + "</td></tr>";
        // The whole row is compared, tags included, so a key name that is merely part of another
        // can't match. Two codes with the same key name and function leave one row; the same key
        // with another function keeps its own.
        if (text.view().find(row.view()) == std::string_view::npos) // several codes can stand for one key
            text += row;
    }
    return text + "</table>";
}

} // namespace

// The window manager gets the new page as a bare pointer. The view that is returned belongs to
// that page, so the reference must not be kept beyond the page's life.
LVDocView& ZRViewDialog::showTextPage(const String32& title, const String8& text)
{
    auto* page = new ZRTextPage(_wm, title, text);
    _wm->activateWindow(page);
    return *page->getDocView();
}

void ZRViewDialog::showKeyHelp()
{
    // Without a key table, or with an empty one, no window opens.
    if (_acceleratorTable && _acceleratorTable->count() > 0)
        showTextPage(translateToString32("Keyboard layout"), wrapTextAsFb2(keyHelpText(*_acceleratorTable)));
}

// -- going elsewhere --------------------------------------------------------------------------------------------------

void ZRViewDialog::showTocDialog()
{
    // ACMD_GO_PAGE is the command for the chosen page; onCommand expects its parameter to count
    // from 1.
    activateWithDialogKeys(new ZRTOCDialog(_wm, translateToString32("Table of contents"), ACMD_GO_PAGE,
                                           _docview->totalPages(), _docview.get()));
}

// The limits 0 and 100 match the range to which onCommand clamps ACMD_GO_PERCENT.
void ZRViewDialog::showGoToPercentDialog()
{
    activateWithDialogKeys(
        new ZRNumberEditDialog(_wm, translateToString32("Enter position percent"), {}, ACMD_GO_PERCENT, 0, 100));
}

bool ZRViewDialog::showLinksDialog(bool toolbarFirst)
{
    ZRLinksDialog* dialog = ZRLinksDialog::create(_wm, this, toolbarFirst);
    // There may be no dialog to show, and activateWithDialogKeys would dereference the null
    // pointer.
    if (dialog)
        activateWithDialogKeys(dialog);
    return dialog != nullptr;
}

// -- keyboards --------------------------------------------------------------------------------------------------------

void ZRViewDialog::showSearchDialog()
{
    showKeyboard(ACMD_SEARCH_TEXT, translateToString32("Search"));
}

void ZRViewDialog::showDictionaryKeyboard()
{
    showKeyboard(ACMD_DICTIONARY_WORD, translateToString32("Find in dictionary"));
}

// Searching and looking up a word share this keyboard and _searchPattern; only the result command
// tells onCommand which of the two was meant.
void ZRViewDialog::showKeyboard(int resultCommand, const String32& title)
{
    // Drops the text of an earlier search. If nothing is entered, onCommand then finds the pattern
    // empty and does nothing.
    _searchPattern.clear();
    _wm->activateWindow(new ZRScreenKeyboard(_wm, resultCommand, title, _searchPattern));
}

// -- dictionaries -----------------------------------------------------------------------------------------------------

bool ZRViewDialog::checkLocalDictionaries()
{
    // Opens no window when a dictionary is there, so callers can go straight on to their own.
    if (!openLocalDictionary().isEmpty())
        return true;
    showTextPage(translateToString32("Dictionary"), wrapTextAsFb2(noDictionariesText()));
    return false;
}

// The title keeps the word as it was entered, while the dictionary is asked in UTF-8. The result
// is true whatever the dictionary answers, so it doesn't tell whether the word was found.
bool ZRViewDialog::showDictionaryArticle(const String32& word)
{
    showTextPage(word, wrapTextAsFb2(openLocalDictionary().translate(string32ToUtf8(word))));
    return true;
}
