/*
 * Holds gray pictures, one byte per pixel and rows without gaps, and draws, scales, turns and
 * saves them. Packed pixels of the device are spread out to this form on the way in, so the other
 * methods need not know about depths. Filling and copying first cut their area to the picture with
 * Area::within, so callers may pass areas that reach beyond its edges.
 */
#include "picture.h"

#include <png.h>

#include <algorithm>
#include <cstring>

namespace dravik {

namespace {

int pixelsPerByte(int depth)
{
    return depth == 1 || depth == 2 || depth == 4 ? 8 / depth : 1;
}

} // namespace

// Green weighs twice as much as red or blue: 0x00FF00 gives 510 / 4 = 127, 0xFF0000 gives 63 and
// white stays 255.
uint8_t grayOf(int color)
{
    return uint8_t((((color >> 16) & 0xFF) + 2 * ((color >> 8) & 0xFF) + (color & 0xFF)) / 4);
}

// Rounds up to whole bytes: 5 pixels of depth 2 need (5 + 3) / 4 = 2.
int packedRowBytes(int width, int depth)
{
    return (width + pixelsPerByte(depth) - 1) / pixelsPerByte(depth);
}

// Areas that merely touch have nothing in common and give the default Area.
Area Area::within(const Area& other) const
{
    const int left = std::max(x, other.x);
    const int top = std::max(y, other.y);
    const Area common{left, top, std::min(right(), other.right()) - left, std::min(bottom(), other.bottom()) - top};
    return common.width > 0 && common.height > 0 ? common : Area();
}

Picture::Picture(int width, int height)
    : _width(std::max(width, 0)), _height(std::max(height, 0)), _pixels(size_t(_width) * size_t(_height), kWhite)
{
}

Picture Picture::unpack(const uint8_t* bytes, int depth, int width, int height, int rowBytes)
{
    Picture picture(width, height);
    picture.drawPacked(picture.bounds(), bytes, depth, rowBytes);
    return picture;
}

// Unpacks by a table that holds the grays of each possible byte. The first pixel sits in the
// highest bits: at depth 2 the byte 0x1B gives 0, one third, two thirds and the whole of kWhite.
// Depth 3 has one pixel per byte, in the top three bits.
void Picture::drawPacked(const Area& area, const uint8_t* bytes, int depth, int rowBytes)
{
    constexpr size_t kMostPerByte = 8;
    depth = std::clamp(depth, 1, 8);
    const int perByte = pixelsPerByte(depth);
    const int white = (1 << depth) - 1;
    uint8_t grays[256][kMostPerByte] = {};
    for (int byte = 0; byte < 256; ++byte)
        for (int i = 0; i < perByte; ++i)
            grays[byte][i] = uint8_t(((byte >> (8 - depth * (i + 1))) & white) * kWhite / white);

    const Area visible = area.within(bounds());
    const int usedBytes = packedRowBytes(area.width, depth);
    // Each copy below writes kMostPerByte bytes even when fewer count, and the next one overwrites
    // the surplus. The spare room takes the surplus of the last.
    std::vector<uint8_t> unpacked(size_t(std::max(area.width, 0)) + kMostPerByte);
    for (int y = visible.y; y < visible.bottom(); ++y) {
        const uint8_t* source = bytes + size_t(y - area.y) * size_t(rowBytes);
        uint8_t* target = unpacked.data();
        for (int i = 0; i < usedBytes; ++i, target += perByte)
            memcpy(target, grays[source[i]], kMostPerByte);
        // The row is unpacked from its start and cut only here, because the visible part may begin
        // in the middle of a byte.
        memcpy(row(y) + visible.x, unpacked.data() + (visible.x - area.x), size_t(visible.width));
    }
}

void Picture::fill(const Area& area, uint8_t gray)
{
    const Area visible = area.within(bounds());
    for (int y = visible.y; y < visible.bottom(); ++y)
        std::fill_n(row(y) + visible.x, visible.width, gray);
}

void Picture::frame(const Area& area, int thickness, uint8_t gray)
{
    fill({area.x, area.y, area.width, thickness}, gray);
    fill({area.x, area.bottom() - thickness, area.width, thickness}, gray);
    fill({area.x, area.y, thickness, area.height}, gray);
    fill({area.right() - thickness, area.y, thickness, area.height}, gray);
}

// Opacity runs from 0 to 255: gray 0 at opacity 51 turns a pixel of 200 into 200 * 204 / 255 =
// 160.
void Picture::blend(int x, int y, uint8_t gray, int opacity)
{
    if (x < 0 || x >= _width || y < 0 || y >= _height)
        return;
    uint8_t& pixel = row(y)[x];
    pixel = uint8_t((gray * opacity + pixel * (255 - opacity)) / 255);
}

void Picture::draw(int x, int y, const Picture& source)
{
    const Area visible = Area{x, y, source._width, source._height}.within(bounds());
    for (int line = visible.y; line < visible.bottom(); ++line) // std::copy_n crawls under the address sanitizer
        memcpy(row(line) + visible.x, source.row(line - y) + (visible.x - x), size_t(visible.width));
}

// Where the area reaches beyond this picture, the part stays white.
Picture Picture::part(const Area& area) const
{
    Picture part(area.width, area.height);
    part.draw(-area.x, -area.y, *this);
    return part;
}

Picture Picture::scaled(int width, int height) const
{
    if (width == _width && height == _height)
        return *this;
    if (isEmpty() || width <= 0 || height <= 0)
        return Picture(width, height);
    // Each pass scales one direction and swaps the axes, so the second also puts the picture
    // upright again.
    return transposedAndScaled(width).transposedAndScaled(height);
}

// Each row becomes a column of the given height, each new pixel the mean of the stretch of the row that it covers.
// Along the row an old pixel is `height` units long and a new one `_width`.
Picture Picture::transposedAndScaled(int height) const
{
    Picture result(_height, height);
    uint8_t* const pixels = result._pixels.data();
    for (int y = 0; y < _height; ++y) {
        const uint8_t* source = row(y);
        int leftOfSource = height;
        for (int i = 0; i < height; ++i) {
            int sum = 0;
            int wanted = _width;
            // Pixels 30, 60, 90 scaled to two give (30 * 2 + 60 * 1) / 3 = 40 and (60 * 1 + 90 *
            // 2) / 3 = 80. A source pixel used up exactly is left behind only when the next new
            // pixel begins, so the pointer never passes the row's end.
            for (; wanted > leftOfSource; leftOfSource = height) {
                sum += *source++ * leftOfSource;
                wanted -= leftOfSource;
            }
            sum += *source * wanted;
            leftOfSource -= wanted;
            pixels[size_t(i) * size_t(_height) + size_t(y)] = uint8_t(sum / _width);
        }
    }
    return result;
}

Picture Picture::turnedLeft() const
{
    Picture result(_height, _width);
    // Turns counterclockwise: the top right pixel becomes the top left one.
    for (int y = 0; y < _height; ++y)
        for (int x = 0; x < _width; ++x)
            result.row(_width - 1 - x)[y] = row(y)[x];
    return result;
}

bool Picture::savePng(const std::string& path) const
{
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(_width);
    image.height = png_uint_32(_height);
    image.format = PNG_FORMAT_GRAY;
    image.flags = PNG_IMAGE_FLAG_FAST;
    // The row stride of 0 tells libpng that the rows follow one another without padding.
    return png_image_write_to_file(&image, path.c_str(), 0, _pixels.data(), 0, nullptr) != 0;
}

} // namespace dravik
