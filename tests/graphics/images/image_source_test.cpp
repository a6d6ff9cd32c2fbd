/*
 * Checks how an image source finds nine-patch marks, the black pixels in the outermost rows and
 * columns that tell which part may stretch and where the content goes. A synthetic 20 x 12 image
 * paints the marks of each case, and findNinePatchBorders turns them into two sets of distances
 * from the edges. The result stays with the image, where ninePatchInfo returns it without a new
 * search.
 */
#include "graphics/images/image_source.h"

#include <gtest/gtest.h>

#include "support/synthetic_image.h"

namespace {

// The top byte is transparency, so 0 there makes this an opaque black.
constexpr Color32 kMark = 0x00000000;
constexpr Color32 kNoMark = 0xFF000000; // as black, but invisible

// Both ends belong to the range, counted in pixels of the whole image with its border.
struct Marks {
    int first;
    int last;
    bool has(int position) const { return position >= first && position <= last; }
};
// The last position lies before the first, so has() is false everywhere.
constexpr Marks kNone = {0, -1};

TEST(NinePatch, FindsTheFrameInTheBorder)
{
    // Distances run left, top, right, bottom and are measured inside the border, in an area of 18
    // x 10. Top marks 5 to 10 give 5 - 1 = 4 on the left and 18 - 10 = 8 on the right; left marks
    // 3 to 7 give 2 above and 10 - 7 = 3 below. The bottom and right marks give the content in the
    // same way. Marks on the top or left alone are not enough.
    struct {
        Marks top;
        Marks left;
        Marks bottom;
        Marks right;
        bool isNinePatch;
        Rect frame;
        Rect content;
    } const cases[] = {
        {{5, 10}, {3, 7}, {2, 16}, {4, 9}, true, {4, 2, 8, 3}, {1, 3, 2, 1}},
        {{1, 18}, {1, 10}, {1, 18}, {1, 10}, true, {0, 0, 0, 0}, {0, 0, 0, 0}},
        {{5, 5}, {3, 3}, {1, 1}, {1, 1}, true, {4, 2, 13, 7}, {0, 0, 17, 9}},
        {{5, 10}, kNone, kNone, kNone, false, {}, {}},
        {kNone, {3, 7}, kNone, kNone, false, {}, {}},
        {{0, 0}, kNone, kNone, kNone, false, {}, {}},
        {{0, 19}, {0, 11}, {0, 19}, {0, 11}, false, {}, {}}, // a picture in a black frame
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "top marks from " << c.top.first << " to " << c.top.last);
        int decodedRows = 0;
        SyntheticImage image(20, 12, [&](int x, int y) {
            // Counts a row when its first pixel is asked for.
            decodedRows += x == 0;
            const bool isMark = (y == 0 && c.top.has(x)) || (x == 0 && c.left.has(y)) || (y == 11 && c.bottom.has(x)) ||
                                (x == 19 && c.right.has(y)) ||
                                (x > 0 && x < 19 && y > 0 && y < 11); // the picture itself is black
            return isMark ? kMark : kNoMark;
        });
        image.extraRows = 5; // to be ignored
        EXPECT_EQ(image.ninePatchInfo(), nullptr);
        const NinePatchInfo* info = image.findNinePatchBorders();
        EXPECT_EQ(info, image.ninePatchInfo());
        ASSERT_EQ(info != nullptr, c.isNinePatch);
        if (!info)
            continue;
        EXPECT_TRUE(info->frame == c.frame);
        EXPECT_TRUE(info->content == c.content);

        // The second call has to return the same object without decoding a single row.
        decodedRows = 0;
        EXPECT_EQ(image.findNinePatchBorders(), info);
        EXPECT_EQ(decodedRows, 0);
    }
}

} // namespace
