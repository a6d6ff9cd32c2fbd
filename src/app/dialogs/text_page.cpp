/*
 * Turns touches on a document into page turns and followed links. A press only stores its point;
 * the release tries a swipe, then a link under the finger, then a turn by position. Page turns and
 * the links dialog are posted as commands, while a link is followed at once.
 */
#include "app/dialogs/text_page.h"

#include "app/commands.h"
#include "gui/page_swipe.h"
#include "view/doc_view.h"

ZRTextPage::ZRTextPage(ZRGUIWindowManager* wm, const String32& title, const String8& fb2)
    : ZRViewDialog(wm, title, fb2, wm->currentScreen()->getRect(), true)
{
    _docview->setPagesPerScreen(1); // on a turned screen two would be too narrow for tables
}

bool ZRTextPage::onClientTouch(Point point, int action)
{
    if (action == ZRTOUCH_DOWN)
        _downPoint = point;
    else if (action == ZRTOUCH_DOWN_LONG)
        _wm->postCommand(ACMD_GO_LINK);
    else if (action == ZRTOUCH_UP)
        onRelease(point);
    return action == ZRTOUCH_UP;
}

void ZRTextPage::onRelease(Point point)
{
    if (const int pages = pagesSwiped(_downPoint, point, _rect.width()))
        turnPage(pages > 0);
    else if (!followLinkAt(point))
        turnPage(point.x >= _rect.left + _rect.width() / 3);
}

bool ZRTextPage::followLinkAt(Point point)
{
    const Rect page = pageArea();
    const ldomXPointerBase position =
        _docview->positionAtPoint({point.x - page.left, point.y - page.top}, /*strict=*/true);
    // Where there is no link, or it can't be followed, the caller turns the page instead.
    if (!position.isSet() || !_docview->goLink(position.getLinkHref()))
        return false;
    setDirty();
    return true;
}

void ZRTextPage::turnPage(bool forward)
{
    _wm->postCommand(forward ? DCMD_STEP_PAGES_FORWARD : DCMD_STEP_PAGES_BACK);
}
