// A document into its cache file. The save is a row of stages, so that it can be done in slices between the reader's
// page turns; the file is of use only after the last of them.

#include <algorithm>
#include <cassert>

#include "core/doc_properties.h"
#include "core/docview_callback.h"
#include "core/fatal_error.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/cache/cache_directory.h"
#include "dom/cache/cache_file.h"
#include "dom/cache/style_block.h"
#include "dom/document.h"
#include "style/css/style_sheet.h"

namespace {

// So that the flush that ends a save in slices finds little left to do.
constexpr uint32_t kSlicedFlushThreshold = 300000;

// The numbers only name the stages and don't order them: Blobs is 41, yet runs between 3 and 4.
// The order is that of the rows in kStages, so a new stage needs a row there, at its place, and a
// case in runSaveStage. Finished has no row, since nothing is left to run then.
enum Stage : int {
    PersistNodes = 0,
    ElementStorage = 1,
    TextStorage = 2,
    RenderBoxStorage = 3,
    Blobs = 41,
    NodeStyleStorage = 4,
    Properties = 5,
    NameTables = 6,
    Pages = 7,
    NodeTables = 8,
    LayoutRecords = 9,
    Styles = 10,
    EmbeddedFonts = 11,
    Index = 12,
    Finished = 13,
};

// A null title isn't traced, and a null error isn't logged when the stage fails. LayoutRecords can
// do without one for its records, as saveRecord has by then logged which of them failed and how.
struct StageInfo {
    Stage stage;
    int percent; // when it is done
    const char* title;
    const char* activity; // in the line that tells of a time-out
    const char* error;
};

// In their order.
constexpr StageInfo kStages[] = {
    {PersistNodes, 0, nullptr, "persisting of node data", nullptr},
    {ElementStorage, 10, "element storage", "saving element storate", "Error while saving element data"},
    {TextStorage, 20, "text storage", "saving text storate", "Error while saving text data"},
    {RenderBoxStorage, 30, "rect storage", "saving rect storate", "Error while saving rect data"},
    {Blobs, 35, "blob storage data", "saving blob storage data", "Error while saving blob storage data"},
    {NodeStyleStorage, 40, "node style storage", "saving node style storage", "Error while saving node style data"},
    {Properties, 45, "misc data", "saving props data", "Error while saving props data"},
    {NameTables, 50, "ID data", "saving ID data", "Error while saving Id data"},
    {Pages, 60, nullptr, "saving page data", "Error while saving pages data"},
    {NodeTables, 70, "node data", "saving node data", "Error while node instance data"},
    {LayoutRecords, 80, "render info", "saving TOC data", nullptr},
    {Styles, 90, nullptr, "saving style data", "Error while writing style data"},
    {EmbeddedFonts, 95, "embedded fonts", "saving embedded fonts", "Error while saving embedded font data"},
    {Index, 100, "flush", "flushing", "Error while updating index of cache file"},
};

// The document whose cache file a fatal error would delete.
const ldomDocument* ownerOfCleanupFile = nullptr;

const StageInfo* stageInfoOf(int stage)
{
    // The search goes by the stage field, because a stage's number is no index into the table:
    // Blobs, 41, is in the fifth row. Finished would not be found, and the assert catches that
    // only in builds that keep asserts, so a caller must rule it out first, as the loop in
    // runSaveStages does.
    const StageInfo* info = std::find_if(std::begin(kStages), std::end(kStages),
                                         [stage](const StageInfo& it) { return it.stage == stage; });
    assert(info != std::end(kStages));
    return info;
}

SaveResult resultOf(bool succeeded)
{
    return succeeded ? SaveResult::Done : SaveResult::Failed;
}

void reportProgress(LVDocViewCallback* callback, int percent)
{
    if (callback)
        callback->OnCacheSaveProgress(percent);
}

template <class Record>
bool saveRecord(CacheFile& file, CacheBlockType type, Record& record, const char* packError, const char* writeError)
{
    PackBuffer buffer(0, true);
    // The two ways to fail are told apart in the log: packError if the record couldn't be
    // serialized, in which case nothing is written, and writeError if the file didn't take the
    // packed bytes.
    const bool isPacked = record.serialize(buffer);
    if (isPacked && file.write(type, 0, buffer, type != CacheBlockType::RenderContext))
        return true;
    ZRLog::writeError("%s", isPacked ? writeError : packError);
    return false;
}

} // namespace

// -- the file ---------------------------------------------------------------------------------------------------------

bool ldomDocument::createCacheFile()
{
    // Creation is tried until it has failed once. After that _cacheFailed keeps later calls from
    // asking the cache directory again, and with a file already attached there is nothing to do.
    if (!_cacheFile && !_cacheFailed)
        _cacheFailed = !makeCacheFile();
    return hasCacheFile();
}

// Each failure returns before useCacheFile, so a file that is only half set up is never attached
// to the document. The caller, createCacheFile, is the one that remembers the failure.
bool ldomDocument::makeCacheFile()
{
    if (!ldomDocCache::isOpen()) {
        ZRLog::writeError("Cannot swap: cache dir is not initialized");
        return false;
    }

    const String32 name = docProps()->textOr(DocProperty::kFileName, "noname");
    const auto size = uint32_t(docProps()->intOr(DocProperty::kFileSize, 0));
    ZRLog::writeInfo("ldomDocument::createCacheFile() - initialized swapping of document %s to cache file",
                     string32ToUtf8(name).data());
    String32 path;
    const LVStreamRef stream = ldomDocCache::createNew(name, bookFileCrc(), getPersistenceFlags(), size, path);
    if (!stream) {
        ZRLog::writeError("Cannot swap: failed to allocate cache map");
        return false;
    }
    auto file = std::make_unique<CacheFile>(requestedDomVersion(), cacheCompressionType());
    if (!file->create(stream)) {
        ZRLog::writeError("Cannot swap: failed to create map file");
        return false;
    }

    useCacheFile(std::move(file), path);
    _isMapped = true;
    // The new file holds nothing of the document yet, so the document has to count as unsaved.
    markChanged();
    return true;
}

// Written as a signed or an unsigned number, as it came.
uint32_t ldomDocument::bookFileCrc() const
{
    // The cast keeps the low 32 bits, which makes both spellings of a checksum equal: -1 and
    // 4294967295 each give 0xFFFFFFFF. Without a number in the properties the result is 0.
    return uint32_t(docProps()->int64Or(DocProperty::kFileCrc, docProps()->intOr(DocProperty::kFileCrc, 0)));
}

// Blobs that the file can't take stay in memory, and the save tries them again.
void ldomDocument::useCacheFile(std::unique_ptr<CacheFile> file, const String32& path)
{
    // The path must be set before the move, which leaves `file` empty. For the same reason the
    // blob cache gets its pointer from _cacheFile, and only once the file is attached.
    file->setPath(path);
    attachCacheFile(std::move(file));
    setFatalCleanupFile(string32ToUtf8(path).data());
    // One cleanup path serves all documents, and the one that attached its file last takes it
    // over. Thanks to the owner, closing an earlier document in closeCacheFile doesn't clear the
    // path of a later one.
    ownerOfCleanupFile = this;
    _blobCache.setCacheFile(_cacheFile.get());
}

// The result of the last save is judged by the dirty flag and not by a return value: a file that
// is still dirty afterwards is incomplete and is discarded. The cache is trimmed after that, so
// that a discarded file no longer counts against its size.
void ldomDocument::closeCacheFile()
{
    if (_cacheFile) {
        updateCacheFileUntimed();
        if (_cacheFile->isDirty()) // it would take the device's room for nothing
            ldomDocCache::discard(_cacheFile->path());
        ldomDocCache::keepWithinSize();
    }
    if (ownerOfCleanupFile == this) {
        setFatalCleanupFile(nullptr);
        ownerOfCleanupFile = nullptr;
    }
}

// -- when to save -----------------------------------------------------------------------------------------------------

SaveResult ldomDocument::swapToCache(const DeadlineTimer& timer)
{
    ZRLog::writeTrace("ldomDocument::swapToCache entered");
    if (_cacheFailed)
        return SaveResult::Failed;
    if (!_isMapped) {
        ZRLog::writeTrace("ldomDocument::swapToCache creating cache file");
        if (!createCacheFile()) {
            ZRLog::writeError("ldomDocument::swapToCache: failed: cannot create cache file");
            return SaveResult::Failed;
        }
    }
    // With a time limit this call only makes the file. TimedOut tells the caller that the content
    // is still to be saved, which updateCacheFile can do in slices; without a limit the whole save
    // runs right here.
    if (timer.hasLimit()) {
        ZRLog::writeInfo("Cache file is created, but document saving is postponed");
        return SaveResult::TimedOut;
    }

    if (saveChanges(timer) == SaveResult::Failed)
        return failSaving();
    ZRLog::writeInfo("Successfully saved document to cache file: %dK", int(_cacheFile->fileSize() / 1024));
    return SaveResult::Done;
}

// Having no file is Done, as there is nothing to bring up to date, while an earlier failure is
// answered with Failed before any work. Either sign is enough for a save: _changed for the
// document, or a dirty file. TimedOut is handed on, and the next call continues at the stage that
// was reached.
SaveResult ldomDocument::updateCacheFile(const DeadlineTimer& timer, LVDocViewCallback* callback)
{
    if (!_cacheFile || !_isMapped) {
        ZRLog::writeInfo("No cache file or not mapped");
        return SaveResult::Done;
    }
    if (_cacheFailed)
        return SaveResult::Failed;
    if (!_changed && !_cacheFile->isDirty()) {
        ZRLog::writeInfo("No change, cache file update not needed");
        return SaveResult::Done;
    }

    ZRLog::writeInfo("Updating cache file");
    const SaveResult result = saveChanges(timer, callback);
    if (result == SaveResult::Failed)
        return failSaving();
    if (result == SaveResult::Done) {
        ZRLog::writeInfo("Cache file updated successfully");
        logMemoryUsage();
    }
    return result;
}

// The failure sticks: while _cacheFailed is set, swapToCache and updateCacheFile don't try to save
// again, and createCacheFile makes no new file.
SaveResult ldomDocument::failSaving()
{
    ZRLog::writeError("Error while saving changes to cache file");
    _cacheFailed = true;
    return SaveResult::Failed;
}

// This goes past the tests in updateCacheFile, so the stages run even if nothing has changed. A
// document without a cache file counts as saved, and a failure is only returned, not noted in
// _cacheFailed.
bool ldomDocument::saveChangesAll()
{
    ZRLog::writeDebug("ldomDocument::saveChanges() - infinite");
    return saveChanges(DeadlineTimer()) != SaveResult::Failed;
}

// -- the stages -------------------------------------------------------------------------------------------------------

SaveResult ldomDocument::saveChanges(const DeadlineTimer& timer, LVDocViewCallback* callback)
{
    if (!_cacheFile)
        return SaveResult::Done;
    if (callback)
        callback->OnCacheSaveBegin();

    // A dirty file calls for a new start only after a finished save, since something was then
    // written behind the last stage. In the middle of a sliced save it is dirty as a matter of
    // course, and starting over there would throw away the progress of the earlier slices.
    const bool hasSwappedSinceSave = _saveStage == Finished && _cacheFile->isDirty();
    if (!timer.hasLimit() || hasSwappedSinceSave)
        restartSave();
    _cacheFile->setAutoFlushThreshold(timer.hasLimit() ? kSlicedFlushThreshold : 0);
    ZRLog::writeDebug("ldomDocument::saveChanges(timeout=%d stage=%d)", int(timer.limitMilliseconds()), _saveStage);
    // Set before the stages run, so that a save cut short leaves the document marked as changed,
    // and the next updateCacheFile goes on with it. Only a complete run clears the mark below.
    _changed = true;

    if (const SaveResult result = runSaveStages(timer, callback); result != SaveResult::Done)
        return result;

    _changed = false;
    _cacheFile->releaseCompressor();
    ZRLog::writeTrace("ldomDocument::saveChanges() - done");
    if (callback)
        callback->OnCacheSaveDone();
    return SaveResult::Done;
}

// However little time there is, every call does some work that the next one needn't repeat.
SaveResult ldomDocument::runSaveStages(const DeadlineTimer& timer, LVDocViewCallback* callback)
{
    while (_saveStage != Finished) {
        const StageInfo* info = stageInfoOf(_saveStage);
        if (info->title)
            ZRLog::writeTrace("ldomDocument::saveChanges() - %s", info->title);

        const SaveResult result = runSaveStage(timer, callback);
        // In slices, what a stage has written is flushed at once and doesn't pile up for the last
        // stage. If this flush returns false, the save fails just as if the stage had failed.
        if (result == SaveResult::Failed || (timer.hasLimit() && !_cacheFile->flush(false, timer))) {
            if (info->error)
                ZRLog::writeError("%s", info->error);
            return SaveResult::Failed;
        }
        if (result == SaveResult::Done) {
            // The following row gives the next stage: after RenderBoxStorage (3) comes Blobs (41),
            // and after that NodeStyleStorage (4). Index is the last row, with none behind it to
            // read, hence its own case. On TimedOut the stage stays as it is and is entered again.
            _saveStage = info->stage == Index ? Finished : std::next(info)->stage;
            reportProgress(callback, info->percent);
        }
        // A save that reaches Finished is Done even if the time ran out during its last stage.
        if (_saveStage != Finished && timer.isExpired()) {
            ZRLog::writeInfo("timer expired while %s", info->activity);
            return SaveResult::TimedOut;
        }
    }
    return SaveResult::Done;
}

// The stages that take the timer may return TimedOut and are then called again, so they have to
// keep track of how far they got. Those wrapped in resultOf run in one go, whatever time is left.
SaveResult ldomDocument::runSaveStage(const DeadlineTimer& timer, LVDocViewCallback* callback)
{
    switch (Stage(_saveStage)) {
    case PersistNodes:
        return persist(timer);
    case ElementStorage:
        return elementStorage().save(timer);
    case TextStorage:
        return textStorage().save(timer);
    case RenderBoxStorage:
        return renderBoxStorage().save(timer);
    case Blobs:
        return _blobCache.saveToCache(timer);
    case NodeStyleStorage:
        return styleStorage().save(timer);
    case Properties:
        return resultOf(saveProperties());
    case NameTables:
        return saveNameTables(timer);
    case Pages:
        return resultOf(savePageData());
    case NodeTables:
        return saveNodeData(timer);
    case LayoutRecords:
        return resultOf(saveLayoutRecords(callback));
    case Styles:
        return resultOf(saveStyleData());
    case EmbeddedFonts:
        return resultOf(saveEmbeddedFonts());
    case Index:
        return resultOf(_cacheFile->flush(true));
    case Finished:
        break;
    }
    return SaveResult::Done;
}

bool ldomDocument::saveProperties()
{
    PackBuffer buffer(0, true);
    docProps()->packInto(buffer);
    return _cacheFile->write(CacheBlockType::Properties, 0, buffer, true);
}

bool ldomDocument::savePageData()
{
    // Having no pages is no failure; the stage passes without writing a block.
    if (_pageData.position() == 0) {
        ZRLog::writeTrace("ldomDocument::saveChanges() - no page data");
        return true;
    }
    ZRLog::writeTrace("ldomDocument::saveChanges() - page data (%d bytes)", _pageData.position());
    return _cacheFile->write(CacheBlockType::Pages, 0, _pageData, true);
}

// The first record that fails ends the stage, and the later ones are not written. The 73 and 76
// reported here lie between the 70 of NodeTables and the 80 of this stage, so the progress never
// steps back; a change to the percentages in kStages has to keep that so.
bool ldomDocument::saveLayoutRecords(LVDocViewCallback* callback)
{
    if (!saveRecord(*_cacheFile, CacheBlockType::RenderContext, _renderContext, "Header data serialization is failed",
                    "Error while writing header data"))
        return false;
    _renderContext.log("Saving");
    reportProgress(callback, 73);

    ZRLog::writeTrace("ldomDocument::saveChanges() - TOC");
    if (!saveRecord(*_cacheFile, CacheBlockType::Toc, _toc, "TOC data serialization is failed",
                    "Error while writing TOC data"))
        return false;
    if (!saveRecord(*_cacheFile, CacheBlockType::Sections, _sections, "Section data serialization is failed",
                    "Error while writing section data"))
        return false;
    reportProgress(callback, 76);

    ZRLog::writeTrace("ldomDocument::saveChanges() - PageMap");
    return saveRecord(*_cacheFile, CacheBlockType::PageMap, _pageMap, "PageMap data serialization is failed",
                      "Error while writing PageMap data");
}

bool ldomDocument::saveStyleData()
{
    PackBuffer buffer(0, true);
    packStyleBlock(buffer, styleTable(), styleSheet().contentHash());
    return _cacheFile->write(CacheBlockType::Styles, 0, buffer, true);
}

bool ldomDocument::saveEmbeddedFonts()
{
    // If the list can't be serialized, the write is not reached, and no half-packed block gets
    // into the file.
    PackBuffer buffer(0, true);
    return _embeddedFonts.serialize(buffer) && _cacheFile->write(CacheBlockType::EmbeddedFonts, 0, buffer, true);
}
