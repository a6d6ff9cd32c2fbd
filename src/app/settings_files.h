// The settings file and the history file, kept so that a loss of power costs neither: a save replaces the file in one
// step and keeps what it held as a ".bak" copy, and a file that is missing or damaged gives way to that copy.
#pragma once

#include "core/properties/properties.h"

class LVDocView;

class SettingsFileState {
public:
    static constexpr int kMaxBooksInHistory = 33;

    // Both change nothing when they fail. The settings are laid over those that are there.
    bool loadSettingsFile(const String32& path, const PropsHandle& props);
    bool loadHistoryFile(LVDocView& view, const String32& path);

    // First brings `props` up to date with the view's font. Doesn't write what the file holds already.
    [[nodiscard]] bool saveSettingsFile(LVDocView& view, const PropsHandle& props, const String32& path);
    // With the place in the open book; false without one.
    [[nodiscard]] bool saveHistoryFile(LVDocView& view, const String32& path);

private:
    bool isSavedAlready(const PropsHandle& props, const String32& path) const;

    PropsHandle _savedProps; // as they were last written
    String32 _savedPath;
    // A file whose copy was read in its place. It is damaged, and must not become the next copy.
    String32 _settingsRestoredFrom;
    String32 _historyRestoredFrom;
};

// What the names of a book's own settings and stylesheet begin with: "/b/story" for "/b/story.epub" and for
// "/b/story.fb2.zip".
String32 bookPathStem(const String32& bookPath);
