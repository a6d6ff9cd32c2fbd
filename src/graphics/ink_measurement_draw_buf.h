// Draws nothing and remembers the smallest rectangle that the drawing would have covered: its ink.
// The layout draws one node into it and asks. Its clip is the ink found so far and 1000 pixels around it.
#pragma once

#include "graphics/base_draw_buf.h"

class LVInkMeasurementDrawBuf : public LVBaseDrawBuf {
public:
    // drawInvisible: the answer of drawsInvisibleContent. ignoreDecorations: only glyphs and images count.
    LVInkMeasurementDrawBuf(bool drawInvisible, bool ignoreDecorations);

    // False, and nothing written, when nothing was drawn.
    bool getInkArea(Rect& ink) const;

    Rect clipRect() const override;
    Color32 whiteColor() const override { return 0; }
    bool drawsInvisibleContent() const override { return _drawInvisible; }
    bool onlyMeasures() const override { return true; }
    int bitsPerPixel() const override { return 8; }

    void clearTo(Color32) override { _hasInk = false; }
    void fillRectangle(const Rect& rect, Color32 color) override; // the background colour leaves no ink
    void fillRectangleWithPattern(const Rect& rect, Color32 color0, Color32 color1,
                                  const std::array<uint8_t, 4>& pattern) override;
    void drawDashedLine(const Rect& rect, Color32 color, int dash, int gap, DashDirection direction) override;
    void blendGlyph(int x, int y, const GlyphPixels& glyph, const Color32* color) override;
    void drawImage(const LVRef<LVImageSource>& image, int x, int y, int width, int height, bool dither) override;

    void invertRectangle(const Rect&) override {}
    void invertAll() override {}
    void copyTo(LVDrawBuf&, int, int) const override {}
    void copyOnTop(LVDrawBuf&, int, int) const override {}
    void copyRescaled(const LVDrawBuf&, int, int, int, int) override {}
    void resizeTo(int, int) override {}
    void rotateBy(int) override {}
    uint32_t pixelAt(int, int) const override { return 0; }
    void readRowColors(int, Color32*) const override {}

private:
    void growInk(const Rect& rect); // whose edges may come in either order

    Rect _ink;
    bool _hasInk = false;
    bool _drawInvisible;
    bool _ignoreDecorations;
};
