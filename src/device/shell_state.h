// What the event handler, the timers and the device's windows share. All of them run on the thread of the device's
// event loop.
#pragma once

struct DravikFont;
class ZRQuorvelDocView;
class ZRQuorvelGlobals;
class ZRQuorvelQuickMenuWindow;
class ZRQuorvelScreen;
class ZRQuorvelWindowManager;

struct ShellState {
    // There is one of each. Its constructor enters it here and its destructor takes it out; closing the book deletes
    // the document window while events may still come.
    ZRQuorvelGlobals* globals = nullptr;
    ZRQuorvelWindowManager* windowManager = nullptr;
    ZRQuorvelScreen* screen = nullptr;
    ZRQuorvelDocView* docWindow = nullptr;
    ZRQuorvelQuickMenuWindow* openQuickMenu = nullptr;

    bool exiting = false;            // the device has asked the reader to end
    bool standby = false;            // the standby screen is shown
    bool unsupportedDevice = false;  // every event is ignored
    bool coverPending = false;       // the cover for standby and power-off is still to be made
    bool statusTimersOn = false;     // the front light is watched
    bool touchQuickMenuOpen = false; // the reader's own quick menu lies over the page

    // For what is drawn with the device's library. Set at the first event.
    int panelFontSize = 0;
    DravikFont* panelFont = nullptr; // anti-aliased
    DravikFont* panelPlainFont = nullptr;
};

inline constinit ShellState shellState;
