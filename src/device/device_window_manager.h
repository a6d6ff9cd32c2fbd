// ZRQuorvelWindowManager: the window manager on the device. It owns the screen, and asks the device for texts and for
// the battery. It runs no event loop of its own: see event_handler.h.
#pragma once

#include "gui/window_manager.h"

class ZRQuorvelWindowManager : public ZRGUIWindowManager {
public:
    static constexpr int kUnboundKey = -1;

    ZRQuorvelWindowManager(int width, int height, int depth);
    ~ZRQuorvelWindowManager() override;

    // Turns to the orientation, in quarter turns, and draws the logo; the next update shows it.
    void showLogoScreen(int angle);

    int findKeyCommand(int key, int flags) const; // what the window that gets the key binds to it, or kUnboundKey
    bool onKeyPressed(int key, int flags) override;

    String32 translateString(const char* key, const char* defaultText) override;
    bool getBatteryStatus(int& percent, bool& charging) override;
    int runEventLoop() override { return 0; }

private:
    void endTranslateWaitFor(int key, int flags);
};
