/*
 * Turns rows of a source buffer into rows of a picture of another size. The constructor works out
 * where the columns begin; readRow then blends four neighbouring pixels or averages the area that
 * a pixel covers. Both ways fetch source rows through a cache of two, so going through the picture
 * in order avoids reading a source row again.
 */
#include "graphics/rescaled_source.h"

#include <algorithm>

#include "graphics/draw_buf.h"
#include "graphics/pixel_math.h"

namespace {

int sourcePosition(int position, int sourceLength, int length)
{
    // The product is taken in 64 bits, as two lengths times 16 can pass the range of int. With 100
    // source pixels shown on 30, position 1 gives 1600 / 30 = 53: pixel 3, and 5/16 into it.
    return int(int64_t(position) * sourceLength * 16 / length);
}

} // namespace

RescaledSource::RescaledSource(const LVDrawBuf& source, const Rect& place, const Rect& visible)
    : _source(source), _sourceWidth(source.bufferWidth()), _sourceHeight(source.bufferHeight()), _place(place),
      _averaged(place.width() < _sourceWidth && place.height() < _sourceHeight)
{
    _columns.reserve(size_t(visible.width()) + 1);
    // The end of the last column is stored too, since a column ends where the next one begins.
    for (int x = visible.left; x <= visible.right; ++x)
        _columns.push_back(sourcePosition(x - place.left, _sourceWidth, place.width()));
}

int RescaledSource::sourceTopOf(int y) const
{
    return sourcePosition(y - _place.top, _sourceHeight, _place.height());
}

void RescaledSource::readRow(int y, Color32* colors)
{
    if (_averaged)
        averageRow(y, colors);
    else
        interpolateRow(y, colors);
}

const Color32* RescaledSource::sourceRow(int y)
{
    Row& row = _rows[y & 1]; // two neighbours are never in each other's place
    // A slot starts with y = -1, so its first use reads the source. The pointer returned holds its
    // row until another one of the same parity is asked for.
    if (row.y != y) {
        row.colors.resize(size_t(_sourceWidth));
        _source.readRowColors(y, row.colors.data());
        row.y = y;
    }
    return row.colors.data();
}

void RescaledSource::interpolateRow(int y, Color32* colors)
{
    const int y16 = sourceTopOf(y);
    const Color32* top = sourceRow(y16 / 16);
    // The last source row has none below it and is blended with itself; the last column is treated
    // alike.
    const Color32* bottom = sourceRow(std::min(y16 / 16 + 1, _sourceHeight - 1));
    const uint32_t fy = y16 % 16;

    for (size_t i = 0; i + 1 < _columns.size(); ++i) {
        const int left = _columns[i] / 16;
        const int right = std::min(left + 1, _sourceWidth - 1);
        const uint32_t fx = _columns[i] % 16;
        colors[i] = interpolateColors(top[left], top[right], bottom[left], bottom[right], fx, fy);
    }
}

// Each source row is summed up for every column, then added with the part of its height that the picture's row covers.
void RescaledSource::averageRow(int y, Color32* colors)
{
    const int top = sourceTopOf(y);
    // The end is the start of the next row, so rows meet without a gap or an overlap.
    const int bottom = sourceTopOf(y + 1);
    const size_t columnCount = _columns.size() - 1;
    _sums.assign(columnCount * 3, 0);

    for (int row = top / 16; row * 16 < bottom; ++row) {
        const Color32* pixels = sourceRow(row);
        // From 53 to 106, rows 3 to 6 weigh 11, 16, 16 and 10, together 53.
        const uint64_t rowWeight = uint64_t(std::min(bottom, row * 16 + 16) - std::max(top, row * 16));
        uint64_t* sums = _sums.data();
        for (size_t i = 0; i < columnCount; ++i, sums += 3) {
            const int left = _columns[i];
            const int right = _columns[i + 1];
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
    for (size_t i = 0; i < columnCount; ++i, sums += 3) {
        // The weights add up to this area, which keeps the averages within 0 to 255. It can't be
        // 0: both sides shrink, so a pixel spans at least 16 units each way.
        const uint64_t area = uint64_t(_columns[i + 1] - _columns[i]) * uint64_t(bottom - top);
        colors[i] = Color32(sums[0] / area << 16 | sums[1] / area << 8 | sums[2] / area);
    }
}
