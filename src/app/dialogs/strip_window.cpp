/*
 * Has the page window draw the whole page, then squeezes its rows into the room above the strip,
 * where a subclass draws afterwards. The top of the strip, set by placeStrip, is also the height
 * the page is squeezed to.
 */
#include "app/dialogs/strip_window.h"

#include <cstring>

#include "app/view_dialog.h"
#include "view/doc_view.h"

namespace {

// The mean, rounded down, of each of the four 2-bit pixels in every byte.
void blendTwoBitRows(uint8_t* row, const uint8_t* other, int byteCount)
{
    constexpr uint8_t kHighBits = 0xAA;
    // The mean is the common bits plus half of the differing ones. The mask keeps the shift from
    // moving a bit into the neighbouring pixel. Pixels 3 and 1 give 1 + (2 >> 1) = 2.
    for (int i = 0; i < byteCount; ++i)
        row[i] = uint8_t((row[i] & other[i]) + (((row[i] ^ other[i]) & kHighBits) >> 1));
}

} // namespace

// In place: every row is taken from below itself.
void squeezeRows(LVDrawBuf& buffer, int height)
{
    const int fullHeight = buffer.bufferHeight();
    int lastSource = 0;
    for (int row = 0; row < height; ++row) {
        const int source = std::min(fullHeight * row / height + 1, fullHeight - 1);
        // Squeezing 800 rows into 600 takes rows 1, 2, 3, 5 and so on. The skipped row 4 is
        // blended into the row just written, so its pixels still count.
        if (buffer.bitsPerPixel() == 2 && source == lastSource + 2)
            blendTwoBitRows(buffer.rowPointer(row - 1), buffer.rowPointer(source - 1), buffer.rowBytes());
        memmove(buffer.rowPointer(row), buffer.rowPointer(source), size_t(buffer.rowBytes()));
        lastSource = source;
    }
}

void BackgroundFitWindow::draw()
{
    // The page must be drawn anew before each squeeze, or rows already squeezed would be squeezed
    // again.
    _pageWindow.setDirty();
    _pageWindow.refresh();
    squeezeRows(canvas(), _rect.top);
    _wm->currentScreen()->invalidateRect(screenRect());
}

void BackgroundFitWindow::closing()
{
    view().unmarkAll();
}

void BackgroundFitWindow::placeStrip(int height)
{
    Rect strip = screenRect();
    strip.top = strip.bottom - std::clamp(height, 0, strip.height());
    setRect(strip);
}

LVDocView& BackgroundFitWindow::view() const
{
    return *_pageWindow.getDocView();
}
