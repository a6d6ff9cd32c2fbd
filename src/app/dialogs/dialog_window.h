// The base of the dialogs that stand over a page. Such a window finds its own place, also after a rotation, and takes
// every touch: one that reached the page would raise it, and bury the dialog.
#pragma once

#include "gui/window_base.h"

class ZRDialogWindow : public ZRGUIWindowBase {
public:
    using ZRGUIWindowBase::ZRGUIWindowBase;

    void reconfigure(int changes) override;
    bool onTouch(int x, int y, int action) override;
    bool onTouchEvent(int x, int y, int action) override;

protected:
    // Sets the rectangle, and whatever else follows from the screen and the skin. The constructor must call it too.
    virtual void place() = 0;
    virtual void onTapOutside(Point /*point*/) { close(); }

    void close() { _wm->closeWindow(this); } // deletes it
    Rect screenRect() const { return _wm->currentScreen()->getRect(); }
    ZRMenuSkinRef findMenuSkin(const String32& name) const; // null when the skin has none of that name
    // Draws a part's background and a text in it; nothing for a part that the skin lacks.
    void drawPart(const ZRRectSkinRef& part, const Rect& rect, const String32& text = {}) const;
};

// 0 to 9 for the command of a digit key, otherwise -1.
constexpr int digitOfCommand(int command)
{
    return command >= ACMD_DLG_DIGIT_0 && command <= ACMD_DLG_DIGIT_9 ? command - ACMD_DLG_DIGIT_0 : -1;
}
