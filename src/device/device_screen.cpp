/*
 * Brings the canvas to the panel with as small a refresh as the change allows. The front buffer
 * holds what was flushed last: flush compares the canvas with it, brings it up to date and passes
 * the changed bounds to update. That chooses between a full and a partial refresh, and either one
 * copies pixels to the device's buffer before asking the panel to show them. A flush that finds no
 * difference refreshes nothing and schedules no background work.
 */
#include "device/device_screen.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include <dravik.h>

#include "core/log.h"
#include "core/perf_timer.h"
#include "device/activity.h"
#include "device/device_window_manager.h"
#include "device/reader_timers.h"
#include "device/services/sdk_bitmap.h"
#include "device/shell_state.h"
#include "graphics/gray_draw_buf.h"
#include "gui/screen_flags.h"

namespace {

constexpr int kNibbleDepth = 4;
constexpr int kColumnAlignment = 4;     // of what the panel refreshes
constexpr int kRowsOfLargeChange = 300; // from here on the whole screen is refreshed
constexpr int kMaxUncountedRows = 400;  // a dialog's larger change leaves ghosts like a page's

int pixelsPerByte(int depth)
{
    // Depth 2 packs four pixels in a byte. Depths 3, 4 and 8 keep one pixel a byte in the canvas;
    // depth 4 is packed only on its way to the device.
    return depth <= 2 ? 8 / depth : 1;
}

// Of two bytes that differ.
bool changeTouchesGray(uint8_t before, uint8_t after, int depth)
{
    switch (depth) {
    case 2:
        // Each pair of bits is a pixel, with 0 and 3 the two extremes and 1 and 2 gray. From 0x03
        // to 0x00 one pixel goes from 3 to 0, which is no gray; from 0x03 to 0x01 it goes from 3
        // to 1, which is.
        for (int shift = 0; shift < 8; shift += 2) {
            const int from = before >> shift & 3;
            const int to = after >> shift & 3;
            if (from != to && (from == 1 || from == 2 || to == 1 || to == 2))
                return true;
        }
        return false;
    case 3:
        return true;
    case 4: {
        // Gray is 0x10 to 0xEF, so the upper four bits decide: 0 is black and 15 is white.
        const auto isGray = [](uint8_t byte) { return byte >= 0x10 && byte < 0xF0; };
        return isGray(before) || isGray(after);
    }
    case 8: {
        // Here only 0x41 to 0xBF is gray; values nearer the ends count as black or white.
        const auto isGray = [](uint8_t byte) { return byte > 0x40 && byte < 0xC0; };
        return isGray(before) || isGray(after);
    }
    default:
        return false;
    }
}

bool spanTouchesGray(const uint8_t* before, const uint8_t* after, int count, int depth)
{
    for (int i = 0; i < count; ++i) {
        if (before[i] != after[i] && changeTouchesGray(before[i], after[i], depth))
            return true;
    }
    return false;
}

} // namespace

// The front buffer is changed during the search, so a second call with the same canvas finds
// nothing. Both buffers must have the same size and depth, since one set of byte positions serves
// for both.
Rect findChangedRect(const LVDrawBuf& canvas, LVDrawBuf& front, const Rect& rect, bool& grayFlag)
{
    grayFlag = false;
    const Rect area = intersection(rect, canvas.fullRect());
    if (area.isEmpty())
        return {};

    const int depth = canvas.bitsPerPixel();
    const int perByte = pixelsPerByte(depth);
    const int firstByte = area.left / perByte;
    // Rounded up, while the left edge is rounded down: at depth 2, pixels 5 to 10 lie in bytes 1
    // and 2, which cover pixels 4 to 12.
    const int endByte = (area.right + perByte - 1) / perByte;
    Rect changed;
    for (int y = area.top; y < area.bottom; ++y) {
        const uint8_t* drawn = canvas.rowPointer(y);
        uint8_t* shown = front.rowPointer(y);
        if (memcmp(drawn + firstByte, shown + firstByte, size_t(endByte - firstByte)) == 0)
            continue;

        int start = firstByte;
        int end = endByte;
        // Neither loop needs a bound, because memcmp has found a differing byte and both stop
        // there at the latest.
        while (drawn[start] == shown[start])
            ++start;
        while (drawn[end - 1] == shown[end - 1])
            --end;
        // Must come before the copy, which overwrites the old pixels it compares.
        grayFlag = grayFlag || spanTouchesGray(shown + start, drawn + start, end - start, depth);
        memcpy(shown + start, drawn + start, size_t(end - start));

        // The last byte may reach past the edge: in a buffer 10 pixels wide at depth 2, byte 2
        // ends at 12 and is cut to 10.
        const Rect span{start * perByte, y, std::min(end * perByte, canvas.bufferWidth()), y + 1};
        // Rows come from top to bottom, so the first changed one fixes the top and the latest one
        // gives the bottom.
        changed = changed.isEmpty() ? span
                                    : Rect{std::min(changed.left, span.left), changed.top,
                                           std::max(changed.right, span.right), span.bottom};
    }
    return changed;
}

// The base is given no size, or it would make buffers of its own depth first.
ZRQuorvelScreen::ZRQuorvelScreen(int width, int height, int depth) : ZRGUIScreenBase(0, 0), _depth(depth)
{
    _width = width;
    _height = height;
    if (width > 0 && height > 0) {
        _canvas = LVRef<LVDrawBuf>(ZRQuorvelScreen::createCanvas(width, height));
        _front = LVRef<LVDrawBuf>(ZRQuorvelScreen::createCanvas(width, height));
    }
    shellState.screen = this;
}

ZRQuorvelScreen::~ZRQuorvelScreen()
{
    shellState.screen = nullptr;
}

LVDrawBuf* ZRQuorvelScreen::createCanvas(int width, int height)
{
    return new LVGrayDrawBuf(width, height, _depth);
}

bool ZRQuorvelScreen::isTouchSupported() const
{
    return QueryTouchpanel() != 0;
}

void ZRQuorvelScreen::flush(bool full)
{
    const PerfTimer timer("screen.flush");
    // Taken and cleared together, so that the next flush starts with an empty rectangle.
    Rect rect = std::exchange(_updateRect, {});
    if (full) {
        rect = getRect();
        // The front buffer must follow a full flush too, or the next comparison would be with an
        // older picture.
        if (_front)
            _canvas->copyTo(*_front, 0, 0);
    } else if (rect.isEmpty()) {
        ZRLog::writeTrace("ZRGUIScreenBase::flush() - update rectangle is empty");
        return;
    } else if (_front) {
        rect = findChangedRect(*_canvas, *_front, rect, _grayInChange);
        if (rect.isEmpty())
            return;
    }
    update(rect, full);
    scheduleReaderCheckpoint();
    schedulePagePrefetch();
}

void ZRQuorvelScreen::update(const Rect& rect, bool full)
{
    if (rect.isEmpty() && !full)
        return;
    if (isFullUpdateDue(rect, full) || forceFullUpdate)
        updateFully();
    else
        updatePartially(rect);
}

bool ZRQuorvelScreen::isPageOnTop() const
{
    return isDocumentOnTop() && !isAsked(PanelRefresh::AsInDialog);
}

bool ZRQuorvelScreen::isFullUpdateDue(const Rect& rect, bool full)
{
    if (isAsked(PanelRefresh::AsCallerSays))
        return full;
    // checkFullUpdate is reached only for the page or a tall change, so small changes in a dialog
    // don't count. The caller's wish for a full update has no say here.
    return (isPageOnTop() || rect.height() > kMaxUncountedRows) && checkFullUpdate();
}

void ZRQuorvelScreen::updatePartially(const Rect& changed)
{
    constexpr int kMask = kColumnAlignment - 1;
    // The edges go outwards to multiples of 4: 5 to 10 becomes 4 to 12. The intersection then
    // takes back what lies beyond the screen.
    const Rect rect =
        intersection({changed.left & ~kMask, changed.top, (changed.right + kMask) & ~kMask, changed.bottom}, getRect());
    copyToPanel(rect.left, rect.top, rect.width(), rect.height());

    // Only the changed rectangle was copied, but the whole panel is refreshed.
    if (isPageOnTop() || rect.height() >= kRowsOfLargeChange) {
        if (menuFullUpdatePending)
            PartialUpdateBW(0, 0, ScreenWidth(), ScreenHeight());
        else
            SoftUpdate();
        return;
    }
    // While a full update is pending for a menu, even a gray change gets the black-and-white
    // refresh.
    const bool gray = _grayInChange && !menuFullUpdatePending;
    ZRLog::writeTrace("%s(%d, %d, %d, %d)", gray ? "PartialUpdate" : "PartialUpdateBW", rect.left, rect.top, rect.right,
                      rect.bottom);
    (gray ? PartialUpdate : PartialUpdateBW)(rect.left, rect.top, rect.width(), rect.height());
}

void ZRQuorvelScreen::updateFully()
{
    copyAllToPanel();
    FullUpdate();
    resetFullUpdateCounter();
}

void ZRQuorvelScreen::copyToPanel(int x, int y, int width, int height)
{
    // The front buffer, so that drawing not yet flushed stays off the panel; without one the
    // canvas has to serve.
    const LVDrawBuf* source = _front ? _front.get() : _canvas.get();
    Rect rect = source ? intersection({x, y, x + width, y + height}, source->fullRect()) : Rect();
    if (rect.isEmpty())
        return;

    const int perByte = pixelsPerByte(_depth);
    // A row can start only at a whole byte: at depth 2 a left edge of 6 moves to 4, and the width
    // grows by 2.
    rect.left -= rect.left % perByte;
    const uint8_t* pixels = source->rowPointer(rect.top) + rect.left / perByte;
    int rowBytes = source->rowBytes();
    if (_depth == kNibbleDepth) {
        // Two pixels share a byte and an odd one takes a byte of its own, so 5 pixels need 3. The
        // buffer only grows, which spares an allocation on later calls.
        rowBytes = (rect.width() + 1) / 2;
        _packBuffer.resize(std::max(_packBuffer.size(), size_t(rowBytes) * size_t(rect.height())));
        for (int row = 0; row < rect.height(); ++row)
            packNibbles(source->rowPointer(rect.top + row) + rect.left, rect.width(),
                        &_packBuffer[size_t(row * rowBytes)]);
        pixels = _packBuffer.data();
    }
    Stretch(pixels, _depth, rect.width(), rect.height(), rowBytes, rect.left, rect.top, rect.width(), rect.height(), 0);
}

void updateUncounted(bool full)
{
    // The scope has to outlive the update, which asks for it while flushing. Both the screen and
    // the window manager must exist.
    const PanelRefreshScope uncounted(*shellState.screen, PanelRefresh::AsCallerSays);
    shellState.windowManager->update(full);
}
