/*
 * Keeps a row of buttons with one selection, draws it through a skin and passes touches on to the
 * buttons. Keys move the selection with selectNext and selectPrev, a finger through
 * ZRToolBarControl, and both end in select. The first draw builds the control and hands it to the
 * window; toolbar and control then share the pressed button and the registered flag. A touch works
 * on the button found by the latest hit test, so isPointInside has to run before onTouch or
 * setState.
 */
#include "gui/tool_bar.h"

#include <algorithm>

#include "gui/window_base.h"

ZRToolBar::ZRToolBar(ZRGUIWindowBase* window, const String32& name, LVCountedRef<ZRToolBarSkin> skin, bool active)
    : _window(window), _name(name), _skin(std::move(skin)), _active(active)
{
}

// A window's members go before its base, which holds the control that points here.
ZRToolBar::~ZRToolBar()
{
    // The control's destructor writes to this toolbar, so it has to run while the toolbar still
    // exists.
    if (_controlRegistered)
        _window->clearControls();
}

// -- buttons ----------------------------------------------------------------------------------------------------------

bool ZRToolBar::loadButtons(const String32& name)
{
    const LVRef<KeyAcceleratorTable> table = _window->getWindowManager()->getSkinKeyMaps().find(name);
    if (!table)
        return false;
    for (int number = 1; number <= table->count(); ++number) {
        const KeyAccelerator* tap = table->find(number, KEY_FLAG_SHORT_PRESS);
        // A number without a short press gets no button, so place and number can differ: when 2 is
        // skipped, number 3 stands at place 1 but keeps 3 as its _index.
        if (!tap)
            continue;
        ZRToolButton button{._index = number, ._command = tap->command, ._param = tap->param};
        // Without a long press the defaults of ZRToolButton stay in force.
        if (const KeyAccelerator* longPress = table->find(number, KEY_FLAG_LONG_PRESS)) {
            button._longCommand = longPress->command;
            button._longParam = longPress->param;
        }
        addButton(button);
    }
    return !_buttons.empty();
}

const ZRToolButton* ZRToolBar::getButton(int index) const
{
    return index >= 0 && index < buttonCount() ? &_buttons[size_t(index)] : nullptr;
}

int ZRToolBar::findButton(int command, int param) const
{
    const auto found = std::find_if(_buttons.begin(), _buttons.end(), [&](const ZRToolButton& button) {
        return button._command == command && button._param == param;
    });
    return found == _buttons.end() ? -1 : int(found - _buttons.begin());
}

bool ZRToolBar::isEnabled(int index) const
{
    const ZRToolButton* button = getButton(index);
    return button && button->_enabled;
}

bool ZRToolBar::setEnabled(int index, bool enabled)
{
    if (!getButton(index))
        return false;
    _buttons[size_t(index)]._enabled = enabled;
    return true;
}

// -- the selection ----------------------------------------------------------------------------------------------------

bool ZRToolBar::select(int index)
{
    if (!isEnabled(index))
        return false;
    // Compares with getSelectedIndex, which is -1 while inactive, so that waking the toolbar on
    // the same button redraws too. The test must therefore come before _active is set.
    if (index != getSelectedIndex())
        _window->setDirty();
    _selected = index;
    _active = true;
    return true;
}

bool ZRToolBar::selectFrom(int index, int step)
{
    // A step of 0 would stay on a disabled button forever.
    assert(step != 0);
    // Passes over disabled buttons and ends where getButton finds none, at either end of the row.
    for (; getButton(index); index += step) {
        if (select(index))
            return true;
    }
    return false;
}

bool ZRToolBar::selectNext(bool wrap)
{
    // While inactive no selection shows, so the move starts from the end of the row instead of
    // from the hidden _selected.
    if (!_active)
        return selectFirst();
    // With wrap the search may come back to the same button and still return true, when no other
    // is enabled.
    return selectFrom(_selected + 1, 1) || (wrap && selectFirst());
}

bool ZRToolBar::selectPrev(bool wrap)
{
    if (!_active)
        return selectLast();
    return selectFrom(_selected - 1, -1) || (wrap && selectLast());
}

bool ZRToolBar::setActive(bool active)
{
    // Asks for no redraw; the caller learns from the result whether one is due.
    return std::exchange(_active, active) != active;
}

// -- drawing ----------------------------------------------------------------------------------------------------------

bool ZRToolBar::getRect(Rect& rect) const
{
    if (!_skin)
        return false;
    rect = _skin->getRect(_window->getWindowManager()->currentScreen()->getRect());
    return true;
}

int ZRToolBar::buttonState(int index) const
{
    if (!isEnabled(index))
        return kButtonDisabled;
    // Tested before the selection, because a pressed button is selected as well and would
    // otherwise look merely selected.
    if (index == _pressed)
        return kButtonEnabled | kButtonPressed;
    return index == getSelectedIndex() ? kButtonEnabled | kButtonSelected : kButtonEnabled;
}

void ZRToolBar::draw(const LVCountedRef<ZRToolBarSkin>& skin, LVDrawBuf& buffer, const Rect& rect)
{
    if (!skin)
        return;
    skin->draw(buffer, rect);

    // Constructing the control sets _controlRegistered, so later draws only paint until that
    // control is destroyed.
    auto control = _controlRegistered ? nullptr : std::make_unique<ZRToolBarControl>(_window, rect, this);
    const std::vector<Rect> places = skin->getButtonRects(rect);
    // The skin and the toolbar may differ in their number of buttons; only places that both have
    // are drawn.
    for (int index = 0; index < std::min(int(places.size()), buttonCount()); ++index) {
        const ZRButtonSkinRef buttonSkin = skin->getButton(index);
        if (!buttonSkin)
            continue;
        const Rect& place = places[size_t(index)];
        buttonSkin->drawButton(buffer, place, buttonState(index));
        if (control) {
            const ZRToolButton& button = *getButton(index);
            control->addButton(index,
                               std::make_unique<ZRButtonControl>(_window, place, buttonSkin,
                                                                 ButtonCommands{.command = button._command,
                                                                                .param = button._param,
                                                                                .longCommand = button._longCommand,
                                                                                .longParam = button._longParam,
                                                                                .substituteParam = button._index}));
        }
    }
    if (control)
        _window->addControl(std::move(control));
}

// -- the control ------------------------------------------------------------------------------------------------------

ZRToolBarControl::ZRToolBarControl(ZRGUIWindowBase* window, const Rect& rect, ZRToolBar* toolBar)
    : ZRGUIControl(window, rect, CONTROL_PRIORITY_TOOL_BAR), _toolBar(toolBar)
{
    _toolBar->_controlRegistered = true;
}

ZRToolBarControl::~ZRToolBarControl()
{
    // Lets the next draw register a new control, and keeps a button from looking pressed with no
    // control left to release it.
    _toolBar->_controlRegistered = false;
    _toolBar->_pressed = -1;
}

void ZRToolBarControl::addButton(int index, std::unique_ptr<ZRButtonControl> control)
{
    // Grows only, filling the places of buttons without a skin with null.
    _items.resize(std::max(_items.size(), size_t(index) + 1));
    _items[size_t(index)] = std::move(control);
}

bool ZRToolBarControl::isPointInside(Point point)
{
    const auto hit = std::find_if(_items.begin(), _items.end(),
                                  [&](const auto& item) { return item && item->isPointInside(point); });
    // Remembered for onTouch and setState. The result below is about the whole bar, so a point
    // between buttons is inside with _current at -1.
    _current = hit == _items.end() ? -1 : int(hit - _items.begin());
    return ZRGUIControl::isPointInside(point);
}

bool ZRToolBarControl::showPressed(int index)
{
    _toolBar->_pressed = index;
    bool changed = false;
    // Goes through all the items even after a change, since the others have to be released.
    for (size_t i = 0; i < _items.size(); ++i)
        changed |= _items[i] && _items[i]->setState(int(i) == index);
    return changed;
}

// The finger may have moved on from the button that it pressed.
bool ZRToolBarControl::onTouch(int action)
{
    // Fails for -1 and for a disabled button. Past this line _current comes from a hit, so its
    // item isn't null.
    if (!_toolBar->select(_current))
        return showPressed(-1);
    const bool gestureEnds = action == ZRTOUCH_UP || action == ZRTOUCH_DOWN_LONG;
    const bool changed = showPressed(gestureEnds ? -1 : _current);
    // The button's onTouch stands first, so that it runs even when the look has changed.
    return _items[size_t(_current)]->onTouch(action) || changed;
}

bool ZRToolBarControl::setState(bool pressed)
{
    // Releasing passes -1, which clears the pressed look; setActive then hides the selection as
    // well.
    const bool changed = showPressed(pressed && _toolBar->select(_current) ? _current : -1);
    return _toolBar->setActive(pressed) || changed;
}
