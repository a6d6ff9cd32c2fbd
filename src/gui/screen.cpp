/*
 * Gathers what has been drawn and sends the panel as little of it as possible. invalidateRect
 * grows a single pending rectangle; flush takes it, narrows it to the rows that differ from the
 * front buffer and hands the rest to the subclass's update. A full flush skips the comparison and
 * sends everything. The counter for full updates runs apart from this: flush does not consult it,
 * so the caller has to ask checkFullUpdate.
 */
#include "gui/screen.h"

#include <cstring>

#include "core/log.h"
#include "graphics/gray_draw_buf.h"

namespace {

constexpr int kDefaultDepth = 2;

} // namespace

ZRGUIScreenBase::ZRGUIScreenBase(int width, int height) : _width(width), _height(height)
{
    if (width == 0 || height == 0)
        return;
    // Virtual calls in a constructor do not reach a subclass, and the qualified name makes that
    // plain. An overridden createCanvas takes effect only from setSize on.
    _canvas = LVRef<LVDrawBuf>(ZRGUIScreenBase::createCanvas(width, height));
    _front = LVRef<LVDrawBuf>(ZRGUIScreenBase::createCanvas(width, height));
}

LVDrawBuf* ZRGUIScreenBase::createCanvas(int width, int height)
{
    return new LVGrayDrawBuf(width, height, kDefaultDepth);
}

bool ZRGUIScreenBase::setSize(int width, int height)
{
    if (width == _width && height == _height)
        return false;
    _width = width;
    _height = height;
    // A wait icon may be shown before any window has been drawn, and black is what a new buffer holds.
    const auto makeWhiteCanvas = [&] {
        LVRef<LVDrawBuf> buffer(createCanvas(width, height));
        buffer->clearTo(kWhiteColor);
        return buffer;
    };
    _canvas = makeWhiteCanvas();
    // The front buffer is optional: a screen that has none, such as one constructed with a size of
    // 0, does not get one here either, and flush then sends pending rectangles uncompared.
    if (_front)
        _front = makeWhiteCanvas();
    return true;
}

void ZRGUIScreenBase::drawImage(const LVDrawBuf* image, int x, int y)
{
    // Only the canvas changes; the caller has to invalidate the area for a partial flush to show
    // it.
    if (image && _canvas)
        image->copyTo(*_canvas, x, y);
}

void ZRGUIScreenBase::invalidateRect(const Rect& rect)
{
    if (rect.isEmpty())
        return;
    // An empty rectangle is replaced, not merged, because its zeros would pull the union to the
    // corner of the screen.
    if (_updateRect.isEmpty()) {
        _updateRect = rect;
        return;
    }
    // One rectangle covers all: {10, 10, 20, 20} and {50, 40, 60, 50} become {10, 10, 60, 50},
    // with the space between.
    _updateRect = {std::min(_updateRect.left, rect.left), std::min(_updateRect.top, rect.top),
                   std::max(_updateRect.right, rect.right), std::max(_updateRect.bottom, rect.bottom)};
}

void ZRGUIScreenBase::flush(bool full)
{
    // Taken and emptied before anything is sent, so an area invalidated during the update waits
    // for the next flush.
    const Rect pending = std::exchange(_updateRect, {});
    if (full) {
        flushAll();
    } else if (!pending.isEmpty()) {
        const Rect changed = _front ? copyChangedRows(pending) : pending;
        if (!changed.isEmpty())
            update(changed, false);
    } else if (isTurboUpdateEnabled()) {
        // The rectangle is empty here; in turbo mode the subclass is called all the same.
        update(pending, false);
    } else {
        ZRLog::writeTrace("ZRGUIScreenBase::flush() - update rectangle is empty");
    }
}

void ZRGUIScreenBase::flushAll()
{
    // The front buffer must follow a full update too, or the next partial flush would compare with
    // old rows.
    if (_front)
        _canvas->copyTo(*_front, 0, 0);
    update(getRect(), true);
}

// Brings those rows of the front buffer up to date, and gives the rectangle from the first changed row to the last.
Rect ZRGUIScreenBase::copyChangedRows(const Rect& rect)
{
    const auto rowBytes = size_t(_canvas->rowBytes());
    Rect changed;
    for (int y = std::max(rect.top, 0); y < std::min(rect.bottom, _height); ++y) {
        const uint8_t* drawn = _canvas->rowPointer(y);
        uint8_t* shown = _front->rowPointer(y);
        if (std::memcmp(drawn, shown, rowBytes) == 0)
            continue;
        std::memcpy(shown, drawn, rowBytes);
        // The first differing row fixes the top, and each later one moves the bottom: changes in
        // rows 12 and 30 give 12 to 31, with the equal rows between them.
        changed = {rect.left, changed.isEmpty() ? y : changed.top, rect.right, y + 1};
    }
    return changed;
}

void ZRGUIScreenBase::setFullUpdateInterval(int interval)
{
    _fullUpdateInterval = interval;
    if (interval > 0)
        resetFullUpdateCounter();
}

bool ZRGUIScreenBase::checkFullUpdate()
{
    if (_fullUpdateInterval < 1)
        return false;
    // With an interval of 3 the counter goes to 2, 1 and 0, so every third call gives true; with 1
    // every call does.
    if (--_fullUpdateCounter > 0)
        return false;
    resetFullUpdateCounter();
    return true;
}
