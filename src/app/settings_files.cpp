/*
 * Reads and writes the settings and the reading history, falls back on a ".bak" copy when a file
 * cannot be used, and merges in what others have written meanwhile. A load notes the path and
 * whether the copy stood in; for the history it also notes a file stamp and the entries seen. A
 * save to the same path holds the directory lock, checks the file against these notes, merges and
 * then writes. The settings are merged only once rememberSettings or an earlier save has set the
 * known values; without them the file is replaced outright.
 */
#include "app/settings_files.h"

#include <string>

#include "core/log.h"
#include "core/paths.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "formats/book_parts.h"
#include "stream/file_stream.h"
#include "stream/memory_stream.h"
#include "stream/open_path.h"
#include "stream/stream_tools.h"
#include "view/doc_view.h"

namespace {

constexpr uint32_t kMaxSettingsFileSize = 2 * 1024 * 1024;

// The difference decides what a save may do: a missing or damaged settings file is written over,
// while a refused one is left alone unless its copy had been read in its place.
enum class Reading {
    Done,
    Missing,
    Damaged,
    Refused, // by the device; it may work the next time
};

// `readContent` tells whether the file held what it should.
template <class ReadContent>
Reading readFile(const String32& path, ReadContent readContent)
{
    if (LVIsMissingFile(path))
        return Reading::Missing;
    const LVStreamRef file = LVOpenPathStream(path, OpenRead);
    const bool isGood = file && readContent(file);
    // Asked after the content was read, and before its verdict counts: a failed read can make a
    // good file look damaged.
    if (!file || LVFailedReadCount(file) > 0)
        return Reading::Refused;
    return isGood ? Reading::Done : Reading::Damaged;
}

std::string textOf(const LVStreamRef& file)
{
    std::string text = readStreamBytes(file, kMaxSettingsFileSize);
    // Cuts the text at its first zero byte. The min is needed because find gives npos when there
    // is none, and erase throws for a position past the end.
    return text.erase(std::min(text.find('\0'), text.size()));
}

// A settings file has no sign of its end. A killed writer or a full card leaves its beginning, up to the middle of a
// line. The copy goes on there with further lines, and has no other names before: that tells it from one written or
// changed by hand.
bool isCutShort(const String32& path, const LVStreamRef& file, const ZRPropAccessor& settings)
{
    const std::string text = textOf(file);
    const std::string lastLine = text.substr(text.rfind('\n') + 1);
    // Text that ends with a line feed, or is empty, has no broken line.
    if (lastLine.empty())
        return false;
    const std::string copy = textOf(LVOpenPathStream(path + U".bak", OpenRead));
    // Say the file is "a=1\nbc" and the copy "a=1\nbc=2\nd=3\n". The last line "bc" is found after
    // the first line feed and `rest` is "=2\nd=3\n": the line goes on and another entry follows.
    // The part before holds only "a", which the settings have too, so the file counts as cut
    // short.
    const size_t lineFeed = copy.find('\n' + lastLine);
    if (lineFeed == std::string::npos)
        return false;
    const std::string_view rest = std::string_view(copy).substr(lineFeed + 1 + lastLine.size());
    // A complete last line that merely lacks its line end is no cut. If it ends with '\r' and the
    // copy goes on with '\n', the break fell inside the line end, and that is one.
    const bool isWholeLine = rest.starts_with("\r\n") || (rest.starts_with('\n') && !lastLine.ends_with('\r'));
    const bool isLastOfCopy = rest.find('=', rest.find('\n')) == std::string_view::npos;
    if (isWholeLine || isLastOfCopy)
        return false;
    const PropsHandle before = createEmptyProps();
    before->readFromStream(LVMemoryStreamFromArray(copy.data(), uint32_t(lineFeed)).get());
    for (int i = 0; i < before->entryCount(); ++i) {
        if (!settings.contains(before->nameAt(i)))
            return false;
    }
    return true;
}

Reading readSettings(const String32& path, PropsHandle& settings)
{
    return readFile(path, [&](const LVStreamRef& file) {
        // A fresh set for each attempt, so that entries of a damaged file do not mix with those of
        // its copy. A file that is too long or yields no entry counts as damaged.
        settings = createEmptyProps();
        return file->GetLength() <= kMaxSettingsFileSize && settings->readFromStream(file.get()) &&
               settings->entryCount() > 0 && !isCutShort(path, file, *settings);
    });
}

Reading readHistory(const String32& path, ZRFileHist& history)
{
    return readFile(path, [&](const LVStreamRef& file) { return history.readFromStream(file); });
}

// Gives what became of the file itself, and notes in `restoredFrom` when its copy was read in its place.
template <class Content>
Reading readFileOrCopy(const String32& path, String32& restoredFrom, Reading (*read)(const String32&, Content&),
                       Content& content)
{
    restoredFrom.clear();
    Reading result = read(path, content);
    // A refusal may pass, so the file gets one more try before its copy is used.
    if (result == Reading::Refused)
        result = read(path, content);
    if (result != Reading::Done && read(path + U".bak", content) == Reading::Done)
        restoredFrom = path;
    return result;
}

// `content` is anything with a writeToStream.
template <class Content>
bool writeFileAndCopy(const String32& path, String32& restoredFrom, const Content& content)
{
    const LVStreamRef bytes = LVMemoryStream::createEmpty();
    // The last argument is false while `restoredFrom` names this path, that is, until the first
    // successful save after the copy was read in the file's place. A failed save leaves the note
    // as it is.
    if (!bytes || !content.writeToStream(bytes.get()) || !LVSaveFileAtomically(path, bytes, path != restoredFrom))
        return false;
    restoredFrom.clear();
    return true;
}

// What the view chose by itself.
void takeFontOf(const LVDocView& view, ZRPropAccessor& props)
{
    constexpr const Char8* kChangedInView[] = {Setting::kFontFace, Setting::kBaseWeight, Setting::kEmbolden,
                                               Setting::kFontSize};
    for (const Char8* key : kChangedInView) {
        if (String32 value; view.getViewProps()->lookupText(key, value))
            props.putText(key, value);
    }
}

} // namespace

// -- the settings -----------------------------------------------------------------------------------------------------

bool SettingsFileState::loadSettingsFile(const String32& path, const PropsHandle& props)
{
    _settingsPath = path;
    // Makes the next save write even if nothing has changed.
    _isSettingsFileWritten = false;
    PropsHandle stored;
    if (readFileOrCopy(path, _settingsRestoredFrom, readSettings, stored) != Reading::Done &&
        _settingsRestoredFrom.isEmpty())
        return false;
    // Laid over `props`: entries that the file lacks keep their present values.
    for (int i = 0; i < stored->entryCount(); ++i)
        props->putText(stored->nameAt(i), stored->valueAt(i));
    return true;
}

void SettingsFileState::rememberSettings(LVDocView& view, const PropsHandle& props)
{
    // A clone, so that later changes to `props` can be told from it. The view's fonts are included
    // because a save puts them into `props` too; otherwise they would look like changes made here.
    _knownProps = props->cloneAll();
    takeFontOf(view, *_knownProps);
}

bool SettingsFileState::saveSettingsFile(LVDocView& view, const PropsHandle& props, const String32& path)
{
    if (path.isEmpty())
        return false;
    takeFontOf(view, *props);
    if (isSavedAlready(props, path))
        return true;

    // Held from the reading to the end of the writing, so that nobody who takes the same lock can
    // save in between and be overwritten.
    const DirectoryLock lock(path);
    PropsHandle content = props;
    if (path == _settingsPath && _knownProps) {
        PropsHandle stored;
        const Reading reading = readSettings(path, stored);
        if (reading == Reading::Done)
            content = withChangesOfOthers(props, stored);
        else if (reading == Reading::Refused && path != _settingsRestoredFrom)
            return false;
    }
    if (!writeFileAndCopy(path, _settingsRestoredFrom, *content))
        return false;
    _settingsPath = path;
    // This must be `props`, not `content`. If another reader changed a size from 20 to 24, the
    // file keeps 24 while `props` still has 20. Were 24 remembered, the next save would take the
    // 20 for a change made here and undo theirs.
    _knownProps = props->cloneAll();
    _isSettingsFileWritten = true;
    return true;
}

bool SettingsFileState::isSavedAlready(const PropsHandle& props, const String32& path) const
{
    // The written flag comes first, as it is set only after _knownProps is. The counts are
    // compared too, so a removed entry counts as a change.
    return _isSettingsFileWritten && path == _settingsPath && !LVIsMissingFile(path) &&
           props->entryCount() == _knownProps->entryCount() &&
           propsChangedEntries(_knownProps, props)->entryCount() == 0;
}

// The settings as they are stored by now, with the changes that were made here laid over them.
PropsHandle SettingsFileState::withChangesOfOthers(const PropsHandle& props, const PropsHandle& stored) const
{
    const PropsHandle result = props->cloneAll();
    for (int i = 0; i < stored->entryCount(); ++i) {
        const Char8* name = stored->nameAt(i);
        // Comparing `contains` as well tells an absent entry from an empty one. An entry removed
        // here thus counts as changed and is not brought back from the file.
        const bool isChangedHere = props->contains(name) != _knownProps->contains(name) ||
                                   props->textOr(name, "") != _knownProps->textOr(name, "");
        if (!isChangedHere)
            result->putText(name, stored->valueAt(i));
    }
    return result;
}

// -- the history ------------------------------------------------------------------------------------------------------

bool SettingsFileState::loadHistoryFile(LVDocView& view, const String32& path)
{
    _historyPath = path;
    // Taken before the reading: if somebody writes in the meantime, the old stamp no longer fits
    // and the next save reads the file again.
    const FileStamp stamp = FileStamp::of(path);
    ZRFileHist history;
    const Reading reading = readFileOrCopy(path, _historyRestoredFrom, readHistory, history);
    const bool isRead = reading == Reading::Done || !_historyRestoredFrom.isEmpty();
    _isHistoryUnread = !isRead && reading != Reading::Missing;
    // Otherwise the next save tries to read it again.
    const bool isKnown = reading == Reading::Done || reading == Reading::Missing;
    _historyStamp = isKnown ? stamp : FileStamp();
    _seenHistory = {};
    // Has to happen before the history is moved into the view.
    if (isKnown)
        _seenHistory.learn(history);
    if (isRead)
        view.history() = std::move(history);
    return isRead;
}

bool SettingsFileState::saveHistoryFile(LVDocView& view, const String32& path)
{
    if (path.isEmpty() || !view.hasOpenDocument())
        return false;
    view.savePosition();
    return writeHistoryFile(view, path);
}

bool SettingsFileState::writeHistoryFile(LVDocView& view, const String32& path)
{
    const DirectoryLock lock(path);
    // Another path than the last one used is replaced without a look at its content.
    if (path == _historyPath && !takeOverHistory(view.history(), path))
        return false;
    // After the merge, so that the limit holds for both histories together.
    view.history().keepLatest(kMaxBooksInHistory);
    if (!writeFileAndCopy(path, _historyRestoredFrom, view.history()))
        return false;
    _historyPath = path;
    _historyStamp = FileStamp::of(path);
    _seenHistory.learn(view.history());
    _isHistoryUnread = false;
    return true;
}

// What another reader has saved since, or what could not be read before. False while the file must stay as it is.
bool SettingsFileState::takeOverHistory(ZRFileHist& history, const String32& path)
{
    if (FileStamp::of(path) == _historyStamp)
        return true;
    ZRFileHist stored;
    const Reading reading = readHistory(path, stored);
    if (reading == Reading::Done)
        history.takeOver(std::move(stored), _seenHistory);
    if (reading == Reading::Damaged && _isHistoryUnread) {
        // Somebody may get their notes out of it.
        ZRLog::writeError("Keeping the damaged reading history as %s.damaged", string32ToUtf8(path).data());
        // If the file cannot be moved aside, the save is given up and the file stays.
        return LVRenameFile(path, path + U".damaged");
    }
    return reading != Reading::Refused || path == _historyRestoredFrom;
}

// Everything before ".fb2" is kept, so both "/books/novel.fb2" and "/books/novel.fb2.zip" give
// "/books/novel".
String32 bookPathStem(const String32& bookPath)
{
    const int fb2 = bookPath.findAscii(".fb2");
    return fb2 >= 0 ? bookPath.substr(0, fb2)
                    : LVPathDirectoryPart(bookPath, true) + LVPathNameWithoutExtension(bookPath);
}
