// A picture of a book without a file: all its rows are alike. One that is given no row can't be decoded.
#pragma once

#include <utility>
#include <vector>

#include "graphics/images/image_source.h"

class BookPicture : public LVImageSource {
public:
    explicit BookPicture(int width, int height, std::vector<Color32> row = {})
        : _width(width), _height(height), _row(std::move(row))
    {
    }

    int imageWidth() const override { return _width; }
    int imageHeight() const override { return _height; }
    bool decodeTo(LVImageDecoderCallback* callback) override
    {
        if (!callback)
            return true;
        callback->beginDecode(*this);
        for (int y = 0; y < _height && !_row.empty(); ++y)
            callback->lineDecoded(*this, y, _row.data());
        callback->endDecode(*this, _row.empty());
        return !_row.empty();
    }

private:
    int _width;
    int _height;
    std::vector<Color32> _row;
};
