#include "app/settings_files.h"

#include "core/files.h"
#include "core/paths.h"
#include "core/setting_keys.h"
#include "stream/memory_stream.h"
#include "stream/open_path.h"
#include "view/doc_view.h"

namespace {

constexpr uint32_t kMaxSettingsFileSize = 2 * 1024 * 1024;

// `read` takes a stream and tells whether it held what it should.
template <class Read>
bool readFileOrCopy(const String32& path, String32& restoredFrom, Read read)
{
    for (const bool isCopy : {false, true}) {
        const LVStreamRef file = LVOpenPathStream(isCopy ? path + U".bak" : path, OpenRead);
        if (file && read(file)) {
            restoredFrom = isCopy ? path : String32();
            return true;
        }
    }
    return false;
}

// `content` is anything with a writeToStream.
template <class Content>
bool writeFileAndCopy(const String32& path, String32& restoredFrom, const Content& content)
{
    const LVStreamRef bytes = LVMemoryStream::createEmpty();
    if (!bytes || !content.writeToStream(bytes.get()) || !LVSaveFileAtomically(path, bytes, path != restoredFrom))
        return false;
    restoredFrom.clear();
    return true;
}

} // namespace

bool SettingsFileState::loadSettingsFile(const String32& path, const PropsHandle& props)
{
    return readFileOrCopy(path, _settingsRestoredFrom, [&](const LVStreamRef& file) {
        const PropsHandle stored = createEmptyProps();
        if (file->GetLength() > kMaxSettingsFileSize || !stored->readFromStream(file.get()))
            return false;
        for (int i = 0; i < stored->entryCount(); ++i)
            props->putText(stored->nameAt(i), stored->valueAt(i));
        return stored->entryCount() > 0;
    });
}

bool SettingsFileState::loadHistoryFile(LVDocView& view, const String32& path)
{
    return readFileOrCopy(path, _historyRestoredFrom,
                          [&](const LVStreamRef& file) { return view.history().readFromStream(file); });
}

bool SettingsFileState::saveSettingsFile(LVDocView& view, const PropsHandle& props, const String32& path)
{
    if (path.isEmpty())
        return false;
    constexpr const Char8* kChangedInView[] = {Setting::kFontFace, Setting::kBaseWeight, Setting::kEmbolden,
                                               Setting::kFontSize};
    for (const Char8* key : kChangedInView) {
        if (String32 value; view.getViewProps()->lookupText(key, value))
            props->putText(key, value);
    }
    if (isSavedAlready(props, path))
        return true;
    if (!writeFileAndCopy(path, _settingsRestoredFrom, *props))
        return false;
    _savedProps = props->cloneAll();
    _savedPath = path;
    return true;
}

bool SettingsFileState::isSavedAlready(const PropsHandle& props, const String32& path) const
{
    return _savedProps && path == _savedPath && LVIsExistingFile(path) &&
           props->entryCount() == _savedProps->entryCount() &&
           propsChangedEntries(_savedProps, props)->entryCount() == 0;
}

bool SettingsFileState::saveHistoryFile(LVDocView& view, const String32& path)
{
    if (path.isEmpty() || !view.hasOpenDocument())
        return false;
    view.savePosition();
    view.history().entries().dropAfter(kMaxBooksInHistory - 1);
    return writeFileAndCopy(path, _historyRestoredFrom, view.history());
}

String32 bookPathStem(const String32& bookPath)
{
    const int fb2 = bookPath.findAscii(".fb2");
    return fb2 >= 0 ? bookPath.substr(0, fb2)
                    : LVPathDirectoryPart(bookPath, true) + LVPathNameWithoutExtension(bookPath);
}
