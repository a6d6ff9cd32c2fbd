// The first picture of a GIF file. It is decoded whole before the first row is passed on, so that a damaged one draws
// nothing.
#pragma once

#include <span>

#include "graphics/images/node_image_source.h"

class LVGifImageSource : public LVNodeImageSource {
public:
    using LVNodeImageSource::LVNodeImageSource;

    static bool recognises(std::span<const uint8_t> firstBytes);

    bool decodeTo(LVImageDecoderCallback* callback) override;
    bool promisesRowsInOrder() const override { return true; }
};
