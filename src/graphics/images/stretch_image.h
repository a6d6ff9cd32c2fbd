// An image drawn out, cut, scaled or tiled to another size while it is decoded, a row at a time.
// For the pictures of skins and the backgrounds of a book's boxes.
#pragma once

#include "graphics/images/image_factory.h"
#include "graphics/images/image_source.h"

struct StretchedAxis {
    StretchedAxis(int sourceLength, int length, ImageStretch mode, int split);

    int sourceLength;
    int length;
    ImageStretch mode;
    int split; // inside the source
};

class LVStretchImgSource : public LVImageSource {
public:
    LVStretchImgSource(const ImageSourceRef& source, const StretchedAxis& columns, const StretchedAxis& rows)
        : _source(source), _columns(columns), _rows(rows)
    {
    }

    int imageWidth() const override { return _columns.length; }
    int imageHeight() const override { return _rows.length; }

    // False when either image has no pixels. The rows of a tiled image don't come in order.
    bool decodeTo(LVImageDecoderCallback* callback) override;

private:
    ImageSourceRef _source;
    StretchedAxis _columns;
    StretchedAxis _rows;
};
