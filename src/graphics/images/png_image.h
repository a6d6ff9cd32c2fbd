// A PNG picture, decoded row by row with libpng; an interlaced one is put together in memory first.
#pragma once

#include <span>

#include "graphics/images/node_image_source.h"

class LVPngImageSource : public LVNodeImageSource {
public:
    using LVNodeImageSource::LVNodeImageSource;

    static bool recognises(std::span<const uint8_t> firstBytes);

    // After a failure the size is 0 x 0.
    bool decodeTo(LVImageDecoderCallback* callback) override;
    bool promisesRowsInOrder() const override { return true; }
};
