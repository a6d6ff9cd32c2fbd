#include "graphics/smooth_scaler.h"

#include <algorithm>
#include <cstdio>
#include <vector>

namespace {

// The channels of a pixel, scaled together.
using Channels = uint32_t __attribute__((vector_size(16)));

Channels toChannels(Color32 color)
{
    return Channels{color & 0xFF, (color >> 8) & 0xFF, (color >> 16) & 0xFF, color >> 24};
}

Color32 toColor(Channels channels)
{
    return channels[0] | channels[1] << 8 | channels[2] << 16 | channels[3] << 24;
}

// Between two neighbours, by the weight of the second out of 256. Exact for channels of up to 24 bits.
Channels mix(Channels a, Channels b, uint32_t weight)
{
    return (a * (256 - weight) + b * weight) >> 8;
}

// Where the pixels of the result lie on one axis of the source.
class Axis {
public:
    Axis(int sourceLength, int length);

    bool grows() const { return _grows; }

    // On a growing axis: a pixel is a mix of source pixel `index` and the next one, which isn't read at weight 0.
    struct Step {
        int index;
        uint32_t weight;
    };
    const Step& operator[](int i) const { return _steps[size_t(i)]; }

    // On a shrinking axis: a pixel is the sum of the source pixels that it covers, with weights that add up to 1 << 14.
    static constexpr int kWeightBits = 14;
    template <class Add>
    void forEachCovered(int i, Add add) const
    {
        const Step& step = _steps[size_t(i)]; // the weight is that of the first pixel, which it may cover partly
        int index = step.index;
        add(index, step.weight);
        uint32_t rest = (1u << kWeightBits) - step.weight;
        for (; rest > _wholeWeight; rest -= _wholeWeight)
            add(++index, _wholeWeight);
        if (rest > 0)
            add(++index, rest);
    }

    int lastCovered(int i) const
    {
        int last = _steps[size_t(i)].index;
        if (_grows)
            return last + (_steps[size_t(i)].weight > 0);
        forEachCovered(i, [&last](int index, uint32_t) { last = index; });
        return last;
    }

private:
    bool _grows;
    uint32_t _wholeWeight; // of a source pixel that is covered whole
    std::vector<Step> _steps;
};

Axis::Axis(int sourceLength, int length)
    : _grows(length >= sourceLength),
      _wholeWeight(uint32_t(((int64_t(length) << kWeightBits) + sourceLength - 1) / sourceLength))
{
    const int64_t increment = (int64_t(sourceLength) << 16) / length;
    // Growing pictures are sampled at the middle of each pixel.
    int64_t position = _grows ? (int64_t(sourceLength) << 15) / length - 0x8000 : 0;
    _steps.reserve(size_t(length));
    for (int i = 0; i < length; ++i, position += increment) {
        const int index = position < 0 ? 0 : int(position >> 16);
        if (!_grows)
            _steps.push_back({index, uint32_t((0x10000 - (position & 0xFFFF)) * _wholeWeight >> 16)});
        else if (position < 0 || index >= sourceLength - 1)
            _steps.push_back({index, 0});
        else
            _steps.push_back({index, uint32_t(position >> 8) & 0xFF});
    }
}

// Makes the rows of the result from the top. Works on the narrower of the two widths: rows are narrowed before they are
// put together, and widened after.
class SmoothScaler {
public:
    // `source` holds keptRows rows, and begins again with its first for the rows below.
    SmoothScaler(const Color32* source, int keptRows, int sourceWidth, int sourceHeight, int width, int height)
        : _source(source), _keptRows(keptRows), _sourceWidth(sourceWidth), _width(width), _columns(sourceWidth, width),
          _rows(sourceHeight, height)
    {
    }

    size_t offsetOfSourceRow(int y) const { return size_t(y % _keptRows) * size_t(_sourceWidth); }
    int lastSourceRowFor(int y) const { return _rows.lastCovered(y); }
    void scaleRow(int y, Color32* pixels)
    {
        if (_columns.grows())
            widenRow(y, pixels);
        else
            narrowRow(y, pixels);
    }

private:
    const Color32* sourceRow(int y) const { return _source + offsetOfSourceRow(y); }

    void widenRow(int y, Color32* pixels);
    void narrowRow(int y, Color32* pixels);
    const Channels* narrowedSourceRow(int y);

    const Color32* _source;
    int _keptRows;
    int _sourceWidth;
    int _width;
    Axis _columns;
    Axis _rows;

    std::vector<Channels> _line; // the row being put together
    struct NarrowedRow {
        int y = -1;
        std::vector<Channels> sums;
    };
    NarrowedRow _narrowed[2]; // the last two: neighbouring rows of the result share them
};

void SmoothScaler::widenRow(int y, Color32* pixels)
{
    _line.assign(size_t(_sourceWidth) + 1, Channels{}); // one more, read with weight 0
    int extraBits = 0;
    if (_rows.grows()) {
        const Axis::Step& step = _rows[y];
        const Color32* top = sourceRow(step.index);
        const Color32* bottom = step.weight > 0 ? sourceRow(step.index + 1) : top;
        for (int x = 0; x < _sourceWidth; ++x)
            _line[size_t(x)] = mix(toChannels(top[x]), toChannels(bottom[x]), step.weight);
    } else {
        extraBits = Axis::kWeightBits;
        _rows.forEachCovered(y, [this](int row, uint32_t weight) {
            const Color32* colors = sourceRow(row);
            for (int x = 0; x < _sourceWidth; ++x)
                _line[size_t(x)] += toChannels(colors[x]) * weight;
        });
    }
    for (int x = 0; x < _width; ++x) {
        const Axis::Step& step = _columns[x];
        const Channels* left = &_line[size_t(step.index)];
        pixels[x] = toColor(mix(left[0], left[1], step.weight) >> extraBits);
    }
}

void SmoothScaler::narrowRow(int y, Color32* pixels)
{
    if (_rows.grows()) {
        const Axis::Step& step = _rows[y];
        const Channels* top = narrowedSourceRow(step.index);
        const Channels* bottom = step.weight > 0 ? narrowedSourceRow(step.index + 1) : top;
        for (int x = 0; x < _width; ++x)
            pixels[x] = toColor(mix(top[x], bottom[x], step.weight) >> Axis::kWeightBits);
        return;
    }

    constexpr int kSpareBits = 4; // given up so that the sums of both axes fit 32 bits
    _line.assign(size_t(_width), Channels{});
    _rows.forEachCovered(y, [this](int row, uint32_t weight) {
        const Channels* sums = narrowedSourceRow(row);
        for (int x = 0; x < _width; ++x)
            _line[size_t(x)] += (sums[x] >> kSpareBits) * weight;
    });
    for (int x = 0; x < _width; ++x)
        pixels[x] = toColor(_line[size_t(x)] >> (2 * Axis::kWeightBits - kSpareBits));
}

const Channels* SmoothScaler::narrowedSourceRow(int y)
{
    NarrowedRow& row = _narrowed[y & 1];
    if (row.y != y) {
        row.y = y;
        row.sums.assign(size_t(_width), Channels{});
        const Color32* colors = sourceRow(y);
        for (int x = 0; x < _width; ++x) {
            Channels sum{};
            _columns.forEachCovered(x,
                                    [&](int column, uint32_t weight) { sum += toChannels(colors[column]) * weight; });
            row.sums[size_t(x)] = sum;
        }
    }
    return row.sums.data();
}

class ScalerWithRows : public SmoothRowScaler {
public:
    ScalerWithRows(PixelArray<Color32> rows, SmoothScaler scaler) : _rows(std::move(rows)), _scaler(std::move(scaler))
    {
    }

    Color32* placeOfSourceRow(int y) override { return _rows.get() + _scaler.offsetOfSourceRow(y); }
    int lastSourceRowFor(int y) const override { return _scaler.lastSourceRowFor(y); }
    void scaleRow(int y, Color32* pixels) override { _scaler.scaleRow(y, pixels); }

private:
    PixelArray<Color32> _rows;
    SmoothScaler _scaler; // reads them
};

} // namespace

std::unique_ptr<SmoothRowScaler> SmoothRowScaler::create(int sourceWidth, int sourceHeight, int width, int height,
                                                         bool rowsInOrder)
{
    constexpr int kPartlyCovered = 3; // a row at either end, and the rounding of the ratio
    const int keptRows = rowsInOrder ? std::min(sourceHeight / height + kPartlyCovered, sourceHeight) : sourceHeight;
    PixelArray<Color32> rows = allocatePixels<Color32>(sourceWidth, keptRows);
    if (!rows)
        return nullptr;
    SmoothScaler scaler(rows.get(), keptRows, sourceWidth, sourceHeight, width, height);
    return std::make_unique<ScalerWithRows>(std::move(rows), std::move(scaler));
}

PixelArray<Color32> qSmoothScaleImage(const Color32* source, int sourceWidth, int sourceHeight, bool forceOpaque,
                                      int width, int height)
{
    if (!source || sourceWidth < 1 || sourceHeight < 1 || width < 1 || height < 1)
        return nullptr;
    PixelArray<Color32> scaled = allocatePixels<Color32>(width, height);
    if (!scaled) {
        std::fputs("qSmoothScaleImage: out of memory, returning null!\n", stderr);
        return nullptr;
    }

    SmoothScaler scaler(source, sourceHeight, sourceWidth, sourceHeight, width, height);
    for (int y = 0; y < height; ++y)
        scaler.scaleRow(y, scaled.get() + size_t(y) * size_t(width));
    const size_t pixelCount = size_t(width) * size_t(height);
    for (size_t i = 0; forceOpaque && i < pixelCount; ++i)
        scaled[i] |= 0xFF000000;
    return scaled;
}
