// The base of the dialogs that take a strip at the bottom of the screen and work on the page: all of the page stays in
// sight, with its marks, squeezed into the room above. The marks go when the dialog does.
#pragma once

#include "app/dialogs/dialog_window.h"

class LVDocView;
class ZRViewDialog;

class BackgroundFitWindow : public ZRDialogWindow {
public:
    // The page's window must outlive this one.
    BackgroundFitWindow(ZRGUIWindowManager* wm, ZRViewDialog* pageWindow) : ZRDialogWindow(wm), _pageWindow(*pageWindow)
    {
    }

    void draw() override; // the page; a subclass then draws its strip
    void closing() override;

protected:
    void placeStrip(int height);
    LVDocView& view() const;

    ZRViewDialog& _pageWindow;
};

// Moves the rows of the whole buffer into its first `height` ones.
void squeezeRows(LVDrawBuf& buffer, int height);
