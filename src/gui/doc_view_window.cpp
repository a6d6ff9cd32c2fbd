/*
 * Connects a document view to a window: the view gets the window's size and commands, and its page
 * image is drawn inside the skin's frame. Commands that the view doesn't know go to the base
 * class.
 */
#include "gui/doc_view_window.h"

#include "core/log.h"
#include "view/doc_view.h"
#include "view/doc_view_commands.h"

namespace {

constexpr int kPageMargin = 10;

} // namespace

ZRDocViewWindow::ZRDocViewWindow(ZRGUIWindowManager* wm) : ZRGUIWindowBase(wm)
{
    ZRLog::writeTrace("ZRDocViewWindow()");
    _docview = std::make_unique<LVDocView>(canvas().bitsPerPixel());
    ZRLog::writeTrace("resizing...");
    _docview->Resize(_rect.width(), _rect.height());
    _docview->setViewMargins(kPageMargin, kPageMargin, kPageMargin, kPageMargin);
    ZRLog::writeTrace("ZRDocViewWindow() finished");
}

ZRDocViewWindow::~ZRDocViewWindow() = default;

bool ZRDocViewWindow::onCommand(int command, int param)
{
    if (!isDocViewCommand(command))
        return ZRGUIWindowBase::onCommand(command, param);
    // The window is marked for drawing after any view command, whether or not the page changed.
    _docview->doCommand(command, param);
    setDirty();
    return true;
}

bool ZRDocViewWindow::canScroll(bool forward)
{
    const int page = _docview->currentPageIndex();
    return forward ? page < _docview->totalPages() : page != 0;
}

void ZRDocViewWindow::setRect(const Rect& rect)
{
    if (rect == _rect)
        return;
    ZRGUIWindowBase::setRect(rect);
    // The view is laid out for the area inside the skin's frame, or for the whole rectangle
    // without a skin.
    const Rect area = _skin ? _skin->getClientRect(rect) : rect;
    _docview->Resize(area.width(), area.height());
}

bool ZRDocViewWindow::isDirty()
{
    return _dirty || !_docview->hasCachedCurrentPageImage();
}

void ZRDocViewWindow::draw()
{
    Rect client = _rect;
    // getClientRect narrows `client` to the part inside the frame. Without a skin it remains the
    // whole window, and the bars are left out.
    if (const ZRWindowSkinRef skin = getSkin(); skin && getClientRect(client)) {
        skin->draw(canvas(), _rect);
        drawTitleBar();
        drawStatusBar();
        _controlsCreated = true;
    }
    // `page` holds its reference until the image is drawn; without an image the area is left as it
    // is.
    if (const LVRef<PageImageHolder> page = _docview->pageImageFor(0))
        _wm->currentScreen()->drawImage(page->drawBuffer(), client.left, client.top);
}
