#include <cstring>
#include <vector>

#include "core/log.h"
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
    const int offset = (part.sourceX - part.x) * bits; // from a bit of the target to its source
    for (int i = span.firstByte; i <= span.lastByte; ++i) {
        const uint8_t pixels = eightBitsFrom(source, sourceRowBytes, i * 8 + offset);
        const uint8_t visible = leaveOutBlack ? visibleBits(pixels, bitsPerPixel) : 0xFF;
        replaceBits(target[i], pixels, visible & span.maskOf(i));
    }
}

template <class Pixel, class Convert>
void copyColors(const Color32* colors, uint8_t* target, const RowPart& part, bool leaveOutBlack, Convert convert)
{
    Pixel* pixels = reinterpret_cast<Pixel*>(target) + part.x;
    colors += part.sourceX;
    for (int i = 0; i < part.count; ++i) {
        if (colors[i] || !leaveOutBlack)
            pixels[i] = convert(colors[i]);
    }
}

// Puts a colour over pixel x of the row, dithered by its position in the picture.
void drawColor(uint8_t* row, int x, Color32 color, Point position, int bitsPerPixel)
{
    const uint32_t transparency = transparencyOf(color);
    if (bitsPerPixel <= 2) {
        if (transparency >= 0x80)
            return;
        if (bitsPerPixel == 1)
            writePixel<1>(row, x, ditherTo1Bit(color, position.x, position.y));
        else
            writePixel<2>(row, x, ditherTo2Bits(color, position.x, position.y));
        return;
    }

    if (transparency >= 0xF0)
        return;
    const uint32_t gray =
        bitsPerPixel == 8 ? colorToGray8(color) : ditherToDepth(color, position.x, position.y, bitsPerPixel);
    if (transparency < 0x10)
        row[x] = uint8_t(gray);
    else
        row[x] = uint8_t((gray * (255 - transparency) + row[x] * transparency) >> 8) & depthMask(bitsPerPixel);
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
    const bool isSameDepth = targetDepth == _bitsPerPixel;
    const Rect visible = intersection(target.drawableRect(), {x, y, x + _width, y + _height});
    if (!_pixels || visible.isEmpty() || (!isSameDepth && targetDepth != 16 && targetDepth != 32))
        return;

    const bool coversAll = visible == fullRect() && visible == target.fullRect();
    if (isSameDepth && coversAll && !leaveOutBlack) {
        std::memcpy(target.rowPointer(0), _pixels, pixelBytes());
        return checkGuard();
    }

    const RowPart part = {visible.left - x, visible.left, visible.width()};
    std::vector<Color32> colors(isSameDepth ? 0 : size_t(_width));
    for (int row = visible.top; row < visible.bottom; ++row) {
        uint8_t* pixels = target.rowPointer(row);
        if (isSameDepth) {
            copySameDepth(rowPointer(row - y), _rowBytes, pixels, part, _bitsPerPixel, leaveOutBlack);
            continue;
        }
        readRowColors(row - y, colors.data());
        if (targetDepth == 32)
            copyColors<Color32>(colors.data(), pixels, part, leaveOutBlack, [](Color32 color) { return color; });
        else
            copyColors<uint16_t>(colors.data(), pixels, part, leaveOutBlack, colorToRgb565);
    }
    checkGuard();
}

void LVGrayDrawBuf::copyRescaled(const LVDrawBuf& source, int x, int y, int width, int height)
{
    checkGuard();
    const Rect visible = intersection(drawableRect(), {x, y, x + width, y + height});
    if (!_pixels || visible.isEmpty() || source.fullRect().isEmpty())
        return;

    RescaledSource rescaled(source, width, height);
    std::vector<Color32> colors(size_t(visible.width()));
    for (int row = visible.top; row < visible.bottom; ++row) {
        rescaled.readRow(row - y, visible.left - x, visible.right - x, colors.data());
        for (int i = 0; i < visible.width(); ++i)
            drawColor(rowPointer(row), visible.left + i, colors[size_t(i)], {visible.left + i - x, row - y},
                      _bitsPerPixel);
        if (!isGuardIntact()) {
            ZRLog::writeError(rescaled.isAveraged() ? "area avg, corrupted buffer, yy=%d of %d"
                                                    : "lin interpolation, corrupted buffer, yy=%d of %d",
                              row - y, height);
            return checkGuard();
        }
    }
}
