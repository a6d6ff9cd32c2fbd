// LVDrawBuf: the surface that everything visible is drawn into, whatever its pixels are.
// Coordinates are pixels, right and bottom edges lie just outside; drawing never leaves the clip rectangle. Buffers
// that are shared travel in LVRef<LVDrawBuf> handles.
#pragma once

#include <array>
#include <cstdint>

#include "core/basic_types.h"
#include "core/ref.h"
#include "graphics/cacheable_object.h"

class LVImageSource;

// How the bytes of a glyph's bitmap cover its pixels. Rows begin on a byte.
enum class GlyphBitmapKind : uint8_t {
    Mono = 0,    // one bit a pixel, the leftmost in the highest
    Gray = 1,    // one byte a pixel, 255 covers it all
    Gray2 = 2,   // two bits a pixel; no buffer draws it
    Gray4 = 3,   // four bits a pixel; no buffer draws it
    Rgb = 4,     // a byte each for the red, green and blue part of a pixel
    Bgr = 5,     // the same, blue first
    RgbRows = 6, // a bitmap row each for the red, green and blue parts of a row of pixels
    BgrRows = 7, // the same, blue first
    Bgra = 8,    // a picture: blue, green, red and alpha, the colours premultiplied
};

struct GlyphPixels {
    const uint8_t* bytes = nullptr;
    GlyphBitmapKind kind = GlyphBitmapKind::Gray;
    int width = 0; // in pixels
    int height = 0;
    int pitch = 0; // bytes from one bitmap row to the next
};

enum class DashDirection { Horizontal, Vertical };

class LVDrawBuf : public CacheableObject {
public:
    // -- size and clip ------------------------------------------------------------------------------------------------

    virtual int bufferWidth() const = 0;
    virtual int bufferHeight() const = 0;
    Rect fullRect() const { return {0, 0, bufferWidth(), bufferHeight()}; }

    virtual Rect clipRect() const = 0;
    virtual void setClipRectangle(const Rect& clip) = 0; // cut to the buffer
    void resetClipRectangle() { setClipRectangle(fullRect()); }
    void openClipToTop()
    {
        const Rect clip = clipRect();
        setClipRectangle({clip.left, 0, clip.right, clip.bottom});
    }

    // The clip as far as there are pixels: after a quarter turn the old clip may reach outside the buffer.
    Rect drawableRect() const { return intersection(clipRect(), fullRect()); }

    // -- colours and switches -----------------------------------------------------------------------------------------

    virtual Color32 textColor() const = 0;
    virtual void setForeground(Color32 textColor) = 0;
    virtual Color32 backgroundColor() const = 0;
    virtual void setBackground(Color32 color) = 0;
    virtual Color32 whiteColor() const = 0;
    virtual Color32 blackColor() const = 0;

    // On: the clip is a page. What begins on it is drawn whole, also where it reaches into the margins.
    virtual void setSkipClippedGlyphs(bool skip) = 0;
    virtual bool skipsClippedGlyphs() const = 0;
    virtual void setImageInversion(bool invert) = 0;
    virtual void setDitherImages(bool dither) = 0; // of gray buffers; colour buffers go by drawImage's argument
    virtual void setSmoothScaling(bool smooth) = 0;

    // True when text that the book hides is to be drawn all the same, to measure it.
    virtual bool drawsInvisibleContent() const { return false; }
    // True when only the sizes of what is drawn count: a glyph need not be rendered.
    virtual bool onlyMeasures() const { return false; }

    // -- drawing ------------------------------------------------------------------------------------------------------

    virtual void clearTo(Color32 color) = 0; // every pixel, clipped or not
    virtual void fillRectangle(const Rect& rect, Color32 color) = 0;
    // Bit 7 - x mod 8 of pattern[y mod 4] chooses color1 for the pixel, else color0.
    virtual void fillRectangleWithPattern(const Rect& rect, Color32 color0, Color32 color1,
                                          const std::array<uint8_t, 4>& pattern) = 0;
    // Fills the pixels whose x (or y, vertically) modulo dash + gap is below dash.
    virtual void drawDashedLine(const Rect& rect, Color32 color, int dash, int gap, DashDirection direction) = 0;
    virtual void invertRectangle(const Rect& rect) = 0;
    virtual void invertAll() = 0;

    // x, y is the glyph's top left pixel. Without a colour the text colour holds.
    virtual void blendGlyph(int x, int y, const GlyphPixels& glyph, const Color32* color = nullptr) = 0;

    // Draws the image scaled into the rectangle.
    virtual void drawImage(const LVRef<LVImageSource>& image, int x, int y, int width, int height, bool dither) = 0;
    void drawImageDefault(const LVRef<LVImageSource>& image, int x, int y, int width, int height)
    {
        drawImage(image, x, y, width, height, true);
    }

    // -- other buffers ------------------------------------------------------------------------------------------------

    // Put this whole buffer at x, y of the target; copyOnTop leaves black pixels out.
    virtual void copyTo(LVDrawBuf& target, int x, int y) const = 0;
    virtual void copyOnTop(LVDrawBuf& target, int x, int y) const = 0;
    // Draws the source scaled into the rectangle of this buffer.
    virtual void copyRescaled(const LVDrawBuf& source, int x, int y, int width, int height) = 0;

    // -- shape --------------------------------------------------------------------------------------------------------

    virtual void resizeTo(int width, int height) = 0; // the pixels are lost, the clip becomes the whole buffer
    virtual void rotateBy(int quarterTurns) = 0;      // clockwise, 0 to 3; the clip stays as it is

    // -- pixels -------------------------------------------------------------------------------------------------------

    virtual int bitsPerPixel() const = 0;
    virtual int rowBytes() const = 0;
    virtual uint8_t* rowPointer(int y) = 0; // null outside the buffer
    virtual const uint8_t* rowPointer(int y) const = 0;

    // The pixel as it is stored, of a gray buffer its level or byte; 16-bit colours come expanded. 0 outside.
    virtual uint32_t pixelAt(int x, int y) const = 0;
    // A whole row as colours, bufferWidth() of them, gray levels too: the way to read another buffer's pixels. Nothing
    // is written for a row outside.
    virtual void readRowColors(int y, Color32* colors) const = 0;

    // Of pixelAt values, byte by byte; positions are in 1/16 pixel.
    virtual Color32 averageColorIn(const Rect& rect16) const = 0;
    virtual Color32 interpolatedColorAt(int x16, int y16) const = 0;
};

// Puts the buffer's colours and clip back at the end of a scope.
class DrawBufStateSaver {
public:
    explicit DrawBufStateSaver(LVDrawBuf& buffer)
        : _buffer(buffer), _textColor(buffer.textColor()), _backgroundColor(buffer.backgroundColor()),
          _clip(buffer.clipRect())
    {
    }
    ~DrawBufStateSaver()
    {
        _buffer.setForeground(_textColor);
        _buffer.setBackground(_backgroundColor);
        _buffer.setClipRectangle(_clip);
    }
    DrawBufStateSaver(const DrawBufStateSaver&) = delete;
    DrawBufStateSaver& operator=(const DrawBufStateSaver&) = delete;

private:
    LVDrawBuf& _buffer;
    Color32 _textColor;
    Color32 _backgroundColor;
    Rect _clip;
};
