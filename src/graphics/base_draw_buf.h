// What all draw buffers share: their state, the pixel memory, and the clipping of rectangles and glyphs.
// The concrete buffers draw row by row into plain bytes behind these helpers.
#pragma once

#include <cstdint>

#include "graphics/draw_buf.h"
#include "graphics/pixel_memory.h"

class LVBaseDrawBuf : public LVDrawBuf {
public:
    int bufferWidth() const final { return _width; }
    int bufferHeight() const final { return _height; }
    int rowBytes() const final { return _rowBytes; }
    Rect clipRect() const override { return _clip; }
    void setClipRectangle(const Rect& clip) final;

    Color32 textColor() const final { return _textColor; }
    void setForeground(Color32 textColor) final { _textColor = textColor; }
    Color32 backgroundColor() const final { return _backgroundColor; }
    void setBackground(Color32 color) final { _backgroundColor = color; }
    Color32 whiteColor() const override { return kWhiteColor; }
    Color32 blackColor() const override { return kBlackColor; }

    void setSkipClippedGlyphs(bool skip) final { _skipClippedGlyphs = skip; }
    bool skipsClippedGlyphs() const final { return _skipClippedGlyphs; }
    void setImageInversion(bool invert) final { _invertImages = invert; }
    void setDitherImages(bool dither) final { _ditherImages = dither; }
    void setSmoothScaling(bool smooth) final { _smoothImages = smooth; }

    uint8_t* rowPointer(int y) final
    {
        return _pixels && y >= 0 && y < _height ? _pixels + size_t(y) * size_t(_rowBytes) : nullptr;
    }
    const uint8_t* rowPointer(int y) const final { return const_cast<LVBaseDrawBuf*>(this)->rowPointer(y); }
    void drawDashedLine(const Rect& rect, Color32 color, int dash, int gap, DashDirection direction) override;
    Color32 averageColorIn(const Rect& rect16) const final;
    Color32 interpolatedColorAt(int x16, int y16) const final;

    // Images drawn so far, and the pixels they covered.
    uint32_t drawnImageCount() const { return _drawnImageCount; }
    uint32_t drawnPixelCount() const { return _drawnPixelCount; }

protected:
    LVBaseDrawBuf() = default;

    // -- clipping -----------------------------------------------------------------------------------------------------

    // Cuts the rectangle to the pixels that may be drawn; false when none are left.
    bool clipRectangle(Rect& rect) const;

    // The part of a glyph that is drawn.
    struct VisibleGlyph {
        const uint8_t* rows = nullptr; // the first visible bitmap row, from its left edge
        int rowStep = 0;               // bytes to the next pixel row: three bitmap rows of RgbRows and BgrRows
        int column = 0;                // the first visible pixel of each row
        int x = 0;                     // where it goes
        int y = 0;
        int width = 0;
        int height = 0;
    };
    // Applies the clip and the rule for glyphs on its edges; false when nothing is drawn. With that rule on, the glyph
    // may reach below the clip, never outside the buffer.
    bool clipGlyph(int x, int y, const GlyphPixels& glyph, VisibleGlyph& visible) const;

    // -- images -------------------------------------------------------------------------------------------------------

    // drawImage of every buffer with pixels: decodes the image into the rectangle and counts it. Nothing for a side
    // below 1.
    void drawScaledImage(const LVRef<LVImageSource>& image, int x, int y, int width, int height, bool dither);

    // -- copies -------------------------------------------------------------------------------------------------------

    // copyTo and copyOnTop between buffers of different depths.
    void copyAsColors(LVDrawBuf& target, int x, int y, bool leaveOutBlack) const;

    // -- pixel memory -------------------------------------------------------------------------------------------------

    // Puts own memory in the place of what was there; the clip stays. Null for a size with pixels means that memory was
    // refused: the buffer is then 0 x 0, and drawing into it does nothing.
    void takePixels(PixelArray<uint8_t> pixels, int width, int height, int rowBytes);
    // Draws into the caller's memory, which must outlive the buffer or its next resizeTo.
    void borrowPixels(uint8_t* pixels, int width, int height, int rowBytes);
    bool ownsPixels() const { return _ownsPixels; } // true too while there are none

    int _width = 0;
    int _height = 0;
    int _rowBytes = 0;
    Rect _clip;
    uint8_t* _pixels = nullptr; // null when the buffer has none
    Color32 _textColor = kBlackColor;
    Color32 _backgroundColor = kWhiteColor;
    bool _skipClippedGlyphs = true;
    bool _invertImages = false;
    bool _ditherImages = false;
    bool _smoothImages = false;

private:
    PixelArray<uint8_t> _ownPixels;
    bool _ownsPixels = true;
    uint32_t _drawnImageCount = 0;
    uint32_t _drawnPixelCount = 0;
};
