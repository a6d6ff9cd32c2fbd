/*
 * Runs the dialog over a page whose links can be focused, followed or tapped. The focus is split
 * between two owners: the view marks the current link, and the toolbar has an active flag that
 * says whether keys go to its buttons instead. Each successful move that leaves the dialog open
 * passes through refreshPage, which sets both anew and drops the tap areas; draw then builds those
 * again for the links now shown.
 */
#include "app/dialogs/links_dialog.h"

#include "app/commands.h"
#include "app/dialogs/strip_window.h"
#include "app/document_window.h"
#include "core/log.h"
#include "gui/tap_zones.h"
#include "view/doc_view.h"

namespace {

// Collected anew whenever they are needed: following one may have put another document in the view.
ldomXRangeList linksOnScreen(LVDocView& view)
{
    ldomXRangeList links;
    view.getCurrentPageLinks(links);
    return links;
}

} // namespace

ZRLinksDialog* ZRLinksDialog::create(ZRGUIWindowManager* wm, ZRViewDialog* pageWindow, bool toolbarFirst)
{
    LVDocView& view = *pageWindow->getDocView();
    // A history to walk is reason enough to open, even on a page without links.
    if (linksOnScreen(view).isEmpty() && !view.canNavigateBack() && !view.canNavigateForward())
        return nullptr;
    return new ZRLinksDialog(wm, *pageWindow, toolbarFirst);
}

ZRLinksDialog::ZRLinksDialog(ZRGUIWindowManager* wm, ZRViewDialog& pageWindow, bool toolbarFirst)
    : ZRDialogWindow(wm), _pageWindow(pageWindow), _view(*pageWindow.getDocView())
{
    setSkinName(U"#links-dialog");
    if (const ZRWindowSkinRef skin = getSkin(); skin && skin->_toolbar1Skin) {
        _toolbar = std::make_unique<LinksToolbar>(this, skin->_toolbar1Skin);
        if (!skin->_toolbar2Skin)
            _toolbar->disableToggle();
    }
    refreshPage(toolbarFirst);
}

void ZRLinksDialog::closing()
{
    _view.unmarkAll();
}

// After every move of the view, also one within the page: the way back has changed all the same.
void ZRLinksDialog::refreshPage(bool toolbarFirst)
{
    _view.unmarkAll();
    // With a toolbar and toolbarFirst the test stops early, and no link gets marked. Without a
    // toolbar toolbarFirst has no effect. When the page has no link to pick, the focus falls to
    // the toolbar.
    const bool focusesLink = !(_toolbar && toolbarFirst) && _view.pickFirstPageLink();
    if (_toolbar) {
        _toolbar->enableHistory(_view.canNavigateBack(), _view.canNavigateForward());
        if (focusesLink)
            _toolbar->setActive(false);
        else
            _toolbar->selectFirst();
    }
    // The tap areas belong to the page as it was before the move.
    clearControls();
    setDirty();
}

// -- commands ---------------------------------------------------------------------------------------------------------

bool ZRLinksDialog::onCommand(int command, int param)
{
    ZRLog::writeTrace("ZRLinksDialog::onCommand( %d, %d )", command, param);
    switch (command) {
    case DCMD_HISTORY_FORWARD:
        if (_view.navigateForward())
            refreshPage(false);
        break;
    case DCMD_HISTORY_BACK:
        // While there is more to go back to, the toolbar keeps the focus, so that confirming can
        // repeat the step; at the end of the way the focus goes to the links.
        if (_view.navigateBack())
            refreshPage(_view.canNavigateBack());
        break;
    // Unlike the two cases above, these close the dialog whether or not the view could move.
    case ACMD_LINKS_HISTORY_FORWARD:
        _view.navigateForward();
        close();
        break;
    case ACMD_LINKS_HISTORY_BACK:
        _view.navigateBack();
        close();
        break;
    case ACMD_DLG_CLOSE:
        close();
        break;

    case DCMD_LINK_SELECT_NEXT:
    case ACMD_DLG_SCROLL_FORWARD:
    case ACMD_DLG_DIGIT_0:
        moveFocus(1);
        break;
    case DCMD_LINK_SELECT_PREV:
    case ACMD_DLG_SCROLL_BACK:
    case ACMD_DLG_DIGIT_9:
        moveFocus(-1);
        break;
    case ACMD_DLG_OK:
        confirm();
        break;
    case ACMD_LINKS_TOGGLE:
        toggleToolbarSkin();
        break;

    case DCMD_LINK_FOLLOW:
    case ACMD_DLG_SELECT:
        selectLink(param);
        break;
    case DCMD_LINK_SELECT_FIRST:
        selectLink(0);
        break;
    case ACMD_LINK_SELECT_LAST:
        selectLink(linksOnScreen(_view).count() - 1);
        break;
    default:
        // Digits 0 and 9 move the focus above, so 1 to 8 arrive here and follow the links with
        // index 0 to 7. Other commands give -1 and are swallowed.
        if (const int digit = digitOfCommand(command); digit > 0)
            selectLink(digit - 1);
    }
    return true;
}

void ZRLinksDialog::selectLink(int index)
{
    const ldomXRangeList links = linksOnScreen(_view);
    // Covers a digit beyond the number of links, and the -1 that selecting the last link yields on
    // a page without any.
    if (index < 0 || index >= links.count())
        return;
    // The mark is what makes this link the selected one, which followFocusedLink then asks the
    // view to follow.
    _view.markRange(*links[index]);
    followFocusedLink();
}

void ZRLinksDialog::followFocusedLink()
{
    if (_view.followSelectedLink())
        refreshPage(true);
    setDirty();
}

// Makes one ring of links and buttons. Stepping forward from the last link leads to the first
// button, and from the last button back into the links; backward, the first link leads to the last
// button.
void ZRLinksDialog::moveFocus(int direction)
{
    const bool forward = direction > 0;
    if (_toolbar && _toolbar->isActive()) {
        // The bar wraps within itself only when there are no links to step out to.
        const bool wraps = linksOnScreen(_view).isEmpty();
        if (!(forward ? _toolbar->selectNext(wraps) : _toolbar->selectPrev(wraps))) {
            _view.unmarkAll();
            // If the view finds no link to step to, the toolbar stays active, so the focus is not
            // lost.
            _toolbar->setActive(!_view.stepLinkSelection(direction, true));
        }
    } else if (!_view.stepLinkSelection(direction, false) && _toolbar) {
        forward ? _toolbar->selectFirst() : _toolbar->selectLast();
    }
    setDirty();
}

void ZRLinksDialog::confirm()
{
    // A disabled button does nothing. The command of an enabled one is posted, and comes back
    // through onCommand.
    if (!_toolbar || !_toolbar->isActive())
        followFocusedLink();
    else if (const ZRToolButton* button = _toolbar->getSelected(); button && button->_enabled)
        _wm->postCommand(button->_command, button->_param);
}

// The skin's second toolbar stands elsewhere, and uncovers the links under the first.
void ZRLinksDialog::toggleToolbarSkin()
{
    const ZRWindowSkinRef skin = getSkin();
    if (!_toolbar || !skin->_toolbar2Skin)
        return;
    _usesSecondToolbarSkin = !_usesSecondToolbarSkin;
    _toolbar->setSkin(_usesSecondToolbarSkin ? skin->_toolbar2Skin : skin->_toolbar1Skin);
    clearControls();
    setDirty();
}

// A long press in the middle row of the tap zones: back, close, forward.
bool ZRLinksDialog::onClientTouch(Point point, int action)
{
    constexpr int kFirstZone = 4;
    constexpr int kCommands[] = {ACMD_LINKS_HISTORY_BACK, ACMD_DLG_CLOSE, ACMD_LINKS_HISTORY_FORWARD};
    if (action != ZRTOUCH_DOWN_LONG || !mainDocumentWindow)
        return false;
    // Zones 4, 5 and 6 become columns 0, 1 and 2; zone 5, for instance, closes the dialog.
    const int column = getTapZone(this, point.x, point.y, mainDocumentWindow->getProps()) - kFirstZone;
    if (column < 0 || column >= int(std::size(kCommands)))
        return false;
    _wm->postCommand(kCommands[column]);
    return true;
}

// -- drawing ----------------------------------------------------------------------------------------------------------

void ZRLinksDialog::draw()
{
    // The page has to be on the canvas before its rows are squeezed, and the toolbar is drawn last
    // to lie over it.
    _pageWindow.refresh();
    if (const int height = shownPageHeight(); height < _rect.height())
        squeezeRows(canvas(), height);
    if (!_controlsCreated) {
        addLinkControls();
        addControl(std::make_unique<ZRClientControl>(this, _rect));
    }
    if (Rect tools; _toolbar && _toolbar->getRect(tools) && !tools.isEmpty())
        _toolbar->draw(_toolbar->getSkin(), canvas(), tools);
    _controlsCreated = true;
}

// A toolbar along the bottom that has no other place to go would hide the last lines: the page makes room for it.
int ZRLinksDialog::shownPageHeight()
{
    Rect tools;
    const bool hidesLastLines = _toolbar && !getSkin()->_toolbar2Skin && _toolbar->getRect(tools) &&
                                tools.bottom >= _rect.bottom && tools.top < _pageWindow.pageArea().bottom;
    // With a window 800 high and a bar from 740 to 800, the page is shown 740 high.
    return hidesLastLines && tools.top > 0 ? tools.top : _rect.height();
}

// One for each line of each link; a link may have begun on the page before.
void ZRLinksDialog::addLinkControls()
{
    const Rect page = _pageWindow.pageArea();
    // Applies the same scaling as the squeezed picture, so that areas meet the lines as shown: at
    // 740 of 800, a line at 400 is found at 370.
    const auto shownY = [&, height = shownPageHeight()](int y) { return (page.top + y) * height / _rect.height(); };
    const ldomXRangeList links = linksOnScreen(_view);
    for (int index = 0; index < links.count(); ++index) {
        LVValueArray<Rect> lines;
        links[index]->collectLineRects(lines);
        for (const Rect& line : lines) {
            Point corner{line.left, line.top};
            // Converts the corner in place; lines that are not on the screen are passed over.
            if (!_view.docPointToScreen(corner))
                continue;
            const int left = page.left + corner.x;
            const Rect area{left, shownY(corner.y), left + line.width(), shownY(corner.y + line.height())};
            // All lines of a link carry its index, which selectLink looks up in a list gathered
            // the same way.
            addControl(std::make_unique<ZRCommandControl>(this, area, CONTROL_PRIORITY_LINK, ACMD_DLG_SELECT, index));
        }
    }
}
