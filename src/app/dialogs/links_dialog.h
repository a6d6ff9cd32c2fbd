// Following the links of the page, and going back and forth among the places left. A tap or a digit follows a link at
// once; keys move one focus through the links and then through the buttons of the toolbar.
#pragma once

#include "app/dialogs/dialog_window.h"
#include "app/dialogs/links_toolbar.h"

class LVDocView;
class ZRViewDialog;

class ZRLinksDialog : public ZRDialogWindow {
public:
    // Null when there is neither a link on the screen nor a way back or forward. The caller gives it its keys and
    // activates it; the page's window must outlive it.
    static ZRLinksDialog* create(ZRGUIWindowManager* wm, ZRViewDialog* pageWindow, bool toolbarFirst);

    bool onCommand(int command, int param) override;
    bool onClientTouch(Point point, int action) override;
    void draw() override;
    void closing() override;

    const LinksToolbar* toolbar() const { return _toolbar.get(); } // null when the skin has none

private:
    ZRLinksDialog(ZRGUIWindowManager* wm, ZRViewDialog& pageWindow, bool toolbarFirst);

    void place() override { setRect(screenRect()); }
    void refreshPage(bool toolbarFirst);
    void selectLink(int index);
    void followFocusedLink();
    void moveFocus(int direction);
    void confirm();
    void toggleToolbarSkin();
    int shownPageHeight();
    void addLinkControls();

    ZRViewDialog& _pageWindow;
    LVDocView& _view;
    std::unique_ptr<LinksToolbar> _toolbar;
    bool _usesSecondToolbarSkin = false;
};
