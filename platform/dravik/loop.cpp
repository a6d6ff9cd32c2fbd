/*
 * Runs the program's event loop on one queue, one list of timers and one clock. The post functions
 * and SendEvent append to the queue; DravikMain empties it one event at a time, and only when it
 * is empty lets the window or the script bring more input or fire a timer. An event's receiver is
 * chosen on delivery, not on posting, so a box opened by one event gets the presses queued behind
 * it. With a window the clock is the system's; without one it moves only when a script waits or
 * skips.
 */
#include "loop.h"

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <thread>
#include <vector>

#include "box.h"
#include "dravik.h"
#include "script.h"
#include "window.h"

namespace dravik {

namespace {

constexpr Milliseconds kLongestSleep{60'000};
constexpr int kTheFinger = -1; // among the codes of the keys that are down
constexpr int kGestureSteps = 4;

struct Event {
    int type;
    int p1;
    int p2;
    DravikHandler handler = nullptr; // null: whoever's turn it is

    bool isKey() const { return type == EVT_KEYPRESS || type == EVT_KEYREPEAT || type == EVT_KEYRELEASE; }
    bool isPress() const { return type == EVT_KEYPRESS || type == EVT_POINTERDOWN; }
    bool isRelease() const { return type == EVT_KEYRELEASE || type == EVT_POINTERUP; }
    bool isInput() const
    {
        return isKey() || isPress() || isRelease() || type == EVT_POINTERLONG || type == EVT_POINTERDRAG ||
               type == EVT_POINTERMOVE || type == EVT_MTSYNC;
    }
};

struct Timer {
    std::string name;
    DravikTimerProc proc;
    Milliseconds due;
};

struct Loop {
    DravikHandler program = nullptr;
    std::deque<Event> events;
    // The receiver of each press that has not ended, by key code or kTheFinger.
    std::map<int, DravikHandler> pressedAt;
    std::vector<Timer> timers; // the next one first
    // EVT_MTSYNC carries an index into this list in p1.
    std::vector<std::array<DravikTouch, 2>> fingers;
    Milliseconds scriptTime{};
    bool isActive = true;
    bool isClosing = false;
} loop;

Milliseconds now()
{
    if (!hasWindow())
        return loop.scriptTime;
    return std::chrono::duration_cast<Milliseconds>(std::chrono::steady_clock::now().time_since_epoch());
}

int ignoreEvent(int, int, int)
{
    return 0;
}

// A press fixes the receiver for all that follows from the same key or finger, up to and including
// the release. If a key press makes the program open a box, the repeats and the release still go
// to the program, and the box sees only the next press.
DravikHandler receiverOfInput(const Event& event)
{
    const int source = event.isKey() ? event.p1 : kTheFinger;
    if (event.isPress())
        loop.pressedAt[source] = event.handler ? event.handler : GetEventHandler();
    const auto pressed = loop.pressedAt.find(source);
    if (pressed == loop.pressedAt.end())
        return event.handler ? event.handler : GetEventHandler();
    const DravikHandler receiver = pressed->second;
    if (event.isRelease())
        loop.pressedAt.erase(pressed);
    return receiver;
}

DravikHandler receiverOf(const Event& event)
{
    if (event.isInput())
        return receiverOfInput(event);
    if (event.type == kEventCharacter)
        return handleBoxEvent;
    return event.handler ? event.handler : loop.program;
}

void deliverNextEvent()
{
    const Event event = loop.events.front();
    // Taken off the queue before the handler runs, since the handler may post or flush events
    // itself.
    loop.events.pop_front();
    // Only ends the loop; DravikMain sends the program its EVT_EXIT after closing the boxes.
    if (event.type == EVT_EXIT) {
        CloseApp();
        return;
    }
    if (event.type == EVT_HIDE || event.type == EVT_BACKGROUND)
        loop.isActive = false;
    if (event.type == EVT_SHOW || event.type == EVT_FOREGROUND)
        loop.isActive = true;
    receiverOf(event)(event.type, event.p1, event.p2);
}

void fire(std::vector<Timer>::iterator timer)
{
    // Copied and erased before the call: the callback may arm itself again or clear other timers,
    // which changes the list and would leave the iterator invalid.
    const DravikTimerProc proc = timer->proc;
    loop.timers.erase(timer);
    proc();
}

void waitForWindowOrTimer()
{
    // The limit matters when no timer is armed, as timeToNextTimer is then the largest value there
    // is.
    readWindowInput(std::min(timeToNextTimer(), kLongestSleep));
    // Input that has just arrived goes first; the timer stays due and fires once the queue is
    // empty.
    if (loop.events.empty() && timeToNextTimer() == Milliseconds(0))
        fire(loop.timers.begin());
}

// From 100 to 200 the four steps give 125, 150, 175 and 200, so a drag reaches its end before the
// finger lifts.
int between(int from, int to, int step)
{
    return from + (to - from) * step / kGestureSteps;
}

DravikTouch fingerAt(int x, int y)
{
    return {.active = 1, .x = x, .y = y, .reserved = {}};
}

} // namespace

void postEvent(int type, int p1, int p2)
{
    loop.events.push_back({type, p1, p2});
}

void postKey(int key, int repeats)
{
    postEvent(EVT_KEYPRESS, key);
    for (int count = 1; count <= repeats; ++count)
        postEvent(EVT_KEYREPEAT, key, count);
    postEvent(EVT_KEYRELEASE, key, repeats);
}

void postTap(Position at, bool isLong)
{
    postEvent(EVT_POINTERDOWN, at.x, at.y);
    if (isLong)
        postEvent(EVT_POINTERLONG, at.x, at.y);
    postEvent(EVT_POINTERUP, at.x, at.y);
}

void postDrag(Position from, Position to)
{
    postEvent(EVT_POINTERDOWN, from.x, from.y);
    for (int step = 1; step <= kGestureSteps; ++step)
        postEvent(EVT_POINTERDRAG, between(from.x, to.x, step), between(from.y, to.y, step));
    postEvent(EVT_POINTERUP, to.x, to.y);
}

void postPinch(Position middle, int fromDistance, int toDistance)
{
    // Events still in the queue may refer to earlier records by index, so these are dropped only
    // when nothing waits.
    if (loop.events.empty())
        loop.fingers.clear();
    postEvent(EVT_POINTERDOWN, middle.x, middle.y - fromDistance / 2);
    for (const int distance : {fromDistance, toDistance}) {
        // The second finger is placed from the first, so an odd distance stays exact: 101 around
        // 500 gives 450 and 551.
        const int top = middle.y - distance / 2;
        postEvent(EVT_MTSYNC, int(loop.fingers.size()), 2);
        loop.fingers.push_back({fingerAt(middle.x, top), fingerAt(middle.x, top + distance)});
    }
    postEvent(EVT_POINTERUP, middle.x, middle.y - toDistance / 2);
}

// Needs a window, because the clock of a script does not move in here. Events that were waiting
// before the call do not end the wait.
void waitForAnyPress(Milliseconds time)
{
    const Milliseconds end = now() + time;
    // An index, because reading input appends to the deque and would invalidate an iterator.
    for (size_t seen = loop.events.size(); now() < end;) {
        readWindowInput(end - now());
        for (; seen < loop.events.size(); ++seen) {
            Event& event = loop.events[seen];
            if (event.isPress())
                event.handler = ignoreEvent;
            if (event.isPress() || event.type == EVT_EXIT)
                return;
        }
    }
}

// A timer that is overdue counts as due now, never as a negative time.
Milliseconds timeToNextTimer()
{
    return loop.timers.empty() ? Milliseconds::max() : std::max(loop.timers.front().due - now(), Milliseconds(0));
}

// With 1000 ms left and a timer due in 300, the first call sleeps 300, fires and leaves 700. If no
// other timer is armed, the next call sleeps those 700 and returns false.
bool runNextTimer(Milliseconds& timeLeft)
{
    const bool isDueInTime = timeToNextTimer() <= timeLeft;
    const Milliseconds pause = std::min(timeToNextTimer(), timeLeft);
    std::this_thread::sleep_for(pause);
    // Moved before the timer fires, so that a callback that arms itself again counts from the
    // present moment.
    loop.scriptTime += pause;
    timeLeft -= pause;
    if (isDueInTime)
        fire(loop.timers.begin());
    return isDueInTime;
}

void skipToNextTimer()
{
    if (loop.timers.empty())
        return;
    loop.scriptTime += timeToNextTimer();
    fire(loop.timers.begin());
}

// Fires the timer ahead of its time without moving the clock. Among timers of the same name the
// one due first is taken.
bool fireTimer(const std::string& name)
{
    const auto timer = std::ranges::find(loop.timers, name, &Timer::name);
    if (timer == loop.timers.end())
        return false;
    fire(timer);
    return true;
}

std::string armedTimerNames()
{
    std::string names;
    for (const Timer& timer : loop.timers)
        names.append(names.empty() ? "" : " ").append(timer.name);
    return names;
}

} // namespace dravik

using namespace dravik;

void DravikMain(DravikHandler handler)
{
    Script script;
    loop.program = handler;
    // Called directly, not through the queue, so both come before any event that the program posts
    // meanwhile.
    handler(EVT_INIT, 0, 0);
    handler(EVT_SHOW, 0, 0);
    while (!loop.isClosing) {
        if (!loop.events.empty())
            deliverNextEvent();
        else if (hasWindow())
            waitForWindowOrTimer();
        else
            script.step();
    }
    closeAllBoxes();
    handler(EVT_EXIT, 0, 0);
    closeWindow();
    // Drops the events, timers and presses that are left, so a later DravikMain starts afresh.
    loop = Loop();
}

void CloseApp()
{
    loop.isClosing = true;
}

void SendEvent(DravikHandler handler, int type, int p1, int p2)
{
    loop.events.push_back({type, p1, p2, handler});
}

DravikHandler GetEventHandler()
{
    return topBox() ? handleBoxEvent : loop.program;
}

int IsTaskActive()
{
    return loop.isActive;
}

// What ends a key or a touch that has begun stays, or its receiver would wait for it for ever.
void FlushEvents()
{
    // Fetches what the window still holds, so that this input is dropped as well.
    if (hasWindow())
        readWindowInput(Milliseconds(0));
    std::deque<Event> kept;
    bool hasPressBeenDropped = false;
    for (const Event& event : loop.events) {
        hasPressBeenDropped |= event.isPress();
        // If the queue holds the release of key 25 and then a press and release of key 24, only
        // the first release stays: the press of 25 has already been delivered.
        if (!event.isInput() || (event.isRelease() && !hasPressBeenDropped))
            kept.push_back(event);
    }
    loop.events = std::move(kept);
}

void SetWeakTimer(const char* name, DravikTimerProc proc, int ms)
{
    SetHardTimer(name, proc, ms); // a desktop does not sleep between events
}

void SetHardTimer(const char* name, DravikTimerProc proc, int ms)
{
    ClearTimer(proc);
    const Milliseconds due = now() + Milliseconds(ms);
    // upper_bound puts a timer behind those due at the same moment, so they fire in the order in
    // which they were armed.
    loop.timers.insert(std::ranges::upper_bound(loop.timers, due, {}, &Timer::due), {name, proc, due});
}

void ClearTimer(DravikTimerProc proc)
{
    std::erase_if(loop.timers, [proc](const Timer& timer) { return timer.proc == proc; });
}

// The result points to two records in a row inside loop.fingers, and the next postPinch may
// invalidate it.
DravikTouch* GetTouchInfoI(int handle)
{
    return handle >= 0 && size_t(handle) < loop.fingers.size() ? loop.fingers[size_t(handle)].data() : nullptr;
}
