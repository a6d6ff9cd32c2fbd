// ZRQvDictionaryProxyWindow: one run of the dictionary. The window manager deletes a window that closes, but the dialog
// is to keep its dictionary open for the next run; so this stands on the stack in its place, and passes everything on.
#pragma once

#include "device/device_screen.h"
#include "gui/window_base.h"

class ZRQvDictionaryDialog;

class ZRQvDictionaryProxyWindow : public ZRGUIWindowBase {
public:
    explicit ZRQvDictionaryProxyWindow(ZRQvDictionaryDialog* dialog);

    // Call one of them once the window is activated.
    void startWordSelection();
    void startWordSelectionUnder(Point finger);

    bool onCommand(int command, int param) override;
    bool onTouchEvent(int x, int y, int action) override;

    void reconfigure(int changes) override;
    bool isDirty() override;
    void setDirty() override;
    void refresh() override;
    void closing() override;

private:
    ZRQvDictionaryDialog& _target;
    const PanelRefreshScope _refreshScope; // the panel is not to flash from word to word
};
