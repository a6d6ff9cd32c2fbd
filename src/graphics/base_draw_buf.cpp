/*
 * Keeps the state and pixel memory that draw buffers of different depths share, and does the work
 * that needs no knowledge of the pixel format. takePixels or borrowPixels sets memory, size and
 * row length together; clipping, sampling and copying then read these same fields. Drawing first
 * cuts its area to what may be drawn and ends early when nothing is left or there is no memory.
 * Actual pixels are reached through fillRectangle, pixelAt and readRowColors of the concrete
 * buffer.
 */
#include "graphics/base_draw_buf.h"

#include <utility>
#include <vector>

#include "graphics/color_rows.h"
#include "graphics/image_drawing.h"
#include "graphics/pixel_math.h"

void LVBaseDrawBuf::setClipRectangle(const Rect& clip)
{
    _clip = intersection(clip, fullRect());
}

// -- clipping ---------------------------------------------------------------------------------------------------------

bool LVBaseDrawBuf::clipRectangle(Rect& rect) const
{
    rect = intersection(rect, drawableRect());
    // The rectangle is changed even when the result is false, so callers pass a copy.
    return _pixels && !rect.isEmpty();
}

bool LVBaseDrawBuf::clipGlyph(int x, int y, const GlyphPixels& glyph, VisibleGlyph& visible) const
{
    const Rect clip = drawableRect();
    // A line of text that starts inside the clip is drawn whole: its last descenders must not be cut.
    const int bottom = _skipClippedGlyphs ? _height : clip.bottom;
    // Tested before the subtractions below: after this, clip.left - x is less than glyph.width and
    // clip.top - y less than glyph.height.
    const bool isOutside =
        x >= clip.right || x <= clip.left - glyph.width || y >= bottom || y <= clip.top - glyph.height;
    if (!_pixels || clip.isEmpty() || isOutside)
        return false;

    const int hiddenColumns = std::max(clip.left - x, 0);
    const int hiddenRows = std::max(clip.top - y, 0);
    // A glyph cut at the top is drawn only if more than half of its rows remain. Of 20 rows, 10
    // hidden leave 10 and it is dropped; 9 hidden leave 11 and those are drawn.
    if (_skipClippedGlyphs && hiddenRows > 0 && glyph.height - hiddenRows <= glyph.height / 2)
        return false;

    const bool hasRowPerChannel = glyph.kind == GlyphBitmapKind::RgbRows || glyph.kind == GlyphBitmapKind::BgrRows;
    visible.rowStep = hasRowPerChannel ? glyph.pitch * 3 : glyph.pitch;
    visible.rows = glyph.bytes + ptrdiff_t(hiddenRows) * visible.rowStep;
    // Stays in pixels and is not added to rows, because the bytes per pixel depend on the kind of
    // glyph.
    visible.column = hiddenColumns;
    visible.x = x + hiddenColumns;
    visible.y = y + hiddenRows;
    visible.width = std::min(glyph.width - hiddenColumns, clip.right - visible.x);
    visible.height = std::min(glyph.height - hiddenRows, bottom - visible.y);
    return visible.width > 0 && visible.height > 0;
}

// -- dashes -----------------------------------------------------------------------------------------------------------

void LVBaseDrawBuf::drawDashedLine(const Rect& rect, Color32 color, int dash, int gap, DashDirection direction)
{
    const int period = dash + gap;
    Rect visible = rect;
    // The period is a divisor below, and a negative gap could make it 0.
    if (dash < 1 || period < 1 || !clipRectangle(visible))
        return;
    const Color32 opaqueColor = color & kRgbBits;
    if (direction == DashDirection::Horizontal) {
        // Starting at a multiple of the period ties the dashes to the buffer, so clipping does not
        // shift them. With dash 3, gap 2 and left 12, x starts at 10 and the dash from 10 to 13
        // shows only column 12.
        for (int x = visible.left - visible.left % period; x < visible.right; x += period)
            fillRectangle({std::max(x, visible.left), visible.top, std::min(x + dash, visible.right), visible.bottom},
                          opaqueColor);
    } else {
        for (int y = visible.top - visible.top % period; y < visible.bottom; y += period)
            fillRectangle({visible.left, std::max(y, visible.top), visible.right, std::min(y + dash, visible.bottom)},
                          opaqueColor);
    }
}

// -- images -----------------------------------------------------------------------------------------------------------

void LVBaseDrawBuf::drawScaledImage(const ImageSourceRef& image, int x, int y, int width, int height, bool dither)
{
    if (!image || width < 1 || height < 1)
        return;
    LVImageScaledDrawCallback drawing(*this, image, x, y, width, height, {dither, _invertImages, _smoothImages});
    image->decodeTo(&drawing);
    ++_drawnImageCount;
    // Counts the requested size, including what the clip hides.
    _drawnPixelCount += uint32_t(width) * uint32_t(height);
}

// -- copies -----------------------------------------------------------------------------------------------------------

void LVBaseDrawBuf::copyAsColors(LVDrawBuf& target, int x, int y, bool leaveOutBlack) const
{
    const Rect visible = intersection(target.drawableRect(), {x, y, x + _width, y + _height});
    if (!_pixels || visible.isEmpty())
        return;

    constexpr Color32 kInvisible = 0xFF000000;
    std::vector<Color32> colors(size_t(_width), 0);
    // With x = -10 and visible.left = 0 the span starts at column 10. The vector still holds a
    // full row, because readRowColors writes _width colours.
    const std::span<Color32> visibleColors(&colors[size_t(visible.left - x)], size_t(visible.width()));
    for (int row = visible.top; row < visible.bottom; ++row) {
        readRowColors(row - y, colors.data());
        for (Color32& color : visibleColors)
            color = color || !leaveOutBlack ? color & kRgbBits : kInvisible;
        drawColorRow(target.rowPointer(row), target.bitsPerPixel(), visible.left, visibleColors, {});
    }
}

// -- sampling ---------------------------------------------------------------------------------------------------------

Color32 LVBaseDrawBuf::averageColorIn(const Rect& rect16) const
{
    const int left = std::max(rect16.left, 0);
    const int top = std::max(rect16.top, 0);
    const int right = int(std::min<int64_t>(rect16.right, int64_t(_width) * 16));
    const int bottom = int(std::min<int64_t>(rect16.bottom, int64_t(_height) * 16));
    if (!_pixels || right <= left || bottom <= top)
        return 0;

    uint64_t red = 0;
    uint64_t green = 0;
    uint64_t blue = 0;
    // Coordinates are sixteenths of a pixel with exclusive ends. From left 8 to right 40, the
    // columns 0, 1 and 2 are covered by 8, 16 and 8 sixteenths, which add up to the width of 32.
    for (int y = top / 16; y <= (bottom - 1) / 16; ++y) {
        const int coveredHeight = std::min(bottom - y * 16, 16) - std::max(top - y * 16, 0);
        for (int x = left / 16; x <= (right - 1) / 16; ++x) {
            const int coveredWidth = std::min(right - x * 16, 16) - std::max(left - x * 16, 0);
            const uint32_t weight = uint32_t(coveredWidth * coveredHeight);
            const Color32 color = pixelAt(x, y);
            red += ((color >> 16) & 0xFF) * weight;
            green += ((color >> 8) & 0xFF) * weight;
            blue += (color & 0xFF) * weight;
        }
    }
    // The weights add up to this area, so each quotient stays within 255. The early return above
    // keeps it from being 0.
    const uint64_t area = uint64_t(right - left) * uint64_t(bottom - top);
    return Color32(red / area << 16 | green / area << 8 | blue / area);
}

Color32 LVBaseDrawBuf::interpolatedColorAt(int x16, int y16) const
{
    const int left = x16 >> 4;
    const int top = y16 >> 4;
    // The last column and row are their own neighbours; reading past them would mix in a colour
    // from outside the picture.
    const int right = left + 1 < _width ? left + 1 : left;
    const int bottom = top + 1 < _height ? top + 1 : top;
    return interpolateColors(pixelAt(left, top), pixelAt(right, top), pixelAt(left, bottom), pixelAt(right, bottom),
                             x16 & 15, y16 & 15);
}

// -- pixel memory -----------------------------------------------------------------------------------------------------

void LVBaseDrawBuf::takePixels(PixelArray<uint8_t> pixels, int width, int height, int rowBytes)
{
    // Null is a refusal only if both sides are positive; an empty size is kept as given.
    const bool isRefused = !pixels && width > 0 && height > 0;
    _ownPixels = std::move(pixels);
    _pixels = _ownPixels.get();
    // Holds after a refusal too, so that a later resize may try again.
    _ownsPixels = true;
    _width = isRefused ? 0 : width;
    _height = isRefused ? 0 : height;
    _rowBytes = isRefused ? 0 : rowBytes;
}

void LVBaseDrawBuf::borrowPixels(uint8_t* pixels, int width, int height, int rowBytes)
{
    _ownPixels.reset();
    _pixels = pixels;
    _ownsPixels = false;
    _width = width;
    _height = height;
    _rowBytes = rowBytes;
}
