// A buffer of colour pixels: 16 bits (RGB565) or 32 bits (Color32, its transparency kept).
// For page images on colour screens, book covers, and images that are worked on.
#pragma once

#include "graphics/base_draw_buf.h"

class LVColorDrawBuf : public LVBaseDrawBuf {
public:
    // A black buffer, or one over the caller's pixels, aligned for their size; that one never changes its size.
    LVColorDrawBuf(int width, int height, int bitsPerPixel, uint8_t* pixels = nullptr);

    int bitsPerPixel() const override { return _bitsPerPixel; }
    void clearTo(Color32 color) override;
    void fillRectangle(const Rect& rect, Color32 color) override; // blended by the colour's transparency
    void fillRectangleWithPattern(const Rect& rect, Color32 color0, Color32 color1,
                                  const std::array<uint8_t, 4>& pattern) override;
    void invertRectangle(const Rect& rect) override;
    void invertAll() override {}
    void blendGlyph(int x, int y, const GlyphPixels& glyph, const Color32* color) override;
    void drawImage(const LVRef<LVImageSource>& image, int x, int y, int width, int height, bool dither) override;

    void copyTo(LVDrawBuf& target, int x, int y) const override;
    void copyOnTop(LVDrawBuf& target, int x, int y) const override;
    void copyRescaled(const LVDrawBuf& source, int x, int y, int width, int height) override;

    void resizeTo(int width, int height) override; // nothing when the size stays
    void rotateBy(int quarterTurns) override;
    uint32_t pixelAt(int x, int y) const override;
    void readRowColors(int y, Color32* colors) const override;

private:
    // Calls draw(pixels, y) for each row of a rectangle inside the buffer; the pixels, of the type of the depth, begin
    // at its left edge.
    template <class Draw>
    void drawRows(const Rect& rect, Draw draw);

    void copyPixels(LVDrawBuf& target, int x, int y, bool leaveOutBlack) const;

    int _bitsPerPixel;
};
