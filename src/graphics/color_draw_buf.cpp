/*
 * Draws into memory of 16-bit 565 or 32-bit pixels, with the depth fixed at construction. An
 * operation first cuts its area to the visible part, then drawRows hands typed row pointers to a
 * generic lambda, so that one body serves both depths. The overloads and templates at the top hold
 * what differs between the two pixel types. Copies between equal depths move pixels directly,
 * while others go through full colours in copyAsColors. Rows have no padding, which the turns rely
 * on.
 */
#include "graphics/color_draw_buf.h"

#include <type_traits>
#include <utility>
#include <vector>

#include "graphics/pixel_math.h"
#include "graphics/rescaled_source.h"

namespace {

// -- the two kinds of pixels ------------------------------------------------------------------------------------------

template <class Pixel>
constexpr Pixel toPixel(Color32 color)
{
    // The size alone selects the format. A 32-bit pixel takes the colour unchanged, top byte
    // included.
    if constexpr (sizeof(Pixel) == 2)
        return colorToRgb565(color);
    else
        return color;
}

constexpr uint16_t blendPixel(uint16_t pixel, uint16_t color, uint32_t transparency)
{
    return blendRgb565(pixel, color, transparency);
}

constexpr Color32 blendPixel(Color32 pixel, Color32 color, uint32_t transparency)
{
    return blendColor32(pixel, color, transparency);
}

// White stays white: the bits that 565 has lost repeat the highest ones of their channel.
constexpr Color32 rgb565ToFullColor(uint16_t pixel)
{
    const Color32 color = rgb565ToColor(pixel);
    // Red and blue get their top three bits again, green its top two: 0xF8FCF8 becomes 0xFFFFFF.
    // Black stays 0, which copyAsColors needs to recognise it.
    return color | ((color >> 5) & 0x070007) | ((color >> 6) & 0x000300);
}

// -- glyphs -----------------------------------------------------------------------------------------------------------

struct Coverage {
    uint32_t red;
    uint32_t green;
    uint32_t blue;
};

template <uint32_t Full>
constexpr uint32_t cover(uint32_t old, uint32_t channel, uint32_t coverage)
{
    // A weighted mean rounded to the nearest value. With Full 31, old 10, channel 31 and coverage
    // 16 it is (496 + 150 + 15) / 31 = 21. Coverage must not exceed Full, or the unsigned
    // subtraction wraps.
    return (channel * coverage + old * (Full - coverage) + Full / 2) / Full;
}

constexpr uint16_t coverPixel(uint16_t pixel, Color32 color, const Coverage& coverage)
{
    // Mixes in the pixel's own precision, with the coverage reduced to match: 255 becomes 31 for
    // red and blue and 63 for green. Full coverage thus gives exactly the text colour, and a
    // coverage below 4 changes nothing.
    const uint32_t red = cover<31>(pixel >> 11, (color >> 19) & 31, coverage.red >> 3);
    const uint32_t green = cover<63>((pixel >> 5) & 63, (color >> 10) & 63, coverage.green >> 2);
    const uint32_t blue = cover<31>(pixel & 31, (color >> 3) & 31, coverage.blue >> 3);
    return uint16_t(red << 11 | green << 5 | blue);
}

constexpr Color32 coverPixel(Color32 pixel, Color32 color, const Coverage& coverage)
{
    // The top byte of the result is 0, whatever the old pixel had there.
    return cover<255>((pixel >> 16) & 0xFF, (color >> 16) & 0xFF, coverage.red) << 16 |
           cover<255>((pixel >> 8) & 0xFF, (color >> 8) & 0xFF, coverage.green) << 8 |
           cover<255>(pixel & 0xFF, color & 0xFF, coverage.blue);
}

// Where the bytes that cover the channels of a pixel lie, from the first byte of the pixel.
struct CoverageLayout {
    int pixelBytes; // 0: the bitmap has none such
    int red;
    int green;
    int blue;
};

CoverageLayout coverageLayout(const GlyphPixels& glyph)
{
    switch (glyph.kind) {
    case GlyphBitmapKind::Gray:
        return {1, 0, 0, 0};
    case GlyphBitmapKind::Rgb:
        return {3, 0, 1, 2};
    case GlyphBitmapKind::Bgr:
        return {3, 2, 1, 0};
    case GlyphBitmapKind::RgbRows:
        // The three channels of a pixel lie below each other in successive bitmap rows, so the
        // offsets are whole pitches while the step to the next pixel is one byte.
        return {1, 0, glyph.pitch, 2 * glyph.pitch};
    case GlyphBitmapKind::BgrRows:
        return {1, 2 * glyph.pitch, glyph.pitch, 0};
    default:
        // Zero pixelBytes tells blendGlyph that this layout cannot be used; Mono and Bgra have row
        // functions of their own.
        return {};
    }
}

template <class Pixel>
void drawCoveredRow(Pixel* pixels, int width, const uint8_t* bytes, const CoverageLayout& layout, Color32 color)
{
    for (int x = 0; x < width; ++x, bytes += layout.pixelBytes) {
        const Coverage coverage = {bytes[layout.red], bytes[layout.green], bytes[layout.blue]};
        // Uncovered pixels are not written at all, so a 32-bit one keeps its top byte.
        if (coverage.red | coverage.green | coverage.blue)
            pixels[x] = coverPixel(pixels[x], color, coverage);
    }
}

template <class Pixel>
void drawMonoRow(Pixel* pixels, int width, const uint8_t* row, int column, Color32 color)
{
    const Pixel textPixel = toPixel<Pixel>(color);
    for (int x = 0; x < width; ++x, ++column) {
        // The highest bit is the leftmost pixel: column 10 is tested in byte 1 with mask 0x20.
        if (row[column >> 3] & (0x80 >> (column & 7)))
            pixels[x] = textPixel;
    }
}

template <class Pixel>
void drawPictureRow(Pixel* pixels, int width, const uint8_t* picture)
{
    for (int x = 0; x < width; ++x, picture += 4) {
        // coverPixel multiplies by alpha itself, so it must be given the colour with the
        // premultiplication undone. Skipping alpha 0 leaves the pixel as it was.
        if (const uint32_t alpha = picture[3])
            pixels[x] = coverPixel(pixels[x], colorFromPremultipliedBgra(picture), {alpha, alpha, alpha});
    }
}

// -- turns ------------------------------------------------------------------------------------------------------------

template <class Pixel>
void turnHalf(uint8_t* pixels, size_t pixelCount)
{
    // Reversing all pixels as one run swaps rows and columns at once. In a 3 x 2 picture the first
    // pixel ends up last, at column 2 of row 1.
    std::reverse(reinterpret_cast<Pixel*>(pixels), reinterpret_cast<Pixel*>(pixels) + pixelCount);
}

template <class Pixel>
PixelArray<uint8_t> quarterTurned(const uint8_t* pixels, int width, int height, bool clockwise)
{
    PixelArray<uint8_t> turned = allocatePixels<uint8_t>(int64_t(height) * int(sizeof(Pixel)), width);
    if (!turned)
        return nullptr;
    const Pixel* source = reinterpret_cast<const Pixel*>(pixels);
    Pixel* target = reinterpret_cast<Pixel*>(turned.get());
    // The result is height pixels wide and width pixels high, hence the exchanged loop limits. It
    // is written in order: clockwise, its first row is the source's column 0 read from the bottom
    // up; the other way, it is the last column read from the top down.
    for (int y = 0; y < width; ++y) {
        const int column = clockwise ? y : width - 1 - y;
        for (int x = 0; x < height; ++x) {
            const int row = clockwise ? height - 1 - x : x;
            *target++ = source[size_t(row) * size_t(width) + size_t(column)];
        }
    }
    return turned;
}

// -- copies -----------------------------------------------------------------------------------------------------------

template <class Pixel>
void copySameDepth(const uint8_t* sourceRow, int sourceX, uint8_t* targetRow, int x, int width, bool leaveOutBlack)
{
    const Pixel* source = reinterpret_cast<const Pixel*>(sourceRow) + sourceX;
    Pixel* target = reinterpret_cast<Pixel*>(targetRow) + x;
    // Black here means a pixel whose bits are all 0; the target then keeps its old pixel.
    if (leaveOutBlack)
        std::transform(source, source + width, target, target, [](Pixel from, Pixel old) { return from ? from : old; });
    else
        std::copy_n(source, width, target);
}

} // namespace

// -- pixel memory -----------------------------------------------------------------------------------------------------

LVColorDrawBuf::LVColorDrawBuf(int width, int height, int bitsPerPixel, uint8_t* pixels)
    : _bitsPerPixel(bitsPerPixel == 16 ? 16 : 32)
{
    // Computed in 64 bits so that a very large width reaches allocatePixels as its true byte
    // count. Borrowed memory must have rows of exactly this length.
    const int64_t rowBytes = int64_t(width) * _bitsPerPixel / 8;
    if (pixels)
        borrowPixels(pixels, width, height, int(rowBytes));
    else
        takePixels(allocatePixels<uint8_t>(rowBytes, height), width, height, int(rowBytes));
    // The clip is not touched by takePixels or borrowPixels, so it is reset once the new size is
    // known.
    resetClipRectangle();
}

void LVColorDrawBuf::resizeTo(int width, int height)
{
    // Borrowed memory is never resized. After a refused allocation the size is 0 x 0, so asking
    // for the same size again makes a new attempt.
    if (!ownsPixels() || (width == _width && height == _height))
        return;
    const int64_t rowBytes = int64_t(width) * _bitsPerPixel / 8;
    takePixels(nullptr, 0, 0, 0); // the old memory goes first: there may not be room for both
    takePixels(allocatePixels<uint8_t>(rowBytes, height), width, height, int(rowBytes));
    resetClipRectangle();
}

// Turns clockwise by 1, 2 or 3 quarters; other values do nothing. A half turn works in place, even
// in borrowed memory. A quarter turn moves the picture to memory of the buffer's own and exchanges
// the sides.
void LVColorDrawBuf::rotateBy(int quarterTurns)
{
    if (!_pixels)
        return;
    if (quarterTurns == 2) {
        const auto turn = _bitsPerPixel == 16 ? turnHalf<uint16_t> : turnHalf<Color32>;
        turn(_pixels, size_t(_width) * size_t(_height));
    } else if (quarterTurns == 1 || quarterTurns == 3) {
        const auto turn = _bitsPerPixel == 16 ? quarterTurned<uint16_t> : quarterTurned<Color32>;
        // The turned copy is complete before takePixels replaces the source, so both exist for a
        // moment. If its memory is refused, the buffer becomes 0 x 0.
        takePixels(turn(_pixels, _width, _height, quarterTurns == 1), _height, _width, _height * _bitsPerPixel / 8);
    }
}

// -- fills ------------------------------------------------------------------------------------------------------------

template <class Draw>
void LVColorDrawBuf::drawRows(const Rect& rect, Draw draw)
{
    // The rectangle must already lie inside the buffer, since the row pointers are not checked.
    // Rows go from top to bottom, which blendGlyph relies on as it steps through its bitmap. Both
    // branches are compiled, so draw must accept either pixel type.
    for (int y = rect.top; y < rect.bottom; ++y) {
        if (_bitsPerPixel == 16)
            draw(reinterpret_cast<uint16_t*>(rowPointer(y)) + rect.left, y);
        else
            draw(reinterpret_cast<Color32*>(rowPointer(y)) + rect.left, y);
    }
}

void LVColorDrawBuf::clearTo(Color32 color)
{
    if (!_pixels)
        return;
    // Fills the whole buffer regardless of the clip, and writes the colour without blending.
    drawRows(fullRect(), [&]<class Pixel>(Pixel* pixels, int) { std::fill_n(pixels, _width, toPixel<Pixel>(color)); });
}

void LVColorDrawBuf::fillRectangle(const Rect& rect, Color32 color)
{
    Rect visible = rect;
    if (!clipRectangle(visible))
        return;
    const uint32_t transparency = transparencyOf(color);
    drawRows(visible, [&]<class Pixel>(Pixel* pixels, int) {
        const Pixel fill = toPixel<Pixel>(color);
        if (transparency == 0)
            std::fill_n(pixels, visible.width(), fill);
        else
            std::for_each_n(pixels, visible.width(),
                            [&](Pixel& pixel) { pixel = blendPixel(pixel, fill, transparency); });
    });
}

void LVColorDrawBuf::fillRectangleWithPattern(const Rect& rect, Color32 color0, Color32 color1,
                                              const std::array<uint8_t, 4>& pattern)
{
    Rect visible = rect;
    if (!clipRectangle(visible))
        return;
    drawRows(visible, [&]<class Pixel>(Pixel* pixels, int y) {
        // The pattern is an 8 x 4 tile fixed to the buffer's origin, so adjoining rectangles
        // continue it without a seam. At x = 10, y = 5 it is bit 0x20 of pattern[1] that picks the
        // colour.
        const uint8_t bits = pattern[size_t(y & 3)];
        for (int x = visible.left; x < visible.right; ++x)
            *pixels++ = toPixel<Pixel>(bits & (0x80 >> (x & 7)) ? color1 : color0);
    });
}

void LVColorDrawBuf::invertRectangle(const Rect& rect)
{
    Rect visible = rect;
    if (!clipRectangle(visible))
        return;
    drawRows(visible, [&]<class Pixel>(Pixel* pixels, int) {
        // Flips the colour bits only: the top byte of a 32-bit pixel stays, and a second call
        // restores the picture.
        std::for_each_n(pixels, visible.width(), [](Pixel& pixel) { pixel ^= toPixel<Pixel>(0xFFFFFF); });
    });
}

// -- glyphs and images ------------------------------------------------------------------------------------------------

void LVColorDrawBuf::blendGlyph(int x, int y, const GlyphPixels& glyph, const Color32* color)
{
    VisibleGlyph visible;
    if (!clipGlyph(x, y, glyph, visible))
        return;
    // Null stands for the buffer's current text colour. Bgra glyphs bring their own colours and
    // use neither.
    const Color32 textColor = color ? *color : _textColor;
    const CoverageLayout layout = coverageLayout(glyph);
    const uint8_t* bitmap = visible.rows;
    // The rectangle comes straight from clipGlyph; clipping it again would cut off the rows that
    // may reach below the clip.
    drawRows({visible.x, visible.y, visible.x + visible.width, visible.y + visible.height}, [&](auto* pixels, int) {
        if (glyph.kind == GlyphBitmapKind::Mono)
            drawMonoRow(pixels, visible.width, bitmap, visible.column, textColor);
        else if (glyph.kind == GlyphBitmapKind::Bgra)
            drawPictureRow(pixels, visible.width, bitmap + visible.column * 4);
        else if (layout.pixelBytes > 0)
            drawCoveredRow(pixels, visible.width, bitmap + visible.column * layout.pixelBytes, layout, textColor);
        // Advances once per drawn row, also for kinds that draw nothing.
        bitmap += visible.rowStep;
    });
}

void LVColorDrawBuf::drawImage(const LVRef<LVImageSource>& image, int x, int y, int width, int height, bool dither)
{
    drawScaledImage(image, x, y, width, height, dither);
}

// -- other buffers ----------------------------------------------------------------------------------------------------

void LVColorDrawBuf::copyTo(LVDrawBuf& target, int x, int y) const
{
    copyPixels(target, x, y, false);
}

void LVColorDrawBuf::copyOnTop(LVDrawBuf& target, int x, int y) const
{
    copyPixels(target, x, y, true);
}

void LVColorDrawBuf::copyPixels(LVDrawBuf& target, int x, int y, bool leaveOutBlack) const
{
    if (target.bitsPerPixel() != _bitsPerPixel)
        return copyAsColors(target, x, y, leaveOutBlack);
    // Cut in the target's coordinates; subtracting x and y gives the source pixel. With x = -5 and
    // visible.left = 0, copying starts at source column 5.
    const Rect visible = intersection(target.drawableRect(), {x, y, x + _width, y + _height});
    if (!_pixels || visible.isEmpty())
        return;
    const auto copy = _bitsPerPixel == 16 ? copySameDepth<uint16_t> : copySameDepth<Color32>;
    for (int row = visible.top; row < visible.bottom; ++row)
        copy(rowPointer(row - y), visible.left - x, target.rowPointer(row), visible.left, visible.width(),
             leaveOutBlack);
}

void LVColorDrawBuf::copyRescaled(const LVDrawBuf& source, int x, int y, int width, int height)
{
    const Rect place = {x, y, x + width, y + height};
    const Rect visible = intersection(drawableRect(), place);
    if (!_pixels || visible.isEmpty() || source.fullRect().isEmpty())
        return;
    // The uncut place goes along with its visible part, so that clipping does not alter the scale.
    RescaledSource rescaled(source, place, visible);
    std::vector<Color32> colors(size_t(visible.width()));
    drawRows(visible, [&]<class Pixel>(Pixel* pixels, int row) {
        rescaled.readRow(row, colors.data());
        std::transform(colors.begin(), colors.end(), pixels, toPixel<Pixel>);
    });
}

// -- reading ----------------------------------------------------------------------------------------------------------

uint32_t LVColorDrawBuf::pixelAt(int x, int y) const
{
    const uint8_t* row = rowPointer(y);
    // Outside the buffer the answer is 0, the same as for a black pixel.
    if (!row || x < 0 || x >= _width)
        return 0;
    // The bits lost in 565 stay 0 here, while readRowColors fills them in.
    if (_bitsPerPixel == 16)
        return rgb565ToColor(reinterpret_cast<const uint16_t*>(row)[x]);
    return reinterpret_cast<const Color32*>(row)[x];
}

void LVColorDrawBuf::readRowColors(int y, Color32* colors) const
{
    const uint8_t* row = rowPointer(y);
    // The caller's colours stay as they were for a row outside the buffer. Otherwise _width of
    // them are written, so the array must have room for a full row.
    if (!row)
        return;
    if (_bitsPerPixel == 16)
        std::transform(reinterpret_cast<const uint16_t*>(row), reinterpret_cast<const uint16_t*>(row) + _width, colors,
                       rgb565ToFullColor);
    else
        std::copy_n(reinterpret_cast<const Color32*>(row), _width, colors);
}
