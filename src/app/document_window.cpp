/*
 * Sets up the window around the document view, opens books in it and answers the view's callbacks.
 * The constructor registers the window as the callback and the destructor takes it back. When a
 * book's format is known, a stylesheet is looked for from the book's own folder outwards to
 * _cssDir, which loadStyleSheet() must have set for the installed sheets to be found. Loading and
 * layout progress are mapped onto one gauge, held back by the time since the load began. Closing
 * the window saves the history and the settings.
 */
#include "app/document_window.h"

#include "app/battery_icons.h"
#include "app/built_in_cover.h"
#include "app/dictionary/local_dictionary.h"
#include "app/font_sizes.h"
#include "app/messages.h"
#include "core/doc_properties.h"
#include "core/files.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "graphics/images/image_factory.h"
#include "stream/stream_tools.h"
#include "style/css/style_sheet_import.h"
#include "view/doc_view.h"
#include "view/view_style_sheet.h"

constinit V3DocViewWin* mainDocumentWindow = nullptr;

namespace {

// One gauge shows both: loading fills it up to where the layout takes over.
constexpr int kGaugeAtLoadStart = 10;
constexpr int kGaugeAtLayoutStart = 60;
constexpr int kGaugeFull = 100;

// Multiplies before dividing, as percent / 100 in whole numbers would be 0 below 100. Half of the
// loading gives 10 + 50 * 50 / 100 = 35, half of the layout 60 + 40 * 50 / 100 = 80.
int gaugeBetween(int from, int to, int percent)
{
    return from + (to - from) * percent / 100;
}

} // namespace

V3DocViewWin::V3DocViewWin(ZRGUIWindowManager* windowManager, const String32& dataDir)
    : ZRViewDialog(windowManager, {}, {}, {}, false), _dataDir(dataDir)
{
    ZRLog::writeTrace("V3DocViewWin()");
    setFullscreen(true);
    setAccelerators(_wm->getAccTables().find("main"));
    _docview->setFontSizeList(kBookFontSizes, true);
    _docview->setCallback(this);

    ImageSourceRefArray batteryIcons = makeBatteryIcons();
    _wm->setBatteryIcons(batteryIcons);
    batteryIcons.push_back(batteryIcons[kEmptyBatteryIcon]); // the view takes the last as the frame for a percentage
    _docview->header().setBatteryIconSet(batteryIcons);
    mainDocumentWindow = this;
}

V3DocViewWin::~V3DocViewWin()
{
    // The view is inherited and still exists when this part of the window is gone, so it must not
    // keep a pointer to it.
    _docview->setCallback(nullptr);
    // A window constructed later may have taken the pointer over; then it stays.
    if (mainDocumentWindow == this)
        mainDocumentWindow = nullptr;
}

void V3DocViewWin::refresh()
{
    constexpr int kNoCharger = 1;
    constexpr int kCharger = 3;
    int percent = 0;
    // If the status can't be read, the header keeps its last battery state. The update comes
    // before the base class refresh, so that a redraw can show it.
    if (bool charging = false; _wm->getBatteryStatus(percent, charging))
        _docview->header().updateBatteryState(charging ? BatteryCharging : BatteryDischarging,
                                              charging ? kCharger : kNoCharger, percent);
    ZRViewDialog::refresh();
}

void V3DocViewWin::closing()
{
    ZRLog::writeTrace("V3DocViewWin::closing(), before docview->savePosition()");
    localDictionary.clear();
    // The setting decides only whether bookmarks are exported. History and settings are saved
    // either way, provided a book is open.
    saveHistoryAndSettings(_props->valueOf(Setting::kAutosaveBookmarks));
}

// -- setting up -------------------------------------------------------------------------------------------------------

bool V3DocViewWin::loadStyleSheet(const String32& path)
{
    if (!applyStyleSheetFile(path))
        return false;
    // Moves only after a sheet was applied, so a failed call leaves the search folder as it was.
    _cssDir = LVPathDirectoryPart(path, true);
    return true;
}

// On false the view's current sheet is untouched, which lets callers try one candidate after
// another.
bool V3DocViewWin::applyStyleSheetFile(const String32& path)
{
    String8 css;
    if (!LVIsExistingFile(path) || !readStyleSheetFile(path, css) || css.isEmpty())
        return false;
    ZRLog::writeInfo("Using style sheet from %s", string32ToUtf8(path).data());
    _docview->setStyleSheetText(css);
    return true;
}

bool V3DocViewWin::loadDefaultCover(const String32& path)
{
    ImageSourceRef cover = LVIsExistingFile(path) ? makeImageSourceFromFile(path) : ImageSourceRef();
    const bool isPicture = cover && !isDummyImageSource(*cover); // any other file gives the dummy
    if (!isPicture) {
        cover = makeImageSourceFromStream(
            LVMemoryStreamFor(builtInCoverPng.data(), uint32_t(builtInCoverPng.size()), false, OpenRead));
    }
    _docview->setDefaultCoverImage(cover);
    // Page images may have been drawn with the former cover, so they can't be used again.
    _docview->dropPageImageCache();
    return isPicture;
}

bool V3DocViewWin::setManualFile(const String32& path)
{
    // A missing file leaves the earlier manual in place.
    if (!LVIsExistingFile(path))
        return false;
    _manualFile = path;
    return true;
}

// -- the book ---------------------------------------------------------------------------------------------------------

bool V3DocViewWin::loadDocument(const String32& path)
{
    // Set before the attempt, so the window is marked for redrawing after a failure too.
    setDirty();
    if (!_docview->LoadDocumentFromArchive(path)) {
        ZRLog::writeError("V3DocViewWin::loadDocument( %s ) - failed!", string32ToUtf8(path).data());
        return false;
    }
    // Stays set from the first success on; OnLoadFileFailed() uses it to keep quiet about the
    // starting book.
    _hasOpenedBook = true;
    _docview->restorePosition();
    return true;
}

String32 V3DocViewWin::getDocLanguage() const
{
    return _docview->docProps()->textOr(DocProperty::kLanguage, "");
}

// The nearer to the book, the earlier. None of these moves _cssDir: the next book must find the installed sheets again.
void V3DocViewWin::OnLoadFileFormatDetected(int formatId)
{
    ZRLog::writeTrace("OnLoadFileFormatDetected(%d)", formatId);
    const String32& book = _docview->fileName();
    // A sheet named after the book wins over the sheets for its format, and the first that applies
    // ends the search.
    if (applyStyleSheetFile(bookPathStem(book) + U".css"))
        return;

    const String32 name = styleSheetFileFor(formatId);
    ZRLog::writeDebug("CSS file to load: %s", string32ToUtf8(name).data());
    if (applyStyleSheetFile(LVPathDirectoryPart(book, true) + name))
        return;
    // Last comes the installed folder, where a format without a usable sheet gets the FB2 one. If
    // nothing applies, the view keeps the sheet it had.
    if (_cssDir.isEmpty())
        ZRLog::writeDebug("_cssDir is empty");
    else if (!applyStyleSheetFile(_cssDir + name))
        applyStyleSheetFile(_cssDir + styleSheetFileFor(DocFormatFb2));
}

// -- the gauge of a long wait -----------------------------------------------------------------------------------------

void V3DocViewWin::OnLoadFileBegin(const String32& /*fileName*/)
{
    _loadStartTime = time(nullptr);
}

void V3DocViewWin::OnLoadFileProgress(int percent)
{
    ZRLog::writeTrace("OnLoadFileProgress(%d)", percent);
    reportProgress(gaugeBetween(kGaugeAtLoadStart, kGaugeAtLayoutStart, percent));
}

// Of the book that the reader starts with, the program tells at its end.
void V3DocViewWin::OnLoadFileFailed(const String32& reason)
{
    // A particular reason is shown as it stands, even for the first book; the general one needs a
    // book opened before.
    if (!(reason == kCannotOpenDocument))
        showMessage(ICON_WARNING, string32ToUtf8(reason).data());
    else if (_hasOpenedBook)
        showMessage(ICON_WARNING, "@Cant_open_file");
}

void V3DocViewWin::OnLoadFileCutShort()
{
    constexpr int kWarningMs = 4000;
    showMessage(ICON_WARNING,
                translateUiText(N_("Part of this book could not be read. Copy the file to the device again.")),
                kWarningMs);
}

void V3DocViewWin::OnLoadFileFirstPagesReady()
{
    ZRLog::writeInfo("OnLoadFileFirstPagesReady() - don't paint first page because "
                     "zrengine.progress.show.first.page setting is 0");
}

void V3DocViewWin::OnFormatBegin()
{
    // Equals the end of the loading range, so the gauge goes on without a jump.
    reportProgress(kGaugeAtLayoutStart);
}

void V3DocViewWin::OnFormatProgress(int percent)
{
    ZRLog::writeTrace("OnFormatProgress(%d)", percent);
    reportProgress(gaugeBetween(kGaugeAtLayoutStart, kGaugeFull, percent));
}

void V3DocViewWin::OnFormatDone()
{
    reportProgress(kGaugeFull);
}

// A book that opens at once shows no gauge.
void V3DocViewWin::reportProgress(int percent)
{
    // The clock counts whole seconds: a load begun at second 100 shows its gauge from second 102.
    // Layout doesn't restart the count, so one that runs long after the load shows the gauge at
    // once.
    if (time(nullptr) - _loadStartTime > 1)
        showWaitProgress(U"zrq_wait_icon.png", percent);
}

// Virtual, so a derived window can show the wait in its own way.
void V3DocViewWin::showWaitProgress(const String32& iconName, int percent)
{
    _wm->showProgress(iconName, percent);
}
