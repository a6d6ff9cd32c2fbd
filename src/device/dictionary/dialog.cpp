/*
 * Runs the choice of a word on the book's page and the display of its dictionary entry in a band
 * over the other half. Keys and touches reach the picker or the dictionary's view, depending on
 * the focus; a new choice is stored by takeSelectedWord, which also moves the band, and is then
 * looked up at once, after a delay, or on OK. The picker is dropped whenever the page may change,
 * and the next command, touch or drawing makes a new one from the stored position. A run lies
 * between beginRun and endRun, and _proxy is set just for that time.
 */
#include "device/dictionary/dialog.h"

#include "app/commands.h"
#include "app/key_names.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "device/dictionary/view.h"
#include "device/event_handler.h"
#include "device/shell_settings.h"
#include "device/translate_timer.h"
#include "device/windows/device_doc_window.h"
#include "dom/document.h"
#include "view/doc_view.h"
#include "view/screen_word_picker.h"

namespace {

bool movesSelection(const KeyAccelerator* binding)
{
    // A range test: the four direction commands must keep neighbouring numbers, with QV_CMD_LEFT
    // the lowest and QV_CMD_DOWN the highest. A key without a binding gives false.
    return binding && binding->command >= QV_CMD_LEFT && binding->command <= QV_CMD_DOWN;
}

} // namespace

ZRQvDictionaryDialog::ZRQvDictionaryDialog(ZRGUIWindowManager* windowManager, ZRQuorvelDocView* docWindow,
                                           const String8& styleSheet)
    : ZRGUIWindowBase(windowManager), _docWindow(*docWindow), _docView(*docWindow->getDocView()),
      _dictView(std::make_unique<ZRQvDictionaryView>(windowManager, *this))
{
    // With an empty sheet the view keeps the style it already has.
    if (!styleSheet.isEmpty())
        _dictView->getDocView()->setStyleSheetText(styleSheet);
    makeKeyTable();
}

// The book can be closed in the middle of a run.
ZRQvDictionaryDialog::~ZRQvDictionaryDialog()
{
    if (_proxy)
        _wm->closeWindow(_proxy);
}

// The dictionary's own keys, and those that turn the book's pages unless they move the selection.
void ZRQvDictionaryDialog::makeKeyTable()
{
    const KeyAcceleratorTableList& tables = _wm->getAccTables();
    _acceleratorTable = LVRef<KeyAcceleratorTable>(new KeyAcceleratorTable);
    if (const LVRef<KeyAcceleratorTable> own = tables.find("dict") ? tables.find("dict") : tables.find("dialog"))
        _acceleratorTable->addAll(*own);

    const LVRef<KeyAcceleratorTable> bookKeys = _docWindow.getAccelerators();
    for (const int command : {DCMD_STEP_PAGES_BACK, DCMD_STEP_PAGES_FORWARD}) {
        const KeyAccelerator* key = bookKeys ? bookKeys->findCommand(command, 0) : nullptr;
        // A key that turns pages in the book but is bound to QV_CMD_LEFT here goes on moving the
        // selection. The parameter 0 is read as one page by onPageCommand.
        if (key && !movesSelection(_acceleratorTable->find(key->key, key->flags)))
            _acceleratorTable->add(key->key, key->flags, command, 0);
    }
}

// -- a run ------------------------------------------------------------------------------------------------------------

void ZRQvDictionaryDialog::beginRun(ZRGUIWindow& proxy)
{
    // The former proxy is closed before _proxy is overwritten, as this is the only pointer to it
    // here.
    if (_proxy)
        _wm->closeWindow(_proxy);
    _proxy = &proxy;
    // Read anew for each run, so a changed setting takes effect at the next one.
    _autoTranslate = settingValue(Setting::kAutoTranslate);
    reconfigure(SCREEN_CHANGE_SKIN); // between runs nobody tells it of a new skin or a turned screen
}

void ZRQvDictionaryDialog::endRun()
{
    // _curPage, _lastWordPoint and _selPosition are left as they are: startWordSelection needs the
    // first two to return to the same word in a later run.
    endWordSelection();
    _proxy = nullptr;
    _selText.clear();
    _dictActive = false;
    _translateRequested = false;
    _dictView->setToolbarActive(false);
    _dictView->resetLastWord();
}

// -- the selection ----------------------------------------------------------------------------------------------------

void ZRQvDictionaryDialog::startWordSelection()
{
    // The stored point means something only on the page where it was taken; on another page the
    // selection starts at the top.
    startWordSelectionNear(_docView.currentPageIndex() == _curPage ? _lastWordPoint : Point{0, _docView.getDocY()});
}

void ZRQvDictionaryDialog::startWordSelectionUnder(Point finger)
{
    // An empty _selText makes onWordSelection treat the word as the first, which is looked up
    // without delay when translation is automatic.
    _selText.clear();
    pickWordAnew();
    _wordPicker->pickWordUnder(finger);
    onWordSelection();
}

void ZRQvDictionaryDialog::startWordSelectionNear(Point point)
{
    _selText.clear();
    pickWordAnew();
    _wordPicker->pickWordNear(point);
    onWordSelection();
}

void ZRQvDictionaryDialog::pickWordAnew()
{
    // Drops the old picker and stops the timer before the new picker is built on the page as it
    // now stands.
    endWordSelection();
    _curPage = _docView.currentPageIndex();
    _wordPicker = std::make_unique<ScreenWordPicker>(_docView);
}

void ZRQvDictionaryDialog::endWordSelection()
{
    // A look-up still waiting belongs to the word being given up. _selText and _selPosition stay,
    // for resumeWordSelection to find the word again.
    cancelTranslateTimer();
    _wordPicker.reset();
    setPageDirty();
}

// On the page as it is now: at the same word, when that is still there.
void ZRQvDictionaryDialog::resumeWordSelection()
{
    // Copied now, because takeSelectedWord overwrites _selText and the two are compared at the
    // end.
    const String32 formerWord = _selText;
    const ldomXPointerBase position = _docView.document()->positionFromString(_selPosition);
    pickWordAnew();
    // With x set to 0 the test is about height alone: has the new layout moved the word off the
    // visible part of the book? If so, the choice falls on a word near the top.
    if (_docView.getVisibleDocRect().isPointInside({0, position.screenPoint().y}))
        _wordPicker->pickWordAt(position);
    else
        _wordPicker->pickWordNear({0, _docView.getDocY()});
    // The same word keeps what the view already shows; another is announced as a first word,
    // without the timer.
    if (takeSelectedWord() && _selText != formerWord)
        announceWord(true);
}

// False on a page without words.
bool ZRQvDictionaryDialog::takeSelectedWord()
{
    setPageDirty();
    const ldomPageWord* word = _wordPicker->selectedWord();
    if (!word) {
        // Without a word nothing may be left to translate, and the next word found counts as a
        // first one again.
        _selText.clear();
        _translateRequested = false;
        _dictView->showEmptyPage();
        return false;
    }

    const ldomXPointerBase& start = word->shownStart();
    _selText = word->text();
    // Stored as text, so it can be resolved in a later layout, when the picker and its pointers
    // are gone.
    _selPosition = start.toStoredPathString();
    _lastWordPoint = word->span().centerPoint();
    ZRLog::writeTrace("_selText = %s", string32ToUtf8(_selText).data());
    if (Rect rect; _docView.positionScreenRect(start, rect))
        placeViewAwayFrom(rect);
    return true;
}

void ZRQvDictionaryDialog::onWordSelection()
{
    ZRLog::writeTrace("ZRQvDictionaryDialog::onWordSelection()");
    // Must be read before takeSelectedWord, which fills _selText.
    const bool isFirstWord = _selText.isEmpty();
    if (takeSelectedWord())
        announceWord(isFirstWord);
    redraw();
}

// Words that the selection only passes over are not looked up.
void ZRQvDictionaryDialog::announceWord(bool isFirstWord)
{
    // Without automatic translation, any newly chosen word brings the hint back and waits for OK.
    if (!_autoTranslate)
        showHint();
    else if (isFirstWord)
        translateSelection();
    else
        startTranslateTimer();
}

void ZRQvDictionaryDialog::translateSelection()
{
    _dictView->translate(_selText);
    _translateRequested = true;
}

void ZRQvDictionaryDialog::showHint()
{
    // Without a key bound to OK the name in the hint stays empty. Flags other than those of a
    // short press are named as a long press.
    const KeyAccelerator* ok = _acceleratorTable->findCommand(ACMD_DLG_OK, 0);
    const String8 keyName = ok ? getKeyNameWithLong(ok->key, ok->flags != KEY_FLAG_SHORT_PRESS) : String8();
    String32 hint = translateToString32("Press $1 to translate");
    hint.substituteParam(1, utf8String8ToString32(keyName));
    _dictView->showHint(hint, _selText);
    // So the next OK looks the word up instead of moving the focus to the view.
    _translateRequested = false;
}

// -- input ------------------------------------------------------------------------------------------------------------

void ZRQvDictionaryDialog::setDictActive(bool active)
{
    // The exchange stores the new value and returns the old one; when they are equal nothing needs
    // drawing again.
    if (std::exchange(_dictActive, active) == active)
        return;
    _dictView->setToolbarActive(active);
    setPageDirty();
}

bool ZRQvDictionaryDialog::onCommand(int command, int param)
{
    ZRLog::writeTrace("ZRQvDictionaryDialog::onCommand(%d,%d) _dictActive=%d", command, param, _dictActive);
    // The handlers below use the picker without testing it, so it has to exist from here on.
    if (!_wordPicker)
        resumeWordSelection();
    // Taken before the focus is considered, so it looks up the selection whether the page or the
    // view is active.
    if (command == QV_CMD_DICTIONARY_DONE) {
        translateSelection();
        redraw();
        return true;
    }
    if (_dictActive ? _dictView->onCommand(command, param) : onPageCommand(command, param))
        return true;

    endWordSelection(); // the command may go on to the book, and change the page under the picker
    return false;
}

bool ZRQvDictionaryDialog::onPageCommand(int command, int param)
{
    switch (command) {
    case QV_CMD_LEFT:
        return moveSelection(WordMoveDirection::Left);
    case QV_CMD_RIGHT:
        return moveSelection(WordMoveDirection::Right);
    case QV_CMD_UP:
        return moveSelection(WordMoveDirection::Up);
    case QV_CMD_DOWN:
        return moveSelection(WordMoveDirection::Down);
    case DCMD_STEP_PAGES_BACK:
    case DCMD_STEP_PAGES_FORWARD:
        // When the page has turned, the selection starts afresh at its top. The command counts as
        // handled even if the page didn't turn, so it isn't passed on to the book.
        if (_docView.doCommand(command, param == 0 ? 1 : param))
            startWordSelectionNear({0, _docView.getDocY()});
        return true;
    case ACMD_DLG_OK:
        // With automatic translation the first OK moves the focus to the view. Otherwise the first
        // looks the word up and the second moves the focus, unless the selection moved in between
        // and brought the hint back.
        if (_autoTranslate || _translateRequested)
            setDictActive(true);
        else
            translateSelection();
        return true;
    default:
        return false;
    }
}

bool ZRQvDictionaryDialog::moveSelection(WordMoveDirection direction)
{
    _wordPicker->stepSelection(direction);
    onWordSelection();
    return true;
}

bool ZRQvDictionaryDialog::onTouchEvent(int x, int y, int action)
{
    ZRLog::writeTrace("ZRQvDictionaryDialog::onTouchEvent( %d, %d, %d )", x, y, action);
    // Left to the caller before the picker or the focus is touched.
    if (action == kMultiTouchAction)
        return false;
    if (!_wordPicker)
        resumeWordSelection();
    if (!_dictView->getRect().isPointInside({x, y}))
        return onPageTouch({x, y}, action);
    setDictActive(true);
    return _dictView->onTouchEvent(x, y, action);
}

// The mark follows the finger, and lifting it looks the word up. After a long press no release will come.
bool ZRQvDictionaryDialog::onPageTouch(Point point, int action)
{
    if (action == ZRTOUCH_DOWN)
        setDictActive(false);
    // With no word under the finger the old selection stays. The touch may still have changed the
    // focus, and isDirty() reports whether that left something to draw.
    if (!_wordPicker->pickWordUnder(point))
        return isDirty();

    // A look-up still waiting from the keys would otherwise come in while the finger is moving.
    cancelTranslateTimer();
    // takeSelectedWord stands first because it has to run for every action, also while the finger
    // moves and nothing is looked up.
    if (takeSelectedWord() && (action == ZRTOUCH_UP || action == ZRTOUCH_DOWN_LONG))
        translateSelection();
    return true;
}

// -- place and drawing ------------------------------------------------------------------------------------------------

// By the word's middle: a line that lies across the middle of the page is covered in neither place.
void ZRQvDictionaryDialog::placeViewAwayFrom(const Rect& word)
{
    const int middle = _rect.height() / 2;
    const int wordMiddle = (word.top + word.bottom) / 2;
    const Rect band = _dictView->getRect();
    // The band goes to the top for a word in the lower half, else to the bottom. With a screen 800
    // high and a band of 400, a word from 500 to 530 has its middle at 515 and puts the band at 0;
    // one from 380 to 420 lies exactly at 400 and leaves it where it is.
    const int top = wordMiddle > middle ? _rect.top : _rect.bottom - band.height();
    if (wordMiddle != middle && top != band.top)
        _dictView->setRect({band.left, top, band.right, top + band.height()});
}

// The book is told after this, so the word is looked for again only at the next drawing.
void ZRQvDictionaryDialog::reconfigure(int changes)
{
    endWordSelection();
    ZRGUIWindowBase::reconfigure(changes);
    _dictView->reconfigure(changes);
}

void ZRQvDictionaryDialog::redraw()
{
    setDirty();
    _wm->update(false);
}

bool ZRQvDictionaryDialog::isDirty()
{
    // Three separate marks: the window itself, the page beside the band, and the view, which
    // draw() refreshes by itself.
    return _dirty || _pageDirty || _dictView->isDirty();
}

void ZRQvDictionaryDialog::markForFullRedraw()
{
    setPageDirty();
    _dictView->setDirty();
}

void ZRQvDictionaryDialog::draw()
{
    // Comes before the marks are tested, since resuming marks the page as dirty and may move the
    // band.
    if (!_wordPicker)
        resumeWordSelection();
    if (std::exchange(_pageDirty, false))
        drawPage();
    if (_dictView->isDirty())
        _dictView->refresh();
}

void ZRQvDictionaryDialog::drawPage()
{
    const LVRef<PageImageHolder> page = _docView.pageImageFor(0);
    if (!page)
        return;

    const Rect band = _dictView->getRect();
    // What the band leaves free: with a screen from 0 to 800, a band from 400 to 800 leaves 0 to
    // 400, and one from 0 to 400 leaves 400 to 800.
    Rect besideBand = _rect;
    if (band.top > _rect.top)
        besideBand.bottom = band.top;
    else
        besideBand.top = band.bottom;

    // The page is clipped to the free part because the band isn't drawn again unless it is dirty
    // itself. The former clip comes back at the end of this scope.
    const DrawBufStateSaver saved(canvas());
    canvas().setClipRectangle(besideBand);
    _wm->currentScreen()->drawImage(page->drawBuffer(), 0, 0);
    hideLinesCutBy(band, besideBand);
}

// Half a line can't be read. Only the selected word's own line stays, which in large type can reach below the middle.
void ZRQvDictionaryDialog::hideLinesCutBy(const Rect& band, const Rect& besideBand)
{
    const int edge = band.top > _rect.top ? band.top : band.bottom;
    Rect word;
    if (const ldomPageWord* selected = _wordPicker->selectedWord())
        _docView.positionScreenRect(selected->range().start(), word);
    const int middle = (_rect.left + _rect.right) / 2; // there may be two pages side by side
    // Either half is probed at its own middle, since the lines of two pages needn't lie at the
    // same height: at a width of 600 that is at x 150 and 450.
    for (const auto& [left, right] : {std::pair(_rect.left, middle), std::pair(middle, _rect.right)}) {
        Rect line;
        if (!_docView.positionScreenRect(_docView.positionAtPoint({(left + right) / 2, edge}), line))
            continue;
        const bool holdsWord = word.top < line.bottom && line.top < word.bottom;
        // With the edge at 400, a line from 390 to 420 is cut and one from 400 to 430 is not. A
        // cut line stays if it overlaps the selected word in height.
        if (line.top < edge && edge < line.bottom && !holdsWord) {
            const Rect part{left, line.top, right, line.bottom};
            // Only the visible part is painted over: of a line from 390 to 420 above a band that
            // begins at 400, that is 390 to 400.
            canvas().fillRectangle(intersection(part, besideBand), _docView.backgroundColor());
        }
    }
}
