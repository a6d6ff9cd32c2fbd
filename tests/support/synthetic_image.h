// An image without a file: its pixels are computed or given by the test.
#pragma once

#include <functional>
#include <vector>

#include "graphics/images/image_source.h"

class SyntheticImage : public LVImageSource {
public:
    using ColorAt = std::function<Color32(int x, int y)>;
    SyntheticImage(int width, int height, ColorAt colorAt) : _width(width), _height(height), _colorAt(colorAt) {}

    int imageWidth() const override { return _width; }
    int imageHeight() const override { return _height; }
    Color32 colorAt(int x, int y) const { return _colorAt(x, y); }

    bool decodeTo(LVImageDecoderCallback* callback) override
    {
        if (!callback)
            return true;
        callback->beginDecode(*this);
        std::vector<Color32> row(size_t(_width), 0);
        for (int y = firstDecodedRow; y < _height + extraRows; ++y) {
            for (int x = 0; x < _width; ++x)
                row[size_t(x)] = _colorAt(x, y);
            if (!callback->lineDecoded(*this, y, row.data()))
                break;
        }
        if (endsDecoding)
            callback->endDecode(*this, false);
        return true;
    }

    // For a source that misbehaves.
    int firstDecodedRow = 0;
    int extraRows = 0; // below the last one; negative when the image breaks off
    bool endsDecoding = true;

private:
    int _width;
    int _height;
    ColorAt _colorAt;
};
