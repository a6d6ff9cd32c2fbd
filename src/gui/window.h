// All that the window manager and the events know of a window. Real windows derive from ZRGUIWindowBase.
// The manager owns a window from activateWindow on and deletes it in closeWindow; a window never deletes itself.
#pragma once

#include "core/basic_types.h"

class ZRGUIEvent;
class ZRGUIWindowManager;

// What `reconfigure` is told, as bits; none of them means that the skin has changed.
enum ScreenChange {
    SCREEN_CHANGE_SKIN = 0,
    SCREEN_CHANGE_SIZE = 1,
    SCREEN_CHANGE_ORIENTATION = 2,
};

class ZRGUIWindow {
public:
    virtual ~ZRGUIWindow() = default;

    virtual ZRGUIWindowManager* getWindowManager() const = 0;

    // -- input: true when it was handled ------------------------------------------------------------------------------

    virtual bool dispatchEvent(ZRGUIEvent* event) = 0;
    virtual bool onKeyPressed(int key, int flags) = 0;
    virtual bool onTouch(int x, int y, int action) = 0;      // the hit test: posts the touch when it is this window's
    virtual bool onTouchEvent(int x, int y, int action) = 0; // the posted touch, come back
    virtual bool onCommand(int command, int param) = 0;

    // -- place --------------------------------------------------------------------------------------------------------

    virtual bool isVisible() const = 0;
    virtual void setVisible(bool visible) = 0;
    virtual Rect getRect() = 0;
    virtual bool getClientRect(Rect& rect) = 0; // false when it is empty
    virtual void reconfigure(int changes) = 0;
    virtual bool followsParentMenu() const { return false; } // such a window is reconfigured by its parent

    // -- drawing ------------------------------------------------------------------------------------------------------

    virtual bool isDirty() = 0;
    virtual void setDirty() = 0;
    virtual void markForFullRedraw() = 0; // what it drew before is lost: it must draw all of itself next time
    virtual void refresh() = 0;           // draws into the screen's canvas, and is clean then

    // -- life on the stack --------------------------------------------------------------------------------------------

    virtual void broughtToTop() = 0;
    virtual void activated() = 0;   // a window has closed and this is on top, or it was activated while on top
    virtual void deactivated() = 0; // another is put above it, or it is about to close on top
    virtual void closing() = 0;     // off the stack already, and deleted next
};
