// The settings file and the history file, kept so that neither a loss of power, a card that can't be read nor a second
// reader costs them: a save replaces the file in one step, keeps what it held as a ".bak" copy, and first takes over
// what others have saved in it. A file that is missing or damaged gives way to its copy; one that can't be read stays.
#pragma once

#include "core/files.h"
#include "core/properties/properties.h"
#include "view/history/file_history.h"

class LVDocView;

class SettingsFileState {
public:
    static constexpr int kMaxBooksInHistory = 33;

    // Both change nothing when they fail. The settings are laid over those that are there.
    bool loadSettingsFile(const String32& path, const PropsHandle& props);
    bool loadHistoryFile(LVDocView& view, const String32& path);
    // There is a history, but the last load could not read it.
    bool isHistoryUnread() const { return _isHistoryUnread; }

    // To be called when the settings from the file are in force: what differs later was changed here, and by no other
    // reader.
    void rememberSettings(LVDocView& view, const PropsHandle& props);

    // First brings `props` up to date with the view's font. Doesn't write what the file holds already.
    [[nodiscard]] bool saveSettingsFile(LVDocView& view, const PropsHandle& props, const String32& path);
    // With the place in the open book; false without one.
    [[nodiscard]] bool saveHistoryFile(LVDocView& view, const String32& path);
    // The same without a question to the book.
    [[nodiscard]] bool writeHistoryFile(LVDocView& view, const String32& path);

private:
    bool isSavedAlready(const PropsHandle& props, const String32& path) const;
    PropsHandle withChangesOfOthers(const PropsHandle& props, const PropsHandle& stored) const;
    bool takeOverHistory(ZRFileHist& history, const String32& path);

    String32 _settingsPath;
    PropsHandle _knownProps; // as they were when the file was last read or written
    bool _isSettingsFileWritten = false;

    String32 _historyPath;
    FileStamp _historyStamp; // of the file as it was last read or written
    ZRHistoryMemory _seenHistory;
    bool _isHistoryUnread = false;

    // A file whose copy was read in its place. It is damaged, and must not become the next copy.
    String32 _settingsRestoredFrom;
    String32 _historyRestoredFrom;
};

// What the names of a book's own settings and stylesheet begin with: "/b/story" for "/b/story.epub" and for
// "/b/story.fb2.zip".
String32 bookPathStem(const String32& bookPath);
