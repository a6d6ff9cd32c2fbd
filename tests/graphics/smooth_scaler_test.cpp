/*
 * Checks the smooth scaler against PlainScaler, a slow model that works out one channel of one
 * pixel at a time. Both have to agree bit for bit, so the model repeats the fixed-point rounding
 * and not just the idea. SmoothRowScaler, which is handed its source rows as it needs them, must
 * then give the same picture as qSmoothScaleImage. Last come exact small pictures and sizes that
 * have to be refused.
 */
#include "graphics/smooth_scaler.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// One channel, pixel by pixel and as plainly as can be.
class PlainScaler {
public:
    PlainScaler(std::vector<uint32_t> source, int sourceWidth, int sourceHeight, int width, int height)
        : _source(std::move(source)), _sourceWidth(sourceWidth), _sourceHeight(sourceHeight), _width(width),
          _height(height)
    {
    }

    // Each direction is treated by itself: one that shrinks sums up the source pixels it covers,
    // and one that keeps its size or grows mixes two neighbours. The order of the two steps
    // matters, because each of them rounds.
    uint32_t pixel(int x, int y) const
    {
        const bool widens = _width >= _sourceWidth;
        const bool heightens = _height >= _sourceHeight;
        const auto at = [&](int column, int row) { return _source[size_t(row * _sourceWidth + column)]; };
        if (widens && heightens) {
            return mixed(x, _sourceWidth, _width, [&](int column) {
                return mixed(y, _sourceHeight, _height, [&](int row) { return at(column, row); });
            });
        }
        if (widens) {
            // The weights of a sum total 1 << 14, so the final shift brings the value back to
            // 0..255.
            return mixed(x, _sourceWidth, _width,
                         [&](int column) {
                             return summed(y, _sourceHeight, _height, [&](int row) { return at(column, row); });
                         }) >>
                   14;
        }
        const auto rowSum = [&](int row) {
            return summed(x, _sourceWidth, _width, [&](int column) { return at(column, row); });
        };
        if (heightens)
            return mixed(y, _sourceHeight, _height, rowSum) >> 14;
        // Two sums would scale the value by 28 bits, and 255 << 28 does not fit into 32. Dropping
        // 4 bits after the row sum leaves 10 + 14 = 24 bits, which just fits.
        return summed(y, _sourceHeight, _height, [&](int row) { return rowSum(row) >> 4; }) >> 24;
    }

private:
    template <class Value>
    static uint32_t mixed(int i, int64_t sourceLength, int64_t length, Value value)
    {
        // The position is in 1/65536 of a source pixel and matches the centres of old and new
        // pixels. From 13 to 40 the first is 10649 - 32768 = -22119 and the step 21299, so pixel 2
        // lies at 20479 and gives its right neighbour a weight of 20479 >> 8 = 79 out of 256.
        const int64_t position = (sourceLength << 15) / length - 0x8000 + i * ((sourceLength << 16) / length);
        const int index = position < 0 ? 0 : int(position >> 16);
        // Before the first centre and from the last pixel on, the weight is zero, so that
        // value(index + 1) is never read beyond the end.
        const uint32_t weight = position < 0 || index >= sourceLength - 1 ? 0 : (position >> 8) & 0xFF;
        return weight ? (value(index) * (256 - weight) + value(index + 1) * weight) >> 8 : value(index);
    }

    template <class Value>
    static uint32_t summed(int i, int64_t sourceLength, int64_t length, Value value)
    {
        const int64_t position = i * ((sourceLength << 16) / length);
        // The share of a fully covered source pixel, out of 16384. From 13 to 5 it is 6302. Pixel
        // 1 starts at 2.6, so source pixel 2 gets 2520, pixels 3 and 4 get 6302 each, and pixel 5
        // gets the remaining 1260.
        const uint32_t whole = uint32_t(((length << 14) + sourceLength - 1) / sourceLength);
        const uint32_t first = uint32_t((0x10000 - (position & 0xFFFF)) * whole >> 16);
        int index = int(position >> 16);
        uint32_t sum = value(index) * first;
        uint32_t rest = 16384 - first;
        // The comparison is strict, so something is left for the last pixel and the unsigned rest
        // cannot wrap around.
        for (; rest > whole; rest -= whole)
            sum += value(++index) * whole;
        // The last pixel takes whatever remains, which makes the weights total exactly 16384
        // despite rounding.
        return sum + value(++index) * rest;
    }

    std::vector<uint32_t> _source;
    int _sourceWidth;
    int _sourceHeight;
    int _width;
    int _height;
};

TEST(SmoothScaler, ScalesEachChannelInEveryDirection)
{
    constexpr int kWidth = 13;
    constexpr int kHeight = 9;
    std::vector<Color32> source(kWidth * kHeight);
    uint32_t seed = 1;
    for (Color32& color : source)
        color = seed = seed * 1664525 + 1013904223;

    // Both lists hold sizes below, at and above that of the source, so all four branches of
    // PlainScaler::pixel are compared.
    for (const int width : {1, 2, 5, 12, 13, 14, 40}) {
        for (const int height : {1, 4, 8, 9, 10, 31}) {
            SCOPED_TRACE(testing::Message() << width << " x " << height);
            const PixelArray<Color32> scaled = qSmoothScaleImage(source.data(), kWidth, kHeight, false, width, height);
            ASSERT_TRUE(scaled);
            for (const int shift : {0, 8, 16, 24}) {
                std::vector<uint32_t> channel;
                for (const Color32 color : source)
                    channel.push_back(color >> shift & 0xFF);
                const PlainScaler plain(channel, kWidth, kHeight, width, height);
                for (int y = 0; y < height; ++y) {
                    for (int x = 0; x < width; ++x)
                        ASSERT_EQ(scaled[size_t(y * width + x)] >> shift & 0xFF, plain.pixel(x, y)) << x << ", " << y;
                }
            }
        }
    }
}

TEST(SmoothScaler, RowByRowGivesTheSamePicture)
{
    constexpr int kWidth = 3;
    constexpr int kHeight = 1001;
    std::vector<Color32> source(kWidth * kHeight);
    uint32_t seed = 1;
    for (Color32& color : source)
        color = seed = seed * 1664525 + 1013904223;

    for (const int width : {2, 5}) {
        for (const int height : {1, 2, 7, 333, 501, 1000, 1001, 1500}) {
            const auto scaler = SmoothRowScaler::create(kWidth, kHeight, width, height, true);
            std::vector<Color32> rows(size_t(width * height));
            // The count of given rows carries on from one output row to the next. Source rows are
            // handed over once and in order, and those up to lastSourceRowFor(y) must be in place
            // before scaleRow(y).
            for (int y = 0, given = 0; y < height; ++y) {
                for (; given <= scaler->lastSourceRowFor(y); ++given)
                    std::copy_n(&source[size_t(given * kWidth)], kWidth, scaler->placeOfSourceRow(given));
                scaler->scaleRow(y, &rows[size_t(y * width)]);
            }
            const PixelArray<Color32> whole = qSmoothScaleImage(source.data(), kWidth, kHeight, false, width, height);
            EXPECT_TRUE(std::equal(rows.begin(), rows.end(), whole.get())) << width << " x " << height;
        }
    }
}

TEST(SmoothScaler, KeepsWhatItCan)
{
    const Color32 pairs[] = {0xFF000000, 0x00204060, 0x10203040, 0x30405060};
    const PixelArray<Color32> halved = qSmoothScaleImage(pairs, 4, 1, false, 2, 1);
    // The top byte is averaged like the others: 0xFF and 0x00 give 0x7F, as 0x20 and 0x00 give
    // 0x10.
    EXPECT_EQ(halved[0], 0x7F102030u);
    EXPECT_EQ(halved[1], 0x20304050u);

    const PixelArray<Color32> same = qSmoothScaleImage(pairs, 2, 2, false, 2, 2);
    EXPECT_TRUE(std::equal(pairs, pairs + 4, same.get()));

    // With true the top byte of the source, 0x10, is not kept but comes out as 0xFF.
    const PixelArray<Color32> opaque = qSmoothScaleImage(pairs + 2, 1, 1, true, 3, 3);
    for (int i = 0; i < 9; ++i)
        EXPECT_EQ(opaque[size_t(i)], 0xFF203040u);
}

TEST(SmoothScaler, RefusesWhatHasNoSize)
{
    const Color32 color = 0;
    EXPECT_FALSE(qSmoothScaleImage(nullptr, 1, 1, false, 4, 4));
    EXPECT_FALSE(qSmoothScaleImage(&color, 0, 1, false, 4, 4));
    EXPECT_FALSE(qSmoothScaleImage(&color, 1, 1, false, 0, 4));
    EXPECT_FALSE(qSmoothScaleImage(&color, 1, 1, false, 4, -1));
    // 2^40 pixels are more than a 32-bit count can hold.
    EXPECT_FALSE(qSmoothScaleImage(&color, 1, 1, false, 1 << 20, 1 << 20));
}

} // namespace
