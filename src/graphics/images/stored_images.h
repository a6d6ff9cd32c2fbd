// Images whose pixels are in memory: an unpacked copy of another image, for those that are drawn often, and the
// contents of a draw buffer.
#pragma once

#include "graphics/draw_buf.h"
#include "graphics/images/image_source.h"
#include "graphics/pixel_memory.h"

// Rows that the source didn't deliver are transparent. Without memory for the copy the size is 0 x 0.
class LVUnpackedImgSource : public LVImageSource {
public:
    // 8 bits keep 64 grays and 4 steps of transparency, 16 bits colours without transparency, 32 bits everything.
    LVUnpackedImgSource(const ImageSourceRef& source, int bitsPerPixel);

    int imageWidth() const override { return _width; }
    int imageHeight() const override { return _height; }
    bool decodeTo(LVImageDecoderCallback* callback) override;

private:
    class Packer;

    uint8_t* rowPointer(int y) const { return _pixels.get() + size_t(y) * size_t(_width) * size_t(_bitsPerPixel / 8); }

    int _bitsPerPixel;
    int _width = 0;
    int _height = 0;
    PixelArray<uint8_t> _pixels;
};

// Nothing in the reader makes one.
class LVDrawBufImgSource : public LVImageSource {
public:
    explicit LVDrawBufImgSource(const LVRef<LVDrawBuf>& buffer) : _buffer(buffer) {}

    int imageWidth() const override { return _buffer->bufferWidth(); }
    int imageHeight() const override { return _buffer->bufferHeight(); }
    bool decodeTo(LVImageDecoderCallback* callback) override;

private:
    LVRef<LVDrawBuf> _buffer;
};
