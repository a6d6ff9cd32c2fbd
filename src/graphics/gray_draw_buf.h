// The buffer of the e-ink screen and of page images: gray pixels of 1, 2, 3, 4 or 8 bits, 0 black at every depth.
// Depths 1 and 2 pack 8 and 4 pixels into a byte, the leftmost in the highest bits; the others keep a byte a pixel, the
// level in its top bits. Rows follow each other without gaps.
#pragma once

#include "graphics/base_draw_buf.h"

class LVGrayDrawBuf : public LVBaseDrawBuf {
public:
    // gray_draw_buf.cpp

    // A black buffer, or one over the caller's pixels. A depth that isn't listed above ends the process.
    LVGrayDrawBuf(int width, int height, int bitsPerPixel, uint8_t* pixels = nullptr);
    ~LVGrayDrawBuf() override;

    int bitsPerPixel() const override { return _bitsPerPixel; }
    void clearTo(Color32 color) override; // and makes the whole buffer the clip
    void fillRectangle(const Rect& rect, Color32 color) override;
    void fillRectangleWithPattern(const Rect& rect, Color32 color0, Color32 color1,
                                  const std::array<uint8_t, 4>& pattern) override;
    // At depth 2 only black and white change places, at depth 1 nothing changes.
    void invertRectangle(const Rect& rect) override;
    void invertAll() override;
    void drawImage(const LVRef<LVImageSource>& image, int x, int y, int width, int height, bool dither) override;
    void resizeTo(int width, int height) override;
    void rotateBy(int quarterTurns) override;
    uint32_t pixelAt(int x, int y) const override;
    void readRowColors(int y, Color32* colors) const override;

    // Turns a buffer of depth 2 into one of depth 1: by the nearer colour, or by a 2 x 2 pattern for the two grays.
    void convertToMonochrome(bool dither);

    // gray_draw_buf_glyphs.cpp

    // In the text colour, whatever colour is given; pictures (Bgra) keep their own.
    void blendGlyph(int x, int y, const GlyphPixels& glyph, const Color32* color) override;

    // gray_draw_buf_copy.cpp

    void copyTo(LVDrawBuf& target, int x, int y) const override; // into the same depth, 16 or 32 bits
    void copyOnTop(LVDrawBuf& target, int x, int y) const override;
    void copyRescaled(const LVDrawBuf& source, int x, int y, int width, int height) override;

private:
    // gray_draw_buf.cpp

    static int rowBytesFor(int width, int bitsPerPixel);
    size_t pixelBytes() const { return _pixels ? size_t(_rowBytes) * size_t(_height) : 0; }

    // Zeroed memory with the guard byte behind the last row; null when a side is below 1 or memory is refused.
    static PixelArray<uint8_t> allocateGuarded(int width, int height, int bitsPerPixel);
    // False when own memory was written past its end. checkGuard ends the process then.
    bool isGuardIntact() const;
    void checkGuard() const;

    void turnHalf();
    void turnQuarter(bool clockwise);

    // gray_draw_buf_glyphs.cpp

    void blendGlyphTo1Bit(const VisibleGlyph& glyph, GlyphBitmapKind kind);
    void blendGlyphTo2Bits(const VisibleGlyph& glyph, GlyphBitmapKind kind);
    void blendGlyphToBytes(const VisibleGlyph& glyph, GlyphBitmapKind kind);

    // gray_draw_buf_copy.cpp

    void copyPixels(LVDrawBuf& target, int x, int y, bool leaveOutBlack) const;

    int _bitsPerPixel;
};
