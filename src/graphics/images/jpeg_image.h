// A JPEG picture, decoded row by row with libjpeg.
#pragma once

#include <span>

#include "graphics/images/node_image_source.h"

class LVJpegImageSource : public LVNodeImageSource {
public:
    using LVNodeImageSource::LVNodeImageSource;

    static bool recognises(std::span<const uint8_t> firstBytes);

    bool decodeTo(LVImageDecoderCallback* callback) override;
    bool promisesRowsInOrder() const override { return true; }
};
