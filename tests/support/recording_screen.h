// A screen without a panel: it keeps a list of the updates that a panel would have been asked for.
#pragma once

#include <ostream>
#include <utility>
#include <vector>

#include "graphics/gray_draw_buf.h"
#include "gui/screen.h"

struct ScreenUpdate {
    Rect rect;
    bool full = false;

    bool operator==(const ScreenUpdate&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const ScreenUpdate& update)
    {
        return out << (update.full ? "full " : "partial ") << update.rect.left << ',' << update.rect.top << " to "
                   << update.rect.right << ',' << update.rect.bottom;
    }
};

using ScreenUpdates = std::vector<ScreenUpdate>;

class RecordingScreen : public ZRGUIScreenBase {
public:
    // The base starts at 0 x 0 and the size is set in the body. createCanvas() needs _depth, which
    // is already initialised there; a call from the base constructor would not reach this
    // override.
    explicit RecordingScreen(int width = 600, int height = 800, int depth = 4) : ZRGUIScreenBase(0, 0), _depth(depth)
    {
        setSize(width, height);
        _front = LVRef<LVDrawBuf>(createCanvas(width, height));
    }

    // Stored as asked for, in order: overlapping or repeated updates are not merged.
    void update(const Rect& rect, bool full) override { updates.push_back({rect, full}); }
    bool isTouchSupported() const override { return touch; }

    // Leaves the list empty, so the next call gives what was asked for since this one.
    ScreenUpdates takeUpdates() { return std::exchange(updates, {}); }
    const LVDrawBuf& shown() const { return *_front; } // as of the last flush

    ScreenUpdates updates;
    bool touch = true;

protected:
    // Made with new; the constructor puts its buffer into an LVRef.
    LVDrawBuf* createCanvas(int width, int height) override { return new LVGrayDrawBuf(width, height, _depth); }

private:
    int _depth;
};
