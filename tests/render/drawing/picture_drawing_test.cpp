/*
 * Draws a picture of a book into a buffer of its own size and compares the outcome as text. One
 * test draws the same pixels with black ink on white paper and then with the colours exchanged.
 * The other gives pictures an empty row of pixels and counts the rows in which something is drawn
 * in their place.
 */
#include "render/drawing/picture_drawing.h"

#include "graphics/color_draw_buf.h"
#include "support/book_picture.h"
#include "support/gray_pictures.h"
#include "support/styled_document.h"

namespace {

constexpr Color32 kClear = 0xFF000000;
constexpr Color32 kRed = 0xFF0000;

std::string drawn(int width, int height, const std::vector<Color32>& row, Color32 ink, Color32 paper)
{
    const StyledDocument book("<img id='x' src='picture'/>", "", {.fontSize = 8});
    book->objectImageCache().set(U"picture", ImageSourceRef(new BookPicture(width, height, row)));
    LVColorDrawBuf buffer(width, height, 32);
    buffer.clearTo(paper);
    buffer.setBackground(paper);
    buffer.setForeground(ink);
    drawPicture(book.byId("x"), buffer, buffer.fullRect());
    return pictureOf(buffer);
}

TEST(PictureDrawing, WhatWasDrawnForWhitePaperIsSeenOnBlack)
{
    // Clear and black pixels alone are turned into white on black. With a red or gray pixel among
    // them the picture keeps its colours and its clear parts become white, and one without clear
    // pixels is drawn unchanged.
    const struct {
        std::vector<Color32> row;
        const char* onWhite;
        const char* onBlack;
    } cases[] = {
        {{kClear, 0, kClear, kClear}, " #  \n", "# ##\n"},    {{kClear, kClear, kClear, kClear}, "    \n", "####\n"},
        {{kClear, kRed, kClear, kClear}, " #  \n", " #  \n"}, {{kClear, 0, 0, 0x808080}, " ##:\n", " ##:\n"},
        {{0, 0x808080, 0xFFFFFF, 0}, "#: #\n", "#: #\n"},
    };
    for (const auto& [row, onWhite, onBlack] : cases) {
        EXPECT_EQ(drawn(4, 1, row, kBlackColor, kWhiteColor), onWhite);
        EXPECT_EQ(drawn(4, 1, row, kWhiteColor, kBlackColor), onBlack);
    }
}

TEST(PictureDrawing, TellsThatAPictureCannotBeDecoded)
{
    const auto inkRows = [](int width, int height) {
        const std::string picture = drawn(width, height, {}, kWhiteColor, kBlackColor);
        int rows = 0;
        // Skips the first and last column, so the sides of the frame do not count and its top and
        // bottom edges make 2 rows.
        for (size_t start = 0; start < picture.size(); start += size_t(width) + 1)
            rows += picture.substr(start + 1, size_t(width) - 2).find('#') != std::string::npos;
        return rows;
    };
    constexpr int kFrame = 2;
    EXPECT_GT(inkRows(300, 100), kFrame);
    EXPECT_EQ(inkRows(20, 10), kFrame);
}

} // namespace
