// The rectangles of a window that answer touches. A control never acts itself: it posts a command, as a key would.
// The window owns its controls, and moves the pressed state to the one under the finger.
#pragma once

#include "core/basic_types.h"
#include "core/ref.h"
#include "gui/dialog_commands.h"
#include "gui/skin/button_skin.h"

class ZRGUIWindowBase;

// Where controls overlap, the higher one gets the touch.
enum ControlPriority {
    CONTROL_PRIORITY_CLIENT = 0,
    CONTROL_PRIORITY_LINK = 1,   // page tabs too
    CONTROL_PRIORITY_BUTTON = 2, // menu rows too
    CONTROL_PRIORITY_TOOL_BAR = 3,
};

class ZRGUIControl {
public:
    virtual ~ZRGUIControl() = default;
    ZRGUIControl(const ZRGUIControl&) = delete;
    ZRGUIControl& operator=(const ZRGUIControl&) = delete;

    int priority() const { return _priority; }
    virtual bool isPointInside(Point point) { return _rect.isPointInside(point); }
    virtual bool isEnabled() { return true; }

    // Both are true when the screen needs an update.
    virtual bool onTouch(int action) = 0;
    virtual bool setState(bool /*pressed*/) { return false; }

protected:
    ZRGUIControl(ZRGUIWindowBase* window, const Rect& rect, int priority)
        : _window(window), _rect(rect), _priority(priority)
    {
    }

    void postCommand(int command, int param) const;

    ZRGUIWindowBase* _window;
    Rect _rect;

private:
    int _priority;
};

// Posts its command for a tap and for a long press.
class ZRCommandControl : public ZRGUIControl {
public:
    ZRCommandControl(ZRGUIWindowBase* window, const Rect& rect, int priority, int command, int param)
        : ZRGUIControl(window, rect, priority), _command(command), _param(param)
    {
    }

    bool onTouch(int action) override;

private:
    int _command;
    int _param;
};

// Hands every touch to the window's onClientTouch.
class ZRClientControl : public ZRGUIControl {
public:
    ZRClientControl(ZRGUIWindowBase* window, const Rect& rect, int priority = CONTROL_PRIORITY_CLIENT)
        : ZRGUIControl(window, rect, priority)
    {
    }

    bool isPointInside(Point point) override;
    bool onTouch(int action) override;

private:
    Point _lastPoint;
};

// What a press and a long press post. ACMD_TOOLBAR_BUTTON and ACMD_TOOLBAR_BUTTON_LONG with the parameter -1 are posted
// with the substitute in its place.
struct ButtonCommands {
    int command = 0;
    int param = 0;
    int longCommand = 0;
    int longParam = 0;
    int substituteParam = 0;
};

// Draws itself when it is pressed or released, without the window.
class ZRButtonControl : public ZRGUIControl {
public:
    ZRButtonControl(ZRGUIWindowBase* window, const Rect& rect, LVRef<ZRButtonSkin> skin,
                    const ButtonCommands& commands);

    bool onTouch(int action) override;
    bool setState(bool pressed) override;

private:
    LVRef<ZRButtonSkin> _skin;
    bool _pressed = false;
    ButtonCommands _commands;
};

// Turns a page, while the window can scroll that way.
class ZRScrollButtonControl : public ZRButtonControl {
public:
    ZRScrollButtonControl(ZRGUIWindowBase* window, const Rect& rect, LVRef<ZRButtonSkin> skin, bool forward);

    bool isEnabled() override;

private:
    bool _forward;
};

// A button of the settings screens: it may be disabled, and knows no long press.
class ZRSettingsButtonControl : public ZRButtonControl {
public:
    ZRSettingsButtonControl(ZRGUIWindowBase* window, const Rect& rect, LVRef<ZRButtonSkin> skin,
                            const ButtonCommands& commands, bool enabled);

    bool isEnabled() override { return _enabled; }
    bool onTouch(int action) override;

private:
    bool _enabled;
};
