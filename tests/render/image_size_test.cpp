/*
 * Checks the width and height that a picture gets from its natural size, its style, its attributes
 * and the svg around it. sizeOf() builds a book around the markup, puts a picture of the wanted
 * natural size into the image cache under the name that the markup uses, and then asks for the
 * size of element x. imageSize() does so for a lone img with the given declarations.
 */
#include "render/image_size.h"

#include <gtest/gtest.h>

#include "style/style_metrics.h"
#include "support/book_picture.h"
#include "support/styled_document.h"

namespace {

using Size = std::pair<int, int>;

// In a container 1000 wide and of unknown height.
Size sizeOf(const std::string& markup, const std::string& css, Size natural = {400, 300})
{
    const StyledDocument book("<body>" + markup + "</body>", css, {.isXml = true});
    book->objectImageCache().set(U"picture", ImageSourceRef(new BookPicture(natural.first, natural.second)));
    Size size;
    // The -1 stands for the unknown height. A percentage has nothing to refer to there, so
    // `height: 50%` below counts as unset.
    EXPECT_TRUE(getStyledImageSize(book.byId("x"), size.first, size.second, 1000, -1));
    return size;
}

Size imageSize(const std::string& declarations, Size natural = {400, 300})
{
    return sizeOf("<img id='x' src='picture'/>", "img {" + declarations + "}", natural);
}

TEST(ImageSizeTest, KeepsTheShapeAsFarAsTheStyleAllows)
{
    // A side that is not given follows the other: 20% of 1000 is 200, and 200 * 300 / 400 = 150.
    // With both given, a limit shrinks both: 800 x 600 under a max-height of 300 becomes 400 x
    // 300. A width given alone stands against a limit on the height, so 800 x 100 loses the shape.
    // Of two upper limits the tighter one decides, of two lower ones the one that asks for more.
    const std::pair<std::string, Size> cases[] = {
        {"", {400, 300}},
        {"width: 100px; height: 50px", {100, 50}},
        {"width: 20%", {200, 150}},
        {"height: 30px", {40, 30}},
        {"height: 50%", {400, 300}},
        {"width: inherit; max-width: inherit", {400, 300}},
        {"width: 800px; max-width: 200px", {200, 150}},
        {"width: 800px; max-height: 100px", {800, 100}},
        {"height: 600px; max-height: 150px", {200, 150}},
        {"height: 30px; min-height: 60px; max-width: 50px", {50, 60}},
        {"width: 600px; height: 600px; max-width: 200px", {200, 200}},
        {"width: 80%; height: 600px; max-height: 300px", {400, 300}},
        {"width: 800px; height: 0", {800, 0}},
        {"max-width: 200px", {200, 150}},
        {"max-width: 200px; min-height: 200px", {200, 200}},
        {"max-height: 150px", {200, 150}},
        {"max-width: 200px; max-height: 75px", {100, 75}},
        {"max-width: 100px; max-height: 150px", {100, 75}},
        {"min-width: 800px", {800, 600}},
        {"min-width: 800px; max-height: 400px", {800, 400}},
        {"min-width: 800px; min-height: 900px", {1200, 900}},
        {"min-width: 800px; min-height: 450px", {800, 600}},
        {"width: 8000000px", {8000000, 6000000}},
    };
    for (const auto& [declarations, size] : cases)
        EXPECT_EQ(imageSize(declarations), size) << declarations;
}

TEST(ImageSizeTest, AStylesheetThatGivesOneSideKeepsTheShapeOfTheAttributes)
{
    const std::string image = "<img id='x' src='picture' width='800' height='600'/>";
    // One side from the stylesheet scales the shape that both attributes set: 50% of 1000 is 500,
    // and 500 * 600 / 800 = 375.
    const std::pair<std::string, Size> cases[] = {
        {"", {800, 600}},
        {"max-width: 50%", {500, 375}},
        {"width: 50%", {500, 375}},
        {"height: 60px", {80, 60}},
        {"width: auto; height: auto", {400, 300}},
        {"width: 80px; height: 90px", {80, 90}},
    };
    for (const auto& [declarations, size] : cases)
        EXPECT_EQ(sizeOf(image, "img {" + declarations + "}"), size) << declarations;
    // With only one attribute there is no shape to keep, so the height of 2 stands.
    EXPECT_EQ(sizeOf("<img id='x' src='picture' height='2'/>", "img {width: 100%}"), Size(1000, 2));
}

TEST(ImageSizeTest, APictureAloneInAnSvgFitsItsBox)
{
    const std::string image = "<image id='x' href='picture'/>";
    // The first box is limited by its width; in the second the height of 150 is tighter and gives
    // a width of 200. In the third the text beside the picture means that it is not alone, and it
    // keeps its natural size.
    EXPECT_EQ(sizeOf("<svg width='100%' height='100%'>" + image + "</svg>", ""), Size(1000, 750));
    EXPECT_EQ(sizeOf("<svg width='800px' height='150px'>" + image + "</svg>", ""), Size(200, 150));
    EXPECT_EQ(sizeOf("<svg width='800px'>" + image + "<text/></svg>", ""), Size(400, 300));
}

TEST(ImageSizeTest, PicturesThatCannotBeShownNeedLittleRoom)
{
    EXPECT_EQ(sizeOf("<img id='x' src='missing' width='800' height='600'/>", ""), Size(16, 16));
    EXPECT_EQ(sizeOf("<img id='x' src='missing'/>", "img {width: 100%; min-height: 500px}"), Size(16, 16));
    EXPECT_EQ(sizeOf("<img id='x' src='data:image/svg+xml;base64,PHN2Zy8+'/>", "img {width: 100%}"), Size(50, 50));
    EXPECT_EQ(sizeOf("<img id='x' src='data:image/svg+xml;base64,PHN2Zy8+'/>", "img {height: 20px}"), Size(20, 20));
    EXPECT_EQ(imageSize("width: 100px", {0, 300}), Size(0, 0));
}

TEST(ImageSizeTest, FollowsTheResolution)
{
    // renderDpi outlives this test, so it is set back at the end; a failed EXPECT does not leave
    // the function and cannot skip that.
    renderDpi = 192;
    EXPECT_EQ(imageSize(""), Size(800, 600));
    renderDpi = kCssDpi;
}

} // namespace
