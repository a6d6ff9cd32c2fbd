// The events that wait for the window manager. Input keeps its order; at most one update waits, behind all input, and
// it is full when any of those merged into it was. So a burst of input costs one redraw.
#pragma once

#include <deque>
#include <memory>

#include "gui/event.h"

class EventQueue {
public:
    void post(std::unique_ptr<ZRGUIEvent> event);

    bool isEmpty() const { return !peek(); }
    ZRGUIEvent* peek() const;          // null when empty
    std::unique_ptr<ZRGUIEvent> pop(); // the same

    void dropEventsFor(const ZRGUIWindow* target);

private:
    std::deque<std::unique_ptr<ZRGUIEvent>> _input;
    std::unique_ptr<ZRGUIEvent> _update;
};
