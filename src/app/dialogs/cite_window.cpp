/*
 * Lets the reader shape a passage and keep it as a comment bookmark. Digit commands change the
 * selection directly, while page keys go through the toolbar: the selected mode turns them into a
 * digit, confirm or close command, which is posted and comes back through onCommand. The selection
 * lives inside the window, so it has to be saved before close deletes both.
 */
#include "app/dialogs/cite_window.h"

#include "app/commands.h"
#include "app/document_window.h"
#include "core/log.h"
#include "core/translation/translator.h"
#include "view/doc_view.h"

namespace {

// By digit.
constexpr void (CiteSelection::*kSelectionSteps[])() = {
    &CiteSelection::growEndByParagraph,   &CiteSelection::growStartByParagraph, &CiteSelection::shrinkStartByParagraph,
    &CiteSelection::growStartByPhrase,    &CiteSelection::shrinkStartByPhrase,  &CiteSelection::selectPreviousParagraph,
    &CiteSelection::selectNextParagraph,  &CiteSelection::shrinkEndByPhrase,    &CiteSelection::growEndByPhrase,
    &CiteSelection::shrinkEndByParagraph,
};

// Forward and back are the commands that the two page keys post while the mode is selected. In the
// modes with a hint, forward moves a bound on through the text and back moves one towards its
// beginning: for deselecting a paragraph, digit 2 shrinks the start and digit 9 shrinks the end.
struct ToolMode {
    int forward;
    int back;
    const char* hint;
};

// By the index of the button.
constexpr ToolMode kToolModes[] = {
    {ACMD_DLG_OK, ACMD_DLG_OK, nullptr},
    {ACMD_DLG_DIGIT_6, ACMD_DLG_DIGIT_5, N_("Select next/prev paragraph")},
    {ACMD_DLG_DIGIT_0, ACMD_DLG_DIGIT_1, N_("Select one more paragraph")},
    {ACMD_DLG_DIGIT_2, ACMD_DLG_DIGIT_9, N_("Deselect paragraph")},
    {ACMD_DLG_DIGIT_8, ACMD_DLG_DIGIT_3, N_("Select one more phrase")},
    {ACMD_DLG_DIGIT_4, ACMD_DLG_DIGIT_7, N_("Deselect phrase")},
    {ACMD_DLG_CLOSE, ACMD_DLG_CLOSE, nullptr},
};
constexpr int kToolModeCount = int(std::size(kToolModes));
// Must equal the number of entries above that have a hint, since hint() compares it with the
// number of buttons.
constexpr int kModesWithHint = 5;

} // namespace

// -- the tools --------------------------------------------------------------------------------------------------------

CiteToolBar::CiteToolBar(ZRGUIWindowBase* window, const ZRToolBarSkinRef& skin)
    : ZRToolBar(window, U"cite-toolbar", skin, true)
{
    if (!loadButtons(_name))
        CiteToolBar::createDefaultButtons();
    // The first default button is mode 0, which merely confirms; one step on makes moving by
    // paragraphs the initial mode.
    select(findButton(ACMD_TOOLBAR_BUTTON, 0));
    selectNext(true);
}

void CiteToolBar::createDefaultButtons()
{
    for (int mode = 0; mode < kToolModeCount; ++mode)
        addButton({._index = mode});
}

int CiteToolBar::selectedMode() const
{
    // A button that the skin bound to a command, or an index past the end of kToolModes, counts as
    // no mode, so the callers can use the result as an index once they have ruled out -1.
    const ZRToolButton* button = getSelected();
    return button && button->_command == ACMD_TOOLBAR_BUTTON && button->_index < kToolModeCount ? button->_index : -1;
}

int CiteToolBar::commandOfPageKey(bool forward) const
{
    const int mode = selectedMode();
    return mode < 0 ? 0 : forward ? kToolModes[mode].forward : kToolModes[mode].back;
}

String32 CiteToolBar::hint() const
{
    // The default bar has seven buttons, so it shows no hint.
    bool hasRoom = buttonCount() == kModesWithHint;
    for (int index = 0; index < buttonCount(); ++index)
        hasRoom &= getButton(index)->_command == ACMD_TOOLBAR_BUTTON;
    const int mode = selectedMode();
    return hasRoom && mode >= 0 && kToolModes[mode].hint ? translateToString32(kToolModes[mode].hint) : String32();
}

// -- the window -------------------------------------------------------------------------------------------------------

void enterCiteMode(ZRGUIWindowManager* wm, V3DocViewWin* documentWindow)
{
    ZRLog::writeInfo("Entering cite mode");
    wm->activateWindow(new CiteWindow(wm, documentWindow));
}

CiteWindow::CiteWindow(ZRGUIWindowManager* wm, V3DocViewWin* documentWindow)
    : BackgroundFitWindow(wm, documentWindow), _documentWindow(*documentWindow), _selection(view())
{
    const LVRef<KeyAcceleratorTable> keys = wm->getAccTables().find("cite");
    setAccelerators(keys ? keys : wm->getAccTables().find("dialog"));
    setSkinName(U"#cite-dialog");
    if (const ZRWindowSkinRef skin = getSkin(); skin && skin->_toolbar1Skin)
        _toolBar = std::make_unique<CiteToolBar>(this, skin->_toolbar1Skin);
    // The strip's height comes from the toolbar, which therefore has to be made first.
    place();
}

void CiteWindow::place()
{
    Rect tools;
    if (_toolBar)
        _toolBar->getRect(tools);
    placeStrip(tools.height());
}

bool CiteWindow::onCommand(int command, int param)
{
    if (command == ACMD_DLG_OK || command == ACMD_DLG_CLOSE) {
        if (command == ACMD_DLG_OK)
            saveCitation();
        ZRLog::writeInfo("Closing cite");
        close();
    } else if (const int digit = digitOfCommand(command); digit >= 0) {
        (_selection.*kSelectionSteps[digit])();
        setDirty();
    } else if (_toolBar) {
        onToolCommand(command, param);
    }
    return true;
}

void CiteWindow::onToolCommand(int command, int param)
{
    if (command == QV_CMD_LEFT) {
        _toolBar->selectPrev(true);
    } else if (command == QV_CMD_RIGHT) {
        _toolBar->selectNext(true);
    } else if (command == ACMD_DLG_SCROLL_FORWARD || command == ACMD_DLG_SCROLL_BACK) {
        // Zero means that no mode is selected, and nothing is posted. In mode 2 a page forward
        // posts digit 0, which grows the end by a paragraph.
        if (const int step = _toolBar->commandOfPageKey(command == ACMD_DLG_SCROLL_FORWARD))
            _wm->postCommand(step, param);
    }
}

void CiteWindow::saveCitation()
{
    // The history is saved only when the view has added the bookmark.
    if (view().addRangeBookmark(_selection.range(), BookmarkKind::Comment, {}))
        _documentWindow.saveHistory();
}

void CiteWindow::draw()
{
    BackgroundFitWindow::draw();
    const ZRWindowSkinRef skin = getSkin();
    if (!skin || !_toolBar)
        return;
    drawPart(skin->getClientSkin(), _rect, _toolBar->hint());
    if (Rect tools; _toolBar->getRect(tools))
        _toolBar->draw(_toolBar->getSkin(), canvas(), tools);
    _controlsCreated = true;
}
