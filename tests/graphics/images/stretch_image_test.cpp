/*
 * Checks for each stretch mode which source column or row lands at each place of the result.
 * makeImage stores a pixel's own position as its colour, so a decoded pixel tells where it was
 * taken from. Columns and rows have separate tables because Split, Scale and Tile choose
 * differently in the two directions. The last tests nest one stretched image in another and try
 * sizes that leave nothing to draw.
 */
#include "graphics/images/stretch_image.h"

#include <gtest/gtest.h>

#include "support/decoded_image.h"
#include "support/synthetic_image.h"

namespace {

using enum ImageStretch;

constexpr int kEmpty = -1; // no pixel of the source

// Each pixel tells where it stands.
ImageSourceRef makeImage(int width, int height)
{
    // Column in the second lowest byte, row in the lowest: pixel (2, 1) is 0x0201.
    return ImageSourceRef(new SyntheticImage(width, height, [](int x, int y) { return uint32_t(x << 8 | y); }));
}

TEST(StretchImage, BuildsEachColumn)
{
    // Split repeats the column at the split until the width is filled; if the result is too
    // narrow, the left part has priority, so 10 to 6 keeps 0 to 4 and one column from the right
    // edge. Scale takes x * 10 / 4 rounded down, giving 0, 2, 5, 7. Tile starts the picture at the
    // split, so place 0 with split 1 shows column 3.
    struct {
        int sourceWidth;
        int width;
        ImageStretch mode;
        int split;
        std::vector<int> columns;
    } const cases[] = {
        {4, 3, Keep, -1, {0, 1, 2}},
        {4, 6, Keep, -1, {0, 1, 2, 3, kEmpty, kEmpty}},
        {10, 14, Split, 5, {0, 1, 2, 3, 4, 5, 5, 5, 5, 5, 6, 7, 8, 9}},
        {4, 6, Split, 0, {0, 0, 0, 1, 2, 3}},
        {4, 6, Split, 3, {0, 1, 2, 3, 3, 3}},
        {4, 6, Split, 4, {0, 1, 2, 2, 2, 3}}, // outside: the middle
        {4, 6, Split, -1, {0, 1, 2, 2, 2, 3}},
        {4, 4, Split, 1, {0, 1, 2, 3}},
        {10, 6, Split, 5, {0, 1, 2, 3, 4, 9}},
        {10, 3, Split, 5, {0, 1, 2}},
        {3, 7, Scale, -1, {0, 0, 0, 1, 1, 2, 2}},
        {10, 4, Scale, -1, {0, 2, 5, 7}},
        {4, 6, Tile, 1, {3, 0, 1, 2, 3, 0}},
        {4, 6, Tile, 0, {0, 1, 2, 3, 0, 1}},
        {4, 3, Tile, 9, {3, 0, 1}},
        {4, 5, Tile, -1, {2, 3, 0, 1, 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << int(c.mode) << " from " << c.sourceWidth << " to " << c.width
                                        << ", split at " << c.split);
        // Rows are kept as they are, and there are two of them so that a mix-up between rows would
        // show.
        const DecodedImage image(
            makeStretchImageSource(makeImage(c.sourceWidth, 2), c.width, 2, c.mode, Keep, c.split, -1));
        EXPECT_TRUE(image.succeeded);
        for (int y = 0; y < 2; ++y) {
            for (int x = 0; x < c.width; ++x) {
                const int column = c.columns[size_t(x)];
                // Places without a source column are delivered as fully transparent pixels.
                EXPECT_EQ(image.at(x, y), column == kEmpty ? 0xFFFFFFFF : uint32_t(column << 8 | y)) << "column " << x;
            }
        }
    }
}

TEST(StretchImage, BuildsEachRow)
{
    // When Split lacks height, the lower part has priority, unlike the left part of the columns:
    // 10 to 6 ends with all of 6 to 9. Scale takes the last source row that falls on a place, so
    // 10 to 5 gives 1, 3, 5, 7, 9. Tile adds the split instead of subtracting it: place 0 with
    // split 9 shows row 9 % 4 = 1.
    struct {
        int sourceHeight;
        int height;
        ImageStretch mode;
        int split;
        std::vector<int> rows;
    } const cases[] = {
        {4, 3, Keep, -1, {0, 1, 2}},
        {4, 6, Keep, -1, {0, 1, 2, 3, kEmpty, kEmpty}},
        {10, 14, Split, 5, {0, 1, 2, 3, 4, 5, 5, 5, 5, 5, 6, 7, 8, 9}},
        {4, 4, Split, 1, {0, 1, 2, 3}},
        {10, 9, Split, 5, {0, 1, 2, 3, 4, 6, 7, 8, 9}},
        {10, 6, Split, 5, {0, 1, 6, 7, 8, 9}},
        {10, 3, Split, 5, {7, 8, 9}},
        {10, 2, Split, 9, {0, 1}}, // nothing stands below the split
        {10, 5, Scale, -1, {1, 3, 5, 7, 9}},
        {3, 7, Scale, -1, {0, 0, 1, 1, 2, 2, 2}},
        {4, 6, Tile, 1, {1, 2, 3, 0, 1, 2}},
        {4, 6, Tile, 0, {0, 1, 2, 3, 0, 1}},
        {4, 3, Tile, 9, {1, 2, 3}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << int(c.mode) << " from " << c.sourceHeight << " to " << c.height
                                        << ", split at " << c.split);
        const DecodedImage image(
            makeStretchImageSource(makeImage(2, c.sourceHeight), 2, c.height, Keep, c.mode, -1, c.split));
        // rows holds each row number once while rowOrder lists each arrival, so a repeated row
        // makes the two sizes differ.
        EXPECT_EQ(image.rowOrder.size(), image.rows.size()) << "a row came twice";
        for (int y = 0; y < c.height; ++y) {
            const int row = c.rows[size_t(y)];
            // Rows without a source are not delivered at all. The ASSERT also stops the test
            // before a missing row is looked up below.
            ASSERT_EQ(image.rows.count(y), row == kEmpty ? 0u : 1u) << "row " << y;
            if (row != kEmpty) {
                EXPECT_EQ(image.at(1, y), uint32_t(1 << 8 | row)) << "row " << y;
            }
        }
    }
}

TEST(StretchImage, StretchesStretchedImages)
{
    const ImageSourceRef scaled = makeStretchImageSource(makeImage(2, 2), 4, 4, Scale, Scale);
    const DecodedImage image(makeStretchImageSource(scaled, 9, 9, Tile, Tile, 0, 0));
    // However deep the nesting, the receiver must see one beginning and one end.
    EXPECT_EQ(image.beginCount, 1);
    EXPECT_EQ(image.endCount, 1);
    for (int y = 0; y < 9; ++y) {
        // Scaling from 2 to 4 doubles each pixel and the tiles repeat after 4: place 7 gives 7 % 4
        // = 3, then 3 / 2 = 1.
        for (int x = 0; x < 9; ++x)
            EXPECT_EQ(image.at(x, y), uint32_t(x % 4 / 2 << 8 | y % 4 / 2));
    }
}

TEST(StretchImage, DrawsNothingWithoutPixels)
{
    // The last size has an area, but is too wide to be drawn.
    const Point sizes[] = {{0, 0}, {0, 3}, {3, 0}, {-3, 3}, {3, -3}, {2000000000, 3}};
    for (const ImageStretch mode : {Keep, Split, Scale, Tile}) {
        for (const Point& size : sizes) {
            EXPECT_TRUE(DecodedImage(makeStretchImageSource(makeImage(3, 3), size.x, size.y, mode, mode)).rows.empty());
            // The same sizes serve as empty sources, except the huge one, which would have pixels;
            // negative values become 0.
            if (size.x < 4) {
                const ImageSourceRef empty = makeImage(std::max(size.x, 0), std::max(size.y, 0));
                EXPECT_TRUE(DecodedImage(makeStretchImageSource(empty, 3, 3, mode, mode, 1, 1)).rows.empty());
            }
        }
    }
    EXPECT_FALSE(makeStretchImageSource({}, 3, 3, Scale, Scale));
}

} // namespace
