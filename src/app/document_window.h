// V3DocViewWin: the window of the open book. It holds the reader's settings, keeps them and the reading history in
// their files, chooses each book's stylesheet, and carries out the commands that menus, keys and taps send.
#pragma once

#include <ctime>

#include "app/settings_files.h"
#include "app/view_dialog.h"
#include "core/docview_callback.h"

struct QvTocEntry;
class ZRMenu;

class V3DocViewWin : public ZRViewDialog, public LVDocViewCallback {
public:
    V3DocViewWin(ZRGUIWindowManager* windowManager, const String32& dataDir);
    ~V3DocViewWin() override;

    // -- setting up, and the book (document_window.cpp) ---------------------------------------------------------------

    // Books look for the sheet of their format beside the last one that was loaded here. False for an empty file.
    bool loadStyleSheet(const String32& path);
    bool loadDefaultCover(const String32& path); // false when the built-in cover had to do
    bool setManualFile(const String32& path);    // false when there is no such file
    void setNotesDir(const String32& path) { _notesDir = path; }
    const String32& dataDir() const { return _dataDir; }
    const String32& styleSheetDir() const { return _cssDir; } // with its delimiter; empty before the first sheet

    bool loadDocument(const String32& path); // at the place where it was left
    String32 getDocLanguage() const;

    void refresh() override;
    void closing() override;

    void OnLoadFileBegin(const String32& fileName) override;
    void OnLoadFileFormatDetected(int formatId) override;
    void OnLoadFileProgress(int percent) override;
    void OnLoadFileFirstPagesReady() override;
    void OnLoadFileFailed(const String32& reason) override;
    void OnLoadFileCutShort() override;
    void OnFormatBegin() override;
    void OnFormatProgress(int percent) override;
    void OnFormatDone() override;
    virtual void showWaitProgress(const String32& iconName, int percent);

    // -- settings and history (document_settings.cpp); an empty path is that of the file last read or saved -----------

    const PropsHandle& getProps() const { return _props; }       // the settings in force
    const PropsHandle& getNewProps() const { return _newProps; } // the working copy
    // Takes into the settings what commands have changed in the view, and gives a new working copy of them to edit.
    PropsHandle refreshPropCopies();
    void applySettings(); // puts the working copy in force

    bool readSettingsFile(const String32& path); // over getProps(); applies them also when it isn't found
    bool loadHistory(const String32& path);
    // Of a run of failures the reader is told once.
    bool saveSettings(const String32& path = {});
    bool saveHistory(const String32& path = {}, bool exportBookmarks = true);
    bool saveHistoryAndSettings(bool exportBookmarks); // false without a book
    // The history as it was brought up to date last: for an end in which the book can't be asked any more.
    void saveHistoryAsItIs() { (void)_fileState.writeHistoryFile(*_docview, _historyFile); }
    bool hasFailedSave() const { return _settingsSaveFailed || _historySaveFailed; } // the last one of either file
    const String32& settingsFile() const { return _settingsFile; }

    // -- commands (document_commands.cpp, document_menus.cpp, document_info.cpp) --------------------------------------

    bool onCommand(int command, int parameter) override;
    void openRecentBook(int index); // in the history, where 0 is the open book
    void saveBookmark(int number);  // 0: the first free one; tells when there is none

    void showMainMenu();
    void showSettingsMenu();
    void showFontSizeMenu();
    void showOrientationMenu();
    void showRecentBooks();
    void showBookmarks(bool goToMode); // otherwise a choice sets the bookmark
    void showCitations();
    void openTocMenu(const QvTocEntry* entries, int count, int currentPage);
    void showManual();
    void showDocumentInfo();

    // The file with the settings for a book, and the defaults below them; empty when all books have the same.
    virtual String32 findSettingsOf(const String32& /*book*/, const PropsHandle& /*defaults*/) { return {}; }
    // For the items of the settings menu that only the device's window can answer.
    virtual void showVersion() {}
    virtual void requestUpdateCheck() {}

protected:
    PropsHandle _props = createEmptyProps();
    PropsHandle _newProps = _props; // the same store, except while a menu edits a copy

private:
    bool applyStyleSheetFile(const String32& path);
    void reportProgress(int percent);
    void putInForce(const PropsHandle& changed);
    bool loadChosenSkin();
    void useSettingsOf(const String32& book);
    void saveCacheCompletely();
    void goToListedPage(int page);
    void showListMenu(ZRMenu* menu);

    const String32 _dataDir;
    String32 _settingsFile;
    String32 _historyFile;
    String32 _notesDir; // where bookmarks are exported to
    String32 _manualFile;
    String32 _cssDir;
    PropsHandle _propsIgnoredByView = createEmptyProps(); // it keeps them all the same, and its values may be old
    SettingsFileState _fileState;
    bool _settingsSaveFailed = false;
    bool _historySaveFailed = false;
    bool _notesExportFailed = false;
    bool _placeIsLost = false; // of a book that could not be read to its end
    bool _hasOpenedBook = false;
    time_t _loadStartTime = 0;
};

// The window of the book, from its construction to its destruction; null otherwise.
extern constinit V3DocViewWin* mainDocumentWindow;
