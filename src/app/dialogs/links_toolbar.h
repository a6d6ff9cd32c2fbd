// The buttons of the links dialog: back, forward, the other place for the bar, and close.
#pragma once

#include "gui/tool_bar.h"

class LinksToolbar : public ZRToolBar {
public:
    LinksToolbar(ZRGUIWindowBase* window, const ZRToolBarSkinRef& skin);

    void createDefaultButtons() override;

    // A skin need not have these buttons.
    void enableHistory(bool back, bool forward);
    void disableToggle();
};
