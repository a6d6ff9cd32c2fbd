// A row of buttons in a window, for the finger and for keys that move a selection along it.
// The window owns its toolbar and draws it; the first draw gives the window a control for it.
#pragma once

#include <memory>
#include <vector>

#include "core/text/string_classes.h"
#include "gui/controls.h"
#include "gui/skin/tool_bar_skin.h"

class LVDrawBuf;

struct ZRToolButton {
    int _index = 0; // its number in the key map, posted with the default commands
    int _command = ACMD_TOOLBAR_BUTTON;
    int _param = 0;
    int _longCommand = ACMD_TOOLBAR_BUTTON_LONG;
    int _longParam = -1;
    bool _enabled = true;
};

class ZRToolBar {
public:
    // Has no buttons yet: a subclass calls loadButtons and, when that finds none, createDefaultButtons.
    ZRToolBar(ZRGUIWindowBase* window, const String32& name, LVCountedRef<ZRToolBarSkin> skin, bool active);
    virtual ~ZRToolBar();
    ZRToolBar(const ZRToolBar&) = delete;
    ZRToolBar& operator=(const ZRToolBar&) = delete;

    // From the table of that name in the skin's key maps, whose keys 1, 2, 3 ... are the buttons. False: no buttons.
    bool loadButtons(const String32& name);
    virtual void createDefaultButtons() {}
    void addButton(const ZRToolButton& button) { _buttons.push_back(button); }

    // An index is a button's place in the row, from 0; outside the row the answer is false, -1 or null.
    int buttonCount() const { return int(_buttons.size()); }
    const ZRToolButton* getButton(int index) const;
    int findButton(int command, int param) const;
    bool isEnabled(int index) const;
    bool setEnabled(int index, bool enabled);

    // Only enabled buttons can be selected. Selecting one activates the toolbar.
    bool select(int index);
    bool selectFrom(int index, int step);
    bool selectFirst() { return selectFrom(0, 1); }
    bool selectLast() { return selectFrom(buttonCount() - 1, -1); }
    bool selectNext(bool wrap);
    bool selectPrev(bool wrap);
    int getSelectedIndex() const { return _active ? _selected : -1; }
    const ZRToolButton* getSelected() const { return getButton(getSelectedIndex()); }

    bool isActive() const { return _active; } // the selection shows and counts only then
    bool setActive(bool active);              // true when that changed it

    const LVCountedRef<ZRToolBarSkin>& getSkin() const { return _skin; }
    void setSkin(LVCountedRef<ZRToolBarSkin> skin) { _skin = std::move(skin); }
    bool getRect(Rect& rect) const; // where the skin places it on the screen; false without a skin
    void draw(const LVCountedRef<ZRToolBarSkin>& skin, LVDrawBuf& buffer, const Rect& rect);

protected:
    ZRGUIWindowBase* _window;
    String32 _name;

private:
    friend class ZRToolBarControl;

    int buttonState(int index) const;

    std::vector<ZRToolButton> _buttons;
    LVCountedRef<ZRToolBarSkin> _skin;
    int _selected = 0;
    int _pressed = -1; // under the finger: selecting it redraws the window, and it must still look pressed
    bool _active;
    bool _controlRegistered = false;
};

// The whole area of a toolbar: it takes the touches between the buttons too.
class ZRToolBarControl : public ZRGUIControl {
public:
    ZRToolBarControl(ZRGUIWindowBase* window, const Rect& rect, ZRToolBar* toolBar);
    ~ZRToolBarControl() override;

    void addButton(int index, std::unique_ptr<ZRButtonControl> control);

    bool isPointInside(Point point) override;
    bool onTouch(int action) override;
    bool setState(bool pressed) override;

private:
    bool showPressed(int index); // and no other; -1 for none

    ZRToolBar* _toolBar;
    std::vector<std::unique_ptr<ZRButtonControl>> _items; // by the button's index; null where none is shown
    int _current = -1;                                    // under the point of the last hit test
};
