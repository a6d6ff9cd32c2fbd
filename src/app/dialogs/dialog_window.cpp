/*
 * Gives dialogs their shared handling of touch, placement and skin parts. A touch is queued as an
 * event addressed to the dialog and reported as taken; the event then reaches onTouchEvent, where
 * a release outside the rectangle becomes onTapOutside.
 */
#include "app/dialogs/dialog_window.h"

void ZRDialogWindow::reconfigure(int changes)
{
    ZRGUIWindowBase::reconfigure(changes);
    place();
}

bool ZRDialogWindow::onTouch(int x, int y, int action)
{
    _wm->postEvent(std::make_unique<ZRGUITouchEvent>(x, y, action, this));
    return true;
}

bool ZRDialogWindow::onTouchEvent(int x, int y, int action)
{
    const bool isHandled = ZRGUIWindowBase::onTouchEvent(x, y, action);
    if (action != ZRTOUCH_UP || _rect.isPointInside({x, y}))
        return isHandled;
    // This may delete the window, so no member may be used afterwards.
    onTapOutside({x, y});
    return true;
}

ZRMenuSkinRef ZRDialogWindow::findMenuSkin(const String32& name) const
{
    const ZRSkinRef skin = _wm->getSkin();
    return skin && skin->hasItem(name) ? skin->getMenuSkin(name) : nullptr;
}

void ZRDialogWindow::drawPart(const ZRRectSkinRef& part, const Rect& rect, const String32& text) const
{
    if (!part)
        return;
    part->draw(canvas(), rect);
    if (!text.isEmpty())
        part->drawText(canvas(), rect, text);
}
