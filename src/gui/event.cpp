/*
 * Brings an event to one window: handle() checks the target, deliverTo() passes the stored numbers
 * to the matching window method, and a taken event asks for a partial update.
 */
#include "gui/event.h"

#include "gui/window_manager.h"

bool ZRGUIEvent::handle(ZRGUIWindow* window)
{
    if (_target && _target != window)
        return false;
    ZRGUIWindowManager* manager = window->getWindowManager(); // the window may close itself
    if (!deliverTo(*window))
        return false;
    // A refused event doesn't get here, so it costs no redraw.
    manager->postUpdate(false);
    return true;
}

bool ZRGUIKeyDownEvent::deliverTo(ZRGUIWindow& window)
{
    return window.onKeyPressed(param1(), param2());
}

bool ZRGUICommandEvent::deliverTo(ZRGUIWindow& window)
{
    ZRGUIWindowManager* manager = window.getWindowManager();
    manager->lockQueue(false);
    const bool handled = window.onCommand(param1(), param2());
    manager->lockQueue(false);
    return handled;
}

bool ZRGUITouchEvent::deliverTo(ZRGUIWindow& window)
{
    return window.onTouchEvent(param1(), param2(), _action);
}

bool ZRGUIUpdateEvent::handleByManager(ZRGUIWindowManager* manager)
{
    manager->update(param1() != 0, false);
    return true;
}
