// How an image gets into a draw buffer: the source decodes itself into an LVImageScaledDrawCallback, which scales,
// clips, blends and converts each row and writes it at once. Smooth scaling keeps the few rows that it mixes.
#pragma once

#include <vector>

#include "graphics/images/image_source.h"
#include "graphics/smooth_scaler.h"

class LVBaseDrawBuf;

struct ImageDrawingOptions {
    bool dither = false;
    bool invert = false;
    bool smooth = false; // nine-patch images are never smoothed: their corners stay sharp
};

class LVImageScaledDrawCallback : public LVImageDecoderCallback {
public:
    LVImageScaledDrawCallback(LVBaseDrawBuf& target, const ImageSourceRef& image, int x, int y, int width, int height,
                              const ImageDrawingOptions& options);

    void beginDecode(LVImageSource&) override {}
    bool lineDecoded(LVImageSource& source, int row, const Color32* pixels) override;
    void endDecode(LVImageSource& source, bool failed) override;

private:
    void blankRemainingRows();
    void drawSmoothRowsAbove(int sourceRow); // those that need no row of the source from there on
    // Draws a row of the rectangle; colors are those of its visible columns.
    void drawRow(int row, const Color32* colors);

    LVBaseDrawBuf& _target;
    int _x;
    int _y;
    int _sourceWidth;
    int _sourceHeight;
    ImageDrawingOptions _options;
    bool _hasBorder; // the outermost pixels are nine-patch marks and never drawn
    Rect _visible;   // what the clip shows, counted from the corner of the rectangle

    // The source column and row of each visible column and row. Rows ascend.
    std::vector<int> _columnMap;
    std::vector<int> _rowMap;
    std::vector<Color32> _visibleColors; // of the source row that is drawn

    std::unique_ptr<SmoothRowScaler> _smoothScaler; // null unless the image is smoothed
    bool _rowsComeInOrder;
    int _filledSourceRows = 0;
    int _nextSmoothRow = 0;
};

struct PixelRange {
    int first;
    int end;
};

// The source pixel drawn at each pixel of the range, for a side that is scaled to n pixels.
std::vector<int> makeLinearScaleMap(int sourceLength, int n, PixelRange range);
// Keeps `start` and `end` pixels at the sides as they are and stretches what lies between; the marks outside are left
// out.
std::vector<int> makeNinePatchScaleMap(int sourceLength, int n, int start, int end, PixelRange range);
