/*
 * Reads the device's language, orientation and dictionary settings when constructed, and then
 * keeps the device informed about the open book. The object registers itself in shellState for as
 * long as it lives. Reading progress is told through marker files, which ensureFileExists creates.
 * The last marked page is remembered so that repeated calls for one page don't touch the files
 * again.
 */
#include "device/device_globals.h"

#include <cstdio>

#include <dravik.h>

#include "core/device_path.h"
#include "core/files.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "device/shell_state.h"
#include "stream/open_path.h"
#include "view/doc_view.h"

namespace {

// Nobody turns to the very last page of notes and advertisements; and a leaflet isn't finished by being opened.
bool countsAsFinished(int page, int pageCount)
{
    constexpr int kLastPages = 2;
    constexpr int kFirstPages = 5;
    // Pages count from 0: of 100 pages, 98 and 99 finish the book. One of 5 pages never counts as
    // finished, since its last is page 4; one of 6 does at page 5.
    return page >= pageCount - kLastPages && page >= kFirstPages;
}

} // namespace

ZRQuorvelGlobals::ZRQuorvelGlobals(const char* utf8BookPath) : _bookPath(utf8ToString32(utf8BookPath))
{
    ZRLog::writeTrace("ZRQuorvelGlobals(%s)", utf8BookPath);
    const String8 configPath = devicePath(kDeviceConfigPath);
    fprintf(stderr, "[zrq-fw6-r5] OpenConfig: %s\n", configPath.data());
    DravikConfig* config = OpenConfig(configPath.data(), nullptr);
    fprintf(stderr, "[zrq-fw6-r5] OpenConfig returned %p\n", static_cast<void*>(config));

    _language = ReadString(config, "language", "en");
    ZRLog::writeTrace("language=%s", _language.data());
    if (_language == "ua") // the device names Ukrainian by the country
        _language = "uk";
    // Set after the replacement above, so that the rest of the program sees "uk" as well.
    interfaceLanguage = utf8String8ToString32(_language);
    _keepOrientation = ReadInt(config, "keeporient", 0);
    _dictionary = ReadString(config, "dictionary", "");
    CloseConfig(config);

    shellState.globals = this;
}

ZRQuorvelGlobals::~ZRQuorvelGlobals()
{
    shellState.globals = nullptr;
}

void ZRQuorvelGlobals::setBookPath(const String32& path)
{
    _bookPath = path;
    _lastMarkedPage = kNoPage; // that was a page of another book
    shellState.coverPending = true;
}

bool ZRQuorvelGlobals::keepsOwnOrientation() const
{
    // With 0 or 2 the reader turns with the device; other values keep its own orientation.
    return _keepOrientation != 0 && _keepOrientation != 2;
}

void ZRQuorvelGlobals::reportBookReady()
{
    // The exchange sets the flag and tests its old value in one step, so a second call does
    // nothing.
    if (!std::exchange(_bookReadyReported, true))
        BookReady(string32ToLocalEncoding(_bookPath).data());
}

void ZRQuorvelGlobals::markReadingProgress(int page, int pageCount)
{
    // The page is noted before the files are made, so a failure is not tried again until the page
    // changes.
    if (std::exchange(_lastMarkedPage, page) == page)
        return;
    const String8 book = string32ToLocalEncoding(_bookPath);
    // The finished marker is tried only when the opened one is there or could be made.
    if (ensureFileExists(GetAssociatedFile(book.data(), MARKER_OPENED)) && countsAsFinished(page, pageCount))
        ensureFileExists(GetAssociatedFile(book.data(), MARKER_FINISHED));
}

void ZRQuorvelGlobals::markReadingProgress(LVDocView& view)
{
    if (!view.hasOpenDocument() || view.isBookCutShort()) // its last page is not the book's
        return;
    const int page = view.currentPageIndex(); // first: it may lay the book out anew
    markReadingProgress(page, view.totalPages());
}

bool ensureFileExists(const char* utf8Path)
{
    const String32 path = utf8ToString32(utf8Path);
    if (LVIsExistingFile(path))
        return true;
    const String32 directory = LVPathDirectoryPart(path, true);
    if (!LVCreateDirectory(directory)) {
        ZRLog::writeError("Cannot create directory %s", string32ToUtf8(directory).data());
        return false;
    }
    // Opening for writing creates the file; the stream is dropped at once, which leaves it empty.
    if (!LVOpenPathStream(path, OpenWrite)) {
        ZRLog::writeError("Cannot create file %s", string32ToUtf8(path).data());
        return false;
    }
    return true;
}
