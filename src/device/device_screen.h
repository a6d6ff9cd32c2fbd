// ZRQuorvelScreen: the e-ink panel. A flush finds what has changed in the canvas, hands that to the device and asks for
// the cheapest refresh that will look right: a black-and-white or gray rectangle for a small change in a dialog, the
// whole screen for a page, and every so often a full update, which flashes and clears the ghosts.
#pragma once

#include <array>
#include <vector>

#include "gui/screen.h"

// In place of the usual choice, while a PanelRefreshScope lives:
enum class PanelRefresh {
    AsCallerSays, // no update is counted, and one is full exactly when its caller says so
    AsInDialog,   // a small change refreshes its rectangle alone, though the page is on top
};

class ZRQuorvelScreen : public ZRGUIScreenBase {
public:
    ZRQuorvelScreen(int width, int height, int depth); // 2, 3, 4 or 8 bits a pixel
    ~ZRQuorvelScreen() override;

    bool isTouchSupported() const override;
    void flush(bool full) override;
    void update(const Rect& rect, bool full) override;

    // Puts a rectangle of what was flushed last into the device's screen buffer; the panel doesn't change.
    void copyToPanel(int x, int y, int width, int height);
    void copyAllToPanel() { copyToPanel(0, 0, _width, _height); }

protected:
    LVDrawBuf* createCanvas(int width, int height) override;

private:
    friend class PanelRefreshScope;
    bool isAsked(PanelRefresh kind) const { return _scopeCounts[size_t(kind)] > 0; }
    bool isPageOnTop() const;
    bool isFullUpdateDue(const Rect& rect, bool full);
    void updatePartially(const Rect& changed);
    void updateFully();

    const int _depth;
    bool _grayInChange = false;
    std::array<int, 2> _scopeCounts{}; // of each PanelRefresh
    std::vector<uint8_t> _packBuffer;  // at depth 4, where the device wants two pixels in a byte
};

// The panel refreshes in that way until the end of the scope. Scopes may overlap in any order.
class PanelRefreshScope {
public:
    PanelRefreshScope(ZRQuorvelScreen& screen, PanelRefresh kind) : _count(screen._scopeCounts[size_t(kind)])
    {
        ++_count;
    }
    ~PanelRefreshScope() { --_count; }
    PanelRefreshScope(const PanelRefreshScope&) = delete;
    PanelRefreshScope& operator=(const PanelRefreshScope&) = delete;

private:
    int& _count;
};

// Redraws the windows without counting towards the next full update.
void updateUncounted(bool full);

// Copies into `front` what differs from `canvas` within the rectangle, and gives the bounds of that, to whole bytes.
// `grayFlag` tells whether a changed pixel is or was neither black nor white.
Rect findChangedRect(const LVDrawBuf& canvas, LVDrawBuf& front, const Rect& rect, bool& grayFlag);
