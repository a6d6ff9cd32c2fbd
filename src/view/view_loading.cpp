// The life of the view's document: opening a book, moving it into its cache file, closing it.
#include "view/doc_view.h"

#include <algorithm>

#include "core/doc_properties.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "core/text/string_list.h"
#include "core/translation/translator.h"
#include "dom/build/html_filter.h"
#include "dom/cache/cache_directory.h"
#include "dom/document.h"
#include "dom/fb2_metadata.h"
#include "formats/book_language.h"
#include "graphics/fonts/font_manager.h"
#include "stream/plain_text/tag_writer.h"
#include "view/view_style_sheet.h"

namespace {

// Called only for a result other than Done, so the default covers each failure that has no text of
// its own.
String32 reasonOf(ImportResult failure)
{
    switch (failure) {
    case ImportResult::Protected:
        return translateToString32("This book has copy protection and can't be opened.");
    case ImportResult::UnsupportedVariant:
        return translateToString32("This kind of file can't be opened. Try the book in another format, such as EPUB.");
    default:
        return kCannotOpenDocument;
    }
}

// loadBook calls this only when the import left the title empty. Texts go through put, which skips
// empty ones, so a property that is already set is not wiped by an element the book lacks; a text
// that was found does replace it.
void readDescription(ldomDocument* document)
{
    ZRPropAccessor& properties = *document->docProps();
    const auto put = [&](const Char8* name, const String32& text) {
        if (!text.isEmpty())
            properties.putText(name, text);
    };
    String32 delimiter;
    int seriesNumber = 0;
    put(DocProperty::kAuthors, readFb2Authors(document, delimiter, true));
    put(DocProperty::kTitle, readFb2Title(document));
    put(DocProperty::kKeywords, readFb2Genres(document));
    put(DocProperty::kDescription, readFb2DescriptionText(document));
    put(DocProperty::kSeriesName, readFb2Series(document, seriesNumber));
    // The number starts at 0, so a book without a numbered series gets no series number at all.
    if (seriesNumber > 0)
        put(DocProperty::kSeriesNumber, String32::fromInt(seriesNumber));
    // Unlike the others, a language that is already known wins over the one in the description.
    if (properties.textOr(DocProperty::kLanguage, "").isEmpty())
        put(DocProperty::kLanguage, readFb2Language(document));
}

// Builds the smallest FictionBook that can show a text: an optional title, then one paragraph for
// each line of the message. "a\nb" becomes two paragraphs.
void writeMessage(TagWriter tags, const String32& title, const String32& message)
{
    for (const Char32* name : {U"FictionBook", U"body", U"section"})
        tags.open(name);
    if (!title.isEmpty()) {
        tags.open(U"title");
        tags.element(U"p", title.view());
        tags.close(U"title");
    }
    String32List lines;
    lines.splitByChar(message, '\n', true);
    for (const String32& line : lines)
        tags.element(U"p", line.view());
    for (const Char32* name : {U"section", U"body", U"FictionBook"})
        tags.close(name);
}

} // namespace

LVDocView::LVDocView(int bitsPerPixel, bool noDefaultDocument)
    : _styleSheetText(kDefaultStyleSheet), _bitsPerPixel(bitsPerPixel)
{
    fillDefaultProps(_props);
    updateFonts();
    updatePageRects();
    // The qualified name makes plain that no override in a derived class runs here, as none could
    // during construction.
    if (!noDefaultDocument)
        LVDocView::buildMessageDocument(U"No document", {});
}

LVDocView::~LVDocView()
{
    _callback = nullptr; // it is usually the window that is being destroyed
    // Closing by hand keeps the order that closeDocument needs: the document goes while its book
    // and properties are still there.
    closeDocument();
}

// -- opening ----------------------------------------------------------------------------------------------------------

bool LVDocView::LoadDocumentFromArchive(const String32& path, bool headerOnly)
{
    if (std::optional<BookFile> book = BookFile::open(path))
        return loadBook(std::move(*book), headerOnly);
    // Here the book that was open stays open, since loadBook, which would close it, is never
    // reached.
    if (_callback)
        _callback->OnLoadFileFailed(kCannotOpenDocument);
    return false;
}

bool LVDocView::LoadDocument(const LVStreamRef& stream, const String32& fileName, bool headerOnly)
{
    // An empty stream, unlike a path that can't be opened, goes through failLoading and so
    // replaces the open book with a message.
    return stream ? loadBook(BookFile(stream, fileName), headerOnly) : failLoading(kCannotOpenDocument);
}

// Takes the book by value because reloadBook passes _book itself, which closeDocument empties
// below. Returns false when no reader is found or the import fails; a book that was only partly
// readable still counts as opened.
bool LVDocView::loadBook(BookFile book, bool headerOnly)
{
    const String8 path = string32ToUtf8(book.path());
    ZRLog::writeInfo("LoadDocument(%s) textMode=%s", path.data(),
                     _props->valueOf(Setting::kPreformattedText) ? "pre" : "autoformat");
    ZRLog::writeInfo("Loading document %s : fn=%s, dir=%s", path.data(), LVPathFileNameUtf8(path).data(),
                     LVPathDirectoryPartUtf8(path, true).data());
    // Must come before _book is replaced: it judges the old document's cache file by the old
    // book's check sum, size and failed reads, and then clears _book.
    closeDocument();
    _book = std::move(book);
    // The baseline for forbidUnsoundCacheFile. If it is 3 here, a later count of 3 is fine and 4
    // forbids the cache file.
    _failedReadsAtStart = _book.failedReadCount();
    if (_callback)
        _callback->OnLoadFileBegin(fileName());

    const FoundFormat format = _book.findFormat();
    if (!format.reader)
        return failLoading(kCannotOpenDocument);
    // The parts must be open before prepareDocument, as createEmptyDocument hands them to the new
    // document.
    _parts = _book.openParts(format);
    prepareDocument(format);

    // When the cache has the book, the whole import is skipped, along with the description,
    // language and heading contents made below.
    if (!loadFromCache(format)) {
        // A document built from the head alone must not be saved, or a later start would take it
        // for the whole book.
        if (headerOnly)
            _document->forbidCacheFile();
        // Finding the format and opening the parts may have moved the stream, and the reader gets
        // this same one.
        _book.stream()->MoveTo(0);
        // Counted anew, so that only failures during the import make the book cut short. With a
        // baseline of 0 and one failure while finding the format, this is 1: if the import adds
        // none, the user gets no warning, yet the cache file is still forbidden.
        const uint32_t failedReadsBefore = _book.failedReadCount();
        const ImportResult result = format.reader->import({_book.stream(), *_document, _callback, headerOnly});
        if (result != ImportResult::Done)
            return failLoading(reasonOf(result));
        _isBookCutShort = _book.failedReadCount() != failedReadsBefore;
        // Has to precede swapStoragesToCache below, which would otherwise start on a file that
        // must not be kept.
        forbidUnsoundCacheFile();
        if (bookTitle().isEmpty())
            readDescription(_document.get());
        settleLanguage(*_document, format.id);
        // Headings serve as contents only where the import of an HTML book produced none.
        if (format.id == DocFormatHtml && _document->toc()->childCount() == 0)
            _document->makeHeadingToc();
        if (isLargeEnoughToCache())
            _document->swapStoragesToCache();
    }
    requestRender();
    if (_callback)
        _callback->OnLoadFileDone();
    // Reported after OnLoadFileDone, as an addition to a successful opening and not in place of
    // it.
    if (_isBookCutShort) {
        ZRLog::writeError("A part of %s could not be read", path.data());
        if (_callback)
            _callback->OnLoadFileCutShort();
    }
    return true;
}

// With its stylesheet and fonts at hand, the document styles its elements while they are built.
void LVDocView::prepareDocument(const FoundFormat& format)
{
    createEmptyDocument();
    // Matters on the second call, from loadFromCache, when the failed attempt may have left
    // properties behind.
    _docProps->removeAll();
    _book.writeFacts(*_docProps, format);
    setDocFormat(format.id);
    // The callback can hear of the format more than once for one book, since a failed cache
    // attempt prepares the document again.
    if (_callback)
        _callback->OnLoadFileFormatDetected(format.id);
    updateRenderProps();
}

// On false the document is empty and prepared, ready for the import, whether the cache was not
// tried or the attempt failed. A check sum of 0 means that the book can't be matched to a cache
// file.
bool LVDocView::loadFromCache(const FoundFormat& format)
{
    if (!isLargeEnoughToCache() || _book.checkSum() == 0 || !ldomDocCache::isOpen())
        return false;
    if (!_document->loadFromCacheFile(this, _callback)) {
        prepareDocument(format); // the attempt may have left half a book
        return false;
    }
    _book.writeFacts(*_docProps, format); // the file may have moved
    // Set only now, because createEmptyDocument cleared it while the document was being prepared.
    _isSwappedToCache = true;
    return true;
}

void LVDocView::onCachedFormatKnown(int formatId)
{
    if (_callback)
        _callback->OnLoadFileFormatDetected(formatId);
    updateDocStyleSheet();
}

// Always returns false, so that callers can return its result directly.
bool LVDocView::failLoading(const String32& reason)
{
    // Logged first, since building the message closes the book and clears the properties, and the
    // file name goes with them.
    ZRLog::writeError("%s: %s", string32ToUtf8(fileName()).data(), string32ToUtf8(reason).data());
    buildMessageDocument(U"ERROR: Unknown document format", reason);
    if (_callback)
        _callback->OnLoadFileFailed(reason);
    return false;
}

// Loading goes through closeDocument, which clears the history and the notes, so both are kept in
// copies meanwhile.
void LVDocView::reloadBook()
{
    const NavigationHistory wayBack = _navigation;
    ExportedNotes exportedNotes = _exportedNotes; // the file may still hold some that were deleted since
    savePosition();
    if (loadBook(_book, false))
        restorePosition();
    // Put back last and even after a failure, over whatever the loading or restorePosition left
    // there.
    _navigation = wayBack;
    _exportedNotes = std::move(exportedNotes);
}

// -- documents that are no books --------------------------------------------------------------------------------------

void LVDocView::buildMessageDocument(const String32& title, const String32& message)
{
    // This also clears the properties. Without a file name among them, hasOpenDocument() doesn't
    // take the message for a book.
    closeDocument();
    createEmptyDocument();
    ldomDocumentWriter writer(_document.get());
    writer.OnParseStart(nullptr);
    writeMessage(TagWriter(writer), title, message);
    writer.OnParseEnd();
}

// A single empty paragraph, written as HTML and therefore through the filtering writer, unlike the
// FictionBook message above.
void LVDocView::buildBlankDocument()
{
    closeDocument();
    createEmptyDocument();
    ldomDocumentWriterFilter writer(_document.get());
    TagWriter tags(writer);
    writer.OnParseStart(nullptr);
    tags.open(U"html");
    tags.open(U"body");
    tags.element(U"p", U"");
    tags.close(U"body");
    tags.close(U"html");
    writer.OnParseEnd();
}

// Resets what refers to the old document but leaves _book and _parts alone, since loadBook has
// already set them for the new one.
void LVDocView::createEmptyDocument()
{
    _position = {};
    _posY = _pageIndex = 0;
    _pages = {};
    _selectionSpans.clear();
    _markedRanges.reset();
    _isSwappedToCache = false;
    forgetChapters();

    // Freed before the next is made; the assignment alone would have both documents in memory at
    // once.
    _document.reset();
    _document = std::make_unique<ldomDocument>();
    _document->setDocProps(_docProps);
    _document->setContainer(_parts);
    _document->registerBuiltinNames();
    _document->setDocFlag(DOC_FLAG_PREFORMATTED_TEXT, _props->valueOf(Setting::kPreformattedText));
    _document->setRequestedDomVersion(uint32_t(_props->intOr(Setting::kRequestedDomVersion, kCurrentDomVersion)));
    setDocumentOptions();
    requestRender();
}

void LVDocView::closeDocument()
{
    _position = {};
    forbidUnsoundCacheFile();
    // Asked while _book is still set, because the size of the file decides.
    if (_document && !isLargeEnoughToCache()) // what it had to swap out is of no use later
        _document->forbidCacheFile();
    _document.reset(); // it saves the properties into its cache file, so they go after it
    _docProps->removeAll();
    _parts.clear();
    _book = {};
    _isBookCutShort = false;
    _docFormat = DocFormatNone;
    _posY = _pageIndex = 0;
    _pages = {};
    _navigation = {};
    _exportedNotes.clear();
    forgetChapters();
    requestRender();

    // A fallback font becomes free only when the font before it has gone.
    for (int pass = 0; pass < 2 && globalFontManager; ++pass)
        globalFontManager->collectGarbage();
}

// -- about the book ---------------------------------------------------------------------------------------------------

bool LVDocView::hasOpenDocument() const
{
    // Message and blank documents have a root element too; the file name is what tells a book from
    // them.
    return _document && _document->rootElement() && !_docProps->textOr(DocProperty::kFileName, "").isEmpty();
}

void LVDocView::setDocFormat(DocFormat format)
{
    _docFormat = format;
    _docProps->putText(DocProperty::kFormatName, docFormatName(format));
    _docProps->putInt(DocProperty::kFormatId, format);
}

String32 LVDocView::bookTitle() const
{
    return _docProps->textOr(DocProperty::kTitle, "");
}

String32 LVDocView::bookAuthors() const
{
    return _docProps->textOr(DocProperty::kAuthors, "");
}

// "Saga" with number 2 gives "Saga #2". Without a number the name stands alone, and a number
// without a name gives nothing.
String32 LVDocView::bookSeries() const
{
    const String32 name = _docProps->textOr(DocProperty::kSeriesName, "");
    const String32 number = _docProps->textOr(DocProperty::kSeriesNumber, "");
    return name.isEmpty() || number.isEmpty() ? name : name + U" #" + number;
}

ImageSourceRef LVDocView::getCoverImageSource() const
{
    ldomNode* root = _document ? _document->rootElement() : nullptr;
    if (!root)
        return {};
    // The book's own title info comes before that of the original it was translated from.
    for (const uint16_t info : {ElementId::titleInfo, ElementId::srcTitleInfo}) {
        const uint16_t path[] = {ElementId::FictionBook, ElementId::description, info, ElementId::coverpage, 0};
        if (const ldomNode* coverPage = root->elementAtIdPath(path)) {
            ldomNode* image = coverPage->matchingChildElement(NamespaceId::any, ElementId::image, 0);
            // The first cover page found decides: if it holds no image, the other title info is
            // not tried.
            return image ? image->openImageSource() : ImageSourceRef();
        }
    }
    return {};
}

// -- the cache file ---------------------------------------------------------------------------------------------------

bool LVDocView::isLargeEnoughToCache() const
{
    return fileSize() >= ldomDocCache::kMinBookFileSize;
}

// Where reading failed, the book lacks text, or its layout the room for pictures. The next start must not see that.
void LVDocView::forbidUnsoundCacheFile()
{
    // Checked again at each save and on closing, since reads can also fail long after the import.
    if (_document && (_book.checkSum() == 0 || _book.failedReadCount() != _failedReadsAtStart))
        _document->forbidCacheFile();
}

// Done also means that there was nothing to write: no document, too small a book or no cache
// directory.
SaveResult LVDocView::swapToCache(const DeadlineTimer& budget)
{
    forbidUnsoundCacheFile();
    ZRLog::writeTrace("LVDocView::swapToCache(fs = %d)", int(fileSize()));
    const bool isWorthIt = _document && isLargeEnoughToCache() && ldomDocCache::isOpen();
    return isWorthIt ? _document->swapToCache(budget) : SaveResult::Done;
}

void LVDocView::swapToCacheAndMark()
{
    swapToCacheUnbounded();
    _isSwappedToCache = true;
}

// Meant to be called again after TimedOut. Numbering the contents and writing the file share one
// budget, and nothing is written until the numbering is complete.
SaveResult LVDocView::saveCacheStep(const DeadlineTimer& budget)
{
    forbidUnsoundCacheFile();
    if (!_document)
        return SaveResult::Done;
    if (_isRendered && !numberToc(budget)) // so that the cache file has the pages
        return SaveResult::TimedOut;
    return isLargeEnoughToCache() ? _document->updateCacheFile(budget) : SaveResult::Done;
}
