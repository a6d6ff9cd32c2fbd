// The document window's settings and reading history: reading them, putting them in force, and saving them.
#include "app/document_window.h"

#include "app/commands.h"
#include "app/messages.h"
#include "app/tap_actions.h"
#include "core/log.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "view/doc_view.h"

namespace {

constexpr int kInfoPageFontSize = 26;

constexpr int kWarningMs = 4000;
constexpr const char* kHistoryWarning = N_("Could not save reading position and bookmarks. Changes may be lost.");

// Saves are tried again every few seconds: the reader is told of the first failure only.
bool recordSave(bool isSaved, bool& lastSaveFailed, const char* warning)
{
    // The exchange stores this outcome and yields the previous one, so a success in between arms
    // the warning again. Outcomes failed, failed, saved, failed give a message at the first and
    // the fourth.
    const bool wasTold = std::exchange(lastSaveFailed, !isSaved);
    if (!isSaved && !wasTold)
        showMessage(ICON_WARNING, translateUiText(warning), kWarningMs);
    return isSaved;
}

} // namespace

// -- settings ---------------------------------------------------------------------------------------------------------

bool V3DocViewWin::readSettingsFile(const String32& path)
{
    ZRLog::writeDebug("loading settings from %s", string32ToUtf8(path).data());
    // Kept even when the file isn't found, so that a later saveSettings() without a path writes
    // there.
    _settingsFile = path;
    const bool isFound = _fileState.loadSettingsFile(path, _props);
    // Only a file that was found gets this size, and only if it names none itself.
    if (isFound)
        _props->putIntIfAbsent(Setting::kFilePropsFontSize, kInfoPageFontSize);
    else
        ZRLog::writeDebug("settings file not found: %s", string32ToUtf8(path).data());

    _docview->fillDefaultProps(_props);
    setDefaultTapZoneActions(_props);
    // The whole store is passed as the change, so everything is applied whatever was in force
    // before.
    putInForce(_props);
    _fileState.rememberSettings(*_docview, _props);
    return isFound;
}

// A book may lie beside settings of its own. The book that is open must not take them: it closes.
void V3DocViewWin::useSettingsOf(const String32& book)
{
    const PropsHandle settings = createEmptyProps();
    const String32 path = findSettingsOf(book, settings);
    // The base findSettingsOf() answers with an empty path, so only a derived window gets past
    // this point. When the path is the one in use, the book stays open and nothing is saved or
    // read.
    if (path.isEmpty() || path == _settingsFile)
        return;
    // Must come before the exchange and readSettingsFile(): until then _props and _settingsFile
    // still belong together, and afterwards the old settings would go into the new file.
    saveSettings();
    _docview->buildBlankDocument();

    // The new store already holds the defaults that findSettingsOf() put in; the file is read over
    // them.
    const PropsHandle before = std::exchange(_props, settings);
    readSettingsFile(path);
    _newProps = _props->cloneAll();
    _newProps->putTextIfAbsent(Setting::kSkinFile, before->textOr(Setting::kSkinFile, ""));
    _newProps->putText(Setting::kOrientation, before->textOr(Setting::kOrientation, "")); // the screen isn't turned
    // The settings must name what the screen shows now, or applySettings() would compare against
    // the wrong state. With skin "a" shown and "b" in the file, _props gets "a" and _newProps
    // keeps "b", so the skin is loaded. If the file names none, both say "a" and nothing is
    // loaded.
    for (const Char8* key : {Setting::kSkinFile, Setting::kOrientation})
        _props->putText(key, before->textOr(key, ""));
    applySettings();
}

PropsHandle V3DocViewWin::refreshPropCopies()
{
    // Settings that the view doesn't handle are taken out of its answer first, because its old
    // values for them would otherwise displace the current ones in _props.
    _props = propsUnion(propsDifference(_docview->getViewProps(), _propsIgnoredByView), _props);
    // A clone, so that edits stay out of _props until applySettings() compares the two.
    _newProps = _props->cloneAll();
    return _newProps;
}

void V3DocViewWin::applySettings()
{
    // Goes before the comparison below: loadChosenSkin() writes one name into both stores, so the
    // skin no longer counts as a changed entry.
    if (_props->textOr(Setting::kSkinFile, "") != _newProps->textOr(Setting::kSkinFile, ""))
        loadChosenSkin();

    const PropsHandle changed = propsChangedEntries(_props, _newProps);
    ZRLog::writeTrace("applySettings() - %d options changed", changed->entryCount());
    if (changed->contains(Setting::kOrientation)) {
        ZRLog::writeTrace("QV orientation have changed");
        _wm->postCommand(ACMD_ORIENTATION_MENU, kOrientationFromSettings);
    }
    // Must precede putInForce(), which reads the screen settings and key overrides from _props and
    // not from the changed entries. From here both handles share one store, so call
    // refreshPropCopies() before the next edit.
    _props = _newProps;
    putInForce(changed);
}

// Afterwards the settings and their working copy both name the skin that is shown.
bool V3DocViewWin::loadChosenSkin()
{
    const String32 chosen = _newProps->textOr(Setting::kSkinFile, "");
    const bool isLoaded = _wm->loadSkinByName(chosen);
    // If "b" was chosen and can't be loaded while "a" is in force, both stores end with "a".
    const String32 shown = isLoaded ? chosen : _props->textOr(Setting::kSkinFile, "");
    _props->putText(Setting::kSkinFile, shown);
    _newProps->putText(Setting::kSkinFile, shown);
    return isLoaded;
}

void V3DocViewWin::putInForce(const PropsHandle& changed)
{
    // Collected over all calls, since one call may carry just a few changed entries and
    // refreshPropCopies() needs the full set.
    _propsIgnoredByView = propsUnion(_docview->propsApply(changed), _propsIgnoredByView);
    _wm->currentScreen()->setFullUpdateInterval(_props->valueOf(Setting::kFullUpdateInterval));
    _wm->currentScreen()->setTurboUpdateEnabled(_props->valueOf(Setting::kTurboUpdate));
    setAccelerators(_wm->getAccTables().findWithPropOverrides("main", _props));
    setDirty();
}

bool V3DocViewWin::saveSettings(const String32& path)
{
    // A given path becomes the file for later saves, even if this save fails.
    if (!path.isEmpty())
        _settingsFile = path;
    const String8 name = string32ToUtf8(_settingsFile);
    const bool isSaved = _fileState.saveSettingsFile(*_docview, _props, _settingsFile);
    if (!isSaved)
        ZRLog::writeError("Cannot save settings to %s", name.data());
    ZRLog::writeInfo("V3DocViewWin::saveSettings(%s)", name.data());
    return recordSave(isSaved, _settingsSaveFailed,
                      N_("Could not save settings. Changes may be lost when Lorivanter closes."));
}

// -- the reading history ----------------------------------------------------------------------------------------------

bool V3DocViewWin::loadHistory(const String32& path)
{
    ZRLog::writeTrace("V3DocViewWin::loadHistory( %s )", string32ToUtf8(path).data());
    _historyFile = path;
    const bool isRead = _fileState.loadHistoryFile(*_docview, path);
    // A false result alone shows no message; the reader is told only when the file state marks the
    // history as unread.
    if (_fileState.isHistoryUnread())
        showMessage(
            ICON_WARNING,
            translateUiText(N_("Could not read your places and bookmarks. Books open at their beginning for now.")),
            kWarningMs);
    return isRead;
}

bool V3DocViewWin::saveHistory(const String32& path, bool exportBookmarks)
{
    if (!path.isEmpty())
        _historyFile = path;
    const String8 name = string32ToUtf8(_historyFile);
    const bool isSaved = _fileState.saveHistoryFile(*_docview, _historyFile);
    if (name.isEmpty())
        ZRLog::writeError("Cannot write history file - no file name specified");
    else if (!isSaved)
        ZRLog::writeError("Cannot save reading history to %s", name.data());

    // After the place, which matters more when the time or the disk runs out.
    if (exportBookmarks && !name.isEmpty()) {
        ZRLog::writeDebug("Exporting bookmarks to %s", string32ToUtf8(_notesDir).data());
        const bool isExported = _docview->exportBookmarks(_notesDir);
        const ZRHistoryEntry* book = _docview->history().getRecord(_docview->fileName(), _docview->fileSize());
        // A failed export counts only if the book has a record with notes. Without one there was
        // nothing to write, so the outcome is recorded as a success.
        recordSave(isExported || !book || !book->hasNotes(), _notesExportFailed,
                   N_("Could not write the text file of your citations. They are still in the list of citations."));
    }
    ZRLog::writeInfo("V3DocViewWin::saveHistory(%s)", name.data());
    // Has its own flag, so that a book cut short and a failing history file are each told once.
    // Neither this nor the export affects the result.
    recordSave(!_docview->isBookCutShort(), _placeIsLost, kHistoryWarning);
    return recordSave(isSaved, _historySaveFailed, kHistoryWarning);
}

bool V3DocViewWin::saveHistoryAndSettings(bool exportBookmarks)
{
    if (!_docview->hasOpenDocument())
        return false;
    // Held in a variable so that a failed history doesn't keep the settings from being saved.
    const bool isHistorySaved = saveHistory({}, exportBookmarks);
    return saveSettings() && isHistorySaved;
}
