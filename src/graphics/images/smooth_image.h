// An image at another size, smoothed while it is decoded: for pictures that are drawn by those who stretch them
// further.
#pragma once

#include "graphics/images/image_source.h"

class LVSmoothImgSource : public LVImageSource {
public:
    LVSmoothImgSource(const ImageSourceRef& source, int width, int height)
        : _source(source), _width(width), _height(height)
    {
    }

    int imageWidth() const override { return _width; }
    int imageHeight() const override { return _height; }
    bool promisesRowsInOrder() const override { return true; }

    // False when either image has no pixels, and without memory.
    bool decodeTo(LVImageDecoderCallback* callback) override;

private:
    ImageSourceRef _source;
    int _width;
    int _height;
};
