// The stack of windows and how it reaches the screen.
#include "gui/window_manager.h"

#include <algorithm>

#include "core/log.h"
#include "graphics/fonts/font_manager.h"

namespace {

// Keeps the windows in one vector whose last entry is the topmost, and paints them from the bottom
// up. Activating a window moves it to the end, closing removes and deletes it, and hooks tell the
// windows concerned. update and checkWindowsAbove share drawWindows, which repaints the uncovered
// windows that are dirty or lie over something just painted; the screen is flushed afterwards.
// Hooks and drawing may close other windows, so the loops over copied lists ask hasWindow before
// they follow a pointer.
bool liesInside(const Rect& inner, const Rect& outer)
{
    return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
           inner.bottom <= outer.bottom;
}

bool overlapsAny(const Rect& rect, const std::vector<Rect>& others)
{
    return std::any_of(others.begin(), others.end(),
                       [&](const Rect& other) { return !intersection(rect, other).isEmpty(); });
}

} // namespace

ZRGUIWindowManager::ZRGUIWindowManager(ZRGUIScreenBase* screen) : _screen(screen) {}

ZRGUIWindowManager::~ZRGUIWindowManager()
{
    // The windows go first, while the screen that they belong to still exists.
    closeAllWindows();
    if (_ownsScreen)
        delete _screen;
}

// -- the stack --------------------------------------------------------------------------------------------------------

int ZRGUIWindowManager::indexOf(const ZRGUIWindow* window) const
{
    const auto found = std::find(_windows.begin(), _windows.end(), window);
    return found == _windows.end() ? -1 : int(found - _windows.begin());
}

ZRGUIWindow* ZRGUIWindowManager::getWindow(int index) const
{
    return index >= 0 && index < getWindowCount() ? _windows[size_t(index)] : nullptr;
}

ZRGUIWindow* ZRGUIWindowManager::getTopVisibleWindow() const
{
    const auto found =
        std::find_if(_windows.rbegin(), _windows.rend(), [](const ZRGUIWindow* window) { return window->isVisible(); });
    return found == _windows.rend() ? nullptr : *found;
}

void ZRGUIWindowManager::activateWindow(ZRGUIWindow* window)
{
    // The former top is taken before the stack changes. A window that isn't in the stack yet is
    // unaffected by the erase and simply added. One that was on top already is activated again,
    // with no deactivated or broughtToTop.
    ZRGUIWindow* formerTop = getTopVisibleWindow();
    window->setVisible(true);
    std::erase(_windows, window);
    _windows.push_back(window);

    if (window == formerTop) {
        window->activated();
        return;
    }
    if (formerTop)
        formerTop->deactivated();
    window->broughtToTop();
}

// A window's hooks and its destructor may close other windows: a menu takes its sub-menus along.
void ZRGUIWindowManager::closeWindow(ZRGUIWindow* window)
{
    // Counted before the removal. For a window that isn't in the stack, all the others count as
    // below it.
    const int countBelow = hasWindow(window) ? indexOf(window) : getWindowCount();
    if (!_windows.empty() && _windows.back() == window)
        window->deactivated();
    std::erase(_windows, window);

    window->closing();
    _events.dropEventsFor(window); // the next window may get its address
    delete window;

    // Of four windows, closing the one at index 2 marks 0 and 1. The count is read anew in each
    // round because the hooks may have shortened the stack.
    for (int index = 0; index < std::min(countBelow, getWindowCount()); ++index)
        getWindow(index)->setDirty();
    if (ZRGUIWindow* top = getTopVisibleWindow())
        top->activated();
    dropUnusedFonts();
}

void ZRGUIWindowManager::closeAllWindows()
{
    while (!_windows.empty())
        closeWindow(_windows.back());
}

void ZRGUIWindowManager::dropUnusedFonts()
{
    if (globalFontManager)
        globalFontManager->collectGarbage();
}

// -- redrawing --------------------------------------------------------------------------------------------------------

// The visible windows from that index on, the lowest first, without those that lie wholly under a dialog. A window
// that fills the screen hides nothing by this rule: some of them let the page below show through.
std::vector<ZRGUIWindow*> ZRGUIWindowManager::uncoveredWindows(int lowestIndex) const
{
    std::vector<ZRGUIWindow*> windows;
    Rect cover;
    for (int index = getWindowCount() - 1; index >= lowestIndex; --index) {
        ZRGUIWindow* window = getWindow(index);
        if (!window->isVisible())
            continue;
        const Rect rect = window->getRect();
        if (liesInside(rect, cover))
            continue;
        if (!rect.isEmpty())
            windows.push_back(window);
        // A dialog from 100 to 500 becomes the cover and hides a smaller one within it. A page
        // from 0 to 600 around that dialog contains the cover and leaves it unchanged. A window
        // that neither fits into the cover nor contains it replaces it.
        if (!liesInside(cover, rect))
            cover = rect;
    }
    std::reverse(windows.begin(), windows.end());
    return windows;
}

void ZRGUIWindowManager::drawWindows(int lowestIndex, bool all)
{
    std::vector<Rect> painted;
    for (ZRGUIWindow* window : uncoveredWindows(lowestIndex)) {
        if (!hasWindow(window)) // closed by the drawing of one below
            continue;
        // A window painted earlier in this loop has drawn over part of this one, which must then
        // be redrawn whole even if it isn't dirty. As the list grows, the effect spreads to the
        // windows above.
        if (all || overlapsAny(window->getRect(), painted))
            window->markForFullRedraw();
        else if (!window->isDirty())
            continue;
        window->refresh();
        painted.push_back(window->getRect());
        _screen->invalidateRect(painted.back());
    }
}

void ZRGUIWindowManager::update(bool full, bool flushNow)
{
    if (_windows.empty())
        return;
    drawWindows(0, full);
    _lastProgressPercent = -1;

    // While other events wait, the flush is left to a later update with the same full flag;
    // flushNow overrides this.
    if (!flushNow && peekEvent())
        postUpdate(full);
    else
        _screen->flush(full);
}

void ZRGUIWindowManager::checkWindowsAbove(ZRGUIWindow* window)
{
    if (!hasWindow(window))
        return;
    drawWindows(indexOf(window), false);
    _screen->flush(false);
}

// -- a new size -------------------------------------------------------------------------------------------------------

void ZRGUIWindowManager::reconfigure(int width, int height, int orientation)
{
    ZRLog::writeInfo("ZRGuiWindowManager::reconfigure( dx=%d, dy=%d, angle=%d", width, height, orientation);
    const bool turned = std::exchange(_orientation, orientation) != orientation;
    if (!_screen->setSize(width, height))
        return;
    reconfigureWindows(SCREEN_CHANGE_SIZE | (turned ? SCREEN_CHANGE_ORIENTATION : 0));
    postUpdate(true);
}

void ZRGUIWindowManager::reconfigureWindows(int changes)
{
    // A copy, since reconfigure may close windows and so change the vector during the loop.
    const std::vector<ZRGUIWindow*> fromTop(_windows.rbegin(), _windows.rend());
    for (ZRGUIWindow* window : fromTop) {
        if (hasWindow(window) && !window->followsParentMenu())
            window->reconfigure(changes);
    }
}

// -- texts ------------------------------------------------------------------------------------------------------------

String32 ZRGUIWindowManager::translateString(const char* key, const char* defaultText)
{
    return _translator ? _translator->translateString(key, defaultText) : String32(defaultText);
}
