/*
 * Copies a gray buffer into another buffer, or draws a rescaled one into this. Both copies go
 * through copyPixels, which hands targets of 16 bits and more to copyAsColors and otherwise needs
 * equal depths. Rows of packed pixels are shifted into place a byte at a time. Rescaling goes
 * through colours instead, so the source may have another depth.
 */
#include <cstring>
#include <vector>

#include "core/log.h"
#include "graphics/color_rows.h"
#include "graphics/gray_draw_buf.h"
#include "graphics/packed_pixels.h"
#include "graphics/pixel_math.h"
#include "graphics/rescaled_source.h"

namespace {

// A row of the source as far as the target shows it: `count` pixels from `sourceX` on go to `x`.
struct RowPart {
    int sourceX;
    int x;
    int count;
};

// The bits of all pixels that are not black.
uint8_t visibleBits(uint8_t pixels, int bitsPerPixel)
{
    switch (bitsPerPixel) {
    case 1:
        return pixels;
    case 2:
        // A pixel's two bits are joined into its lower one, and times 3 spreads that over both:
        // levels 0, 1, 2, 3 give the mask 0x3F.
        return uint8_t(((pixels | pixels >> 1) & 0x55) * 3);
    default:
        return pixels & depthMask(bitsPerPixel) ? 0xFF : 0;
    }
}

void copySameDepth(const uint8_t* source, int sourceRowBytes, uint8_t* target, const RowPart& part, int bitsPerPixel,
                   bool leaveOutBlack)
{
    const int bits = storedBits(bitsPerPixel);
    if (bits == 8 && !leaveOutBlack) {
        std::memcpy(target + part.x, source + part.sourceX, size_t(part.count));
        return;
    }
    const PixelSpan span(part.x, part.x + part.count, bits);
    // At depth 2, source pixel 4 going to x 1 gives 6: target bits 2 and 3 come from source bits 8
    // and 9. The offset is below 0 when the pixels move right; bits read from before the part fall
    // outside the span's mask.
    const int offset = (part.sourceX - part.x) * bits; // from a bit of the target to its source
    for (int i = span.firstByte; i <= span.lastByte; ++i) {
        const uint8_t pixels = eightBitsFrom(source, sourceRowBytes, i * 8 + offset);
        const uint8_t visible = leaveOutBlack ? visibleBits(pixels, bitsPerPixel) : 0xFF;
        replaceBits(target[i], pixels, visible & span.maskOf(i));
    }
}

} // namespace

void LVGrayDrawBuf::copyTo(LVDrawBuf& target, int x, int y) const
{
    copyPixels(target, x, y, false);
}

void LVGrayDrawBuf::copyOnTop(LVDrawBuf& target, int x, int y) const
{
    copyPixels(target, x, y, true);
}

void LVGrayDrawBuf::copyPixels(LVDrawBuf& target, int x, int y, bool leaveOutBlack) const
{
    const int targetDepth = target.bitsPerPixel();
    if (targetDepth >= 16)
        return copyAsColors(target, x, y, leaveOutBlack);
    const Rect visible = intersection(target.drawableRect(), {x, y, x + _width, y + _height});
    if (!_pixels || visible.isEmpty() || targetDepth != _bitsPerPixel)
        return;

    // Equal size and depth mean equal row lengths, so all rows can go in one piece.
    if (!leaveOutBlack && visible == fullRect() && visible == target.fullRect()) {
        std::memcpy(target.rowPointer(0), _pixels, pixelBytes());
    } else {
        // With x at -3 and the target starting at 0, the part begins at source pixel 3.
        const RowPart part = {visible.left - x, visible.left, visible.width()};
        for (int row = visible.top; row < visible.bottom; ++row)
            copySameDepth(rowPointer(row - y), _rowBytes, target.rowPointer(row), part, _bitsPerPixel, leaveOutBlack);
    }
    checkGuard();
}

void LVGrayDrawBuf::copyRescaled(const LVDrawBuf& source, int x, int y, int width, int height)
{
    checkGuard();
    const Rect place = {x, y, x + width, y + height};
    const Rect visible = intersection(drawableRect(), place);
    if (!_pixels || visible.isEmpty() || source.fullRect().isEmpty())
        return;

    // Gets the whole place as well as its visible part, so clipping doesn't change the scale.
    RescaledSource rescaled(source, place, visible);
    std::vector<Color32> colors(size_t(visible.width()));
    const bool dither = _bitsPerPixel < 8;
    for (int row = visible.top; row < visible.bottom; ++row) {
        rescaled.readRow(row, colors.data());
        // The position passed along counts from the corner of the picture, not of the buffer.
        drawColorRow(rowPointer(row), _bitsPerPixel, visible.left, colors,
                     {dither, false, {visible.left - x, row - y}});
        // Checked after each row, so that the log can name the row before checkGuard ends the
        // process.
        if (!isGuardIntact()) {
            ZRLog::writeError(rescaled.isAveraged() ? "area avg, corrupted buffer, yy=%d of %d"
                                                    : "lin interpolation, corrupted buffer, yy=%d of %d",
                              row - y, height);
            return checkGuard();
        }
    }
}
