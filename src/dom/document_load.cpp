// A document back from its cache file, as if it had been parsed, styled and laid out. Texts, elements and boxes stay in
// the file until they are needed.

#include "core/doc_format.h"
#include "core/doc_properties.h"
#include "core/docview_callback.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "dom/cache/cache_directory.h"
#include "dom/cache/cache_file.h"
#include "dom/cache/style_block.h"
#include "dom/document.h"
#include "render/pages/page_list.h"

namespace {

// Both arguments may be left out: a null callback skips the report, and a null title skips the
// trace line, so the steps run the same with nobody watching.
void beginStep(LVDocViewCallback* progress, int percent, const char* title = nullptr)
{
    if (progress)
        progress->OnLoadFileProgress(percent);
    if (title)
        ZRLog::writeTrace("ldomDocument::loadCacheFileContent() - %s", title);
}

// Hands its first argument straight back, so a step can be tested and its failure logged in one
// expression.
bool logUnless(bool succeeded, const char* error)
{
    if (!succeeded)
        ZRLog::writeError("%s", error);
    return succeeded;
}

// `unpack` gets a buffer that ends where the block does.
template <class Unpack>
bool loadBlock(CacheFile& file, CacheBlockType type, const char* readError, const char* unpackError, Unpack unpack)
{
    PackBuffer block(0, true);
    if (!logUnless(file.read(type, 0, block), readError))
        return false;
    PackBuffer buffer(block.data(), block.size());
    // The unpacker runs before hasError() is asked, so a read that failed inside it fails the
    // block even if the unpacker itself returned true.
    return logUnless(unpack(buffer) && !buffer.hasError(), unpackError);
}

} // namespace

// False tells the caller that the book must be parsed. Opening comes first because
// loadCacheFileContent() dereferences _cacheFile. Both failures drop the render caches, but only
// the second sets _cacheFailed, since by then members may already hold parts of the cached
// document.
bool ldomDocument::loadFromCacheFile(CacheLoadingCallback* loading, LVDocViewCallback* progress)
{
    markChanged();
    if (!openCacheFile()) {
        ZRLog::writeInfo("Cannot open document from cache. Need to read fully");
        dropRenderCaches();
        return false;
    }
    if (!loadCacheFileContent(loading, progress)) {
        ZRLog::writeInfo("Error while loading document content from cache file.");
        dropRenderCaches();
        _cacheFailed = true; // what is half loaded must never be saved
        return false;
    }

    // _isRendered lets renderDocument() try the stored pages instead of laying out, and
    // _isFreshFromCache lasts until the first checkRenderContext(), which clears it.
    _isMapped = _isRendered = _isFreshFromCache = _hasTocPagesFromCache = true;
    // The stored display hash becomes the baseline that currentRenderContext() copies into each
    // new context.
    _nodeDisplayStyleHashInitial = _renderContext.nodeDisplayStyleHash;
    ZRLog::writeInfo("Initializing _nodeDisplayStyleHashInitial from cache file: %x", _nodeDisplayStyleHashInitial);
    // Undoes the mark set on entry: what was just read from the cache needs no saving. A failed
    // load returns earlier and does not get here.
    _changed = false;
    return true;
}

bool ldomDocument::openCacheFile()
{
    if (!ldomDocCache::isOpen()) {
        ZRLog::writeError("Cannot open cached document: cache dir is not initialized");
        return false;
    }

    // Books without a file name all go by "noname", so the name alone cannot identify them; the
    // file's CRC and the persistence flags go into the lookup with it.
    const String32 name = docProps()->textOr(DocProperty::kFileName, "noname");
    const String8 nameInLog = string32ToUtf8(name);
    ZRLog::writeInfo("ldomDocument::openCacheFile() - looking for cache file %s", nameInLog.data());
    String32 path;
    const LVStreamRef stream = ldomDocCache::openExisting(name, bookFileCrc(), getPersistenceFlags(), path);
    if (!stream)
        return false;

    ZRLog::writeInfo("ldomDocument::openCacheFile() - cache file found, trying to read index %s", nameInLog.data());
    // The file stays local until its index has been read. If open() fails, it is destroyed on
    // return and _cacheFile is left as it was.
    auto file = std::make_unique<CacheFile>(requestedDomVersion(), cacheCompressionType());
    if (!file->open(stream))
        return false;
    ZRLog::writeInfo("ldomDocument::openCacheFile() - index read successfully %s", nameInLog.data());
    useCacheFile(std::move(file), path);
    return true;
}

// Needs an open _cacheFile. The steps write straight into the document, so after a false return it
// may be partly filled and must not be used as loaded. Styles are the one block whose failure does
// not end the load.
bool ldomDocument::loadCacheFileContent(CacheLoadingCallback* loading, LVDocViewCallback* progress)
{
    CacheFile& file = *_cacheFile;
    ZRLog::writeTrace("ldomDocument::loadCacheFileContent()");
    beginStep(progress, 5);
    if (!loadProperties(loading))
        return false;

    beginStep(progress, 10, "ID data");
    if (!logUnless(loadNameTables(), "Cannot decode ID table for document"))
        return false;

    beginStep(progress, 15, "page data");
    if (!loadPageData())
        return false;

    beginStep(progress, 20, "embedded font data");
    if (!loadBlock(file, CacheBlockType::EmbeddedFonts, "Error while reading font data",
                   "Error while parsing font data",
                   [&](PackBuffer& buffer) { return _embeddedFonts.deserialize(buffer); }))
        return false;
    loadEmbeddedFontFaces();

    beginStep(progress, 25);
    // The context is checked before the nodes, so a tree built with other internal styles is
    // refused before its storages are read.
    if (!loadRenderContext() || !loadNodes(progress))
        return false;

    beginStep(progress, 80, "TOC");
    // The TOC and the page map are unpacked against this document, so they follow the nodes.
    if (!loadBlock(file, CacheBlockType::Toc, "Error while reading TOC data", "TOC data deserialization is failed",
                   [&](PackBuffer& buffer) { return _toc.deserialize(this, buffer); }))
        return false;
    // A missing block is no error here: the sections are worked out from the loaded tree, as
    // layOut() does after a layout.
    if (!file.findBlock(CacheBlockType::Sections, 0)) // older files
        _sections = SectionList::of(*this);
    else if (!loadBlock(file, CacheBlockType::Sections, "Error while reading section data",
                        "Section data deserialization is failed",
                        [&](PackBuffer& buffer) { return _sections.deserialize(buffer); }))
        return false;

    beginStep(progress, 85, "PageMap");
    if (!loadBlock(file, CacheBlockType::PageMap, "Error while reading PageMap data",
                   "PageMap data deserialization is failed",
                   [&](PackBuffer& buffer) { return _pageMap.deserialize(this, buffer); }))
        return false;

    // A failure is passed on to rebuildStyleCachesAfterLoad() rather than returned, so the tree
    // and texts read so far are kept.
    const bool hasStyles = loadStyleData();
    beginStep(progress, 90, hasStyles ? "using loaded styles" : "style loading failed: will reinit ");
    rebuildStyleCachesAfterLoad(hasStyles);
    beginStep(progress, 95, "completed successfully");
    return true;
}

// The view shares the properties, and needs them to parse the book should the load fail here.
bool ldomDocument::loadProperties(CacheLoadingCallback* loading)
{
    // Unpacking goes into a separate set, so a damaged block leaves the document's own properties
    // untouched.
    const PropsHandle stored = createEmptyProps();
    if (!loadBlock(*_cacheFile, CacheBlockType::Properties, "Error while reading props data",
                   "Cannot decode property table for document",
                   [&](PackBuffer& buffer) { return stored->unpackFrom(buffer); }))
        return false;
    docProps()->assignFrom(stored);

    if (loading) {
        const int formatId = stored->intOr(DocProperty::kFormatId, DocFormatFb2);
        // An id outside the range from DocFormatFb2 up to, but not including, DocFormatEnd is
        // reported as DocFormatFb2, as is a missing one.
        loading->onCachedFormatKnown(formatId >= DocFormatFb2 && formatId < DocFormatEnd ? formatId : DocFormatFb2);
    }
    return true;
}

// The list is unpacked to check it and count its pages, then dropped. What stays is the raw data
// in _pageData, from which recallLayout() later builds the list for the view.
bool ldomDocument::loadPageData()
{
    PageList pages;
    if (!loadBlock(*_cacheFile, CacheBlockType::Pages, "Error while reading pages data",
                   "Page data deserialization is failed", [&](PackBuffer& buffer) {
                       const bool isSound = pages.deserialize(buffer);
                       _pageData.reset();
                       _pageData.append(buffer);
                       return isSound;
                   }))
        return false;
    ZRLog::writeInfo("%d pages read from cache file", pages.count());
    return true;
}

bool ldomDocument::loadRenderContext()
{
    if (!loadBlock(*_cacheFile, CacheBlockType::RenderContext, "Error while reading header data",
                   "Header data deserialization is failed",
                   [&](PackBuffer& buffer) { return _renderContext.deserialize(buffer); }))
        return false;
    _renderContext.log("Loaded");
    // The book's own styles decide which boxes the tree has and which spaces it lacks.
    const bool isOfSameStyles = ((_renderContext.docFlags ^ docFlags()) & DOC_FLAG_ENABLE_INTERNAL_STYLES) == 0;
    // XOR leaves the bits that differ, and the mask keeps one of them. If only some other flag
    // differs, the result is 0 and loading goes on; checkRenderContext() compares the full flags
    // later.
    if (!isOfSameStyles)
        ZRLog::writeInfo("The cached document was built with other styles");
    return isOfSameStyles;
}

bool ldomDocument::loadNodes(LVDocViewCallback* progress)
{
    beginStep(progress, 30, "node data");
    if (!logUnless(loadNodeData(), "Error while reading node instance data"))
        return false;

    const auto loadStorage = [progress](ldomDataStorageManager& storage, int percent, const char* title,
                                        const char* error) {
        beginStep(progress, percent, title);
        return logUnless(storage.load(), error);
    };
    // The chain stops at the first storage that fails, so later ones are neither announced nor
    // loaded.
    return loadStorage(elementStorage(), 40, "element storage", "Error while loading element data") &&
           loadStorage(textStorage(), 50, "text storage", "Error while loading text data") &&
           loadStorage(renderBoxStorage(), 60, "rect storage", "Error while loading rect data") &&
           loadStorage(styleStorage(), 70, "node style storage", "Error while loading node style data");
}

// Unpacks directly into styleTable(), so after a false return the table's content cannot be relied
// on.
bool ldomDocument::loadStyleData()
{
    return loadBlock(*_cacheFile, CacheBlockType::Styles, "Error while reading style data",
                     "Style data deserialization is failed",
                     [&](PackBuffer& buffer) { return unpackStyleBlock(buffer, styleTable()); });
}
