// Images with the colours of another one changed while it is decoded: its contrast and brightness, or its opacity.
// Nothing in the reader makes one.
#pragma once

#include "graphics/images/image_source.h"

// Contrast and brightness, each channel for itself. A byte of `multiply` of 0 leaves only the channel's average over
// the image, 32 its contrast, 64 twice as much; a byte of `add` of 128 leaves the brightness. Holds the whole image
// while it is decoded.
class LVColorTransformImgSource : public LVImageSource {
public:
    LVColorTransformImgSource(const ImageSourceRef& source, Color32 add, Color32 multiply)
        : _source(source), _add(add), _multiply(multiply)
    {
    }

    int imageWidth() const override { return _source->imageWidth(); }
    int imageHeight() const override { return _source->imageHeight(); }
    bool decodeTo(LVImageDecoderCallback* callback) override;

private:
    ImageSourceRef _source;
    Color32 _add;
    Color32 _multiply;
};

// More transparent: alpha 0 changes nothing, 255 hides the image.
class LVAlphaTransformImgSource : public LVImageSource {
public:
    LVAlphaTransformImgSource(const ImageSourceRef& source, int alpha);

    int imageWidth() const override { return _source->imageWidth(); }
    int imageHeight() const override { return _source->imageHeight(); }
    bool decodeTo(LVImageDecoderCallback* callback) override;

private:
    ImageSourceRef _source;
    uint32_t _opacity; // 255 leaves the image as it is
};
