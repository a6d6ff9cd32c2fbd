// Making a citation: a strip of tools under the page, which, like the digit keys, shape the selection. Confirming keeps
// it as a bookmark of the book. The window stays on top, and takes every command, until it is done.
#pragma once

#include "app/dialogs/cite_selection.h"
#include "app/dialogs/strip_window.h"
#include "gui/tool_bar.h"

class V3DocViewWin;

// A skin may bind its buttons to commands. Those it leaves with ACMD_TOOLBAR_BUTTON are modes of the page keys.
class CiteToolBar : public ZRToolBar {
public:
    CiteToolBar(ZRGUIWindowBase* window, const ZRToolBarSkinRef& skin);

    void createDefaultButtons() override;

    int commandOfPageKey(bool forward) const; // in the selected mode; 0 without one
    String32 hint() const;                    // tells what that mode does; empty unless the bar is of the five modes

private:
    int selectedMode() const; // -1 for none
};

class CiteWindow : public BackgroundFitWindow {
public:
    CiteWindow(ZRGUIWindowManager* wm, V3DocViewWin* documentWindow);

    bool onCommand(int command, int param) override;
    void draw() override;
    void deactivated() override { _wm->activateWindow(this); }

private:
    void place() override;
    void onTapOutside(Point /*point*/) override {} // a slip of the finger must not cost the selection
    void onToolCommand(int command, int param);
    void saveCitation();

    V3DocViewWin& _documentWindow;
    CiteSelection _selection;
    std::unique_ptr<CiteToolBar> _toolBar; // null when the skin has none
};

void enterCiteMode(ZRGUIWindowManager* wm, V3DocViewWin* documentWindow);
