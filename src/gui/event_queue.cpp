/*
 * Keeps input and the one waiting update apart, so that an update is handed out only when no input
 * is left.
 */
#include "gui/event_queue.h"

void EventQueue::post(std::unique_ptr<ZRGUIEvent> event)
{
    if (event->type() != ZRGUIEvent::Type::Update) {
        _input.push_back(std::move(event));
        return;
    }
    // A waiting full update swallows later ones. A waiting partial one is replaced, so partial
    // followed by full leaves full.
    const bool fullUpdateWaits = _update && _update->param1() != 0;
    if (!fullUpdateWaits)
        _update = std::move(event);
}

ZRGUIEvent* EventQueue::peek() const
{
    return _input.empty() ? _update.get() : _input.front().get();
}

std::unique_ptr<ZRGUIEvent> EventQueue::pop()
{
    if (_input.empty())
        return std::move(_update);
    std::unique_ptr<ZRGUIEvent> event = std::move(_input.front());
    _input.pop_front();
    return event;
}

void EventQueue::dropEventsFor(const ZRGUIWindow* target)
{
    std::erase_if(_input, [target](const auto& event) { return event->target() == target; });
}
