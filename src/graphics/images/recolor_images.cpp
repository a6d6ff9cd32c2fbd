/*
 * Changes the colours of another image while it is decoded, by putting a callback of its own
 * between the source and the target. That callback lives for one decodeTo() and names the wrapping
 * image to the target instead of the source. For contrast and brightness it collects all rows and
 * passes them on in endDecode(), when the averages are known. For opacity it converts each row and
 * passes it on at once. Without a callback, decodeTo() goes straight to the source and needs no
 * buffer.
 */
#include "graphics/images/recolor_images.h"

#include <algorithm>
#include <array>
#include <utility>

#include "graphics/pixel_math.h"
#include "graphics/pixel_memory.h"

namespace {

// -- contrast and brightness ------------------------------------------------------------------------------------------

constexpr int kChannelShifts[] = {16, 8, 0};

// A shift of 16 takes red, 8 green and 0 blue, the order of kChannelShifts.
constexpr int channelOf(Color32 color, int shift)
{
    return int((color >> shift) & 0xFF);
}

// The averages are known only at the end, so that the rows are kept until then.
class ColorTransformedRows : public LVImageDecoderCallback {
public:
    ColorTransformedRows(LVColorTransformImgSource& image, Color32 add, Color32 multiply, PixelArray<Color32> pixels,
                         LVImageDecoderCallback& target)
        : _image(image), _add(add), _multiply(multiply), _width(image.imageWidth()), _height(image.imageHeight()),
          _pixels(std::move(pixels)), _target(target)
    {
        // Its transparency of 255 keeps it out of reach of transformed(), so missing rows arrive
        // at the target unchanged.
        constexpr Color32 kTransparentWhite = 0xFFFFFFFF; // for rows that never come
        std::fill_n(_pixels.get(), size_t(_width) * size_t(_height), kTransparentWhite);
    }

    void beginDecode(LVImageSource&) override { _target.beginDecode(_image); }
    bool lineDecoded(LVImageSource&, int row, const Color32* pixels) override
    {
        if (row < 0 || row >= _height)
            return true;
        std::copy_n(pixels, _width, rowPixels(row));
        for (int x = 0; x < _width; ++x)
            addToAverage(pixels[x]);
        // The target has seen no row yet, so it can't stop the source; its answers count only in
        // endDecode().
        return true;
    }
    void endDecode(LVImageSource&, bool failed) override
    {
        // Must wait for the last row, as the tables depend on the averages. With them each pixel
        // costs three lookups instead of the whole calculation.
        const std::array<ChannelTable, 3> tables = {channelTable(0), channelTable(1), channelTable(2)};
        for (int row = 0; row < _height; ++row) {
            Color32* pixels = rowPixels(row);
            std::transform(pixels, pixels + _width, pixels, [&](Color32 color) { return transformed(color, tables); });
            if (!_target.lineDecoded(_image, row, pixels))
                break;
        }
        _target.endDecode(_image, failed);
    }

private:
    using ChannelTable = std::array<uint8_t, 256>;

    Color32* rowPixels(int row) { return _pixels.get() + size_t(row) * size_t(_width); }

    void addToAverage(Color32 color)
    {
        constexpr uint32_t kHardlyVisible = 0xC0;
        // A transparency of 191 still counts, 192 doesn't, so that colours nobody sees don't shift
        // the average.
        if (transparencyOf(color) >= kHardlyVisible)
            return;
        for (int channel = 0; channel < 3; ++channel)
            _sums[channel] += uint64_t(channelOf(color, kChannelShifts[channel]));
        ++_count;
    }

    ChannelTable channelTable(int channel) const
    {
        // Without a visible pixel the middle value stands in, which also avoids dividing by 0.
        const int average = _count ? int(_sums[channel] / _count) : 128;
        // A byte of 32 becomes 256, which the shift by 8 below turns into a factor of 1.
        const int contrast = channelOf(_multiply, kChannelShifts[channel]) * 8;
        const int brightness = 2 * (channelOf(_add, kChannelShifts[channel]) - 128);
        ChannelTable table;
        // With an average of 100, a `multiply` byte of 64 and an `add` byte of 138, contrast is
        // 512 and brightness 20. A value of 150 becomes 100 + 100 + 20 = 220; a value of 20 would
        // be 100 - 160 + 20 = -40 and is clamped to 0.
        for (int value = 0; value < 256; ++value)
            table[size_t(value)] =
                uint8_t(std::clamp(average + ((contrast * (value - average)) >> 8) + brightness, 0, 255));
        return table;
    }

    static Color32 transformed(Color32 color, const std::array<ChannelTable, 3>& tables)
    {
        if (transparencyOf(color) == 255)
            return color;
        return (color & 0xFF000000) | Color32(tables[0][(color >> 16) & 0xFF]) << 16 |
               Color32(tables[1][(color >> 8) & 0xFF]) << 8 | tables[2][color & 0xFF];
    }

    LVColorTransformImgSource& _image;
    Color32 _add;
    Color32 _multiply;
    int _width;
    int _height;
    PixelArray<Color32> _pixels;
    uint64_t _sums[3] = {}; // red, green and blue of the pixels that can be seen
    uint64_t _count = 0;
    LVImageDecoderCallback& _target;
};

// -- opacity ----------------------------------------------------------------------------------------------------------

class FadedRows : public LVImageDecoderCallback {
public:
    FadedRows(LVAlphaTransformImgSource& image, uint32_t opacity, PixelArray<Color32> pixels,
              LVImageDecoderCallback& target)
        : _image(image), _opacity(opacity), _width(image.imageWidth()), _pixels(std::move(pixels)), _target(target)
    {
    }

    void beginDecode(LVImageSource&) override { _target.beginDecode(_image); }
    bool lineDecoded(LVImageSource&, int row, const Color32* pixels) override
    {
        // The source's row is const, so the result goes into a row of our own, used again for the
        // next one.
        std::transform(pixels, pixels + _width, _pixels.get(), [this](Color32 color) { return faded(color); });
        // Hands the target's answer back, so that it can stop the source early.
        return _target.lineDecoded(_image, row, _pixels.get());
    }
    void endDecode(LVImageSource&, bool failed) override { _target.endDecode(_image, failed); }

private:
    Color32 faded(Color32 color) const
    {
        // The two opacities are multiplied, and 127 is added for rounding. With _opacity 128, a
        // transparency of 55 is an opacity of 200, which becomes 25727 / 255 = 100, so a
        // transparency of 155. With 255 each opacity stays exactly as it was.
        const uint32_t opacity = ((255 - transparencyOf(color)) * _opacity + 127) / 255;
        return (color & kRgbBits) | (255 - opacity) << 24;
    }

    LVAlphaTransformImgSource& _image;
    uint32_t _opacity;
    int _width;
    PixelArray<Color32> _pixels; // of the row that is passed on
    LVImageDecoderCallback& _target;
};

} // namespace

bool LVColorTransformImgSource::decodeTo(LVImageDecoderCallback* callback)
{
    if (!callback)
        return _source->decodeTo(nullptr);
    // The size must be known by now, as it fixes the buffer; an image from a stream has 0 x 0
    // until its header was read.
    PixelArray<Color32> pixels = allocatePixels<Color32>(imageWidth(), imageHeight());
    if (!pixels)
        return false;
    ColorTransformedRows rows(*this, _add, _multiply, std::move(pixels), *callback);
    return _source->decodeTo(&rows);
}

// Turns transparency into opacity: alpha 0 gives 255. Values out of range are clamped first, so
// 300 counts as 255 and gives 0.
LVAlphaTransformImgSource::LVAlphaTransformImgSource(const ImageSourceRef& source, int alpha)
    : _source(source), _opacity(255 - uint32_t(std::clamp(alpha, 0, 255)))
{
}

bool LVAlphaTransformImgSource::decodeTo(LVImageDecoderCallback* callback)
{
    if (!callback)
        return _source->decodeTo(nullptr);
    PixelArray<Color32> pixels = allocatePixels<Color32>(imageWidth(), 1);
    if (!pixels)
        return false;
    FadedRows rows(*this, _opacity, std::move(pixels), *callback);
    return _source->decodeTo(&rows);
}
