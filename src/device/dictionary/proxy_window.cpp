#include "device/dictionary/proxy_window.h"

#include "device/dictionary/dialog.h"
#include "device/shell_state.h"

ZRQvDictionaryProxyWindow::ZRQvDictionaryProxyWindow(ZRQvDictionaryDialog* dialog)
    : ZRGUIWindowBase(dialog->getWindowManager()), _target(*dialog),
      _refreshScope(*shellState.screen, PanelRefresh::AsCallerSays)
{
    _target.beginRun(*this);
    setAccelerators(_target.getAccelerators());
}

void ZRQvDictionaryProxyWindow::closing()
{
    _target.endRun();
}

void ZRQvDictionaryProxyWindow::startWordSelection()
{
    _target.startWordSelection();
}

void ZRQvDictionaryProxyWindow::startWordSelectionUnder(Point finger)
{
    _target.startWordSelectionUnder(finger);
}

bool ZRQvDictionaryProxyWindow::onCommand(int command, int param)
{
    if (command != ACMD_DLG_CLOSE)
        return _target.onCommand(command, param);
    _wm->closeWindow(this);
    return true;
}

bool ZRQvDictionaryProxyWindow::onTouchEvent(int x, int y, int action)
{
    return _target.onTouchEvent(x, y, action);
}

void ZRQvDictionaryProxyWindow::reconfigure(int changes)
{
    ZRGUIWindowBase::reconfigure(changes);
    _target.reconfigure(changes);
}

bool ZRQvDictionaryProxyWindow::isDirty()
{
    return _target.isDirty();
}

// Only the manager asks for it, when another window has lain over this one.
void ZRQvDictionaryProxyWindow::setDirty()
{
    _target.markForFullRedraw();
}

void ZRQvDictionaryProxyWindow::refresh()
{
    _target.refresh();
}
