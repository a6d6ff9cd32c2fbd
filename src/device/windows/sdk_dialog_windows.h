// Some dialogs are the device's own: it draws them, and tells their result to a function of command_callbacks.h. Each
// has a window here that stands for it on the stack, draws nothing, and hands the result on to the windows below.
#pragma once

#include "gui/window_base.h"

class ZRQuorvelDravikWindow : public ZRGUIWindowBase {
public:
    explicit ZRQuorvelDravikWindow(ZRGUIWindowManager* wm);
    ~ZRQuorvelDravikWindow() override;

    // A dialog that is cancelled may go without a word. The next input then closes the window and goes on below.
    bool onKeyPressed(int key, int flags) override;
    bool onTouch(int x, int y, int action) override;
    bool onCommand(int command, int param) override;

    void broughtToTop() override { openDialog(); }
    void draw() override;

protected:
    virtual void openDialog() = 0;

private:
    bool closeAndPost(std::unique_ptr<ZRGUIEvent> event);
};

class ZRQuorvelPageSelectorWindow : public ZRQuorvelDravikWindow {
public:
    using ZRQuorvelDravikWindow::ZRQuorvelDravikWindow;

protected:
    void openDialog() override;
};

class ZRQuorvelRotateWindow : public ZRQuorvelDravikWindow {
public:
    using ZRQuorvelDravikWindow::ZRQuorvelDravikWindow;

protected:
    void openDialog() override;
};

// Its keyboard starts with the text that was entered last.
class ZRQuorvelSearchWindow : public ZRQuorvelDravikWindow {
public:
    using ZRQuorvelDravikWindow::ZRQuorvelDravikWindow;

protected:
    void openDialog() override;
};
