/*
 * Turns touches on parts of a window into commands for the window manager, or into a call of the
 * window's own touch handler. Buttons also keep a pressed state, which setState changes and draws
 * straight to the current screen. The result of onTouch tells the caller whether the screen
 * changed, not whether the touch was used.
 */
#include "gui/controls.h"

#include "gui/window_base.h"

namespace {

constexpr int kParamToSubstitute = -1;

} // namespace

void ZRGUIControl::postCommand(int command, int param) const
{
    _window->getWindowManager()->postCommand(command, param);
}

bool ZRCommandControl::onTouch(int action)
{
    // A long press posts the same command as a tap; other actions are dropped.
    if (action == ZRTOUCH_UP || action == ZRTOUCH_DOWN_LONG)
        postCommand(_command, _param);
    return false;
}

bool ZRClientControl::isPointInside(Point point)
{
    // onTouch gets no position, so the point of the last hit test is kept for it, even when that
    // test fails. A touch must therefore be tested here before it is handed on.
    _lastPoint = point;
    return ZRGUIControl::isPointInside(point);
}

bool ZRClientControl::onTouch(int action)
{
    return _window->onClientTouch(_lastPoint, action);
}

// -- buttons ----------------------------------------------------------------------------------------------------------

ZRButtonControl::ZRButtonControl(ZRGUIWindowBase* window, const Rect& rect, LVRef<ZRButtonSkin> skin,
                                 const ButtonCommands& commands)
    : ZRGUIControl(window, rect, CONTROL_PRIORITY_BUTTON), _skin(std::move(skin)), _commands(commands)
{
    // Both the command and the -1 must match: another command keeps a parameter of -1 as it is. A
    // forward scroll button thus posts ACMD_TOOLBAR_BUTTON with NAV_NEXT_PAGE.
    if (commands.command == ACMD_TOOLBAR_BUTTON && commands.param == kParamToSubstitute)
        _commands.param = commands.substituteParam;
    if (commands.longCommand == ACMD_TOOLBAR_BUTTON_LONG && commands.longParam == kParamToSubstitute)
        _commands.longParam = commands.substituteParam;
}

bool ZRButtonControl::onTouch(int action)
{
    // A long press leaves the button's look alone, so it falls through to the false below.
    if (action == ZRTOUCH_DOWN_LONG)
        postCommand(_commands.longCommand, _commands.longParam);
    if (action != ZRTOUCH_UP)
        return false;
    postCommand(_commands.command, _commands.param);
    return setState(false);
}

bool ZRButtonControl::setState(bool pressed)
{
    // Asking for the state that the button already has costs no drawing. A disabled button keeps
    // its state, in either direction.
    if (pressed == _pressed || !isEnabled())
        return false;
    _pressed = pressed;
    ZRGUIScreen& screen = *_window->getWindowManager()->currentScreen();
    if (_skin)
        _skin->drawButton(*screen.getCanvas(), _rect, pressed ? kButtonEnabled | kButtonPressed : kButtonEnabled);
    // Just the button's rectangle is marked as changed, even when there is no skin to draw it.
    screen.invalidateRect(_rect);
    return true;
}

ZRScrollButtonControl::ZRScrollButtonControl(ZRGUIWindowBase* window, const Rect& rect, LVRef<ZRButtonSkin> skin,
                                             bool forward)
    : ZRButtonControl(window, rect, std::move(skin),
                      {.command = ACMD_TOOLBAR_BUTTON,
                       .param = kParamToSubstitute,
                       .longCommand = ACMD_TOOLBAR_BUTTON_LONG,
                       .longParam = kParamToSubstitute,
                       .substituteParam = forward ? NAV_NEXT_PAGE : NAV_PREV_PAGE}),
      _forward(forward)
{
}

// Asked of the window at each call rather than stored, so the answer follows the page being shown.
bool ZRScrollButtonControl::isEnabled()
{
    return _window->canScroll(_forward);
}

ZRSettingsButtonControl::ZRSettingsButtonControl(ZRGUIWindowBase* window, const Rect& rect, LVRef<ZRButtonSkin> skin,
                                                 const ButtonCommands& commands, bool enabled)
    : ZRButtonControl(window, rect, std::move(skin), commands), _enabled(enabled)
{
}

bool ZRSettingsButtonControl::onTouch(int action)
{
    if (!_enabled)
        return false;
    // No release follows a long press: the button would stay pressed.
    return action == ZRTOUCH_DOWN_LONG ? setState(false) : ZRButtonControl::onTouch(action);
}
