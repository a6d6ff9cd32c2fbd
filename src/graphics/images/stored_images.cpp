/*
 * Serves images from pixels that are already in memory. The unpacked image decodes its source
 * once, in its constructor, where a Packer writes the rows into the image's own memory; later
 * decodes read only that copy. The draw buffer image copies nothing up front and reads its buffer
 * at every decode. Both send their rows through passRows: 32-bit rows as a pointer to the stored
 * pixels, others by way of a one-row vector that the next row overwrites.
 */
#include "graphics/images/stored_images.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "graphics/pixel_math.h"

namespace {

// Gray in the upper six bits, transparency in the lower two.
constexpr uint8_t packGray(Color32 color)
{
    // A gray of 0x80 with transparency 0x90 becomes 0x80 | 2 = 0x82.
    return uint8_t((colorToGray8(color) & 0xFC) | transparencyOf(color) >> 6);
}

constexpr Color32 unpackGray(uint8_t pixel)
{
    // The last step is full transparency, so an invisible pixel stays invisible; anything from 192
    // up joins it. The byte 0x82 comes back as 0x80808080.
    constexpr Color32 kTransparency[] = {0, 0x40000000, 0x80000000, 0xFF000000};
    return kTransparency[pixel & 3] | grayToColor(pixel & 0xFC);
}

// Passes an image on whose rows can be had in any order. rowAt(y) gives the pixels.
template <class RowAt>
void passRows(LVImageSource& image, LVImageDecoderCallback& callback, RowAt rowAt)
{
    callback.beginDecode(image);
    const int height = image.imageHeight();
    for (int y = 0; y < height && callback.lineDecoded(image, y, rowAt(y)); ++y) {
    }
    // A callback that wants no more rows is not a failure, so the end is reported in the same way.
    callback.endDecode(image, false);
}

} // namespace

// -- unpacked ---------------------------------------------------------------------------------------------------------

class LVUnpackedImgSource::Packer : public LVImageDecoderCallback {
public:
    explicit Packer(LVUnpackedImgSource& image) : _image(image) {}

    void beginDecode(LVImageSource&) override {}
    bool lineDecoded(LVImageSource&, int row, const Color32* pixels) override
    {
        // Checked before rowPointer, which would compute an address outside the copy.
        if (row < 0 || row >= _image._height)
            return false;
        uint8_t* target = _image.rowPointer(row);
        const Color32* end = pixels + _image._width;
        if (_image._bitsPerPixel == 8)
            std::transform(pixels, end, target, packGray);
        else if (_image._bitsPerPixel == 16)
            std::transform(pixels, end, reinterpret_cast<uint16_t*>(target), colorToRgb565);
        else
            std::copy(pixels, end, reinterpret_cast<Color32*>(target));
        return true;
    }
    void endDecode(LVImageSource&, bool) override {}

private:
    LVUnpackedImgSource& _image;
};

LVUnpackedImgSource::LVUnpackedImgSource(const ImageSourceRef& source, int bitsPerPixel)
    : _bitsPerPixel(bitsPerPixel <= 8    ? 8
                    : bitsPerPixel == 16 ? 16
                                         : 32)
{
    const int width = source->imageWidth();
    const int height = source->imageHeight();
    // In 64 bits, because width times depth can exceed an int.
    const int64_t rowBytes = int64_t(width) * _bitsPerPixel / 8;
    _pixels = allocatePixels<uint8_t>(rowBytes, height);
    if (!_pixels)
        return;
    // Set only once there is memory, so a failed copy stays 0 x 0, yet before decoding, because
    // the Packer needs both to check and place rows.
    _width = width;
    _height = height;
    std::memset(_pixels.get(), 0xFF, size_t(rowBytes) * size_t(height)); // transparent white at every depth
    Packer packer(*this);
    source->decodeTo(&packer);
}

bool LVUnpackedImgSource::decodeTo(LVImageDecoderCallback* callback)
{
    // Nothing is left to decode, so without a callback the answer is simply true.
    if (!callback)
        return true;
    if (_bitsPerPixel == 32) {
        passRows(*this, *callback, [this](int y) { return reinterpret_cast<const Color32*>(rowPointer(y)); });
        return true;
    }
    // Declared outside the lambda because the pointer returned for a row must outlive the call.
    std::vector<Color32> colors(size_t(_width), 0);
    passRows(*this, *callback, [&](int y) {
        const uint8_t* row = rowPointer(y);
        if (_bitsPerPixel == 8)
            std::transform(row, row + _width, colors.begin(), unpackGray);
        else
            std::transform(reinterpret_cast<const uint16_t*>(row), reinterpret_cast<const uint16_t*>(row) + _width,
                           colors.begin(), rgb565ToColor);
        return colors.data();
    });
    return true;
}

// -- draw buffers -----------------------------------------------------------------------------------------------------

bool LVDrawBufImgSource::decodeTo(LVImageDecoderCallback* callback)
{
    if (!callback)
        return true;
    if (_buffer->bitsPerPixel() == 32) {
        passRows(*this, *callback, [this](int y) { return reinterpret_cast<const Color32*>(_buffer->rowPointer(y)); });
        return true;
    }
    // One row, filled anew by readRowColors for each y.
    std::vector<Color32> colors(size_t(imageWidth()), 0);
    passRows(*this, *callback, [&](int y) {
        _buffer->readRowColors(y, colors.data());
        return colors.data();
    });
    return true;
}
