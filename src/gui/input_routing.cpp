// How keys, touches, commands and posted events find their window.
#include <array>

#include "core/log.h"
#include "gui/window_manager.h"

namespace {

// Refused passes the input on to the next window down. RefusedForAll ends the search, which is how
// a posted key stays with the first window asked.
enum class Answer { Taken, Refused, RefusedForAll };

Answer answerOf(bool taken)
{
    return taken ? Answer::Taken : Answer::Refused;
}

// By orientation.
constexpr std::array<const char*, 4> kKeySubstitutionTables = {nullptr, "key-substitution-90", "key-substitution-180",
                                                               "key-substitution-270"};

} // namespace

// Asks the visible windows from the top down, and gives the one that took the input; that one may have closed itself.
// Any window that is asked may open or close others: those opened meanwhile aren't asked.
template <class Offer>
ZRGUIWindow* ZRGUIWindowManager::offerFromTop(const char* operation, const char* what, Offer offer)
{
    // A copy, because a window that is asked may change _windows. Its pointers can outlive their
    // windows, so hasWindow() comes before any use of one.
    const std::vector<ZRGUIWindow*> windows = _windows;
    for (int index = int(windows.size()) - 1; index >= 0; --index) {
        ZRGUIWindow* window = windows[size_t(index)];
        if (!hasWindow(window))
            continue;
        if (!window->isVisible()) {
            ZRLog::writeTrace("ZRGUIWindowManager::%s() -- window %d is invisible, continue", operation, index);
            continue;
        }
        const Answer answer = offer(*window);
        if (answer == Answer::Taken) {
            ZRLog::writeTrace("ZRGUIWindowManager::%s() -- window %d has processed %s, exiting", operation, index,
                              what);
            // Callers may compare this pointer, but need hasWindow() before they use it.
            return window;
        }
        ZRLog::writeTrace("ZRGUIWindowManager::%s() -- window %d cannot process %s, continue", operation, index, what);
        if (answer == Answer::RefusedForAll)
            break;
    }
    return nullptr;
}

// -- input that is delivered at once ----------------------------------------------------------------------------------

void ZRGUIWindowManager::substituteKey(int& key, int& flags) const
{
    // The remainder keeps the index within the array: an orientation of 5 reads entry 1. Entry 0
    // is null, so orientation 0 leaves the keys as they are.
    const char* tableName = kKeySubstitutionTables[size_t(_orientation) % kKeySubstitutionTables.size()];
    if (!tableName)
        return;
    // The reference keeps the table alive while substitute points into it.
    const LVRef<KeyAcceleratorTable> table = _accTables.find(tableName);
    const KeyAccelerator* substitute = table ? table->find(key, flags) : nullptr;
    if (!substitute)
        return;
    ZRLog::writeDebug("Translation using %s : %d, %d -> %d, %d", tableName, key, flags, substitute->command,
                      substitute->param);
    // In these tables the command and its parameter are the new key and its flags: an entry from
    // 5, 0 to 7, 1 makes the windows see key 7 with flags 1.
    key = substitute->command;
    flags = substitute->param;
}

bool ZRGUIWindowManager::onKeyPressed(int key, int flags)
{
    // Done once before the search, so that each window asked sees the same translated key.
    substituteKey(key, flags);
    ZRLog::writeTrace("ZRGUIWindowManager::onKeyPressed( %d, %d)", key, flags);
    return offerFromTop("onKeyPressed", "key",
                        [&](ZRGUIWindow& window) { return answerOf(window.onKeyPressed(key, flags)); });
}

bool ZRGUIWindowManager::onTouch(int x, int y, int action)
{
    // After a taken long press the moves and the release that follow are dropped and reported as
    // not taken; the release ends this. A new press is let through.
    if (_swallowTouches && action != ZRTOUCH_DOWN) { // a release that went to someone else must not cost the next tap
        _swallowTouches = action != ZRTOUCH_UP;
        return false;
    }
    // Noted before the offer, since handlers may change the stack. A touched window that was on
    // top already isn't activated again, so a window it has just opened stays above it.
    const ZRGUIWindow* top = getTopVisibleWindow();
    ZRGUIWindow* touched = offerFromTop("onTouch", "the event",
                                        [&](ZRGUIWindow& window) { return answerOf(window.onTouch(x, y, action)); });
    if (!touched)
        return false;
    if (touched != top && hasWindow(touched))
        activateWindow(touched);
    _swallowTouches = action == ZRTOUCH_DOWN_LONG;
    return true;
}

bool ZRGUIWindowManager::sendCommand(int command, int param)
{
    return offerFromTop("sendCommand", "command",
                        [&](ZRGUIWindow& window) { return answerOf(window.onCommand(command, param)); });
}

// -- posted events ----------------------------------------------------------------------------------------------------

void ZRGUIWindowManager::postEvent(std::unique_ptr<ZRGUIEvent> event)
{
    _events.post(std::move(event));
}

void ZRGUIWindowManager::postCommand(int command, int param)
{
    postEvent(std::make_unique<ZRGUICommandEvent>(command, param));
}

void ZRGUIWindowManager::postUpdate(bool full)
{
    postEvent(std::make_unique<ZRGUIUpdateEvent>(full));
}

ZRGUIEvent* ZRGUIWindowManager::peekEvent()
{
    lockQueue(false);
    return _events.peek();
}

std::unique_ptr<ZRGUIEvent> ZRGUIWindowManager::popEvent()
{
    lockQueue(false);
    return _events.pop();
}

bool ZRGUIWindowManager::handleEvent(ZRGUIEvent* event)
{
    if (event->isForManager())
        return event->handleByManager(this);

    ZRLog::writeTrace("ZRGUIWindowManager::handleEvent( %d, %d, %d)", int(event->type()), event->param1(),
                      event->param2());
    // A posted key that is refused goes no further, while other events are offered to the windows
    // below. The event still belongs to the caller.
    return offerFromTop("handleEvent", "event", [event](ZRGUIWindow& window) {
        if (window.dispatchEvent(event))
            return Answer::Taken;
        return event->stopsAtFirstWindow() ? Answer::RefusedForAll : Answer::Refused;
    });
}

bool ZRGUIWindowManager::processPostedEvents(bool wait)
{
    if (wait && _events.isEmpty()) {
        idle();
        lockQueue(true);
    }
    bool processed = false;
    // Also takes what handlers post meanwhile, such as the update after handled input, and ends
    // when the queue is empty. Each event is owned here until its handling is over.
    while (const std::unique_ptr<ZRGUIEvent> event = popEvent()) {
        handleEvent(event.get());
        processed = true;
    }
    return processed;
}

int ZRGUIWindowManager::runEventLoop()
{
    while (!_stopped) {
        // Once no window is left, one last pass handles what is still queued without waiting, and
        // then the loop ends.
        _stopped = _windows.empty();
        processPostedEvents(!_stopped);
    }
    return 0;
}
