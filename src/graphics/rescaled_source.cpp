#include "graphics/rescaled_source.h"

#include <algorithm>

#include "graphics/draw_buf.h"
#include "graphics/pixel_math.h"

namespace {

// Positions in the source are in 1/16 pixel.
int sourcePosition(int position, int sourceLength, int length)
{
    return int(int64_t(position) * sourceLength * 16 / length);
}

} // namespace

RescaledSource::RescaledSource(const LVDrawBuf& source, int width, int height)
    : _source(source), _sourceWidth(source.bufferWidth()), _sourceHeight(source.bufferHeight()), _width(width),
      _height(height), _averaged(width < _sourceWidth && height < _sourceHeight)
{
}

void RescaledSource::readRow(int y, int first, int end, Color32* colors)
{
    if (first >= end)
        return;
    if (_sourceWidth < 1 || _sourceHeight < 1)
        std::fill_n(colors, end - first, 0);
    else if (_averaged)
        averageRow(y, first, end, colors);
    else
        interpolateRow(y, first, end, colors);
}

const Color32* RescaledSource::sourceRow(int y)
{
    Row& row = _rows[y & 1]; // two neighbours are never in each other's place
    if (row.y != y) {
        row.colors.resize(size_t(_sourceWidth));
        _source.readRowColors(y, row.colors.data());
        row.y = y;
    }
    return row.colors.data();
}

void RescaledSource::interpolateRow(int y, int first, int end, Color32* colors)
{
    const int y16 = sourcePosition(y, _sourceHeight, _height);
    const Color32* top = sourceRow(y16 / 16);
    const Color32* bottom = sourceRow(std::min(y16 / 16 + 1, _sourceHeight - 1));
    const uint32_t fy = y16 % 16;

    for (int x = first; x < end; ++x) {
        const int x16 = sourcePosition(x, _sourceWidth, _width);
        const int left = x16 / 16;
        const int right = std::min(left + 1, _sourceWidth - 1);
        const uint32_t fx = x16 % 16;
        *colors++ = interpolateColors(top[left], top[right], bottom[left], bottom[right], fx, fy);
    }
}

// Each source row is summed up for every column, then added with the part of its height that the picture's row covers.
void RescaledSource::averageRow(int y, int first, int end, Color32* colors)
{
    const int top = sourcePosition(y, _sourceHeight, _height);
    const int bottom = sourcePosition(y + 1, _sourceHeight, _height);
    _sums.assign(size_t(end - first) * 3, 0);

    for (int row = top / 16; row * 16 < bottom; ++row) {
        const Color32* pixels = sourceRow(row);
        const uint64_t rowWeight = uint64_t(std::min(bottom, row * 16 + 16) - std::max(top, row * 16));
        uint64_t* sums = _sums.data();
        for (int x = first; x < end; ++x, sums += 3) {
            const int left = sourcePosition(x, _sourceWidth, _width);
            const int right = sourcePosition(x + 1, _sourceWidth, _width);
            uint32_t red = 0;
            uint32_t green = 0;
            uint32_t blue = 0;
            for (int column = left / 16; column * 16 < right; ++column) {
                const uint32_t weight = uint32_t(std::min(right, column * 16 + 16) - std::max(left, column * 16));
                const Color32 color = pixels[column];
                red += ((color >> 16) & 0xFF) * weight;
                green += ((color >> 8) & 0xFF) * weight;
                blue += (color & 0xFF) * weight;
            }
            sums[0] += red * rowWeight;
            sums[1] += green * rowWeight;
            sums[2] += blue * rowWeight;
        }
    }

    const uint64_t* sums = _sums.data();
    for (int x = first; x < end; ++x, sums += 3) {
        const int width = sourcePosition(x + 1, _sourceWidth, _width) - sourcePosition(x, _sourceWidth, _width);
        const uint64_t area = uint64_t(width) * uint64_t(bottom - top);
        *colors++ = Color32(sums[0] / area << 16 | sums[1] / area << 8 | sums[2] / area);
    }
}
