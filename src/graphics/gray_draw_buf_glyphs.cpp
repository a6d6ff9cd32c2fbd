/*
 * Draws the visible part of a glyph bitmap over the gray pixels. blendGlyph clips first and then
 * picks the method for the depth, each of which accepts its own kinds of bitmap and draws nothing
 * for others. Packed depths combine bytes or look levels up in a table, while byte depths
 * calculate each pixel. The guard byte is checked once, after all rows.
 */
#include "core/log.h"
#include "graphics/gray_draw_buf.h"
#include "graphics/packed_pixels.h"
#include "graphics/pixel_math.h"

namespace {

bool isBitSet(const uint8_t* row, int bit)
{
    return row[bit >> 3] & (0x80 >> (bit & 7));
}

void reportColorGlyph()
{
    ZRLog::writeError("Trying to blend rgb bitmap on gray buf!");
}

} // namespace

void LVGrayDrawBuf::blendGlyph(int x, int y, const GlyphPixels& glyph, const Color32*)
{
    VisibleGlyph visible;
    if (!clipGlyph(x, y, glyph, visible))
        return;
    if (_bitsPerPixel == 1)
        blendGlyphTo1Bit(visible, glyph.kind);
    else if (_bitsPerPixel == 2)
        blendGlyphTo2Bits(visible, glyph.kind);
    else
        blendGlyphToBytes(visible, glyph.kind);
    checkGuard();
}

// Always black: eight pixels at a time.
void LVGrayDrawBuf::blendGlyphTo1Bit(const VisibleGlyph& glyph, GlyphBitmapKind kind)
{
    // Relies on the order of the enum: the kinds from Rgb on are coloured.
    if (kind >= GlyphBitmapKind::Rgb)
        return reportColorGlyph();
    if (kind != GlyphBitmapKind::Mono)
        return ZRLog::writeError("Trying to blend antialiased bitmap on 1bpp drawbuf!");

    const PixelSpan span(glyph.x, glyph.x + glyph.width, 1);
    // The bytes of a bitmap row up to the last visible pixel: the limit for reading in
    // eightBitsFrom.
    const int bitmapBytes = (glyph.column + glyph.width + 7) / 8;
    const uint8_t* bitmap = glyph.rows;
    for (int y = glyph.y; y < glyph.y + glyph.height; ++y, bitmap += glyph.rowStep) {
        uint8_t* row = rowPointer(y);
        // Clearing bits makes pixels black. For a glyph at x 10 with column 0, byte 1 is read from
        // bitmap bit -2, which puts bitmap bit 0 on the third pixel of the byte, x 10.
        for (int i = span.firstByte; i <= span.lastByte; ++i)
            row[i] &= uint8_t(~(eightBitsFrom(bitmap, bitmapBytes, i * 8 - glyph.x + glyph.column) & span.maskOf(i)));
    }
}

void LVGrayDrawBuf::blendGlyphTo2Bits(const VisibleGlyph& glyph, GlyphBitmapKind kind)
{
    if (kind >= GlyphBitmapKind::Rgb)
        return reportColorGlyph();

    const int textLevel = colorToGray8(_textColor) >> 6;
    uint8_t blended[4][4]; // by the coverage in thirds and the level that was there
    for (int coverage = 0; coverage < 4; ++coverage) {
        // Adding 1 before dividing by 3 rounds to the nearest level. Black text with coverage 1
        // over white gives (0 + 2 * 3 + 1) / 3 = 2; coverage 3 gives exactly the text level.
        for (int old = 0; old < 4; ++old)
            blended[coverage][old] = uint8_t((textLevel * coverage + (3 - coverage) * old + 1) / 3);
    }

    const uint8_t* bitmap = glyph.rows;
    for (int y = glyph.y; y < glyph.y + glyph.height; ++y, bitmap += glyph.rowStep) {
        uint8_t* row = rowPointer(y);
        if (kind == GlyphBitmapKind::Mono) {
            for (int i = 0; i < glyph.width; ++i) {
                if (isBitSet(bitmap, glyph.column + i))
                    writePixel<2>(row, glyph.x + i, uint8_t(textLevel));
            }
        } else if (kind == GlyphBitmapKind::Gray) {
            const uint8_t* coverages = bitmap + glyph.column;
            for (int i = 0; i < glyph.width; ++i) {
                // Coverage below 64 becomes 0 and leaves the pixel as it is; from 192 on the text
                // level replaces it.
                if (const int coverage = coverages[i] >> 6)
                    writePixel<2>(row, glyph.x + i, blended[coverage][readPixel<2>(row, glyph.x + i)]);
            }
        }
    }
}

void LVGrayDrawBuf::blendGlyphToBytes(const VisibleGlyph& glyph, GlyphBitmapKind kind)
{
    // Bgra gets through because it brings its own colours, which can be turned into gray.
    if (kind >= GlyphBitmapKind::Rgb && kind != GlyphBitmapKind::Bgra)
        return reportColorGlyph();

    const uint32_t textGray = colorToGrayFill(_textColor, _bitsPerPixel);
    const uint8_t levelMask = depthMask(_bitsPerPixel);
    const auto blend = [levelMask](uint32_t old, uint32_t gray, uint32_t coverage) {
        // 127 rounds the division, and the mask drops what the depth can't hold. At depth 4, black
        // at coverage 128 over 0xF0 gives 120, or 0x78, and is kept as 0x70.
        return uint8_t((old * (255 - coverage) + gray * coverage + 127) / 255) & levelMask;
    };

    const uint8_t* bitmap = glyph.rows;
    for (int y = glyph.y; y < glyph.y + glyph.height; ++y, bitmap += glyph.rowStep) {
        // Valid only because these depths keep a byte for each pixel.
        uint8_t* pixels = rowPointer(y) + glyph.x;
        if (kind == GlyphBitmapKind::Gray) {
            const uint8_t* coverages = bitmap + glyph.column;
            for (int i = 0; i < glyph.width; ++i) {
                if (coverages[i])
                    pixels[i] = blend(pixels[i], textGray, coverages[i]);
            }
        } else if (kind == GlyphBitmapKind::Mono) {
            for (int i = 0; i < glyph.width; ++i) {
                if (isBitSet(bitmap, glyph.column + i))
                    pixels[i] = uint8_t(textGray);
            }
        } else if (kind == GlyphBitmapKind::Bgra) {
            const uint8_t* picture = bitmap + glyph.column * 4;
            // The fourth byte of a picture's pixel is its opacity and serves as the coverage.
            for (int i = 0; i < glyph.width; ++i, picture += 4)
                pixels[i] =
                    blend(pixels[i], colorToGrayMasked(colorFromPremultipliedBgra(picture), _bitsPerPixel), picture[3]);
        }
    }
}
