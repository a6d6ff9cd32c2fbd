/*
 * Mixes a row of colours into stored pixels, with one loop for each kind of storage: Color32,
 * RGB565 and gray levels. drawColorRow picks the loop by the depth; for grays the depth is a
 * template argument, which settles the pixel format at compile time. The loops sort each colour by
 * its transparency, 0 being opaque: the stored pixel is kept, replaced or, above depth 1, blended
 * with the colour. Inversion takes an invisible colour for white, so that it comes out black
 * instead of leaving the pixel alone.
 */
#include "graphics/color_rows.h"

#include "graphics/packed_pixels.h"
#include "graphics/pixel_math.h"

namespace {

void drawOn32Bits(Color32* pixel, std::span<const Color32> colors, bool invert)
{
    // Flips the low 24 bits and leaves the top byte as it is: 0xFF0000 becomes 0x00FFFF.
    const Color32 inversion = invert ? 0xFFFFFF : 0;
    for (const Color32 color : colors) {
        const uint32_t transparency = transparencyOf(color);
        // A stored pixel that is itself fully transparent has nothing to blend with, so it takes
        // the new colour whole.
        if (transparency == 255)
            *pixel = invert ? 0 : *pixel;
        else if (transparency == 0 || transparencyOf(*pixel) == 255)
            *pixel = color ^ inversion;
        else
            *pixel = blendColor32(*pixel, color, transparency) ^ inversion;
        ++pixel;
    }
}

void drawOn16Bits(uint16_t* pixel, std::span<const Color32> colors, bool invert)
{
    const Color32 inversion = invert ? 0xFFFFFF : 0;
    for (const Color32 color : colors) {
        const uint32_t transparency = transparencyOf(color);
        // Near both ends blending is skipped: 240 and more keeps the pixel, 15 and less replaces
        // it, and 16 to 239 is mixed as Color32 and packed again.
        if (transparency >= 0xF0)
            *pixel = invert ? 0 : *pixel;
        else if (transparency <= 0x0F)
            *pixel = colorToRgb565(color ^ inversion);
        else
            *pixel = colorToRgb565(blendColor32(rgb565ToColor(*pixel), color, transparency) ^ inversion);
        ++pixel;
    }
}

// The pixel of a gray buffer as writePixel takes it.
template <int Depth>
uint8_t grayPixel(Color32 color, Point position, bool dither)
{
    if constexpr (Depth == 1)
        return dither ? ditherTo1Bit(color, position.x, position.y) : colorToGrayFill(color, Depth) & 1;
    else if constexpr (Depth == 2)
        return dither ? ditherTo2Bits(color, position.x, position.y) : colorToGrayFill(color, Depth) & 3;
    else if constexpr (Depth == 8)
        return dither ? ditherTo16Levels(color, position.x, position.y) : colorToGray8(color);
    else
        return dither ? ditherToDepth(color, position.x, position.y, Depth) : colorToGrayMasked(color, Depth);
}

template <int Depth>
void drawOnGrays(uint8_t* row, unsigned x, std::span<const Color32> colors, const ColorRowOptions& options)
{
    constexpr unsigned kStoredBits = storedBits(Depth);
    // At depth 1 a transparency of 127 still draws and 128 no longer does.
    constexpr uint32_t kInvisible = Depth == 1 ? 0x80 : 255; // from this transparency on
    // Packed pixels are inverted before the dither, bytes after it.
    const Color32 colorInversion = options.invert && kStoredBits < 8 ? 0xFFFFFF : 0;
    const uint8_t byteInversion = options.invert && kStoredBits == 8 ? depthMask(Depth) : 0;

    Point position = options.position;
    for (Color32 color : colors) {
        const uint32_t transparency = transparencyOf(color);
        if (transparency >= kInvisible)
            color = 0xFFFFFF;
        else if (Depth > 1 && transparency > 0)
            color = blendColor32(grayToColor(expandGray(readPixel<kStoredBits>(row, x), Depth)), color, transparency);
        // Without inversion an invisible colour writes nothing; the white it was given above
        // counts only when it is to be inverted.
        if (transparency < kInvisible || options.invert) {
            const uint8_t pixel = grayPixel<Depth>(color ^ colorInversion, position, options.dither);
            writePixel<kStoredBits>(row, x, pixel ^ byteInversion);
        }
        // Both move on for skipped pixels too, or the dither pattern would shift behind every gap.
        ++x;
        ++position.x;
    }
}

} // namespace

// Dither and position have no effect at 16 and 32 bits, where the row must be aligned for its
// pixel type. Any depth not listed draws nothing.
void drawColorRow(uint8_t* row, int bitsPerPixel, int x, std::span<const Color32> colors,
                  const ColorRowOptions& options)
{
    switch (bitsPerPixel) {
    case 1:
        return drawOnGrays<1>(row, unsigned(x), colors, options);
    case 2:
        return drawOnGrays<2>(row, unsigned(x), colors, options);
    case 3:
        return drawOnGrays<3>(row, unsigned(x), colors, options);
    case 4:
        return drawOnGrays<4>(row, unsigned(x), colors, options);
    case 8:
        return drawOnGrays<8>(row, unsigned(x), colors, options);
    case 16:
        return drawOn16Bits(reinterpret_cast<uint16_t*>(row) + x, colors, options.invert);
    case 32:
        return drawOn32Bits(reinterpret_cast<Color32*>(row) + x, colors, options.invert);
    }
}
